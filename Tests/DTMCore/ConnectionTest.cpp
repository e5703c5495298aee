/*
 * Tests what the DTM does when its connection changes under it: a new address, a silent, refusing
 * or exchanged device, a channel lent or given back, and a frame that calls back from inside an
 * event. A test prepares the channel with SetFault or positioner.Run, sends requests, waits with
 * Hears or Finish, and then compares the bus requests with what the frame and the control were
 * told. Several outcomes depend on how the threads meet, so some tests repeat their step or limit
 * its time.
 */
#include "Tests/DTMCore/ConnectedDtm.h"

#include <gmock/gmock.h>

#include <chrono>

using namespace ParameterId;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// Adds to the connected DTM a change of address and a way to call it from inside a frame event.
class ConnectionThreads : public ConnectedDtm {
protected:
    // Changes the address that the DTM uses, not the one at which the simulated device answers;
    // that is channel.busAddress. False means that the DTM has refused the change.
    bool MoveTo(const OLECHAR* address) const
    {
        const _bstr_t information = _bstr_t(u"<BusInformation><MasterSlaveBus busAddress='") + address
            + u"' busMasterConfigurationPart=''/></BusInformation>";
        return SetTag(dtm.As<IDtmParameter>(), u"FV 7", information.c_str());
    }
    // Lets the frame call the DTM from inside one of its events, once.
    void OnEvent(const std::string& event, std::function<void()> call)
    {
        // Sees the frame's calls one after the other and lets them pass until one begins with the
        // given text.
        frame->onCall = [this, event, call](const std::string& heard) {
            if (!heard.starts_with(event))
                return;
            const auto start = std::chrono::steady_clock::now();
            // Emptying onCall destroys this function with its captures, so the call is copied to a
            // local first and nothing captured is used afterwards. Emptying it before the call
            // also keeps events raised by the call from starting it again.
            const auto once = call;
            frame->onCall = {}; // with all that this function holds
            once();
            // A nested call that waited for the thread that is itself waiting for this event would
            // show here as lost time.
            EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(1));
        };
    }
    // An empty onCall is the sign that the event came. It is empty without OnEvent as well, so
    // this has a meaning only after OnEvent.
    bool HasCalled() const
    {
        return ServeUntil([&] { return !frame->onCall; });
    }
};

}

TEST_F(ConnectionThreads, FollowTheDeviceToItsNewAddress)
{
    // Makes the connection to the old address before the DTM is told of the new one.
    EXPECT_TRUE(Read(Trans1Deadband));
    ASSERT_TRUE(Finish());

    // The old device is still there, but it is not the one that is meant.
    ASSERT_TRUE(MoveTo(u"5"));
    TakeRequests();
    frame->TakeCalls();
    EXPECT_EQ("", Enter(Online, Trans1Deadband, u"2"));
    EXPECT_TRUE(Write(Trans1Deadband));
    EXPECT_TRUE(Finish());
    // The device still answers at its former address while the DTM means address 5, so a write
    // seen here would have reached the wrong device.
    EXPECT_THAT(TakeRequests(), Not(Contains(StartsWith("WriteRequest"))));
    EXPECT_THAT(frame->calls, Contains(HasSubstr("could not be written")));
    EXPECT_TRUE(Hears("151 3"));

    // From here on the device answers at address 5, and the same write has to get through.
    positioner.Run([](CPositionerChannel& channel) { channel.busAddress = 5; });
    EXPECT_EQ("", Enter(Online, Trans1Deadband, u"2"));
    EXPECT_TRUE(Write(Trans1Deadband));
    EXPECT_TRUE(Finish());
    // Further requests may stand between these two; neither their number nor their order is
    // checked.
    EXPECT_THAT(TakeRequests(), testing::IsSupersetOf({ "ReadRequest 1/27", "WriteRequest 2/38" }));
}

