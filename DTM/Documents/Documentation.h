#pragma once

#include "Platform/Xml/Dom.h"

#include <cstdint>

// Writes one documentation document: lists within lists of variables. Variables go into the current list; status, unit
// and range to the variable added last. Without one of these the operations throw 528.
class CDocumentation {
public:
    void Initialize(const _bstr_t& title, const _bstr_t& name, const _bstr_t& vendor, const _bstr_t& version,
        const _bstr_t& date, const _bstr_t& listName);
    void PushVariableList(const _bstr_t& name);
    void PopVariableList(); // the top list stays
    // Status: 0 none, 1 ok, 2 warning, 3 error, 4 invalid.
    void AddDocumentVariable(const _bstr_t& name, const _bstr_t& display, std::int32_t statusFlag);
    void SetStatusFlag(std::int32_t statusFlag);
    void AddUnit(const _bstr_t& unit); // nothing when empty
    void AddRange(const _bstr_t& lower, const _bstr_t& upper); // nothing when both are empty
    _bstr_t GetXML() const; // empty without a document
    IXMLDOMDocument2Ptr GetDocument() const { return m_document; }

private:
    IXMLDOMDocument2Ptr m_document;
    IXMLDOMNodePtr m_list;
    IXMLDOMNodePtr m_variable;
};
