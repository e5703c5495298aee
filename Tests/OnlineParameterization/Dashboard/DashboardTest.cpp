/*
 * Checks the dashboard, view 1100, from both ends: records, alarms and faults set in the simulated
 * device have to appear on the page, and clicks and entries on the page have to appear as records
 * and bus requests. The page lives by the controller's clock, which the tests move on themselves,
 * so its reads and time limits fall due when a test says so. Faults and bus time stay as they are
 * set until a test clears them, which matters for the step that follows. Tests that write a
 * setpoint first call Lead, because the page takes no entry while something else leads the valve.
 */
#include "DTM/Foundation/TimeLimits.h"
#include "OnlineParameterization/Dashboard/DashboardFields.h"
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "UIFramework/Display/Dial.h"
#include "UIFramework/Display/HealthBar.h"
#include "UIFramework/Display/Lamp.h"
#include "UIFramework/Display/Thermometer.h"
#include "UIFramework/Display/TravelBar.h"
#include "UIFramework/Display/ValueBox.h"
#include "UIFramework/Widgets/OptionButton.h"

#include <map>

namespace {

using std::chrono::milliseconds;
using std::chrono::seconds;

// A place is a block, the index of a record in it and, where given, the offset of the number
// within the record. Locate turns the first two into the slot and index that the bus uses.
constexpr SDevicePlace TargetMode { EDeviceBlock::Output, 5 };
constexpr SDevicePlace ActualMode { EDeviceBlock::Output, 6 };
constexpr SDevicePlace Setpoint { EDeviceBlock::Output, 37 };
constexpr SDevicePlace StrokeLength { EDeviceBlock::Positioner, 166 };
constexpr SDevicePlace StrokeUnit { EDeviceBlock::Positioner, 167 };
constexpr SDevicePlace TemperatureUnit { EDeviceBlock::Positioner, 181, 4 };
constexpr SDevicePlace PressureUnit { EDeviceBlock::Positioner, 182, 12 };
constexpr SDevicePlace TravelUnit { EDeviceBlock::Positioner, 183, 4 };

class DashboardThreads : public OpenedPages {
protected:
    // Searches the page anew on each call, so it also works after the page was opened again. Tests
    // pick widgets by their position among those of the same kind, so another dial or button on
    // the page shifts these numbers.
    template <class Widget> std::vector<Widget*> Get() { return FindFields<Widget>(GetPage()); }
    QWidget& GetPage() { return control->GetController().GetView(1100)->GetPage(); }
    void LetPass(milliseconds time) { control->GetController().GetClock().Advance(time); }
    // For the next reads.
    bool WaitsFor(const std::function<bool()>& condition) { return Passes(condition, milliseconds(2500)); }
    template <class Number> Number ReadDevice(const SDevicePlace& place)
    {
        Bytes record;
        const auto [slot, index] = CDeviceMemory::Locate(place.block, place.index);
        positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(slot, index, record); });
        return GetNumber<Number>(record, place.offset);
    }
    // Reads the record, changes one number and sets the whole record again, so its other bytes
    // keep their values. Number must be the type that the record holds: 20.0F puts a float there,
    // while a plain 20 would put an int.
    template <class Number> void SetDevice(const SDevicePlace& place, Number value)
    {
        const auto [slot, index] = CDeviceMemory::Locate(place.block, place.index);
        positioner.Run([&](CPositionerChannel& channel) {
            Bytes record;
            channel.device.Read(slot, index, record);
            PutNumber(record, place.offset, value);
            channel.device.Set(slot, index, record, true);
        });
    }
    std::vector<std::string> TakeRequests()
    {
        // Hands over the requests noted since the last call and leaves the list empty. Calling it
        // just before an action and ignoring the result makes the next count start from zero.
        std::vector<std::string> requests;
        positioner.Run([&](CPositionerChannel& channel) { requests = std::exchange(channel.requests, {}); });
        return requests;
    }
    static std::string Name(const char* kind, const SDevicePlace& place)
    {
        // Gives the text under which the channel notes a request and under which SetFault finds
        // it. The kind brings its own space at the end: "ReadRequest " with slot 1 and index 37
        // becomes "ReadRequest 1/37".
        const auto [slot, index] = CDeviceMemory::Locate(place.block, place.index);
        return kind + std::to_string(slot) + '/' + std::to_string(index);
    }
    CTravelBar& GetSetpointBar() { return *Get<CTravelBar>().at(0); }
    CValueBox& GetSetpointBox() { return *Get<CValueBox>().at(0); }
    bool IsEntryAllowed() { return GetSetpointBox().focusPolicy() != Qt::NoFocus; }
    // Options 0, 1 and 2 bring the device to the actual modes 16, 32 and 8. In 16 the user leads
    // the valve.
    void Pick(int index)
    {
        QTest::mouseClick(Get<COptionButton>().at(std::size_t(index)), Qt::LeftButton, {}, { 6, 8 });
    }
    // The result of the first wait is ignored. If the option stays locked, the click has no effect
    // and the second wait returns false, which callers assert.
    bool Lead()
    {
        WaitsFor([&] { return Get<COptionButton>().at(0)->isEnabled(); }); // the device has told its mode
        Pick(0);
        return WaitsFor([&] { return IsEntryAllowed(); });
    }
    // By its place in the bar, from the top.
    void Drag(int from, int to)
    {
        // Positions count from the top, so a drag from 100 to 50 moves upwards. The release comes
        // at the same place as the last move.
        QTest::mousePress(&GetSetpointBar(), Qt::LeftButton, {}, { 35, from });
        QTest::mouseMove(&GetSetpointBar(), { 35, to });
        QTest::mouseRelease(&GetSetpointBar(), Qt::LeftButton, {}, { 35, to });
    }
};

