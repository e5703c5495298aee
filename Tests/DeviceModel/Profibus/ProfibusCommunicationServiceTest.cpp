/*
 * Reads and writes parameters of the simulated positioner through the communication service and
 * checks what each transfer leaves behind: the record in the device, the online store, the
 * modified flag, the messages to the frame and the notifications. Service calls that need the
 * device run on a worker thread, while the test looks into the positioner by handing a function to
 * its own thread. Faults are set there before a transfer and taken back after it. One test goes
 * without a device connection and therefore calls the service directly.
 */
#include "Tests/DeviceModel/Profibus/ProfibusFixture.h"

namespace {

class ProfibusCommunicationThreads : public CProfibusTest {
protected:
    void SetUp() override
    {
        CProfibusTest::SetUp();
        service.AddDeviceCommunication(&device);
    }
    // Hands out the requests and leaves an empty list behind, so each call tells only of what was
    // sent since the one before. The exchange is done on the positioner's thread, which is also
    // the one that adds requests.
    std::vector<std::string> TakeRequests()
    {
        std::vector<std::string> requests;
        positioner.Run([&](CPositionerChannel& channel) { requests = std::exchange(channel.requests, {}); });
        return requests;
    }
    // The dead band in the device.
    Bytes GetRecord()
    {
        // Index 38 is the start of the block at 16 plus the relative index 22 that the fixture
        // gives to the commands for Value. The record is read past the bus, so it adds no request
        // to the list.
        Bytes record;
        positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(2, 38, record); });
        return record;
    }
};

TEST_F(ProfibusCommunicationThreads, ReadsAndWritesTheBlocksOfTheDevice)
{
    RunOnWorker([&] { service.ReadParameter(Value); });
    EXPECT_EQ("0.50", Show(online, Value));
    EXPECT_FALSE(dtm->GetIsModifiedInDevice());
    // Only the last request is compared, because the first transfer also has to ask the device for
    // its directory.
    EXPECT_EQ("ReadRequest 2/38", TakeRequests().back());
    EXPECT_THAT(services.TakeNotifications(),
        ElementsAre("all 1 <DTMInfo isCommunicating='1' />", "all 1 <DTMInfo isCommunicating='0' />"));

    SetValue(online, Value, u"2");
    RunOnWorker([&] {
        service.WriteParameter(Value, false);
        service.ReadParameter(Unit);
    });
    // The value 2 as a big-endian IEEE float: sign 0, exponent 128 and an empty fraction give 40
    // 00 00 00.
    EXPECT_EQ((Bytes { 0x40, 0, 0, 0 }), GetRecord());
    EXPECT_TRUE(dtm->GetIsModifiedInDevice());
    EXPECT_EQ("8", Show(online, Unit));
    // The directory has told at the beginning where the blocks lie.
    EXPECT_THAT(TakeRequests(), ElementsAre("WriteRequest 2/38", "ReadRequest 4/105"));
}

