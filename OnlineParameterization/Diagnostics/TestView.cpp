/*
 * Leads a device test from its settings to the recorded curve, drawn over the planned setpoints.
 * ApplySettings sends the entries; when they have been read back unchanged, UpdateEditability
 * draws the plan and StartTest may run. The run reports to OnTestChange, and a wish for results is
 * kept until TryToFetch can start the upload, whose frames come through OnFrame and end in
 * OnUploaded. UpdateEditability is where these paths meet: it settles what is pending, then sets
 * the buttons. The pages share m_recordedTest in the context, which tells whose test was recorded
 * last.
 */
#include "OnlineParameterization/Diagnostics/TestView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/ControlFace.h"
#include "UIFramework/Display/Lamp.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Label.h"

#include <QProgressBar>

#include <algorithm>
#include <cmath>
#include <limits>

using namespace std::chrono_literals;
using EState = CDeviceProcedure::EState;

namespace {

constexpr int MostFrames = 256; // they tell their number in a byte
// Sample 25 therefore lies 2.5 s after the start of the recording.
constexpr double SamplesPerSecond = 10;
constexpr char UploadAborted[] = "Results upload aborted by user";
// Also the text by which OnParameter finds the message again to take it back.
constexpr char NotOutOfService[] = "Put the device into Out of Service";

}

// The members after m_test read from it and not from test, whose content has been moved away by
// then.
CTestView::CTestView(std::int32_t viewId, const SPageContext& context, const SParameterPage& page, STest test)
    : CParameterView(viewId, context, page)
    , m_test(std::move(test))
    , m_plot(GetFields().Get<CPlot>(PlotField))
    , m_setpoints(m_plot.AddChannel(QStringLiteral("Input Setpoint"), PlotLines::Setpoint))
    , m_positions(m_plot.AddChannel(QStringLiteral("Output Position"), PlotLines::Position))
    , m_run(*this, { .name = m_test.name, .commands = m_test.startCommands })
    , m_upload(*this, m_test.timing)
    , m_files(*this, m_test.files)
    , m_watch(*this)
{
    const auto connect = [this](int button, auto function) { GetFields().Get<CButton>(button).onClick = function; };
    connect(DefaultButton, [this] { OnDefault(); });
    connect(ApplyButton, [this] { ApplySettings(); });
    connect(StartButton, [this] { StartTest(); });
    connect(AbortButton, [this] { AbortTest(); });
    connect(ClearButton, [this] { ClearResults(); });
    connect(SaveButton, [this] { m_files.Save([this](const QString& path) { return m_plot.Save(path); }); });
    connect(LoadButton, [this] {
        m_files.Open([this](const QString& path) {
            // A file that cannot be loaded ends here, before the state of the test is touched.
            if (!m_plot.Load(path))
                return false;
            m_upload.Stop(); // begun while the user was choosing
            ForgetTest();
            ShowPlotTexts(); // those in the file may be of another language
            OnFileOpened();
            UpdateEditability();
            return true;
        });
    });
    m_files.onMessage = [this](const QString& text) { ShowStatusText(text); };
    m_run.onChange = [this] { OnTestChange(); };
    m_run.onProgress = [this](int percent) { GetFields().Get<QProgressBar>(Progress).setValue(percent); };
    m_upload.onFrame = [this](const auto& frame) { OnFrame(frame); };
    m_upload.onEnd = [this] { OnUploaded(); };
    m_plot.fileKind = QString::fromLatin1(m_test.name);
    // Until there is a plan, the axis has the length that a default plan gives.
    m_plot.horizontal.span = SPlan().axisEnd;
    // Named with its class, because the part of a derived page does not exist yet while this
    // constructor runs.
    CTestView::ApplyTexts();
}

void CTestView::Activate()
{
    // An apply that was pending when the page was left does not count any more; the settings must
    // be applied again before a start.
    m_isApplying = m_isApplied = false;
    // A wish for results outlasts the absence only if the record is still of this page.
    if (!IsRecorded())
        m_wantsResults = false;
    CParameterView::Activate();
    m_watch.CallEachWhileVisible(2s, [this] {
        if (!IsBusy())
            m_run.Ask();
    });
}

// The settings

void CTestView::ApplySettings()
{
    if (!IsEditable() || IsBusy())
        return;
    ClearResults();
    m_isApplied = false;
    Apply(ApplyButton);
    // A reading has to follow in either case, because its end is what lets UpdateEditability judge
    // the settings.
    if (!IsReading())
        ReadLater(ApplyButton); // the plan follows what the device holds now
    // Set last: an UpdateEditability before the reading is under way would take the apply for
    // completed.
    m_isApplying = true;
}