TEST_F(DashboardThreads, ShowsTheDeviceInBothLanguages)
{
    SetDevice<std::uint8_t>({ EDeviceBlock::Positioner, 102 }, 0); // with two chambers
    positioner.Run([](CPositionerChannel& channel) {
        channel.device.RaiseAlarm(25); // valve
        channel.device.RaiseAlarm(9); // positioner, and worse
    });
    for (const auto& [language, name, title] :
        { std::tuple { 1033, "en", "DASHBOARD" }, { 1031, "de", "ÜBERSICHT" } }) {
        Speak(language);
        Open(1100);
        EXPECT_TRUE(WaitsFor([&] {
            return control->Shows(QString::fromUtf8(title)) && Get<CHealthBar>().at(1)->GetPercent() == 50
                && Get<CHealthBar>().at(8)->GetPercent() == 100 && Get<CDial>().at(3)->Get().value;
        }));
        // The second pass clicks the first button, which brings up the question about taking the
        // device out of service, so that the page is checked for flaws with the question as well.
        for (const bool isAsking : { false, true }) {
            if (isAsking)
                control->Click(FindFields<CButton>(GetPage()).at(0)->text());
            const QStringList flaws = FindPageFlaws(GetPage());
            EXPECT_TRUE(flaws.isEmpty()) << name << "\n" << flaws.join(u'\n').toStdString();
            ::SavePicture(GetPage(), QStringLiteral("dashboard-%1%2").arg(QString::fromLatin1(name)).arg(isAsking));
        }
    }
    // The question is still open from the last pass, which was the German one. It is answered with
    // no, so nothing is ordered from the device.
    control->Click(QStringLiteral("Nein"));
    Settle();
    SetFault("ReadRequest", EBusFault::DeviceError);
    EXPECT_TRUE(WaitsFor([&] { return control->GetController().GetView(1100)->IsOld(); }));
    control->SavePicture("dashboard-silent");
    // What waited for the device would change its mode when nobody expects it any more.
    EXPECT_FALSE(Get<COptionButton>().at(0)->isEnabled() || Get<CButton>().at(0)->isEnabled());
    // Takes the place of the fault for all reads. The other records arrive again and the page is
    // no longer old as a whole, but the actual mode is still unknown, so the mode must stay
    // locked.
    SetFault(Name("ReadRequest ", ActualMode), EBusFault::DeviceError);
    EXPECT_TRUE(WaitsFor([&] { return !control->GetController().GetView(1100)->IsOld(); }));
    EXPECT_FALSE(Get<COptionButton>().at(0)->isEnabled()) << "somebody may have changed the mode on the device";
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(WaitsFor([&] { return Get<COptionButton>().at(0)->isEnabled() && Get<CButton>().at(0)->isEnabled(); }));
}

// An alarm, or a valve that moves, must not hide behind a value from before.
TEST_F(DashboardThreads, MarksEachValueThatTheDeviceNoLongerTells)
{
    using enum EDeviceBlock;
    // A graphics effect on a field is how the page marks an old value, so counting such fields
    // counts the old ones.
    const auto isOld = [](const QWidget* field) { return field->graphicsEffect() != nullptr; };
    const auto countOld = [&] { return std::ranges::count_if(FindFields<QWidget>(GetPage()), isOld); };
    ASSERT_TRUE(WaitsFor([&] { return countOld() == 0; }));
    // Makes one record fail at a time. The field is one that must be marked, and the count is how
    // many there must be in all: a lost position marks 2 fields, the lost mode 7. One more would
    // mean that a live value is called old, one less that an old value passes for live.
    const struct {
        const char* name;
        SDevicePlace record;
        const QWidget* field;
        int count;
    } cases[] = {
        { "alarms", { Positioner, 160 }, Get<CLamp>().at(0), 3 },
        { "setpoint", { Output, 9 }, Get<CTravelBar>().at(0), 2 },
        { "position", { Output, 12 }, Get<CTravelBar>().at(1), 2 },
        { "deviation", { Positioner, 183 }, Get<CValueBox>().at(2), 1 },
        { "health", { Positioner, 192 }, Get<CHealthBar>().at(0), 12 },
        { "temperature", { Positioner, 181 }, Get<CThermometer>().at(0), 2 },
        { "pressures", { Positioner, 182 }, Get<CDial>().at(0), 4 },
        { "mode", ActualMode, &FindField<CLabel>(GetPage(), "Actual Mode:"), 7 },
    };
    for (const auto& [name, record, field, count] : cases) {
        SCOPED_TRACE(name);
        SetFault(Name("ReadRequest ", record), EBusFault::DeviceError);
        EXPECT_TRUE(WaitsFor([&] { return countOld() == count; })) << countOld();
        EXPECT_TRUE(control->Shows(QStringLiteral("Values in a dashed frame are old")));
        // One silent record makes its own fields old but not the whole view, because the device
        // still answers the other reads.
        EXPECT_FALSE(control->GetController().GetView(1100)->IsOld());
        control->SavePicture((std::string("old-") + name).c_str());
        EXPECT_TRUE(isOld(field));
        SetFault({}, EBusFault::None);
        // Waits until every mark has gone again. Otherwise the fields of this case would be
        // counted in the next one.
        EXPECT_TRUE(WaitsFor([&] { return countOld() == 0 && control->GetWindow().notice->isHidden(); }));
    }
}

