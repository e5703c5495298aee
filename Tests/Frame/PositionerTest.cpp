/*
 * Drives a simulated positioner through numbered device records and checks what it answers. A test
 * writes a record from text fields, lets time pass with Advance and reads records back. Orders go
 * either to record 33, with their progress in record 34, or to record 164, which is read back for
 * its own outcome. Measured results come in records 186 to 191. Switches such as isStuck are set
 * on the positioner itself and hold for the rest of the test.
 */
#include "Frame/Positioner/Positioner.h"

#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::AllOf;
using testing::Each;
using testing::ElementsAre;
using testing::Ge;
using testing::Le;

namespace {

using enum EDeviceBlock;

class PositionerTest : public testing::Test {
protected:
    PositionerTest() { positioner.speed = 0; }

    // The index is cast to int because a std::uint8_t would print as a character in the failure
    // message.
    Bytes Read(EDeviceBlock block, std::uint8_t index)
    {
        Bytes record;
        const auto [slot, address] = CDeviceMemory::Locate(block, index);
        EXPECT_EQ(EDpv1Error::None, positioner.Read(slot, address, record)) << int(index);
        return record;
    }
    // Returns the error instead of checking it, so that a test can also expect a refusal. A field
    // is a type letter and a number: "f80 b128" is a float followed by a byte, and w is a 16-bit
    // word.
    EDpv1Error Write(EDeviceBlock block, std::uint8_t index, const char* fields)
    {
        const auto [slot, address] = CDeviceMemory::Locate(block, index);
        return positioner.Write(slot, address, EncodeRecord(fields));
    }
    // Request, status and response.
    Bytes Command(const char* request, const char* argument = "f0")
    {
        // The two zero bytes take the places of status and response, which puts the argument at
        // byte 3 and the word at byte 7. The write must succeed even for a request that is
        // refused, as the refusal shows in the outcome.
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
    float GetPosition() { return GetNumber<float>(Read(Output, 12), 0); }
    // The status follows by itself from phase to phase.
    Bytes WatchCalibration()
    {
        Bytes phases;
        // Samples before time moves on, so the phase at the start counts too. Just the changes are
        // kept: 1, 1, 0, 0 gives 1, 0. A phase shorter than a second can be missed, and a single
        // entry means that the status stood still for all 100 seconds.
        for (int second = 0; second < 100; ++second, positioner.Advance(1s)) {
            const std::uint8_t phase = Read(Positioner, 34)[0];
            if (phases.empty() || phases.back() != phase)
                phases.push_back(phase);
        }
        return phases;
    }
    Bytes Calibrate(const char* command)
    {
        EXPECT_EQ(EDpv1Error::None, Write(Positioner, 33, command));
        return WatchCalibration();
    }
    // Those of a frame of results, from the first that carries data.
    std::vector<std::int16_t> GetResults()
    {
        std::vector<std::int16_t> words;
        for (std::uint8_t index = 186; index <= 191; ++index) {
            const Bytes record = Read(Positioner, index);
            for (std::size_t i = 0; i < record.size(); i += 2)
                words.push_back(GetNumber<std::int16_t>(record, i));
        }
        // The first two words are the four bytes at the head of the frame, so index 0 is the first
        // value.
        return { words.begin() + 2, words.end() };
    }

    CPositioner positioner;
};

TEST_F(PositionerTest, MovesAsAValveDoes)
{
    EXPECT_EQ(EDpv1Error::None, Write(Output, 9, "f80 b128"));
    positioner.Advance(100ms);
    EXPECT_THAT(GetPosition(), AllOf(Ge(50), Le(60))) << "it lags";
    float highest = 0;
    // Fifty steps of 100 ms make five seconds. The peak has to be caught on the way, because the
    // valve overshoots 80 by 0.5 to 3 and has settled again by the end.
    for (int i = 0; i < 50; ++i) {
        positioner.Advance(100ms);
        highest = std::max(highest, GetPosition());
    }
    EXPECT_THAT(highest, AllOf(Ge(80.5), Le(83)));
    EXPECT_NEAR(80, GetPosition(), 0.2);
    EXPECT_NEAR(260, GetNumber<float>(Read(Positioner, 182), 4), 5) << "the air that holds the spring";
    EXPECT_NEAR(24.5, GetNumber<float>(Read(FirstInput, 10), 0), 0.5) << "the temperature";
    EXPECT_EQ(GetPosition(), GetNumber<float>(Read(SecondInput, 10), 0));

    EXPECT_EQ(EDpv1Error::None, Write(Output, 5, "b128"));
    // After the write to record 5 a new set point is accepted but no longer moves the valve: the
    // position stays at 80 and the deviation becomes 20 - 80 = -60.
    EXPECT_EQ(EDpv1Error::None, Write(Output, 9, "f20 b128"));
    positioner.Advance(5s);
    EXPECT_NEAR(80, GetPosition(), 0.2);
    EXPECT_NEAR(20 - GetPosition(), GetNumber<float>(Read(Positioner, 183), 0), 0.01) << "as it shows both";
    EXPECT_EQ(EDpv1Error::InvalidRange, Write(Output, 5, "b64"));
}

TEST_F(PositionerTest, CalibratesItself)
{
    // The write itself succeeds; that nothing starts shows in the status alone.
    EXPECT_THAT(Calibrate("b2"), ElementsAre(48)) << "in service";
    positioner.SetMode(128);
    EXPECT_THAT(Calibrate("b2"), ElementsAre(1, 0));
    EXPECT_THAT(Calibrate("b4"), ElementsAre(17, 16));
    EXPECT_THAT(Calibrate("b3"), ElementsAre(33, 67, 34, 68, 32));
    positioner.calibrationFault = 2;
    EXPECT_THAT(Calibrate("b2"), ElementsAre(1, 2));
    // A stuck valve leaves the status at 1 for the whole watch, so this run is still open when
    // b255 ends it.
    positioner.isStuck = true;
    EXPECT_THAT(Calibrate("b2"), ElementsAre(1));
    EXPECT_THAT(Calibrate("b255"), ElementsAre(48));
}

TEST_F(PositionerTest, CalibratesAllInTurnAndWaitsForItsUser)
{
    EXPECT_THAT(Command("b10"), ElementsAre(10, 4, 7)) << "in service";
    positioner.SetMode(128);
    positioner.calibrationFault = 6;
    EXPECT_THAT(Command("b10"), ElementsAre(10, 1, 1));
    EXPECT_THAT(WatchCalibration(), ElementsAre(1, 6));
    positioner.calibrationFault = 0;
    // The b254 after this runs phase 1 again, so it repeats the part that failed instead of going
    // on to the next.
    Command("b0");
    EXPECT_THAT(Command("b254"), ElementsAre(254, 1, 1));
    EXPECT_THAT(WatchCalibration(), ElementsAre(1, 0));
    EXPECT_THAT(GetOutcome(), ElementsAre(254, 2, 1));

    positioner.hasLeakage = true;
    // Runs the second part directly through record 33. The next b254 therefore goes on with phase
    // 33, and the leakage adds the phases 69 to 72 to it.
    EXPECT_THAT(Calibrate("b4"), ElementsAre(17, 18));
    Command("b254");
    EXPECT_THAT(WatchCalibration(), ElementsAre(33, 67, 34, 68, 69, 70, 71, 72, 32));
    EXPECT_THAT(Command("b254"), ElementsAre(254, 4, 2)) << "there is nothing to continue";

    Command("b10");
    EXPECT_THAT(Command("b255"), ElementsAre(255, 3, 1));
    EXPECT_THAT(WatchCalibration(), ElementsAre(48));
}

TEST_F(PositionerTest, ChecksWhatItIsCalibratedWith)
{
    // The rows build on each other and no time passes between them: the first leaves a run open,
    // the second meets it, and the third ends it so that the others are judged by their own
    // arguments.
    const struct {
        const char* request;
        const char* argument;
        std::uint8_t status;
        std::uint8_t response;
    } cases[] = {
        { "b1", "f700", 1, 1 },
        { "b2", "f0", 4, 7 }, // the first one still runs
        { "b255", "f0", 3, 1 },
        { "b1", "f1001", 4, 3 },
        { "b3", "f10", 4, 4 },
        { "b8", "f9", 4, 3 },
        { "b120", "f0", 4, 2 },
    };
    for (const auto& [request, argument, status, response] : cases) {
        const Bytes outcome = Command(request, argument);
        EXPECT_THAT(Bytes(outcome.begin() + 1, outcome.end()), ElementsAre(status, response)) << request;
    }
    // A refused request is logged as well; this is the last row of the table.
    EXPECT_EQ((SDeviceCommand { 120, 0 }), positioner.GetCommands().back());
    Command("b7", "f20");
    positioner.Advance(2s);
    EXPECT_THAT(GetOutcome(), ElementsAre(7, 2, 1));
}

TEST_F(PositionerTest, RecordsATest)
{
    EXPECT_THAT(Command("b21"), ElementsAre(21, 4, 7)) << "in service";
    positioner.SetMode(128);
    EXPECT_THAT(Command("b21"), ElementsAre(21, 1, 1));
    EXPECT_THAT(Command("b24"), ElementsAre(24, 4, 7)); // busy
    positioner.Advance(46s);
    // The outcome is that of request 21 again, although the refused 24 was the last one written.
    EXPECT_THAT(GetOutcome(), ElementsAre(21, 2, 1));

    // 40 seconds of four steps around 50 %: 400 values of 0.1 s in frames of 61.
    EXPECT_THAT(Command("b22", "f6"), ElementsAre(22, 2, 1));
    // 400 = 6 x 61 + 34, so argument 6 asks for the seventh and last frame. Its first two bytes
    // repeat the argument and the request.
    Bytes frame = Read(Positioner, 186);
    EXPECT_THAT(Bytes(frame.begin(), frame.begin() + 4), ElementsAre(6, 22, 70, 0));
    Command("b22", "f0");
    EXPECT_NEAR(5000, GetResults()[0], 15);
    // Values are hundredths of a percent, so 5500 is 55 %. Index 48 lies almost five seconds into
    // the recording, when the valve has settled on its first step.
    EXPECT_NEAR(5500, GetResults()[48], 15);

    // Eight steps, each with its dead time, T63, T86, overshoot and settling time.
    Command("b23", "f0");
    const std::vector<std::int16_t> vectors = GetResults();
    for (int step = 0; step < 8; ++step) {
        // Each step takes five words, so step 7 starts at word 35 and word 40 is the first one
        // after the results.
        const auto* const vector = &vectors[5 * step];
        EXPECT_THAT(std::vector(vector, vector + 3), Each(AllOf(Ge(10), Le(90)))) << step;
        EXPECT_LT(vector[1], vector[2]);
        EXPECT_THAT(vector[3], AllOf(Ge(100), Le(1000)));
    }
    EXPECT_EQ(0, vectors[40]);
}

TEST_F(PositionerTest, MovesForATestOfItsOwn)
{
    // The word is read as signed: 65236 - 65536 = -300, in tenths of a percent. The valve thus
    // goes from 50 to 20 and comes back by itself.
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 163, "b1 b0 w65236 w1 w10000 w0")); // each hour by -30 %
    positioner.Advance(1h + 9s);
    EXPECT_NEAR(20, GetPosition(), 0.2);
    // A test that the device starts by itself leaves the status of the last command at 0.
    EXPECT_EQ(0, GetOutcome()[1]);
    positioner.Advance(20s);
    EXPECT_NEAR(50, GetPosition(), 0.2);
    // The first frame read after this belongs to another request, so a reader must compare byte 1
    // with its own request and ask again.
    positioner.foreignFrames = 1;
    Command("b29");
    EXPECT_NE(29, Read(Positioner, 186)[1]);
    Command("b29");
    EXPECT_EQ(29, Read(Positioner, 186)[1]);
    Command("b30");
    EXPECT_THAT(GetResults()[0], AllOf(Ge(20), Le(60))) << "T63";
}

