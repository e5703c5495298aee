/*
 * Runs the calibration procedures of the device from one page: the whole calibration, a travel
 * calibration, a leak test or a tuning. m_procedure starts them, follows the status and asks Judge
 * which state a status means; its changes and the parameters read arrive in OnChange and
 * OnParameter, which keep the log and end in Show. At the end of the travel part of a whole
 * calibration the page itself orders the leak test, and m_leakTest remembers how far that is.
 * Judge depends on m_kind and m_leakTest, so Start sets both before it starts the procedure.
 */
#include "OnlineParameterization/Calibration/AutomaticCalibrationView.h"

#include "DTM/Foundation/TimeLimits.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/ListBox.h"

#include <QProgressBar>

#include <algorithm>

using namespace std::chrono_literals;

namespace {

// The numbers have to match those in Table, which lays the fields out. Fields 847 to 850 have no
// name here, as Settings alone refers to them.
enum EField {
    ServiceStatus = 210,
    ServiceQuestion = 325,
    Yes = 496,
    No = 497,
    StrokeCaption = 346,
    Stroke = 851,
    Note = 787,
    ModifySettings = 786,
    Selection = 466,
    StartButton = 337,
    AbortButton = 467,
    ContinueButton = 343,
    OkButton = 342,
    LogList = 243,
    Progress = 326,
    Result = 219
};

constexpr char Table[] = R"(
page 447 239
group     -    6  48 440  30  "Service Status"
label   210   16  60 172  14  strong
label   325  192  60 138  14
button  496  334  59  50  15  "YES" hidden TT_COM_BN_SERVICE_CHANGE_YES
button  497  388  59  50  15  "NO" hidden TT_COM_BN_SERVICE_CHANGE_NO
group     -    6  80 200 102  "Automatic Calibration Settings"
label     -   16  93  60   9  "Function :" soft
label   847   80  93 120   9
label     -   16 105  60   9  "Direction :" soft
label   848   80 105 120   9
label     -   16 117  60   9  "Type :" soft
label   849   80 117 120   9
label     -   16 129  60   9  "Size :" soft
label   850   80 129  44   9
label   346   16 141  60   9  "Stroke Length :" soft
label   851   80 141  44   9
label   787   16 158 184  20  "Make sure that the auto calibration settings are up to date." wrapped soft
button  786  126 139  72  15  "Modify Settings" TT_AUCV_BN_MODSET
group     -    6 184 200  53  "Calibration Selection"
choice  466   28 197  90  13  state TT_AUCV_CMB_SELECTION
button  337  126 196  72  15  "Start" TT_AUCV_BN_STARTORLAUNCH
button  467   16 217  58  15  "Abort" TT_AUCV_BN_ABORT
button  343   78 217  58  15  "Continue" TT_AUCV_BN_CONTINUE
button  342  140 217  58  15  "OK" TT_AUCV_BN_OK
group     -  208  80 238 157  "Results"
list    243  216  94 222  98
progress 326 216 196 222   7
label   219  216 206 222  28  "Results" strong wrapped
)";

// The two rows without a field belong to one label: ShowSettings joins the stroke length and its
// unit in Stroke. They stand here so that they are read and refreshed along with the others.
constexpr SParameterField Settings[] = {
    { .field = 847, .parameter = ParameterId::ActuatorFunction, .kind = SParameterField::Choice },
    { .field = 848, .parameter = ParameterId::Func1IncreaseClose, .kind = SParameterField::Choice },
    { .field = 849, .parameter = ParameterId::Trans1ValveType, .kind = SParameterField::Choice },
    { .field = 850, .parameter = ParameterId::ActuatorSize, .kind = SParameterField::Choice },
    { .parameter = ParameterId::StrokeLengthValue },
    { .parameter = ParameterId::StrokeLengthUnitIndex },
};
constexpr SParameterTable SettingsTable { Settings };