TEST_F(DashboardThreads, ShowsNothingFromBeforeAsLive)
{
    const auto getLamp = [&] { return Get<CLamp>().at(0)->GetState(); };
    ASSERT_TRUE(WaitsFor([&] { return getLamp() == ELamp::Good && !Get<CTravelBar>().at(1)->graphicsEffect(); }));
    const auto raise
        = [&](std::uint8_t id) { positioner.Run([&](CPositionerChannel& channel) { channel.device.RaiseAlarm(id); }); };

    // During a transfer the device is asked nothing else.
    SetBusTime(milliseconds(100));
    const _bstr_t id = u"7";
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        // With 100 ms for each request the upload keeps the bus occupied, so the page cannot read
        // while the alarm is raised and the clock moves on.
        return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
    }));
    raise(9);
    EXPECT_TRUE(Waits([&] {
        LetPass(milliseconds(500));
        return control->GetController().GetView(1100)->IsOld();
    }));
    // The last known state was Good, but an alarm has been raised since. The page can know
    // neither, so the lamp has to be off.
    EXPECT_EQ(ELamp::Off, getLamp());
    EXPECT_TRUE(control->Shows(QStringLiteral("Waiting for a transfer with the device to end")));
    control->SavePicture("dashboard-transfer");
    SetBusTime({});
    EXPECT_TRUE(WaitsFor([&] { return getLamp() == ELamp::Alarm && control->GetWindow().notice->isHidden(); }));

    // While the frame shows something else, nobody asks.
    control->GetWindow().hide();
    Settle();
    LetPass(seconds(60));
    control->GetWindow().show();
    // Looked at without any wait after show(): a state that is a minute old must not be seen even
    // until the first new read.
    EXPECT_EQ(ELamp::Off, getLamp()) << "at once";
    EXPECT_TRUE(Get<CTravelBar>().at(1)->graphicsEffect());
    EXPECT_FALSE(control->GetWindow().notice->isHidden());
    control->SavePicture("dashboard-again");
    EXPECT_TRUE(Waits([&] { return getLamp() == ELamp::Alarm && control->GetWindow().notice->isHidden(); }));

    // After a loss another device may answer.
    SetFault("ConnectRequest", EBusFault::Refuses);
    positioner.Run([](CPositionerChannel& channel) { channel.AbortConnection(); });
    const auto isOld = [&] { return control->GetController().GetView(1100)->IsOld(); };
    EXPECT_TRUE(Waits(isOld));
    // Replaces the refusal of the connection, so the device can be reached again, but now it does
    // not tell its alarms. The page is live while the lamp has to stay off, and must not fall back
    // on the alarm known from before the loss.
    SetFault(Name("ReadRequest ", { EDeviceBlock::Positioner, 160 }), EBusFault::DeviceError);
    EXPECT_TRUE(Passes([&] { return !isOld(); }));
    EXPECT_EQ(ELamp::Off, getLamp());
    SetFault({}, EBusFault::None);

    // Others have read something else while the page was away.
    Open(1500);
    positioner.Run([](CPositionerChannel& channel) { channel.device.SetMode(16); });
    SetDevice(Setpoint, 20.0F);
    Settle();
    for (const OLECHAR* parameter : { u"750", u"477" })
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IParameterAccess>()->ManageEditSession(
                DataSource::Online, LONG(EEditRequest::Read), _bstr_t(parameter).GetBSTR(), answer);
        }));
    Settle();
    // From here on the page cannot read for itself. The 20 it shows can have come only from the
    // two reads that the DTM did for another caller while the page was away.
    SetFault("ReadRequest", EBusFault::DeviceError);
    Open(1100);
    EXPECT_EQ(20, GetSetpointBar().Get().value) << "and not that of the control system";
    EXPECT_FALSE(GetSetpointBar().graphicsEffect());
}

