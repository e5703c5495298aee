/*
 * Describes the settings of the ramp test and works out the way of the valve from them. The ramp
 * type decides both the command that starts the test and the stops on the way: one way leads over
 * the first break point to the end, a round trip also returns to the start and passes the second
 * break point. MakePlan gives the setpoints, the recorded time and the end of the axis.
 */
#include "OnlineParameterization/Diagnostics/RampTestView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"

using namespace std::chrono_literals;
using namespace ParameterId;

namespace {

using enum SParameterField::EKind;
using enum SParameterField::ECheck;

constexpr char RampTable[] = R"(
page 598 447
group      -   6  48 160 168  "Test Settings"
label      -  14  64  74   9  "Start Position:" soft
entry    542 102  62  44  13  right state TT_RATV_ED_START
label      - 149  64  10   9  "%" soft
label      -  14  83  74   9  "End Position:" soft
entry    543 102  81  44  13  right state TT_RATV_ED_END
label      - 149  83  10   9  "%" soft
label      -  14 102  74   9  "Break Point1:" soft
entry    540 102 100  44  13  right state TT_RATV_ED_BP1
label      - 149 102  10   9  "%" soft
label      -  14 121  74   9  "Break Point2:" soft
entry    541 102 119  44  13  right state TT_RATV_ED_BP2
label      - 149 121  10   9  "%" soft
label      -  14 140  60   9  "Ramp Type:" soft
choice   466  88 138  71  13  state TT_RATV_CMB_RAMPTYPE
label      -  14 159  74   9  "Pre Test Time:" soft
entry    555 102 157  44  13  right state TT_RATV_ED_PRETIME
label      - 149 159  10   9  "s" soft
label      -  14 178  74   9  "Pause Time:" soft
entry    554 102 176  44  13  right state TT_RATV_ED_PAUSETIM
label      - 149 178  10   9  "s" soft
label      -  14 197  74   9  "Duration:" soft
entry    545 102 195  44  13  right state TT_RATV_ED_DURATION
label      - 149 197  10   9  "s" soft
group      -   6 218 160  52  "Test Actions"
button   533  14 232  71  15  "Default" TT_RATV_BN_DEFAULT
button   534  88 232  71  15  "Apply" TT_RATV_BN_APPLY
button   535  14 250  71  15  "Start" TT_RATV_BN_START
button   549  88 250  71  15  "Abort" TT_RATV_BN_ABORT
group      -   6 272 160 108  "Test Status"
label    539  14 286 145  26  wrapped
progress 536  14 315 145   7  hidden
lamp     637  14 328  11  10  TT_COM_LED_TEST_OK
label      -  30 329 129   9  "Test OK"
lamp     638  14 345  11  10  TT_COM_LED_TEST_IN_PROGRESS
label      -  30 346 129   9  "Test in progress"
lamp     639  14 362  11  10  TT_COM_LED_TEST_NOK
label      -  30 363 129   9  "Test aborted"
group      - 168  48 424 332
plot     558 170  50 420 328
group      - 168 382 424  33  "Graph Actions"
button   695 175 395  71  15  "Clear All" TT_RATV_BN_CLRALL
button   693 250 395  71  15  "Save" TT_RATV_BN_SAVE
button   694 325 395  71  15  "Load" TT_RATV_BN_LOAD
label      - 170 419 422   9  "Apply the settings before starting the test." soft
label      - 170 430 422   9  "Ramp test can only be conducted when the device is in 'Out of Service' mode." soft
)";

// All positions share the range and the factor: the device holds tenths of a percent, so 500
// stands for 50.0 %. Only the second break point depends on another setting; it is used while the
// ramp type is 1, the round trip.
constexpr SParameterField MakePosition(int field, std::uint32_t parameter, const char* standard)
{
    return { .field = field,
        .parameter = parameter,
        .kind = Number,
        .standard = standard,
        .check = Range,
        .usedWhile = parameter == RampTestParamsBreakPoint2 ? SParameterField::SUse { RampTestParamsRampType, 1 }
                                                            : SParameterField::SUse {},
        .applyButton = CTestView::ApplyButton,
        .minimum = -20,
        .maximum = 120,
        .factor = 0.1,
        .decimals = 1,
        .isWhole = true };
}

// The device holds milliseconds and the page shows seconds, so 20000 is shown as 20.0. The limits
// are in seconds and differ from one time to the other.
constexpr SParameterField MakeTime(
    int field, std::uint32_t parameter, const char* standard, double minimum, double maximum)
{
    return { .field = field,
        .parameter = parameter,
        .kind = Number,
        .standard = standard,
        .check = Range,
        .applyButton = CTestView::ApplyButton,
        .minimum = minimum,
        .maximum = maximum,
        .factor = 0.001,
        .decimals = 1,
        .isWhole = true };
}