TEST_F(ConnectionThreads, EndATransferThatMeantAnotherAddress)
{
    // Slows the bus, so that the download is still running when the address changes.
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(5); });
    EXPECT_TRUE(Download(u"7"));
    // Each call takes the requests away, so it counts the writes since the call before.
    const auto countWrites = [&] {
        return std::ranges::count_if(
            TakeRequests(), [](const std::string& request) { return request.starts_with("WriteRequest"); });
    };
    ASSERT_TRUE(ServeUntil([&] { return countWrites() > 0; }));
    ASSERT_TRUE(MoveTo(u"5"));
    // A transfer that went on would now find a device at the new address, and its writes would be
    // counted below.
    positioner.Run([](CPositionerChannel& channel) { channel.busAddress = 5; });
    EXPECT_TRUE(Hears("OnDownloadFinished 7|0"));
    // Writes made before the end was reported do not matter; those after it do.
    TakeRequests();
    EXPECT_TRUE(Finish());
    EXPECT_EQ(0, countWrites());
}

// It may have the valve move, and could not stop it any more.
TEST_F(ConnectionThreads, KeepTheAddressWhileAMethodRuns)
{
    ASSERT_TRUE(StartMethod(u"trav_calib_methode"));
    // Waits until the method has shown itself at the control, as the address is to be refused
    // while it runs. The check for an empty log must come first, because back() needs an element.
    ASSERT_TRUE(ServeUntil([&] { return !control->updates.empty() && control->updates.back().starts_with("5000"); }));
    EXPECT_FALSE(MoveTo(u"5"));
    EXPECT_THAT(frame->calls, Contains(HasSubstr("must come to its end first")));
    EXPECT_TRUE(
        IsAccepted([&](VARIANT_BOOL* answer) { return dtm.As<IMethodInteraction>()->CancelMethod(0, answer); }));
    // The method has ended only after this wait, and then the same move is accepted.
    EXPECT_TRUE(Finish());
    EXPECT_TRUE(MoveTo(u"5"));
}

// The device's thread is waiting for the frame then, and must not be waited for.
TEST_F(ConnectionThreads, LetNoFrameWaitInsideAnEvent)
{
    const auto release
        = [&] { return IsAccepted([&](VARIANT_BOOL* answer) { return dtm->ReleaseCommunication(answer); }); };
    // The failing connection makes the write below raise OnErrorMessage.
    SetFault("ConnectRequest", EBusFault::CommunicationError);
    OnEvent("OnErrorMessage", [&] {
        // Both calls have to come back at once, without a document and without a release.
        EXPECT_EQ("", Print(u"2"));
        EXPECT_FALSE(release());
    });
    EXPECT_TRUE(Write(Trans1Deadband));
    ASSERT_TRUE(HasCalled());
    // A release refused inside the event is made up for: the DTM reports when it is ready, and the
    // next attempt succeeds.
    EXPECT_TRUE(Hears("OnPreparedToReleaseCommunication FV 7"));
    EXPECT_TRUE(release());

    // Gives request 2 a changed value to take over.
    EXPECT_EQ("", Enter(Offline, Trans1Deadband, u"2"));
    for (const LONG request : { 2, 11 }) { // on the frame's own thread, and on the device's
        SCOPED_TRACE(request);
        OnEvent("OnAuditTrailEvent",
            [&] { EXPECT_FALSE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrepareToRelease(answer); })); });
        EXPECT_TRUE(Manage(Offline, request, u"Note"));
        ASSERT_TRUE(HasCalled());
    }
}

// It hears of the changed functions and thinks better of it, before the call that lends the channel has returned.
TEST_F(ConnectionThreads, KeepTheChannelUntilTheFrameHasLentIt)
{
    // SetUp has lent the channel already; the test needs to watch the lending itself.
    ASSERT_TRUE(dtm.ReleaseCommunication());
    // Whether the event meets the other thread at a bad moment is a matter of timing, hence the
    // many rounds.
    for (int i = 0; i < 20; ++i) {
        OnEvent("OnFunctionChanged", [&] {
            EXPECT_FALSE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrepareToReleaseCommunication(answer); }));
            EXPECT_FALSE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->ReleaseCommunication(answer); }));
            EXPECT_TRUE(Read(Trans1Deadband)) << "the device can be used at once";
        });
        // Otherwise the value read in the round before would satisfy the wait below.
        control->updates.clear();
        ASSERT_TRUE(dtm.SetCommunication(positioner.GetCommunication()));
        ASSERT_TRUE(HasCalled());
        EXPECT_TRUE(Hears("100 " + std::to_string(Trans1Deadband)));
        ASSERT_TRUE(dtm.ReleaseCommunication());
    }
}

