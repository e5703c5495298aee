/*
 * Runs the device's methods against a simulated positioner and judges them by three things: the
 * records the positioner holds afterwards, the write telegrams it received and the last page the
 * user was shown. The fixture builds stores, command tables and method environment, and SetUp
 * joins service, device, access, provider and positioner into one line of communication. A test
 * scripts the user through the answers map or a page handler of its own, disturbs the device with
 * Change, SetStatus or SetFault, and then starts a method with Run. Device state, faults and
 * answers outlive a single run, so the cases reset what they depend on.
 */
#include "DTM/Communication/Profibus/DPV1AccessSynchron.h"
#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"
#include "DTM/Communication/Provider/CommunicationProvider.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTMSpecific/Commands/CommandInitializer.h"
#include "DTMSpecific/Methods/Calibration.h"
#include "DTMSpecific/Methods/DeviceMethod.h"
#include "DTMSpecific/Methods/MethodInitializer.h"
#include "DTMSpecific/Parameters/MethodIds.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DTMSpecific/Parameters/ParameterInitializer.h"
#include "DeviceModel/Profibus/ProfibusCommunicationService.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Tests/DeviceModel/Methods/MethodFixture.h"
#include "Tests/Framework/FrameFixture.h"

#include <gmock/gmock.h>

#include <map>

using namespace ParameterId;
using testing::Contains;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

// The device's own parameters, commands and methods on a simulated positioner, and a user who answers every page.
class DeviceMethodsThreads : public FrameFixture {
protected:
    DeviceMethodsThreads()
    {
        parameters.AddVirtualMemory(online, OnlineStoreId);
        parameters.AddVirtualMemory(offline, OfflineStoreId);
        parameters.SelectVirtualMemory(OnlineStoreId);
        environment.countdownInterval = 1;
        CMethodInitializer(environment).Initialize();
        CParameterInitializer(online, &services, &operations).Initialize();
        CParameterInitializer(offline, nullptr, &operations).Initialize();
        CProfibusCommandInitializer(
            service.GetCommandAssembler(), service.GetCommandSelector(), service.GetBlockStore())
            .Initialize();
        // The two need each other: operations holds an environment that points to service, and
        // service gets operations here, once both exist.
        service.SetActionExecutor(&operations);
        // The texts tell the page.
        const struct {
            const OLECHAR* method;
            const OLECHAR* name;
            std::int32_t count;
        } texts[] = { { u"calib_methode_", u"CALIB_", 31 }, { u"trav_calib_methode_", u"TRAVEL_", 16 },
            { u"mode_method_", u"MODE_", 5 } };
        // Yields for example calib_methode_1 with the text "CALIB_1!;B". The exclamation mark
        // closes the number, so a test can look for "CALIB_1!" without also finding CALIB_15.
        for (const auto& [method, name, count] : texts)
            for (std::int32_t i = 1; i <= count; ++i)
                GetLanguageSupport().AddText(
                    method + CConversions::ToString(i), name + CConversions::ToString(i) + u"!;B");
        // These keys stand for themselves, so a test can read from the page which mode the method
        // named.
        for (const OLECHAR* key :
            { u"method_valve_in_service", u"method_valve_out_of_service", u"method_valve_mode_unknown" })
            GetLanguageSupport().AddText(key, key);
        // The loop above has already added both keys, so these two lines have to follow it. The
        // placeholder takes the status of the device: status 32 gives "TRAVEL_11 32".
        GetLanguageSupport().AddText(u"calib_methode_26", u"CALIB_26 %{0}");
        GetLanguageSupport().AddText(u"trav_calib_methode_11", u"TRAVEL_11 %{0}");
        // A test that puts its own handler here has to call Answer itself, otherwise its pages
        // stay without a response.
        user.onPage = [this](const _bstr_t& page) { Answer(page); };
    }
    // The texts live outside the fixture and would otherwise still be there for the next test.
    ~DeviceMethodsThreads() override { GetLanguageSupport().Clear(); }
    void SetUp() override
    {
        // The base comes first, because the lines below use its DTM.
        FrameFixture::SetUp();
        Enter(EDtmState::Configured);
        VARIANT_BOOL result = VARIANT_FALSE;
        dtm->_SetCommunication(positioner.GetCommunication(), &result);
        // From here on a telegram of service passes device, access and provider and reaches the
        // positioner through the communication that the DTM was just given.
        provider.Initialize(dtm.get());
        access.SetCommunicationProvider(&provider);
        device.SetDPV1Access(&access);
        device.SetBusAddress(1);
        service.AddDeviceCommunication(&device);
        // Short, but not zero: a calibration without any duration is a case of its own, in which
        // no change of the status can be seen.
        Change([](CPositioner& valve) { valve.duration = std::chrono::milliseconds(20); });
    }
    void TearDown() override { provider.Terminate(); }

