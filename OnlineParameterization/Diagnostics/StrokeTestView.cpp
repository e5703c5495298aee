/*
 * Runs a partial stroke test: it works out the setpoint curve from the settings, draws it and
 * shows how the valve followed it. CTestView applies, starts, uploads and draws, and it calls the
 * overrides here at set points of that path: OnApplied, OnFinished, OnFirstPosition, OnVectors,
 * OnResults. The automatic test goes the same way up to OnApplied, after which a first test is
 * started at once. Whether it is on comes from the mode that the device tells, while m_isStarting
 * and m_isStopping bridge the time until that answer. Buttons, list and status are worked out from
 * these three flags.
 */
#include "OnlineParameterization/Diagnostics/StrokeTestView.h"

#include "DTM/Foundation/TimeLimits.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/ListBox.h"

#include <algorithm>

using namespace std::chrono_literals;
using namespace ParameterId;

namespace {

using enum SParameterField::EKind;
using enum SParameterField::ECheck;

// These numbers must match those in StrokeTable, as the code finds a field by its number. The two
// names after AutomaticButton count on from 605 to 606 and 607, so neither may be moved away from
// it.
enum EField {
    Mode = 467,
    UploadButton = 568,
    AutomaticButton = 605,
    UploadLastButton,
    StopUploadButton,
    AutomaticList = 243,
    Warning = 633
};

constexpr char StrokeTable[] = R"(
page 598 447
group      -   6  48 160 130  "Test Settings"
label      -  14  64  60   9  "PST Type:" soft
choice   466  88  62  71  13  state TT_PSTV_CMB_TYPE
label      -  14  83  74   9  "Setpoint Change:" soft
entry    572 102  81  44  13  right state TT_PSTV_ED_SPCHANGE
label      - 149  83  10   9  "%" soft
label      -  14 102  74   9  "Max Waiting Time:" soft
entry    573 102 100  44  13  right state TT_PSTV_ED_MAXTIME
label      - 149 102  10   9  "s" soft
label      -  14 121  74   9  "Pause Time:" soft
entry    576 102 119  44  13  right state TT_PSTV_ED_PAUSETIME
label      - 149 121  10   9  "s" soft
label      -  14 140  60   9  "PST mode:" soft
choice   467  88 138  71  13  state TT_PSTV_CMB_MODE
label      -  14 159  74   9  "Time Interval:" soft
entry    571 102 157  44  13  right state TT_PSTV_ED_TIME
label      - 149 159  10   9  "h" soft
group      -   6 180 160  70  "Test Actions"
button   533  14 194  71  15  "Default" TT_PSTV_BN_DEFAULT
button   534  88 194  71  15  "Apply" TT_PSTV_BN_APPLY
button   535  14 212  71  15  "Start" TT_PSTV_BN_START
button   549  88 212  71  15  "Abort" TT_PSTV_BN_ABORT
button   568  14 230  71  15  "Upload" TT_PSTV_BN_UPLOAD
button   607  88 230  71  15  "Stop Upload" TT_PSTV_BN_STOP_UPLOAD_LAST
group      -   6 252 160 108  "Test Status"
label    539  14 266 145  26  wrapped
progress 536  14 295 145   7  hidden
lamp     637  14 308  11  10  TT_COM_LED_TEST_OK
label      -  30 309 129   9  "Test OK"
lamp     638  14 325  11  10  TT_COM_LED_TEST_IN_PROGRESS
label      -  30 326 129   9  "Test in progress"
lamp     639  14 342  11  10  TT_COM_LED_TEST_NOK
label      -  30 343 129   9  "Test not OK"
group      - 168  48 424 258
plot     558 170  50 420 254
group      - 168 308 240 133  "Automatic Test Result"
label      - 176 324 100   9  "Automatic PST Start/Abort:" soft
button   605 280 321  58  15  TT_PSTV_BN_AUTO_START_STOP
button   606 342 321  58  15  "Upload Last" TT_PSTV_BN_UPLOAD_LAST
list     243 176 340 224  84
label    633 176 427 224  10  "This action will move the valve at regular intervals." chipWarning hidden
group      - 410 308 182  33  "Graph Actions"
button   695 417 321  54  15  "Clear All" TT_PSTV_BN_CLRALL
button   693 474 321  54  15  "Save" TT_PSTV_BN_SAVE
button   694 531 321  54  15  "Load" TT_PSTV_BN_LOAD
label      - 412 348 180  18  "Apply the settings before starting the test." wrapped soft
label      - 412 368 180  18  "Configure auto PST after manual PST." wrapped soft
label      - 412 388 180  18  "Auto PST is executed when the device is in 'In Service' mode." wrapped soft
label      - 412 408 180  18  "Abort auto PST to conduct manual PST." wrapped soft
)";

