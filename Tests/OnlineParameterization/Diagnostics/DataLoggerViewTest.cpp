/*
 * Works the data logger page as a user does, with clicks and keys, against a simulated positioner.
 * A test starts a recording, waits until the plot has a point for the current time and then moves
 * the clock on by one sampling interval. Changed bytes in the device switch the units, and the
 * axes and curves have to follow. Saved logs are pairs of files, one with the samples and one with
 * units and scales, and the file dialog is replaced by a function that gives a path.
 */
#include "OnlineParameterization/Diagnostics/DataLoggerView.h"
#include "Tests/FullDisk.h"
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "Tests/TemporaryFolder.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/SpinBox.h"

#include <malloc.h>

#include <cmath>

using namespace std::chrono_literals;

namespace {

struct DataLoggerThreads : OpenedPages {
    void SetUp() override
    {
        OpenedPages::SetUp();
        positioner.Run([](CPositionerChannel& channel) { channel.device.speed = 0; });
        // The pointers to page and plot are kept while tests open other pages, so they rely on the
        // page not being built anew on return.
        page = &Open(1306).GetPage();
        plot = FindFields<CPlot>(*page).front();
    }
    // The function is shared by all tests and may hold references to locals of the one that set
    // it, such as its folder, so it must not outlive that test.
    ~DataLoggerThreads() override { CResultFiles::choose = {}; }

    // The name must be that of a channel in the plot, as the result is not checked for null. The
    // reference shows the live points, which grow and are converted in place.
    const std::vector<QPointF>& GetPoints(const char* channel) const
    {
        return plot->FindChannel(QString::fromLatin1(channel))->points;
    }
    // Needs at least one point.
    double GetLast(const char* channel) const { return GetPoints(channel).back().y(); }
    // Tells whether the channels have a point at this time or later, apart from as many as may be
    // missing. HasSample(2, 1), for example, still holds when one channel has stopped at 0.
    bool HasSample(double time, std::size_t missing = 0) const
    {
        const auto hasNoSample
            = [&](const auto& channel) { return channel->points.empty() || channel->points.back().x() < time; };
        return std::size_t(std::ranges::count_if(plot->GetChannels(), hasNoSample)) <= missing;
    }
    // Moves the clock of the user interface but not the time inside the device.
    void Advance(std::chrono::milliseconds time) { control->GetController().GetClock().Advance(time); }
    // Gives each vertical axis as its lower and upper end, in the order travel, temperature,
    // pressure.
    std::string GetRanges() const
    {
        QStringList ranges;
        for (const SPlotAxis& axis : plot->vertical)
            ranges.append(QStringLiteral("%1..%2").arg(axis.minimum).arg(axis.minimum + axis.span));
        return ranges.join(u' ').toStdString();
    }
    // Reads the whole record and writes it back with one byte changed, so the settings beside it
    // keep their values.
    void SetByte(int index, std::size_t offset, int value) const
    {
        positioner.Run([=](CPositionerChannel& channel) {
            const auto [slot, place] = CDeviceMemory::Locate(EDeviceBlock::Positioner, std::uint8_t(index));
            Bytes record;
            channel.device.Read(slot, place, record);
            record[offset] = std::uint8_t(value);
            channel.device.Write(slot, place, record);
        });
    }
    // By their numbers in the device.
    void SetUnits(int travel, int temperature, int pressure) const
    {
        SetByte(183, 4, travel);
        SetByte(181, 4, temperature);
        SetByte(182, 12, pressure);
    }
    // The valve moves now and then.
    void RunOneMinute()
    {
        // Started by key and not by a click, so that the focus is on the button and the check at
        // the end can see it move to the plot.
        CButton& start = *FindFields<CButton>(*page)[2];
        start.setFocus();
        QTest::keyClick(&start, Qt::Key_Return);
        // From 0 to 60 in steps of 2 makes 31 samples. Each must have arrived before the clock
        // moves on, or it could be skipped.
        for (int time = 0; time <= 60; time += 2) {
            ASSERT_TRUE(Waits([&] { return HasSample(time); })) << time;
            positioner.Run([=](CPositionerChannel& channel) {
                const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Output, 9);
                Bytes setpoint(5);
                // Integer arithmetic gives a new setpoint every 12 s: at 24 s it is 30 + 34 = 64,
                // at 36 s 51 % 50 leaves 1 and it is 31.
                PutNumber(setpoint, 0, float(30 + time / 12 * 17 % 50));
                setpoint[4] = 128;
                channel.device.Write(slot, index, setpoint);
                // Moves the device by the same two seconds as the clock below, so that the valve
                // has time to follow the setpoint.
                channel.device.Advance(2s);
            });
            Advance(2s);
        }
        EXPECT_TRUE(HasLabel(*page, "Recording completed"));
        EXPECT_TRUE(plot->hasFocus()) << "where a key neither leaves the page nor begins anew";
    }