TEST_F(PositionerTest, RemembersItsFailureMode)
{
    EXPECT_THAT(Command("b33"), ElementsAre(33, 2, 1));
    Command("b44");
    // The answer comes back in the place of the argument, at byte 3.
    EXPECT_EQ(1, GetNumber<float>(Read(Positioner, 164), 3));
}

TEST_F(PositionerTest, ShowsOnePointOfItsCharacteristic)
{
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 90, "b7"));
    EXPECT_EQ(EncodeRecord("f35 f35"), Read(Positioner, 91));
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 91, "f36 f40"));
    // A refused selection leaves point 7 selected, so record 91 still shows what was just written
    // there.
    EXPECT_EQ(EDpv1Error::InvalidRange, Write(Positioner, 90, "b33"));
    EXPECT_EQ(EncodeRecord("f36 f40"), Read(Positioner, 91));
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 90, "b8"));
    EXPECT_EQ(EncodeRecord("f40 f40"), Read(Positioner, 91));
    // Reads point 7 directly while point 8 is selected, which proves that the change was stored
    // and not merely shown.
    EXPECT_EQ(EncodeRecord("f36 f40"), positioner.GetTablePoint(7));
}

TEST_F(PositionerTest, ReportsItsAlarmsInParts)
{
    positioner.SetAlarms({ { 39, 1, 2, 3 }, { 40 }, { 41 }, { 42 }, { 43 }, { 50, 4, 5, 6 } });
    // Record 156 holds the count, five alarm numbers and the second field of each alarm; record
    // 157 holds the third and fourth fields. Six alarms therefore need two parts, and writing 1 to
    // record 158 turns to the second, where alarm 50 stands alone and the free places are 0.
    EXPECT_THAT(Read(Positioner, 156), ElementsAre(6, 39, 40, 41, 42, 43, 1, 0, 0, 0, 0));
    EXPECT_THAT(Read(Positioner, 157), ElementsAre(2, 0, 0, 0, 0, 3, 1, 1, 1, 1, 0, 1));
    EXPECT_THAT(Read(Positioner, 160), ElementsAre(50, 6));
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 158, "b1"));
    EXPECT_THAT(Read(Positioner, 156), ElementsAre(6, 50, 0, 0, 0, 0, 4, 0, 0, 0, 0));
    EXPECT_THAT(Read(Positioner, 157), ElementsAre(5, 0, 0, 0, 0, 6, 0, 0, 0, 0, 1, 0));
}

