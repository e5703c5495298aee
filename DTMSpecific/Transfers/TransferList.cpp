/*
 * Builds the ordered list of parameter ids for one transfer. The valve type in the given store
 * decides whether LeverLength leads the list, a download adds entries that an upload leaves out,
 * and table points are added only when UsesTable says so. The fixed block DeviceDescription closes
 * the list in both directions. The list is a snapshot: values that change in the store afterwards
 * do not alter it.
 */
#include "DTMSpecific/Transfers/TransferList.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DTMSpecific/Parameters/TablePoints.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"

using namespace ParameterId;

namespace {

// Units come before the values that they belong to.
constexpr EParameterId DeviceDescription[] = { TravelControlHigh, TravelControlLow, LanguageCode, DeviationUnitsIndex,
    StrokeLengthUnitIndex, ActDeadVolumeUnitsIndex, ActSpringRangeUnitsIndex, ActActiveAreaUnitsIndex,
    ValveStemDiameterUnitsIndex, PositionerPressureUnitsIndex, TemperatureUnitsIndex, Trans1ActuatorMan,
    ActuatorMfgSize, ActBodyMaterial, ActSpringType, ActAirTo, ActuatorFunction, Trans1ActuatorSerNum,
    ActActiveAreaValue, ActActiveAreaUnitsIndex, ActDeadVolumeValue, ActDeadVolumeUnitsIndex, ActSpringRangeLower,
    ActSpringRangeUpper, ActSpringRangeUnitsIndex, StrokeLengthValue, StrokeLengthUnitIndex, Trans1ValveType,
    Func1IncreaseClose, ValveTag, Trans1ValveSerNum, Trans1ValveMan, ValveModel, ValveBodySize, ValveBodyMaterial,
    ValveEndConnection, ValveFlowDirection, ValvePressureClass, ValveLeakClass, ValveTrimNumber, ValveTrimType,
    ValveTrimMaterial, ValveTrimPackagingStyle, ValveStemDiameterValue, ValveTrimCharacteristics };

}

std::vector<std::uint32_t> ListDataSet(const IVirtualMemory& parameters, ETransferDirection direction)
{
    const bool isDownload = direction == ETransferDirection::Download;
    std::vector<std::uint32_t> list;
    constexpr std::uint8_t LinearValve = 0;
    // Must be known in the store before the call, although Trans1ValveType is itself among the
    // parameters listed.
    if (parameters.GetPrimitiveParameter(Trans1ValveType).GetValueWrapper().GetUInt8() == LinearValve)
        list.push_back(LeverLength);
    list.insert(list.end(), { Trans1SetpCutoffDec, Trans1SetpCutoffInc, Trans1ActuatorAction });
    if (isDownload)
        list.push_back(Trans1TotalValveTravelLimit);
    list.insert(list.end(), { Trans1TravelLimitLowerValue, Trans1TravelLimitUpperValue, Trans1ValveType });
    if (UsesTable(parameters)) {
        if (isDownload)
            list.push_back(Trans1TabActualNumber);
        // The count comes from the same store; 3 adds GetTableX(0) to GetTableX(2), and 0 adds
        // nothing.
        const std::uint32_t pointCount = CountTablePoints(parameters);
        for (std::uint32_t point = 0; point < pointCount; ++point)
            list.push_back(GetTableX(point)); // the y value travels with it
    }
    // Brings Trans1ValveType a second time, and StrokeLengthUnitIndex both ahead of its value and
    // behind it, so an id does not mark one position.
    list.insert(list.end(), std::begin(DeviceDescription), std::end(DeviceDescription));
    return list;
}