// What the user can choose.
constexpr struct {
    // EKind is the index, so the order of the rows is fixed. The last row is Unknown: FillList
    // offers the rows before it, and Start refuses it.
    const char* caption;
    std::uint32_t command;
    const char* startText;
    const char* travelEndText; // at status 0
    const char* tuningEndText; // at status 32
} Kinds[] = {
    { "Auto Calibration", DeviceCommand::CalibrateItself, "AUTO CALIBRATION STARTED", "TRAVEL CALIBRATION COMPLETED",
        "AUTO CALIBRATION COMPLETED" },
    { "Travel Calibration", SelfCalibration::FindEndPositions, "TRAVEL CALIBRATION STARTED",
        "TRAVEL CALIBRATION COMPLETED", "AUTO TUNE COMPLETED" },
    { "Leakage Test", SelfCalibration::SearchLeakage, "LEAK TEST STARTED", "LEAK TEST COMPLETED",
        "AUTO TUNE COMPLETED" },
    { "Auto Tune", SelfCalibration::Tune, "AUTO TUNING STARTED", "PULSE TUNE COMPLETED", "AUTO TUNE COMPLETED" },
    { "", 0, "", "TRAVEL CALIBRATION COMPLETED", "AUTO TUNE COMPLETED" }, // started elsewhere
};

using enum SelfCalibration::EStatus;
using enum CDeviceProcedure::EState;

// What a status means whatever was started. TravelDone and Tuned are left out, because their texts
// depend on the kind, and in a whole calibration Judge may answer IsTight and Leaks before it
// comes to this table. Stages such as PulsesTuned count as Running, since the tuning ends with
// Tuned alone.
constexpr struct SStatus {
    std::uint32_t status;
    CDeviceProcedure::EState state;
    const char* text;
} Statuses[] = {
    { TravelRuns, Running, "TRAVEL CALIBRATION IN PROGRESS" },
    { NoMovement, Failed, "NO MOVEMENT" },
    { PotentiometerFailure, Failed, "POTENTIOMETER FAILURE" },
    { 4, Failed, "CALIBRATION FAILED" },
    { LastTravelError, Failed, "CALIBRATION FAILED" },
    { AirSupplyLow, Waiting, "AIR SUPPLY LOW" },
    { IsTight, Finished, "LEAK TEST COMPLETED" },
    { SearchesLeakage, Running, "LEAK TEST IN PROGRESS" },
    { Leaks, Finished, "LEAKAGE DETECTED" },
    { TunesPulses, Running, "PULSE TUNE IN PROGRESS" },
    { TunesSteps, Running, "STEP TUNE IN PROGRESS" },
    { NotCalibrated, Failed, "CALIBRATION NOT DONE" },
    { PulsesTuned, Running, "PULSE TUNE FINISHED" },
    { StepsTuned, Running, "STEP TUNE FINISHED" },
    { EstimatesFriction, Running, "FRICTION ESTIMATION IN PROGRESS" },
    { FrictionEstimated, Running, "FRICTION ESTIMATION FINISHED" },
    { EstimatesPlay, Running, "PLAY ESTIMATION IN PROGRESS" },
    { PlayEstimated, Running, "PLAY ESTIMATION FINISHED" },
};

}

