#include "DeviceModel/Parameters/Types/ValueWrapper.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/Types/TextCoding.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <stdexcept>
#include <type_traits>

namespace {

// The typed getters and setters that a type has.
enum EAccess : std::uint32_t {
    AsUInt8 = 0x01,
    AsInt8 = 0x02,
    AsUInt16 = 0x04,
    AsInt16 = 0x08,
    AsUInt32 = 0x10,
    AsInt32 = 0x20,
    AsFloat = 0x40,
    AsDouble = 0x80
};

constexpr double LowestFloat = std::numeric_limits<float>::lowest();
constexpr double HighestFloat = std::numeric_limits<float>::max();
constexpr double LowestDouble = std::numeric_limits<double>::lowest();
constexpr double HighestDouble = std::numeric_limits<double>::max();

}

struct SValueForm {
    EValueType type;
    std::uint32_t size; // 0: given at creation
    double minimum;
    double maximum;
    std::uint32_t getters;
    std::uint32_t setters;

    bool IsReal() const { return type == EFloat || type == EDouble; }
};

namespace {

constexpr SValueForm Forms[] = {
    { EUInt8, 1, 0, 0xFF, AsUInt8 | AsUInt16 | AsUInt32 | AsInt32, AsUInt8 | AsInt8 | AsUInt32 },
    { EUInt16, 2, 0, 0xFFFF, AsUInt16 | AsUInt32, AsUInt16 | AsUInt8 | AsInt8 },
    { EUInt24, 3, 0, 0xFFFFFF, AsUInt32, AsUInt32 | AsUInt16 | AsUInt8 | AsInt8 },
    { EUInt32, 4, 0, 0xFFFFFFFF, AsUInt32, AsUInt32 | AsUInt16 | AsUInt8 | AsInt8 },
    { EInt8, 1, -0x80, 0x7F, AsInt8 | AsInt16 | AsInt32, AsInt8 | AsInt32 },
    { EInt16, 2, -0x8000, 0x7FFF, AsInt16 | AsInt32, AsInt16 | AsInt8 | AsUInt8 },
    { EInt24, 3, -0x800000, 0x7FFFFF, AsInt32, AsInt32 | AsInt16 | AsInt8 },
    { EInt32, 4, -0x80000000LL, 0x7FFFFFFF, AsInt32, AsInt32 | AsInt16 | AsInt8 | AsUInt16 | AsUInt8 },
    { EFloat, 4, LowestFloat, HighestFloat, AsFloat, AsFloat | AsInt16 | AsInt8 | AsUInt8 },
    { EDouble, 8, LowestDouble, HighestDouble, 0, AsDouble | AsFloat | AsInt16 | AsInt8 | AsUInt8 },
    { EPackedAscii, 0, 0, 0, 0, 0 },
    { EAscii, 0, 0, 0, 0, 0 },
    { EBitString, 0, 0, 0, 0, 0 },
    { EOctetString, 0, 0, 0, 0, 0 },
    { ETime, 6, 0, 0, 0, 0 },
};

const SValueForm& FindForm(EValueType type)
{
    if (IsEnumType(type))
        type = static_cast<EValueType>(EUInt8 + (type - EEnum8));
    else if (IsBitEnumType(type))
        type = static_cast<EValueType>(EUInt8 + (type - EBitEnum8));
    const auto found = std::ranges::find(Forms, type, &SValueForm::type);
    if (found == std::end(Forms))
        throw std::invalid_argument("There are no values of this type");
    return *found;
}

void Require(bool isSupported)
{
    if (!isSupported)
        throw std::runtime_error("The value has no such operation");
}

[[noreturn]] void ThrowOutOfRange()
{
    throw std::range_error(GetLanguageText(u"EDMERROR_ENGINEERING_VALUE_OUT_OF_RANGE").ToAnsi());
}

constexpr std::uint32_t MillisecondsSize = 4;
constexpr std::uint32_t DaysSize = 2;

}

SValueLimits GetValueLimits(EValueType type)
{
    const SValueForm& form = FindForm(type);
    return { form.minimum, form.maximum };
}

CValueWrapper::CValueWrapper(IVirtualMemory& store, std::uint32_t parameterId, EValueType type, std::uint32_t size)
    : m_store(store)
    , m_parameterId(parameterId)
    , m_size(FindForm(type).size != 0 ? FindForm(type).size : size)
    , m_offset(static_cast<std::uint32_t>(store.GetBuffer(false).AppendZeros(m_size)))
    , m_form(static_cast<std::uint8_t>(&FindForm(type) - Forms))
{
}

