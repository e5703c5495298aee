/*
 * Drives the DPV1 access of a DTM across several threads: the test's own thread plays the frame, a
 * simulated parent channel answers on its thread, and workers issue the requests that wait. SetUp
 * wires provider, access and device together; the tests then inject faults or events through
 * parent.Run and check the failure text, the provider's connection state and the state of the DTM.
 * Failures are compared as text that begins with the error code. Much of the code is about order:
 * what has to be recorded, released or woken before another thread may go on.
 */
#include "DTM/Communication/Profibus/DPV1AccessSynchron.h"
#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"
#include "DTM/Communication/Provider/CommunicationProvider.h"
#include "DTM/Foundation/Threads/MessagePump.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Tests/CapturedLog.h"
#include "Tests/FailureOf.h"
#include "Tests/Framework/FrameFixture.h"

#include <gmock/gmock.h>

#include <string>

namespace {

// A DTM between its frame, here, and its parent channel, on another thread. The device is used on a third one.
class DeviceAccessThreads : public FrameFixture {
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        // The communication is set from Configured; success takes the DTM to CommunicationSet, the
        // state to which the tests expect it to return.
        Enter(EDtmState::Configured);
        VARIANT_BOOL result = VARIANT_FALSE;
        dtm->_SetCommunication(parent.GetCommunication(), &result);
        ASSERT_EQ(VARIANT_TRUE, result);
        parent.Run([](CPositionerChannel& object) {
            object.busAddress = 7;
            // Each object holds its own slot and index as bytes, so slot 2, index 3 reads as 0203
            // and a mixed-up answer shows at once.
            for (const std::uint8_t slot : { 2, 4, 5 })
                object.device.Set(slot, slot + 1, { slot, static_cast<std::uint8_t>(slot + 1) }, true);
        });
        provider = std::make_unique<CCommunicationProvider>();
        provider->Initialize(dtm.get());
        access.SetCommunicationProvider(provider.get());
        access.SetConnectionParameters(7, 0, {});
        access.SetTimeouts(LongWait, LongWait, LongWait);
        device.SetDPV1Access(&access);
    }
    // Some tests have terminated the provider themselves, so Terminate has to bear a second call.
    void TearDown() override { provider->Terminate(); }

    void SetFault(const std::string& request, EBusFault fault)
    {
        // The channel's fields are touched only inside Run, on the parent's thread, so they need
        // no lock.
        parent.Run([&](CPositionerChannel& object) {
            object.faultyRequest = request;
            object.fault = fault;
        });
    }
    // A bus address begins anew, without a pause.
    void ConnectAtOnce()
    {
        device.SetBusAddress(7);
        device.QuickConnect();
    }
    std::vector<std::string> TakeRequests()
    {
        std::vector<std::string> requests;
        // The exchange empties the list, so the next call returns only requests sent since this
        // one.
        parent.Run([&](CPositionerChannel& object) { requests = std::exchange(object.requests, {}); });
        return requests;
    }

    CSimulatedPositioner parent;
    std::unique_ptr<CCommunicationProvider> provider;
    CDPV1AccessSynchron access;
    CProfibusPAUtilities device;
};

const std::string NoAnswer = "568 0";
const std::string Aborted = "568 3";

}

