/*
 * Reads what only one kind of parameter has. Each ReadDetails is called by
 * CParameterDescriptor::Read once the common fields are set, and replaces its members completely,
 * because the same object is read again at each reload. Bad numbers are treated differently: the
 * string length and the choices absorb the failure and keep what they have, while the list of bits
 * lets the exception pass through Read to whoever asked for the parameter.
 */
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Control/GlobalUtilities.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <string>

namespace {

// The values that match a text; none when it is a different one.
SDateOrTime ReadDateOrTime(EValueType type, const std::string& text)
{
    // Nine places serve the longest format. A text that breaks off fills only some of them, so the
    // count that sscanf returns decides, not the contents.
    long long n[9] = {};
    const char* value = text.c_str();
    switch (type) {
    case EValueType::Date:
        // "2024-03-07" gives year 2024, month 3, day 7. "2024-03" yields two numbers only and
        // falls through to the defaults.
        if (std::sscanf(value, "%4lld-%2lld-%2lld", &n[0], &n[1], &n[2]) == 3)
            return { .year = std::uint16_t(n[0]), .month = std::uint8_t(n[1]), .day = std::uint8_t(n[2]) };
        break;
    case EValueType::Time:
    case EValueType::FFDuration:
        // Milliseconds of the day, then days: "3600000-2" is one hour and day 2. Eleven characters
        // hold a 32-bit number with its sign.
        if (std::sscanf(value, "%11lld-%11lld", &n[0], &n[1]) == 2)
            return { .milliseconds = std::int32_t(n[0]), .days = std::int32_t(n[1]) };
        break;
    case EValueType::FFTimeValue:
        // Needs no check: strtoll gives 0 for a text that does not start with a number, which is
        // also the default.
        return { .timeValue = std::strtoll(value, nullptr, 10) };
    case EValueType::FFDateAndTime:
        // "2024-03-07 13:05:09.250 1 0" fills all nine. The milliseconds are those of the second
        // here, 250, and not of the whole day as with Time.
        if (std::sscanf(value, "%4lld-%2lld-%2lld %2lld:%2lld:%2lld.%3lld %1lld %1lld", &n[0], &n[1], &n[2], &n[3],
                &n[4], &n[5], &n[6], &n[7], &n[8])
            == 9)
            return { .year = std::uint16_t(n[0]),
                .month = std::uint8_t(n[1]),
                .day = std::uint8_t(n[2]),
                .hour = std::int32_t(n[3]),
                .minute = std::int32_t(n[4]),
                .second = std::int32_t(n[5]),
                .milliseconds = std::int32_t(n[6]),
                .firstFlag = std::int32_t(n[7]),
                .secondFlag = std::int32_t(n[8]) };
        break;
    default:
        break;
    }
    // A text that matches in part gives nothing of itself, only the defaults of the struct.
    return {};
}

}

void CNumericParameterDescriptor::ReadDetails(const IXMLDOMNodePtr& controlData)
{
    m_minimum = CGlobalUtilities::GetNodeQString(controlData, u"./@min");
    m_maximum = CGlobalUtilities::GetNodeQString(controlData, u"./@max");
    m_exactValue = CGlobalUtilities::GetNodeQString(controlData, u"./@exactValue");
    // Read has set the common value already, so without an exactValue attribute a shown "3.14" is
    // also the exact one.
    if (m_exactValue.isEmpty())
        m_exactValue = GetValue();
}

void CStringParameterDescriptor::ReadDetails(const IXMLDOMNodePtr& controlData)
{
    // Set before the attempt, so that a failed conversion leaves "not known" and not the length
    // from an earlier document.
    m_stringLength = -1;
    IgnoreFailureOf([&] {
        m_stringLength = CConversions::ToInt32(CGlobalUtilities::GetNodeText(controlData, u"./@stringLength"));
    });
}