    // What the page says, or asks.
    static std::string GetText(const _bstr_t& page)
    {
        const IXMLDOMDocument2Ptr document = LoadPage(page);
        // A page that asks for a choice may have no label at ControlData; then the label of its
        // combo box is the question.
        const _bstr_t text = CXMLUtilities::GetNodeValue(document, u"//ControlData/@label");
        return (text.empty() ? CXMLUtilities::GetNodeValue(document, u"//FdtComboBoxControl/@label") : text).ToUtf8();
    }
    // Goes through the map in the order of its keys, and the first key found in the page's text
    // decides. The value "cancel" presses that button and sends no value, any other value is sent
    // along with ok, and a page without a matching key gets a plain ok. A key must therefore be
    // exact enough not to match a page that it does not mean.
    void Answer(const _bstr_t& page)
    {
        const std::string text = GetText(page);
        for (const auto& [question, answer] : answers) {
            if (text.find(question) == std::string::npos)
                continue;
            const bool isCanceled = answer == "cancel";
            operations.SetMethodResponse(
                AnswerPage(page, isCanceled ? u"cancel" : u"ok", isCanceled ? u"" : _bstr_t::FromUtf8(answer)));
            return;
        }
        // A page with this text gets no response at all, so it has to end by itself.
        if (text.find("Delay for") == std::string::npos)
            operations.SetMethodResponse(AnswerPage(page, u"ok"));
    }
    // True when the method came to its end.
    bool Run(std::int32_t methodId)
    {
        bool hasFinished = false;
        // The result is captured by reference and read right afterwards, so this call must not
        // return before the method is over.
        RunOnWorker([&] { hasFinished = operations.RunMethod(methodId, u"UI"); });
        return hasFinished;
    }
    // Works inside positioner.Run, like the other helpers, because a method may be talking to the
    // positioner at the same moment.
    void Change(const std::function<void(CPositioner& valve)>& change)
    {
        positioner.Run([&](CPositionerChannel& channel) { change(channel.device); });
    }
    // Compares whole requests, such as "ReadRequest 2/50". The count covers what has arrived since
    // the last TakeWrites, which empties the list.
    std::ptrdiff_t CountReads(const std::string& request)
    {
        std::ptrdiff_t count = 0;
        positioner.Run([&](CPositionerChannel& channel) { count = std::ranges::count(channel.requests, request); });
        return count;
    }
    // An empty request with EBusFault::None ends the disturbance. The faultCount of the channel is
    // left as it is, so a test that limits the number of faults sets it separately.
    void SetFault(const std::string& request, EBusFault fault)
    {
        positioner.Run([&](CPositionerChannel& channel) {
            channel.faultyRequest = request;
            channel.fault = fault;
        });
    }
    // Returns the addresses written to since the last call, in the order of arrival, and drops the
    // reads along with them. "WriteRequest " has 13 characters, so "WriteRequest 2/118" becomes
    // "2/118".
    std::vector<std::string> TakeWrites()
    {
        std::vector<std::string> writes;
        positioner.Run([&](CPositionerChannel& channel) {
            for (const std::string& request : std::exchange(channel.requests, {}))
                if (request.starts_with("Write"))
                    writes.push_back(request.substr(13));
        });
        return writes;
    }
    // Asks the device directly and not by telegram, so the look itself neither shows up among the
    // requests nor meets a fault set for them. Block and index are not the address on the bus:
    // record 34 of the positioner block, the calibration status, is 2/50 in the telegrams, and
    // record 6 of the output block, its mode, is 4/22.
    Bytes GetRecord(EDeviceBlock block, std::uint8_t index)
    {
        Bytes record;
        const auto [slot, address] = CDeviceMemory::Locate(block, index);
        // The structured bindings get new names in the capture list, since not every compiler lets
        // a lambda capture them directly.
        positioner.Run(
            [&, at = address, in = slot](CPositionerChannel& channel) { channel.device.Read(in, at, record); });
        return record;
    }

    // What record 34 shows once a calibration has been aborted. The tests use it to tell a valve
    // that was stopped from one that was left moving.
    static constexpr std::uint8_t NotCalibrated = 48;
    // And stays there until the next order.
    void SetStatus(std::uint8_t status)
    {
        // Without isStuck the positioner would go on by itself and replace the status that is set
        // here.
        Change([status](CPositioner& valve) {
            const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 34);
            valve.isStuck = true;
            valve.Set(slot, index, { status });
        });
    }
    static constexpr std::int32_t Impatient = 1;
    // The ordinary travel calibration with a time limit of its own, so that a test need not wait
    // out the regular one. It uses the same texts, hence its pages read TRAVEL_ as well.
    void AddImpatientCalibration(std::chrono::milliseconds limit = std::chrono::milliseconds(1))
    {
        environment.GetMethodStore().AddMethod(Impatient,
            std::make_unique<CDeviceMethod>(environment, Impatient, u"trav_calib_methode",
                [limit](CDeviceMethod& method, const _bstr_t&) { CalibrateTravel(method, limit); }));
    }

    std::map<std::string, std::string> answers; // to pages with such a text; "cancel" is the button
    // The members are built in the order in which they stand here: the stores take services,
    // service takes parameters and services, environment takes service, and operations takes
    // environment. Moving one up would hand out something not yet constructed.
    CRecordingServices services;
    CVirtualMemory online { nullptr, services, u"OnlineParameters", true };
    CVirtualMemory offline { nullptr, services, u"OfflineParameters", false };
    CParameters parameters;
    CUser user;
    CSimulatedPositioner positioner;
    CCommunicationProvider provider;
    CDPV1AccessSynchron access;
    CProfibusPAUtilities device;
    // Dereferences the DTM of the base class during construction, so that has to exist before
    // SetUp runs.
    CProfibusCommunicationService service { parameters, services, *dtm, *dtm, &services };
    CMethodEnvironment environment { user, parameters, &service, services, nullptr };
    COperations operations { environment };
};

