#include "Frame/Positioner/Positioner.h"

#include <gmock/gmock.h>

#include <thread>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

using enum EDeviceBlock;

class PositionerTest : public testing::Test {
protected:
    PositionerTest()
    {
        positioner.duration = 5ms;
        positioner.lag = 1ms;
    }

    Bytes Read(EDeviceBlock block, std::uint8_t index)
    {
        Bytes record;
        const auto [slot, address] = CDeviceMemory::Locate(block, index);
        EXPECT_EQ(EDpv1Error::None, positioner.Read(slot, address, record)) << int(index);
        return record;
    }
    EDpv1Error Write(EDeviceBlock block, std::uint8_t index, const char* fields)
    {
        const auto [slot, address] = CDeviceMemory::Locate(block, index);
        return positioner.Write(slot, address, EncodeRecord(fields));
    }
    // Request, status and response.
    Bytes Command(const char* request, const char* argument = "f0")
    {
        EXPECT_EQ(
            EDpv1Error::None, Write(Positioner, 164, (std::string(request) + " b0 b0 " + argument + " w0").c_str()));
        return GetOutcome();
    }
    Bytes GetOutcome()
    {
        Bytes record = Read(Positioner, 164);
        record.resize(3);
        return record;
    }
    // The status follows by itself from phase to phase.
    Bytes WatchCalibration()
    {
        Bytes phases;
        for (const auto end = CPositioner::Clock::now() + 200ms; CPositioner::Clock::now() < end;) {
            const std::uint8_t phase = Read(Positioner, 34)[0];
            if (phases.empty() || phases.back() != phase)
                phases.push_back(phase);
            std::this_thread::sleep_for(100us);
        }
        return phases;
    }

    CPositioner positioner;
};

TEST_F(PositionerTest, MovesToItsSetpointInService)
{
    const auto moveTo = [this](const char* setpoint) {
        EXPECT_EQ(EDpv1Error::None, Write(Output, 9, setpoint));
        std::this_thread::sleep_for(30ms);
        return GetNumber<float>(Read(Output, 12), 0);
    };
    EXPECT_EQ(80, moveTo("f80 b128"));
    EXPECT_EQ(EDpv1Error::None, Write(Output, 5, "b128"));
    EXPECT_EQ(80, moveTo("f20 b128"));
    EXPECT_EQ(EDpv1Error::InvalidRange, Write(Output, 5, "b64"));
}

TEST_F(PositionerTest, CalibratesItself)
{
    const auto calibrate = [this](const char* command) {
        EXPECT_EQ(EDpv1Error::None, Write(Positioner, 33, command));
        return WatchCalibration();
    };
    EXPECT_THAT(calibrate("b2"), ElementsAre(1, 0));
    EXPECT_THAT(calibrate("b4"), ElementsAre(17, 16));
    EXPECT_THAT(calibrate("b3"), ElementsAre(33, 34, 32));
    positioner.calibrationFault = 2;
    EXPECT_THAT(calibrate("b2"), ElementsAre(1, 2));
    positioner.isStuck = true;
    EXPECT_THAT(calibrate("b2"), ElementsAre(1));
    EXPECT_THAT(calibrate("b255"), ElementsAre(48));
}

TEST_F(PositionerTest, RecordsATest)
{
    EXPECT_THAT(Command("b21"), ElementsAre(21, 1, 1));
    EXPECT_THAT(Command("b24"), ElementsAre(24, 4, 7)); // busy
    std::this_thread::sleep_for(10ms);
    EXPECT_THAT(GetOutcome(), ElementsAre(21, 2, 1));

    // 40 seconds of four steps around 50 %: 400 values of 0.1 s in frames of 61.
    EXPECT_THAT(Command("b22", "f6"), ElementsAre(22, 2, 1));
    Bytes frame = Read(Positioner, 186);
    EXPECT_THAT(Bytes(frame.begin(), frame.begin() + 4), ElementsAre(6, 22, 68, 0));
    EXPECT_EQ(5000, GetNumber<std::int16_t>(Read(Positioner, 188), 22));
    Command("b22", "f0");
    frame = Read(Positioner, 190);
    EXPECT_EQ(5500, GetNumber<std::int16_t>(frame, 0));

    EXPECT_THAT(Command("b33"), ElementsAre(33, 2, 1));
    Command("b44");
    EXPECT_EQ(1, GetNumber<float>(Read(Positioner, 164), 3));
    EXPECT_THAT(Command("b120"), ElementsAre(120, 4, 2));
}

TEST_F(PositionerTest, ShowsOnePointOfItsCharacteristic)
{
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 90, "b7"));
    EXPECT_EQ(EncodeRecord("f35 f35"), Read(Positioner, 91));
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 91, "f36 f40"));
    EXPECT_EQ(EDpv1Error::InvalidRange, Write(Positioner, 90, "b33"));
    EXPECT_EQ(EncodeRecord("f36 f40"), Read(Positioner, 91));
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 90, "b8"));
    EXPECT_EQ(EncodeRecord("f40 f40"), Read(Positioner, 91));
    EXPECT_EQ(EncodeRecord("f36 f40"), positioner.GetTablePoint(7));
}

TEST_F(PositionerTest, ReportsItsAlarmsInParts)
{
    positioner.SetAlarms({ { 39, 1, 2, 3 }, { 40 }, { 41 }, { 42 }, { 43 }, { 50, 4, 5, 6 } });
    EXPECT_THAT(Read(Positioner, 156), ElementsAre(6, 39, 40, 41, 42, 43, 1, 0, 0, 0, 0));
    EXPECT_THAT(Read(Positioner, 157), ElementsAre(2, 0, 0, 0, 0, 3, 0, 0, 0, 0, 0, 1));
    EXPECT_THAT(Read(Positioner, 160), ElementsAre(50, 6));
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 158, "b1"));
    EXPECT_THAT(Read(Positioner, 156), ElementsAre(6, 50, 0, 0, 0, 0, 4, 0, 0, 0, 0));
    EXPECT_THAT(Read(Positioner, 157), ElementsAre(5, 0, 0, 0, 0, 6, 0, 0, 0, 0, 1, 0));
}

}
