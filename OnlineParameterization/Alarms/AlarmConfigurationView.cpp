/*
 * Lets the user switch the diagnostic alarms of the device on and off in two grids. m_device holds
 * the bits last read and m_wanted those the user wants; the page counts as modified while they
 * differ. A reading ends in Take or in silence. OnApply writes and then reads again, because only
 * the reading tells what the device has taken. m_stage says how far the reading has come and gates
 * editing, while m_outcome selects the message and remembers whether a write still awaits its
 * result.
 */
#include "OnlineParameterization/Alarms/AlarmConfigurationView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/AlarmInformation.h"
#include "OnlineParameterization/Alarms/AlarmCodes.h"
#include "OnlineParameterization/ControlFace.h"
#include "UIFramework/Display/Grid.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Look.h"

#include <algorithm>
#include <span>

using namespace std::chrono_literals;
using namespace ParameterId;

namespace {

enum EAlarmConfigurationField {
    Outcome = 1,
    SelectAll = 586,
    UnselectAll = 587,
    WithSpring = 588,
    WithoutSpring = 589,
    LeftGrid = 645,
    RightGrid = 646
};
constexpr int DefaultChoice = 0; // beside those with an option

constexpr char AlarmConfigurationTable[] = R"(
page 447 308
group  -     6  48 440 259  "Configuration"
check  586  20  60 118  10  "Select All Diagnostic Alarms" TT_ALV_BN_SELECT_ALL
check  587 150  60  70  10  "Unselect All" TT_ALV_BN_UNSELECT_ALL
check  588 230  60 100  10  "Actuator With Spring" TT_ALV_BN_WITH_SPRING
check  589 338  60 100  10  "Actuator Without Spring" TT_ALV_BN_WITH_OUT_SPRING
label  1    20  71 420   9  wrapped soft
grid   645  10  81 215 223  TT_ALV_GRID_ALARM_CONFIG
grid   646 228  81 215 223  TT_ALV_GRID_ALARM_CONFIG
)";

enum EEnableColumn { Alarm, Enabled };

struct SAlarmRange {
    std::size_t first;
    std::size_t last;
};
// Both ends belong to a range: { 8, 8 } is one alarm and { 10, 18 } are nine, so alarm 9 is off in
// this choice.
constexpr SAlarmRange Standard[] = { { 8, 8 }, { 10, 18 }, { 22, 23 }, { 28, 28 }, { 39, 40 }, { 45, 45 }, { 48, 52 },
    { 62, 62 }, { 69, 71 }, { 78, 80 }, { 82, 86 } };
constexpr SAlarmRange SuitSpring[] = { { 8, 18 }, { 22, 23 }, { 28, 31 }, { 33, 34 }, { 36, 36 }, { 39, 40 },
    { 45, 45 }, { 48, 55 }, { 58, 60 }, { 62, 62 }, { 69, 71 }, { 74, 80 }, { 82, 86 } };
constexpr SAlarmRange NeedSpring[] = { { 50, 52 }, { 74, 74 } };
constexpr SAlarmRange NeedValveType[] = { { 65, 65 }, { 67, 67 } }; // the first one

bool Has(std::span<const SAlarmRange> ranges, std::size_t alarm)
{
    return std::ranges::any_of(
        ranges, [=](const SAlarmRange& range) { return alarm >= range.first && alarm <= range.last; });
}

// Whether the choice has the alarm on.
bool IsChosen(int choice, std::size_t alarm, bool isFirstValveType)
{
    // Without a spring means the choice with a spring less NeedSpring: alarm 49 is on in both,
    // alarm 50 only with a spring. Alarm 65 is in neither unless the valve type is the first one.
    // DefaultChoice ends in the default branch.
    switch (choice) {
    case SelectAll:
        return true;
    case UnselectAll:
        return false;
    case WithSpring:
        return Has(SuitSpring, alarm) || (isFirstValveType && Has(NeedValveType, alarm));
    case WithoutSpring:
        return IsChosen(WithSpring, alarm, isFirstValveType) && !Has(NeedSpring, alarm);
    default:
        return Has(Standard, alarm);
    }
}

}