// Calibrates a linear valve, then a rotary one, and compares the exact order of the writes. Each
// TakeWrites empties the list, so every expectation speaks of the run just before it.
TEST_F(DeviceMethodsThreads, CalibrateTheValve)
{
    answers = { { "CALIB_4", "1" }, { "CALIB_6", "1" }, { "CALIB_8", "1" }, { "CALIB_10", "80" } };
    EXPECT_TRUE(Run(MethodId::Calibration));
    // Out of service, function, direction, lever, valve type, travel, leakage, tuning, into service.
    EXPECT_THAT(TakeWrites(), ElementsAre("4/21", "2/118", "4/52", "2/103", "2/77", "2/49", "2/49", "2/49", "4/21"));
    EXPECT_EQ(Bytes { 0 }, GetRecord(EDeviceBlock::Positioner, 102));
    // The 80 typed on page CALIB_10 arrives as two bytes, the high one first.
    EXPECT_EQ((Bytes { 0, 80 }), GetRecord(EDeviceBlock::Positioner, 87));
    EXPECT_EQ(Bytes { 0 }, GetRecord(EDeviceBlock::Positioner, 61));
    EXPECT_EQ(Bytes { 1 }, GetRecord(EDeviceBlock::Output, 36));
    EXPECT_EQ(Bytes { 32 }, GetRecord(EDeviceBlock::Positioner, 34));
    // Mode 8 again: the last write to 4/21 has brought the block back into service.
    EXPECT_EQ(8, GetRecord(EDeviceBlock::Output, 6)[0]);

    // A rotary valve has no lever.
    answers = { { "CALIB_4", "0" }, { "CALIB_13", "0" } };
    EXPECT_TRUE(Run(MethodId::Calibration));
    // The same order as before, except that 2/103, the lever, is missing.
    EXPECT_THAT(TakeWrites(), ElementsAre("4/21", "2/118", "4/52", "2/77", "2/49", "2/49", "2/49", "4/21"));
    EXPECT_EQ(Bytes { 1 }, GetRecord(EDeviceBlock::Positioner, 61));

    // Choosing 1 on the first page ends the method at once. That counts as a regular end, although
    // nothing was written.
    answers = { { "CALIB_1!", "1" } };
    EXPECT_TRUE(Run(MethodId::Calibration));
    EXPECT_THAT(TakeWrites(), IsEmpty());
}

// Whatever goes wrong: the method ends, is told from a success, and leaves the block out of service.
TEST_F(DeviceMethodsThreads, EndWhenTheCalibrationFails)
{
    // Each case prepares one disturbance and names the page on which the method has to end. A
    // status is given just where the test insists on what the device shows afterwards.
    const struct {
        const char* name;
        std::function<void()> prepare;
        const char* lastPage;
        std::optional<std::uint8_t> status = {}; // of the calibration
    } cases[] = {
        { "does not move", [this] { Change([](CPositioner& valve) { valve.calibrationFault = 2; }); }, "TRAVEL_5" },
        { "fault of the device", [this] { Change([](CPositioner& valve) { valve.calibrationFault = 5; }); },
            "TRAVEL_8" },
        { "refused", [this] { SetFault("WriteRequest 2/49", EBusFault::DeviceError); }, "TRAVEL_15" },
        { "begun, but the answer is lost",
            [this] {
                // Shortens the middle limit, so that waiting for the lost answer does not take as
                // long as LongWait. The device has received the order and is moving, therefore the
                // case also demands that the calibration be aborted.
                access.SetTimeouts(LongWait, 300, LongWait);
                SetFault("WriteRequest 2/49", EBusFault::AnswerLost);
            },
            "TRAVEL_15", NotCalibrated },
        { "status refused", [this] { SetFault("ReadRequest 2/50", EBusFault::DeviceError); }, "TRAVEL_15" },
        { "canceled",
            [this] {
                answers = { { "TRAVEL_4", "cancel" } };
            },
            "TRAVEL_4" },
        { "not one of the choices",
            [this] {
                // The list on the first page has no such choice, so the method ends before it has
                // taken the block out of service.
                answers = { { "TRAVEL_1!", "7" } };
            },
            "TRAVEL_1!" },
    };
    for (const auto& [name, prepare, lastPage, status] : cases) {
        SCOPED_TRACE(name);
        // Everything a former case may have left is undone first: answers, time limits, the fault
        // and the device itself, whose block the former case may have left in mode 128. A new
        // CPositioner also loses the short duration, which is why it is set again.
        answers.clear();
        access.SetTimeouts(LongWait, LongWait, LongWait);
        SetFault({}, EBusFault::None);
        Change([](CPositioner& valve) {
            valve = CPositioner();
            valve.duration = std::chrono::milliseconds(20);
        });
        // Has to follow the reset, which would otherwise wipe out the disturbance.
        prepare();
        EXPECT_FALSE(Run(MethodId::TravelCalibration));
        EXPECT_THAT(GetText(user.pages.back()), HasSubstr(lastPage));
        // The wrong choice on the first page is the one case in which the block stays in mode 8;
        // in the others it must be left in 128.
        const bool hasBegun = std::string(lastPage) != "TRAVEL_1!";
        EXPECT_EQ(hasBegun ? 128 : 8, GetRecord(EDeviceBlock::Output, 6)[0]);
        // Without a status in the case, the record is compared with itself and nothing is
        // demanded. With one, as for the lost answer, the record must show 48.
        EXPECT_EQ(
            status.value_or(GetRecord(EDeviceBlock::Positioner, 34)[0]), GetRecord(EDeviceBlock::Positioner, 34)[0])
            << "the valve goes on moving";
    }
    // The same method must still succeed after all these failures, and bring the block back to
    // mode 8.
    answers.clear();
    EXPECT_TRUE(Run(MethodId::TravelCalibration));
    EXPECT_EQ(8, GetRecord(EDeviceBlock::Output, 6)[0]);
}

