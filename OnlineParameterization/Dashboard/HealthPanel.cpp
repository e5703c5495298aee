/*
 * Shows in four rows of three bars how near each value is to its alarm, and hands the cause to the
 * DTM's dialog item when a row's button is clicked. Parameters that arrive are ignored until the
 * last of the status block, then ShowAll reads every value and passes it to Show. The order of
 * HealthValues fixes which row a value gets, and the fields of a row lie ten numbers after those
 * of the row before.
 */
#include "OnlineParameterization/Dashboard/HealthPanel.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/AlarmInformation.h"
#include "OnlineParameterization/Dashboard/DashboardFields.h"
#include "Platform/Text/Variant.h"
#include "UIFramework/Display/HealthBar.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"

using namespace ParameterId;

namespace {

// Of valve, actuator, positioner and control; the alarm behind each follows it.
constexpr std::uint32_t HealthValues[] = { HealthStatus0 + 4, HealthStatus0 + 6, HealthStatus0, HealthStatus0 + 2 };

}

CHealthPanel::CHealthPanel(CDeviceView& page)
    : CPagePart(page)
{
    for (int row = 0; const std::uint32_t parameter : HealthValues) {
        const int bars = HealthBars + 10 * row;
        GetFields().SetSource({ bars, bars + 1, bars + 2 }, HealthStatus0); // for which the page asks
        GetFields().Get<CButton>(HealthInfo + 10 * row++).onClick = [this, parameter] { ShowCause(parameter + 1); };
    }
}

void CHealthPanel::OnActivate()
{
    if (!GetContext().answers.IsOld(HealthStatus0)) // others have read it
        ShowAll();
}

void CHealthPanel::OnParameter(std::uint32_t parameter)
{
    if (parameter == HealthStatus0 + 7) // all have come with it
        ShowAll();
}

void CHealthPanel::ShowAll()
{
    for (int row = 0; const std::uint32_t value : HealthValues) {
        if (const auto hundredths = ReadNumber(GetContext().device, value))
            Show(row, *hundredths / 100);
        // Counts on even when the value could not be read, or the values after it would land a row
        // too high.
        ++row;
    }
}

void CHealthPanel::Show(int row, double percent)
{
    if (percent > 100)
        return; // means nothing
    // A raw 10000 becomes 100 and gives bars of 0, 100 and 100. 4500 becomes 45 and gives 100, 45
    // and 0. 50 becomes 0.5, which leaves 100, 0 and 0 and the button disabled.
    const bool isAlarm = percent == 100;
    const bool isWarning = percent > 1;
    const double bars[] = { isAlarm ? 0.0 : 100, isWarning ? percent : 0, isAlarm ? 100.0 : 0 };
    for (int column = 0; const double bar : bars)
        GetFields().Get<CHealthBar>(HealthBars + 10 * row + column++).SetPercent(bar);
    SetEnabled(*GetFields().Find(HealthInfo + 10 * row), isWarning, GetPage());
}

void CHealthPanel::ShowCause(std::uint32_t parameter) const
{
    const std::uint32_t alarm = GetContext().device.GetValue(parameter).toUInt();
    const QString text
        = TranslateCaption(GetContext().controller.GetTextResource(), QStringLiteral("Cause of Malfunction: %1"))
              .arg(GetContext().alarms.GetAlarm(alarm).shortDescription);
    const ComPtr<IDTMBaseServices> dtm = GetContext().device.GetInterface();
    VARIANT_BOOL unused = VARIANT_FALSE;
    if (dtm)
        dtm->SetItem(_bstr_t(u"HealthInformationDialog").GetBSTR(), _variant_t(ToBstr(text)), &unused);
}