CAutomaticCalibrationView::CAutomaticCalibrationView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, Table)
    , m_settings(GetFields(), SettingsTable, context.device.GetDescriptions(), DataSource::Online, GetTexts())
    , m_procedure(*this,
          { .name = "Calibration",
              .commands = { Kinds[Whole].command },
              .statusParameter = ParameterId::Trans1SelfCalibrationStatus,
              .judge = [this](std::uint32_t status) { return Judge(status); },
              .abortParameter = ParameterId::Trans1SelfCalibrationCmd,
              .pollPeriod = 1s })
    , m_service(*this, { .status = ServiceStatus, .yes = Yes, .no = No, .question = ServiceQuestion })
    , m_watch(*this)
{
    const auto connect = [this](int button, void (CAutomaticCalibrationView::*act)()) {
        GetFields().Get<CButton>(button).onClick = [this, act] { (this->*act)(); };
    };
    connect(StartButton, &CAutomaticCalibrationView::Start);
    connect(ContinueButton, &CAutomaticCalibrationView::Continue);
    GetFields().Get<CButton>(AbortButton).onClick = [this] { m_procedure.Abort(); };
    GetFields().Get<CButton>(OkButton).onClick = [this] { m_procedure.Reset(); };
    GetFields().Get<CButton>(ModifySettings).onClick = [this] { ShowView(GetController(), 1402); };
    GetFields().Get<CButton>(StartButton).SetMain(true);
    GetFields().Get<CChoiceBox>(Selection).onSelect = [this] {
        GetFields().GetStateIcon(Selection).SetIcon(CSharedIcons::Changed);
        Show();
    };
    m_procedure.onChange = [this] { OnChange(); };
    m_procedure.onProgress = [this](int percent) { GetFields().Get<QProgressBar>(Progress).setValue(percent); };
    m_service.mayAsk = [this] { return m_procedure.GetState() == Idle; };
    m_service.onChange = [this] { Show(); };
    for (const SParameterField& setting : Settings) {
        if (setting.field != 0)
            GetFields().SetSource({ setting.field }, setting.parameter);
    }
    GetFields().SetSource({ Stroke }, ParameterId::StrokeLengthValue);
    FillList();
}

void CAutomaticCalibrationView::Activate()
{
    CDeviceView::Activate();
    for (const std::uint32_t parameter : m_settings.GetParameters()) {
        if (!GetContext().answers.IsOld(parameter)) // others have read it while the page was away
            m_settings.Show(parameter);
        GetContext().device.RequestRead(parameter);
    }
    if (!GetContext().answers.IsOld(ParameterId::StrokeLengthValue))
        ShowSettings();
    // Notices a calibration that was started elsewhere, and settings that have grown old. While a
    // procedure can be aborted it polls the status itself every second, so this stands back.
    m_watch.CallEachWhileVisible(2s, [this] {
        if (m_procedure.CanAbort())
            return;
        GetContext().device.RequestRead(ParameterId::Trans1SelfCalibrationStatus);
        for (const std::uint32_t parameter : m_settings.GetParameters()) {
            if (GetContext().answers.IsOld(parameter)) // nobody else asks for it
                GetContext().device.RequestRead(parameter);
        }
    });
    Show();
}

// LeftToUser makes Judge answer Waiting at the end of the travel, so that the leak test needs a
// press on Continue. Should TravelRuns be read again afterwards, OnParameter makes the test Due
// anew.
void CAutomaticCalibrationView::Deactivate()
{
    // Nobody would see the valve move.
    if (m_leakTest == ELeakTest::Due)
        m_leakTest = ELeakTest::LeftToUser;
    CDeviceView::Deactivate();
}

// What the user does

void CAutomaticCalibrationView::Start()
{
    const int kind = GetFields().Get<CChoiceBox>(Selection).GetSelected();
    if (kind < Whole || kind > Tuning || GetContext().state.m_inService)
        return;
    m_kind = EKind(kind);
    // The TravelDone of an earlier run may still be read now. The leak test becomes Due once
    // TravelRuns has been seen.
    m_leakTest = ELeakTest::TooEarly;
    // The captions are kept untranslated, so that FillList can write the log anew in another
    // language.
    m_log = { QString::fromLatin1(Kinds[kind].startText) };
    GetFields().GetStateIcon(Selection).SetIcon(CSharedIcons::InStep);
    FillList();
    if (m_kind == Whole)
        m_procedure.Start(Kinds[kind].command);
    else
        m_procedure.StartWith(ParameterId::Trans1SelfCalibrationCmd, Kinds[kind].command);
}

