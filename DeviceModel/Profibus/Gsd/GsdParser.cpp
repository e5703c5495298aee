#include "DeviceModel/Profibus/Gsd/GsdParser.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DeviceModel/Profibus/Gsd/GsdNumbers.h"
#include "Platform/Text/Case.h"
#include "Platform/Text/Numbers.h"

#include <algorithm>
#include <array>
#include <stdexcept>

namespace {

// Files may leave these out.
constexpr const OLECHAR* Keywords[] = { u"FMS_supp", u"Redundancy", u"Repeater_Ctrl_Sig", u"24V_Pins",
    u"Master_Freeze_Mode_supp", u"Master_Sync_Mode_supp", u"Master_Fail_Safe_supp", u"Download_supp", u"Upload_supp",
    u"Act_Para_Brct_supp", u"Act_Param_supp", u"DPV1_Master", u"C1_Master_Read_Write_supp", u"Master_DPV1_Alarm_supp",
    u"Master_Extra_Alarm_SAP_supp", u"Isochron_Mode_Synchronised", u"DXB_Master_supp", u"X_Master_Prm_SAP_supp",
    u"Freeze_Mode_supp", u"Sync_Mode_supp", u"Auto_Baud_supp", u"Set_Slave_Add_supp", u"User_Prm_Data_Len",
    u"Modular_Station", u"Fail_Safe", u"Modul_Offset", u"Diag_Update_Delay", u"Fail_Safe_required",
    u"Jokerblock_Location", u"DPV1_Slave", u"C1_Read_Write_supp", u"C2_Read_Write_supp", u"C1_Read_Write_required",
    u"C2_Read_Write_required", u"Diagnostic_Alarm_supp", u"Process_Alarm_supp", u"Pull_Plug_Alarm_supp",
    u"Status_Alarm_supp", u"Update_Alarm_supp", u"Manufacturer_Specific_Alarm_supp", u"Extra_Alarm_SAP_supp",
    u"Alarm_Sequence_Mode_Count", u"Diagnostic_Alarm_required", u"Process_Alarm_required", u"Pull_Plug_Alarm_required",
    u"Status_Alarm_required", u"Update_Alarm_required", u"Manufacturer_Specific_Alarm_required", u"WD_Base_1ms_supp",
    u"Check_Cfg_Mode", u"Publisher_supp", u"Subscriber_supp", u"DXB_Subscribertable_Block_Location",
    u"Isochron_Mode_supp", u"Isochron_Mode_required", u"X_Prm_SAP_supp" };

constexpr std::int32_t MaxSlotCount = 254; // slots are numbered with one byte on the bus
constexpr std::size_t MaxChoiceCount = 65536; // of modules, in all slots

[[noreturn]] void Refuse() { throw std::runtime_error("Misplaced line in a GSD file"); }

void RefuseUnless(bool condition)
{
    if (!condition)
        Refuse();
}

bool BeginsWith(std::u16string_view line, std::u16string_view keyword)
{
    return Platform::CompareIgnoringCase(line.substr(0, keyword.size()), keyword) == 0;
}

bool IsKeyword(std::u16string_view key, std::u16string_view keyword)
{
    return Platform::CompareIgnoringCase(key, keyword) == 0;
}

bool ContainsIgnoringCase(std::u16string_view text, std::u16string_view part)
{
    const auto isSame
        = [](char16_t left, char16_t right) { return Platform::ToLowerAscii(left) == Platform::ToLowerAscii(right); };
    return !std::ranges::search(text, part, isSame).empty();
}

// "3" of "Text(3)".
std::u16string_view GetTextInParentheses(std::u16string_view key)
{
    const std::size_t start = key.find(u'(');
    if (start == key.npos)
        return {};
    return key.substr(start + 1, key.find(u')', start) - start - 1);
}

// A number that other characters may follow.
std::int32_t ParseNumberPrefix(std::u16string_view text)
{
    const std::int32_t number = ParseInt32(text, 10).value;
    CheckGsdNumber(number);
    return number;
}

std::u16string_view StripQuotes(std::u16string_view text)
{
    if (text.starts_with(u'"'))
        text.remove_prefix(1);
    if (text.ends_with(u'"'))
        text.remove_suffix(1);
    return text;
}

struct SQuotedName {
    bool isFound;
    std::u16string_view name;
    std::u16string_view rest; // the whole text when there is none
};

SQuotedName SplitQuotedName(std::u16string_view text)
{
    const std::size_t start = text.find(u'"');
    const std::size_t end = start != text.npos ? text.find(u'"', start + 1) : text.npos;
    if (end == text.npos)
        return { false, {}, text };
    return { true, text.substr(start + 1, end - start - 1), text.substr(end + 1) };
}

// "1-3" or "1,2,3".
std::vector<std::int32_t> ParseModuleNumbers(std::u16string_view text)
{
    std::vector<std::int32_t> numbers;
    if (const std::size_t dash = text.find(u'-', 1); dash != text.npos) {
        const std::int32_t last = ParseInteger(TrimSpaces(text.substr(dash + 1)));
        for (std::int32_t number = ParseInteger(TrimSpaces(text.substr(0, dash))); number <= last; ++number)
            numbers.push_back(number);
        return numbers;
    }
    for (bool isLast = false; !isLast;) {
        isLast = text.find(u',') == text.npos;
        const auto [item, rest] = SplitAt(text, u',');
        numbers.push_back(ParseInteger(item));
        text = rest;
    }
    return numbers;
}

// What is missing of the text is missing of the slot.
CProfibusModuleSlot ParseSlotValue(std::u16string_view text)
{
    const SQuotedName quoted = SplitQuotedName(text);
    const std::u16string_view rest = TrimSpaces(quoted.rest);
    if (!quoted.isFound || rest.find(u' ') == rest.npos)
        return {};
    const auto [selected, possible] = SplitAt(rest, u' ');
    return { quoted.name, ParseModuleNumbers(possible), ParseInteger(selected) };
}

}