// Both ends are in the unit the user sees: a waiting time of at most 60 s is 60 here, although the
// device holds it as 60000.
struct SLimits {
    double minimum;
    double maximum;
};

// The factor leads from the device's number to the shown one: with 0.001, 5000 becomes 5.0. The
// time interval is the one number tied to another setting, as it matters only while the mode is 1,
// automatic.
constexpr SParameterField MakeStrokeNumber(
    int field, std::uint32_t parameter, const char* standard, const SLimits& limits, double factor)
{
    return { .field = field,
        .parameter = parameter,
        .kind = Number,
        .standard = standard,
        .check = Range,
        .usedWhile
        = parameter == PstParamsTimeInterval ? SParameterField::SUse { PstParamsPstMode, 1 } : SParameterField::SUse {},
        .applyButton = CTestView::ApplyButton,
        .minimum = limits.minimum,
        .maximum = limits.maximum,
        .factor = factor,
        .decimals = factor == 1 ? -1 : 1,
        .isWhole = true };
}

// The two choices are held as the position in their items, so 0 is Step or Manual and 1 is Ramp or
// Automatic; IsRamp and OnParameter rely on that order. Func1ReadbackValue has no field on the
// page: it is listed for MakePlan, which begins the curve there.
constexpr SParameterField StrokeFields[] = {
    { .field = 466,
        .parameter = PstParamsPstType,
        .kind = Position,
        .standard = "1",
        .applyButton = CTestView::ApplyButton,
        .items = "Step|Ramp" },
    { .field = Mode,
        .parameter = PstParamsPstMode,
        .kind = Position,
        .standard = "0",
        .applyButton = CTestView::ApplyButton,
        .items = "Manual|Automatic" },
    { .parameter = Func1ReadbackValue, .applyButton = CTestView::ApplyButton },
    MakeStrokeNumber(572, PstParamsSetpointChange, "-30.0", { -30, 30 }, 0.1),
    MakeStrokeNumber(571, PstParamsTimeInterval, "100", { 1, 11000 }, 1),
    MakeStrokeNumber(573, PstParamsMaxWaitTime, "5.0", { 1, 60 }, 0.001),
    MakeStrokeNumber(576, PstParamsPauseTime, "0.0", { 0, 60 }, 0.001),
};
constexpr std::uint32_t StrokeOrder[] = { PstParamsPstMode, PstParamsPstType, PstParamsSetpointChange,
    PstParamsTimeInterval, PstParamsMaxWaitTime, PstParamsPauseTime };

constexpr SParameterPage StrokePage { StrokeTable, { StrokeFields, StrokeOrder } };

// One constant for showing and taking back, because TakeBackStatus recognises the message by its
// text.
constexpr char StillOn[] = "The automatic test may still be on. Abort it.";

}

// Because a vector command is given, the base class follows the upload of positions with a second
// one, which ends up in OnVectors. Without needsOutOfService, IsServiceRight holds in either mode,
// so a manual test does not depend on it.
CStrokeTestView::CStrokeTestView(std::int32_t viewId, const SPageContext& context)
    : CTestView(viewId, context, StrokePage,
        { .name = "Partial Stroke Test",
            .startCommands = { DeviceCommand::StartStroke },
            .positionCommand = DeviceCommand::AskStrokePositions,
            .vectorCommand = DeviceCommand::AskStrokeVectors,
            .endsWithDevice = true,
            .needsOutOfService = false,
            .timing = { .untilFrame = 3s, .untilNext = 1s },
            .files = { "pst", "Save partial stroke test results as", "Open partial stroke test results" } })
    , m_switch(context.command, [](const auto&) {}) // the device tells whether it is off
    , m_t63(GetPlot().AddChannel(QStringLiteral("t63"), PlotLines::Result))
{
    const auto connect = [this](int button, auto function) { GetFields().Get<CButton>(button).onClick = function; };
    // Both upload buttons do the same; they differ in when EnableButtons frees them, this one
    // outside the automatic test and the other during it.
    connect(UploadButton, [this] { FetchResults(); });
    connect(UploadLastButton, [this] { FetchResults(); });
    connect(StopUploadButton, [this] { StopFetching(); });
    connect(AutomaticButton, [this] { SwitchAutomatic(); });
    m_t63.isShown = false;
    GetPlot().hasFixedRanges = true;
    // Gives the button its caption and the list its first line before the device has told
    // anything.
    ShowAutomatic();
}