CAlarmConfigurationView::CAlarmConfigurationView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, AlarmConfigurationTable)
    , m_enables(*this)
    , m_refresh(*this)
{
    m_enables.onRead = [this](const auto& enables) { Take(enables); };
    // An unanswered reading leaves a write in progress unconfirmed, since the device may have
    // taken it. A failure already shown for a write stays, and in all other cases the reading
    // itself is reported as failed.
    m_enables.onSilence = [this] {
        m_stage = EStage::Unread;
        ShowOutcome(m_outcome == EOutcome::Writing ? EOutcome::NotConfirmed
                : IsWriteOpen()                    ? m_outcome
                                                   : EOutcome::NotRead);
    };
    for (const int option : { SelectAll, UnselectAll, WithSpring, WithoutSpring })
        GetFields().Get<CCheckBox>(option).onClick = [this, option] { Choose(option); };
    ConnectGrid(LeftGrid, RightGrid);
    ConnectGrid(RightGrid, LeftGrid);
    FillGrids();
}

void CAlarmConfigurationView::ConnectGrid(int number, int other)
{
    auto& grid = GetFields().Get<CGrid>(number);
    // Keeps a single selection across both grids by clearing the current cell of the other one.
    grid.onSelect = [this, other](int) { GetFields().Get<CGrid>(other).setCurrentCell(-1, -1); };
    grid.onCheck = [this, &grid](int row, int column) {
        // Relies on every grid row having its entry in m_rows; FillGrids keeps this by adding both
        // together.
        const auto found
            = std::ranges::find_if(m_rows, [&](const SRow& each) { return &each.grid == &grid && each.row == row; });
        // An alarm that cannot be set leaves m_wanted as it is, and ShowChoice then puts its check
        // mark back.
        if (found->alarm < CAlarmEnables::Settable)
            m_wanted.set(found->alarm, grid.IsChecked(row, column));
        UncheckOptions();
        ShowChoice();
        ShowOutcome(EOutcome::None);
    };
}

void CAlarmConfigurationView::FillGrids()
{
    // The entries hold row numbers of the grids, so they must go whenever the rows are removed.
    m_rows.clear();
    for (const int number : { LeftGrid, RightGrid }) {
        auto& grid = GetFields().Get<CGrid>(number);
        grid.RemoveRows();
        grid.SetColumns({ { .heading = TranslateCaption(GetTexts(), QStringLiteral("Alarm")), .isStretched = true },
            { .heading = TranslateCaption(GetTexts(), QStringLiteral("Enabled")),
                .width = 63,
                .kind = SGridColumn::Check } });
    }
    // The first one stands for no alarm.
    const auto& alarms = GetContext().diagnosticAlarms.GetAlarms();
    // With 87 entries, size() / 2 is 43: positions 1 to 43 go to the left grid and 44 to 86 to the
    // right. The bit of a row comes from the id of the alarm, not from its position.
    for (std::size_t position = 1; position < alarms.size(); ++position) {
        auto& grid = GetFields().Get<CGrid>(position <= alarms.size() / 2 ? LeftGrid : RightGrid);
        m_rows.push_back({ grid, grid.AddRow({ alarms[position].shortDescription }), alarms[position].id });
    }
    ShowChoice();
}

void CAlarmConfigurationView::Activate()
{
    CDeviceView::Activate();
    m_refresh.CallEachWhileVisible(2s, [this] {
        // The control knows what they mean.
        for (const std::uint32_t parameter : { Trans1ValveType, ActuatorFunction })
            GetContext().device.RequestRead(parameter);
    });
    Read();
}

// Reading

void CAlarmConfigurationView::Read()
{
    m_stage = EStage::Reading;
    const bool mustWait = GetContext().device.IsTransferring(); // the device's thread is busy until its end
    // No reading starts during a transfer and a running one is stopped. The stage stays at
    // Reading, which locks the page until the end of the transfer calls Read again.
    if (mustWait)
        m_enables.Stop();
    else
        m_enables.Read();
    // The outcome of an open write must survive here, because Take needs it to decide between
    // Written and NotWritten. Only the controls follow the new stage.
    if (IsWriteOpen())
        UpdateEditability();
    else
        ShowOutcome(mustWait ? EOutcome::Waiting : EOutcome::Reading);
}

