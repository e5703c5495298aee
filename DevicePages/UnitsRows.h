/*
 * Describes the unit choices of a page: rows of text for the layout and a list that ties each
 * numbered field to its parameter. A page with four lines takes the layout and the first FourLines
 * entries of the list; one with a fifth line adds FifthLine and uses the whole list.
 */
#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/ParameterFields.h"

// What the pages for the units show in both user interfaces. The last two rows are for a page with a fifth line.
namespace UnitsRows {

using namespace ParameterId;

// The layout texts repeat these numbers as digits, so a change here must be made there too.
enum EField { PositionUnit = 492, SetpointUnit = 608, DeviationUnit = 609 };

inline constexpr char Table[] = R"(
label    -  16  64  60   9  "Position:" soft
choice 492  88  62 104  13  state TT_UCOV_CMB_POSITION
label    -  16  83  60   9  "Stroke Length:" soft
choice 502  88  81 104  13  state TT_UCOV_CMB_STROKE_LENGTH
label    -  16 102  60   9  "Dead Volume:" soft
choice 501  88 100 104  13  state TT_UCOV_CMB_DEAD_VOL
label    -  16 121  60   9  "Spring Range:" soft
choice 505  88 119 104  13  state TT_UCOV_CMB_SPRING_RANGE
label    - 214  64  86   9  "Pressure:" soft
choice 496 314  62 116  13  state TT_UCOV_CMB_PRESSURE
label    - 214  83  86   9  "Active Area:" soft
choice 503 314  81 116  13  state TT_UCOV_CMB_ACTIVE_AREA
label    - 214 102  86   9  "Temperature:" soft
choice 493 314 100 116  13  state TT_UCOV_CMB_TEMPERATURE
label    - 214 121  86   9  "Stem Diameter:" soft
choice 506 314 119 116  13  state TT_UCOV_CMB_STEM_DIA
)";

// Continues the layout one step of 19 below its last line. Its numbered rows are labels, so they
// show a unit but offer no choice.
inline constexpr char FifthLine[] = R"(
label    -  16 140  60   9  "Setpoint:" soft
label  608  88 140 104   9
label    - 214 140  86   9  "Deviation:" soft
label  609 314 140 116   9
)";

using enum SParameterField::EKind;

// Three fields share DeviationUnitsIndex, but only the first is a choice. The fifth line's two
// must stay last, since FourLines cuts them off by count.
inline constexpr SParameterField Fields[] = {
    { .field = PositionUnit, .parameter = DeviationUnitsIndex, .kind = Choice },
    { .field = 502, .parameter = StrokeLengthUnitIndex, .kind = Choice, .standard = "1" },
    { .field = 501, .parameter = ActDeadVolumeUnitsIndex, .kind = Choice },
    { .field = 505, .parameter = ActSpringRangeUnitsIndex, .kind = Choice, .standard = "2" },
    { .field = 496, .parameter = PositionerPressureUnitsIndex, .kind = Choice, .standard = "2" },
    { .field = 503, .parameter = ActActiveAreaUnitsIndex, .kind = Choice },
    { .field = 493, .parameter = TemperatureUnitsIndex, .kind = Choice },
    { .field = 506, .parameter = ValveStemDiameterUnitsIndex, .kind = Choice, .standard = "1" },
    // The fifth line; these have the unit of the position.
    { .field = SetpointUnit, .parameter = DeviationUnitsIndex },
    { .field = DeviationUnit, .parameter = DeviationUnitsIndex },
};
// Ten rows less two leaves the first eight.
inline constexpr std::size_t FourLines = std::size(Fields) - 2;

}