TEST_F(PositionerTest, KeepsAnAlarmUntilItIsGoneAndAcknowledged)
{
    // The first alarm's number and its state. The state is 1 while the alarm is present and 3 once
    // it is acknowledged too; 0 beside a number means gone but not yet acknowledged.
    const auto getAlarm = [this] { return Bytes { Read(Positioner, 156)[1], Read(Positioner, 157)[5] }; };
    positioner.RaiseAlarm(22);
    EXPECT_THAT(getAlarm(), ElementsAre(22, 1));
    EXPECT_EQ(5000, GetNumber<std::uint16_t>(Read(Positioner, 192), 8)) << "the valve suffers";
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 159, "b22 b99 b99 b99 b1"));
    EXPECT_THAT(getAlarm(), ElementsAre(22, 3));
    positioner.ClearAlarm(22);
    EXPECT_THAT(getAlarm(), ElementsAre(0, 0));

    positioner.RaiseAlarm(22);
    positioner.ClearAlarm(22);
    EXPECT_THAT(getAlarm(), ElementsAre(22, 0));
    // 5000 is 0x1388 and has no zero byte, so one byte is enough to show that the value is gone.
    EXPECT_EQ(0, Read(Positioner, 192)[8]);
    EXPECT_EQ(EDpv1Error::None, Write(Positioner, 159, "b22 b0 b2 b3 b0"));
    EXPECT_THAT(getAlarm(), ElementsAre(0, 0)) << "switched off";
    Command("b47", "f22");
    EXPECT_THAT(Read(Positioner, 159), ElementsAre(22, 0, 2, 3, 0));
    Command("b52");
    // 0xFFBF lacks just bit 6, and 16 + 6 = 22 is the alarm switched off above.
    EXPECT_EQ(0xFFBF, GetNumber<std::uint16_t>(Read(Positioner, 164), 7)) << "the bits of 16 to 31";
}

}