TEST_F(ConnectionThreads, HoldNoSilenceAgainstTheRightDevice)
{
    // The connection itself works; only reading fails, so the DTM cannot tell which device it has.
    SetFault("ReadRequest", EBusFault::CommunicationError);
    EXPECT_TRUE(Read(Trans1Deadband));
    EXPECT_TRUE(Hears("151 3"));
    EXPECT_TRUE(Finish());
    const auto countDialogs
        = [&] { return std::ranges::count_if(frame->calls, [](const auto& call) { return call.starts_with("Use"); }); };
    EXPECT_EQ(1, countDialogs());
    EXPECT_THAT(frame->calls, Not(Contains(HasSubstr("of another type"))));
    // A second failure must not open a second dialog.
    EXPECT_TRUE(Read(Trans1Deadband));
    EXPECT_TRUE(Finish());
    EXPECT_EQ(1, countDialogs()) << "the user knows";

    // As soon as the device answers, it is recognised and reported once, in spite of the failures
    // before.
    SetFault("", EBusFault::None);
    EXPECT_TRUE(Read(Trans1Deadband));
    EXPECT_TRUE(Hears("100 " + std::to_string(Trans1Deadband)));
    EXPECT_EQ(1, Count("151 1"));
}

TEST_F(ConnectionThreads, TellOfAnExchangedDeviceOnce)
{
    const struct {
        const char* name;
        // Each of these is in turn the first request after the exchange, and so the one that
        // discovers it.
        std::function<bool()> request;
    } discoveries[] = {
        { "read", [&] { return Manage(Online, 0, {}); } },
        { "upload", [&] { return Upload(u"7"); } },
        { "download", [&] { return Download(u"7"); } },
        { "identify", [&] { return Identify(); } },
    };
    for (const auto& [name, request] : discoveries) {
        SCOPED_TRACE(name);
        // From the second round on, this also takes away the other device that the former round
        // left.
        positioner.Run([](CPositionerChannel& channel) { channel.device = CDeviceMemory(); });
        EXPECT_TRUE(Identify());
        EXPECT_TRUE(Read(Trans1Deadband));
        ASSERT_TRUE(Finish());
        // The device is exchanged and the connection broken in one step, so that the DTM has to
        // connect anew to meet the other device.
        positioner.Run([](CPositionerChannel& channel) {
            channel.device = CDeviceMemory("Another");
            channel.AbortConnection();
        });
        ASSERT_TRUE(Hears("OnOnlineStateChanged FV 7|0"));
        frame->TakeCalls();
        control->updates.clear();

        EXPECT_TRUE(request());
        EXPECT_TRUE(Finish());
        // These later requests meet the same device and must not bring the message again.
        EXPECT_TRUE(Manage(Online, 6, {}));
        EXPECT_TRUE(Read(Trans1Deadband));
        EXPECT_TRUE(Finish());
        EXPECT_EQ(1, std::ranges::count_if(frame->calls, [](const std::string& call) {
            return call.find("another") != call.npos;
        }));
        EXPECT_TRUE(Hears("151 2"));
        // Hears is content with one or more; this makes sure that there is just one.
        EXPECT_EQ(1, Count("151 2"));
    }
}

// The frame gives the part back while the device's thread takes over what the user has entered for it.
TEST_F(ConnectionThreads, KeepTheBusMasterPartInLineWithItsParameters)
{
    constexpr LONG UserParameters = 10;
    constexpr std::uint32_t FirstUserParameter = 597;
    // Cuts from the attribute's name up to the next '>'. Without the attribute, substr throws and
    // the test fails.
    const auto getPart = [&] {
        const std::string parameters = GetParameters(dtm.As<IDtmParameter>());
        const std::size_t start = parameters.find("busMasterConfigurationPart=");
        return parameters.substr(start, parameters.find('>', start) - start);
    };
    const auto enter = [&](const OLECHAR* value) {
        EXPECT_EQ("", Enter(UserParameters, FirstUserParameter, value));
        EXPECT_TRUE(Manage(UserParameters, 2, {}));
    };
    const std::string former = getPart();
    // The part was cut just before the '>', so it still has the slash that closes the element, and
    // only the bracket is added here.
    const _bstr_t formerInformation
        = u"<BusInformation><MasterSlaveBus busAddress='1' " + _bstr_t::FromUtf8(former) + u"></BusInformation>";
    enter(u"1");
    ASSERT_TRUE(Finish());
    const std::string changed = getPart();
    EXPECT_NE(former, changed);
    for (int i = 0; i < 20; ++i) {
        // Does not wait for the end of it, so that the frame's older part arrives while the entry
        // is still being taken over.
        enter(u"1");
        EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), u"FV 7", formerInformation.c_str()));
    }
    // The last word is the user's, so the part must again be the one that belongs to the value 1.
    // A part left over from the frame would differ.
    enter(u"1");
    ASSERT_TRUE(Finish());
    EXPECT_EQ(changed, getPart());
}