// What it should look like

bool CStrokeTestView::IsRamp() const { return GetSetting(PstParamsPstType) != 0; }

// A step that has a pause lasts as long as that.
double CStrokeTestView::GetWaitingTime() const
{
    // Both times are in milliseconds. With a maximum of 5000 and a pause of 2000, a step waits 2 s
    // and a ramp 5 s; with a pause of 0 the step waits 5 s, too.
    const double pause = GetSetting(PstParamsPauseTime);
    return (IsRamp() || pause == 0 ? GetSetting(PstParamsMaxWaitTime) : pause) / 1000;
}

CTestView::SPlan CStrokeTestView::MakePlan() const
{
    // Once results have been uploaded, the curve begins where the valve really stood then; before
    // that, the present position has to do.
    const double start = m_startPosition.value_or(GetSetting(Func1ReadbackValue));
    // The change is held in tenths of a percent: from 50, a setting of -300 leads to 20.
    const double end = start + GetSetting(PstParamsSetpointChange) / 10;
    const double wait = GetWaitingTime();
    const double pause = GetSetting(PstParamsPauseTime) / 1000;
    SPlan plan;
    // With a start of 50, an end of 20, a wait of 5 s and a pause of 2 s, the ramp goes through
    // (0, 50), (2.5, 20), (4.5, 20), (7, 50) and (12, 50). The step without a pause goes through
    // (0, 50), (0, 20), (5, 20), (5, 50) and (10, 50); two points at the same time make its
    // upright edges.
    if (IsRamp())
        plan.setpoints = { { 0, start }, { wait / 2, end }, { wait / 2 + pause, end }, { wait + pause, start },
            { 2 * wait + pause, start } };
    else
        plan.setpoints = { { 0, start }, { 0, end }, { wait, end }, { wait, start }, { 2 * wait, start } };
    // The base class derives from this how many samples to fetch, so it must reach to the last
    // setpoint. 12 s give an axis end of 12 * 1.1 + 4 = 17.2.
    plan.recordedTime = plan.setpoints.back().x();
    plan.axisEnd = plan.recordedTime * 1.1 + 4;
    return plan;
}

void CStrokeTestView::DrawPlan()
{
    // The line belongs to the curve that is being replaced; OnVectors shows it again for the new
    // one.
    m_t63.isShown = false;
    CTestView::DrawPlan();
}

// Its results

std::uint32_t CStrokeTestView::ChooseCommand() const { return DeviceCommand::StartStroke; }

// Frees the upload button through EnableButtons, until other settings are applied.
void CStrokeTestView::OnFinished() { m_hasTested = true; }

void CStrokeTestView::OnFirstPosition(double position)
{
    // Redrawing clears the plot, so this has to come before the first sample is added, as
    // DrawPositions sees to. The length of the plan does not depend on the start, so the number of
    // samples stays as it was.
    m_startPosition = position;
    DrawPlan();
}

void CStrokeTestView::OnVectors(const CFrameUpload::SFrame& frame)
{
    // The first word is the time in hundredths of a second, so 250 is 2.5 s. Reading it needs a
    // frame with data, and OnFrame passes on no others.
    const SPlotAxis& axis = GetPlot().vertical.front();
    const double time = frame.data.front() / 100.0;
    if (time <= 0)
        return; // the valve has not come so far
    // An upright line over the whole height of the axis as it is now.
    m_t63.points = { { time, axis.minimum }, { time, axis.minimum + axis.span } };
    ShowT63(time);
}

void CStrokeTestView::ShowT63(double time)
{
    m_t63.isShown = true;
    m_t63.title = TranslateCaption(GetTexts(), QStringLiteral("t63 = %1 s")).arg(QString::number(time, 'f', 2));
    GetPlot().update();
}

void CStrokeTestView::OnResults() { m_hasUploaded = true; }

