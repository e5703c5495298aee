/*
 * Sends reads, writes, transfers and printouts through the DTM to a simulated positioner and
 * checks their order, their end and what the user is told. Enter only puts a value into the online
 * or offline data, while Write or RequestParameterWrite asks for the transfer, which the DTM
 * carries out beside the test's thread. A test therefore waits with Hears, Finish or ServeUntil
 * before it compares anything. There are three places to look: TakeRequests for what reached the
 * bus, the updates of the control for what a page hears, and the calls of the frame for messages
 * and records. A raised busTime slows the bus down, so that other work can arrive while a request
 * is under way.
 */
#include "Tests/DTMCore/ConnectedDtm.h"

#include <gmock/gmock.h>

using namespace ParameterId;
using testing::AllOf;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

using RequestsThreads = ConnectedDtm;

// Follows one value all the way: read from the device, changed in the online data, written, and
// then looked up in the positioner's memory.
TEST_F(RequestsThreads, ReadsEditsAndWritesThroughTheUserInterface)
{
    EXPECT_TRUE(Read(Trans1Deadband));
    ASSERT_TRUE(Hears("100 " + std::to_string(Trans1Deadband)));
    EXPECT_EQ("0.5", GetValue(Online, Trans1Deadband));

    // Enter returns the reason for a refusal, and an empty text when the value is taken.
    EXPECT_NE("", Enter(Online, Trans1Deadband, u"much"));
    EXPECT_EQ("", Enter(Online, Trans1Deadband, u"2"));
    EXPECT_TRUE(Write(Trans1Deadband));
    EXPECT_TRUE(Finish());
    Bytes record;
    positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(2, 38, record); });
    // The value 2 as a 32-bit floating-point number is 0x40000000, with the highest byte first.
    EXPECT_EQ(Bytes({ 0x40, 0, 0, 0 }), record);
}

// Else whoever only looks at a device would have a changed data set to save.
TEST_F(RequestsThreads, CountAsAChangeOfTheDeviceUnlessTheyOnlyAsk)
{
    const struct {
        std::uint32_t parameter;
        const OLECHAR* value;
        const char* isModified;
    } writes[] = {
        { AlarmRequest, u"1", "0" },
        { HostYear, u"26", "0" },
        { CalibrationCommandRequest, u"44", "0" },
        { CalibrationCommandRequest, u"33", "1" },
    };
    for (const auto& [parameter, value, isModified] : writes) {
        EXPECT_EQ("", Enter(Online, parameter, value));
        EXPECT_TRUE(Write(parameter));
        EXPECT_TRUE(Finish());
        const _bstr_t information = ReadText([&](BSTR* text) { return dtm.As<IDTMBaseServices>()->GetDTMInfo(text); });
        EXPECT_THAT(information.ToUtf8(), HasSubstr("modifiedInDevice=\"" + std::string(isModified))) << parameter;
    }
}

// Puts a device of another type on the bus and expects that neither the write nor the read gets
// through until the user has had the right one identified.
TEST_F(RequestsThreads, UsesNoDeviceThatIsNotItsOwn)
{
    positioner.Run([](CPositionerChannel& channel) { channel.device = CDeviceMemory("Another"); });
    EXPECT_EQ("1", GetItem(u"IsIdentityCheckNeeded"));
    // Entering still succeeds, since it touches only the data in the DTM. The device is checked
    // when something is to be transferred.
    EXPECT_EQ("", Enter(Online, Trans1Deadband, u"2"));
    EXPECT_TRUE(Write(Trans1Deadband));
    EXPECT_TRUE(Read(Trans1Deadband));
    EXPECT_TRUE(Finish());
    EXPECT_TRUE(Hears("151 2"));
    // Two requests were waiting, but the result of the check is told once.
    EXPECT_EQ(1, Count("151 2"));
    EXPECT_THAT(TakeRequests(), Not(Contains(StartsWith("WriteRequest"))));
    EXPECT_THAT(frame->TakeCalls(), Contains(AllOf(StartsWith("OnErrorMessage"), HasSubstr("could not be written"))));

    // Once the right one is there and the user has it identified, the same read is done.
    positioner.Run([](CPositionerChannel& channel) { channel.device = CDeviceMemory(); });
    EXPECT_TRUE(Identify());
    // The -1 is VARIANT_TRUE, so the identification has succeeded.
    EXPECT_TRUE(Hears("OnInvokedFunctionFinished 7|-1"));
    EXPECT_EQ("0", GetItem(u"IsIdentityCheckNeeded"));
    EXPECT_TRUE(Read(Trans1Deadband));
    EXPECT_TRUE(Hears("100 " + std::to_string(Trans1Deadband)));
}

