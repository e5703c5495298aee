/*
 * Holds lists of numbers with their language keys, so that parameters with the same choices share
 * one definition. The table rows name them as `.values`, and the updaters switch a parameter
 * between a full list and a shorter one while the program runs. A PossibleValues is just a view of
 * an array; these are inline constants at namespace scope, so their arrays last for the whole run
 * and copies of the view stay valid. The order counts too: by SParameterDetails, a parameter
 * without `initial` starts with the first value of its list.
 */
#pragma once

#include "DTMSpecific/Parameters/BlockMode.h"
#include "DTMSpecific/Parameters/Tables/ParameterTables.h"

// The values that several parameters offer.
namespace ValueLists {

// These numbers need at least 16 bits: 0x4001 is 16385.
inline constexpr PossibleValues BlockProfiles
    = { { 0x4001, u"blk_profile_PA_COMPACT_A" }, { 0x4002, u"blk_profile_PA_COMPACT_B" },
          { 0x4081, u"blk_profile_PA_SIMPLE_A" }, { 0x4082, u"blk_profile_PA_SIMPLE_B" } };
// Automatic stands first, and so is the start value of a row that sets no `initial`.
inline constexpr PossibleValues TransducerModes
    = { { BlockMode::Automatic, u"mode_AUTO" }, { BlockMode::Manual, u"mode_MAN" },
          { BlockMode::LocalOverride, u"mode_LO" }, { BlockMode::OutOfService, u"mode_OUT_OF_SERVICE" } };
// The transducer modes with RemoteCascade put in front, which also makes it the first value.
inline constexpr PossibleValues OutputModes = { { BlockMode::RemoteCascade, u"mode_RCAS" },
    { BlockMode::Automatic, u"mode_AUTO" }, { BlockMode::Manual, u"mode_MAN" },
    { BlockMode::LocalOverride, u"mode_LO" }, { BlockMode::OutOfService, u"mode_OUT_OF_SERVICE" } };
// Has neither RemoteCascade nor LocalOverride.
inline constexpr PossibleValues InputModes = { { BlockMode::Automatic, u"mode_AUTO" },
    { BlockMode::Manual, u"mode_MAN" }, { BlockMode::OutOfService, u"mode_OUT_OF_SERVICE" } };
// Of the blocks without limits.
inline constexpr PossibleValues AlarmSummary = { { 0, u"limit_state_NO_ALARM" }, { 0x8000, u"limit_state_ST_REV" } };
// Of the function blocks.
inline constexpr PossibleValues LimitAlarmSummary
    = { { 0, u"limit_state_NO_ALARM" }, { 0x200, u"limit_state_HI_HI" }, { 0x400, u"limit_state_HI" },
          { 0x800, u"limit_state_LO_LO" }, { 0x1000, u"limit_state_LO" }, { 0x8000, u"limit_state_ST_REV" } };
// With a single entry the list serves to put a text to a fixed number.
inline constexpr PossibleValues TransducerBlock = { { 3, u"blk_block_object_TRANSDUCER" } };
inline constexpr PossibleValues FunctionBlock = { { 2, u"blk_block_object_FUNCTION" } };
inline constexpr PossibleValues InputBlock = { { 1, u"func_blk_parent_class_INPUT" } };
inline constexpr PossibleValues AnalogInputBlock = { { 1, u"func_blk_class_AI" } };
// The full list; OfferLimits in the updaters swaps it for StatusLimitsOfGood and back.
inline constexpr PossibleValues StatusLimits = { { 0, u"status_limit_OK" }, { 1, u"status_limit_UNDERFLOW" },
    { 2, u"status_limit_OVERFLOW" }, { 3, u"status_limit_VALUE_CONSTANT" } };
// Must stay a part of StatusLimits and keep 3, which OfferLimits sets when the present value is
// not offered.
inline constexpr PossibleValues StatusLimitsOfGood
    = { { 0, u"status_limit_OK" }, { 3, u"status_limit_VALUE_CONSTANT" } };
// What a user may set.
inline constexpr PossibleValues SettableQualities = { { 32, u"status_GOOD_00" }, { 33, u"status_GOOD_01" },
    { 34, u"status_GOOD_02" }, { 35, u"status_GOOD_03" }, { 36, u"status_GOOD_04" }, { 37, u"status_GOOD_05" },
    { 38, u"status_GOOD_06" }, { 40, u"status_GOOD_08" }, { 16, u"status_UNCERTAIN_00" },
    { 17, u"status_UNCERTAIN_01" }, { 18, u"status_UNCERTAIN_02" }, { 19, u"status_UNCERTAIN_03" },
    { 20, u"status_UNCERTAIN_04" }, { 21, u"status_UNCERTAIN_05" }, { 22, u"status_UNCERTAIN_06" },
    { 23, u"status_UNCERTAIN_07" }, { 0, u"status_BAD_00" }, { 1, u"status_BAD_01" }, { 3, u"status_BAD_03" },
    { 4, u"status_BAD_04" }, { 6, u"status_BAD_06" }, { 7, u"status_BAD_07" } };
// SettableQualities plus 2 and 5. The number in a label is the offset in its group: bad starts at
// 0, uncertain at 16, good at 32, so 40 is 32 + 8 and reads GOOD_08.
inline constexpr PossibleValues Qualities
    = { { 32, u"status_GOOD_00" }, { 33, u"status_GOOD_01" }, { 34, u"status_GOOD_02" }, { 35, u"status_GOOD_03" },
          { 36, u"status_GOOD_04" }, { 37, u"status_GOOD_05" }, { 38, u"status_GOOD_06" }, { 40, u"status_GOOD_08" },
          { 16, u"status_UNCERTAIN_00" }, { 17, u"status_UNCERTAIN_01" }, { 18, u"status_UNCERTAIN_02" },
          { 19, u"status_UNCERTAIN_03" }, { 20, u"status_UNCERTAIN_04" }, { 21, u"status_UNCERTAIN_05" },
          { 22, u"status_UNCERTAIN_06" }, { 23, u"status_UNCERTAIN_07" }, { 0, u"status_BAD_00" },
          { 1, u"status_BAD_01" }, { 2, u"status_BAD_02" }, { 3, u"status_BAD_03" }, { 4, u"status_BAD_04" },
          { 5, u"status_BAD_05" }, { 6, u"status_BAD_06" }, { 7, u"status_BAD_07" } };
// Adds a group that starts at 48, so 53 is GOOD_RCAS_05; there are no uncertain qualities here.
inline constexpr PossibleValues CascadeInputQualities = { { 32, u"status_GOOD_00" }, { 48, u"status_GOOD_RCAS_00" },
    { 49, u"status_GOOD_RCAS_01" }, { 53, u"status_GOOD_RCAS_05" }, { 56, u"status_GOOD_RCAS_08" },
    { 0, u"status_BAD_00" }, { 1, u"status_BAD_01" }, { 3, u"status_BAD_03" }, { 4, u"status_BAD_04" },
    { 6, u"status_BAD_06" }, { 7, u"status_BAD_07" } };
// A plain 0 or 1 for one alarm, unlike LimitAlarmSummary, where the same label belongs to the bit
// 0x200.
inline constexpr PossibleValues HighHighAlarm = { { 0, u"limit_state_NO_ALARM" }, { 1, u"limit_state_HI_HI" } };
inline constexpr PossibleValues HighWarning = { { 0, u"limit_state_NO_WARNING" }, { 1, u"limit_state_HI" } };
inline constexpr PossibleValues LowWarning = { { 0, u"limit_state_NO_WARNING" }, { 1, u"limit_state_LO" } };
inline constexpr PossibleValues LowLowAlarm = { { 0, u"limit_state_NO_ALARM" }, { 1, u"limit_state_LO_LO" } };
inline constexpr PossibleValues Switch = { { 0, u"disabled" }, { 1, u"enabled" } };
inline constexpr PossibleValues TemperatureUnits = { { 1000, u"unit_1000", u"unit_1000_help" },
    { 1001, u"unit_1001", u"unit_1001_help" }, { 1002, u"unit_1002", u"unit_1002_help" } };
inline constexpr PossibleValues CurrentUnits
    = { { 1211, u"unit_1211", u"unit_1211_help" }, { 1342, u"unit_1342", u"unit_1342_help" } };
// The same number 1342 as in CurrentUnits, but with a text of its own.
inline constexpr PossibleValues PercentUnit = { { 1342, u"Percent", u"Percent_help" } };
// Here the value is not the number in the label: 2 goes with unit_1019.
inline constexpr PossibleValues LengthUnits = { { 0, u"unit_1012", u"unit_1012_help" },
    { 1, u"unit_1013", u"unit_1013_help" }, { 2, u"unit_1019", u"unit_1019_help" } };
// Named after their parameters.
inline constexpr PossibleValues ProfileRevisions = { 602, 603, 604, 605, 606, 607, 608, 609, 610, 611, 768, 1024 };
// Bare numbers convert to SPossibleValue with a null label, which asks for the text made from the
// parameter's name.
inline constexpr PossibleValues DecimalPoints = { 0, 1, 2, 3, 4, 5, 6 };

}