    QWidget* page = nullptr;
    CPlot* plot = nullptr;
};

TEST_F(DataLoggerThreads, RunAnHour)
{
    FindField<CSpinBox>(*page, "Duration:").SetValue(60);
    ASSERT_TRUE(control->Click(QStringLiteral("Start")));
    const std::string ranges = GetRanges();
    std::size_t usedMemory = 0;
    for (int time = 0; time <= 3600; time += 2) {
        // A device that answers now and then is enough here.
        if (time % 60 == 0) {
            ASSERT_TRUE(Waits([&] { return HasSample(time); })) << time;
            // The channel notes each request. Left alone, that list would grow for the whole hour
            // and spoil the memory measured below.
            positioner.Run([](CPositionerChannel& channel) { channel.requests.clear(); });
        }
        // Measured after ten minutes, when what is set up once is in place. The other fifty may
        // add less than a million bytes.
        if (time == 600)
            usedMemory = mallinfo2().uordblks;
        Advance(2s);
    }
    // Some of what the DTM has told still waits.
    EXPECT_LT(mallinfo2().uordblks, usedMemory + 1'000'000);
    EXPECT_EQ(ranges, GetRanges());
    EXPECT_EQ(3600, plot->horizontal.span);

    FindField<CSpinBox>(*page, "Duration:").SetValue(1.5);
    FindField<CChoiceBox>(*page, "Sampling Interval:").Select(4);
    EXPECT_TRUE(control->Click(QStringLiteral("Start"))) << "it has ended";
    EXPECT_EQ(90, plot->horizontal.span);
    // The duration of 1.5 min is 90 s, no multiple of the 20 s interval. The sample at 80 falls
    // short of it, so the one at 100 completes the recording.
    for (int time = 0; time <= 100; time += 20) {
        ASSERT_TRUE(Waits([&] { return HasSample(time); })) << time;
        Advance(20s);
    }
    EXPECT_TRUE(HasLabel(*page, "Recording completed"));
}

