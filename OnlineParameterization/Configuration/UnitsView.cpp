/*
 * Shows the choice of units through CParameterView. Two labels, for the setpoint and the
 * deviation, repeat the unit chosen for the position, and OnDefault keeps them in step when the
 * standard values are put in.
 */
#include "OnlineParameterization/Configuration/UnitsView.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/UnitsRows.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/Label.h"

using namespace ParameterId;

namespace {

constexpr char Frame[] = R"(
page 447 160
group    -   6  48 440 108  "Units"
)";
constexpr std::uint32_t WriteOrder[]
    = { DeviationUnitsIndex, TemperatureUnitsIndex, PositionerPressureUnitsIndex, StrokeLengthUnitIndex,
          ActDeadVolumeUnitsIndex, ActActiveAreaUnitsIndex, ValveStemDiameterUnitsIndex, ActSpringRangeUnitsIndex };
constexpr SParameterPage Page { { Frame, UnitsRows::Table, UnitsRows::FifthLine }, { UnitsRows::Fields, WriteOrder } };

}

CUnitsView::CUnitsView(std::int32_t viewId, const SPageContext& context)
    : CParameterView(viewId, context, Page)
{
}

void CUnitsView::OnDefault()
{
    // Has to run first, because the text copied below is the choice it has made.
    CParameterView::OnDefault();
    // Without the right to edit, the labels stay as they are.
    if (!IsEditable())
        return;
    // These have the unit of the position.
    const QString unit = GetFields().Get<CChoiceBox>(UnitsRows::PositionUnit).currentText();
    for (const int label : { UnitsRows::SetpointUnit, UnitsRows::DeviationUnit })
        GetFields().Get<CLabel>(label).setText(unit);
}