// While the connection is lost, the device may be exchanged.
TEST_F(RequestsThreads, MakeSureOfTheDeviceOnEachConnection)
{
    // Goes through one history of a connection, so the rows build on each other and their order
    // matters. Before each row the connection is cut if there is one, and a write then makes the
    // DTM connect and check the device again.
    const char* const busFailure = "The communication with the device has failed";
    const char* const notWritten = "could not be written to the device";
    const struct {
        const char* name;
        const char* device;
        const char* unanswered;
        std::vector<const char*> messages;
        std::vector<const char*> checks; // that the online control sees
    } cases[] = {
        { "same device", "Y6 PA", nullptr, {}, {} },
        { "dead bus", "Y6 PA", "ConnectRequest", { busFailure, notWritten }, {} },
        { "same device after that", "Y6 PA", nullptr, {}, {} },
        { "silent device", "Y6 PA", "ReadRequest", { busFailure, notWritten }, {} },
        { "same device again", "Y6 PA", nullptr, {}, {} },
        { "another device", "Another", nullptr, { "is of another type", notWritten }, { "150 ", "151 2" } },
        { "still the other one", "Another", nullptr, { notWritten }, {} },
    };
    EXPECT_TRUE(Read(Trans1Deadband));
    ASSERT_TRUE(Finish());
    EXPECT_TRUE(Hears("151 1"));
    for (const auto& [name, device, unanswered, messages, checks] : cases) {
        SCOPED_TRACE(name);
        frame->TakeCalls();
        bool wasConnected = false;
        positioner.Run([&](CPositionerChannel& channel) {
            channel.device = CDeviceMemory(device);
            // After a row whose connection failed there is nothing to abort, and no change of
            // state would come to wait for.
            wasConnected = !channel.reference.empty();
            if (wasConnected)
                channel.AbortConnection();
        });
        ASSERT_TRUE(!wasConnected || Hears("OnOnlineStateChanged FV 7|0"));
        // Emptied again, because the end of the connection has itself left calls in the log.
        frame->TakeCalls();
        control->updates.clear();
        TakeRequests();
        SetFault(unanswered != nullptr ? unanswered : "",
            unanswered != nullptr ? EBusFault::CommunicationError : EBusFault::None);

        EXPECT_EQ("", Enter(Online, Trans1Deadband, u"2"));
        EXPECT_TRUE(Write(Trans1Deadband));
        EXPECT_TRUE(Finish());
        EXPECT_TRUE(checks.empty() || Hears(checks.back())); // on a thread of its own
        // Holds in both directions: a row without messages must have sent the write exactly once,
        // and a row with messages must not have.
        EXPECT_EQ(messages.empty(), std::ranges::count(TakeRequests(), "WriteRequest 2/38") == 1);
        // Keeps error messages and dialogs only, so that the number of calls can be compared with
        // the number of expected messages.
        std::erase_if(frame->calls, [](const std::string& call) {
            return !call.starts_with("OnErrorMessage") && !call.starts_with("UserDialog");
        });
        ASSERT_EQ(messages.size(), frame->calls.size()) << testing::PrintToString(frame->calls);
        for (std::size_t i = 0; i < messages.size(); ++i)
            EXPECT_THAT(frame->calls[i], HasSubstr(messages[i]));
        // Leaves the updates about the check of the device, such as "151 2", and drops those about
        // the write, such as "106" with its parameter.
        std::erase_if(control->updates, [](const std::string& update) { return !update.starts_with("15"); });
        EXPECT_THAT(control->updates, testing::ElementsAreArray(checks));
    }
}

// As a user drags the setpoint: each time the control takes back what waits.
TEST_F(RequestsThreads, WritesTheNewestValueWithoutAWordOnTheOthers)
{
    // Slow enough that the next value arrives while an earlier one is waiting or under way.
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(5); });
    for (const OLECHAR* value : { u"1", u"2", u"3", u"4" }) {
        // Takes back what still waits before the next value is entered, so some of the values may
        // never reach the device.
        EXPECT_TRUE(Manage(Online, 7, {}));
        EXPECT_EQ("", Enter(Online, Trans1Deadband, value));
        EXPECT_TRUE(Write(Trans1Deadband));
    }
    EXPECT_TRUE(Finish());
    Bytes record;
    positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(2, 38, record); });
    // The last value, 4, is 0x40800000. Whichever of the others were sent, none may arrive after
    // it.
    EXPECT_EQ(Bytes({ 0x40, 0x80, 0, 0 }), record);
    // A write that was taken back is no failure, so nobody is told of it.
    EXPECT_THAT(frame->TakeCalls(), Not(Contains(StartsWith("OnErrorMessage"))));
}

// The frame takes the channel away while the device is at work, or will not answer any more.
TEST_F(RequestsThreads, EndsEveryRequestOnceWhenTheFrameEndsTheConnection)
{
    // Each kind of request runs twice: started on an idle connection, and queued behind a read.
    // Either way it has to end once, because a frame or a page that waits for the end would
    // otherwise wait for good or be told twice.
    const struct {
        const char* name;
        std::function<bool()> request;
        std::vector<std::string> ends; // one of these
    } requests[] = {
        { "upload", [&] { return Upload(u"7"); }, { "OnUploadFinished 7|0", "OnUploadFinished 7|-1" } },
        { "download", [&] { return Download(u"7"); }, { "OnDownloadFinished 7|0", "OnDownloadFinished 7|-1" } },
        { "identify", [&] { return Identify(); },
            { "OnInvokedFunctionFinished 7|0", "OnInvokedFunctionFinished 7|-1" } },
        { "edit action", [&] { return Manage(Online, 13, u"709"); }, { "1601 " } },
        { "method", [&] { return StartMethod(u"mode_method"); }, { "5001 " } },
    };
    for (const auto& [name, request, ends] : requests) {
        for (const bool isWaiting : { false, true }) {
            // One silent device is enough: it takes the time that its answers may take.
            const bool isSilent = !isWaiting && std::string(name) == "upload";
            SCOPED_TRACE(std::string(name) + (isWaiting ? ", waiting" : "") + (isSilent ? ", silent device" : ""));
            SetFault("ReadRequest", isSilent ? EBusFault::Silent : EBusFault::None);
            // The read goes first and keeps the device busy, so the request that follows has to
            // wait.
            EXPECT_TRUE(!isWaiting || Read(Trans1Deadband));
            EXPECT_TRUE(request());
            EXPECT_TRUE(dtm.ReleaseCommunication());
            EXPECT_TRUE(ServeUntil([&] { return CountAll(ends) > 0; }));
            // Counts both possible ends together, so a success followed by a failure is found too.
            EXPECT_EQ(1, CountAll(ends));
            frame->TakeCalls();
            control->updates.clear();
            // The next round needs a connection again; the logs were emptied before, so that its
            // end is not mixed up with this one.
            ASSERT_TRUE(dtm.SetCommunication(positioner.GetCommunication()));
        }
    }
}