// A window is opened while the check for the former one still fails.
TEST_F(ConnectionThreads, CheckTheDeviceForWhoHasAskedMeanwhile)
{
    SetFault("ReadRequest", EBusFault::CommunicationError);
    OnEvent("OnErrorMessage", [&] {
        EXPECT_EQ("1", GetItem(u"IsIdentityCheckNeeded"));
        // The second request comes while the first check is failing, and the fault ends right
        // after it. If the request were simply lost with the first check, neither update below
        // would come.
        EXPECT_TRUE(Manage(Online, 0, {}));
        SetFault("", EBusFault::None);
    });
    EXPECT_TRUE(Manage(Online, 0, {}));
    ASSERT_TRUE(HasCalled());
    EXPECT_TRUE(Hears("151 1"));
    EXPECT_TRUE(Hears("142 success"));
}

// The bus has just refused the connection, so that the user's command has to wait for the next one.
TEST_F(ConnectionThreads, KeepNobodyWaitingWhileTheyLeaveTheBusAlone)
{
    const auto write = [&](const OLECHAR* command, VARIANT_BOOL isUrgent) {
        VARIANT_BOOL unused = VARIANT_FALSE;
        EXPECT_EQ("", Enter(Online, CalibrationCommandRequest, command));
        EXPECT_EQ(S_OK,
            GetAccess()->RequestParameterWrite(Online, nullptr, LONG(CalibrationCommandRequest), isUrgent, &unused));
    };
    // An assertion that fails in here leaves this lambda alone; the test itself goes on.
    const auto loseConnection = [&] {
        EXPECT_TRUE(Read(Trans1Deadband));
        ASSERT_TRUE(Finish());
        // Has to be set before the connection breaks, or the DTM could connect again at once.
        SetFault("ConnectRequest", EBusFault::Refuses);
        positioner.Run([](CPositionerChannel& channel) { channel.AbortConnection(); });
        ASSERT_TRUE(Hears("1 <DTMInfo state='Aborted' />"));
        control->updates.clear();
        TakeRequests();
        for (const std::uint32_t parameterId : { Trans1Deadband, PressureBoard, LeverLength })
            EXPECT_TRUE(Read(parameterId));
        ASSERT_TRUE(Finish());
        // Three reads wait, but one refused connection answers them all.
        EXPECT_THAT(TakeRequests(), testing::ElementsAre("ConnectRequest")) << "for all that waited";
        // The bus would accept a connection again, so the silence checked below is the DTM's own
        // pause.
        SetFault({}, EBusFault::None);
        write(u"10", VARIANT_FALSE);
        EXPECT_FALSE(ServeUntil([&] { return !TakeRequests().empty(); }, 100));
    };
    loseConnection();
    // The urgent 255 overtakes the pause, and the 10 that was waiting must be dropped: one write,
    // not two.
    write(u"255", VARIANT_TRUE);
    EXPECT_TRUE(Hears("106 " + std::to_string(CalibrationCommandRequest)));
    EXPECT_TRUE(Finish());
    EXPECT_THAT(TakeRequests(), Contains(StartsWith("WriteRequest")).Times(1)) << "no command follows its abort";

    loseConnection();
    const auto start = std::chrono::steady_clock::now();
    // A command is waiting for the next connection once more; the release must not sit out that
    // pause.
    EXPECT_TRUE(dtm.ReleaseCommunication());
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::milliseconds(700));
}