const SValueForm& CValueWrapper::GetForm() const { return Forms[m_form]; }

bool CValueWrapper::IsNumeric() const { return GetForm().maximum != 0; }

std::span<const std::uint8_t> CValueWrapper::GetRawData() const
{
    return std::as_const(m_store.GetBuffer(false)).GetBytes(m_offset, m_size);
}

void CValueWrapper::SetRawData(std::span<const std::uint8_t> bytes)
{
    if (bytes.size() != m_size)
        throw std::invalid_argument("The value needs another number of bytes");
    const auto working = m_store.GetBuffer(true).GetBytes(m_offset, m_size);
    const auto committed = m_store.GetBuffer(false).GetBytes(m_offset, m_size);
    std::ranges::copy(bytes, working.begin());
    std::ranges::copy(bytes, committed.begin());
}

bool CValueWrapper::IsEqual(const CValueWrapper& other) const
{
    return std::ranges::equal(GetRawData(), other.GetRawData());
}

bool CValueWrapper::IsEqualToBuffer(const CBinaryBuffer& buffer) const
{
    return std::ranges::equal(GetRawData(), buffer.GetBytes(m_offset, m_size));
}

void CValueWrapper::CopyToBuffer(CBinaryBuffer& buffer) const
{
    std::ranges::copy(GetRawData(), buffer.GetBytes(m_offset, m_size).begin());
}

bool CValueWrapper::IsUnchanged() const { return IsEqualToBuffer(m_store.GetBuffer(true)); }

_bstr_t CValueWrapper::ToText() const
{
    if (GetForm().type == ETime)
        return CConversions::ToString(GetTimeMilliseconds()) + u"-"
            + CConversions::ToString(std::uint32_t(GetTimeDays()));
    if (GetForm().IsReal())
        return CConversions::ToString(ReadReal());
    if (IsNumeric())
        return CConversions::ToString(ReadInteger());
    return DecodeText(GetForm().type, std::as_const(m_store.GetBuffer(true)).GetBytes(m_offset, m_size));
}

void CValueWrapper::SetText(const _bstr_t& text)
{
    Require(IsStringType(GetForm().type));
    // A short text stands for the padded one.
    std::u16string value(text.View());
    if (GetForm().type == EPackedAscii)
        value.resize(m_size / 3 * 4, u' ');
    if (ToText().View() == value)
        return;
    const std::vector<std::uint8_t> bytes = EncodeText(GetForm().type, value, m_size);
    std::ranges::copy(bytes, m_store.GetBuffer(true).GetBytes(m_offset, m_size).begin());
    if (GetForm().type != EAscii) // never reported, which the callers of the store are used to
        m_store.CommitValueChange(m_parameterId);
}

std::uint64_t CValueWrapper::ReadBits(std::uint32_t position, std::uint32_t size) const
{
    return m_store.GetBuffer(true).ReadNumber(m_offset + position, size);
}

void CValueWrapper::WriteBits(std::uint64_t bits, std::uint32_t position, std::uint32_t size)
{
    CBinaryBuffer& buffer = m_store.GetBuffer(true);
    buffer.GetBytes(m_offset, m_size); // a buffer that lacks the value does not grow for it
    buffer.WriteNumber(bits, m_offset + position, size);
    m_store.CommitValueChange(m_parameterId);
}

std::int64_t CValueWrapper::ReadInteger() const
{
    const std::uint64_t bits = ReadBits(0, m_size);
    const std::uint32_t unused = 64 - 8 * m_size;
    return GetForm().minimum < 0 ? static_cast<std::int64_t>(bits << unused) >> unused
                                 : static_cast<std::int64_t>(bits);
}

double CValueWrapper::ReadReal() const
{
    const std::uint64_t bits = ReadBits(0, m_size);
    return GetForm().type == EFloat ? std::bit_cast<float>(static_cast<std::uint32_t>(bits))
                                    : std::bit_cast<double>(bits);
}

template <class Number> Number CValueWrapper::Get(std::uint32_t access) const
{
    Require((GetForm().getters & access) != 0);
    if constexpr (std::is_floating_point_v<Number>)
        return static_cast<Number>(ReadReal());
    else
        return static_cast<Number>(ReadInteger());
}