TEST_F(DashboardThreads, LetsTheUserLeadTheValve)
{
    EXPECT_FALSE(IsEntryAllowed()) << "the control system does";
    TakeRequests();
    // The control system leads, so the drag has to be ignored. The count of setpoint writes is
    // taken from an emptied list and must be 0.
    Drag(100, 50);
    EXPECT_EQ(0, std::ranges::count(TakeRequests(), Name("WriteRequest ", Setpoint)));
    ASSERT_TRUE(Lead());
    EXPECT_EQ(16, ReadDevice<std::uint8_t>(ActualMode));

    // The box passes its focus on to an entry inside it, so the keys go to whatever widget has the
    // focus. The cast to CEntryBox further down relies on the same thing.
    const auto type = [&](const char* text) {
        GetSetpointBox().setFocus(Qt::MouseFocusReason);
        QTest::keyClicks(QApplication::focusWidget(), QString::fromLatin1(text));
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    };
    TakeRequests();
    // A decimal comma is accepted as well and gives 42.5. One entry must cause exactly one write.
    type("42,5");
    EXPECT_TRUE(Waits([&] { return ReadDevice<float>(Setpoint) == 42.5F; }));
    EXPECT_EQ(0x80, ReadDevice<std::uint8_t>({ Setpoint.block, Setpoint.index, 4 })) << "a good value";
    EXPECT_EQ(1, std::ranges::count(TakeRequests(), Name("WriteRequest ", Setpoint)));
    EXPECT_TRUE(control->Shows(QStringLiteral("has taken the setpoint 42.5 %")));
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Down);
    EXPECT_TRUE(Get<COptionButton>().at(0)->isChecked()) << "the setpoint would come from elsewhere";
    control->SavePicture("dashboard-lead");
    EXPECT_TRUE(WaitsFor([&] { return std::abs(Get<CTravelBar>().at(1)->Get().value - 42.5) < 2; })) << "it follows";
    // 500 lies beyond the range of the bar. The entry has to mark it as rejected.
    type("500");
    EXPECT_TRUE(dynamic_cast<CEntryBox&>(*QApplication::focusWidget()).IsRejected());

    const int middle = GetSetpointBar().height() / 2;
    // The middle of the bar stands for 50 %. One pixel is less than a per cent of the range only
    // if the bar is high enough, hence the tolerance of 1 in the next line.
    Drag(middle + 50, middle);
    EXPECT_TRUE(Waits([&] { return std::abs(ReadDevice<float>(Setpoint) - 50) < 1; }));

    // Without a good answer, only the device knows its setpoint.
    for (const auto& [fault, setpoint] :
        { std::pair(EBusFault::DeviceError, 50), { EBusFault::AnswersAndRefuses, 10 } }) {
        SetFault(Name("WriteRequest ", Setpoint), fault);
        type("10");
        EXPECT_TRUE(control->Shows(QStringLiteral("has not confirmed the setpoint")));
        Settle();
        EXPECT_NEAR(setpoint, *GetSetpointBox().GetValue(), 1);
    }
    SetFault({}, EBusFault::None);

    // The valve does not run through what the user has thought better of.
    Settle();
    SetBusTime(milliseconds(20));
    LetPass(seconds(5)); // the bus is busy with reads
    TakeRequests();
    // Three orders while the bus is busy: 20 and 80 are each replaced by the next one before they
    // go out. A single write with 30 remains, counted after the bus is free again.
    for (const double next : { 20, 80, 30 })
        GetSetpointBox().onEnter(next);
    SetBusTime({});
    Settle();
    EXPECT_EQ(30, ReadDevice<float>(Setpoint));
    EXPECT_EQ(1, std::ranges::count(TakeRequests(), Name("WriteRequest ", Setpoint)));

    SetFault(Name("WriteRequest ", TargetMode), EBusFault::DeviceError);
    // The write of the new mode fails, so the option has to jump back to the one that matches the
    // device, and entry must become possible again.
    Pick(1);
    EXPECT_TRUE(control->Shows(QStringLiteral("has not confirmed the mode")));
    EXPECT_TRUE(Get<COptionButton>().at(0)->isChecked()) << "which the device still has";
    EXPECT_TRUE(WaitsFor([&] { return IsEntryAllowed(); }));
    SetFault({}, EBusFault::None);

    Pick(2);
    // Checked without a wait. Entry ends with the click and not when the device confirms, or a
    // setpoint could still follow the order to give up the lead.
    EXPECT_FALSE(IsEntryAllowed()) << "at once";
    EXPECT_TRUE(WaitsFor([&] { return ReadDevice<std::uint8_t>(ActualMode) == 8; }));
}