void CStrokeTestView::OnFileOpened()
{
    CPlot& plot = GetPlot();
    // Begins with -5 to 30 s and 30 to 110 %, then widens to hold the points. A point at 50 s
    // makes the span 55.
    plot.horizontal.minimum = -5;
    plot.horizontal.span = 35;
    plot.vertical.front().minimum = 30;
    plot.vertical.front().span = 80;
    for (const auto& channel : plot.GetChannels()) {
        for (const QPointF& point : channel->points) {
            plot.horizontal.span = std::max(plot.horizontal.span, point.x() - plot.horizontal.minimum);
            // The ends of the t63 line come from the axis at the time of drawing, not from a
            // measurement, so they must not stretch this one.
            if (channel.get() != &m_t63)
                GetPlot().vertical.front().Include(point.y());
        }
    }
    m_t63.isShown = false;
    // Makes the title anew from the time of the line, in the language of now.
    if (!m_t63.points.empty())
        ShowT63(m_t63.points.front().x());
}

void CStrokeTestView::ClearResults()
{
    // The next plan then begins at the present position again. m_hasTested stays, so the results
    // can be uploaded once more after clearing.
    m_startPosition.reset();
    m_hasUploaded = false;
    m_t63.isShown = false;
    CTestView::ClearResults();
    ShowAutomatic();
}

// The automatic test

void CStrokeTestView::SwitchAutomatic()
{
    // One button does both, and its caption follows the same flag.
    if (m_isAutomatic)
        return StopAutomatic();
    if (!GetContext().state.m_inService)
        return ShowStatus("Put the device into In Service");
    ApplySettings();
    // Where ApplySettings has left no reading under way, there is no answer to wait for, and
    // nothing counts as starting.
    m_isStarting = IsReading();
    m_orderTime = GetController().GetClock().GetElapsed();
    ShowAutomatic();
}

void CStrokeTestView::StopAutomatic()
{
    m_switch.AbortBy(PstParamsPstMode, 0); // before which comes the abort of a test that runs
    AbortTest();
    // Otherwise OnApplied could still start a test.
    m_isStarting = false;
    GetParameters().TakeBack(); // else the next click could switch it on again
    ForgetOutcome();
    // Set after AbortTest, which calls UpdateEditability: that could show StillOn before the
    // device has been asked.
    m_isStopping = true;
    ReadLater(ApplyButton); // which tells whether it is off
}

void CStrokeTestView::OnApplied()
{
    // The former test ran before these settings were applied, so its results no longer fit the
    // plan.
    m_hasTested = false;
    // The valve moves now, or when the device finds it due.
    const bool isLate = GetController().GetClock().GetElapsed() - m_orderTime >= TimeLimit::Order;
    // The exchange ends the starting in either case. If the answer took as long as
    // TimeLimit::Order or longer, no test is started here, since the valve would move long after
    // the click.
    if (std::exchange(m_isStarting, false) && m_isAutomatic && !isLate)
        StartTest();
}

// At once, whatever else the device has not told yet: the user may want to abort it.
void CStrokeTestView::OnParameter(std::uint32_t parameter)
{
    // While stopping, a mode for which IsWritten is false does not count as the word of the
    // device, and m_isAutomatic stays as it was.
    const auto isEntry = [this] { return m_isStopping && !GetContext().device.IsWritten(PstParamsPstMode); };
    const bool isNews = parameter == PstParamsPstMode && !isEntry();
    if (isNews)
        m_isAutomatic = GetSetting(PstParamsPstMode) != 0;
    CTestView::OnParameter(parameter);
    if (isNews)
        UpdateEditability();
    else if (parameter == Func1ActualMode && IsLoaded() && !IsBusy()) // for which the header asks
        GetContext().device.RequestRead(PstParamsPstMode); // others may switch it, too
}

void CStrokeTestView::UpdateEditability()
{
    // The reading ended without values, so the mode may or may not have been set. Taking it as on
    // keeps the abort within the user's reach.
    if (m_isStarting && !IsLoaded() && !IsReading())
        m_isAutomatic = m_isStopping = true; // the device may have taken it
    // The base class may call OnApplied from here, which still needs m_isStarting; hence that is
    // cleared further down.
    CTestView::UpdateEditability();
    if (IsReading())
        return;
    m_isStarting = false;
    // Stopping ends as soon as the device tells that the mode is off; if it is still on, the
    // warning appears.
    m_isStopping = m_isStopping && m_isAutomatic;
    ShowAutomatic();
    if (m_isStopping)
        ShowStatus(StillOn);
    else
        TakeBackStatus(StillOn);
}