void CAutomaticCalibrationView::Continue()
{
    // Here going on means the next part, the leak test, which the page has to order. Elsewhere, as
    // at AirSupplyLow, the procedure itself goes on.
    if (m_kind == Whole && m_procedure.GetStatus() == TravelDone)
        OrderLeakTest();
    else
        m_procedure.Continue();
    Show();
}

void CAutomaticCalibrationView::OrderLeakTest()
{
    // In service nothing is written. An order that could not be given leaves the test to the user:
    // Judge then says Waiting at TravelDone, and Continue tries again.
    const bool isOrdered = !GetContext().state.m_inService
        && m_procedure.GoOnWith(ParameterId::Trans1SelfCalibrationCmd, Kinds[LeakTest].command);
    m_leakTest = isOrdered ? ELeakTest::Ordered : ELeakTest::LeftToUser;
    m_orderTime = GetController().GetClock().GetElapsed();
}

// What the device does

CAutomaticCalibrationView::EState CAutomaticCalibrationView::Judge(std::uint32_t status) const
{
    const bool isWhole = m_kind == Whole && m_procedure.CanAbort();
    // A device that has just been switched on tells TravelDone too, so after a possible restart it
    // proves no success.
    if (status == TravelDone && m_procedure.MayHaveRestarted())
        return Unseen;
    if (status == TravelDone)
        return isWhole ? JudgeTravelEnd(status) : Finished;
    // Inside a whole calibration the leak test is a middle part: a tight valve lets it go on to
    // the tuning, while a leak waits for the user. For a leak test alone both come from the table
    // as Finished.
    if (isWhole && m_leakTest == ELeakTest::Ordered && (status == IsTight || status == Leaks))
        return status == IsTight ? Running : Waiting;
    if (status == Tuned)
        return Finished;
    const auto* const row = std::ranges::find(Statuses, status, &SStatus::status);
    return row != std::end(Statuses) ? row->state : Idle;
}

CAutomaticCalibrationView::EState CAutomaticCalibrationView::JudgeTravelEnd(std::uint32_t status) const
{
    // During an abort TravelDone ends the procedure, and no leak test is to follow.
    if (m_procedure.GetState() == Aborting)
        return Finished;
    switch (m_leakTest) {
    case ELeakTest::TooEarly:
        // A TravelDone from before the start says nothing of this run and stays Finished. A new
        // one without TravelRuns in between means that the travel went by unseen; the leak test
        // then takes a press on Continue.
        return m_procedure.IsFromBefore(status) ? Finished : Waiting;
    case ELeakTest::Due:
        // OnParameter orders the leak test at this same status, so the procedure must not stop
        // here.
        return Running;
    case ELeakTest::Ordered:
        // The status stays TravelDone until the device has begun the leak test. When
        // TimeLimit::Beginning has passed without a change, the answer turns to Waiting, so that
        // the user can order the test again with Continue.
        return GetController().GetClock().GetElapsed() - m_orderTime < TimeLimit::Beginning ? Running : Waiting;
    default:
        return Waiting;
    }
}

void CAutomaticCalibrationView::OnParameter(std::uint32_t parameter)
{
    if (m_settings.Has(parameter)) {
        m_settings.Show(parameter);
        ShowSettings();
    }
    if (parameter != ParameterId::Trans1SelfCalibrationStatus)
        return;
    const std::uint32_t status = m_procedure.GetStatus();
    // Somebody has started something else, whose end is none of what was wanted here.
    if (status == TravelRuns && m_procedure.GetState() == Running && (m_kind == LeakTest || m_kind == Tuning))
        m_kind = Unknown;
    // Moves the leak test along: TravelRuns makes it Due, the next TravelDone orders it, and
    // SearchesLeakage confirms the order. Once it is Ordered, TravelRuns changes nothing, for
    // otherwise the TravelDone after it would order the test twice.
    if (m_kind == Whole && m_procedure.GetState() == Running) {
        if (status == TravelRuns && m_leakTest != ELeakTest::Ordered)
            m_leakTest = ELeakTest::Due;
        else if (status == TravelDone && m_leakTest == ELeakTest::Due)
            OrderLeakTest();
        else if (status == SearchesLeakage)
            m_leakTest = ELeakTest::Ordered; // also when the answer to that was lost
    }
    LogStatus(); // the reason may come after the failure
    Show();
}

