/*
 * Describes the settings of the multi step test, works out the way of the valve from them and
 * shows what the device has found out about each step. MakePlan turns the settings into setpoints,
 * and GetStepTimes reads the steps back out of the plan, so the number of results, the notes and
 * the marks all depend on it. OnVectors fills m_results, ListResults lists the chosen kind of
 * result, and a double click on a line calls Mark, which draws it into the plot. When the plan is
 * drawn anew or the results are cleared, ForgetSteps drops the results.
 */
#include "OnlineParameterization/Diagnostics/MultiStepTestView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/ListBox.h"

#include <algorithm>
#include <cmath>
#include <limits>

using namespace std::chrono_literals;
using namespace ParameterId;

namespace {

using enum SParameterField::EKind;
using enum SParameterField::ECheck;

// The numbers of the choice and the list in the table below.
enum EField { Result = 528, Results = 243 };

constexpr char MultiStepTable[] = R"(
page 598 447
group      -   6  48 160 100  "Test Settings"
label      -  14  64  74   9  "Start Position:" soft
entry    519 102  62  44  13  right state TT_MSTV_ED_START
label      - 149  64  10   9  "%" soft
label      -  14  81  74   9  "Step Size:" soft
entry    520 102  79  44  13  right state TT_MSTV_ED_AMPL_STSIZE
label      - 149  81  10   9  "%" soft
label      -  14  98  74   9  "Step Length:" soft
entry    212 102  96  44  13  right state TT_MSTV_ED_STEPL
label      - 149  98  10   9  "s" soft
label      -  14 115  74   9  "Number of Waves:" soft
entry    215 102 113  44  13  right state TT_MSTV_ED_CYCWAV
label      -  14 132  74   9  "Pre Test Time:" soft
entry    213 102 130  44  13  right state TT_MSTV_ED_PRESTEP
label      - 149 132  10   9  "s" soft
group      -   6 150 160  50  "Test Actions"
button   533  14 163  71  15  "Default" TT_MSTV_BN_DEFAUVAL
button   534  88 163  71  15  "Apply" TT_MSTV_BN_APPLY
button   535  14 181  71  15  "Start" TT_MSTV_BN_START
button   549  88 181  71  15  "Abort" TT_MSTV_BN_ABORT
group      -   6 202 160  92  "Test Status"
label    539  14 215 145  26  wrapped
progress 536  14 243 145   6  hidden
lamp     637  14 252  11  10  TT_COM_LED_TEST_OK
label      -  30 252 129   9  "Test OK"
lamp     638  14 266  11  10  TT_COM_LED_TEST_IN_PROGRESS
label      -  30 266 129   9  "Test in progress"
lamp     639  14 280  11  10  TT_COM_LED_TEST_NOK
label      -  30 280 129   9  "Test aborted"
group      -   6 296 160 149  "Test Results"
choice   528  14 309 145  13  TT_MSTV_CMB_SHOWRESFOR
label      -  14 325 145   9  "Result Data:" soft
list     243  14 335 145 105
group      - 168  48 424 324
plot     558 170  50 420 320
group      - 168 374 424  33  "Graph Actions"
button   695 175 387  71  15  "Clear All" TT_MSTV_BN_CLRALL
button   693 250 387  71  15  "Save" TT_MSTV_BN_SAVE
button   694 325 387  71  15  "Load" TT_MSTV_BN_LOAD
label      - 170 409 422   9  "Apply the settings before starting the test." soft
label      - 170 418 422   9  "Multi step test can only be conducted when the device is in 'Out of Service' mode." soft
label      - 170 427 422  18  "When the vector results are uploaded, select the vector from dropdown list and double click on the value listed in results data to visualize the results on the graph." soft wrapped
)";

// The factor leads from the number of the device to the one shown: 500 times 0.1 is 50.0 %. A
// factor of 1 marks a plain count, which is checked as a whole number and shown without decimals.
// The standard value and the limits are given as the user sees them.
constexpr SParameterField MakeSetting(
    int field, std::uint32_t parameter, const char* standard, double minimum, double maximum, double factor)
{
    return { .field = field,
        .parameter = parameter,
        .kind = Number,
        .standard = standard,
        .check = factor == 1 ? Whole : Range,
        .applyButton = CTestView::ApplyButton,
        .minimum = minimum,
        .maximum = maximum,
        .factor = factor,
        .decimals = factor == 1 ? 0 : 1,
        .isWhole = true };
}

constexpr SParameterField MultiStepFields[] = {
    MakeSetting(519, StepTestParamsStartPointMs, "50.0", -20, 120, 0.1),
    MakeSetting(215, StepTestParamsNoOfWavesMs, "4", 1, 14, 1),
    MakeSetting(520, StepTestParamsAmplitudeMs, "10.0", -20, 120, 0.1),
    MakeSetting(213, StepTestParamsPreStepTimeMs, "2.0", 0, 65, 0.001),
    MakeSetting(212, StepTestParamsStepLengthMs, "2.0", 1, 15, 0.001),
};
constexpr std::uint32_t MultiStepOrder[] = { StepTestParamsStartPointMs, StepTestParamsAmplitudeMs,
    StepTestParamsStepLengthMs, StepTestParamsPreStepTimeMs, StepTestParamsNoOfWavesMs };