CGsdParser::CGsdParser(CGsdFile& file)
    : m_file(file)
{
    for (const OLECHAR* keyword : Keywords)
        m_file.numbers[keyword] = 0;
    m_file.numbers[u"Alarm_Type_Mode_supp"] = 1;
    m_file.numbers[u"Max_Module"] = 1;
}

void CGsdParser::ReadLine(std::u16string_view line)
{
    // Without its comment; what separates its words may be a tab.
    std::u16string statementPart;
    bool isInQuotes = false;
    for (const char16_t character : line) {
        if (character == u';' && !isInQuotes)
            break;
        isInQuotes ^= character == u'"';
        statementPart += character == u'\t' && !isInQuotes ? u' ' : character;
    }
    line = statementPart;
    line.remove_prefix(std::min(line.find_first_not_of(u"\f\r "), line.size()));
    const std::size_t backslash = line.find(u'\\');
    line = line.substr(0, backslash);
    if (line.empty())
        return;
    m_statement += line;
    if (backslash != line.npos)
        return;
    const std::u16string statement = std::exchange(m_statement, {});
    if (statement.find(u'=') == statement.npos) {
        ParseStatement(TrimSpaces(statement));
        return;
    }
    const auto [key, value] = SplitAt(statement, u'=');
    ParseStatement(std::u16string(key).append(u"=").append(value));
}

void CGsdParser::ParseStatement(std::u16string_view line)
{
    if (BeginsWith(line, u"PrmText") || m_prmText)
        ParsePrmText(line);
    else if (BeginsWith(line, u"ExtUserPrmData") || m_extUserPrmData)
        ParseExtUserPrmData(line);
    else if (BeginsWith(line, u"SlotDefinition"))
        RefuseUnless(!std::exchange(m_isInSlots, true));
    else if (m_isInSlots)
        ParseSlot(line);
    else if (BeginsWith(line, u"Module"))
        BeginModule(line);
    else if (m_module)
        ParseModule(line);
    else if (line.find(u'=') != line.npos)
        StoreValue(line);
}

void CGsdParser::ParsePrmText(std::u16string_view line)
{
    const auto [key, value] = SplitAt(line, u'=');
    if (BeginsWith(line, u"PrmText")) {
        RefuseUnless(!m_prmText && line.find(u'=') != line.npos);
        m_prmText.emplace(ParseInteger(value), CPrmText());
        return;
    }
    if (BeginsWith(line, u"EndPrmText")) {
        m_file.prmTexts.insert(std::move(*m_prmText));
        m_prmText.reset();
        return;
    }
    const std::u16string_view number = GetTextInParentheses(key);
    RefuseUnless(line.find(u'=') != line.npos && BeginsWith(key, u"Text") && !number.empty());
    m_prmText->second.emplace(ParseInt32(number, 10).value, StripQuotes(value));
}