// A value counts as transferred only when the device has said so. Whatever happened, the device is free afterwards and
// the next request works.
TEST_F(ProfibusCommunicationThreads, TellsEveryFailedTransfer)
{
    const struct {
        const char* request;
        EBusFault fault;
    } cases[] = {
        { "ReadRequest", EBusFault::NoData },
        { "ReadRequest", EBusFault::Short },
        { "ReadRequest", EBusFault::DeviceError },
        { "WriteRequest", EBusFault::DeviceError },
        { "WriteRequest", EBusFault::CommunicationError },
        { "WriteRequest", EBusFault::Refuses },
        { "WriteRequest", EBusFault::Silent },
        { "WriteRequest", EBusFault::Aborts },
    };
    RunOnWorker([&] { service.ReadParameter(Value); });
    // The device holds 0.50, so a failed read that still touched the store would show as something
    // other than 2.00 below.
    SetValue(online, Value, u"2");
    for (const auto& entry : cases) {
        SCOPED_TRACE(std::string(entry.request) + " " + std::to_string(int(entry.fault)));
        positioner.Run([&](CPositionerChannel& channel) {
            channel.faultyRequest = entry.request;
            channel.fault = entry.fault;
        });
        device.SetBusAddress(1); // so that the frame hears of each
        // A silent device is noticed only when the wait runs out, hence the 50 for that case. With
        // the long waits elsewhere the failure has to come from the fault itself and not from a
        // slow machine.
        access.SetTimeouts(LongWait, entry.fault == EBusFault::Silent ? 50 : LongWait, LongWait);
        frame->calls.clear();
        RunOnWorker([&] {
            if (std::string(entry.request) == "ReadRequest") {
                // Command 10 is the one that reads Value, so both ways to it are tried: by command
                // and by parameter.
                EXPECT_THROW(service.ExecuteReadCommand({ 10, 0 }), CBaseException);
                EXPECT_THROW(service.ReadParameter(Value), CBaseException);
            } else
                EXPECT_THROW(service.RequestWrite(Value)->Send(), CBaseException);
        });
        EXPECT_EQ("2.00", Show(online, Value));
        EXPECT_FALSE(dtm->GetIsModifiedInDevice());
        EXPECT_THAT(frame->calls, testing::Contains("OnErrorMessage SYS|##DEVICE_COMMUNICATION_ERROR"));
        std::vector<std::string> notifications = services.TakeNotifications();
        const bool isWrite = std::string(entry.request) == "WriteRequest";
        // The erase counts the notices about Value, one for a write and none for a read, and also
        // removes them. It has to come before the next check, which expects the end of the
        // communication as the last entry left.
        EXPECT_EQ(isWrite ? 1U : 0U, std::erase(notifications, "all 105 " + std::to_string(Value)));
        EXPECT_EQ("all 1 <DTMInfo isCommunicating='0' />", notifications.back());
        // Succeeds only if the failed transfer has given the device back. The release after it is
        // needed for the same reason, as the next read must own the device itself.
        EXPECT_TRUE(device.ObtainOwnership(0));
        device.ReleaseOwnership();
        positioner.Run([](CPositionerChannel& channel) { channel.fault = EBusFault::None; });
        access.SetTimeouts(LongWait, LongWait, LongWait);
        // Runs without a fault to show that the connection recovers. An exception here would fail
        // the test.
        RunOnWorker([&] { service.ReadParameter(Quality); });
    }
}

TEST_F(ProfibusCommunicationThreads, ReachesOnlyWhatABlockHolds)
{
    AddCommands(40, Positioner, 239, { { Level } }); // 16 + 239 is beyond the last index
    // No block with the id 4711 is in the store, so the command exists but has no place in the
    // device.
    AddCommands(42, 4711, 0, { { Name } });
    RunOnWorker([&] {
        EXPECT_THROW(service.WriteParameter(Level, false), CBaseException);
        EXPECT_THROW(service.ReadParameter(Name), CBaseException);
        // Unknown commands, and those of the other direction, are passed over, but no one may take them for written.
        service.ExecuteReadCommand({ 11, 0 });
        service.ExecuteReadCommand({ 4711, 0 });
        EXPECT_THROW(service.ExecuteWriteCommand({ 10, 0 }, online), CBaseException);
        // Command 11 does write; here it is the 1, in place of the 0 passed elsewhere, that makes
        // the call fail.
        EXPECT_THROW(service.ExecuteWriteCommand({ 11, 1 }, online), CBaseException);
    });
    EXPECT_THAT(TakeRequests(), testing::Each(testing::Not(testing::HasSubstr("Write"))));
    EXPECT_THAT(services.log,
        testing::IsSupersetOf({
            "0: ExecuteReadCommand is called even though it is not a read command. ",
            "0: ExecuteWriteCommand is called even though it is not a write command. ",
            "0: Command to execute is NULL. ",
        }));
}

// Does not hand the device to the service in SetUp as the other fixture does, so the test decides
// what the service gets.
class ProfibusCommunication : public CProfibusTest { };

TEST_F(ProfibusCommunication, FailsWithoutAWayToTheDevice)
{
    service.AddDeviceCommunication(nullptr);
    EXPECT_THROW(service.ExecuteWriteCommand({ 11, 0 }, online), CBaseException);
    EXPECT_THROW(service.ReadParameter(Value), CBaseException);
    // Must not throw, unlike the two calls before it. Of the three attempts, two are reported to
    // the frame.
    service.HandleCommunicationRequest({ ECommunicationRequest::Read, Value });
    EXPECT_THAT(frame->calls,
        testing::Contains("OnErrorMessage SYS|##COMMUNICATION_SERVICE_CORRUPTED_COMMUNICATION_NOT_WORKING").Times(2));
}

}
