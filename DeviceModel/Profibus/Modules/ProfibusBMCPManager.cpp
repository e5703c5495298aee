/*
 * Builds the byte block for the bus master and takes one apart again. The block has sixteen bytes
 * of slave data, then the parameterisation, the configuration and three table sections, each
 * section led by a two-byte length, high byte first. The constructor turns the GSD file into bytes
 * once, while user parameters and chosen modules are looked up anew at each call. Reading back
 * checks the whole text before it replaces kept bytes and raw values, and it relies on the same
 * parameter list as writing, so that both agree on the positions.
 */
#include "DeviceModel/Profibus/Modules/ProfibusBMCPManager.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Profibus/Gsd/GsdExtractor.h"
#include "DeviceModel/Profibus/Gsd/GsdNumbers.h"
#include "DeviceModel/Profibus/Modules/ProfibusModuleManager.h"

#include <algorithm>
#include <array>
#include <numeric>

namespace {

using Bytes = std::vector<std::uint8_t>;

constexpr std::size_t SlaveSize = 16;
constexpr std::size_t HeadSize = 12;
constexpr std::size_t LengthSize = 2; // of the length in front of a section; it counts itself

constexpr std::uint8_t LowByte(std::int64_t value) { return static_cast<std::uint8_t>(value); }

// Writes the high byte first: 0x1234 in two bytes becomes 12 34, and -2 becomes FF FE. Bits above
// the size are cut off. The size may be 8 at most, as the shift must stay below 64 bits.
void AppendNumber(Bytes& bytes, std::int64_t value, std::size_t size)
{
    for (std::size_t i = size; i > 0; --i)
        bytes.push_back(LowByte(value >> 8 * (i - 1)));
}

void AppendHex(Bytes& bytes, const _bstr_t& digits)
{
    const Bytes added = CConversions::to_byte_array(digits);
    bytes.insert(bytes.end(), added.begin(), added.end());
}

// Overwrites the first two bytes, so they must be there already as placeholders. 300 is 0x012C and
// becomes 01 2C; two bytes have room for 65535 at most.
void SetLength(Bytes& bytes, std::size_t length)
{
    bytes[0] = LowByte(static_cast<std::int64_t>(length >> 8));
    bytes[1] = LowByte(static_cast<std::int64_t>(length));
}

// Takes the section off the front. Empty when its length does not fit into what is left.
std::span<const std::uint8_t> TakeSection(std::span<const std::uint8_t>& rest)
{
    // With fewer than two bytes left the length counts as 0 and is refused below. The shortest
    // valid section is 00 02, which holds nothing but its length.
    const std::size_t length = rest.size() >= LengthSize ? std::size_t { rest[0] } << 8 | rest[1] : 0;
    if (length < LengthSize || length > rest.size())
        return {};
    // The section keeps its length bytes, so positions in it count from them. After a refusal the
    // rest has not moved.
    const std::span<const std::uint8_t> section = rest.first(length);
    rest = rest.subspan(length);
    return section;
}

// Floating-point types are left out because the values travel as plain integer bytes.
bool IsWholeNumber(EValueType type)
{
    return (IsNumberType(type) && type != EFloat && type != EDouble) || IsEnumType(type) || IsBitEnumType(type);
}

// The lowest bits of the keywords' values, the first one on top; null leaves its bit empty.
std::uint8_t ReadFlags(const CGsdExtractor& gsd, const std::array<const OLECHAR*, 8>& keywords)
{
    std::uint8_t flags = 0;
    // Eight rounds push the first keyword up to bit 7 and leave the last at bit 0. Only the lowest
    // bit of a value counts, so a 2 reads as not set.
    for (const OLECHAR* keyword : keywords)
        flags = LowByte(flags << 1 | (keyword != nullptr ? gsd.GetNumericValue(keyword) & 1 : 0));
    return flags;
}

// Bytes 0 and 1 stay free for the total length, which is known only when the whole part is put
// together. Bytes 3, 9 and 12 to 15 stay zero.
Bytes ReadSlaveData(const CGsdExtractor& gsd)
{
    constexpr std::uint8_t IsActive = 0x80;
    constexpr std::uint8_t MaxInputLength = 244;

    const std::uint8_t maxDiagnosisLength = LowByte(gsd.GetNumericValue(u"Max_Diag_Data_Len"));
    const std::int32_t responseTimeout = gsd.GetNumericValue(u"C1_Response_Timeout");
    Bytes bytes(SlaveSize);
    // The first keyword place is null to leave bit 7 to IsActive. With only Fail_Safe and
    // DPV1_Slave set, the byte is 0x80 + 0x20 + 0x08 = 0xA8.
    bytes[2] = IsActive
        | ReadFlags(gsd,
            { nullptr, nullptr, u"Fail_Safe", u"Publisher_supp", u"DPV1_Slave", u"DPV1_Data_Types",
                u"Extra_Alarm_SAP_supp", nullptr });
    bytes[4] = maxDiagnosisLength;
    // The subtraction is done in int, so a small length goes below zero instead of wrapping: 0
    // gives -6 and is raised to 4, 32 gives 26, and 244 gives 238 and is lowered to 64.
    bytes[5] = LowByte(std::clamp(maxDiagnosisLength - 6, 4, 64));
    bytes[6] = MaxInputLength;
    bytes[7] = LowByte(gsd.GetNumericValue(u"Diag_Update_Delay"));
    bytes[8] = LowByte(gsd.GetNumericValue(u"Alarm_Sequence_Mode_Count"));
    bytes[10] = LowByte(responseTimeout); // the one number here with its low byte first
    bytes[11] = LowByte(responseTimeout >> 8);
    return bytes;
}

// Must return exactly HeadSize bytes, since the user parameters are written behind them and looked
// for from there when a text is read.
Bytes ReadParameterisationHead(const CGsdExtractor& gsd)
{
    constexpr std::uint8_t MinStationDelay = 11;

    // Collects whole values; the mask further down keeps the lowest bit, so one supported service
    // or alarm is enough to set it.
    std::int32_t dpv1 = 0;
    for (const OLECHAR* keyword : { u"C1_Read_Write_supp", u"Diagnostic_Alarm_supp", u"Process_Alarm_supp",
             u"Pull_Plug_Alarm_supp", u"Status_Alarm_supp", u"Update_Alarm_supp", u"Manufacturer_Specific_Alarm_supp" })
        dpv1 |= gsd.GetNumericValue(keyword);

    Bytes bytes { 0, HeadSize };
    // Sync lands in bit 5 and freeze in bit 4: both supported give 3 << 4 = 0x30, sync alone 0x20.
    bytes.push_back(LowByte(
        (2 * std::int64_t { gsd.GetNumericValue(u"Sync_Mode_supp") } + gsd.GetNumericValue(u"Freeze_Mode_supp")) << 4));
    bytes.insert(bytes.end(), { 1, 1, MinStationDelay });
    AppendNumber(bytes, gsd.GetNumericValue(u"Ident_Number"), 2);
    bytes.push_back(0);
    bytes.push_back(LowByte((dpv1 & 1) << 7
        | ReadFlags(gsd, { nullptr, u"Fail_Safe", nullptr, nullptr, nullptr, u"WD_Base_1ms_supp", nullptr, nullptr })));
    bytes.push_back(ReadFlags(gsd,
        { u"Pull_Plug_Alarm_supp", u"Process_Alarm_supp", u"Diagnostic_Alarm_supp", u"Manufacturer_Specific_Alarm_supp",
            u"Status_Alarm_supp", u"Update_Alarm_supp", nullptr, u"Check_Cfg_Mode" }));
    // The last three keyword places are null because the low three bits hold the alarm count:
    // PrmCmd_supp with a count of 2 gives 0x82.
    bytes.push_back(LowByte(ReadFlags(gsd,
                                { u"PrmCmd_supp", nullptr, nullptr, u"Isochron_Mode_supp", u"Prm_Block_Structure_supp",
                                    nullptr, nullptr, nullptr })
        | (gsd.GetNumericValue(u"Alarm_Sequence_Mode_Count") & 7)));
    return bytes;
}

}

