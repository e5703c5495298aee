#include "DTM/Documents/AuditTrailEvent.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

namespace {

#define EVENT_DOCUMENT(event)                                                                                          \
    u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMAuditTrailSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>" \
    u"<AuditTrailEvent>" event u"</AuditTrailEvent></FDT>"

constexpr const OLECHAR* FunctionEvent = EVENT_DOCUMENT(u"<AuditTrailFunctionEvent fdt:display=''/>");
constexpr const OLECHAR* VariableEvent
    = EVENT_DOCUMENT(u"<AuditTrailVariableEvent fdt:name=''>"
                     u"<ChangedFrom><AuditTrailVariable fdt:display=''/></ChangedFrom>"
                     u"<ChangedTo><AuditTrailVariable fdt:display=''/></ChangedTo>"
                     u"</AuditTrailVariableEvent>");

#undef EVENT_DOCUMENT

}

void CAuditTrailEvent::LoadEventTemplate(const SourceLocation& here, const OLECHAR* text)
{
    m_document.Reset();
    LogFailureOf({}, here, [&] { m_document = GetXMLLoader().LoadFromString(text, false, GetNullNamespaceManager()); });
    if (!m_document)
        throw CBaseException(here, ErrorCode::NotInitialized, {});
}

void CAuditTrailEvent::InitFunctionEvent(const _bstr_t& display)
{
    LoadEventTemplate(HERE, FunctionEvent);
    SetAttributes(m_document->selectSingleNode(u"//AuditTrailFunctionEvent"), { { u"fdt:display", display } });
}

void CAuditTrailEvent::InitVariableEvent(const _bstr_t& name, const _bstr_t& displayBefore, const _bstr_t& displayAfter)
{
    LoadEventTemplate(HERE, VariableEvent);
    SetAttributes(m_document->selectSingleNode(u"//AuditTrailVariableEvent"), { { u"fdt:name", name } });
    SetAttributes(
        m_document->selectSingleNode(u"//ChangedFrom/AuditTrailVariable"), { { u"fdt:display", displayBefore } });
    SetAttributes(
        m_document->selectSingleNode(u"//ChangedTo/AuditTrailVariable"), { { u"fdt:display", displayAfter } });
}

_bstr_t CAuditTrailEvent::GetXML() const
{
    if (!m_document)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});
    const _bstr_t text = m_document->xml();
    GetXMLLoader().Validate(u"CAuditTrailEvent::GetXML", text, true);
    return text;
}