void CAlarmConfigurationView::Take(const CAlarmEnables::Bits& enables)
{
    // Must be worked out before m_device is replaced. What the user has changed stays, and
    // everything else follows the device: with m_device 1010 and m_wanted 1110, changed is 0100,
    // and a reading of 0011 makes m_wanted 0111.
    const CAlarmEnables::Bits changed = m_wanted ^ m_device;
    m_wanted = (enables & ~changed) | (m_wanted & changed);
    m_device = enables;
    m_stage = EStage::Loaded;
    ShowChoice();
    // After a write, equal sets mean that the device has taken everything; a bit that still
    // differs is one it has not taken.
    if (IsWriteOpen())
        ShowOutcome(m_wanted == m_device ? EOutcome::Written : EOutcome::NotWritten);
    else
        ShowOutcome(m_outcome == EOutcome::Unchanged ? m_outcome : EOutcome::None);
}

void CAlarmConfigurationView::OnRead()
{
    // Drops the user's changes. With no difference left, Take accepts every bit of the next
    // reading, and resetting the outcome keeps that reading from being judged as the result of a
    // write.
    m_wanted = m_device;
    m_outcome = EOutcome::None;
    UncheckOptions();
    ShowChoice();
    Read();
}

void CAlarmConfigurationView::OnUpdateUI(std::int32_t kind, const _bstr_t& text)
{
    CDeviceView::OnUpdateUI(kind, text);
    switch (kind) {
    case ControlUpdate::DownloadStarted:
    case ControlUpdate::UploadStarted:
    case ControlUpdate::DownloadEnded:
    case ControlUpdate::UploadEnded:
        // At the start of a transfer this shows that the user has to wait; at its end it reads the
        // values afresh.
        Read();
        break;
    default:
        break;
    }
}

void CAlarmConfigurationView::OnAgeChanged()
{
    CDeviceView::OnAgeChanged();
    // A reading already under way is not started a second time. While the data is old, only the
    // look and the buttons are brought up to date.
    if (IsActive() && !IsOld() && m_stage != EStage::Reading)
        Read(); // it may be another state, or another device
    else if (IsActive())
        UpdateEditability();
}

void CAlarmConfigurationView::OnParameter(std::uint32_t parameter)
{
    if (parameter == ActuatorFunction)
        UpdateEditability();
}

// What the user does

void CAlarmConfigurationView::OnDefault()
{
    if (IsEditable())
        Choose(DefaultChoice);
}

void CAlarmConfigurationView::Choose(int choice)
{
    UncheckOptions(choice);
    for (const SRow& row : m_rows) {
        // The output alarms, 0 to 6, keep their setting in every choice except Unselect All, which
        // switches them off too.
        const bool isKept = row.alarm <= LastOutputAlarm && choice != UnselectAll;
        if (!isKept && row.alarm < CAlarmEnables::Settable)
            m_wanted.set(row.alarm, IsChosen(choice, row.alarm, GetContext().state.m_valveTypeZero));
    }
    ShowChoice();
    ShowOutcome(EOutcome::None);
}

void CAlarmConfigurationView::UncheckOptions(int exceptFor)
{
    // Also checks the option given. DefaultChoice is 0 and matches none, so all four are cleared.
    for (const int option : { SelectAll, UnselectAll, WithSpring, WithoutSpring })
        GetFields().Get<CCheckBox>(option).setChecked(option == exceptFor);
}

void CAlarmConfigurationView::OnApply()
{
    if (!IsEditable())
        return;
    UncheckOptions();
    const auto [accepted, refused] = m_enables.Write(m_device, m_wanted);
    if (accepted + refused == 0) {
        // Read comes first because it shows its own message, which would otherwise replace
        // Unchanged. Take keeps Unchanged when the answer arrives.
        Read(); // somebody else may have changed what the user takes for his choice
        return ShowOutcome(EOutcome::Unchanged);
    }
    // Here the order is the other way round: the outcome must be set before Read, so that Read
    // finds the write open and leaves the message alone.
    ShowOutcome(refused == 0 ? EOutcome::Writing : EOutcome::NotWritten);
    Read(); // tells what the device has taken
}