// The device is at work until it tells the status of the case; the user presses OK on every page.
TEST_F(DeviceMethodsThreads, TellASuccessOnlyWhenTheDeviceDoes)
{
    // The same status can mean different things at different steps. 0 is a success at TRAVEL_4 and
    // CALIB_23, but at CALIB_16 the method asks the user with "CALIB_26 0". 32 is a success at
    // CALIB_23, while at TRAVEL_4 it leads to the question "TRAVEL_11 32". Pressing OK on such a
    // question lets the method end as a success.
    const struct {
        MethodId::EMethodId methodId;
        const char* lastStep;
        std::uint8_t status;
        const char* ending;
        std::uint8_t statusAfterwards; // tells whether the calibration was aborted
        bool isInService;
    } cases[] = {
        { MethodId::TravelCalibration, "TRAVEL_4", 0, "TRAVEL_9!", 0, true },
        { MethodId::TravelCalibration, "TRAVEL_4", 2, "TRAVEL_5!", 2, false },
        { MethodId::TravelCalibration, "TRAVEL_4", 5, "TRAVEL_8!", 5, false },
        { MethodId::TravelCalibration, "TRAVEL_4", 6, "TRAVEL_12!", NotCalibrated, false },
        { MethodId::TravelCalibration, "TRAVEL_4", 48, "TRAVEL_13!", 48, false },
        { MethodId::TravelCalibration, "TRAVEL_4", 32, "TRAVEL_11 32", 32, true },
        { MethodId::TravelCalibration, "TRAVEL_4", 66, "TRAVEL_11 66", 66, true },
        { MethodId::Calibration, "CALIB_15", 4, "CALIB_19!", 4, false },
        { MethodId::Calibration, "CALIB_15", 66, "CALIB_26 66", 66, true },
        { MethodId::Calibration, "CALIB_16", 0, "CALIB_26 0", 0, true },
        { MethodId::Calibration, "CALIB_16", 3, "CALIB_18!", 3, false },
        { MethodId::Calibration, "CALIB_23", 0, "CALIB_24!", 0, true },
        { MethodId::Calibration, "CALIB_23", 32, "CALIB_24!", 32, true },
        { MethodId::Calibration, "CALIB_23", 5, "CALIB_20!", 5, false },
        { MethodId::Calibration, "CALIB_23", 6, "CALIB_27!", NotCalibrated, false },
    };
    for (const auto& [methodId, lastStep, status, ending, statusAfterwards, isInService] : cases) {
        SCOPED_TRACE(testing::Message() << lastStep << " ends with " << int(status));
        // Also holds the device still, so that from here on the page handler alone decides which
        // status the method sees.
        SetStatus(NotCalibrated);
        // Carries the calibration as far as the step of the case. For CALIB_23 the page CALIB_15
        // gets 0 and CALIB_16 gets 16, with which the method goes on, and CALIB_23 then gets the
        // status under test.
        user.onPage = [&, step = lastStep, end = status](const _bstr_t& page) {
            const std::string text = GetText(page);
            // Asked first, so that a case about CALIB_15 or CALIB_16 gets its own status and not
            // the one that leads past that step.
            if (text.starts_with(step))
                SetStatus(end);
            else if (text.starts_with("CALIB_15"))
                SetStatus(0);
            else if (text.starts_with("CALIB_16"))
                SetStatus(16);
            Answer(page);
        };
        EXPECT_EQ(isInService, Run(methodId));
        EXPECT_THAT(GetText(user.pages.back()), HasSubstr(ending));
        EXPECT_EQ(Bytes { statusAfterwards }, GetRecord(EDeviceBlock::Positioner, 34));
        EXPECT_EQ(isInService ? 8 : 128, GetRecord(EDeviceBlock::Output, 6)[0]);
    }
}

