/*
 * Checks that the identification service recognises the right device from three parameters,
 * accepts only values freshly read from it, and protects a download against a device that was
 * exchanged. The tests put records into the simulated positioner, let a worker thread identify it
 * and compare the outcome. Configure has to be called before identification compares anything. For
 * the download the identification is also attached to the communication service, which then asks
 * for it when a connection is made anew.
 */
#include "DeviceModel/Profibus/ProfibusPAIdentificationService.h"
#include "Tests/CapturedLog.h"
#include "Tests/DeviceModel/Profibus/ProfibusFixture.h"
#include "Tests/FailureOf.h"

#include <algorithm>

namespace {

class ProfibusIdentificationThreads : public CProfibusTest {
protected:
    enum EIdentity : std::uint32_t { DeviceId = 200, ManufacturerId, Profile };
    // Absolute indices in slot 1. The block starts at 16, and the relative indices 10, 11 and 12
    // of the commands below give 26, 27 and 28.
    enum : std::uint8_t { ManufacturerIndex = 26, DeviceIndex = 27, ProfileIndex = 28 };

    void SetUp() override
    {
        CProfibusTest::SetUp();
        service.AddDeviceCommunication(&device);
        service.GetBlockStore().AddBlock({ EPABlockType::PhysicalBlock, 1 }, 40000);
        AddCommands(100, 40000, 10, { { ManufacturerId } });
        AddCommands(102, 40000, 11, { { DeviceId } });
        AddCommands(104, 40000, 12, { { Profile } });
        // The parameters go into the online store with the identity that the tests treat as right:
        // the text Y6 PA and the number 155, the only value listed for the two enumerations.
        CParameterFactory factory(online, &services);
        CStringParameter* id = factory.CreateStringParameter(DeviceId, u"id", EAscii, 16);
        id->SetDefaultValue(u"Y6 PA");
        id->ApplyDefault();
        for (const EIdentity parameter : { ManufacturerId, Profile }) {
            CEnumParameter* number = factory.CreateEnumParameter(parameter, u"number", EEnum16);
            number->AddPossibleValue(155, u"listed", {});
            number->ApplyDefault();
        }
        // Only the profile has to be set; the simulated device already answers the other two with
        // matching values.
        SetRecord(ProfileIndex, { 0, 155 });
    }
    void SetRecord(std::uint8_t index, const Bytes& record)
    {
        positioner.Run([&](CPositionerChannel& channel) { channel.device.Set(1, index, record); });
    }
    // Kept out of SetUp because one test first identifies the device while no parameter has been
    // named.
    void Configure()
    {
        identification.SetDeviceIdParameter(DeviceId);
        identification.SetManufacturerIdParameter(ManufacturerId);
        identification.SetIdentificationParameter3(Profile);
    }
    bool Identify()
    {
        bool isIdentified = false;
        RunOnWorker([&] { isIdentified = identification.ReadIdentificationData(); });
        return isIdentified;
    }

    CProfibusPAIdentificationService identification { service, parameters };
};

// Fills up with blanks to the 16 characters of the id parameter. The comparison must look past
// them, as the expected text has none.
Bytes MakeText(std::string text)
{
    text.resize(16, ' ');
    return { text.begin(), text.end() };
}

}

TEST_F(ProfibusIdentificationThreads, KnowsItsDevice)
{
    EXPECT_TRUE(Identify()); // nobody has said which one
    EXPECT_TRUE(device.IsConnected());
    Configure();
    // Each wrong record is a near miss. The text differs in letter case alone, 156 is next to the
    // listed 155, and { 1, 155 } is 256 + 155 = 411, which would pass if only the low byte were
    // compared.
    const struct {
        std::uint8_t index;
        Bytes wrong;
        Bytes right;
    } cases[] = { { DeviceIndex, MakeText("Y6 pa"), MakeText("Y6 PA") }, { ManufacturerIndex, { 0, 156 }, { 0, 155 } },
        { ProfileIndex, { 1, 155 }, { 0, 155 } } };
    for (const auto& [index, wrong, right] : cases) {
        SetRecord(index, wrong);
        EXPECT_FALSE(Identify()) << int(index);
        // Put back before the next round, so that just one of the three parameters is wrong at a
        // time.
        SetRecord(index, right);
        EXPECT_TRUE(Identify()) << int(index);
    }
}

