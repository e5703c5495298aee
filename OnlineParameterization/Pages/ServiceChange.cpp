/*
 * Takes the device in or out of service in steps: a question, a write of the target mode, and a
 * wait until the device reports the actual mode. Ask and Change start these steps, OnParameter
 * ends them when the reported state flips, and Fail ends them when the write or the wait comes to
 * nothing. Refresh derives what the fields show from the shared device state, the two timers, the
 * running write and whether the user is being asked, so it follows each change of these.
 */
#include "OnlineParameterization/Pages/ServiceChange.h"

#include "DTM/Foundation/TimeLimits.h"
#include "DTMSpecific/Parameters/BlockMode.h"
#include "DTMSpecific/Parameters/DeviceCommands.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Label.h"

using namespace ParameterId;

namespace {

// How long the reason for a failure stands in the status before the mode returns.
constexpr auto FailureTime = std::chrono::seconds(10);
constexpr const char* Unchanged = "The device has not changed its mode.";
constexpr const char* Unconfirmed = "The device has not confirmed the mode."; // and may have changed it

// Any other text, an empty one included, gives Automatic.
std::uint32_t GetFormerMode(const QString& modeText)
{
    if (modeText == QStringLiteral("DTM"))
        return BlockMode::Manual;
    return modeText == QStringLiteral("LO") ? BlockMode::LocalOverride : BlockMode::Automatic;
}

}

CServiceChange::CServiceChange(CDeviceView& page, const SFields& fields)
    : CPagePart(page)
    , m_fields(fields)
    , m_write(page)
    , m_timeout(page)
    , m_failure(page)
{
    GetFields().Get<CButton>(m_fields.yes).onClick = [this] { Change(); };
    GetFields().Get<CButton>(m_fields.no).onClick = [this] { Ask(false); };
    if (m_fields.button != 0)
        GetFields().Get<CButton>(m_fields.button).onClick = [this] { Ask(true); };
    Refresh();
}

void CServiceChange::OnActivate()
{
    // The state as it is now is the base for OnParameter: an answer that merely confirms it is no
    // change.
    m_wasInService = GetContext().state.m_inService;
    for (const std::uint32_t parameter : { Func1ActualMode, Trans1SelfCalibrationStatus })
        GetContext().device.RequestRead(parameter);
    Refresh();
}

// The valve moves, or waits for air to do so.
bool CServiceChange::IsCalibrating() const
{
    const std::uint32_t status = GetContext().device.GetValue(Trans1SelfCalibrationStatus).toUInt();
    return SelfCalibration::IsAtWork(status) || status == SelfCalibration::AirSupplyLow;
}

void CServiceChange::Ask(bool isAsking)
{
    m_isAsking = isAsking;
    // Refresh prefers a failure to the question in the status, so the failure has to end first.
    m_failure.Stop();
    Refresh();
    // After Refresh, since the field that gets the focus was hidden and disabled until then.
    // Without a button, No is never shown, so field 0 is not looked for.
    GetFields()
        .Find(isAsking ? m_fields.no : m_fields.button)
        ->setFocus(); // a key that is pressed twice changes nothing
}

void CServiceChange::Change()
{
    const CDeviceUIState& state = GetContext().state;
    const std::uint32_t backMode = chooseMode ? chooseMode() : GetFormerMode(state.m_modeText);
    m_isAsking = false;
    GetPage().setFocus(); // the next button would do something else when the key is pressed twice
    m_failure.Stop();
    // In service, this is false and OutOfService is written; out of service with the text "LO",
    // LocalOverride is. The lambda keeps the wanted state, as the current one may change before
    // the write ends.
    const bool isWanted = !state.m_inService;
    const std::uint32_t mode = isWanted ? backMode : BlockMode::OutOfService;
    const QString refusal
        = m_write.Write({ { Func1TargetMode, QString::number(mode) } }, [this, isWanted](CTimelyWrite::EEnd end) {
              if (end != CTimelyWrite::EEnd::Written)
                  return Fail(end == CTimelyWrite::EEnd::Withdrawn ? Unchanged : Unconfirmed);
              // A finished write sets the target mode, while the actual one may follow later.
              // Until it does, this timer keeps IsChanging true.
              if (GetContext().state.m_inService != isWanted)
                  m_timeout.CallOnce(TimeLimit::Beginning, [this] { Fail(Unconfirmed); });
              OnProgress();
          });
    if (!refusal.isEmpty())
        return Fail(Unchanged);
    // Its answer brings OnParameter, which ends the change.
    GetContext().device.RequestRead(Func1ActualMode); // after the write
    OnProgress();
}