// The user applies the edits and closes the project at once.
TEST_F(RequestsThreads, KeepsAppliedEditsWhenTheFrameEndsTheConnection)
{
    // Ends the connection while reads, an applied edit and a note are still in the queue. What
    // needs no device must be done all the same.
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(5); });
    EXPECT_EQ("", Enter(Offline, Trans1Deadband, u"2"));
    EXPECT_TRUE(Read(Trans1Deadband));
    EXPECT_TRUE(Manage(Offline, 2, {}));
    EXPECT_TRUE(Hears("1 <DTMInfo dataSetState='validModified' />")) << "there is something to download";
    EXPECT_TRUE(Read(Func1TargetMode));
    EXPECT_TRUE(Manage(Online, 11, u"Note"));
    EXPECT_TRUE(dtm.ReleaseCommunication());
    // Checked without serving messages first: the note must have reached the frame by the time the
    // release returns.
    EXPECT_THAT(frame->calls, Contains(HasSubstr("Note")));
    EXPECT_TRUE(Manage(Offline, 3, {}));
    EXPECT_TRUE(Finish());
    // The edit was applied before the connection ended, so it must have stayed in the offline data
    // although the reads around it were cut short.
    EXPECT_EQ("2.0", GetValue(Offline, Trans1Deadband));
}

// They come while the DTM disconnects, and while the frame writes down the one before.
TEST_F(RequestsThreads, RecordsNotesThatComeWhileTheConnectionEnds)
{
    EXPECT_TRUE(Read(Trans1Deadband));
    EXPECT_TRUE(Finish());
    const auto isNoted = [&](const char* note) {
        return std::ranges::any_of(frame->calls, [&](const std::string& call) { return call.find(note) != call.npos; });
    };
    // The frame is still inside its call for the first note when the second one comes. The second
    // must be kept and written down after it, not lost.
    frame->onCall = [&](const std::string& call) {
        if (call.find("First") == call.npos)
            return;
        Platform::Sleep(50);
        EXPECT_TRUE(Manage(Offline, 11, u"Second"));
    };
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(100); });
    TakeRequests();
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrepareToReleaseCommunication(answer); }));
    // The first request on the bus shows that the disconnection is really under way before the
    // first note is sent.
    EXPECT_TRUE(ServeUntil([&] { return !TakeRequests().empty(); }));
    EXPECT_TRUE(Manage(Offline, 11, u"First"));
    EXPECT_TRUE(ServeUntil([&] { return isNoted("Second"); }));
    EXPECT_TRUE(Hears("OnPreparedToReleaseCommunication FV 7"));
}

// The user closes the project while it prints what the device holds.
TEST_F(RequestsThreads, CanEndInTheMiddleOfADocument)
{
    // Called while Print is still reading, so the connection, the control and the DTM all end
    // below it on the same stack.
    control->onUpdate = [&] {
        // Cleared first, because ending the connection can cause further updates that would come
        // here again.
        control->onUpdate = {};
        EXPECT_TRUE(dtm.ReleaseCommunication());
        VARIANT_BOOL answer = VARIANT_FALSE;
        control->PrepareToRelease(&answer);
        EXPECT_TRUE(dtm.Release());
    };
    Print(u"3");
    EXPECT_FALSE(dtm);
    // The positioner is still there after the DTM, so its reference to the receiver of events has
    // to go before the library can be unused.
    positioner.Run([](CPositionerChannel& channel) { channel.events.Reset(); });
    EXPECT_TRUE(ServeUntil(IsUnused));
}

// A ramp runs while the DTM reads hundreds of parameters, and the user aborts it.
TEST_F(RequestsThreads, WritesAnAbortBeforeEverythingElse)
{
    constexpr const char* Record = "WriteRequest 2/180";
    // The command and its four companions belong to one record, so they are entered together and
    // sent in one request.
    const auto enter = [&](const OLECHAR* command) {
        for (const std::uint32_t parameterId : { 200u, 201u, 202u, 203u })
            EXPECT_EQ("", Enter(Online, parameterId, u"0"));
        EXPECT_EQ("", Enter(Online, 199, command));
    };
    const auto write = [&](VARIANT_BOOL isUrgent, LONG parameterId = 199) {
        VARIANT_BOOL unused = VARIANT_FALSE;
        EXPECT_EQ(S_OK, GetAccess()->RequestParameterWrite(Online, nullptr, parameterId, isUrgent, &unused));
    };
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(2); });
    EXPECT_TRUE(Upload(u"7"));
    // Progress of 3 means that the upload has begun and most of it is still to come.
    ASSERT_TRUE(Hears("OnProgress FV 7|Reading the data set from the device|3|-1"));
    EXPECT_TRUE(Read(Trans1Deadband));
    enter(u"10");
    write(VARIANT_FALSE);
    // The ordinary write of 10 is still waiting when 255 is entered and sent as urgent. The abort
    // takes its place, so one request goes out where two were asked for.
    enter(u"255");
    write(VARIANT_TRUE);
    ASSERT_TRUE(Hears("106 199"));
    // Checked as soon as the abort is reported: at this point the upload must not have ended yet.
    EXPECT_EQ(0, Count("OnUploadFinished 7|-1"));
    EXPECT_TRUE(Hears("OnUploadFinished 7|-1"));
    EXPECT_TRUE(Finish());
    EXPECT_THAT(TakeRequests(), Contains(Record).Times(1)) << "the command that the abort replaces stays away";
    // Two writes were requested, but only the one that was sent may be reported as done, and the
    // replaced one must not count as failed.
    EXPECT_EQ(1, Count("106 199"));
    EXPECT_EQ(0, Count("105 199"));

    SetFault(Record, EBusFault::DeviceError);
    enter(u"255");
    write(VARIANT_TRUE);
    // An abort that the device refuses must be told as a failure, or the user would believe that
    // the valve has stopped.
    EXPECT_TRUE(Hears("105 199"));

    // The rest of a record that has switched something on must not do so again.
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(50); });
    for (const std::uint32_t parameterId : { PstParamsPstMode, PstParamsPstType })
        EXPECT_EQ("", Enter(Online, parameterId, u"1"));
    for (const std::uint32_t parameterId : { PstParamsPstMode, PstParamsPstType })
        write(VARIANT_FALSE, LONG(parameterId));
    // Mode and type share a record. Both were entered as 1 and wait to be written when mode 0 goes
    // ahead of them.
    EXPECT_EQ("", Enter(Online, PstParamsPstMode, u"0"));
    write(VARIANT_TRUE, LONG(PstParamsPstMode));
    EXPECT_TRUE(Finish());
    Bytes record;
    positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(2, 179, record); });
    // Mode is 0 and type is 1: the write of the type that came later carried the newest mode, and
    // not the 1 that was entered with it.
    EXPECT_EQ(Bytes({ 0, 1 }), Bytes(record.begin(), record.begin() + 2));
}

