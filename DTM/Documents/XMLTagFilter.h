#pragma once

#include "DTM/Interfaces/DtmInterfaces.h"

// Puts the DTM's documents into the form of the frame's FDT version, in place. Never throws: a document that cannot be
// converted stays as it is.
class CXMLTagFilterBase {
public:
    virtual void FilterParameterDocument(_bstr_t& text) = 0;
    virtual void FilterInformationDocument(_bstr_t& text) = 0;
    virtual void FilterFunctionsDocument(_bstr_t& text) = 0;

protected:
    ~CXMLTagFilterBase() = default;
};

// The form in which the DTM writes its documents: nothing to do.
class CXMLTagFilter_1_2_1 final : public CXMLTagFilterBase {
public:
    void FilterParameterDocument(_bstr_t&) override { }
    void FilterInformationDocument(_bstr_t&) override { }
    void FilterFunctionsDocument(_bstr_t&) override { }
};

// Removes and rewrites what FDT 1.2 does not know. Every edit is logged under the tag of the owner, which is not owned.
class CXMLTagFilter_1_2 final : public CXMLTagFilterBase {
public:
    explicit CXMLTagFilter_1_2(IDTMStatus* owner)
        : m_owner(owner)
    {
    }

    void FilterParameterDocument(_bstr_t& text) override;
    void FilterInformationDocument(_bstr_t& text) override;
    void FilterFunctionsDocument(_bstr_t& text) override;

private:
    IDTMStatus* m_owner;
};
