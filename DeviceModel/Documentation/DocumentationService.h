#pragma once

#include "DeviceModel/Documentation/DMDocumentation.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <atomic>
#include <cstdint>
#include <map>
#include <vector>

class CDTMBase;
class CDocumentation;
class CPrimitiveParameter;
class ICommonServices;
class ICommunication;
class IParameters;
class IUIService;
class IVirtualMemory;

// Writes the documents that the frame prints, one for each function of the DTM. Such a document comes ready from a
// user interface, from the views of the function's control, or from sections of parameters. Access codes are masked,
// and online values that have not come from the device over this connection, or not lately, are marked. On the command
// worker's thread, where nothing else is said.
class CDocumentationService {
public:
    // None is owned.
    CDocumentationService(
        CDTMBase& dtm, ICommonServices& commonServices, IParameters& parameters, ICommunication& communication);
    // Not owned; needed for the documentation of views.
    void SetUIService(IUIService* uiService) { m_uiService = uiService; }

    // Asks the frame to print the function; the frame then asks for its documentation. Any thread.
    void RequestPrinting(std::int32_t functionId);

    // A document that a user interface has written; it comes before any other. The first one stays until removed.
    bool RegisterFunctionDocumentation(std::int32_t functionId, const _bstr_t& xml);
    bool UnregisterFunctionDocumentation(std::int32_t functionId);
    // Both are false when the function has a documentation. An empty title stands for the device type's name and
    // version. The data source is the number of a parameter store.
    bool AddDocumentation(std::int32_t functionId, const _bstr_t& title, const _bstr_t& rootSectionName);
    bool AddLayoutDocumentation(
        std::int32_t functionId, std::uint32_t dataSource, const _bstr_t& title, const _bstr_t& rootSectionName);

    // All of these are false without the documentation.
    bool AddSection(std::int32_t sectionId, const _bstr_t& name, std::int32_t functionId);
    bool RemoveSection(std::int32_t sectionId, std::int32_t functionId);
    // Also true without the section.
    bool AddParameter(std::uint32_t parameterId, std::int32_t functionId, std::int32_t sectionId);
    bool RemoveParameter(std::uint32_t parameterId, std::int32_t functionId, std::int32_t sectionId);
    void SetRootSectionName(const _bstr_t& name, std::int32_t functionId);

    // Empty when there is none, or after a failure, of which the frame is told. Online, values of the online store that
    // are older than ten seconds are read from the device first.
    _bstr_t GetDocumentation(std::int32_t functionId, bool isOnline);
    // The same for the function that an FDT function call names.
    _bstr_t GetDocumentationForFunctionCall(const _bstr_t& functionCall, bool isOnline);
    // The document under construction takes the remaining values as they are. Any thread.
    void StopReading() { m_readsDevice = false; }

private:
    struct SLayout;

    void LogError(const _bstr_t& text, const _bstr_t& details) const;
    CDMDocumentation* FindDocumentation(std::int32_t functionId);
    CDocumentSection* FindSection(std::int32_t functionId, std::int32_t sectionId);
    _bstr_t Build(std::int32_t functionId, bool isOnline);
    void WriteLayout(CDocumentation& target, std::int32_t functionId, std::uint32_t dataSource, bool isOnline);
    void WriteEntry(SLayout& layout, const IXMLDOMNodePtr& entry);
    std::vector<std::uint32_t> GetParameterIds(const SLayout& layout, const IXMLDOMNodePtr& entry) const;
    void WriteSections(CDocumentation& target, CDMDocumentation& documentation);
    void WriteParameters(
        CDocumentation& target, const IVirtualMemory& store, const std::vector<std::uint32_t>& parameterIds);
    // The key of the text that says why an online value is not of now; null when it is.
    const OLECHAR* GetMark(const CPrimitiveParameter& parameter) const;
    // Until it is stopped, or fails, of which the frame is told; the remaining values are then as old as they were.
    void UploadParametersForOnlinePrinting(const IVirtualMemory& store, const std::vector<std::uint32_t>& parameterIds);

    CDTMBase& m_dtm;
    ICommonServices& m_commonServices;
    IParameters& m_parameters;
    ICommunication& m_communication;
    IUIService* m_uiService = nullptr;
    std::atomic<bool> m_readsDevice = false;
    std::int64_t m_freshTime = 0; // older values have to be read for the document under construction
    std::map<std::int32_t, _bstr_t> m_functionDocumentations;
    std::map<std::int32_t, CDMDocumentation> m_documentations;
    std::map<std::int32_t, std::uint32_t> m_layoutDataSources; // of those that show views
};

// Of an FDT function call; a text that names none is thrown.
std::int32_t GetFunctionIdFromFunctionCall(const _bstr_t& functionCall);