// Nobody waits for the rest of it to see the valve stop.
TEST_F(RequestsThreads, WritesAnAbortInTheMiddleOfATransferOrAPrintout)
{
    // Starts three kinds of long work and aborts from inside an update, once more than three
    // requests have gone out. Printing returns only when its document is there, so in that case
    // the abort has to get through while Print is on the stack.
    const struct {
        const char* name;
        std::function<void()> begin;
    } cases[] = {
        { "upload", [&] { EXPECT_TRUE(Upload(u"7")); } },
        { "download", [&] { EXPECT_TRUE(Download(u"7")); } },
        { "printout", [&] { EXPECT_NE("", Print(u"3")); } },
    };
    for (const auto& [name, begin] : cases) {
        SCOPED_TRACE(name);
        ASSERT_TRUE(dtm.ReleaseCommunication());
        // A new connection makes the DTM forget what it has read, so there is enough left to read
        // in each case.
        ASSERT_TRUE(dtm.SetCommunication(positioner.GetCommunication())); // of which nothing has been read yet
        TakeRequests();
        positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(50); });
        control->onUpdate = [&] {
            bool isInTheMiddle = false;
            positioner.Run([&](const CPositionerChannel& channel) { isInTheMiddle = channel.requests.size() > 3; });
            if (!isInTheMiddle)
                return;
            control->onUpdate = {};
            Abort();
            // The abort is in the queue now, and the rest may go at full speed.
            positioner.Run([](CPositionerChannel& channel) { channel.busTime = {}; });
        };
        begin();
        EXPECT_TRUE(Finish());
        const std::vector<std::string> requests = TakeRequests();
        // The distance counts the abort itself, so more than 10 means that at least ten requests
        // came after it. If it was not sent at all, the distance is 0 and the test fails as well.
        EXPECT_GT(requests.end() - std::ranges::find(requests, AbortRecord), 10);
    }
}

// The user goes on meanwhile, and presses the button again.
TEST_F(RequestsThreads, ReadsForAPrintoutBesideWhatTheUserDoes)
{
    const auto write = [&](const OLECHAR* value) {
        EXPECT_EQ("", Enter(Online, PhysTagDesc, value));
        EXPECT_TRUE(Write(PhysTagDesc));
    };
    const auto holds
        = [](const std::string& printout, const char* value) { return printout.find(value) != std::string::npos; };
    EXPECT_TRUE(Identify());
    ASSERT_TRUE(Hears("OnInvokedFunctionFinished 7|-1"));
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(5); });
    std::vector<std::string> printouts;
    // This frame prints at once, from inside the call that asks it to.
    frame->onCall = [&](const std::string& call) {
        if (call.starts_with("OnPrint"))
            printouts.push_back(Print(u"3"));
    };
    EXPECT_TRUE(Manage(Online, 8, u"3"));
    // The second press comes while the first printout is being prepared and must not lead to
    // another one: a single printout is counted below.
    EXPECT_TRUE(Manage(Online, 8, u"3"));
    ASSERT_TRUE(Hears("OnProgress FV 7|Reading the values for the printout|0|-1"));
    write(u"Steam 1");
    EXPECT_TRUE(ServeUntil([&] { return !printouts.empty(); }));
    const std::vector<std::string> requests = TakeRequests();
    const auto isWrite = [](const std::string& request) { return request.starts_with("WriteRequest"); };
    // At least twenty requests follow the write, so it went ahead of the reading for the printout
    // instead of behind it.
    EXPECT_GT(requests.end() - std::ranges::find_if(requests, isWrite), 20);
    EXPECT_TRUE(Finish());
    ASSERT_EQ(1U, printouts.size());
    // The value was written after the reading had begun, and the printout must still show it.
    EXPECT_TRUE(holds(printouts.front(), "Steam 1"));

    frame->onCall = [&](const std::string& call) {
        if (!call.starts_with("OnPrint"))
            return;
        // True in the first of these calls only, as one printout is left from above. The long wait
        // gives the values time to grow old while the page keeps asking.
        if (printouts.size() == 1) {
            EXPECT_EQ("", Enter(Online, AlarmRequest, u"1"));
            EXPECT_TRUE(Write(AlarmRequest)); // an open page goes on asking
            ServeUntil([] { return false; }, 10500); // the user chooses a printer
        }
        TakeRequests();
        printouts.push_back(Print(u"3"));
        // The document must come from values that have already been read. Reading inside Print
        // would keep the frame's thread busy.
        EXPECT_TRUE(TakeRequests().empty()) << "nobody could abort a test meanwhile";
        // Asks for the next printout while the frame is still in the call for this one. The count
        // goes from 1 to 20, so this happens in nineteen calls and stops in the last.
        EXPECT_TRUE(printouts.size() == 20 || Manage(Online, 8, u"3"));
    };
    EXPECT_TRUE(Manage(Online, 8, u"3"));
    EXPECT_TRUE(ServeUntil([&] { return printouts.size() == 20; }, 60000)) << "the next one is asked for at once";

    // A frame that does not print at once must not do so later with what was true then, or of another device.
    const auto exchange = [&](std::uint8_t address) {
        positioner.Run([&](CPositionerChannel& channel) {
            channel.device = CDeviceMemory();
            channel.busAddress = address;
        });
    };
    const struct {
        const char* name;
        std::function<void()> change;
    } cases[] = {
        { "written", [&] { write(u"Steam 2"); } },
        { "new connection",
            [&] {
                exchange(1);
                EXPECT_TRUE(dtm.ReleaseCommunication() && dtm.SetCommunication(positioner.GetCommunication()));
            } },
        { "new address",
            [&] {
                // The device answers at address 5 from now on, and the new bus information is what
                // tells the DTM to look for it there.
                exchange(5);
                EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), Tag,
                    u"<BusInformation><MasterSlaveBus busAddress='5' "
                    u"busMasterConfigurationPart=''/></BusInformation>"));
            } },
    };
    for (const auto& [name, change] : cases) {
        SCOPED_TRACE(name);
        write(u"Steam 1");
        bool isAsked = false;
        // Only notes that the frame was asked. The document stays ready and unfetched while the
        // change happens.
        frame->onCall = [&](const std::string& call) { isAsked |= call.starts_with("OnPrint"); };
        EXPECT_TRUE(Manage(Online, 8, u"3"));
        EXPECT_TRUE(ServeUntil([&] { return isAsked; }));
        frame->onCall = {};
        change();
        EXPECT_TRUE(Finish());
        // There must still be a document, but not one with the former text.
        EXPECT_THAT(Print(u"3"), AllOf(HasSubstr("DocumentVariable"), Not(HasSubstr("Steam 1"))));
    }
}