constexpr SParameterPage MultiStepPage { MultiStepTable, { MultiStepFields, MultiStepOrder } };

// In the order of EResult, with the prompt at NoResult: the line chosen in the box is cast to
// EResult without any further lookup.
constexpr const char* ResultNames[]
    = { "Select Result Variable", "Dead time (s)", "T63(s)", "T86 (s)", "Overshoot (%)", "Settling time (s)" };

}

CMultiStepTestView::CMultiStepTestView(std::int32_t viewId, const SPageContext& context)
    : CTestView(viewId, context, MultiStepPage,
        { .name = "Multi Step Test",
            .startCommands = { DeviceCommand::StartSteps },
            .positionCommand = DeviceCommand::AskStepPositions,
            .vectorCommand = DeviceCommand::AskStepVectors,
            .endsWithDevice = true,
            .files = { "mst", "Save multi step test results as", "Open multi step test results" } })
    , m_resultMark(GetPlot().AddChannel(QStringLiteral("t63"), PlotLines::Result))
    , m_startMark(GetPlot().AddChannel(QStringLiteral("Step Start"), PlotLines::StepStart))
{
    // The list has one line for each step in order, so the line that was clicked is the number of
    // the step, counted from 0.
    GetFields().Get<CChoiceBox>(Result).onSelect = [this] { ListResults(); };
    GetFields().Get<CListBox>(Results).onDoubleClick = [this](int line) { Mark(std::size_t(line)); };
    HideMarks();
    // Fills the choice box first, so that ForgetSteps finds a first line to select. The class is
    // named because the constructor means this very version.
    CMultiStepTestView::ApplyTexts();
    ForgetSteps();
}

// The way of the valve

CTestView::SPlan CMultiStepTestView::MakePlan() const
{
    // The settings come as the device holds them, in tenths of a percent and in milliseconds; the
    // plan wants percent and seconds.
    const double start = GetSetting(StepTestParamsStartPointMs) / 10;
    const double length = GetSetting(StepTestParamsStepLengthMs) / 1000;
    const int waves = int(GetSetting(StepTestParamsNoOfWavesMs));
    SPlan plan { .setpoints = { { 0, start } }, .recordingStart = GetSetting(StepTestParamsPreStepTimeMs) / 1000 };
    double time = plan.recordingStart;
    for (int wave = 0; wave < waves; ++wave) {
        // Even waves go one way and odd ones the other, and each pair goes one step size further.
        // With a start of 50 %, a step size of 10 % and four waves, the positions are 60, 40, 70
        // and 30 %. A negative step size turns the directions round.
        const int direction = wave % 2 == 0 ? 1 : -1;
        const double position = start + direction * (wave / 2 + 1) * GetSetting(StepTestParamsAmplitudeMs) / 10;
        // Two points at the same time make an upright edge, which GetStepTimes later recognizes as
        // a step. Each wave stays out for one step length and then at the start for another.
        plan.setpoints.insert(plan.setpoints.end(),
            { { time, start }, { time, position }, { time + length, position }, { time + length, start } });
        time += 2 * length;
    }
    plan.setpoints.emplace_back(time, start);
    // The time before the first step is left out: four waves of 2 s steps are recorded for 2 * 4 *
    // 2 = 16 s. After 2 s of waiting the way ends at 18 s, and the axis at 19 s.
    plan.recordedTime = 2 * waves * length;
    plan.axisEnd = time + 1;
    return plan;
}

std::uint32_t CMultiStepTestView::ChooseCommand() const { return DeviceCommand::StartSteps; }

std::vector<double> CMultiStepTestView::GetStepTimes() const
{
    std::vector<double> times;
    const auto& points = GetPlan().setpoints;
    // A step is a point whose position differs from the one before, so each wave gives two, there
    // and back. Four waves with 2 s before them and 2 s steps give 2, 4, 6 and so on up to 16 s.
    // With a step size of 0 there are none.
    for (std::size_t index = 1; index < points.size(); ++index) {
        if (points[index].y() != points[index - 1].y())
            times.push_back(points[index].x());
    }
    return times;
}

// What the device has found out

int CMultiStepTestView::CountVectorFrames() const
{
    // Five results for each step; the division rounds down, and the added frame takes in the
    // remainder.
    return int(GetStepTimes().size() * ResultCount) / CFrameUpload::DataWords + 1;
}

void CMultiStepTestView::OnVectors(const CFrameUpload::SFrame& frame)
{
    // The first frame makes room for all steps and fills it with NaN; for later frames of the same
    // plan the size stays, and with it the values already there. What a lost frame would have
    // brought remains NaN.
    m_results.resize(GetStepTimes().size() * ResultCount, std::numeric_limits<double>::quiet_NaN());
    // The place follows from the frame's number and not from what came before, so a lost frame
    // does not shift the values of the next ones.
    std::size_t index = std::size_t(frame.number) * CFrameUpload::DataWords;
    for (const std::int16_t word : frame.data) {
        // The device sends hundredths: 85 becomes 0.85. Words behind the last result are ignored.
        if (index < m_results.size())
            m_results[index++] = word / 100.0;
    }
}

