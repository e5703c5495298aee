#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>

// How a value is stored and shown. The numbers stand in the device's description; some have no parameter class.
enum EValueType : std::uint8_t {
    EUInt8 = 10,
    EUInt16,
    EUInt24,
    EUInt32,
    EUInt40,
    EUInt48,
    EUInt56,
    EUInt64,
    EInt8 = 18,
    EInt16,
    EInt24,
    EInt32,
    EInt40,
    EInt48,
    EInt56,
    EInt64,
    EIndex8 = 40,
    EIndex16,
    EIndex24,
    EIndex32,
    EFloat = 50,
    EDouble,
    EEnum8 = 60,
    EEnum16,
    EEnum24,
    EEnum32,
    EBitEnum8 = 70,
    EBitEnum16,
    EBitEnum24,
    EBitEnum32,
    EPackedAscii = 80,
    EAscii,
    EBitString,
    EOctetString,
    EDate = 90,
    ETime,
    ECustomDate,
    EFFVisible = 100,
    EFFTimeValue,
    EFFDateAndTime,
    EFFDuration,
    EFFValueArray,
    EBoolean = 110
};

// The enumerator's name, "EUnknownValueType" for any other number.
_bstr_t DataTypeToString(std::int32_t type);

constexpr bool IsNumberType(EValueType type)
{
    return (type >= EUInt8 && type <= EUInt32) || (type >= EInt8 && type <= EInt32) || type == EFloat
        || type == EDouble;
}
constexpr bool IsEnumType(EValueType type) { return type >= EEnum8 && type <= EEnum32; }
constexpr bool IsBitEnumType(EValueType type) { return type >= EBitEnum8 && type <= EBitEnum32; }
constexpr bool IsStringType(EValueType type) { return type >= EPackedAscii && type <= EOctetString; }