void CStrokeTestView::EnableButtons()
{
    // The base class decides first; what follows overrules it for this page.
    CTestView::EnableButtons();
    const bool mayUse = GetController().IsEditAllowed();
    const bool isFree = !IsBusy() && IsEditable();
    // What is chosen on the page, which may differ from what the device does, as m_isAutomatic
    // tells it.
    const bool isChosen = GetParameters().GetValue(Mode) == QStringLiteral("1");
    const auto enable = [this](int button, bool isEnabled) { GetFields().Get<CButton>(button).setEnabled(isEnabled); };
    if (m_isAutomatic)
        GetParameters().Enable(false);
    // With automatic chosen, the settings go to the device through AutomaticButton, so the manual
    // way is closed.
    if (m_isAutomatic || isChosen) {
        for (const int button : { +ApplyButton, +StartButton })
            enable(button, false);
    }
    if (m_isAutomatic) {
        enable(DefaultButton, false);
        enable(AbortButton, false); // it would leave the automatic test on
    }
    // Aborting asks for nothing but the right to edit, so it works while busy or without loaded
    // values; starting needs valid entries, too.
    enable(AutomaticButton, m_isAutomatic ? mayUse : isFree && isChosen && GetParameters().IsValid(ApplyButton));
    enable(UploadButton, isFree && !m_isAutomatic && m_hasTested && IsRecorded());
    enable(UploadLastButton, isFree && m_isAutomatic && !IsOtherRecorded());
    enable(StopUploadButton, mayUse && IsFetching());
    GetFields().Get<CLabel>(Warning).setVisible(m_isAutomatic || isChosen);
    ShowAutomatic();
}

void CStrokeTestView::ShowAutomatic()
{
    SetCaption(*GetFields().Find(AutomaticButton),
        TranslateCaption(GetTexts(), m_isAutomatic ? QStringLiteral("Abort") : QStringLiteral("Start")));
    const QStringList lines = ListAutomatic();
    // EnableButtons comes here often, so the list is filled anew just when its lines differ from
    // the former ones.
    if (std::exchange(m_lines, lines) == lines)
        return;
    auto& list = GetFields().Get<CListBox>(AutomaticList);
    list.RemoveLines();
    for (const QString& line : lines)
        list.AddLine(line);
}

QStringList CStrokeTestView::ListAutomatic() const
{
    const auto translate = [this](const char* text) { return TranslateCaption(GetTexts(), QString::fromLatin1(text)); };
    // Comes before the mode is looked at, as the device may already tell automatic while other
    // settings are still on their way.
    if (m_isStarting)
        return { translate("Configuring auto PST") };
    if (!m_isAutomatic)
        return { translate("No auto PST in progress") };
    // A shorter name is filled up with blanks, so the 14 characters of "Time interval:" get 10
    // more; a longer translation is not cut.
    constexpr int Column = 24;
    const auto describe = [&](const char* name, double value, const char* unit) {
        return translate(name).leftJustified(Column) + QString::number(value, 'f', 1) + QLatin1String(unit);
    };
    QStringList lines { describe("Time interval:", GetSetting(PstParamsTimeInterval), " h"),
        describe("Setpoint change:", GetSetting(PstParamsSetpointChange) / 10, " %"),
        describe("Max waiting time:", GetWaitingTime(), " s"),
        describe("Pause time:", GetSetting(PstParamsPauseTime) / 1000, " s"),
        translate("PST Type:").leftJustified(Column) + translate(IsRamp() ? "Ramp" : "Step"),
        translate("Automatic PST enabled") };
    // One of these lines at most: a running test hides the doubt about the record, which in turn
    // hides the finished upload.
    if (GetTest().IsRunning())
        lines.append(translate("Auto test status : In progress"));
    else if (IsOtherRecorded()) // whether the device has tested by itself since then, it does not tell
        lines.append(translate("Results may be of another test"));
    else if (m_hasUploaded)
        lines.append(translate("Upload finished"));
    return lines;
}

void CStrokeTestView::ApplyTexts()
{
    CTestView::ApplyTexts();
    // The lines are compared after translation, so another language fills the list anew.
    ShowAutomatic();
}