// Ends the wait for the leak test at once instead of after the time limit. If the status is no
// longer TravelDone, the device has gone on and the failed write changes nothing here.
void CAutomaticCalibrationView::OnWriteFailed(std::uint32_t parameter)
{
    if (parameter == ParameterId::Trans1SelfCalibrationCmd && m_leakTest == ELeakTest::Ordered
        && m_procedure.GetStatus() == TravelDone)
        m_leakTest = ELeakTest::LeftToUser;
}

void CAutomaticCalibrationView::OnChange()
{
    const EState state = m_procedure.GetState();
    const bool mayRun = m_procedure.CanAbort();
    // A procedure that can be aborted now but could not before, and is not Starting, was not
    // started on this page. Its kind is unknown then, and the old log belongs to something else.
    // m_mayRun holds the previous answer to detect this.
    if (mayRun && !m_mayRun && state != Starting) {
        m_kind = Unknown;
        m_log.clear();
        FillList();
    }
    m_mayRun = mayRun;
    // After Lost the page no longer orders the test by itself; at TravelDone the user has to
    // continue.
    if (state == Lost && m_leakTest == ELeakTest::Due)
        m_leakTest = ELeakTest::LeftToUser;
    if (state == Aborted)
        Log(QStringLiteral("ABORTED BY USER"));
    else
        LogStatus();
    m_service.Refresh();
    Show();
}

// Showing it

void CAutomaticCalibrationView::LogStatus()
{
    const EState state = m_procedure.GetState();
    // The status is logged only when it explains the state. Judge never answers Starting, for one,
    // so a status read before the start stays out of the log.
    if (state != Idle && state != Unseen && Judge(m_procedure.GetStatus()) == state)
        Log(GetStatusText());
}

void CAutomaticCalibrationView::Log(const QString& caption)
{
    // The status is polled again and again, so the same caption can come many times in a row. One
    // that returns after another is logged again.
    if (caption.isEmpty() || (!m_log.isEmpty() && m_log.back() == caption))
        return;
    m_log.append(caption);
    GetFields().Get<CListBox>(LogList).AddLine(TranslateCaption(GetTexts(), caption));
}

// Untranslated, so that it can go into m_log. The two ends depend on the kind: Tuned reads "AUTO
// CALIBRATION COMPLETED" after a whole calibration and "AUTO TUNE COMPLETED" after the others.
// Empty for an unknown status.
QString CAutomaticCalibrationView::GetStatusText() const
{
    const std::uint32_t status = m_procedure.GetStatus();
    if (status == TravelDone)
        return QString::fromLatin1(Kinds[m_kind].travelEndText);
    if (status == Tuned)
        return QString::fromLatin1(Kinds[m_kind].tuningEndText);
    const auto* const row = std::ranges::find(Statuses, status, &SStatus::status);
    return row != std::end(Statuses) ? QString::fromLatin1(row->text) : QString();
}