void CTestView::UpdateEditability()
{
    CParameterView::UpdateEditability();
    if (IsReading()) {
        m_isApplied = false; // the device may hold other settings than those whose way is shown
    } else if (m_isApplying) {
        m_isApplying = false;
        // Applied means that the values have been loaded and no entry differs from them. Otherwise
        // the start stays locked.
        m_isApplied = IsLoaded() && !GetParameters().IsChanged();
        if (m_isApplied) {
            DrawPlan();
            ShowStatus(IsServiceRight() ? "" : NotOutOfService);
            OnApplied();
        } else {
            ShowStatus(IsLoaded() ? "The device does not hold all these settings" : "");
        }
    }
    // Before the buttons, as an upload that begins here makes the page busy.
    TryToFetch();
    EnableButtons();
}

void CTestView::OnParameter(std::uint32_t parameter)
{
    CParameterView::OnParameter(parameter);
    if (parameter != ParameterId::Func1ActualMode)
        return;
    if (IsServiceRight())
        TakeBackStatus(NotOutOfService);
    EnableButtons();
}

// The test

bool CTestView::IsServiceRight() const { return !m_test.needsOutOfService || !GetContext().state.m_inService; }

bool CTestView::CanStart()
{
    // An entry changed after applying locks the start again, since the plan shows the applied
    // settings. The button and StartTest both ask this, so a click that comes too late does
    // nothing.
    return m_isApplied && IsEditable() && !IsBusy() && IsServiceRight() && !GetParameters().IsChanged();
}

void CTestView::StartTest()
{
    if (!CanStart())
        return;
    GetMessage().Clear(); // it tells of the settings
    DrawPlan(); // the user may have cleared it, or opened a file
    m_run.Start(ChooseCommand());
}

void CTestView::AbortTest()
{
    // With no run here that can be aborted, the abort is sent all the same but must not look like
    // a failed test. So the state before it is kept for the lamps; a second click keeps the first
    // one's.
    if (!m_run.CanAbort()) {
        const EState state = m_quietAbort ? m_quietAbort->stateBefore : m_run.GetState();
        m_quietAbort = { state, IsFetching() ? UploadAborted : "Aborted by user" };
    }
    m_run.Abort(); // before all else
    // Must be cleared before UpdateEditability, which would otherwise begin the upload anew.
    m_wantsResults = false;
    m_upload.Stop();
    UpdateEditability();
}

void CTestView::OnTestChange()
{
    const EState state = m_run.GetState();
    // Any other state means that something new has happened, and the quiet abort is over.
    if (state != EState::Aborting && state != EState::Aborted)
        m_quietAbort.reset();
    const EState former = std::exchange(m_shownState, state);
    const bool isNews = former != state;
    // A refused test has recorded nothing, so the record goes back to its former owner.
    if (isNews && state == EState::Refused && IsRecorded())
        GetContext().state.m_recordedTest = m_formerRecord;
    if (isNews && m_run.IsRunning()) {
        // The next test needs its settings applied again, and a wish for older results is dropped,
        // as the new test takes over the record.
        m_isApplied = m_wantsResults = false;
        m_lostFrames = 0;
        if (!m_quietAbort)
            m_formerRecord = std::exchange(GetContext().state.m_recordedTest, GetViewId());
    }
    if (isNews && state == EState::Running && former != EState::Starting && !IsReading())
        ReadLater(ApplyButton); // who has started it may have changed them
    // A new state replaces the message; the same state leaves it and just refreshes the text and
    // the lamps.
    if (isNews)
        ShowTestStatus();
    else
        RefreshStatus();
    // Before UpdateEditability, so that the buttons already follow what OnFinished has noted.
    if (isNews && state == EState::Finished && IsRecorded())
        OnFinished();
    UpdateEditability();
}

// Its results

void CTestView::FetchResults()
{
    // This is just a wish: UpdateEditability tries it at once and again whenever it is called,
    // until the device is loaded, answering and free.
    m_wantsResults = true;
    if (IsOld())
        ShowStatus("The results follow when the device answers");
    UpdateEditability();
}