// Only the device knows: somebody else may change it meanwhile, or it stays where it is.
TEST_F(DeviceMethodsThreads, TellTheModeThatTheDeviceHas)
{
    constexpr std::uint8_t Automatic = 8;
    constexpr std::uint8_t Manual = 16;
    // The ending carries the mode as read from the device when the page is made. In the second
    // case somebody sets the mode back to 8 during the calibration, so the page says in service
    // although the method had taken the block out. In the last case the calibration succeeds, yet
    // the page still says out of service, because the way back begins only after it.
    const struct {
        std::uint8_t modeBefore;
        std::uint8_t modeMeanwhile; // 0: as it is
        std::uint8_t fault; // of the calibration
        EBusFault modeFault; // once it runs
        const char* ending;
    } cases[] = {
        { Automatic, 0, 2, EBusFault::None, "TRAVEL_5!;B method_valve_out_of_service" },
        { Automatic, Automatic, 2, EBusFault::None, "TRAVEL_5!;B method_valve_in_service" },
        { Manual, 0, 2, EBusFault::None, "TRAVEL_5!;B method_valve_in_service" },
        { Automatic, 0, 2, EBusFault::DeviceError, "TRAVEL_5!;B method_valve_mode_unknown" },
        { Automatic, 0, 0, EBusFault::None, "TRAVEL_9!;B method_valve_out_of_service" },
    };
    for (const auto& [modeBefore, modeMeanwhile, fault, modeFault, ending] : cases) {
        // The read fault of a former case would otherwise still hit the mode at the start of this
        // one.
        SetFault({}, EBusFault::None);
        Change([mode = modeBefore, error = fault](CPositioner& valve) {
            valve.SetMode(mode);
            valve.calibrationFault = error;
        });
        user.onPage = [&, mode = modeMeanwhile, busFault = modeFault](const _bstr_t& page) {
            if (GetText(page).starts_with("TRAVEL_4") && mode != 0)
                Change([mode](CPositioner& valve) { valve.SetMode(mode); });
            // Set only once the calibration runs, so that the method can still read the mode
            // before that.
            if (GetText(page).starts_with("TRAVEL_4"))
                SetFault("ReadRequest 4/22", busFault);
            Answer(page);
        };
        EXPECT_EQ(fault == 0, Run(MethodId::TravelCalibration));
        EXPECT_EQ(ending, GetText(user.pages.back()));
    }

    // It takes the order to go into service, and that is all.
    AddImpatientCalibration(std::chrono::seconds(1));
    // The device keeps its mode from page TRAVEL_9 on. Earlier it would already have refused to go
    // out of service, and the method would not have come this far.
    user.onPage = [&](const _bstr_t& page) {
        if (GetText(page).starts_with("TRAVEL_9"))
            Change([](CPositioner& valve) { valve.keepsMode = true; });
        Answer(page);
    };
    EXPECT_FALSE(Run(Impatient));
    EXPECT_EQ("TRAVEL_16!;B", GetText(user.pages.back()));
}

// A good status proves nothing unless it belongs to this run. After a lost connection the method
// asks the user, and if the status has not changed since the order it reports a failure.
TEST_F(DeviceMethodsThreads, TakeNoFormerSuccessForThatOfThisRun)
{
    // The device restarts, and remembers an earlier calibration.
    user.onPage = [&](const _bstr_t& page) {
        if (GetText(page).starts_with("TRAVEL_4")) {
            SetStatus(0);
            positioner.Run([](CPositionerChannel& channel) { channel.AbortConnection(); });
        }
        Answer(page);
    };
    // TRAVEL_11 asks whether the status 0 is to be accepted. The user declines, so the run fails
    // and the calibration is aborted, which leaves 48 in the record.
    answers = { { "TRAVEL_11", "cancel" } };
    EXPECT_FALSE(Run(MethodId::TravelCalibration));
    EXPECT_THAT(GetText(user.pages.back()), testing::StartsWith("TRAVEL_11 0 "));
    EXPECT_EQ(Bytes { NotCalibrated }, GetRecord(EDeviceBlock::Positioner, 34));

    // Its status does not change at all.
    SetStatus(0);
    // SetStatus has stopped the positioner, so isStuck is taken back. Without a duration there is
    // no status in between that could be noticed.
    Change([](CPositioner& valve) {
        valve.isStuck = false;
        valve.duration = {};
    });
    AddImpatientCalibration();
    EXPECT_FALSE(Run(Impatient));
    EXPECT_THAT(GetText(user.pages.back()), HasSubstr("TRAVEL_14"));
}