// The tables start as three sections of length 2, which hold only their own length. They change
// when a text is taken over.
CProfibusBMCPManager::CProfibusBMCPManager(
    const CGsdExtractor& gsd, const CProfibusModuleManager& modules, IVirtualMemory& userParameters)
    : m_modules(modules)
    , m_userParameters(userParameters)
    , m_slave(ReadSlaveData(gsd))
    , m_parameterisationHead(ReadParameterisationHead(gsd))
    , m_tables { 0, 2, 0, 2, 0, 2 }
{
}

// Writing and reading both walk this list, so a change to its filter or order moves the positions
// in both. A parameter of another type takes up no bytes at all.
std::vector<CPrimitiveParameter*> CProfibusBMCPManager::GetUserParameters() const
{
    std::vector<CPrimitiveParameter*> parameters;
    for (const std::uint32_t parameterId : m_modules.GetUserParameters()) {
        CPrimitiveParameter& parameter = m_userParameters.GetPrimitiveParameter(parameterId);
        if (IsWholeNumber(parameter.GetDataType()))
            parameters.push_back(&parameter);
    }
    return parameters;
}

CProfibusBMCPManager::Bytes CProfibusBMCPManager::MakeParameterisation() const
{
    Bytes bytes = m_parameterisationHead;
    // The value comes as a double and loses any fraction on its way to an integer. A value of 5
    // with a size of 2 adds 00 05.
    for (const CPrimitiveParameter* parameter : GetUserParameters())
        AppendNumber(
            bytes, static_cast<std::int64_t>(parameter->GetValueWrapper().GetAsDouble()), parameter->GetSize());
    for (const auto& [number, slot] : m_modules.GetSlots()) {
        const CProfibusModule* module = m_modules.FindSelectedModule(slot);
        // The constants of a module count only when it has a parameter length above zero; an empty
        // slot adds nothing.
        if (module == nullptr || module->parameterLength <= 0)
            continue;
        for (const auto& [key, value] : module->constants)
            AppendHex(bytes, ConfigToHex(value));
    }
    // Replaces the length from the head. Twelve head bytes, a two-byte parameter and three bytes
    // of constants make 17, thus 00 11.
    SetLength(bytes, bytes.size());
    return bytes;
}