void CMultiStepTestView::OnResults()
{
    const double start = GetSetting(StepTestParamsStartPointMs) / 10;
    const double middle = GetSetting(StepTestParamsStepLengthMs) / 1000 / 2;
    // The sign follows the step size, so that the numbers stay on the side away from the valve's
    // way when the first wave goes down.
    const double distance = GetSetting(StepTestParamsAmplitudeMs) > 0 ? 5 : -5;
    int number = 0;
    for (const double time : GetStepTimes()) {
        // Steps 1 and 2 belong to the first wave, 3 and 4 to the second: for a start of 50 % the
        // former are written at 45 %, the latter at 55 %, each in the middle of its step length.
        // The number is raised only in the call below, after this line has used it.
        const bool isFirstWay = number / 2 % 2 == 0; // there and back; the number stands on the other side
        GetPlot().notes.push_back(
            { QPointF(time + middle, isFirstWay ? start - distance : start + distance), QString::number(++number) });
    }
    GetPlot().update();
    EnableButtons();
}

void CMultiStepTestView::ListResults()
{
    auto& list = GetFields().Get<CListBox>(Results);
    list.RemoveLines();
    HideMarks();
    // GetResult must not be asked without a selection, since its index would fall before the
    // results of the step.
    if (GetSelected() == NoResult)
        return;
    m_resultMark.title = GetFields().Get<CChoiceBox>(Result).currentText();
    for (std::size_t step = 0; step < m_results.size() / ResultCount; ++step) {
        const double result = GetResult(step);
        const QString text = std::isnan(result) ? QStringLiteral("?") : QString::number(result, 'f', 2);
        list.AddLine(QStringLiteral("%1 -  %2").arg(step + 1, -3).arg(text));
    }
    list.scrollToTop();
}

CMultiStepTestView::EResult CMultiStepTestView::GetSelected() const
{
    // A negative selection, as in a box without a choice, counts as NoResult.
    return EResult(std::max(GetFields().Get<CChoiceBox>(Result).GetSelected(), 0));
}

double CMultiStepTestView::GetResult(std::size_t step) const
{
    // The results of a step lie together, and minus 1 skips NoResult: T86 of the third step is 2 *
    // 5 + 3 - 1 = 12. An index past the end throws.
    return m_results.at(step * ResultCount + std::size_t(GetSelected()) - 1);
}

void CMultiStepTestView::ForgetSteps()
{
    // Emptied before EnableButtons, which locks the choice when there are no results.
    m_results.clear();
    GetFields().Get<CChoiceBox>(Result).Select(NoResult);
    GetFields().Get<CListBox>(Results).RemoveLines();
    EnableButtons();
}

// In the plot

void CMultiStepTestView::Mark(std::size_t step)
{
    HideMarks();
    const double result = GetResult(step);
    // Overshoot is a percentage and has no place on the time axis; a lost result has none either.
    // The old marks are already hidden by then.
    if (GetSelected() == Overshoot || std::isnan(result))
        return;
    const SPlotAxis& axis = GetPlot().vertical.front();
    const auto draw = [&](SPlotChannel& mark, double time) {
        mark.isShown = true;
        mark.points = { { time, axis.minimum }, { time, axis.minimum + axis.span } };
    };
    // The result is a time counted from its step: 0.85 s for a step at 2 s puts the marks at 2 and
    // 2.85 s, each over the full height of the axis.
    const double start = GetStepTimes().at(step);
    draw(m_startMark, start);
    draw(m_resultMark, start + result);
}

void CMultiStepTestView::HideMarks()
{
    for (SPlotChannel* mark : { &m_resultMark, &m_startMark }) {
        mark->isShown = false;
        mark->points.clear();
    }
    GetPlot().update();
}

void CMultiStepTestView::DrawPlan()
{
    CTestView::DrawPlan();
    // The results are matched to the steps of the plan by their place, so those of an earlier plan
    // would be put at the wrong times.
    ForgetSteps();
    HideMarks();
}

void CMultiStepTestView::ClearResults()
{
    CTestView::ClearResults();
    ForgetSteps();
    HideMarks();
}

void CMultiStepTestView::EnableButtons()
{
    CTestView::EnableButtons();
    GetFields().Get<CChoiceBox>(Result).setEnabled(!m_results.empty() && !IsBusy());
}

void CMultiStepTestView::ApplyTexts()
{
    CTestView::ApplyTexts();
    // Read before the items are replaced, then selected again, so that a change of language keeps
    // the user's choice.
    const EResult selected = GetSelected();
    QStringList names;
    for (const char* name : ResultNames)
        names.append(TranslateCaption(GetTexts(), QString::fromLatin1(name)));
    auto& choice = GetFields().Get<CChoiceBox>(Result);
    choice.SetItems(names);
    choice.Select(selected);
    m_startMark.title = TranslateCaption(GetTexts(), QStringLiteral("Step Start"));
    if (selected != NoResult)
        m_resultMark.title = names[selected];
}