void CTestView::TryToFetch()
{
    if (!m_wantsResults || !IsLoaded() || IsOld() || IsBusy())
        return;
    // Also sets m_plan, from which CountSamples takes the length, and clears the former curve.
    DrawPlan();
    m_lostFrames = 0;
    m_isFetchingVectors = false;
    // Rounds up, so that a partly filled last frame is fetched, too. If a frame held 50 words, 120
    // samples would make 169 / 50 = 3 frames. An empty plan still asks for one.
    m_frameCount = std::max(1, (CountSamples() + CFrameUpload::DataWords - 1) / CFrameUpload::DataWords);
    if (m_upload.Start(
            { .command = m_test.positionCommand, .frameCount = m_frameCount, .endsWithDevice = m_test.endsWithDevice }))
        ShowStatus("Results upload in progress");
}

void CTestView::StopFetching()
{
    m_wantsResults = false;
    m_upload.Stop();
    ShowStatus(UploadAborted);
    UpdateEditability();
}

int CTestView::CountSamples() const
{
    // The cast to int cuts off decimals, so a product of 119.9999999 would lose a sample; with
    // this it gives 120.
    constexpr double Rounding = 1e-6;
    return int(std::clamp(
        m_plan.recordedTime * SamplesPerSecond + Rounding, 0.0, double(MostFrames * CFrameUpload::DataWords)));
}

void CTestView::OnFrame(const CFrameUpload::SFrame& frame)
{
    const bool isLost = frame.data.empty();
    // If frame 3 of 10 is lost and the upload has ended with it, frames 3 to 9 are missing, which
    // is 10 - 3 = 7.
    if (isLost) // with the last one all that were still to come
        m_lostFrames += IsFetching() ? 1 : m_frameCount - frame.number;
    // Frames count from 0, so the first of four shows 25 percent.
    GetFields().Get<QProgressBar>(Progress).setValue(100 * (frame.number + 1) / m_frameCount);
    if (!isLost) {
        const char* const text = m_isFetchingVectors ? "Vector Frame %1: Received" : "Results Frame %1: Received";
        ShowStatusText(
            TranslateCaption(GetTexts(), QString::fromLatin1(text)).arg(frame.number + 1, 2, 10, QChar(u'0')));
    }
    if (!m_isFetchingVectors)
        DrawPositions(frame);
    else if (!isLost)
        OnVectors(frame);
}

void CTestView::DrawPositions(const CFrameUpload::SFrame& frame)
{
    // Comes before anything is added, because a page may draw its plan anew here, which clears the
    // plot. Positions are in hundredths of a percent: 5025 is 50.25.
    if (frame.number == 0 && !frame.data.empty())
        OnFirstPosition(frame.data.front() / 100.0);
    const int first = frame.number * CFrameUpload::DataWords;
    const auto getTime = [&](int sample) { return m_plan.recordingStart + sample / SamplesPerSecond; };
    // A point without a number stands for the lost frame, and OnUploaded does not count it as a
    // position.
    if (frame.data.empty())
        m_positions.points.emplace_back(getTime(first), std::numeric_limits<double>::quiet_NaN());
    // The last frame may hold more words than the plan has samples; those beyond are left out.
    for (int sample = first; sample < std::min(CountSamples(), first + int(frame.data.size())); ++sample) {
        const double position = frame.data[std::size_t(sample - first)] / 100.0;
        m_positions.points.emplace_back(getTime(sample), position);
        m_plot.vertical.front().Include(position);
    }
    if (!frame.data.empty())
        m_files.SetUnsaved(true);
    m_plot.update();
}

void CTestView::OnUploaded()
{
    // The first end leads on to the vectors if the page has a command for them, the second one
    // finishes. If the vector upload cannot start, the positions are completed without it.
    if (!m_isFetchingVectors && m_test.vectorCommand != 0) {
        m_isFetchingVectors = true;
        m_frameCount = CountVectorFrames();
        if (m_upload.Start({ .command = m_test.vectorCommand, .frameCount = m_frameCount }))
            return ShowStatus("Vector upload in progress");
    }
    // Settled before UpdateEditability, which would otherwise fetch the same results again at
    // once.
    m_wantsResults = m_lostFrames > 0 && IsOld(); // the device still has them when it answers again
    const bool hasPositions
        = std::ranges::any_of(m_positions.points, [](const QPointF& point) { return !std::isnan(point.y()); });
    ShowStatus(hasPositions ? "Results plotting completed" : "Results upload failed");
    OnResults();
    UpdateEditability();
}

void CTestView::ClearResults()
{
    m_plot.ClearData();
    m_files.SetUnsaved(false);
    ForgetTest();
}

// What is shown is not its curve any more.
void CTestView::ForgetTest()
{
    m_lostFrames = 0;
    m_wantsResults = false;
    // A run that can still be aborted is kept, or the page would lose sight of a test that moves
    // the valve.
    if (!m_run.CanAbort())
        m_run.Reset();
    ShowStatus("");
}