// The download would undo it, and it would be told as written.
TEST_F(RequestsThreads, LetNoWritePassADownloadThatWaitsForAPrintout)
{
    // The value is read first so that the DTM has something of its own for the download to send.
    EXPECT_TRUE(Read(ValveTag));
    ASSERT_TRUE(Finish());
    frame->onCall = [&](const std::string& call) {
        // The first sign that the printout is reading. The download and then the write are asked
        // for from inside this call, so both wait, in that order.
        if (call != "OnProgress FV 7|Reading the values for the printout|0|-1")
            return;
        EXPECT_TRUE(Download(u"7"));
        EXPECT_EQ("", Enter(Online, ValveTag, u"Newer"));
        EXPECT_TRUE(Write(ValveTag));
    };
    EXPECT_TRUE(Manage(Online, 8, u"3"));
    EXPECT_TRUE(Finish());
    EXPECT_TRUE(Hears("OnDownloadFinished 7|-1"));
    EXPECT_TRUE(Hears("106 " + std::to_string(ValveTag)));
    const auto place = CDeviceMemory::Locate(EDeviceBlock::Positioner, 179);
    Bytes record;
    positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(place.first, place.second, record); });
    // The download carries the older value. "Newer" is left in the device only if the write came
    // after it.
    EXPECT_THAT(std::string(record.begin(), record.end()), StartsWith("Newer"));
}

// A printout is prepared and not fetched, then another one is asked for. The document of the first
// must not be handed out for the second, even though the frame asks for it by the function of the
// first.
TEST_F(RequestsThreads, HandOutNoDocumentOfAPrintThatWasGivenUp)
{
    const auto setTag = [&](const char* record) { // as another master does
        const auto place = CDeviceMemory::Locate(EDeviceBlock::Positioner, 179);
        // Goes straight into the positioner's memory, so the DTM learns of it only when it reads
        // again.
        positioner.Run([&](CPositionerChannel& channel) {
            channel.device.Set(place.first, place.second, EncodeRecord(record), true);
        });
    };
    setTag("s32 Former");
    bool isAsked = false;
    frame->onCall = [&](const std::string& call) { isAsked |= call.starts_with("OnPrint"); };
    EXPECT_TRUE(Manage(Online, 8, u"3"));
    ASSERT_TRUE(ServeUntil([&] { return isAsked; }, 60000));

    setTag("s32 Newer");
    // Brings the new text into the online data, where the next document has to take it from.
    EXPECT_TRUE(Read(ValveTag)); // by an open page
    ASSERT_TRUE(Finish());
    std::optional<std::string> printout;
    frame->onCall = [&](const std::string& call) {
        if (call.starts_with("OnPrint"))
            printout = Print(u"3"); // although it was asked for the other function
    };
    EXPECT_TRUE(Manage(Offline, 8, u"2"));
    ASSERT_TRUE(ServeUntil([&] { return printout.has_value(); }, 60000));
    EXPECT_NE(std::string::npos, printout->find("Newer"));
}

// Also while the DTM has just been connected and reads what it does not know yet.
TEST_F(RequestsThreads, WritesAnAbortWhileItReadsTheDataSet)
{
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(2); });
    // Update "141" tells that the reading of the data set has begun, which is the earliest moment
    // for an abort in the middle of it.
    control->onUpdate = [&] {
        if (control->updates.back() == "141 ")
            Abort();
    };
    EXPECT_TRUE(Read(Trans1Deadband));
    EXPECT_TRUE(Hears("106 199"));
    // The abort is reported as written while the data set is not complete yet; the line after this
    // one waits for its end.
    EXPECT_EQ(0, Count("142 success"));
    EXPECT_TRUE(Hears("142 success"));
}