TEST_F(DeviceAccessThreads, EveryFaultEndsAndTheNextRequestWorks)
{
    const std::string communicationError = "563 ";
    // An empty failure means that the request must succeed in spite of the fault. The ReadRequest
    // rows come before the WriteRequest rows because writing leaves 0302 at 2/3, where the reads
    // expect 0203.
    const struct {
        const char* request;
        EBusFault fault;
        std::string failure; // how it begins
    } cases[] = {
        { "ConnectRequest", EBusFault::Silent, NoAnswer },
        { "ConnectRequest", EBusFault::Refuses, "567 " },
        { "ConnectRequest", EBusFault::Fails, "549 -2147467259" },
        { "ConnectRequest", EBusFault::AnswersAndRefuses, "567 " },
        { "ConnectRequest", EBusFault::DeviceError, "564 C2" },
        { "ConnectRequest", EBusFault::NoReference, "578 " },
        { "ConnectRequest", EBusFault::Malformed, "526 " },
        { "ConnectRequest", EBusFault::Late, NoAnswer },
        { "ConnectRequest", EBusFault::Twice, {} },
        { "ConnectRequest", EBusFault::AtOnce, {} },
        { "ReadRequest", EBusFault::Silent, NoAnswer },
        { "ReadRequest", EBusFault::Refuses, "567 " },
        { "ReadRequest", EBusFault::Fails, "549 -2147467259" },
        { "ReadRequest", EBusFault::DeviceError, "564 C2" },
        { "ReadRequest", EBusFault::CommunicationError, communicationError },
        { "ReadRequest", EBusFault::NoData, "545 //@byteArray" },
        { "ReadRequest", EBusFault::Malformed, "526 " },
        { "ReadRequest", EBusFault::Late, NoAnswer },
        { "ReadRequest", EBusFault::Twice, {} },
        { "ReadRequest", EBusFault::AtOnce, {} },
        { "ReadRequest", EBusFault::Aborts, Aborted },
        { "WriteRequest", EBusFault::None, {} },
        { "WriteRequest", EBusFault::Silent, NoAnswer },
        { "WriteRequest", EBusFault::AnswerLost, NoAnswer },
        { "WriteRequest", EBusFault::DeviceError, "564 C2" },
        { "WriteRequest", EBusFault::CommunicationError, communicationError },
        { "WriteRequest", EBusFault::Malformed, "526 " },
        { "WriteRequest", EBusFault::Late, NoAnswer },
        { "WriteRequest", EBusFault::Aborts, Aborted },
        { "DisconnectRequest", EBusFault::Silent, NoAnswer },
        { "DisconnectRequest", EBusFault::Refuses, "567 " },
        { "DisconnectRequest", EBusFault::CommunicationError, communicationError },
        { "DisconnectRequest", EBusFault::Late, NoAnswer },
        { "DisconnectRequest", EBusFault::Aborts, Aborted },
    };
    for (const auto& [request, fault, expected] : cases) {
        SCOPED_TRACE(std::string(request) + " " + std::to_string(static_cast<int>(fault)));
        std::string failure;
        RunOnWorker([&] {
            // Declared inside the worker's lambda so that ownership ends there, whichever way the
            // request fails; the recovery below claims it again.
            const CAutoProfibusAccessRelease ownership(device);
            ASSERT_TRUE(ownership.IsOwner());
            // Every other request needs a working connection first, made before the fault is set.
            if (std::string(request) != "ConnectRequest")
                ConnectAtOnce();
            // Cases that must run out of time wait only 20; the others get LongWait, so that a
            // slow machine does not easily turn their failure into a timeout.
            const std::int32_t wait = expected == NoAnswer ? 20 : LongWait;
            access.SetTimeouts(wait, wait, wait);
            SetFault(request, fault);
            failure = FailureTextOf([&] {
                if (std::string(request) == "ConnectRequest")
                    access.Connect();
                else if (std::string(request) == "ReadRequest")
                    EXPECT_EQ(u"0203", device.ReadFromDevice(2, 3));
                else if (std::string(request) == "WriteRequest") {
                    device.WriteToDevice(2, 3, u"0302");
                    EXPECT_EQ(u"0302", device.ReadFromDevice(2, 3));
                } else
                    access.Disconnect();
            });
        });
        // Compares only the beginning. For an empty expectation the length is max(0, 1) = 1, so an
        // unexpected failure still shows its first character instead of being cut to nothing.
        EXPECT_EQ(expected, failure.substr(0, std::max<std::size_t>(expected.size(), expected.empty())));
        // A failed connect leaves neither a reference nor a changed DTM state behind.
        if (std::string(request) == "ConnectRequest" && !expected.empty()) {
            EXPECT_EQ(u"", provider->GetCommunicationReference());
            EXPECT_EQ(EDtmState::CommunicationSet, dtm->GetState());
        }

        // An answer that comes too late must not be taken for the next one.
        SetFault({}, EBusFault::None);
        // Sent now, with the fault cleared, so that old answers arrive before the next connection
        // asks anything.
        parent.Run([](CPositionerChannel& object) { object.SendLateAnswers(); });
        // Nor may the device keep a connection that nobody uses.
        if (std::string(request) == "ConnectRequest" && fault == EBusFault::Late)
            parent.Run([](CPositionerChannel& object) { EXPECT_EQ(u"", object.reference); });
        RunOnWorker([&] {
            const CAutoProfibusAccessRelease ownership(device, 0);
            EXPECT_TRUE(ownership.IsOwner());
            EXPECT_EQ("", FailureTextOf([&] {
                ConnectAtOnce(); // even when the old connection is dead without the DTM's knowing
                EXPECT_EQ(u"0405", device.ReadFromDevice(4, 5));
                access.Disconnect();
            }));
            EXPECT_FALSE(device.IsConnected());
        });
        EXPECT_EQ(EDtmState::CommunicationSet, dtm->GetState());
    }
}

