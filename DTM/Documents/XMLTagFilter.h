#pragma once

#include "DTM/Framework/DtmInterfaces.h"

#include <span>

// Puts the DTM's documents into the form of the frame's FDT version, in place. Never throws: a document that cannot be
// converted stays as it is. The owner gives the tag under which edits are logged.
class CXMLTagFilterBase {
public:
    virtual void FilterParameterDocument(_bstr_t& text) = 0;
    virtual void FilterInformationDocument(_bstr_t& text) = 0;
    virtual void FilterFunctionsDocument(_bstr_t& text) = 0;

protected:
    explicit CXMLTagFilterBase(IDTMStatus* owner)
        : m_owner(owner)
    {
    }
    ~CXMLTagFilterBase() = default;

    // Each logs its edit at the given level, or its failure at level 1.
    void RemoveXMLAttribute(
        const IXMLDOMNodePtr& element, const _bstr_t& name, const _bstr_t& document, std::int32_t logLevel) const;
    void RemoveXMLElement(const IXMLDOMNodePtr& element, const _bstr_t& document, std::int32_t logLevel) const;
    void ReplaceXMLElement(const IXMLDOMNodePtr& oldElement, const IXMLDOMNodePtr& newElement, const _bstr_t& document,
        std::int32_t logLevel) const;

    IDTMStatus* m_owner;
};

// The form in which the DTM writes its documents: nothing to do.
class CXMLTagFilter_1_2_1 final : public CXMLTagFilterBase {
public:
    explicit CXMLTagFilter_1_2_1(IDTMStatus* owner)
        : CXMLTagFilterBase(owner)
    {
    }

    void FilterParameterDocument(_bstr_t&) override { }
    void FilterInformationDocument(_bstr_t&) override { }
    void FilterFunctionsDocument(_bstr_t&) override { }
};

// Removes and rewrites what FDT 1.2 does not know.
class CXMLTagFilter_1_2 final : public CXMLTagFilterBase {
public:
    explicit CXMLTagFilter_1_2(IDTMStatus* owner)
        : CXMLTagFilterBase(owner)
    {
    }

    void FilterParameterDocument(_bstr_t& text) override;
    void FilterInformationDocument(_bstr_t& text) override;
    void FilterFunctionsDocument(_bstr_t& text) override;
    void FilterDeviceType(const IXMLDOMNodePtr& element);
};
