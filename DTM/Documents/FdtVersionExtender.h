#pragma once

#include "DTM/Documents/XMLTagFilter.h"

// What depends on the frame's FDT version: the form of outgoing documents, and which calls into the frame are allowed
// in which state. The DTM owns one at a time and is its owner.
class CFdtVersionExtenderBase {
public:
    explicit CFdtVersionExtenderBase(IDTMStatus* owner)
        : m_owner(owner)
    {
    }
    virtual ~CFdtVersionExtenderBase() = default;

    virtual EFdtVersion GetFdtVersion() const { return EFdtVersion::Fdt_1_2; }
    virtual CXMLTagFilterBase& GetTagFilter() = 0;
    virtual bool IsFrameCallAllowed(EFrameCall) const { return true; }
    virtual _bstr_t GetConditionName(EFrameCall call) const;

protected:
    IDTMStatus* m_owner;
};

// Also for frames whose version is not known.
class CFdtVersionExtender_1_2 : public CFdtVersionExtenderBase {
public:
    explicit CFdtVersionExtender_1_2(IDTMStatus* owner)
        : CFdtVersionExtenderBase(owner)
        , m_filter(owner)
    {
    }

    CXMLTagFilterBase& GetTagFilter() override { return m_filter; }

private:
    CXMLTagFilter_1_2 m_filter;
};

class CFdtVersionExtender_1_2_1 final : public CFdtVersionExtenderBase {
public:
    explicit CFdtVersionExtender_1_2_1(IDTMStatus* owner)
        : CFdtVersionExtenderBase(owner)
    {
    }

    EFdtVersion GetFdtVersion() const override { return EFdtVersion::Fdt_1_2_1; }
    CXMLTagFilterBase& GetTagFilter() override { return m_filter; }
    bool IsFrameCallAllowed(EFrameCall call) const override;

private:
    CXMLTagFilter_1_2_1 m_filter;
};