TEST_F(DeviceAccessThreads, FollowsWhatTheParentTells)
{
    RunOnWorker([&] { access.Connect(); });
    EXPECT_EQ(u"connection <1>", provider->GetCommunicationReference());
    parent.Run([](CPositionerChannel& object) {
        // Neither the abort of a foreign connection nor a response with an unknown identifier may
        // touch the live connection.
        object.events->OnAbort(_bstr_t(u"another connection").GetBSTR());
        object.events->OnTransactionResponse(_bstr_t(u"never asked").GetBSTR(), nullptr);
    });
    EXPECT_TRUE(access.IsConnected());
    parent.Run([](CPositionerChannel& object) { object.events->OnAbort(object.reference.GetBSTR()); });
    EXPECT_EQ(EConnectionState::Aborted, provider->GetConnectionState());
    EXPECT_EQ(u"", provider->GetCommunicationReference());
    EXPECT_FALSE(access.IsConnected());
    provider->Terminate(); // the frame has heard of everything then
    // VARIANT_TRUE appears as -1, so the frame must have heard of both going online and going
    // offline. The matcher ignores their order.
    EXPECT_THAT(
        frame->TakeCalls(), testing::IsSupersetOf({ "OnOnlineStateChanged SYS|-1", "OnOnlineStateChanged SYS|0" }));
}

// The parent has forgotten the connection, as after a restart of its gateway, and says so only when asked.
TEST_F(DeviceAccessThreads, ConnectsAnewWhenThereIsNoConnection)
{
    device.SetBusAddress(7);
    RunOnWorker([&] { device.QuickConnect(); });
    parent.Run([](CPositionerChannel& object) { object.reference = {}; });
    RunOnWorker([&] {
        // This failure is what makes the DTM drop the connection, so that QuickConnect afterwards
        // really connects.
        EXPECT_EQ("563", FailureTextOf([&] { device.ReadFromDevice(2, 3); }).substr(0, 3));
        EXPECT_FALSE(device.IsConnected());
        device.QuickConnect();
        EXPECT_EQ(u"0203", device.ReadFromDevice(2, 3));
    });
}

// The frame's thread is inside the very event that tells it of the connection when it reports the end of that.
TEST_F(DeviceAccessThreads, TakesAnAbortWhileTheFrameHearsOfTheConnection)
{
    bool wasConnected = false;
    frame->onCall = [&](const std::string& call) {
        if (call != "OnOnlineStateChanged SYS|-1")
            return;
        wasConnected = access.IsConnected();
        // Run waits for the parent's thread, so the abort is already recorded when the state is
        // read.
        parent.Run([](CPositionerChannel& object) { object.events->OnAbort(object.reference.GetBSTR()); });
        EXPECT_EQ(EConnectionState::Aborted, provider->GetConnectionState());
    };
    // Whether Connect still succeeds depends on when the abort arrives, so its outcome is
    // discarded.
    RunOnWorker([&] { FailureTextOf([&] { access.Connect(); }); });
    // The worker does not wait for the frame, which may hear of it a little later.
    while (provider->GetConnectionState() != EConnectionState::Aborted)
        PumpMessagesExceptInput();
    EXPECT_TRUE(wasConnected);
    EXPECT_EQ(EDtmState::CommunicationSet, dtm->GetState());

    // Nor does the worker keep the frame from asking while it tells it.
    frame->onCall = [&](const std::string&) { access.IsConnected(); };
    // While the worker connects and aborts, the frame's handler calls back into access; a lock
    // held across such an event could block both threads.
    RunOnWorker([&] {
        access.Connect();
        access.Abort();
    });
}

