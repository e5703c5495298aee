#include "DTM/Documents/Documentation.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"

namespace {

constexpr const OLECHAR* Template
    = u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMDocumentationSchema.xml' "
      u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml' xmlns:dtmInfo='x-schema:DTMInformationSchema.xml' title=''>"
      u"<fdt:VersionInformation name='' vendor='' version='' date=''/><DocumentVariables fdt:name=''/></FDT>";

void Require(const IXMLDOMNodePtr& node, const SourceLocation& here)
{
    if (!node)
        throw CBaseException(here, ErrorCode::NotInitialized, {});
}

IXMLDOMElementPtr CreateElement(const IXMLDOMDocument2Ptr& document, const OLECHAR* name, const _bstr_t& fdtName)
{
    const IXMLDOMElementPtr element
        = document->createNode(EXmlNodeType::Element, name, u"x-schema:DTMDocumentationSchema.xml");
    SetAttributes(element, { { u"fdt:name", fdtName } });
    return element;
}

// Each element holds the one after it; answers the outermost.
IXMLDOMNodePtr Nest(std::initializer_list<IXMLDOMNodePtr> elements)
{
    IXMLDOMNodePtr parent;
    for (const IXMLDOMNodePtr& element : elements) {
        if (parent)
            parent->appendChild(element);
        parent = element;
    }
    return *elements.begin();
}

}

void CDocumentation::Initialize(const _bstr_t& title, const _bstr_t& name, const _bstr_t& vendor,
    const _bstr_t& version, const _bstr_t& date, const _bstr_t& listName)
{
    m_document = GetXMLLoader().LoadFromString(Template, false, GetNullNamespaceManager());
    SetAttributes(m_document->selectSingleNode(u"/FDT"), { { u"title", title } });
    SetAttributes(m_document->selectSingleNode(u"/FDT/fdt:VersionInformation"),
        { { u"name", name }, { u"vendor", vendor }, { u"version", version }, { u"date", date } });
    m_list = m_document->selectSingleNode(u"/FDT/DocumentVariables");
    SetAttributes(m_list, { { u"fdt:name", listName } });
    m_variable.Reset();
    // Only now: a schema may refuse the empty date of the template.
    GetXMLLoader().Validate(HERE, m_document->xml(), true);
}

void CDocumentation::PushVariableList(const _bstr_t& name)
{
    Require(m_document, HERE);
    const IXMLDOMNodePtr list = CreateElement(m_document, u"DocumentVariables", name);
    CXMLUtilities::InsertChildInOrder(m_list, list, { u"DocumentVariables" });
    m_list = list;
    m_variable.Reset();
}

void CDocumentation::PopVariableList()
{
    m_variable.Reset();
    if (!m_list)
        return;
    const IXMLDOMNodePtr parent = m_list->parentNode();
    if (parent->nodeName() == u"DocumentVariables")
        m_list = parent;
}

void CDocumentation::AddDocumentVariable(const _bstr_t& name, const _bstr_t& display, std::int32_t statusFlag)
{
    Require(m_list, HERE);
    const IXMLDOMElementPtr variable = CreateElement(m_document, u"DocumentVariable", name);
    SetAttributes(variable, { { u"fdt:display", display } });
    CXMLUtilities::InsertChildInOrder(m_list, variable, { u"DocumentVariables", u"DocumentVariable" });
    m_variable = variable;
    SetStatusFlag(statusFlag);
}

void CDocumentation::SetStatusFlag(std::int32_t statusFlag)
{
    Require(m_variable, HERE);
    if (statusFlag != 0)
        SetAttributes(m_variable, { { u"fdt:statusFlag", FdtStatusFlagToString(statusFlag) } });
}

void CDocumentation::AddUnit(const _bstr_t& unit)
{
    Require(m_variable, HERE);
    if (unit.empty())
        return;
    const IXMLDOMNodePtr element = Nest({ CreateFdtElement(m_document, u"Unit"),
        CreateFdtElement(m_document, u"EnumeratorVariable"), CreateFdtElement(m_document, u"Variable"),
        CreateFdtElement(m_document, u"EnumeratorEntry", { { u"index", u"1" }, { u"name", unit } }) });
    CXMLUtilities::AddChildNode(m_variable, element, false, true);
}

void CDocumentation::AddRange(const _bstr_t& lower, const _bstr_t& upper)
{
    Require(m_variable, HERE);
    if (lower.empty() && upper.empty())
        return;
    const IXMLDOMNodePtr range = CreateFdtElement(m_document, u"Range");
    range->appendChild(Nest({ CreateFdtElement(m_document, u"LowerRange"),
        CreateFdtElement(m_document, u"NumberData", { { u"number", lower } }) }));
    range->appendChild(Nest({ CreateFdtElement(m_document, u"UpperRange"),
        CreateFdtElement(m_document, u"NumberData", { { u"number", upper } }) }));
    CXMLUtilities::InsertChildInOrder(
        m_variable, Nest({ CreateFdtElement(m_document, u"Ranges"), range }), { u"Unit" });
}

_bstr_t CDocumentation::GetXML() const { return m_document ? m_document->xml() : _bstr_t(); }
