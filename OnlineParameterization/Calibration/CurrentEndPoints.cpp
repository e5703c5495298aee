/*
 * Lets one end of the signal be chosen, with the current that belongs to it, and keeps the
 * entries, the advice and the Reset button in line with that choice. A click on an end resets the
 * currents, and typing refreshes the group, before the page's callback is called. The page then
 * reads IsUpper, IsValid and GetCurrent, which look at the chosen end alone, and locks or opens
 * the group through Enable.
 */
#include "OnlineParameterization/Calibration/CurrentEndPoints.h"

#include "DevicePages/UIServices.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/OptionButton.h"
#include "UIFramework/Widgets/Tips.h"

#include <limits>

namespace {

enum EField {
    Lower = 794,
    Upper = 795,
    LowerCurrent = 208,
    UpperCurrent = 209,
    ResetButton = 503,
    Advice = 450,
    AdviceEnd
};

}

CCurrentEndPoints::CCurrentEndPoints(CDeviceView& page, const char* tips, bool isUpper)
    : CPagePart(page)
    , m_tips(tips)
{
    for (const int option : { Lower, Upper })
        GetFields().Get<COptionButton>(option).onClick = [this] { Choose(); };
    for (const int entry : { LowerCurrent, UpperCurrent }) {
        // Refresh comes first: it renews the verdict that IsValid reads, so the page's callback
        // does not act on that of the previous text.
        GetFields().Get<CEntryBox>(entry).onChange = [this] {
            Refresh();
            if (onChange)
                onChange();
        };
    }
    GetFields().Get<CButton>(ResetButton).onClick = [this] { Reset(); };
    GetFields().Get<COptionButton>(isUpper ? Upper : Lower).setChecked(true);
    Reset();
}

bool CCurrentEndPoints::IsUpper() const { return GetFields().Get<COptionButton>(Upper).isChecked(); }
int CCurrentEndPoints::GetEntry() const { return IsUpper() ? UpperCurrent : LowerCurrent; }
const char* CCurrentEndPoints::GetUsualCurrent() const { return IsUpper() ? "20.0" : "4.0"; }
bool CCurrentEndPoints::IsValid() const { return !GetFields().Get<CEntryBox>(GetEntry()).IsRejected(); }
// Text that is no number gives 0 here, so ask IsValid before using the result.
double CCurrentEndPoints::GetCurrent() const { return GetFields().Get<CEntryBox>(GetEntry()).text().toDouble(); }

void CCurrentEndPoints::Choose()
{
    // Both currents go back to 4.0 and 20.0, so a value typed earlier is not waiting when the user
    // returns to that end.
    Reset();
    if (onChoose)
        onChoose();
}

void CCurrentEndPoints::Reset()
{
    GetFields().Get<CEntryBox>(LowerCurrent).SetText(QStringLiteral("4.0"));
    GetFields().Get<CEntryBox>(UpperCurrent).SetText(QStringLiteral("20.0"));
}

void CCurrentEndPoints::Enable(bool isEnabled)
{
    // The right to edit is taken at this moment; Refresh works with the stored answer until the
    // next call.
    m_isEnabled = isEnabled && GetContext().device.IsEditAllowed();
    Refresh();
}

void CCurrentEndPoints::Refresh()
{
    const ITextResource& texts = GetPage().GetController().GetTextResource();
    const auto tell = [&](int label, const char* caption) {
        GetFields().Get<CLabel>(label).setText(TranslateCaption(texts, QString::fromLatin1(caption)));
    };
    for (const auto& [field, tip] : { std::pair { LowerCurrent, "_ED_EDITLOWER" }, { UpperCurrent, "_ED_EDITUPPER" },
             { ResetButton, "_BN_RESET" } })
        SetTip(*GetFields().Find(field), texts.GetText(QString::fromLatin1(m_tips) + QString::fromLatin1(tip)));
    // The widest bounds a double has: the check is there for text that is no number, not for the
    // size of the current.
    constexpr double Unlimited = std::numeric_limits<double>::max();
    for (const int number : { LowerCurrent, UpperCurrent }) {
        auto& entry = GetFields().Get<CEntryBox>(number);
        const QString flaw = CY6FFUIServices::CheckRealRange(texts, entry.text(), -Unlimited, Unlimited);
        entry.SetRejected(!flaw.isEmpty(), flaw);
        GetFields().GetStateIcon(number).SetIcon(flaw.isEmpty() ? CSharedIcons::InStep : CSharedIcons::Rejected);
        entry.setEnabled(m_isEnabled && number == GetEntry());
    }
    // Texts are compared, not numbers: 20 is not 20.0 here, so it brings the general advice and
    // leaves Reset open.
    const bool isUsual = GetFields().Get<CEntryBox>(GetEntry()).text() == QString::fromLatin1(GetUsualCurrent());
    for (const int option : { Lower, Upper })
        GetFields().Get<COptionButton>(option).setEnabled(m_isEnabled);
    GetFields().Get<CButton>(ResetButton).setEnabled(m_isEnabled && !isUsual);
    if (!isUsual)
        tell(Advice, "Make sure that the physical current source");
    else if (IsUpper())
        tell(Advice, "Make sure that the current source is set to 20 mA.");
    else
        tell(Advice, "Make sure that the current source is set to 4 mA.");
    tell(AdviceEnd, isUsual ? "" : "is set to the same value.");
}