TEST_F(DeviceAccessThreads, EndsUnderAWaitingRequest)
{
    std::string failure;
    SetFault("ReadRequest", EBusFault::Silent);
    RunOnWorker([&] {
        access.Connect();
        // Terminates the provider from another thread, but only once the parent has recorded the
        // read, so that the request is under way. Connect has been recorded by then, so back()
        // finds an entry.
        const auto terminator = Platform::Thread::Start([&] {
            CoInitialize();
            for (bool isReading = false; !isReading;)
                parent.Run(
                    [&](CPositionerChannel& object) { isReading = object.requests.back() == "ReadRequest 5/6"; });
            provider->Terminate();
            CoUninitialize();
        });
        failure = FailureTextOf([&] { access.Read(5, 6); });
        // The thread uses locals by reference, so it must have ended before this lambda returns.
        Platform::WaitForOne(*terminator, Platform::Infinite);
    });
    EXPECT_THAT(failure, testing::AnyOf(Aborted, "568 1"));
    // Termination ends the open connection with Abort, without a DisconnectRequest.
    EXPECT_THAT(TakeRequests(), testing::ElementsAre("ConnectRequest", "ReadRequest 5/6", "Abort"));
    EXPECT_EQ(EDtmState::CommunicationSet, dtm->GetState());

    SetFault({}, EBusFault::None);
    provider->Initialize(dtm.get());
    RunOnWorker([&] {
        access.Connect();
        EXPECT_EQ(u"0506", access.Read(5, 6));
    });
}

// The worker that an abort wakes must not go on with a connection that is none any more.
TEST_F(DeviceAccessThreads, AbortsUnderAWaitingRequest)
{
    SetFault("ReadRequest", EBusFault::Silent);
    std::string failure;
    bool isStillConnected = true;
    Platform::Event hasFailed(Platform::EReset::Manual);
    const auto worker = Platform::Thread::Start([&] {
        CoInitialize();
        access.Connect();
        failure = FailureTextOf([&] { access.Read(5, 6); });
        // Read before hasFailed is set, so it shows the state that the worker meets right after
        // waking, before the parent has seen the abort.
        isStillConnected = access.IsConnected();
        hasFailed.Set();
        CoUninitialize();
    });
    for (bool isReading = false; !isReading;) {
        parent.Run([&](CPositionerChannel& object) {
            // The worker may not have sent anything yet, and back() on an empty list is undefined.
            isReading = !object.requests.empty() && object.requests.back() == "ReadRequest 5/6";
        });
    }
    std::unique_ptr<Platform::Thread> aborter;
    // Keeps the parent's thread busy inside Run while another thread aborts. The worker therefore
    // has to be woken by the DTM itself and not by the parent's reaction; waiting for hasFailed
    // holds the channel until that has happened, or until LongWait is over.
    parent.Run([&](CPositionerChannel&) {
        aborter = Platform::Thread::Start([&] {
            CoInitialize();
            access.Abort();
            CoUninitialize();
        });
        Platform::WaitForOne(hasFailed, LongWait); // the parent has not heard of the abort before
    });
    EXPECT_TRUE(WaitForSingleObjectWithMessageLoop(*aborter, LongWait));
    EXPECT_TRUE(WaitForSingleObjectWithMessageLoop(*worker, LongWait));
    EXPECT_EQ(Aborted, failure);
    EXPECT_FALSE(isStillConnected);
}

TEST_F(DeviceAccessThreads, MayGoBeforeTheParentHasLetGoOfIt)
{
    // Taken while the fixture's provider is alive, as the count to fall back to.
    const ULONG locks = ModuleLocks;
    provider->Terminate();
    auto other = std::make_unique<CCommunicationProvider>();
    other->Initialize(dtm.get());
    access.SetCommunicationProvider(other.get());
    RunOnWorker([&] { access.Connect(); });
    other->Terminate();
    other.reset();
    parent.Run([](CPositionerChannel& object) {
        // The event object has to outlive the provider for as long as the parent holds it: it
        // still answers S_OK, and Reset then lets go of it.
        EXPECT_EQ(S_OK, object.events->OnAbort(object.reference.GetBSTR()));
        object.events.Reset();
    });
    // Its thread ends at once then.
    const std::uint32_t start = Platform::GetTickCount();
    // The unsigned difference stays right when the tick count wraps, and 8000 milliseconds bound
    // the loop.
    while (ModuleLocks > locks && Platform::GetTickCount() - start < 8000)
        PumpMessagesExceptInput(); // the thread may still be telling the frame of the connection
    EXPECT_GE(locks, ModuleLocks); // an earlier test may have left something that is just ending
}