TEST_F(DataLoggerThreads, ConvertWhatIsDrawnAndLeaveGaps)
{
    ASSERT_TRUE(control->Click(QStringLiteral("Start")));
    ASSERT_TRUE(Waits([&] { return HasSample(0); }));
    const double supply = GetLast("Supply Pressure");
    EXPECT_NEAR(600, supply, 5);
    EXPECT_NEAR(12, GetLast("Friction"), 0.01);

    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 181);
    const std::string request = "ReadRequest " + std::to_string(slot) + "/" + std::to_string(index);
    // Record 181 holds the temperature, so this fault leaves a gap in one curve and the others go
    // on.
    SetFault(request, EBusFault::DeviceError);
    positioner.Run([](CPositionerChannel& channel) { channel.requests.clear(); });
    Advance(2s);
    ASSERT_TRUE(Waits([&] {
        std::ptrdiff_t count = 0;
        positioner.Run([&](CPositionerChannel& channel) { count = std::ranges::count(channel.requests, request); });
        // The count shows that the failing read was really tried. Without it the check could pass
        // while the temperature was merely late.
        return count > 0 && HasSample(2, 1);
    }));
    SetFault({}, EBusFault::None);
    Advance(2s);
    // The gap is entered as a point without a value when the next sample begins, so it is there
    // without a wait and the curve breaks instead of bridging it.
    EXPECT_TRUE(std::isnan(GetLast("Temperature")));
    ASSERT_TRUE(Waits([&] { return HasSample(4); }));
    EXPECT_NEAR(24.5, GetLast("Temperature"), 0.5);
    // The points at 0 and 4 s and the gap between them.
    EXPECT_EQ(3U, GetPoints("Temperature").size());

    // The axis and all of the curve, during a run and after it.
    for (const auto& [travel, temperature, pressure, ranges, position, warmth, supplied] :
        { std::tuple { 1, 0, 2, "-5..55 -50..100 0..19", 25.0, 24.5, 6.0 },
            { 4, 2, 2, "-10..100 220..380 0..19", 45.0, 297.65, 6.0 },
            { 3, 1, 0, "-0.5..5.5 -60..220 0..155", 2.5, 76.1, 87.0 },
            { 0, 0, 1, "-10..110 -50..100 0..1009", 50.0, 24.5, 600.0 } }) {
        SetUnits(travel, temperature, pressure);
        Advance(2s);
        EXPECT_TRUE(Waits([&] { return GetRanges() == ranges; })) << GetRanges() << " and not " << ranges;
        // The first point was recorded in the old unit, so this shows that the whole curve is
        // converted and not just what follows. For the temperature, 24.5 °C becomes 297.65 K or
        // 76.1 °F.
        EXPECT_NEAR(position, GetPoints("Position").front().y(), position / 100);
        EXPECT_NEAR(warmth, GetPoints("Temperature").front().y(), 1);
        EXPECT_NEAR(supplied, GetPoints("Supply Pressure").front().y(), supplied / 100);
        // Ends the run in the first round, so the later ones convert a finished recording. There
        // is nothing left to stop then, hence no check of the result.
        control->Click(QStringLiteral("Stop"));
    }
    // After four changes of unit the first value is back within 0.01, so errors of rounding do not
    // add up.
    EXPECT_NEAR(supply, GetPoints("Supply Pressure").front().y(), 0.01);
}