// The device stays at work for good, and the method has to get away by another road: the user
// cancels, the control disappears or the time limit passes. In each of them it must also try to
// stop the valve.
TEST_F(DeviceMethodsThreads, LeaveADeviceThatNeverFinishes)
{
    Change([](CPositioner& valve) { valve.isStuck = true; });
    for (const MethodId::EMethodId methodId : { MethodId::Calibration, MethodId::TravelCalibration }) {
        // Called for its side effect: it empties the list of requests, so that CountReads starts
        // from zero for each of the two methods.
        TakeWrites();
        // Started before Run, which does not return until the method has ended.
        const auto cancel = Platform::Thread::Start([&] {
            // Between two looks at the device no page waits, but the latest one can still be seen.
            Platform::Event never(Platform::EReset::Manual);
            // Two reads of the status show that the method is past its pages and waiting for the
            // device. The event is never set, so waiting for it is just a pause.
            while (CountReads("ReadRequest 2/50") < 2)
                Platform::WaitForOne(never, 5);
            // Tries both ways to cancel: the order to the operations for one method, and the
            // button on the page shown last for the other.
            if (methodId == MethodId::Calibration)
                operations.CancelMethod();
            else
                operations.SetMethodResponse(AnswerPage(user.GetLatestPage(), u"cancel"));
        });
        EXPECT_FALSE(Run(methodId));
        // The thread uses locals of this iteration by reference, so it has to end before they do.
        EXPECT_TRUE(WaitForSingleObjectWithMessageLoop(*cancel, LongWait));
        EXPECT_FALSE(operations.IsMethodRunning());
        EXPECT_EQ(Bytes { NotCalibrated }, GetRecord(EDeviceBlock::Positioner, 34)) << "the valve goes on moving";
    }

    // Its control is gone, and with it whoever could cancel; the first telegram to stop the valve is lost.
    user.onPage = [this](const _bstr_t& page) {
        user.isOpen = !GetText(page).starts_with("TRAVEL_4");
        if (!user.isOpen) {
            SetFault("WriteRequest", EBusFault::DeviceError);
            // Just one write fails. The method has to send the order to stop a second time,
            // otherwise the status would not be 48 at the end.
            positioner.Run([](CPositionerChannel& channel) { channel.faultCount = 1; });
        }
        Answer(page);
    };
    EXPECT_FALSE(Run(MethodId::TravelCalibration));
    EXPECT_EQ(Bytes { 48 }, GetRecord(EDeviceBlock::Positioner, 34));
    user.isOpen = true;
    user.onPage = [this](const _bstr_t& page) { Answer(page); };

    AddImpatientCalibration();
    // Each of these counts as still at work, so the limit of one millisecond runs out and the
    // method ends with TRAVEL_10.
    for (const std::uint8_t status : { 1, 17, 33, 34, 67, 72 }) {
        user.onPage = [&](const _bstr_t& page) {
            if (GetText(page).starts_with("TRAVEL_4"))
                SetStatus(status);
            Answer(page);
        };
        EXPECT_FALSE(Run(Impatient));
        EXPECT_THAT(GetText(user.pages.back()), HasSubstr("TRAVEL_10")) << int(status);
    }
    user.onPage = [&](const _bstr_t& page) {
        if (GetText(page).starts_with("TRAVEL_4")) {
            SetFault("WriteRequest", EBusFault::DeviceError);
            // Without a number the fault has no limit, unlike the single one above, so repeating
            // the order to stop does not help. The page then has to be TRAVEL_15 and not
            // TRAVEL_10.
            positioner.Run([](CPositionerChannel& channel) { channel.faultCount.reset(); });
        }
        Answer(page);
    };
    EXPECT_FALSE(Run(Impatient));
    EXPECT_THAT(GetText(user.pages.back()), HasSubstr("TRAVEL_15")) << "it does not stop either";
}

// When the order to stop fails, the warning has to reach somebody: it stays on the page until the
// user confirms it, or goes to the frame if the control is gone.
TEST_F(DeviceMethodsThreads, SayThatTheValveMayStillMove)
{
    Change([](CPositioner& valve) { valve.isStuck = true; });
    // Leaves the warning open, so that the thread below can check whether the method really waits
    // for an answer.
    user.onPage = [this](const _bstr_t& page) {
        if (!GetText(page).starts_with("TRAVEL_15"))
            Answer(page);
    };
    bool isShown = false;
    const auto cancel = Platform::Thread::Start([&] {
        while (CountReads("ReadRequest 2/50") < 3)
            Platform::Sleep(5);
        // The writes must fail before the cancellation arrives, or the valve could still be
        // stopped and there would be nothing to warn of.
        SetFault("WriteRequest", EBusFault::DeviceError);
        operations.SetMethodResponse(AnswerPage(user.GetLatestPage(), u"cancel"));
        // Also ends when the method is over, so that a missing warning fails the test and does not
        // hang it.
        while (operations.IsMethodRunning() && !GetText(user.GetLatestPage()).starts_with("TRAVEL_15"))
            Platform::Sleep(5);
        Platform::Sleep(50); // as long as the user takes to read it
        // Sampled before the answer, since the answer lets the method end.
        isShown = operations.IsMethodRunning();
        operations.SetMethodResponse(AnswerPage(user.GetLatestPage(), u"ok"));
    });
    EXPECT_FALSE(Run(MethodId::TravelCalibration));
    // isShown is written by the thread and may be read only after it has ended.
    EXPECT_TRUE(WaitForSingleObjectWithMessageLoop(*cancel, LongWait));
    EXPECT_TRUE(isShown) << GetText(user.pages.back());

    // Nobody sees a page any more.
    SetFault({}, EBusFault::None);
    user.onPage = [this](const _bstr_t& page) {
        // Once closed, the control stays closed for the pages that follow, the warning included.
        user.isOpen = user.isOpen && !GetText(page).starts_with("TRAVEL_4");
        if (!user.isOpen)
            SetFault("WriteRequest", EBusFault::DeviceError);
        Answer(page);
    };
    // Gives the method a frame to turn to, where the warning is then expected among the calls.
    environment.frame = dtm.get();
    EXPECT_FALSE(Run(MethodId::TravelCalibration));
    EXPECT_THAT(frame->TakeCalls(), Contains(HasSubstr("TRAVEL_15")));
}

