#include "DTMSpecific/Parameters/TablePoints.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"

#include <algorithm>

using namespace ParameterId;

bool UsesTable(const IVirtualMemory& parameters)
{
    constexpr std::uint8_t TableCharacteristic = 1;
    return parameters.GetPrimitiveParameter(Trans1LinType).GetValueWrapper().GetUInt8() == TableCharacteristic;
}

std::uint32_t CountTablePoints(const IVirtualMemory& parameters)
{
    constexpr std::uint32_t Sizes[] = { 3, 5, 9, 17, TablePointCount };
    const std::uint32_t wanted = parameters.GetPrimitiveParameter(Trans1TabActualNumber).GetValueWrapper().GetUInt8();
    const auto* size = std::ranges::lower_bound(Sizes, wanted);
    return size != std::end(Sizes) ? *size : TablePointCount;
}