TEST_F(DataLoggerThreads, KeepLogsInFiles)
{
    const TemporaryFolder folder;
    const auto path = [&](const char* name) { return QString::fromStdString((folder.Path() / name).string()); };
    const auto choose = [&](const char* name, const char* button) {
        // Sets what the file dialog will give back and then presses the button that asks for it.
        CResultFiles::choose = [=](const QString&) { return path(name); };
        return control->Click(QString::fromLatin1(button));
    };
    const auto read = [&](const char* name) { return CResultFiles::Read(path(name)).value_or(QByteArray()); };
    SetUnits(0, 0, 2);
    Advance(2s);
    ASSERT_TRUE(Waits([&] { return GetRanges() == "-10..110 -50..100 0..19"; }));
    RunOneMinute();
    ::SavePicture(*page, QStringLiteral("page1306-curves-en"));
    const double supply = GetLast("Supply Pressure");
    ASSERT_TRUE(StaysForResultsOf("Data Logger"));
    EXPECT_TRUE(choose("run.lgr", "Save"));
    EXPECT_TRUE(HasLabel(*page, "run.lgr has been saved."));
    // Three units, then start and length of the time axis and of each vertical one: -10 and 120
    // stand for -10..110. The literal is split because C is a hexadecimal digit and would
    // otherwise become part of the escape before it.
    EXPECT_EQ("%\r\n\xB0"
              "C\r\nbar\r\n0\r\n60\r\n-10\r\n120\r\n-50\r\n150\r\n0\r\n19\r\n",
        read("run.lgrPpt"));

    // What cannot be loaded or saved changes nothing.
    CResultFiles::Write(path("cut.lgr"), read("run.lgr").chopped(9));
    EXPECT_TRUE(choose("cut.lgr", "Load"));
    EXPECT_TRUE(HasLabel(*page, "cut.lgr cannot be read or holds something else."));
    EXPECT_EQ(31U, GetPoints("Supply Pressure").size());
    // A folder of the same name keeps the log from being written. Then its other half must not be
    // left behind alone.
    std::filesystem::create_directory(folder.Path() / "blocked.lgr");
    EXPECT_TRUE(choose("blocked.lgr", "Save"));
    EXPECT_TRUE(HasLabel(*page, "blocked.lgr could not be saved."));
    EXPECT_FALSE(QFile::exists(path("blocked.lgrPpt")));
    const QByteArray log = read("run.lgr");
    const QByteArray scales = read("run.lgrPpt");
    // Changes what a save would store, so that files written anew can be told from files left as
    // they were.
    control->Click(QStringLiteral("Unselect All"));
    {
        // Leaves room for the small file with the scales but not for the log, so the save fails
        // halfway. Both old files must still be there unchanged.
        const FullDisk disk(rlim_t(scales.size()) + 20);
        EXPECT_TRUE(choose("run.lgr", "Save"));
    }
    EXPECT_TRUE(HasLabel(*page, "run.lgr could not be saved."));
    EXPECT_TRUE(log == read("run.lgr") && scales == read("run.lgrPpt"));
    control->Click(QStringLiteral("Select All"));

    // Another unit in the device leaves a loaded log as it is, also when the user comes back to it.
    control->Click(QStringLiteral("Reset"));
    EXPECT_TRUE(choose("run.lgr", "Load"));
    SetUnits(1, 2, 0);
    Advance(2s);
    // Coming back to the page must not convert the loaded log to the units that the device has
    // now.
    Open(1300);
    Open(1306);
    Advance(2s);
    EXPECT_EQ(supply, GetLast("Supply Pressure"));
    EXPECT_TRUE(choose("again.lgr", "Save"));
    EXPECT_EQ(read("run.lgr"), read("again.lgr"));
    EXPECT_EQ(read("run.lgrPpt"), read("again.lgrPpt"));
    control->Click(QStringLiteral("Reset"));
    // Without the log the axes follow the device again, in the units set above.
    EXPECT_TRUE(Waits([&] { return GetRanges() == "-5..55 220..380 0..155"; })) << GetRanges();

    // Its other half may be missing or make no sense: then the log has the ranges that it knows itself.
    CResultFiles::Write(path("run.lgrPpt"), "%\nK\nbar\n0\n-60\nx\n1e999\n-20\n100");
    EXPECT_TRUE(choose("run.lgr", "Load"));
    // Each pair is judged by itself. A time span of -60, and x with 1e999, are not usable, so 60 s
    // and -10..110 stay. -20 and 100 give -20..80, and the missing pair for the pressure leaves
    // 0..19.
    EXPECT_EQ("-10..110 -20..80 0..19", GetRanges());
    EXPECT_EQ(60, plot->horizontal.span);
    EXPECT_EQ(QStringLiteral("Temperature [K]"), plot->vertical[1].title);

    Speak(1031);
    Open(1306);
    ASSERT_TRUE(Waits([&] { return plot->title == QStringLiteral("Datenschreiber"); }));
    EXPECT_TRUE(Waits([&] { return choose("again.lgr", "Laden"); })) << "once the device is checked";
    ::SavePicture(*page, QStringLiteral("page1306-curves-de"));
    EXPECT_EQ("", FindPageFlaws(*page).join(u'\n').toStdString());
    // If the page still asked whether to drop its results, this answer would keep it open. That it
    // closes shows that it does not ask.
    frame->text = CUserMessage::MakeAnswer(u"buttonNo");
    EXPECT_TRUE(control->Close()) << "all is in a file";
}