void CServiceChange::Fail(const char* reason)
{
    // The pointer is kept, not the text, so a reason has to be a literal or live as long.
    m_reason = reason;
    m_timeout.Stop();
    // Just a Refresh: IsChanging stays the same when the message goes, so onChange has nothing to
    // tell.
    m_failure.CallOnce(FailureTime, [this] { Refresh(); });
    OnProgress();
}

void CServiceChange::OnProgress()
{
    // The fields are up to date before the page hears of it.
    Refresh();
    if (onChange)
        onChange();
}

void CServiceChange::OnParameter(std::uint32_t parameter)
{
    if (parameter == Trans1SelfCalibrationStatus)
        return Refresh();
    if (parameter != Func1ActualMode)
        return;
    // Each report of the mode during a calibration asks for its status again, so that its end is
    // noticed and the question can be offered once more.
    if (!mayAsk && IsCalibrating())
        GetContext().device.RequestRead(Trans1SelfCalibrationStatus); // nobody else may follow it
    const bool isInService = GetContext().state.m_inService;
    // Compares and remembers in one step. A flip that someone else caused ends a running change
    // too; a move between two modes in service, such as automatic to manual, just refreshes.
    if (std::exchange(m_wasInService, isInService) != isInService) {
        m_write.Withdraw();
        m_timeout.Stop();
        m_failure.Stop();
        m_isAsking = false; // the question was another one
        return OnProgress();
    }
    Refresh();
}

void CServiceChange::ShowField(int number, bool isShown) const
{
    // A number without a widget is passed over.
    if (QWidget* field = GetFields().Find(number)) {
        SetEnabled(*field, isShown, GetPage()); // hidden, too, it would hand its focus on
        field->setVisible(isShown);
    }
}

void CServiceChange::Refresh()
{
    const ITextResource& texts = GetPage().GetController().GetTextResource();
    const auto translate = [&](const char* text) { return TranslateCaption(texts, QString::fromLatin1(text)); };
    const CDeviceUIState& state = GetContext().state;
    const bool isChanging = IsChanging();
    // An answer from mayAsk replaces the look at the calibration altogether.
    const bool isOffered = !isChanging && (mayAsk ? mayAsk() : !IsCalibrating());
    const bool isAsking = isOffered && (m_isAsking || m_fields.button == 0);
    // A question that has a field of its own has more room.
    const char* const wanted = m_fields.question != 0
        ? (state.m_inService ? "Put the device Out of Service?" : "Put the device In Service?")
        : (state.m_inService ? "Put device Out of Service?" : "Put device In Service?");
    const QString question = isAsking ? translate(wanted) : QString();
    QString status = translate(state.m_inService ? "IN SERVICE" : "OUT OF SERVICE");
    // The order decides: a running change hides a failure, a failure hides the question, and the
    // mode shows when none of them applies.
    if (isChanging)
        status = translate("Changing the mode ...");
    else if (m_failure.IsRunning())
        status = translate(m_reason);
    else if (m_fields.question == 0 && isAsking)
        status = question;
    auto& label = GetFields().Get<CLabel>(m_fields.status);
    label.setText(status);
    // Only the mode itself can be old.
    const bool isMode = !isChanging && !m_failure.IsRunning() && (m_fields.question != 0 || !isAsking);
    GetFields().SetSource({ m_fields.status }, isMode ? +Func1ActualMode : CPageFields::Now);
    SetPale(label, isMode && GetContext().answers.IsOld(Func1ActualMode));
    if (m_fields.question != 0)
        GetFields().Get<CLabel>(m_fields.question).setText(question);
    ShowField(m_fields.yes, isAsking);
    ShowField(m_fields.no, isAsking && m_fields.button != 0);
    const bool mayEdit = GetContext().device.IsEditAllowed() && !GetPage().IsOld();
    // After ShowField, which enables whatever it shows and would undo this lock. No is left out:
    // the user can still step back when editing is not allowed.
    SetEnabled(GetFields().Get<CButton>(m_fields.yes), mayEdit, GetPage());
    if (m_fields.button == 0)
        return;
    ShowField(m_fields.button, isOffered && !isAsking);
    auto& button = GetFields().Get<CButton>(m_fields.button);
    // Names the state that the button leads to, so it reads "OUT OF SERVICE" while the status says
    // "IN SERVICE".
    button.setText(translate(state.m_inService ? "OUT OF SERVICE" : "IN SERVICE"));
    SetEnabled(button, mayEdit, GetPage());
}