void CAlarmConfigurationView::OnWriteFailed(std::uint32_t parameter)
{
    // Not final: the outcome still counts as open, so a later reading that matches m_wanted turns
    // it into Written.
    if (CAlarmEnables::IsWord(parameter) && IsWriteOpen()) // else another user interface has written it
        ShowOutcome(GetContext().device.IsWriteDoubtful(parameter) ? EOutcome::Doubtful : EOutcome::NotWritten);
}

// What the page shows

void CAlarmConfigurationView::ShowChoice()
{
    for (const SRow& row : m_rows) {
        // The numbers come from the file and may lie beyond the bit sets, so they are checked
        // before they are used as an index. Such a row appears unchecked and unchanged.
        const bool isKnown = row.alarm < CAlarmEnables::Count;
        row.grid.SetChecked(row.row, Enabled, isKnown && m_wanted[row.alarm]);
        const bool isChanged = isKnown && m_wanted[row.alarm] != m_device[row.alarm];
        row.grid.SetIcon(row.row, Enabled, isChanged ? CSharedIcons::Changed : CSharedIcons::InStep);
    }
    SetState(m_wanted == m_device ? EDataState::Normal : EDataState::Modified);
}

void CAlarmConfigurationView::ShowOutcome(EOutcome outcome)
{
    // Indexed by EOutcome, so a new outcome needs its text at the same position.
    constexpr const char* Texts[] = { "", "Wait until the transfer has ended", "Read request is in progress",
        "Not everything could be read: the device does not answer", "Nothing was changed", "Writing to the device",
        "Written", "The device has not taken the marked alarms",
        "Written, but not confirmed: the device does not answer", "The device has not confirmed the marked alarms" };
    m_outcome = outcome;
    auto& label = GetFields().Get<CLabel>(Outcome);
    label.setText(TranslateCaption(GetTexts(), QString::fromLatin1(Texts[std::size_t(outcome)])));
    // Depends on the order of EOutcome: from NotWritten on, all are failures of a write. NotRead
    // stands before them and is named separately.
    const bool hasFailed = outcome == EOutcome::NotRead || outcome >= EOutcome::NotWritten;
    SetLookProperty(label, "kind", hasFailed ? QStringLiteral("strong") : QStringLiteral("soft"));
    UpdateEditability();
}

// The next reading tells what has become of it.
bool CAlarmConfigurationView::IsWriteOpen() const
{
    // Writing has no result yet, and a failed or doubtful write may still prove to have been
    // taken. Written is settled and not among them.
    return m_outcome == EOutcome::Writing || m_outcome >= EOutcome::NotWritten;
}

bool CAlarmConfigurationView::IsEditable() const
{
    return m_stage == EStage::Loaded && GetController().IsEditAllowed();
}

void CAlarmConfigurationView::UpdateEditability()
{
    const bool isEditable = IsEditable();
    for (const int option : { SelectAll, UnselectAll, WithSpring, WithoutSpring })
        SetEnabled(GetFields().Get<CCheckBox>(option), isEditable, *this);
    for (const int option : { WithSpring, WithoutSpring })
        GetFields().Get<CCheckBox>(option).setVisible(!GetContext().state.m_springReturn);
    for (const int number : { LeftGrid, RightGrid }) {
        auto& grid = GetFields().Get<CGrid>(number);
        grid.AllowEntry(isEditable);
        // Pale means that the check marks do not come from a completed and current reading.
        SetPale(grid, m_stage != EStage::Loaded || IsOld());
    }
    // The stage is also Reading while a transfer is awaited, so no new reading is offered then
    // either.
    const bool canRead = m_stage != EStage::Reading && !GetController().IsObserver();
    EnablePageButtons(GetController(), canRead, isEditable, isEditable);
}

void CAlarmConfigurationView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    // Builds the rows again for the headings in the new language. The user's choice is not lost,
    // as it lives in m_wanted and ShowChoice puts it back.
    FillGrids();
    ShowOutcome(m_outcome);
}

void CAlarmConfigurationView::RefreshControls()
{
    CDeviceView::RefreshControls();
    if (IsActive())
        UpdateEditability();
}
