#pragma once

#include "OnlineParameterization/Pages/DeviceProcedure.h"
#include "OnlineParameterization/Pages/FrameUpload.h"
#include "OnlineParameterization/Pages/ParameterView.h"
#include "OnlineParameterization/Pages/ResultFiles.h"
#include "UIFramework/Display/Plot.h"

// A page for a test that the device runs by itself. The user applies the settings, which shows the way that the valve
// should take, and starts the test; when the device has ended it, the page fetches what was recorded and draws it. The
// test goes on while the page is left, and the page takes it up again. A page says what its test is, how its settings
// make a plan, and what it does beside that.
class CTestView : public CParameterView {
public:
    // Fields that the table of each test has. Its settings name ApplyButton as theirs.
    enum ETestField {
        DefaultButton = 533,
        ApplyButton,
        StartButton,
        Progress,
        Status = 539, // a wrapped label
        AbortButton = 549,
        PlotField = 558,
        GoodLamp = 637,
        BusyLamp,
        FailedLamp,
        SaveButton = 693,
        LoadButton,
        ClearButton
    };
    struct STest {
        const char* name = ""; // as its caption
        std::vector<std::uint32_t> startCommands = {};
        std::uint32_t positionCommand = 0; // for a frame of recorded positions
        std::uint32_t vectorCommand = 0; // for one of what the device has made of them; 0: none
        bool endsWithDevice = false; // which may have fewer positions than planned
        bool needsOutOfService = true;
        CFrameUpload::STiming timing = {};
        CResultFiles::SType files = {};
    };

    CTestView(std::int32_t viewId, const SPageContext& context, const SParameterPage& page, STest test);

    void Activate() override;
    void ApplyTexts() override;
    void RefreshControls() override;

protected:
    struct SPlan {
        std::vector<QPointF> setpoints = {}; // seconds and percent
        double recordingStart = 0; // in seconds, as the next two
        double recordedTime = 0;
        double axisEnd = 60;
    };
    // By the settings in the device (GetSetting).
    virtual SPlan MakePlan() const = 0;
    virtual std::uint32_t ChooseCommand() const = 0; // that starts it

    // What each page may add.
    virtual int CountVectorFrames() const { return 1; }
    virtual void OnFirstPosition(double) { } // that was recorded; the plan can still be drawn anew
    virtual void OnVectors(const CFrameUpload::SFrame&) { }
    virtual void OnResults() { } // all that could be fetched is drawn
    virtual void OnApplied() { } // the device has told that it holds the settings; the plan is drawn
    virtual void OnFinished() { FetchResults(); } // the device has ended the test
    virtual void OnFileOpened() { }
    virtual void DrawPlan(); // and nothing else
    virtual void ClearResults(); // and all curves
    virtual void EnableButtons(); // after each change

    void OnParameter(std::uint32_t parameter) override;
    void UpdateEditability() override;

    void ApplySettings();
    void StartTest();
    void AbortTest();
    void FetchResults(); // as soon as the settings are known
    void StopFetching();
    void ShowStatus(const char* caption); // empty: that of the test
    void TakeBackStatus(const char* caption); // unless something else is shown by now
    double GetSetting(std::uint32_t parameter) const { return GetContext().device.GetValue(parameter).toDouble(); }

    const CDeviceProcedure& GetTest() const { return m_run; }
    CPlot& GetPlot() const { return m_plot; }
    const SPlan& GetPlan() const { return m_plan; }
    // No other test has run since, whose record the device might send in place of this one's.
    bool IsRecorded() const { return GetContext().state.m_recordedTest == GetViewId(); }
    bool IsOtherRecorded() const { return GetContext().state.m_recordedTest != 0 && !IsRecorded(); }
    bool IsFetching() const { return m_upload.IsRunning(); }
    bool IsBusy() const { return m_run.IsRunning() || IsFetching(); }

private:
    void OnTestChange();
    void ForgetTest();
    void OnFrame(const CFrameUpload::SFrame& frame);
    void OnUploaded();
    void TryToFetch();
    void DrawPositions(const CFrameUpload::SFrame& frame);
    int CountSamples() const;
    bool CanStart();
    bool IsServiceRight() const;
    void ShowTestStatus();
    void ShowStatusText(const QString& text);
    void RefreshStatus();
    void ShowLamps() const;
    void ShowPlotTexts();

    // While no test ran, as far as anybody knew: it changes nothing about the one before.
    struct SQuietAbort {
        CDeviceProcedure::EState stateBefore;
        const char* status;
    };

    const STest m_test;
    CPlot& m_plot;
    SPlotChannel& m_setpoints;
    SPlotChannel& m_positions;
    CDeviceProcedure m_run;
    CFrameUpload m_upload;
    CResultFiles m_files;
    CPageTimer m_watch; // for a test that another user starts
    CDeviceProcedure::EState m_shownState = CDeviceProcedure::EState::Idle;
    std::optional<SQuietAbort> m_quietAbort;
    std::int32_t m_formerRecord = 0; // that the device keeps when it does not begin this test
    SPlan m_plan;
    QString m_status; // in English; empty: that of the test
    bool m_isApplying = false;
    bool m_isApplied = false; // since the last test
    bool m_wantsResults = false;
    bool m_isFetchingVectors = false;
    int m_frameCount = 0; // that were asked for
    int m_lostFrames = 0;
};