TEST_F(DeviceAccessThreads, RefusesWhatCannotBeSent)
{
    CCommunicationProvider fresh;
    EXPECT_EQ("551 poDTMStatus == NULL", FailureTextOf([&] { fresh.Initialize(nullptr); }));
    // A provider that was not initialized refuses with 528; with an initialized one but no
    // connection, access gives 546 below.
    EXPECT_EQ("528 ", FailureTextOf([&] { fresh.ConnectRequest(u"id", {}, {}); }));
    EXPECT_EQ("531 ", FailureTextOf([&] { provider->SequenceBegin(); }));
    EXPECT_EQ("546 ", FailureTextOf([&] { access.Read(5, 6); }));
    EXPECT_EQ("546 ", FailureTextOf([&] { access.Disconnect(); }));
    EXPECT_EQ(EDtmState::CommunicationSet, dtm->GetState());
    RunOnWorker([&] {
        access.Connect();
        // A second Connect is refused without harming the first, as the read after it shows.
        EXPECT_EQ("2402 ", FailureTextOf([&] { access.Connect(); }));
        EXPECT_EQ(u"0506", access.Read(5, 6));
        EXPECT_THAT(provider->GetSupportedProtocols().ToUtf8(), testing::HasSubstr("036D1499"));
        access.Abort();
    });
    // An abort of the DTM's own ends in NotConnected, one told by the parent in Aborted.
    EXPECT_EQ(EConnectionState::NotConnected, provider->GetConnectionState());
    VARIANT_BOOL result = VARIANT_FALSE;
    dtm->_ReleaseCommunication(&result);
    ASSERT_EQ(VARIANT_TRUE, result);
    // Releasing the communication puts the DTM back to Configured, which the text names.
    EXPECT_EQ("525 IFdtCommunication::ConnectRequest [State:Configured]", FailureTextOf([&] { access.Connect(); }));

    const CapturedLog log;
    CDPV1AccessSynchron unwired;
    EXPECT_EQ("528 ", FailureTextOf([&] { unwired.Read(1, 2); }));
    // Without a provider Abort does not throw, unlike Read; the failure goes to the log under the
    // method's name.
    unwired.Abort();
    EXPECT_THAT(log.Text(), testing::HasSubstr("CDPV1AccessSynchron::Abort"));
}

// The oldest version of parent, installed schema and caller counts; only 1.2.1.0 knows the system tag.
TEST_F(DeviceAccessThreads, SpeaksTheOldestVersion)
{
    const TemporaryFolder folder;
    std::ofstream(folder.Path() / "FDTProfibusDPV1CommunicationSchema.xml")
        << "<Schema xmlns='urn:schemas-microsoft-com:xml-data'><AttributeType name='schemaVersion' default='1.21'/>"
           "<ElementType name='ConnectRequest' model='open'/><ElementType name='FDT' model='open'><attribute "
           "type='schemaVersion'/></ElementType></Schema>";
    GetXMLLoader().LoadSchemaFolder(folder / u"", false);
    const auto version = CDPV1AccessSynchron::GetDPV1SchemaVersion();
    EXPECT_EQ(0, version.Compare({ 1, 2, 1, 0 }));

    const auto connect = [&](const _bstr_t& parentVersion) {
        parent.Run([&](CPositionerChannel& object) {
            object.version = u"<FDT xmlns:i='x-schema:DTMInformationSchema.xml'><i:FDTVersion major='1' minor='2' "
                + parentVersion + u"/></FDT>";
        });
        std::string failure;
        RunOnWorker([&] { failure = FailureTextOf([&] { access.Connect(7, 0, u"SYS", { 1, 3, 0, 0 }); }); });
        return failure;
    };
    EXPECT_EQ("", connect(u"release='1' build='0'"));
    EXPECT_EQ(0, provider->GetParentVersion().Compare({ 1, 2, 1, 0 }));
    // The next connect is meant to go unanswered, so it gets short timeouts.
    access.SetTimeouts(20, 20, 20);
    access.Abort();
    EXPECT_EQ(NoAnswer, connect(u"release='1'"));
    EXPECT_EQ(EConnectionState::NotConnected, provider->GetConnectionState());
    // The loader is shared, so the test's schema must not stay cached for later tests.
    GetXMLLoader().ResetSchemaCache();
}