// Slots without a module leave no gap. When none is chosen, the section is just 00 02.
CProfibusBMCPManager::Bytes CProfibusBMCPManager::MakeConfiguration() const
{
    Bytes bytes(LengthSize);
    for (const auto& [number, slot] : m_modules.GetSlots()) {
        if (const CProfibusModule* module = m_modules.FindSelectedModule(slot))
            AppendHex(bytes, module->configurationHex);
    }
    SetLength(bytes, bytes.size());
    return bytes;
}

// Works on a copy of the slave data, whose first two bytes take the length of everything. Without
// parameters and modules and with the initial tables, that is 16 + 12 + 2 + 6 = 36 bytes, or 72
// digits starting with 0024.
_bstr_t CProfibusBMCPManager::GetBusMasterConfigurationPart() const
{
    Bytes bytes = m_slave;
    for (const Bytes& section : { MakeParameterisation(), MakeConfiguration(), m_tables })
        bytes.insert(bytes.end(), section.begin(), section.end());
    SetLength(bytes, bytes.size());
    return CConversions::ToHexString(bytes.data(), bytes.size());
}

bool CProfibusBMCPManager::SetBusMasterConfigurationPart(const _bstr_t& text)
{
    constexpr const OLECHAR* Digits = u"0123456789abcdefABCDEF";
    // Ensures that the text consists of whole bytes and covers the slave data, so that the length
    // bytes and the subspan below exist.
    if (text.length() < 2 * SlaveSize || text.length() % 2 != 0
        || text.View().find_first_not_of(Digits) != text.View().npos)
        return false;
    const Bytes bytes = CConversions::to_byte_array(text);
    if ((std::size_t { bytes[0] } << 8 | bytes[1]) != bytes.size())
        return false;

    // The spans only point into the bytes and copy nothing, so the vector has to live until the
    // end of the method.
    std::span<const std::uint8_t> rest = std::span(bytes).subspan(SlaveSize);
    const std::span<const std::uint8_t> parameterisation = TakeSection(rest);
    const std::span<const std::uint8_t> configuration = TakeSection(rest);
    // Remembers the start of the tables, because the loop uses up the rest while it checks that
    // three sections follow.
    const std::span<const std::uint8_t> tables = rest;
    for (std::int32_t i = 0; i < 3; ++i) {
        if (TakeSection(rest).empty())
            return false;
    }
    const std::vector<CPrimitiveParameter*> parameters = GetUserParameters();
    // Head plus parameter sizes is the least that must be there: sizes of 2 and 1 need 12 + 3 = 15
    // bytes. More is accepted, since the constants of the modules follow; they are not read back.
    const std::size_t size = std::accumulate(parameters.begin(), parameters.end(), HeadSize,
        [](std::size_t sum, const CPrimitiveParameter* parameter) { return sum + parameter->GetSize(); });
    // A parameterisation that could not be taken has size 0 and fails the size test, so only the
    // configuration needs a test for emptiness.
    if (!rest.empty() || configuration.empty() || parameterisation.size() < size)
        return false;

    // Nothing is stored before this point, which is how a refused text leaves the old state alone.
    m_slave.assign(bytes.begin(), bytes.begin() + SlaveSize);
    m_parameterisationHead.assign(parameterisation.begin(), parameterisation.begin() + HeadSize);
    m_tables.assign(tables.begin(), tables.end());
    std::size_t position = HeadSize;
    for (const CPrimitiveParameter* parameter : parameters) {
        const auto value = parameterisation.subspan(position, parameter->GetSize());
        // The bytes are handed over in reverse, as the bus has the high byte first: 12 34 goes to
        // the store as 34 12.
        m_userParameters.SetRawValue(parameter->GetIdentifier(), Bytes(value.rbegin(), value.rend()));
        position += value.size();
    }
    return true;
}