// The user may rely on where the valve is.
TEST_F(DashboardThreads, SaysThatASetpointIsTakenOnlyOnceTheDeviceHoldsIt)
{
    const auto shows = [&](const char* text) {
        return std::ranges::any_of(GetPage().findChildren<QLabel*>(), [&](const QLabel* label) {
            return label->isVisible() && label->text().contains(QString::fromLatin1(text));
        });
    };
    // The last number is how often the setpoint may go out. It is 0 if the DTM already knows that
    // the target mode is 8. It is 1 if the mode has changed unnoticed or the setpoint cannot be
    // read back: then the write goes out but must not be reported as taken.
    const struct {
        const char* name;
        std::function<void()> prepare;
        int sent;
    } cases[] = {
        { "another master is about to lead, and the DTM knows it",
            [&] {
                SetDevice<std::uint8_t>(TargetMode, 8);
                // Five seconds let the DTM read the new target mode. The second case leaves this
                // out, which is why its change is still unknown when the entry is made.
                LetPass(seconds(5));
            },
            0 },
        { "another master leads",
            [&] { positioner.Run([](CPositionerChannel& channel) { channel.device.SetMode(8); }); }, 1 },
        { "the device does not tell its setpoint",
            [&] { SetFault(Name("ReadRequest ", Setpoint), EBusFault::DeviceError); }, 1 },
    };
    for (const auto& [name, prepare, sent] : cases) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(Lead());
        GetSetpointBox().onEnter(33.337);
        EXPECT_TRUE(WaitsFor([&] { return shows("has taken the setpoint 33.3 %"); }));
        prepare();
        Settle();
        TakeRequests();
        // The page must still accept an entry here. If it were locked already, nothing would be
        // sent and the case would not test what happens to an order.
        ASSERT_TRUE(IsEntryAllowed());
        GetSetpointBox().onEnter(70);
        Settle();
        EXPECT_EQ(sent, std::ranges::count(TakeRequests(), Name("WriteRequest ", Setpoint)));
        EXPECT_FALSE(shows("has taken the setpoint"));
        EXPECT_TRUE(Passes([&] { return shows("has not confirmed the setpoint"); }));
        // If nothing was sent, the box must return to the full former value. The message shows
        // 33.3, which is 0.037 away from 33.337, so a value taken back from the rounded text would
        // fail the limit of 0.01.
        EXPECT_TRUE(sent != 0 || std::abs(*GetSetpointBox().GetValue() - 33.337) < 0.01);
        SetFault({}, EBusFault::None);
        // Gives the lead back to the user and lets the page read it, so that Lead works in the
        // next case.
        positioner.Run([](CPositionerChannel& channel) { channel.device.SetMode(16); });
        LetPass(seconds(5));
        Settle();
    }
}

// The valve would move, or get another master, when nobody expects it any more.
TEST_F(DashboardThreads, WithdrawsWhatHasNotGoneOutInTime)
{
    ASSERT_TRUE(Lead());
    const float setpoint = ReadDevice<float>(Setpoint);
    const auto shows = [&](const char* text) {
        return std::ranges::any_of(GetPage().findChildren<QLabel*>(),
            [&](const QLabel* label) { return label->isVisible() && label->text() == QString::fromLatin1(text); });
    };
    // Each case is an order given while the bus is occupied and the text that must appear once its
    // time is over. In the last one the user has gone to another page in between and must find the
    // text on coming back.
    const struct {
        const char* outcome;
        std::function<void()> order;
        bool isPageLeft = false;
    } cases[] = {
        { "The setpoint 80.0 % was withdrawn: not sent in time.", [&] { GetSetpointBox().onEnter(80); } },
        { "The mode was withdrawn: not sent in time.", [&] { Pick(2); } },
        { "The device has not changed its mode.",
            [&] {
                control->Click(QStringLiteral("OUT OF SERVICE"));
                control->Click(QStringLiteral("Yes"));
            } },
        { "The setpoint 70.0 % was withdrawn: not sent in time.", [&] { GetSetpointBox().onEnter(70); }, true },
    };
    for (const auto& [outcome, order, isPageLeft] : cases) {
        SCOPED_TRACE(outcome);
        ASSERT_TRUE(WaitsFor([&] { return IsEntryAllowed(); }));
        SetBusTime(milliseconds(50));
        const _bstr_t id = u"7";
        // The upload takes 50 ms for each request and comes before the order, so the order has to
        // wait for it and its time limit can run out.
        ASSERT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
        }));
        order();
        if (isPageLeft)
            Open(1500);
        // Stops one second before the limit, when the order must still be waiting. The two seconds
        // that follow end one second after it.
        LetPass(TimeLimit::Order - seconds(1));
        EXPECT_FALSE(shows(outcome));
        LetPass(seconds(2));
        if (isPageLeft)
            Open(1100);
        else
            control->SavePicture("dashboard-withdrawn");
        LetPass(milliseconds(1));
        EXPECT_TRUE(shows(outcome));
        // Now the bus is free and a forgotten order would go out. Setpoint and mode must be as
        // they were, so a withdrawn order is really gone and not just reported.
        SetBusTime({});
        Settle();
        EXPECT_EQ(setpoint, ReadDevice<float>(Setpoint));
        EXPECT_EQ(16, ReadDevice<std::uint8_t>(ActualMode));
        Pick(0);
    }

    // What is on its way cannot be taken back.
    ASSERT_TRUE(WaitsFor([&] { return IsEntryAllowed(); }));
    Settle();
    SetBusTime(seconds(1));
    TakeRequests();
    GetSetpointBox().onEnter(60);
    std::vector<std::string> requests;
    EXPECT_TRUE(Waits([&] {
        // TakeRequests empties the list each time, so the requests are collected here. The loop
        // ends once the write of the setpoint has reached the channel.
        std::ranges::move(TakeRequests(), std::back_inserter(requests));
        return std::ranges::count(requests, Name("WriteRequest ", Setpoint)) != 0;
    }));
    // More than twice the limit passes while the write is under way. It must be called neither
    // withdrawn nor failed, and its success is still reported later.
    LetPass(2 * TimeLimit::Order + seconds(1));
    EXPECT_TRUE(shows("The setpoint 60.0 % is being written."));
    EXPECT_TRUE(control->Shows(QStringLiteral("has taken the setpoint 60.0 %")));
    SetBusTime({});
    EXPECT_EQ(60, ReadDevice<float>(Setpoint));
}