// The user closes everything right after it, or the frame has just begun to.
TEST_F(RequestsThreads, WritesAnAbortBeforeItLeavesTheDevice)
{
    // In the first round the abort comes before the frame starts to end the connection, in the
    // second 20 ms after that. It must reach the device both times.
    for (const bool isLeaving : { false, true }) {
        SCOPED_TRACE(isLeaving);
        EXPECT_TRUE(Read(Trans1Deadband));
        ASSERT_TRUE(Finish());
        // One request takes 200 ms, so the read is still on the bus when the abort and the end of
        // the connection arrive.
        positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(200); });
        TakeRequests();
        frame->TakeCalls();
        control->updates.clear();
        EXPECT_TRUE(Read(Trans1Deadband));
        ASSERT_TRUE(ServeUntil([&] { return !TakeRequests().empty(); })) << "the device's thread is at work";
        if (!isLeaving)
            Abort();
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrepareToReleaseCommunication(answer); }));
        if (isLeaving) {
            ServeUntil([] { return false; }, 20);
            Abort();
        }
        // The DTM may report that it is ready only when the abort has gone out, so the log of
        // requests must already have it in the next line.
        EXPECT_TRUE(Hears("OnPreparedToReleaseCommunication FV 7"));
        EXPECT_THAT(TakeRequests(), Contains(AbortRecord));
        EXPECT_TRUE(Hears("106 199"));
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->ReleaseCommunication(answer); }));
        positioner.Run([](CPositionerChannel& channel) { channel.busTime = {}; });
        ASSERT_TRUE(dtm.SetCommunication(positioner.GetCommunication()));
    }

    // The connection is lost for a moment while the DTM makes sure of the device.
    positioner.Run([](CPositionerChannel& channel) {
        channel.busTime = std::chrono::milliseconds(200);
        channel.fault = EBusFault::Aborts;
        channel.faultyRequest = "ReadRequest";
        // One request meets the fault and the next ones do not, so a second attempt to connect can
        // succeed.
        channel.faultCount = 1;
    });
    EXPECT_TRUE(Read(Trans1Deadband));
    EXPECT_TRUE(ServeUntil([&] { return !TakeRequests().empty(); }));
    Abort();
    EXPECT_TRUE(dtm.ReleaseCommunication());
    // The abort has survived the loss of the connection and the order to leave, and was sent
    // before the release returned.
    EXPECT_THAT(TakeRequests(), Contains(AbortRecord));
}

// Such as limits, and the switch of the alarm that they belong to.
TEST_F(RequestsThreads, WritesOneAfterAnotherUntilTheDeviceRefuses)
{
    constexpr const char* Distance = "WriteRequest 2/127";
    constexpr const char* Time = "WriteRequest 2/128";
    constexpr const char* Switch = "WriteRequest 2/126";
    const auto write = [&] {
        // The joined text is empty only if all three values were taken. The switch comes last, so
        // that it is not turned on with limits the device has not accepted.
        EXPECT_EQ("", Enter(Online, 105, u"5") + Enter(Online, 106, u"6") + Enter(Online, 104, u"1"));
        EXPECT_TRUE(Manage(Online, 5, u"105 106 104"));
    };
    const auto takeWrites = [&] {
        EXPECT_TRUE(Finish());
        std::vector<std::string> requests = TakeRequests();
        std::erase_if(requests, [](const std::string& request) { return !request.starts_with("Write"); });
        return requests;
    };
    SetFault(Time, EBusFault::DeviceError);
    write();
    // The second record is refused, and the third must not be sent after it.
    EXPECT_THAT(takeWrites(), testing::ElementsAre(Distance, Time));
    // The one that was never sent is reported as failed like the refused one, so a page does not
    // wait for it.
    for (const char* news : { "106 105", "105 106", "105 104" })
        EXPECT_TRUE(Hears(news));

    // An abort need not wait for their end.
    SetFault({}, EBusFault::None);
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(50); });
    write();
    EXPECT_EQ("", Enter(Online, CalibrationCommandRequest, u"255"));
    EXPECT_TRUE(ServeUntil([&] {
        bool hasBegun = false;
        // Looks at the requests without taking them, so that takeWrites still finds the whole
        // series.
        positioner.Run([&](CPositionerChannel& channel) { hasBegun = !channel.requests.empty(); });
        return hasBegun;
    }));
    VARIANT_BOOL unused = VARIANT_FALSE;
    GetAccess()->RequestParameterWrite(Online, nullptr, CalibrationCommandRequest, VARIANT_TRUE, &unused);
    const std::vector<std::string> writes = takeWrites();
    EXPECT_THAT(writes, Contains("WriteRequest 2/180"));
    // The switch is the last write, so the abort was sent before the series had ended, and the
    // series went on to its end after it.
    EXPECT_EQ(Switch, writes.back());
}

// The frame's audit trail tells what the device has taken, and nobody can read an access code again.
TEST_F(RequestsThreads, RecordsWhatTheDeviceHasTaken)
{
    const auto takeEvents = [&] {
        EXPECT_TRUE(Finish());
        std::vector<std::string> events = frame->TakeCalls();
        std::erase_if(events, [](const std::string& call) { return call.find("VariableEvent") == call.npos; });
        return events;
    };
    EXPECT_EQ("", Enter(Online, Trans1Deadband, u"2"));
    // Entering a value changes nothing in the device and leaves no record.
    EXPECT_THAT(takeEvents(), testing::IsEmpty());
    EXPECT_TRUE(Write(Trans1Deadband));
    EXPECT_THAT(takeEvents(), testing::ElementsAre(AllOf(HasSubstr("deadband"), HasSubstr("display=\"2.0"))));

    EXPECT_EQ("", Enter(Online, CalibrationCommandRequest, u"44"));
    EXPECT_TRUE(Write(CalibrationCommandRequest));
    EXPECT_EQ("", Enter(Online, AlarmRequest, u"1"));
    EXPECT_TRUE(Write(AlarmRequest));
    EXPECT_THAT(takeEvents(), testing::IsEmpty()) << "questions";

    EXPECT_EQ("", Enter(Online, 99, u"7391"));
    EXPECT_TRUE(Write(99));
    // The record says that a code was written but shows stars in place of its digits.
    EXPECT_THAT(takeEvents(), testing::ElementsAre(HasSubstr("****")));
    // The code is wiped from the online data too, so no page can show it afterwards.
    EXPECT_EQ("0", GetValue(Online, 99));

    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_EQ("", Enter(Online, Trans1Deadband, u"3"));
    EXPECT_TRUE(Write(Trans1Deadband));
    // The device has refused the value, so there is nothing to record.
    EXPECT_THAT(takeEvents(), testing::IsEmpty());
}

