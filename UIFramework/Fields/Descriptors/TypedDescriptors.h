#pragma once

#include "UIFramework/Control/Choices.h"
#include "UIFramework/Fields/Descriptors/ParameterDescriptor.h"

#include <map>
#include <vector>

// The limits are texts, empty when there are none.
class CNumericParameterDescriptor final : public CParameterDescriptor {
public:
    using CParameterDescriptor::CParameterDescriptor;

    const QString& GetMin() const { return m_minimum; }
    const QString& GetMax() const { return m_maximum; }
    // The value with the digits that the shown one leaves out.
    const QString& GetExactValue() const { return m_exactValue; }

private:
    void ReadDetails(const IXMLDOMNodePtr& controlData) override;

    QString m_minimum;
    QString m_maximum;
    QString m_exactValue;
};

class CStringParameterDescriptor final : public CParameterDescriptor {
public:
    using CParameterDescriptor::CParameterDescriptor;

    bool IsPacked() const { return GetValueType() == EValueType::PackedAscii; }
    std::int32_t GetStringLength() const { return m_stringLength; } // -1: not known

private:
    void ReadDetails(const IXMLDOMNodePtr& controlData) override;

    std::int32_t m_stringLength = -1;
};

struct CEnumChoice {
    QString caption;
    QString tooltip;
    std::uint32_t tag = 0; // the value that it stands for
};

class CEnumParameterDescriptor final : public CParameterDescriptor {
public:
    using CParameterDescriptor::CParameterDescriptor;

    // Up to the first one whose value is no number.
    const std::vector<CEnumChoice>& GetChoices() const { return m_choices; }
    QString GetCaption(std::uint32_t tag) const; // empty when it is not in the list

private:
    void ReadDetails(const IXMLDOMNodePtr& controlData) override;

    std::vector<CEnumChoice> m_choices;
};

// A bit whose value is no number makes the reading throw.
class CBitEnumParameterDescriptor final : public CParameterDescriptor {
public:
    using CParameterDescriptor::CParameterDescriptor;

    const std::vector<CBitEnumerator>& GetBitEnumerators() const { return m_bits; }
    QString GetLabelOfValue(std::uint32_t mask) const { return Find(mask).label; }
    QString GetTooltipOfValue(std::uint32_t mask) const { return Find(mask).tooltip; }

private:
    void ReadDetails(const IXMLDOMNodePtr& controlData) override;
    CBitEnumerator Find(std::uint32_t mask) const;

    std::vector<CBitEnumerator> m_bits;
};

struct CFFValueArrayElement {
    QString index;
    QString value;
    QString description;
};

class CFFValueArrayParameterDescriptor final : public CParameterDescriptor {
public:
    using CParameterDescriptor::CParameterDescriptor;

    const std::vector<CFFValueArrayElement>& GetElements() const { return m_elements; }
    const QString& GetElementType() const { return m_elementType; }
    const QString& GetElementValueType() const { return m_elementValueType; }

private:
    void ReadDetails(const IXMLDOMNodePtr& controlData) override;

    std::vector<CFFValueArrayElement> m_elements;
    QString m_elementType;
    QString m_elementValueType;
};

// What the value says, by its type. What the type lacks, or a value that cannot be read, stays as here.
struct SDateOrTime {
    std::uint16_t year = 0;
    std::uint8_t month = 1;
    std::uint8_t day = 1;
    std::int32_t hour = 0;
    std::int32_t minute = 0;
    std::int32_t second = 0;
    std::int32_t milliseconds = 0; // of times and durations: of the whole day
    std::int32_t days = 0;
    std::int32_t firstFlag = 0;
    std::int32_t secondFlag = 0;
    std::int64_t timeValue = 0;
};

// Date, Time, FFTimeValue, FFDateAndTime and FFDuration: the value type tells which.
class CDateOrTimeParameterDescriptor final : public CParameterDescriptor {
public:
    using CParameterDescriptor::CParameterDescriptor;

    static bool Knows(EValueType type);
    const SDateOrTime& GetDateOrTime() const { return m_dateOrTime; }

private:
    void ReadDetails(const IXMLDOMNodePtr& controlData) override;

    SDateOrTime m_dateOrTime;
};
