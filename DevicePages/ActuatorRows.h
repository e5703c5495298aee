#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/MakerLists.h"
#include "DevicePages/ParameterFields.h"

// What the actuator pages of both user interfaces show. The last two rows are for a page with a seventh line.
namespace ActuatorRows {

using namespace ParameterId;

inline constexpr char Table[] = R"(
label    -  16  72  58   9  "Manufacturer:" soft
entry  202  88  70 104  13  state TT_ACOV_CMB_MFG
label    -  16  99  58   9  "Size:" soft
choice 467  88  97 104  13  state TT_ACOV_CMB_SIZE
label    -  16 126  58   9  "Material:" soft
choice 466  88 124 104  13  state TT_ACOV_CMB_MATERIAL
label    -  16 153  58   9  "Spring Type:" soft
choice 463  88 151 104  13  state TT_ACOV_CMB_SPRINGTYPE
label    -  16 180  58   9  "Air To:" soft
choice 464  88 178 104  13  state TT_ACOV_CMB_AIRTO
label    -  16 207  58   9  "Function:" soft
choice 469  88 205 104  13  state TT_ACOV_CMB_FUNCTION
label    - 214  72  86   9  "Model Number:" soft
entry  214 314  70 116  13  state TT_ACOV_ED_MODEL_NO
label    - 214  99  86   9  "Active Area:" soft
entry  483 314  97  58  13  right state TT_ACOV_ED_AREA
choice 471 376  97  54  13  TT_ACOV_CMB_AREA_UNIT
label    - 214 126  86   9  "Dead Volume:" soft
entry  482 314 124  58  13  right state TT_ACOV_ED_DEADVOL
choice 470 376 124  54  13  TT_ACOV_CMB_DEADVOLUME_UNIT
label    - 214 153  86   9  "Spring Range Lower:" soft
entry  484 314 151  58  13  right state TT_ACOV_ED_SPR_RAN_LOW
choice 472 376 151  54  13  TT_ACOV_CMB_SPR_RAN_LOW_UNIT
label    - 214 180  86   9  "Spring Range Upper:" soft
entry  485 314 178  58  13  right state TT_ACOV_ED_SPR_RAN_UP
choice 473 376 178  54  13  disabled TT_ACOV_CMB_SPR_RAN_UP_UNIT
label    - 214 207  86   9  "Stroke Length:" soft
entry  481 314 205  58  13  right state TT_ACOV_ED_STROKE_LENGTH
choice 474 376 205  54  13  TT_ACOV_CMB_STROKE_LENGTH_UNIT
)";

inline constexpr char SeventhLine[] = R"(
label    -  16 234  58   9  "Type:" soft
choice 731  88 232 104  13  state TT_ACSV_CMB_TYPE
label    - 214 234  86   9  "Direction:" soft
choice 729 314 232 116  13  state TT_ACSV_CMB_DIRECTION
)";

using enum SParameterField::EKind;
using enum SParameterField::ECheck;

inline constexpr SParameterField Fields[] = {
    { .field = 202, .parameter = Trans1ActuatorMan, .check = Name },
    { .field = 467, .parameter = ActuatorMfgSize, .kind = Position, .makeItems = GetActuatorSizes },
    { .field = 466, .parameter = ActBodyMaterial, .kind = Choice },
    { .field = 463, .parameter = ActSpringType, .kind = Choice },
    { .field = 464, .parameter = ActAirTo, .kind = Choice },
    { .field = 469, .parameter = ActuatorFunction, .kind = Choice, .standard = "1" },
    { .field = 214, .parameter = Trans1ActuatorSerNum, .check = Name },
    { .field = 483,
        .parameter = ActActiveAreaValue,
        .kind = Number,
        .standard = "0.00",
        .check = Range,
        .unitField = 471 },
    { .field = 471, .parameter = ActActiveAreaUnitsIndex, .kind = Choice, .units = UnitsByValue::Area },
    { .field = 482,
        .parameter = ActDeadVolumeValue,
        .kind = Number,
        .standard = "0.00",
        .check = Range,
        .unitField = 470,
        .limitUnit = u"cu cm" },
    { .field = 470, .parameter = ActDeadVolumeUnitsIndex, .kind = Choice, .units = UnitsByValue::Volume },
    { .field = 484,
        .parameter = ActSpringRangeLower,
        .kind = Number,
        .standard = "0.00",
        .check = Range,
        .unitField = 472 },
    { .field = 485,
        .parameter = ActSpringRangeUpper,
        .kind = Number,
        .standard = "0.00",
        .check = Range,
        .unitField = 472,
        .partner = 484 },
    { .field = 472,
        .parameter = ActSpringRangeUnitsIndex,
        .kind = Choice,
        .standard = "2",
        .units = UnitsByValue::Pressure,
        .mirror = 473 },
    { .field = 481,
        .parameter = StrokeLengthValue,
        .kind = Number,
        .standard = "50",
        .check = Whole,
        .unitField = 474 },
    { .field = 474,
        .parameter = StrokeLengthUnitIndex,
        .kind = Choice,
        .standard = "1",
        .units = UnitsByValue::Length },
    // The seventh line
    { .field = 731, .parameter = Trans1ValveType, .kind = Choice },
    { .field = 729, .parameter = Func1IncreaseClose, .kind = Choice },
};
inline constexpr std::size_t SixLines = std::size(Fields) - 2;

inline constexpr SParameterPair SpringRange[] = { { ActSpringRangeLower, ActSpringRangeUpper, true } };

}