// The method switches the three blocks back and forth between 8 and 128, one after another, and
// must notice a block that does not follow.
TEST_F(DeviceMethodsThreads, ChangeTheModeOfAllFunctionBlocks)
{
    const auto getModes = [this] {
        Bytes modes;
        for (const EDeviceBlock block : { EDeviceBlock::Output, EDeviceBlock::FirstInput, EDeviceBlock::SecondInput })
            modes.push_back(GetRecord(block, 6)[0]);
        return modes;
    };
    EXPECT_TRUE(Run(MethodId::ChangeMode));
    EXPECT_THAT(getModes(), ElementsAre(128, 128, 128));
    answers = { { "MODE_4", "cancel" } };
    EXPECT_FALSE(Run(MethodId::ChangeMode));
    EXPECT_THAT(getModes(), ElementsAre(128, 128, 128));
    answers.clear();
    // The second block refuses. The output block has already changed to 8 and stays there, the
    // third is not touched any more, and so the modes are 8, 128, 128.
    SetFault("WriteRequest 4/65", EBusFault::DeviceError);
    EXPECT_FALSE(Run(MethodId::ChangeMode));
    EXPECT_THAT(getModes(), ElementsAre(8, 128, 128));
    EXPECT_THAT(GetText(user.pages.back()), HasSubstr("MODE_5"));
    SetFault({}, EBusFault::None);
    // The writes are accepted now, but the mode does not change, so the method has to read it back
    // to notice.
    Change([](CPositioner& valve) { valve.keepsMode = true; });
    EXPECT_FALSE(Run(MethodId::ChangeMode));
    EXPECT_THAT(GetText(user.pages.back()), HasSubstr("MODE_5")) << "it has taken the order, and that is all";
}

// The table has one record for the selection, 2/106, and one for the selected point, 2/107. Each
// transfer of a point therefore consists of two steps, and the second must not happen if the first
// has failed.
TEST_F(DeviceMethodsThreads, SelectEachPointOfTheCharacteristic)
{
    // Runs the work on a worker and returns true if it raised no failure.
    const auto transfer = [this](const std::function<void()>& work) {
        bool isDone = true;
        RunOnWorker([&] { isDone = !CaptureFailure({}, work).HasError(); });
        return isDone;
    };
    const auto getPoint = [this](std::uint32_t point) {
        Bytes bytes;
        positioner.Run([&](CPositionerChannel& channel) { bytes = channel.device.GetTablePoint(point); });
        return bytes;
    };
    // The points are there while the valve follows them.
    for (const IVirtualMemory* store : { &online, &offline })
        store->GetPrimitiveParameter(Trans1LinType).GetValueWrapper().SetUInt8(1);
    online.RunUpdaters();
    offline.RunUpdaters();
    // Record 90 selects point 7, and record 91 then takes its X and Y, 36 and 34. In the other
    // order the pair would go to whichever point was selected before.
    Change([](CPositioner& valve) {
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 90);
        valve.Write(slot, index, { 7 });
        valve.Write(slot, index + 1, EncodeRecord("f36 f34"));
    });
    // Asks for X at even points and for Y at odd ones. One telegram must bring both: point 7 is
    // asked for by its Y and point 8 by its X, and the lines below check the other coordinate.
    EXPECT_TRUE(transfer([&] {
        for (std::uint32_t point = 0; point < TablePointCount; ++point)
            service.ReadParameter(point % 2 == 0 ? GetTableX(point) : GetTableY(point));
    }));
    EXPECT_EQ("36.00", online.GetParameter(GetTableX(7))->GetDisplayValue().ToUtf8());
    EXPECT_EQ("40.00", online.GetParameter(GetTableY(8))->GetDisplayValue().ToUtf8());
    EXPECT_EQ("33", online.GetParameter(Trans1TabActualNumber)->GetDisplayValue().ToUtf8());

    _bstr_t error;
    // Just Y is changed and X is the one written, yet the device must get the pair 36 and 90.
    online.GetPrimitiveParameter(GetTableY(7)).SetFromEngineeringValue(u"90", error);
    EXPECT_TRUE(transfer([&] { service.WriteParameter(GetTableX(7), false); }));
    EXPECT_EQ(EncodeRecord("f36 f90"), getPoint(7));

    // Nobody may take the point that is selected already for the one that is meant.
    TakeWrites();
    // Point 7 is still selected. Going on after a failed selection would write the values of point
    // 8 into it, or take its values for those of point 8.
    for (const EBusFault fault : { EBusFault::DeviceError, EBusFault::Refuses }) {
        SetFault("WriteRequest 2/106", fault);
        EXPECT_FALSE(transfer([&] { service.WriteParameter(GetTableX(8), false); }));
        EXPECT_FALSE(transfer([&] { service.ReadParameter(GetTableX(8)); }));
    }
    EXPECT_THAT(TakeWrites(), Not(Contains("2/107")));
    EXPECT_EQ(EncodeRecord("f36 f90"), getPoint(7));
    EXPECT_EQ("40.00", online.GetParameter(GetTableY(8))->GetDisplayValue().ToUtf8());

    // A download keeps the size that it is about to send; without the size the point can be read all the same.
    SetFault("ReadRequest 2/117", EBusFault::DeviceError);
    EXPECT_TRUE(transfer([&] { service.ReadParameter(GetTableX(0)); }));
    // A device that has restarted since shows another point.
    SetFault("ReadRequest 2/117", EBusFault::Aborts);
    EXPECT_FALSE(transfer([&] { service.ReadParameter(GetTableX(0)); }));
    EXPECT_FALSE(transfer([&] { service.WriteParameter(GetTableX(0), false); }));
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(transfer([&] { service.ReadParameter(GetTableX(0)); }));
    // The device has 33 points and the offline data 9. The download selects a point and must not
    // put the 33 of the device in place of the 9.
    offline.GetPrimitiveParameter(Trans1TabActualNumber).GetValueWrapper().SetUInt8(9);
    parameters.SelectVirtualMemory(OfflineStoreId);
    EXPECT_TRUE(transfer([&] { service.WriteParameter(GetTableX(0), false); }));
    EXPECT_EQ(9, offline.GetPrimitiveParameter(Trans1TabActualNumber).GetValueWrapper().GetUInt8());
}