// What the store still holds from last time says nothing of the device.
TEST_F(ProfibusIdentificationThreads, TrustsOnlyFreshAnswers)
{
    Configure();
    // Fills the store with right values. From here on a failed read leaves them there, and a check
    // that looked only at the store would still say yes.
    ASSERT_TRUE(Identify());
    const CapturedLog log;
    for (const char* request : { "ReadRequest 1/26", "ReadRequest 1/27", "ReadRequest 1/28" }) {
        for (const EBusFault fault : { EBusFault::NoData, EBusFault::Short, EBusFault::DeviceError }) {
            // The fault is tied to a single index, so the two other parameters are answered
            // properly and the one failure has to be enough.
            positioner.Run([&](CPositionerChannel& channel) {
                channel.faultyRequest = request;
                channel.fault = fault;
            });
            EXPECT_FALSE(Identify()) << request << " " << int(fault);
        }
    }
    positioner.Run([](CPositionerChannel& channel) { channel.fault = EBusFault::None; });
    EXPECT_TRUE(Identify());
    online.GetPrimitiveParameter(DeviceId).SetVisible(false); // reads pass it over
    EXPECT_FALSE(Identify());
}

// A download works with the offline store, and loses the connection between two parameters.
TEST_F(ProfibusIdentificationThreads, GuardsEachConnectionOfATransfer)
{
    Configure();
    service.SetIdentification(&identification);
    // Counts over both rounds. The right device comes first and must leave it at 0, the wrong one
    // then brings it to 1.
    int wrongDeviceCount = 0;
    identification.SetWrongDeviceHandler([&](bool) { ++wrongDeviceCount; });
    ASSERT_TRUE(Identify());
    parameters.SelectVirtualMemory(OfflineStoreId);
    for (const bool isRight : { true, false }) {
        SetRecord(DeviceIndex, MakeText(isRight ? "Y6 PA" : "Y7 PA"));
        // The list is cleared after the abort, so what is counted below belongs to the new
        // connection.
        positioner.Run([](CPositionerChannel& channel) {
            channel.AbortConnection();
            channel.requests.clear();
        });
        std::string failure;
        RunOnWorker([&] {
            // The abort is noticed on another thread. Without this wait the first write could
            // still start on the old connection and skip the identification.
            while (device.IsConnected())
                Platform::Sleep(1);
            // The first write connects anew and has the device identified, the second uses the
            // same connection. With the wrong device the first one throws, and the second is never
            // tried.
            failure = FailureTextOf([&] {
                service.WriteParameter(Value, false);
                service.WriteParameter(Value, false);
            });
        });
        EXPECT_EQ(isRight, failure.empty()) << failure;
        EXPECT_EQ(isRight ? 0 : 1, wrongDeviceCount);
        // Identification works on the online values, so this shows that the selection is back on
        // the offline store, even after a failure.
        EXPECT_EQ(std::uint32_t { OfflineStoreId }, parameters.GetSelectedVirtualMemoryId());
        positioner.Run([&](CPositionerChannel& channel) {
            const auto count = [&](const char* kind) {
                return std::ranges::count_if(
                    channel.requests, [&](const std::string& request) { return request.starts_with(kind); });
            };
            // Both writes reach the right device. For the wrong one the count is 0, because the
            // check comes before the first write request is sent.
            EXPECT_EQ(isRight ? 2 : 0, count("WriteRequest"));
            EXPECT_EQ(1, std::ranges::count(channel.requests, "ReadRequest 1/27")) << "asked once";
        });
    }
}
