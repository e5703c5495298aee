/*
 * Describes the offline pages as constant data: layouts as text, the fields with the order of
 * their parameters, and one table that ties each page number to its parent, its title and a
 * function that makes the page. MakePage looks a number up in that table and calls the function.
 * The functions are instances of one template that takes the layout or the page description as an
 * argument, so these must be constants known at compile time.
 */
#include "OfflineParameterization/ViewFactory.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/ActuatorRows.h"
#include "DevicePages/PositionerRows.h"
#include "DevicePages/TextPage.h"
#include "DevicePages/UnitsRows.h"
#include "DevicePages/ValveRows.h"
#include "OfflineParameterization/Pages/StoredBusInformation.h"
#include "OfflineParameterization/Pages/StoredMenu.h"

using namespace ParameterId;

namespace Offline {

namespace {

// The number of a button is that of the page it opens: 3001 and 3004 are the rows of Pages whose
// parent is this menu, 3000.
constexpr char ConfigurationMenu[] = R"(
page 447 89
group     -    6  48 440  38  "Configuration Options"
button 3001   86  64 120  15  "Custom" TT_COM_BN_CUSTOM
button 3004  266  64 120  15  "Information" TT_COM_BN_INFORMATION
)";
constexpr char CustomMenu[] = R"(
page 447 96
group     -    6  48 440  40  "Custom Configuration Options"
button 3002   86  64 120  15  "Positioner" TT_COM_BN_POSITIONER
button 3003  266  64 120  15  "Units" TT_COM_BN_UNITS
)";
constexpr char InformationMenu[] = R"(
page 447 96
group     -    6  48 440  40  "Information Configuration Options"
button 3006   26  64 120  15  "Actuator" TT_COM_BN_ACTUATOR
button 3007  166  64 120  15  "Valve" TT_COM_BN_VALVE
button 1508  306  64 120  15  "PB Information" TT_COM_BN_FF_INFORMATION
)";

// The orders are those in which the values depend on each other.
constexpr std::uint32_t PositionerOrder[] = { TravelControlLow, TravelControlHigh, Trans1SetpCutoffInc,
    Trans1SetpCutoffDec, Trans1TravelLimitLowerValue, Trans1TravelLimitUpperValue, LanguageCode };
constexpr std::uint32_t CharacteristicIsFixed[] = { Trans1LinType }; // it takes a device that is out of service
// The field that CStoredParameters shows only while editing is allowed.
constexpr int CharacteristicHint = 335;
constexpr SStoredPage Positioner { PositionerRows::Table,
    { PositionerRows::Fields, PositionerOrder, PositionerRows::Pairs, CharacteristicIsFixed }, CharacteristicHint };

// Gives only the page size and the group box; the lines inside come from the shared table that is
// joined to it below.
constexpr char UnitsFrame[] = R"(
page 447 146
group    -   6  48 440  90  "Units"
)";
constexpr std::uint32_t UnitsOrder[]
    = { DeviationUnitsIndex, StrokeLengthUnitIndex, ActDeadVolumeUnitsIndex, ActSpringRangeUnitsIndex,
          ActActiveAreaUnitsIndex, ValveStemDiameterUnitsIndex, PositionerPressureUnitsIndex, TemperatureUnitsIndex };
// Takes only the leading fields of the shared list, so a change of order there changes what this
// page shows.
constexpr SStoredPage Units { { UnitsFrame, UnitsRows::Table },
    { std::span(UnitsRows::Fields).first(UnitsRows::FourLines), UnitsOrder } };

constexpr char ActuatorFrame[] = R"(
page 449 267
group    -   6  48 440 213  "Actuator"
)";
// Each unit stands before the values measured in it, such as StrokeLengthUnitIndex before
// StrokeLengthValue.
constexpr std::uint32_t ActuatorOrder[] = { Trans1ActuatorMan, ActuatorMfgSize, ActBodyMaterial, ActSpringType,
    ActAirTo, ActuatorFunction, Trans1ValveType, ActActiveAreaUnitsIndex, ActDeadVolumeUnitsIndex,
    ActSpringRangeUnitsIndex, StrokeLengthUnitIndex, Func1IncreaseClose, Trans1ActuatorSerNum, ActActiveAreaValue,
    ActDeadVolumeValue, ActSpringRangeLower, ActSpringRangeUpper, StrokeLengthValue };
constexpr SStoredPage Actuator { { ActuatorFrame, ActuatorRows::Table, ActuatorRows::SeventhLine },
    { ActuatorRows::Fields, ActuatorOrder, ActuatorRows::SpringRange } };

constexpr std::uint32_t ValveOrder[] = { Trans1ValveMan, ValveBodySize, ValveBodyMaterial, ValveEndConnection,
    ValveFlowDirection, ValvePressureClass, ValveLeakClass, ValveTrimNumber, ValveTrimType, ValveTrimMaterial,
    ValveTrimPackagingStyle, ValveStemDiameterUnitsIndex, ValveTrimCharacteristics, ValveTag, Trans1ValveSerNum,
    ValveModel, ValveStemDiameterValue };
constexpr SStoredPage Valve { ValveRows::Table, { ValveRows::Fields, ValveOrder } };

// The page of the root has no parameters and no table. It takes the whole context only to be made
// like the others, and uses the controller alone.
struct CRootView final : CTextPage {
    CRootView(std::int32_t viewId, const SPageContext& context)
        : CTextPage(viewId, context.controller, QStringLiteral("OFFLINEUI_CHOOSE_PAGE"))
    {
    }
};

// Each parent must be a row itself, because the header of a stored page looks it up for the tip of
// its Back button. From 3002 the way back leads to 3001 and then to 3000, whose parent is 0 and
// whose button is therefore hidden.
constexpr SPageRow Pages[] = {
    { { 0, 0, "Y6 PA (offline)" }, MakeView<CRootView> },
    { { 3000, 0, "Configuration", "TT_COM_BN_CONFIGURATION" }, MakeView<CStoredMenu, ConfigurationMenu> },
    { { 3001, 3000, "Custom", "TT_COM_BN_CUSTOM" }, MakeView<CStoredMenu, CustomMenu> },
    { { 3002, 3001, "Positioner" }, MakeView<CStoredParameters, Positioner> },
    { { 3003, 3001, "Units" }, MakeView<CStoredParameters, Units> },
    { { 3004, 3000, "Information", "TT_COM_BN_INFORMATION" }, MakeView<CStoredMenu, InformationMenu> },
    { { 3006, 3004, "Actuator" }, MakeView<CStoredParameters, Actuator> },
    { { 3007, 3004, "Valve" }, MakeView<CStoredParameters, Valve> },
    { { 1508, 3004, "PB Information" }, MakeView<CStoredBusInformation> },
};

}

std::span<const SPageRow> GetPages() { return Pages; }

std::unique_ptr<CApplicationViewBase> MakePage(std::int32_t viewId, const SPageContext& context)
{
    const auto page = FindPage(GetPages(), viewId);
    return page ? page->make(viewId, context) : nullptr;
}

}
