#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>

class CParameterBase;
class CPrimitiveParameter;
class IVirtualMemory;

// How a user-interface control is to present a parameter.
enum class EParameterClass : std::int32_t {
    Number = 0,
    Text = 1,
    Selection = 2,
    BitSelection = 3,
    Other = 4,
    Collection = 5,
    Time = 6
};

// Describes parameters to the user-interface controls: a "ControlData" element tells all that a control needs to show
// and edit one now.
class IParameterDescriptionBuilder {
public:
    virtual ~IParameterDescriptionBuilder() = default;

    // A new element that stands nowhere yet; without attributes when there is nothing to describe, which is logged.
    // Never throws for the sake of the parameter. A control that is not enabled does not let the user edit.
    virtual IXMLDOMElementPtr CreateParameterDescription(const IXMLDOMDocument2Ptr& document,
        const IVirtualMemory& store, std::uint32_t parameterId, bool isEnabled) const = 0;
    // Throws for an unknown parameter.
    virtual EParameterClass ClassifyParameter(const IVirtualMemory& store, std::uint32_t parameterId) const = 0;
    // A value of the online store is shown as current for so long after it was read.
    virtual void SetValidityPeriod(std::uint32_t seconds) = 0;

    // The element as a text.
    _bstr_t GetParameterDescription(const IVirtualMemory& store, std::uint32_t parameterId, bool isEnabled) const;
};

class CParameterDescriptionBuilder final : public IParameterDescriptionBuilder {
public:
    IXMLDOMElementPtr CreateParameterDescription(const IXMLDOMDocument2Ptr& document, const IVirtualMemory& store,
        std::uint32_t parameterId, bool isEnabled) const override;
    EParameterClass ClassifyParameter(const IVirtualMemory& store, std::uint32_t parameterId) const override;
    void SetValidityPeriod(std::uint32_t seconds) override { m_validityPeriod = seconds; }

    // Writes what the parameter and its value say into a "ControlData" element.
    static void BuildParameterDescription(const CParameterBase& parameter, const IXMLDOMElementPtr& element);

private:
    bool IsOutdated(const CParameterBase& parameter) const;

    std::uint32_t m_validityPeriod = 10;
};