// Runs both methods of three blocks with each combination of three modes and three qualities, and
// compares which limits were set to 0.
TEST_F(DeviceMethodsThreads, TakeTheLimitFromAGoodStatus)
{
    const auto set = [this](std::uint32_t parameterId, std::uint8_t value) {
        online.GetPrimitiveParameter(parameterId).GetValueWrapper().SetUInt8(value);
    };
    // The mode and the pairs are parameter ids. Each pair holds a quality and the limit that
    // belongs to it; the order matters, because the last pair is taken for the output.
    const struct {
        MethodId::EMethodId always;
        MethodId::EMethodId inManualMode;
        std::uint32_t mode;
        std::vector<std::pair<std::uint32_t, std::uint32_t>> statuses; // the output last
        bool hasLocalOverride;
    } blocks[] = {
        { MethodId::SetStatusLimit, MethodId::SetStatusLimitForFunc1TargetMode16, 749,
            { { 453, 757 }, { 461, 759 }, { 474, 763 }, { 478, 764 } }, false },
        { MethodId::SetStatusLimitFunc2AO, MethodId::SetStatusLimitFunc2AOUnderCertainCondition, 432,
            { { 429, 709 }, { 430, 710 }, { 431, 711 }, { 433, 712 } }, true },
        { MethodId::Func3SetStatusLimit, MethodId::Func3SetStatusLimitForFunc3TargetMode16, 570,
            { { 574, 814 }, { 569, 813 } }, false },
    };
    for (const auto& block : blocks) {
        for (const bool isAlways : { true, false }) {
            for (const std::uint8_t mode : { 8, 16, 32 }) {
                for (const std::uint8_t quality : { 32, 48, 33 }) {
                    SCOPED_TRACE(testing::Message() << block.mode << ' ' << isAlways << int(mode) << int(quality));
                    set(block.mode, mode);
                    for (const auto& [qualityId, limitId] : block.statuses) {
                        set(qualityId, quality);
                        set(limitId, 3);
                    }
                    EXPECT_TRUE(Run(isAlways ? block.always : block.inManualMode));
                    // Mode 16 is manual for all the blocks, mode 32 just for the one with the
                    // local override.
                    const bool isManual = mode == 16 || (mode == 32 && block.hasLocalOverride);
                    for (const auto& [qualityId, limitId] : block.statuses) {
                        const bool isOutput = limitId == block.statuses.back().second;
                        // With quality 33 nothing is cleared. Otherwise manual mode clears all the
                        // limits, and in the other modes the first method clears all but the
                        // output and the second none. Mode 8 with quality 32 and the first method
                        // thus gives 0 for the inputs and leaves 3 at the output.
                        const bool isCleared = quality != 33 && (isManual || (isAlways && !isOutput));
                        EXPECT_EQ(
                            isCleared ? 0 : 3, online.GetPrimitiveParameter(limitId).GetValueWrapper().GetUInt8());
                    }
                }
            }
        }
    }
    // The methods change the online store alone and send no write to the device.
    EXPECT_THAT(TakeWrites(), IsEmpty());
}

}
