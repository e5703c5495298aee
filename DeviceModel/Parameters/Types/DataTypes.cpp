#include "DeviceModel/Parameters/Types/DataTypes.h"

#include <algorithm>
#include <array>

namespace {

struct STypeName {
    EValueType type;
    const OLECHAR* name;
};

constexpr STypeName TypeNames[] = {
    { EUInt8, u"EUInt8" },
    { EUInt16, u"EUInt16" },
    { EUInt24, u"EUInt24" },
    { EUInt32, u"EUInt32" },
    { EUInt40, u"EUInt40" },
    { EUInt48, u"EUInt48" },
    { EUInt56, u"EUInt56" },
    { EUInt64, u"EUInt64" },
    { EInt8, u"EInt8" },
    { EInt16, u"EInt16" },
    { EInt24, u"EInt24" },
    { EInt32, u"EInt32" },
    { EInt40, u"EInt40" },
    { EInt48, u"EInt48" },
    { EInt56, u"EInt56" },
    { EInt64, u"EInt64" },
    { EIndex8, u"EIndex8" },
    { EIndex16, u"EIndex16" },
    { EIndex24, u"EIndex24" },
    { EIndex32, u"EIndex32" },
    { EFloat, u"EFloat" },
    { EDouble, u"EDouble" },
    { EEnum8, u"EEnum8" },
    { EEnum16, u"EEnum16" },
    { EEnum24, u"EEnum24" },
    { EEnum32, u"EEnum32" },
    { EBitEnum8, u"EBitEnum8" },
    { EBitEnum16, u"EBitEnum16" },
    { EBitEnum24, u"EBitEnum24" },
    { EBitEnum32, u"EBitEnum32" },
    { EPackedAscii, u"EPackedAscii" },
    { EAscii, u"EAscii" },
    { EBitString, u"EBitString" },
    { EOctetString, u"EOctetString" },
    { EDate, u"EDate" },
    { ETime, u"ETime" },
    { ECustomDate, u"ECustomDate" },
    { EFFVisible, u"EFFVisible" },
    { EFFTimeValue, u"EFFTimeValue" },
    { EFFDateAndTime, u"EFFDateAndTime" },
    { EFFDuration, u"EFFDuration" },
    { EFFValueArray, u"EFFValueArray" },
    { EBoolean, u"EBoolean" },
};

}

_bstr_t DataTypeToString(std::int32_t type)
{
    const auto found = std::ranges::find(TypeNames, type, [](const STypeName& row) { return std::int32_t(row.type); });
    return found != std::end(TypeNames) ? found->name : u"EUnknownValueType";
}