TEST_F(DeviceAccessThreads, FindsBlocksInTheDirectory)
{
    const auto connect = [&] { RunOnWorker([&] { ConnectAtOnce(); }); };
    // Gives either slot/index or the failure text; a throw skips the assignment, so one of the two
    // is empty.
    const auto find = [&](std::int32_t type, std::uint8_t number) {
        std::string found;
        RunOnWorker([&] {
            const std::string failure = FailureTextOf([&] {
                const SProfibusAddress start
                    = device.GetBlockAddressFromBlockTypeAndNumber(static_cast<EPABlockType>(type), number);
                found = std::to_string(start.slot) + "/" + std::to_string(start.index);
            });
            found += failure;
        });
        return found;
    };
    EXPECT_EQ("528 ", FailureTextOf([&] { device.QuickConnect(); })); // no bus address yet
    connect();
    EXPECT_EQ("1/16", find(0, 1));
    EXPECT_EQ("4/100", find(2, 3));
    // Another device. Three lists, then one physical, three transducer and one function block; the entries lie across
    // two objects.
    const _bstr_t goodHeader = u"000000010002000800010003";
    const _bstr_t goodObject = u"00300250001402A0001403100020";
    const auto set = [&](const _bstr_t& header, const _bstr_t& secondObject) {
        parent.Run([&](CPositionerChannel& object) {
            object.device.Set(1, 0, FromHexText(header));
            object.device.Set(1, 1, FromHexText(u"0104000101050003010800010110001C0220"));
            object.device.Set(1, 2, FromHexText(secondObject));
        });
    };
    set(goodHeader, goodObject);
    // Drops what came before, so that the count below covers only the search.
    TakeRequests();
    // Both directories place this block at 1/16; it is the count of 0 requests that proves the
    // directory was not read again.
    EXPECT_EQ("1/16", find(0, 1));
    EXPECT_EQ(0u, TakeRequests().size()) << "read once for a connection";
    connect();
    EXPECT_EQ("2/80", find(1, 2));
    EXPECT_EQ("2/160", find(1, 3));
    EXPECT_EQ("2/32", find(1, 0)); // no number: the first
    EXPECT_EQ("3/16", find(2, 1));
    // 512 means that the directory is readable but has no such block; a damaged one gives 513.
    EXPECT_EQ("512 ", find(1, 4));
    EXPECT_EQ("512 ", find(3, 1));

    const struct {
        _bstr_t header;
        _bstr_t secondObject;
        // 1 where the header alone is enough to refuse, 3 where the header and both objects are
        // read first.
        std::size_t requestCount;
    } damaged[] = {
        { u"00000001000200080001", goodObject, 1 }, { u"000000010100000800010003", goodObject, 1 },
        { u"000000010002000800000003", goodObject, 3 }, { u"0000000100020008FFFF0003", goodObject, 3 },
        { goodHeader, u"00300250001403100020", 3 }, // four bytes are missing
        { goodHeader, u"00300250001402A00014FF100020", 3 }, // there is no such slot
    };
    for (const auto& [header, secondObject, requestCount] : damaged) {
        set(header, secondObject);
        // A new connection forgets the directory; its own requests are then taken away so that
        // only those of the search are counted.
        connect();
        TakeRequests();
        EXPECT_EQ("513", find(2, 1).substr(0, 3)) << header << secondObject;
        EXPECT_EQ(requestCount, TakeRequests().size());
    }
    set(goodHeader, goodObject);
    // The good directory is back, but the damaged one stays in force until the next connection.
    EXPECT_EQ("513", find(2, 1).substr(0, 3)) << "of the connection before";
    connect();
    EXPECT_EQ("3/16", find(2, 1));
}
