/*
 * Describes a whole page as data: a layout text, a list that ties its fields to device parameters,
 * and the record that hands both to the general parameter view. The field number is the link
 * between layout and list, so 728 in the one and 728 in the other have to be changed together.
 * What depends on a value is written into the list as a condition.
 */
#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "OnlineParameterization/Pages/ParameterView.h"

// What the automatic calibration must know of the actuator.
namespace CalibrationSettingsPage {

using namespace ParameterId;

inline constexpr char Table[] = R"(
page 447 154
group    -   6  48 440  66  "Actuator - Mechanical Action"
label    -  16  62 420   9  "These settings will be used in automatic calibration." soft
label    -  16  79  58   9  "Function:" soft
choice 728  88  77 104  13  state TT_ACSV_CMB_FUNCTION
label    -  16  98  58   9  "Type:" soft
choice 731  88  96 104  13  state TT_ACSV_CMB_TYPE
label    - 214  79  86   9  "Direction:" soft
choice 729 314  77 116  13  state TT_ACSV_CMB_DIRECTION
label    - 214  98  86   9  "Size:" soft
choice 730 314  96 116  13  state TT_ACSV_CMB_SIZE
group    -   6 116 440  32  "Additional information"
label    -  16 132  58   9  "Stroke Length:" soft
entry  732  88 130  58  13  right state TT_ACSV_ED_STRLEN
choice 737 150 130  54  13  TT_ACSV_CMB_UNIT
)";

using enum SParameterField::EKind;
using enum SParameterField::ECheck;

// Holds while the type has the value 0. The standard type is 1, so with the standard settings the
// stroke length and its unit are not in use.
inline constexpr SParameterField::SUse IsLinear { Trans1ValveType, 0 };
inline constexpr SParameterField Fields[] = {
    { .field = 728, .parameter = ActuatorFunction, .kind = Choice, .standard = "1" },
    { .field = 731, .parameter = Trans1ValveType, .kind = Choice, .standard = "1" },
    { .field = 729, .parameter = Func1IncreaseClose, .kind = Choice },
    { .field = 730, .parameter = ActuatorSize, .kind = Choice, .standard = "1" },
    { .field = 732,
        .parameter = StrokeLengthValue,
        .kind = Number,
        .standard = "50",
        .check = Whole,
        .usedWhile = IsLinear,
        .unitField = 737 },
    { .field = 737,
        .parameter = StrokeLengthUnitIndex,
        .kind = Choice,
        .standard = "1",
        .usedWhile = IsLinear,
        .units = UnitsByValue::Length },
};

inline constexpr SParameterPage Page { Table, { Fields } };

}
