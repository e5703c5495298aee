/*
 * Describes a page for the data of a valve in two constant tables that are joined by control
 * number. Table gives each control its place and look, Fields gives the same number its parameter,
 * kind and check. The row "entry 524", for example, belongs to the item with .field = 524. A
 * control that is added, removed or renumbered has to change in both tables.
 */
#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/MakerLists.h"
#include "DevicePages/ParameterFields.h"

// What the valve pages of both user interfaces show.
namespace ValveRows {

using namespace ParameterId;

// Each row holds a word, a control number or "-", then x, y, width and height. Rows stand 19
// apart, and a field starts 2 above its label: label 64, entry 62. The stem diameter shares one
// column with its unit: 314 + 58 ends at 372, the unit runs from 376 to 430, where the other
// fields of that column end too. To the compiler all this is one string, so it finds no mistake in
// a row.
inline constexpr char Table[] = R"(
page 447 236
group    -   6  48 440 108  "Valve Body"
label    -  16  64  60   9  "Valve Tag:" soft
entry  524  88  62 130  13  state TT_VCOV_ED_TAG
label    -  16  83  60   9  "Serial Number:" soft
entry  525  88  81 130  13  state TT_VCOV_ED_NUMBER
label    -  16 102  60   9  "Manufacturer:" soft
choice 519  88 100 130  13  editable state TT_VCOV_ED_MANUFACTURE
label    -  16 121  60   9  "Model:" soft
choice 538  88 119 130  13  state TT_VCOV_ED_MODEL
label    -  16 140  60   9  "Body Size:" soft
choice 527  88 138 130  13  state TT_VCOV_CMB_BODY_SIZE
label    - 230  64  72   9  "Body Material:" soft
choice 520 314  62 116  13  state TT_VCOV_CMB_MATERIAL
label    - 230  83  72   9  "End Connections:" soft
choice 528 314  81 116  13  state TT_VCOV_CMB_END_CONNECTIONS
label    - 230 102  72   9  "Flow Direction:" soft
choice 529 314 100 116  13  state TT_VCOV_CMB_FLOW_DIRECTION
label    - 230 121  72   9  "Pressure Class:" soft
choice 530 314 119 116  13  state TT_VCOV_CMB_PRESSURE_CLASS
label    - 230 140  72   9  "Leak Class:" soft
choice 531 314 138 116  13  state TT_VCOV_CMB_LEAK_CLASS
group    -   6 158 440  70  "Valve Trim"
label    -  16 174  60   9  "Number/Size:" soft
choice 532  88 172 130  13  state TT_VCOV_CMB_TRIM_SIZE
label    -  16 193  60   9  "Type:" soft
choice 521  88 191 130  13  state TT_VCOV_CMB_TRIM_TYPE
label    -  16 212  60   9  "Material:" soft
choice 522  88 210 130  13  state TT_VCOV_CMB_TRIM_MATERIAL
label    - 230 174  72   9  "Packing Style:" soft
choice 534 314 172 116  13  state TT_VCOV_CMB_PACKING_STYLE
label    - 230 193  72   9  "Stem Diameter:" soft
entry  536 314 191  58  13  right state TT_VCOV_ED_DIAMETER
choice 537 376 191  54  13  TT_VCOV_CMB_STEM_UNIT
label    - 230 212  72   9  "Characteristic:" soft
choice 533 314 210 116  13  state TT_VCOV_CMB_TRIM_CHARACTER
)";

using enum SParameterField::EKind;
using enum SParameterField::ECheck;

// The items follow the order of the numbered rows in Table. Members that an item leaves out keep
// the defaults of SParameterField. Those that it names must stand in the order of their
// declaration, or the item does not compile. Items 536 and 537 belong together: the diameter names
// its unit's control in unitField, so a new number for 537 has to be entered there as well.
inline constexpr SParameterField Fields[] = {
    { .field = 524, .parameter = ValveTag, .check = Name, .length = 32 },
    { .field = 525, .parameter = Trans1ValveSerNum, .check = Name },
    { .field = 519,
        .parameter = Trans1ValveMan,
        .standard = "Not defined",
        .check = Name,
        .makeItems = GetValveBrands },
    { .field = 538, .parameter = ValveModel, .kind = Position, .makeItems = GetValveModels },
    { .field = 527, .parameter = ValveBodySize, .kind = Choice },
    { .field = 520, .parameter = ValveBodyMaterial, .kind = Choice },
    { .field = 528, .parameter = ValveEndConnection, .kind = Choice },
    { .field = 529, .parameter = ValveFlowDirection, .kind = Choice },
    { .field = 530, .parameter = ValvePressureClass, .kind = Choice },
    { .field = 531, .parameter = ValveLeakClass, .kind = Choice },
    { .field = 532, .parameter = ValveTrimNumber, .kind = Choice },
    { .field = 521, .parameter = ValveTrimType, .kind = Choice },
    { .field = 522, .parameter = ValveTrimMaterial, .kind = Choice },
    { .field = 534, .parameter = ValveTrimPackagingStyle, .kind = Choice },
    { .field = 536,
        .parameter = ValveStemDiameterValue,
        .kind = Number,
        .standard = "0.00",
        .check = Range,
        .unitField = 537,
        .limitUnit = u"cm" },
    { .field = 537,
        .parameter = ValveStemDiameterUnitsIndex,
        .kind = Choice,
        .standard = "1",
        .units = UnitsByValue::Length },
    { .field = 533, .parameter = ValveTrimCharacteristics, .kind = Choice },
};

}