// The user goes on working, and stops the valve, while the frame writes down the first entry.
TEST_F(RequestsThreads, KeepTheAuditTrailAndTheDeviceApart)
{
    EXPECT_TRUE(Read(Trans1Deadband));
    EXPECT_TRUE(Finish());
    for (const OLECHAR* value : { u"3", u"4" })
        EXPECT_EQ("", Enter(Offline, Trans1Deadband, value));
    frame->TakeCalls();
    TakeRequests();
    std::vector<std::string> events;
    // The first entry holds up the frame's thread for 150 ms and then asks for more work from
    // inside the call. The writing to the device must go on meanwhile, and the entries must still
    // come one after another.
    frame->onCall = [&](const std::string& call) {
        if (!call.starts_with("OnAuditTrailEvent"))
            return;
        events.push_back(call);
        if (events.size() == 1) {
            Platform::Sleep(150);
            EXPECT_TRUE(Manage(Offline, 2, {}));
            EXPECT_EQ("", Enter(Online, CalibrationCommandRequest, u"255"));
            VARIANT_BOOL unused = VARIANT_FALSE;
            EXPECT_EQ(S_OK,
                GetAccess()->RequestParameterWrite(
                    Online, nullptr, LONG(CalibrationCommandRequest), VARIANT_TRUE, &unused));
        } else if (events.size() == 2) {
            // The abort is on the bus when the second entry comes, although its own entry is only
            // the fourth.
            EXPECT_THAT(TakeRequests(), Contains("WriteRequest 2/180")) << "the abort waits for no entry";
        }
    };
    EXPECT_EQ("", Enter(Online, Trans1Deadband, u"2"));
    EXPECT_TRUE(Write(Trans1Deadband));
    EXPECT_TRUE(Finish());
    // The entries keep the order of what was done: the first write, the two offline edits, then
    // the abort with its value 255 and the text recorded with it.
    EXPECT_THAT(events,
        testing::ElementsAre(HasSubstr("display=\"2.0"), HasSubstr("display=\"3.0"), HasSubstr("display=\"4.0"),
            HasSubstr("255"), HasSubstr("All is done")));
}

// The user has changed one value of a record and thought better of it.
TEST_F(RequestsThreads, WriteNothingThatWasEnteredAndNeverApplied)
{
    // Both parameters lie in one record, so a write of one has to send a value for the other as
    // well.
    constexpr std::uint32_t Lowest = 364;
    constexpr std::uint32_t Highest = 365;
    EXPECT_TRUE(Read(Lowest));
    EXPECT_TRUE(Finish());
    const std::string lowest = GetValue(Online, Lowest);
    EXPECT_EQ("", Enter(Online, Lowest, u"7"));
    ASSERT_NE(lowest, GetValue(Online, Lowest));
    ServeUntil([] { return false; }, 2100); // longer than an entry waits for its request
    EXPECT_EQ("", Enter(Online, Highest, u"9"));
    // What goes out for the lowest value must be the one from the device and not the 7 that was
    // entered without a request.
    EXPECT_TRUE(Write(Highest));
    EXPECT_TRUE(Finish());
    EXPECT_TRUE(Manage(Online, 0, {}));
    // Read anew, so that the comparison is with what the device holds and not with what was
    // entered.
    EXPECT_TRUE(Read(Lowest));
    EXPECT_TRUE(Finish());
    EXPECT_EQ(lowest, GetValue(Online, Lowest));
    EXPECT_EQ("9", GetValue(Online, Highest).substr(0, 1));
}

TEST_F(RequestsThreads, ReadTheOthersWhenTheDeviceRefusesOneRecord)
{
    // Three ways for one record to fail while the connection holds. The rest of the data set must
    // be read in each case, and the reading counts as a success.
    for (const EBusFault fault : { EBusFault::DeviceError, EBusFault::NoData, EBusFault::Short }) {
        SCOPED_TRACE(int(fault));
        SetFault("ReadRequest 2/77", fault);
        EXPECT_TRUE(Read(Trans1Deadband));
        EXPECT_TRUE(Hears("142 success"));
        EXPECT_TRUE(Hears("100 " + std::to_string(Trans1Deadband)));
        EXPECT_TRUE(Finish());
        EXPECT_THAT(frame->TakeCalls(), Contains(HasSubstr("could not be read from the device")));
        EXPECT_TRUE(Read(Trans1Deadband));
        EXPECT_TRUE(Finish());
        // The second read must not start the whole data set over because one record is missing
        // from it.
        EXPECT_EQ(1, Count("141 "));
        // A new connection makes the DTM read the data set again, so the next fault meets the same
        // start.
        EXPECT_TRUE(dtm.ReleaseCommunication());
        control->updates.clear();
        ASSERT_TRUE(dtm.SetCommunication(positioner.GetCommunication()));
    }
}

// An open page asks in cycles, and the frame would show a message each time.
TEST_F(RequestsThreads, TellOnceWhatTheDeviceRefuses)
{
    // Takes a value that it does not use, so that reading fits the same table as writing and
    // asking.
    const auto read = [&](const OLECHAR*) { return Read(Trans1Deadband); };
    const auto write
        = [&](const OLECHAR* value) { return Enter(Online, Trans1Deadband, value).empty() && Write(Trans1Deadband); };
    const auto ask
        = [&](const OLECHAR* value) { return Enter(Online, AlarmRequest, value).empty() && Write(AlarmRequest); };
    // One history again: what a step tells depends on what was told before it. After a refusal by
    // the device, a success makes the same refusal news again: value 2 gives 2 messages, then 0,
    // and 2 once more after 4 was written. After a failure of the bus it does not: value 2 is
    // written once, fails again and gives 0, or a loose cable would bring a message each time it
    // drops out.
    const struct {
        const char* name;
        std::function<bool(const OLECHAR* value)> request;
        const OLECHAR* value;
        EBusFault fault;
        int messages;
    } steps[] = {
        { "reads", read, u"", EBusFault::None, 0 },
        { "refuses to read", read, u"", EBusFault::DeviceError, 2 },
        { "still does", read, u"", EBusFault::DeviceError, 0 },
        { "reads again", read, u"", EBusFault::None, 0 },
        { "refuses anew", read, u"", EBusFault::DeviceError, 2 },
        { "refuses to write", write, u"2", EBusFault::DeviceError, 2 },
        { "refuses the same", write, u"2", EBusFault::DeviceError, 0 },
        { "refuses another value", write, u"3", EBusFault::DeviceError, 2 },
        { "writes", write, u"4", EBusFault::None, 0 },
        { "refuses it now", write, u"2", EBusFault::DeviceError, 2 },
        { "does not answer", write, u"2", EBusFault::CommunicationError, 2 },
        { "nor to the same", write, u"2", EBusFault::CommunicationError, 0 },
        { "nor to another value", write, u"3", EBusFault::CommunicationError, 1 },
        { "answers for once", write, u"2", EBusFault::None, 0 },
        { "but not again, as on a bus that comes and goes", write, u"2", EBusFault::CommunicationError, 0 },
        { "the other value is lost again", write, u"3", EBusFault::CommunicationError, 1 },
        { "a question is lost", ask, u"1", EBusFault::CommunicationError, 1 },
        { "the next one is not", ask, u"2", EBusFault::None, 0 },
        { "the first one is again", ask, u"1", EBusFault::CommunicationError, 0 },
        { "another one", ask, u"3", EBusFault::CommunicationError, 0 },
    };
    for (const auto& [name, request, value, fault, messages] : steps) {
        SCOPED_TRACE(name);
        SetFault({}, fault);
        frame->TakeCalls();
        EXPECT_TRUE(request(value));
        EXPECT_TRUE(Finish());
        // Counts error messages only, as other calls of the frame may come in between.
        EXPECT_EQ(messages, std::ranges::count_if(frame->calls, [](const std::string& call) {
            return call.starts_with("OnErrorMessage");
        })) << testing::PrintToString(frame->calls);
    }
}