void CGsdParser::ParseExtUserPrmData(std::u16string_view line)
{
    const auto [key, value] = SplitAt(line, u'=');
    if (BeginsWith(line, u"ExtUserPrmData")) {
        const auto [number, name] = SplitAt(value, u' ');
        RefuseUnless(!m_extUserPrmData && !name.empty());
        m_extUserPrmData.emplace(ParseInteger(number), CExtUserPrmData()).second.name = name;
        return;
    }
    CExtUserPrmData& data = m_extUserPrmData->second;
    if (BeginsWith(line, u"EndExtUserPrmData")) {
        m_file.extUserPrmData.insert(std::move(*m_extUserPrmData));
        m_extUserPrmData.reset();
    } else if (IsKeyword(key, u"Prm_Text_Ref")) {
        data.textReference = ParseInteger(value);
    } else if (IsKeyword(key, u"Changeable")) {
        data.changeable = value;
    } else if (IsKeyword(key, u"Visible")) {
        data.visible = value;
    } else {
        const auto [dataType, rest] = SplitAt(line, u' ');
        RefuseUnless(!rest.empty());
        const auto [defaultValue, allowedValues] = SplitAt(rest, u' ');
        data.dataType = dataType;
        data.defaultValue = defaultValue;
        data.allowedValues = allowedValues.empty() ? rest : allowedValues;
    }
}

void CGsdParser::ParseSlot(std::u16string_view line)
{
    if (BeginsWith(line, u"EndSlotDefinition")) {
        m_isInSlots = false;
        return;
    }
    const auto [key, value] = SplitAt(line, u'=');
    const std::u16string_view number = GetTextInParentheses(key);
    RefuseUnless(!value.empty() && BeginsWith(key, u"Slot") && !number.empty());
    AddSlot(ParseInteger(number), ParseSlotValue(value));
}

void CGsdParser::AddSlot(std::int32_t number, CProfibusModuleSlot slot)
{
    m_choiceCount += slot.possibleModules.size();
    RefuseUnless(m_choiceCount <= MaxChoiceCount);
    m_file.slots.emplace(number, std::move(slot));
    RefuseUnless(m_file.slots.size() <= MaxSlotCount);
}

void CGsdParser::BeginModule(std::u16string_view line)
{
    RefuseUnless(!m_module);
    const SQuotedName quoted = SplitQuotedName(line);
    CProfibusModule& module = m_module.emplace().module;
    module.name = quoted.name;
    module.configurationText = quoted.rest;
    module.configurationHex = ConfigToHex(quoted.rest);
    ++m_moduleNumber;
}

void CGsdParser::ParseModule(std::u16string_view line)
{
    CProfibusModule& module = m_module->module;
    const bool isAssignment = line.find(u'=') != line.npos;
    const auto [key, value] = SplitAt(line, u'=');
    if (BeginsWith(line, u"EndModule")) {
        m_file.modules.emplace(m_moduleNumber, std::move(module));
        m_module.reset();
    } else if (std::exchange(m_module->expectsNumber, false)) {
        if (!isAssignment)
            m_moduleNumber = ParseNumberPrefix(line);
    } else if (BeginsWith(line, u"Ext_Module_Prm_Data_Len")) {
        RefuseUnless(isAssignment);
        module.parameterLength = ParseInteger(value);
    } else if (BeginsWith(line, u"Ext_User_Prm_Data_Const(")) {
        RefuseUnless(isAssignment);
        ConfigToHex(value); // or it could not be sent
        module.constants[key] = value;
    }
}

void CGsdParser::StoreValue(std::u16string_view line)
{
    const auto [key, value] = SplitAt(line, u'=');
    if (value.starts_with(u'"')) {
        m_file.texts[key] = StripQuotes(value);
        return;
    }
    for (const OLECHAR* part : { u"Ext_User_Prm_Data_Const(", u"User_Prm_Data=", u"Ext_User_Prm_Data_Ref(" }) {
        if (ContainsIgnoringCase(line, part)) {
            m_file.userParameterData[key] = value;
            return;
        }
    }
    const bool isHexadecimal = value.find(u"0x") != value.npos;
    m_file.numbers[key] = ParseInt32(value, isHexadecimal ? 16 : 10).value;
}

std::int32_t CGsdParser::FindOrAddEmptyModule()
{
    const auto isEmpty = [](const auto& entry) { return entry.second.configurationHex == u"00"; };
    const auto found = std::find_if(m_file.modules.rbegin(), m_file.modules.rend(), isEmpty);
    if (found != m_file.modules.rend())
        return found->first;
    CProfibusModule& module = m_file.modules[NoModule];
    module.name = u"<Empty>";
    module.configurationText = u"0x00";
    module.configurationHex = u"00";
    return NoModule;
}

void CGsdParser::Finish()
{
    const std::int32_t emptyModule = FindOrAddEmptyModule();
    if (!m_file.slots.empty())
        return;
    const std::int32_t slotCount = m_file.numbers[u"Max_Module"];
    RefuseUnless(slotCount <= MaxSlotCount);
    CProfibusModuleSlot slot;
    slot.selectedModule = emptyModule;
    for (const auto& [number, module] : m_file.modules)
        slot.possibleModules.push_back(number);
    for (std::int32_t number = 1; number <= slotCount; ++number) {
        slot.name = u"Slot " + CConversions::ToString(number);
        AddSlot(number, slot);
    }
}