TEST_F(DataLoggerThreads, SaveARecordingAfterTheCheckOfTheDeviceHasFailed)
{
    const struct {
        const char* name;
        std::function<void()> change;
        const char* failure;
    } cases[] = {
        { "silent", [&] { SetFault("ReadRequest", EBusFault::CommunicationError); }, "does not answer" },
        { "another", [&] { UseDevice("Another"); }, "not the one that belongs here" },
    };
    const TemporaryFolder folder;
    CUIController& controller = control->GetController();
    for (const auto& [name, change, failure] : cases) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(control->Click(QStringLiteral("Start")));
        ASSERT_TRUE(Passes([&] { return HasSample(2); }));
        change();
        // Connecting again makes the check of the device run anew, now with the change in place.
        ASSERT_TRUE(dtm.ReleaseCommunication());
        Connect();
        Settle();
        ASSERT_TRUE(control->Shows(QString::fromLatin1(failure)));
        Settle();

        // From here until after the save no request may reach the device; the list is compared
        // with an empty one below.
        positioner.Run([](CPositionerChannel& channel) { channel.requests.clear(); });
        EXPECT_TRUE(controller.GetNavigationArea()->SelectView(1306));
        Pause(10s);
        ASSERT_EQ(1306, controller.GetActiveViewId());
        EXPECT_TRUE(control->Shows(QStringLiteral("The device is not being asked.")));
        control->SavePicture("results-alone");
        const QString path = QString::fromStdString((folder.Path() / name).string() + ".lgr");
        CResultFiles::choose = [=](const QString&) { return path; };
        EXPECT_TRUE(control->Click(QStringLiteral("Save")));
        Pause(10s);
        positioner.Run([](CPositionerChannel& channel) { EXPECT_EQ(std::vector<std::string>(), channel.requests); });
        const double recorded = GetPoints("Position").front().y();
        // Reset has to succeed before Load is tried, so the points compared below come from the
        // file and not from the recording.
        EXPECT_TRUE(control->Click(QStringLiteral("Reset")) && control->Click(QStringLiteral("Load")));
        ASSERT_TRUE(HasSample(2));
        EXPECT_EQ(recorded, GetPoints("Position").front().y());

        // Another page has the device checked again.
        SetFault({}, EBusFault::None);
        // Fault and device are both put right before other pages are opened, since the next case
        // starts its recording on the same connection.
        UseDevice("Y6 PA");
        Open(1300);
        Open(1306);
        EXPECT_TRUE(Passes([&] { return control->GetWindow().notice->isHidden(); }));
    }
}

TEST_F(DataLoggerThreads, DrawWhatIsSelected)
{
    // The caption must be that of a box on the page, since the result of the search is used
    // unchecked.
    const auto getBox = [&](const char* caption) {
        const auto boxes = FindFields<CCheckBox>(*page);
        return *std::ranges::find(boxes, QString::fromLatin1(caption), &CCheckBox::text);
    };
    control->Click(QStringLiteral("Unselect All"));
    EXPECT_FALSE(control->Click(QStringLiteral("Start")));
    getBox("Position")->click();
    getBox("C+ Pressure")->click();
    const QString user = control->GetController().GetUserLevel();
    for (const char* observer : { "", "observer" }) {
        control->GetController().SetUserLevel(QString::fromLatin1(observer));
        control->GetController().RefreshAllViews();
        EXPECT_FALSE(control->Click(QStringLiteral("Start"))) << observer;
    }
    control->GetController().SetUserLevel(user);
    control->GetController().RefreshAllViews();
    EXPECT_TRUE(control->Click(QStringLiteral("Start")));
    // Just two channels are selected, so up to six may be without a point.
    ASSERT_TRUE(Waits([&] { return HasSample(0, 6); }));
    // Position needs the first axis and C+ Pressure the third. No temperature is selected, so the
    // second is hidden.
    EXPECT_TRUE(plot->vertical[0].isShown && !plot->vertical[1].isShown && plot->vertical[2].isShown);
    EXPECT_TRUE(GetPoints("Setpoint").empty());

    // Leaving the page ends the run. The device has no sensors for pressures any more.
    Open(1300);
    SetByte(165, 1, 0);
    // Many changes between other pages must not push out the one that holds a recording.
    for (int i = 0; i < 10; ++i) {
        Open(1400);
        Open(1300);
    }
    ASSERT_EQ(page, &Open(1306).GetPage()) << "what was recorded waits for the user";
    EXPECT_TRUE(HasLabel(*page, "Recording stopped"));
    EXPECT_TRUE(Waits([&] { return !getBox("C+ Pressure")->isEnabled(); }));
    control->Click(QStringLiteral("Select All"));
    // Select All passes over boxes that are disabled.
    EXPECT_FALSE(getBox("Supply Pressure")->isChecked());
    EXPECT_TRUE(control->Click(QStringLiteral("Start")));
    // The pressures get no points now, so three channels may be missing, while Friction is still
    // recorded.
    EXPECT_TRUE(Waits([&] { return HasSample(0, 3); }));
    EXPECT_NEAR(12, GetLast("Friction"), 0.01);
}

}