void CEnumParameterDescriptor::ReadDetails(const IXMLDOMNodePtr& controlData)
{
    m_choices.clear();
    // The guard is around the whole loop, so a failure ends it: of the tags 1, "x" and 3 only the
    // first choice is kept. The broken one is not added in part, as its tag is converted before
    // push_back runs.
    IgnoreFailureOf([&] {
        const auto choices = controlData->selectNodes(u".//ChoiceCollection/Choice");
        while (const auto choice = choices->nextNode()) {
            m_choices.push_back({ CGlobalUtilities::GetNodeQString(choice, u"./@caption"),
                CGlobalUtilities::GetNodeQString(choice, u"./@tooltip"),
                CConversions::ToUInt32(CGlobalUtilities::GetNodeText(choice, u"./@tag")) });
        }
    });
}

// Searches from the end: with 1 "Off", 2 "On" and 1 "Idle", the caption of 1 is "Idle".
QString CEnumParameterDescriptor::GetCaption(std::uint32_t tag) const
{
    // Of two with the same value the later one counts.
    const auto found = std::find_if(
        m_choices.rbegin(), m_choices.rend(), [&](const CEnumChoice& choice) { return choice.tag == tag; });
    return found != m_choices.rend() ? found->caption : QString();
}

void CBitEnumParameterDescriptor::ReadDetails(const IXMLDOMNodePtr& controlData)
{
    // When a value throws, the bits before it are already in the list and the common fields are
    // already the new ones.
    m_bits.clear();
    const auto bits = controlData->selectNodes(u".//BitEnumeratorList/BitEnumerator");
    while (const auto bit = bits->nextNode()) {
        m_bits.push_back(
            { CGlobalUtilities::GetNodeQString(bit, u"./@label"), CGlobalUtilities::GetNodeQString(bit, u"./@tooltip"),
                CConversions::ToUInt32(CGlobalUtilities::GetNodeText(bit, u"./@value")) });
    }
}

CBitEnumerator CBitEnumParameterDescriptor::Find(std::uint32_t mask) const
{
    // Compares the whole mask, not single bits: with enumerators for 1 and 2, a mask of 3 finds
    // neither and gives a default one. Of duplicates the last wins.
    const auto found
        = std::find_if(m_bits.rbegin(), m_bits.rend(), [&](const CBitEnumerator& bit) { return bit.mask == mask; });
    return found != m_bits.rend() ? *found : CBitEnumerator();
}

void CFFValueArrayParameterDescriptor::ReadDetails(const IXMLDOMNodePtr& controlData)
{
    // Index and value stay texts, so no conversion can fail here; the elements keep the order of
    // the document.
    m_elements.clear();
    m_elementType = CGlobalUtilities::GetNodeQString(controlData, u".//FFValueArray/@elementType");
    m_elementValueType = CGlobalUtilities::GetNodeQString(controlData, u".//FFValueArray/@valueType");
    const auto elements = controlData->selectNodes(u".//FFValueArray/ArrayElement");
    while (const auto element = elements->nextNode()) {
        m_elements.push_back({ CGlobalUtilities::GetNodeQString(element, u"./@index"),
            CGlobalUtilities::GetNodeQString(element, u"./@value"),
            CGlobalUtilities::GetNodeQString(element, u"./@description") });
    }
}

bool CDateOrTimeParameterDescriptor::Knows(EValueType type)
{
    using enum EValueType;
    // Keep this list in step with the cases of ReadDateOrTime: a type without a case there would
    // always read as the defaults, and one missing here is refused by the factory.
    return type == Date || type == Time || type == FFTimeValue || type == FFDateAndTime || type == FFDuration;
}

void CDateOrTimeParameterDescriptor::ReadDetails(const IXMLDOMNodePtr& controlData)
{
    m_dateOrTime = ReadDateOrTime(GetValueType(), CGlobalUtilities::GetNodeText(controlData, u"./@value").ToAnsi());
}
