#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "Platform/Xml/Dom.h"

// The document of one event for the frame's audit trail. Each initialisation begins a new event.
class CAuditTrailEvent {
public:
    // Something that the DTM did.
    void InitFunctionEvent(const _bstr_t& display);
    // A variable that changed.
    void InitVariableEvent(const _bstr_t& name, const _bstr_t& displayBefore, const _bstr_t& displayAfter);
    // Throws 528 without an event, 526 when the frame's schemas refuse it.
    _bstr_t GetXML() const;

private:
    void LoadEventTemplate(const SourceLocation& here, const OLECHAR* text);

    IXMLDOMDocument2Ptr m_document;
};