// What the page shows

void CTestView::DrawPlan()
{
    m_plan = MakePlan();
    m_plot.ClearData();
    m_files.SetUnsaved(false);
    m_plot.horizontal.minimum = -1;
    // An axis end of 17.2 gives a span of 18, from -1 to 17.
    m_plot.horizontal.span = std::floor(m_plan.axisEnd) + 1;
    // Begins with 0 to 100 % and widens for setpoints beyond, such as a step from 10 down to -20.
    m_plot.vertical.front().minimum = 0;
    m_plot.vertical.front().span = 100;
    m_setpoints.points = m_plan.setpoints;
    for (const QPointF& point : m_plan.setpoints)
        m_plot.vertical.front().Include(point.y());
    m_plot.update();
}

void CTestView::ShowStatus(const char* caption) { ShowStatusText(QString::fromLatin1(caption)); }

void CTestView::ShowTestStatus()
{
    // An empty status lets RefreshStatus show the text of the run instead.
    ShowStatus(m_run.GetState() == EState::Aborted && m_quietAbort ? m_quietAbort->status : "");
}

void CTestView::TakeBackStatus(const char* caption)
{
    // A newer message stays, as it differs from the caption.
    if (m_status == QLatin1String(caption))
        ShowTestStatus();
}

void CTestView::ShowStatusText(const QString& text)
{
    // Kept as given and translated on showing, so that ApplyTexts can show it in another language.
    m_status = text;
    RefreshStatus();
}

void CTestView::RefreshStatus()
{
    QString text = m_status.isEmpty() ? m_run.GetText() : TranslateCaption(GetTexts(), m_status);
    if (m_lostFrames > 0)
        text += u'\n' + TranslateCaption(GetTexts(), QStringLiteral("Lost Frames: %1")).arg(m_lostFrames);
    GetFields().Get<CLabel>(Status).setText(text);
    ShowLamps();
}

void CTestView::ShowLamps() const
{
    EState state = m_run.GetState();
    // After a quiet abort the lamps go on showing how the test before it ended.
    if (state == EState::Aborted && m_quietAbort)
        state = m_quietAbort->stateBefore;
    const bool isGood = state == EState::Finished;
    const auto show
        = [this](int lamp, bool isOn, ELamp on) { GetFields().Get<CLamp>(lamp).SetState(isOn ? on : ELamp::Off); };
    show(GoodLamp, isGood, ELamp::Good);
    show(BusyLamp, m_run.IsRunning(), ELamp::Busy);
    // Lit for what is left over: neither idle, nor finished, nor running, such as refused or
    // aborted.
    show(FailedLamp, state != EState::Idle && !isGood && !m_run.IsRunning(), ELamp::Failed);
}

void CTestView::EnableButtons()
{
    const bool isFree = !IsBusy();
    const bool mayUse = GetController().IsEditAllowed();
    const auto enable = [this](int button, bool isEnabled) { GetFields().Get<CButton>(button).setEnabled(isEnabled); };
    // First: from a button that turns grey, the keyboard goes on to the next one.
    SetEnabled(GetFields().Get<CButton>(AbortButton),
        mayUse && (m_run.CanAbort() || m_run.IsDeviceBusy() || IsFetching()), *this);
    // While busy this just locks; a free page keeps what the base class has decided for the
    // entries and the apply button.
    if (!isFree) {
        GetParameters().Enable(false);
        enable(ApplyButton, false);
    }
    enable(DefaultButton, isFree && IsEditable());
    enable(StartButton, CanStart());
    for (const int button : { ClearButton, SaveButton, LoadButton }) // also without a device
        enable(button, isFree && !GetController().IsObserver());
    GetFields().Get<QProgressBar>(Progress).setVisible(!isFree);
    EnablePageButtons(GetController(), isFree && CanRead(), false, false);
}

void CTestView::ApplyTexts()
{
    CParameterView::ApplyTexts();
    ShowPlotTexts();
    RefreshStatus();
}

void CTestView::ShowPlotTexts()
{
    const auto translate = [this](const char* text) { return TranslateCaption(GetTexts(), QString::fromLatin1(text)); };
    m_plot.title = translate(m_test.name);
    m_plot.horizontal.title = translate("Time [s]");
    m_plot.vertical.front().title = translate("Position [%]");
    m_setpoints.title = translate("Input Setpoint");
    m_positions.title = translate("Output Position");
    m_plot.update();
}

void CTestView::RefreshControls()
{
    CParameterView::RefreshControls();
    EnableButtons();
}
