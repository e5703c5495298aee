#pragma once

#include "DTM/Foundation/Streams/ChangeMark.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "Platform/Threads/Waitable.h"

#include <array>
#include <cstddef>
#include <memory>
#include <span>

// How one kind of bus writes its information: an element and its attributes, in order.
struct SBusInformationForm {
    struct SAttribute {
        const OLECHAR* name;
        bool isRequired; // always written; these make two objects equal
    };

    const OLECHAR* element;
    const OLECHAR* presence; // a document in which this query finds nothing holds no such information
    std::span<const SAttribute> attributes; // the address first, a decimal number
};

// A DTM's address on its bus: the BusInformation element of its parameter document. New objects count as modified. Any
// thread.
class CBusInformation : public IPersistence {
public:
    void ReadFromXML(const _bstr_t& text) override;
    _bstr_t WriteToXML() override { return GetXML(); }
    bool IsDirty() const override { return m_isModified; }
    void ResetDirty() override { m_isModified = false; }

    // Reads the first bus information of the text, which may be a whole parameter document. All values are empty
    // afterwards when it holds none; after a failure those that it had not come to yet.
    void Parse(const _bstr_t& text);
    _bstr_t GetXML() const;
    // The same kind and the same address; different kinds are logged.
    bool IsEqual(const CBusInformation& other) const noexcept;
    virtual std::unique_ptr<CBusInformation> Clone() const = 0; // counts as modified
    IXMLDOMNodePtr GetNode() const; // a copy that stands nowhere
    // Changes what is given here, that is not empty, in a document's own information; false when it has none.
    bool Update(const IXMLDOMDocument2Ptr& document) const;

protected:
    // The form must live for ever.
    explicit CBusInformation(const SBusInformationForm& form)
        : m_form(form)
    {
    }
    CBusInformation(const CBusInformation& other)
        : m_form(other.m_form)
        , m_values(other.GetValues())
    {
    }
    CBusInformation& operator=(const CBusInformation&) = delete;

    // By the position of the attribute in the form.
    _bstr_t GetValue(std::size_t index) const { return GetValues()[index]; }
    void SetValue(std::size_t index, const _bstr_t& value);

private:
    using Values = std::array<_bstr_t, 4>;

    Values GetValues() const;

    const SBusInformationForm& m_form;
    mutable Platform::CriticalSection m_lock; // guards the values
    Values m_values;
    CChangeMark m_isModified;
};

// The PROFIBUS form.
class CMasterSlaveBusInfo final : public CBusInformation {
public:
    CMasterSlaveBusInfo();

    std::unique_ptr<CBusInformation> Clone() const override { return std::make_unique<CMasterSlaveBusInfo>(*this); }
    std::uint8_t GetBusAddress() const; // throws when the address is not a number from 0 to 255
    void SetBusAddress(std::uint8_t address);
    // The device's part of the bus master's configuration, as hexadecimal text.
    _bstr_t GetModuleConfiguration() const;
    void SetModuleConfiguration(const _bstr_t& configuration);
};

// For an FDT protocol identifier in any letter case; null for a protocol without bus information.
std::unique_ptr<CBusInformation> CreateBusInformation(const _bstr_t& protocolId);