TEST_F(DashboardThreads, TellsSetpointsInTheUnitOfTheTravel)
{
    ASSERT_TRUE(Lead());
    // The device holds per cent, the page shows the travel unit. With a stroke of 60 mm the scale
    // from -10 % to 110 % reads -6 to 66 in mm and -0.6 to 6.6 in cm. 254 cm are 100 inches, so
    // there the numbers are again -10 to 110. For degrees 50 % is 45, so 100 % is 90.
    const struct {
        std::uint8_t unit;
        std::uint8_t strokeUnit;
        std::uint16_t stroke;
        double minimum;
        double maximum;
        double shownHalf;
    } cases[] = {
        { 4, 1, 60, -10, 100, 45 }, // degrees, whatever the stroke
        { 1, 1, 60, -6, 66, 30 }, // mm in mm
        { 3, 1, 60, -0.6, 6.6, 3 }, // cm in mm
        { 2, 0, 254, -10, 110, 50 }, // in in cm
        { 0, 1, 60, -10, 110, 50 },
    };
    for (const auto& [unit, strokeUnit, stroke, minimum, maximum, shownHalf] : cases) {
        SCOPED_TRACE(int(unit));
        SetDevice(TravelUnit, unit);
        SetDevice(StrokeUnit, strokeUnit);
        SetDevice(StrokeLength, stroke);
        SetDevice(Setpoint, 20.0F);
        const auto isNear = [](double left, double right) { return std::abs(left - right) < 1e-6; };
        EXPECT_TRUE(WaitsFor([&] {
            const STravel& travel = GetSetpointBar().Get();
            // The device was set to 20 %, which is two fifths of 50 %: with 30 mm for the half the
            // bar must stand at 12. Waiting for the range and the value together avoids a match
            // with the scale of the case before.
            return isNear(travel.minimum, minimum) && isNear(travel.maximum, maximum)
                && isNear(travel.value, shownHalf * 2 / 5);
        }));
        // The way back: the same half entered in the shown unit must reach the device as 50 %,
        // whatever the unit.
        GetSetpointBox().onEnter(shownHalf);
        EXPECT_TRUE(Waits([&] { return ReadDevice<float>(Setpoint) == 50; }));
    }

    // It changes while the user types.
    GetSetpointBox().setFocus(Qt::MouseFocusReason);
    QTest::keyClicks(QApplication::focusWidget(), QStringLiteral("40"));
    SetDevice<std::uint8_t>(TravelUnit, 1);
    EXPECT_TRUE(WaitsFor([&] { return GetSetpointBar().Get().maximum == 66; }));
    // The 40 was typed as per cent, but the unit is mm by now. Sent as 40 mm of 60 it would move
    // the valve to 66.7 %. The entry must be dropped, and the device keeps its 50.
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    Settle();
    EXPECT_EQ(50, ReadDevice<float>(Setpoint)) << "what was meant as 40 %";

    // It may have changed since the page was left.
    Open(1500);
    // Without the unit of the stroke the page cannot convert an entry to per cent. The unit known
    // from the earlier visit must not be used, so entry stays locked until the read succeeds.
    SetFault(Name("ReadRequest ", StrokeUnit), EBusFault::DeviceError);
    Open(1100);
    Settle();
    EXPECT_FALSE(IsEntryAllowed());
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(WaitsFor([&] { return IsEntryAllowed(); }));
}