// Each user interface takes back its own.
TEST_F(RequestsThreads, CancelWhatTheSameContextHasAsked)
{
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(5); });
    // Keeps the device busy, so both writes are still waiting when they are to be taken back.
    EXPECT_TRUE(Upload(u"7"));
    VARIANT_BOOL unused = VARIANT_FALSE;
    for (const auto& [context, parameterId] : { std::pair(u"A", Trans1Deadband), std::pair(u"B", Func1TargetMode) }) {
        EXPECT_EQ("", Enter(Online, parameterId, parameterId == Trans1Deadband ? u"2" : u"16"));
        EXPECT_EQ(S_OK,
            GetAccess()->RequestParameterWrite(
                Online, _bstr_t(context).GetBSTR(), LONG(parameterId), VARIANT_FALSE, &unused));
    }
    EXPECT_TRUE(Manage(Online, 7, u"A"));
    // Without a context it must not touch the write that B has asked for.
    EXPECT_TRUE(Manage(Online, 7, {}));
    EXPECT_TRUE(Hears("106 " + std::to_string(Func1TargetMode)));
    EXPECT_TRUE(Finish());
    // Checked after everything has finished, so a late write for A would be found too.
    EXPECT_EQ(0, Count("106 " + std::to_string(Trans1Deadband)));
}

// It would move the valve when nobody expects it any more.
TEST_F(RequestsThreads, SendNothingThatIsTakenBackWhileItWaitsForTheDevice)
{
    EXPECT_TRUE(Read(Trans1Deadband));
    ASSERT_TRUE(Finish());
    const std::string write = "WriteRequest 2/38";
    // Says what is on the bus when the write is taken back. While the DTM still connects or reads,
    // the write must not go out, and its item ends as "-". Once the write itself is under way it
    // cannot be called back: the item is empty at first, then "1", and the request is counted
    // once.
    const struct {
        std::string underWay;
        const char* answer; // at once
        const char* end;
        int count;
        EBusFault fault = EBusFault::None;
    } cases[] = { { "ConnectRequest", "-", "-", 0 }, { "ReadRequest", "-", "-", 0 }, { write, "", "1", 1 },
        { "ConnectRequest", "-", "-", 0, EBusFault::CommunicationError } };
    const _bstr_t item = u"IsWritten " + _bstr_t::FromUtf8(std::to_string(Trans1Deadband));
    for (const auto& [underWay, answer, end, count, fault] : cases) {
        SCOPED_TRACE(underWay);
        SetFault(underWay, fault);
        positioner.Run([](CPositionerChannel& channel) {
            // Without a connection the write has to wait for the DTM to connect and to check the
            // device, which gives the time to take it back.
            channel.AbortConnection();
            channel.busTime = std::chrono::milliseconds(100);
        });
        ASSERT_TRUE(Hears("OnOnlineStateChanged FV 7|0"));
        TakeRequests();
        frame->TakeCalls();
        EXPECT_EQ("", Enter(Online, Trans1Deadband, u"2"));
        VARIANT_BOOL unused = VARIANT_FALSE;
        EXPECT_EQ(S_OK,
            GetAccess()->RequestParameterWrite(
                Online, _bstr_t(u"A").GetBSTR(), LONG(Trans1Deadband), VARIANT_FALSE, &unused));
        std::vector<std::string> requests;
        EXPECT_TRUE(ServeUntil([&] {
            // TakeRequests empties the log, so what it returns is collected here for the count at
            // the end.
            std::ranges::move(TakeRequests(), std::back_inserter(requests));
            return !requests.empty() && requests.back().starts_with(underWay);
        }));
        EXPECT_TRUE(Manage(Online, 7, u"A"));
        // Asked at once, while the request on the bus has not been answered yet.
        EXPECT_EQ(answer, GetItem(item));
        // Set back only after the write was taken back, so that the slow request was surely still
        // under way.
        positioner.Run([](CPositionerChannel& channel) { channel.busTime = {}; });
        EXPECT_TRUE(Finish());
        std::ranges::move(TakeRequests(), std::back_inserter(requests));
        EXPECT_EQ(count, std::ranges::count(requests, write));
        EXPECT_EQ(end, GetItem(item));
        // When the connection itself fails, the user may hear of that, but not of a write that was
        // no longer wanted.
        const char* const unwanted = fault == EBusFault::None ? "OnErrorMessage" : "could not be written";
        EXPECT_THAT(frame->calls, Not(Contains(HasSubstr(unwanted))));
    }
}