// The items of the ramp type count from 0, so "Round trip" is the 1 that IsRoundTrip and the
// second break point look for. Change their order only together with those.
constexpr SParameterField RampFields[] = {
    { .field = 466,
        .parameter = RampTestParamsRampType,
        .kind = Position,
        .standard = "1",
        .applyButton = CTestView::ApplyButton,
        .items = "One way|Round trip" },
    MakePosition(542, RampTestParamsStartPoint, "50.0"),
    MakeTime(545, RampTestParamsTimeWidth, "20.0", 1, 65),
    MakePosition(540, RampTestParamsBreakPoint1, "70.0"),
    MakePosition(541, RampTestParamsBreakPoint2, "30.0"),
    MakePosition(543, RampTestParamsEnd, "50.0"),
    MakeTime(555, RampTestParamsPreRampTime, "5.0", 0, 65),
    MakeTime(554, RampTestParamsPauseTime, "2.0", 0, 40),
};
// Holds the same eight settings as RampFields, in an order of its own.
constexpr std::uint32_t RampOrder[]
    = { RampTestParamsRampType, RampTestParamsStartPoint, RampTestParamsEnd, RampTestParamsTimeWidth,
          RampTestParamsBreakPoint1, RampTestParamsPreRampTime, RampTestParamsPauseTime, RampTestParamsBreakPoint2 };

constexpr SParameterPage RampPage { RampTable, { RampFields, RampOrder } };

}

// Both start commands are named here, and ChooseCommand picks one of them by the ramp type.
CRampTestView::CRampTestView(std::int32_t viewId, const SPageContext& context)
    : CTestView(viewId, context, RampPage,
        { .name = "Ramp Test",
            .startCommands = { DeviceCommand::StartRamp, DeviceCommand::StartRoundTrip },
            .positionCommand = DeviceCommand::AskRampPositions,
            .timing = { .untilFrame = 4s, .untilNext = 3s },
            .files = { "rat", "Save ramp test results as", "Open ramp test results" } })
{
}

bool CRampTestView::IsRoundTrip() const { return GetSetting(RampTestParamsRampType) == 1; }

std::uint32_t CRampTestView::ChooseCommand() const
{
    return IsRoundTrip() ? DeviceCommand::StartRoundTrip : DeviceCommand::StartRamp;
}

CTestView::SPlan CRampTestView::MakePlan() const
{
    // The settings come as the device holds them; from here on everything is in percent and
    // seconds.
    const auto getPosition = [this](std::uint32_t setting) { return GetSetting(setting) / 10; };
    const auto getTime = [this](std::uint32_t setting) { return GetSetting(setting) / 1000; };
    const double start = getPosition(RampTestParamsStartPoint);
    const double pause = getTime(RampTestParamsPauseTime);
    // With a start of 50 %, break points at 70 and 30 % and an end of 50 %, one way stops at 70
    // and 50 %, a round trip at 70, 50, 30 and 50 %. The order matters, as the valve goes from one
    // to the next.
    std::vector<double> stops { getPosition(RampTestParamsBreakPoint1) };
    if (IsRoundTrip())
        stops.insert(stops.end(), { start, getPosition(RampTestParamsBreakPoint2) });
    stops.push_back(getPosition(RampTestParamsEnd));

    // Two points at the start position keep the valve still until the recording begins.
    SPlan plan { .setpoints = { { 0, start }, { getTime(RampTestParamsPreRampTime), start } },
        .recordingStart = getTime(RampTestParamsPreRampTime) };
    for (const double stop : stops) {
        // The duration is shared equally among the ways, however far each goes: 20 s over four
        // stops are 5 s each. Counting from the last point, the end of the pause before, puts the
        // first arrival after a wait of 5 s at 10 s and, with pauses of 2 s, the next one at 17 s.
        const double arrival = plan.setpoints.back().x() + getTime(RampTestParamsTimeWidth) / double(stops.size());
        plan.setpoints.insert(plan.setpoints.end(), { { arrival, stop }, { arrival + pause, stop } });
    }
    // The pause at the last stop is not recorded, hence one less than the stops: 20 + 3 * 2 = 26 s
    // for that round trip. Recorded from 5 s on, this ends at 31 s, just when the valve arrives at
    // the end.
    plan.recordedTime = getTime(RampTestParamsTimeWidth) + double(stops.size() - 1) * pause;
    // Leaves 4 s behind the recording, so the axis of this example ends at 35 s.
    plan.axisEnd = plan.recordingStart + plan.recordedTime + 4;
    return plan;
}