TEST_F(DashboardThreads, ScalesPressuresAndTemperatureByTheirUnits)
{
    // Each case sets both units and expects both scales. Dial 3 reaches as far below zero as dial
    // 0 does above it, for example -150 and 150 for unit 0.
    const struct {
        std::uint8_t pressureUnit;
        double highestPressure;
        std::uint8_t temperatureUnit;
        double lowest;
        double highest;
    } cases[] = { { 0, 150, 0, -50, 100 }, { 1, 1000, 1, -60, 220 }, { 2, 10, 2, 220, 380 } };
    for (const auto& [pressureUnit, highestPressure, temperatureUnit, lowest, highest] : cases) {
        SetDevice(PressureUnit, pressureUnit);
        SetDevice(TemperatureUnit, temperatureUnit);
        EXPECT_TRUE(WaitsFor([&] {
            const STemperature& temperature = Get<CThermometer>().at(0)->Get();
            return Get<CDial>().at(0)->Get().maximum == highestPressure
                && Get<CDial>().at(3)->Get().minimum == -highestPressure && temperature.minimum == lowest
                && temperature.maximum == highest;
        })) << int(pressureUnit);
    }
    EXPECT_FALSE(Get<CDial>().at(2)->Get().value) << "a spring has no pressure";
}

TEST_F(DashboardThreads, TakesTheDeviceOutOfServiceAndBack)
{
    const auto shows = [&](const char* text) { return HasLabel(GetPage(), text); };
    ASSERT_TRUE(Lead());
    control->Click(QStringLiteral("OUT OF SERVICE"));
    EXPECT_TRUE(shows("Put device Out of Service?"));
    // Leaving the page and coming back has to withdraw the open question, so that a later Yes does
    // not answer something the user has forgotten.
    Open(1500);
    Open(1100);
    EXPECT_TRUE(shows("IN SERVICE")) << "the question went with the page";
    control->Click(QStringLiteral("OUT OF SERVICE"));
    control->Click(QStringLiteral("No"));
    EXPECT_EQ(16, ReadDevice<std::uint8_t>(ActualMode));

    SetFault("WriteRequest", EBusFault::DeviceError);
    control->Click(QStringLiteral("OUT OF SERVICE"));
    control->Click(QStringLiteral("Yes"));
    EXPECT_TRUE(control->Shows(QStringLiteral("has not confirmed the mode")));
    control->SavePicture("dashboard-refused");
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(WaitsFor([&] { return shows("IN SERVICE"); })) << "what it is, not for good what it was asked for";
    ASSERT_TRUE(WaitsFor([&] { return IsEntryAllowed(); }));
    const float setpoint = ReadDevice<float>(Setpoint);
    SetBusTime(milliseconds(50));
    const _bstr_t id = u"7";
    ASSERT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
    }));
    // Setpoint and mode both have to wait for the upload. The order to go out of service must
    // cancel the waiting 80, and the click on option 2 after it must not bring the device back.
    // Once the bus is free, only mode 128 may arrive.
    GetSetpointBox().onEnter(80); // waits for its end
    control->Click(QStringLiteral("OUT OF SERVICE"));
    control->Click(QStringLiteral("Yes"));
    EXPECT_FALSE(IsEntryAllowed()) << "at once";
    Pick(2); // would bring it back
    SetBusTime({});
    EXPECT_TRUE(Waits([&] { return shows("OUT OF SERVICE"); }));
    Settle();
    EXPECT_EQ(setpoint, ReadDevice<float>(Setpoint)) << "the valve would move right before";
    EXPECT_EQ(128, ReadDevice<std::uint8_t>(ActualMode));
    EXPECT_FALSE(IsEntryAllowed());

    Pick(1); // is for later
    EXPECT_EQ(128, ReadDevice<std::uint8_t>(ActualMode));
    control->Click(QStringLiteral("IN SERVICE"));
    control->Click(QStringLiteral("Yes"));
    EXPECT_TRUE(Waits([&] { return shows("IN SERVICE"); })) << "also by hand on the device";
    // 32 belongs to option 1, which was picked while the device was out of service. That click
    // wrote nothing then, but it decides the mode to which the device returns.
    EXPECT_EQ(32, ReadDevice<std::uint8_t>(ActualMode));
}

