#pragma once

#include "Platform/Fdt/Channel.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>

class CBusInformation;
class CDTMBaseImpl;

// The parameter document of a DTM: our own, filled from the DTM's state, or one that the frame or another DTM gave.
class CDTMParameterDocumentImpl {
public:
    // Starts from the given document, or from the built-in template when the text is empty. The owner, not owned and
    // null for documents of others, is what GetParameters fills the document from.
    void Initialize(CDTMBaseImpl* owner, const _bstr_t& text);
    // A document of another origin: taken as it is.
    void LoadXML(const _bstr_t& text);
    // Documents of our own: texts written as keys in braces are translated.
    void LoadTemplate(const _bstr_t& text);
    void LoadTemplateFromFile(const _bstr_t& path);

    // Brings the document up to date with its owner first.
    _bstr_t GetParameters();
    _bstr_t GetXML() const; // empty without a document
    IXMLDOMDocument2Ptr GetDocument() const { return m_document; }

    // 0 default, 1 validModified, 2 invalidModified, 3 allDataLoaded.
    std::int32_t GetDataSetState() const;
    void SetDataSetState(std::int32_t state);
    _bstr_t GetTag() const;
    void SetTag(const _bstr_t& tag);
    bool GetModifiedInDevice() const;
    void SetModifiedInDevice(bool isModified);
    bool HasExportedVariables() const;

    // Replaces the document's bus information.
    void SetBusInformation(const CBusInformation& busInformation);
    // Lets the bus information read itself out of this document.
    void WriteToTarget(CBusInformation& busInformation) const;

private:
    void FillTemplate();
    void FillDeviceType();
    void FillChannels();
    void FillChannelInformation(const IXMLDOMNodePtr& reference, const ComPtr<IFdtChannel>& channel);

    IXMLDOMDocument2Ptr m_document;
    CDTMBaseImpl* m_owner = nullptr;
};
