/*
 * Lays out a page as rows of text and ties its numbered inputs to device parameters. The number in
 * a choice or entry row of the layout is the key: the same number stands as the field in the
 * parameter list, so both must change together. The two travel choices decide which numeric limits
 * are in use, and the pairs at the end name the limits that must stay strictly in order.
 * Everything is constexpr, so pages share it without any setup.
 */
#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/ParameterFields.h"

// What the pages for the positioner's travel show in both user interfaces.
namespace PositionerRows {

using namespace ParameterId;

// The number after "choice" or "entry" must match a field in Fields; 335 is the one numbered row
// that has no parameter there. This is a raw string, so the backslashes before the inner quotes
// stay in the text and are left to whoever reads the rows.
inline constexpr char Table[] = R"(
page 447 270
group    -   6  48 440  32  "Travel Control"
label    -  16  64  60   9  "Low:" soft
choice 586  88  62 104  13  state TT_PCOV_CMB_TRAVEL_LOW
label    - 230  64  60   9  "High:" soft
choice 587 314  62 116  13  state TT_PCOV_CMB_TRAVEL_HIGH
group    -   6  82 440  62  "Cut-off"
label    -  16  96 250  20  "When the command signal reaches or drops below this value, the positioner drives the valve to its close position:" wrapped soft
label    - 274  99  26   9  "Low:" soft
entry  222 314  97  58  13  right state TT_PCOV_ED_CUTOFF_LOW
label    - 376  99  20   9  "%" soft
label    -  16 120 250  20  "When the command signal reaches or exceeds this value, the positioner drives the valve to its open position:" wrapped soft
label    - 274 123  26   9  "High:" soft
entry  539 314 121  58  13  right state TT_PCOV_ED_CUTOFF_HIGH
label    - 376 123  20   9  "%" soft
group    -   6 146 440  52  "Limited"
label    -  16 160 250  30  "The maximum and minimum travel, in percent, of the valve closure member. Travel is restricted to set the range between these two limits." wrapped soft
label    - 274 162  26   9  "Low:" soft
entry  540 314 160  58  13  right state TT_PCOV_ED_LIMITED_LOW
label    - 376 162  20   9  "%" soft
label    - 274 181  26   9  "High:" soft
entry  541 314 179  58  13  right state TT_PCOV_ED_LIMITED_HIGH
label    - 376 181  20   9  "%" soft
group    -   6 200 440  32  "Characteristics"
label    -  16 216  60   9  "Character:" soft
choice 673  88 214 104  13  state TT_PCOV_CMB_CHARACTERISTICS
label  335 206 211 234  20  "Note: Put the device in \"Out of Service\" to change the character selection" wrapped soft
group    -   6 234 440  32  "Local Display Language"
choice 675  88 248 104  13  state TT_PCOV_CMB_LOCAL_DISPLAY_LANGUAGE
)";

using enum SParameterField::EKind;
using enum SParameterField::ECheck;

// The low and the high side are switched separately, by value 1 for a cut-off and 2 for a limit.
// With low at 1 and high at 2, fields 222 and 541 are in use; they belong to different pairs, so
// neither pair has both its numbers in use. A cut-off and a limit of the same side are never in
// use together.
inline constexpr SParameterField Fields[] = {
    { .field = 586, .parameter = TravelControlLow, .kind = Choice, .standard = "1" },
    { .field = 587, .parameter = TravelControlHigh, .kind = Choice, .standard = "1" },
    { .field = 222,
        .parameter = Trans1SetpCutoffDec,
        .kind = Number,
        .standard = "0.10",
        .check = Range,
        .usedWhile = { TravelControlLow, 1 } },
    { .field = 539,
        .parameter = Trans1SetpCutoffInc,
        .kind = Number,
        .standard = "99.90",
        .check = Range,
        .usedWhile = { TravelControlHigh, 1 } },
    { .field = 540,
        .parameter = Trans1TravelLimitLowerValue,
        .kind = Number,
        .standard = "0.00",
        .check = Range,
        .usedWhile = { TravelControlLow, 2 } },
    { .field = 541,
        .parameter = Trans1TravelLimitUpperValue,
        .kind = Number,
        .standard = "100.00",
        .check = Range,
        .usedWhile = { TravelControlHigh, 2 } },
    { .field = 673, .parameter = Trans1LinType, .kind = Choice },
    { .field = 675, .parameter = LanguageCode, .kind = Choice, .standard = nullptr },
};

// Equal numbers would leave no travel between them.
inline constexpr SParameterPair Pairs[]
    = { { Trans1SetpCutoffDec, Trans1SetpCutoffInc }, { Trans1TravelLimitLowerValue, Trans1TravelLimitUpperValue } };

}