QString CAutomaticCalibrationView::GetResultText() const
{
    const auto translate = [this](const QString& caption) { return TranslateCaption(GetTexts(), caption); };
    const EState state = m_procedure.GetState();
    const std::uint32_t status = m_procedure.GetStatus();
    if (state == Idle) {
        // A device that has only been switched on tells the first one too.
        const QString text = status != TravelDone ? GetStatusText() : QString();
        return text.isEmpty() ? text : translate(QStringLiteral("Last status of the device: %1")).arg(translate(text));
    }
    if (state == Starting)
        return translate(QString::fromLatin1(Kinds[m_kind].startText));
    if (state == Aborted)
        return translate(QStringLiteral("ABORTED BY USER"));
    // The status does not explain the state here, so the text comes from the procedure.
    if (state == Unseen || Judge(status) != state)
        return m_procedure.GetText();
    // Compares the numbers of the statuses: failures below AirSupplyLow get this general text, and
    // LogStatus puts the exact one in the log.
    if (state == Failed && status < AirSupplyLow)
        return translate(QStringLiteral("ERROR DETECTED"));
    if (state == Waiting && status != AirSupplyLow)
        return translate(QStringLiteral("CONTINUE?"));
    return translate(GetStatusText());
}

void CAutomaticCalibrationView::Show()
{
    const auto enable = [this](int field, bool isEnabled) {
        GetFields().Find(field)->setEnabled(isEnabled && GetController().IsEditAllowed());
    };
    const EState state = m_procedure.GetState();
    const bool canChoose = (state == Idle || state == Aborted) && !GetContext().state.m_inService;
    // Of the procedures only the whole calibration needs them; in service none of them is meant yet.
    const bool needsSettings
        = GetContext().state.m_inService || GetFields().Get<CChoiceBox>(Selection).GetSelected() == Whole;
    enable(Selection, canChoose);
    enable(StartButton, canChoose);
    enable(AbortButton, m_procedure.CanAbort());
    enable(ContinueButton,
        state == Waiting && Judge(m_procedure.GetStatus()) == Waiting && !GetContext().state.m_inService);
    // After Finished or Failed, Start stays disabled until OK has reset the procedure.
    enable(OkButton, state != Idle && !m_procedure.IsRunning());
    enable(ModifySettings, needsSettings && !m_procedure.CanAbort());
    GetFields().Find(Note)->setEnabled(needsSettings);
    GetFields().Get<CLabel>(Result).setText(GetResultText());
}

void CAutomaticCalibrationView::ShowSettings()
{
    const CDeviceAccess& device = GetContext().device;
    // The raw value is a text, and "0" is the linear type. For other types the stroke length is
    // hidden together with its caption.
    const bool isLinear = device.GetValue(ParameterId::Trans1ValveType) == QStringLiteral("0");
    const QString unit = device.Describe<CEnumParameterDescriptor>(ParameterId::StrokeLengthUnitIndex)
                             .GetCaption(device.GetValue(ParameterId::StrokeLengthUnitIndex).toUInt());
    GetFields().Get<CLabel>(Stroke).setText(device.GetValue(ParameterId::StrokeLengthValue) + u' ' + unit);
    for (const int field : { StrokeCaption, Stroke })
        GetFields().Find(field)->setVisible(isLinear);
}

void CAutomaticCalibrationView::FillList()
{
    auto& selection = GetFields().Get<CChoiceBox>(Selection);
    const int selected = std::max(selection.GetSelected(), 0);
    QStringList captions;
    for (const auto& kind : std::span(Kinds).first(Unknown))
        captions.append(TranslateCaption(GetTexts(), QString::fromLatin1(kind.caption)));
    selection.SetItems(captions);
    selection.Select(selected);
    auto& list = GetFields().Get<CListBox>(LogList);
    list.RemoveLines();
    for (const QString& caption : m_log)
        list.AddLine(TranslateCaption(GetTexts(), caption));
}

// Puts into the new language what the page writes itself: the kinds, the log, the settings, the
// stroke length and the result.
void CAutomaticCalibrationView::ApplyTexts()
{
    FillList();
    CDeviceView::ApplyTexts();
    m_settings.ShowAll();
    ShowSettings();
    Show();
}

void CAutomaticCalibrationView::RefreshControls()
{
    CDeviceView::RefreshControls();
    Show();
}