std::uint8_t CValueWrapper::GetUInt8() const { return Get<std::uint8_t>(AsUInt8); }
std::int8_t CValueWrapper::GetInt8() const { return Get<std::int8_t>(AsInt8); }
std::uint16_t CValueWrapper::GetUInt16() const { return Get<std::uint16_t>(AsUInt16); }
std::int16_t CValueWrapper::GetInt16() const { return Get<std::int16_t>(AsInt16); }
std::uint32_t CValueWrapper::GetUInt32() const { return Get<std::uint32_t>(AsUInt32); }
std::int32_t CValueWrapper::GetInt32() const { return Get<std::int32_t>(AsInt32); }
float CValueWrapper::GetFloat() const { return Get<float>(AsFloat); }

double CValueWrapper::GetAsDouble() const
{
    Require(IsNumeric());
    return GetForm().IsReal() ? ReadReal() : static_cast<double>(ReadInteger());
}

template <class Number> void CValueWrapper::Set(std::uint32_t access, Number value)
{
    Require((GetForm().setters & access) != 0);
    if (GetForm().IsReal())
        StoreReal(value);
    else
        StoreInteger(static_cast<std::int64_t>(value));
}

void CValueWrapper::SetUInt8(std::uint8_t value) { Set(AsUInt8, value); }
void CValueWrapper::SetInt8(std::int8_t value) { Set(AsInt8, value); }
void CValueWrapper::SetUInt16(std::uint16_t value) { Set(AsUInt16, value); }
void CValueWrapper::SetInt16(std::int16_t value) { Set(AsInt16, value); }
void CValueWrapper::SetUInt32(std::uint32_t value) { Set(AsUInt32, value); }
void CValueWrapper::SetInt32(std::int32_t value) { Set(AsInt32, value); }
void CValueWrapper::SetFloat(float value) { Set(AsFloat, value); }
void CValueWrapper::SetDouble(double value) { Set(AsDouble, value); }

void CValueWrapper::SetAsDouble(double value)
{
    Require(IsNumeric());
    if (!GetForm().IsReal())
        value = std::trunc(value);
    if (std::isfinite(value) ? value < GetForm().minimum || value > GetForm().maximum : !GetForm().IsReal())
        ThrowOutOfRange();
    if (GetForm().IsReal())
        StoreReal(value);
    else
        StoreInteger(static_cast<std::int64_t>(value));
}

double CValueWrapper::GetMinimum() const { return GetForm().minimum; }
double CValueWrapper::GetMaximum() const { return GetForm().maximum; }

void CValueWrapper::StoreInteger(std::int64_t value)
{
    const double number = static_cast<double>(value);
    if (number < GetForm().minimum || number > GetForm().maximum) {
        if (GetForm().type == EInt8 || (GetForm().minimum == 0 && value < 0))
            return;
        if (GetForm().type == EInt24)
            throw std::range_error("Int32 used for Int24Parameters is bigger than INT24_MAX");
        ThrowOutOfRange();
    }
    if (value != ReadInteger())
        WriteBits(static_cast<std::uint64_t>(value), 0, m_size);
}

void CValueWrapper::StoreReal(double value)
{
    const bool isFloat = GetForm().type == EFloat;
    if (isFloat)
        value = static_cast<float>(value);
    if (value != ReadReal())
        WriteBits(
            isFloat ? std::bit_cast<std::uint32_t>(static_cast<float>(value)) : std::bit_cast<std::uint64_t>(value), 0,
            m_size);
}

std::uint32_t CValueWrapper::GetTimeMilliseconds() const
{
    Require(GetForm().type == ETime);
    return static_cast<std::uint32_t>(ReadBits(0, MillisecondsSize));
}

void CValueWrapper::SetTimeMilliseconds(std::uint32_t value)
{
    Require(GetForm().type == ETime);
    WriteBits(value, 0, MillisecondsSize);
}

std::uint16_t CValueWrapper::GetTimeDays() const
{
    Require(GetForm().type == ETime);
    return static_cast<std::uint16_t>(ReadBits(MillisecondsSize, DaysSize));
}

void CValueWrapper::SetTimeDays(std::uint16_t value)
{
    Require(GetForm().type == ETime);
    WriteBits(value, MillisecondsSize, DaysSize);
}