// The next key would switch the sound, or open another page.
TEST_F(DashboardThreads, KeepsTheFocusOfWhatIsLocked)
{
    const auto& view = *control->GetController().GetView(1100);
    const auto buttons = Get<CButton>();
    const std::function<void()> silence = [&] { SetFault("ReadRequest", EBusFault::DeviceError); };
    const std::function<void()> changeMode
        = [&] { positioner.Run([](CPositionerChannel& channel) { channel.device.SetMode(128); }); };
    const std::function<void()> clearAlarm
        = [&] { positioner.Run([](CPositionerChannel& channel) { channel.device.ClearAlarm(9); }); };
    positioner.Run([](CPositionerChannel& channel) { channel.device.RaiseAlarm(9); });
    // Each case is a field and the event that locks it while it has the focus. The order matters:
    // the faults are cleared after each round, but the cleared alarm and mode 128 remain. In mode
    // 128 entry is not allowed, so the wait at the start of another round would fail, and that
    // case has to be the last.
    const struct {
        const char* name;
        QWidget& field;
        const std::function<void()>& lock;
    } cases[] = {
        { "setpoint", GetSetpointBox(), silence },
        { "mode", *Get<COptionButton>().at(0), silence },
        { "service", *buttons.at(0), silence },
        { "health", *buttons.at(5), clearAlarm },
        { "question", *buttons.at(2), changeMode },
    };
    ASSERT_TRUE(Lead());
    for (const auto& [name, field, lock] : cases) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(WaitsFor([&] { return IsEntryAllowed() && (field.isEnabled() || field.isHidden()); }));
        // The button of the question is hidden until the question is asked, so the first button is
        // clicked to bring it up.
        if (field.isHidden())
            buttons.at(0)->click();
        field.setFocus(Qt::MouseFocusReason);
        const QWidget* focused = QApplication::focusWidget();
        EXPECT_TRUE(&field == focused || field.isAncestorOf(focused));
        lock();
        EXPECT_TRUE(WaitsFor([&] { return QApplication::focusWidget() != focused; }));
        // Qt would move the focus on to the next widget that takes it. Here it must go to the view
        // itself, where the next key does no harm.
        EXPECT_TRUE(view.hasFocus());
        SetFault({}, EBusFault::None);
    }
}

TEST_F(DashboardThreads, AsksTheBusForEachRecordOnce)
{
    using enum EDeviceBlock;
    ASSERT_TRUE(WaitsFor([&] { return Get<CValueBox>().at(3)->GetValue().has_value(); }));
    std::map<std::string, int> counts;
    const auto letPass = [&](seconds time) {
        LetPass(time);
        Settle();
        for (const std::string& request : TakeRequests())
            ++counts[request];
    };
    // The first second collects what was left over from opening the page, and the counts are then
    // thrown away.
    letPass(seconds(1));
    counts.clear();
    // Goes in steps of one second and lets each round of reads finish. In a single jump of 30
    // seconds, reads that fall due several times could become one.
    for (int second = 0; second < 30; ++second)
        letPass(seconds(1));
    // Whether it is in failure mode: asked when the device is free, until it has answered.
    counts.erase(Name("ReadRequest ", { Positioner, 164 }));
    counts.erase(Name("WriteRequest ", { Positioner, 164 }));

    // The counts are for 30 seconds: 15 means a read every two seconds, 6 every five and 3 every
    // ten. Several fields use the same record, and it still counts once for each round. Comparing
    // the whole maps also finds any record that is not listed here, and any write.
    std::map<std::string, int> expected { { Name("ReadRequest ", { Positioner, 160 }), 15 } }; // alarms
    for (const std::uint8_t index : { 58, 166, 167, 182, 183 })
        expected[Name("ReadRequest ", { Positioner, index })] = 6;
    for (const std::uint8_t index : { 5, 6, 9, 12, 37 })
        expected[Name("ReadRequest ", { Output, index })] = 6;
    for (const std::uint8_t index : { 102, 165, 181, 192 })
        expected[Name("ReadRequest ", { Positioner, index })] = 3;
    EXPECT_EQ(expected, counts);
}

// What a click of somebody who may only look could move.
TEST_F(DashboardThreads, WritesNothingForAnObserver)
{
    // In mode 16 the user of the device could lead the valve. What is refused below is therefore
    // refused because of the observer and not because of the mode.
    positioner.Run([](CPositionerChannel& channel) { channel.device.SetMode(16); });
    EXPECT_TRUE(control->Close());
    control.reset();
    EXPECT_TRUE(dtm.ReleaseCommunication() && dtm.Release() && dtm.Create(CRegisteredDtm::ProgId) && dtm.InitNew()
        && dtm.SetEnvironment() && dtm.SetDeviceType() && dtm.SetUser(u"observer"));
    Connect();
    DtmWithControl::Open();
    ASSERT_TRUE(control->ShowsView(1100));
    ASSERT_TRUE(WaitsFor([&] { return Get<COptionButton>().at(0)->isChecked(); }));
    TakeRequests();
    Drag(100, 50);
    // Calls the handlers directly, past the locked widgets. The code behind them has to refuse an
    // observer as well, and not rely on the lock.
    GetSetpointBar().onRelease(80);
    GetSetpointBox().onEnter(80);
    Pick(2);
    EXPECT_FALSE(control->Click(QStringLiteral("OUT OF SERVICE")));
    Settle();
    for (const std::string& request : TakeRequests()) {
        // The one write that is allowed asks for the failure mode through record 164 and changes
        // no setpoint or mode.
        const bool isQuestion = request == Name("WriteRequest ", { EDeviceBlock::Positioner, 164 });
        EXPECT_TRUE(request.starts_with("ReadRequest") || isQuestion) << request;
    }
}

}
