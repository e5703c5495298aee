#pragma once

#include "DTM/Framework/Functions/Function.h"
#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <initializer_list>
#include <map>
#include <memory>

// The functions and user interfaces that the DTM offers: the functions document for the frame, and an object behind
// each function listed in it. Any thread.
class CFunctionManagerImpl {
public:
    // None is owned. Starts with an empty functions document.
    void Initialize(
        IDTMStatus* status, IDTMNotification* notification, CUIManager* uiManager, IDTMBaseCallback* callback);

    // Both replace the functions document, with its texts in the current language. Functions added before keep their
    // objects, but are no longer offered.
    void LoadTemplate(const _bstr_t& xml);
    void LoadTemplateFromFile(const _bstr_t& path);

    // These add the function to the document too; throw 523 when its id is taken.
    CFunctionBase& AddFunction(
        std::int32_t functionId, const _bstr_t& label, EFunctionAvailability availability, bool isPrintable);
    CFunctionActiveX& AddActiveXFunction(std::int32_t functionId, const _bstr_t& label, const _bstr_t& progId,
        EFunctionAvailability availability, bool isPrintable);
    // The application id is one of the functions that FDT itself names: FdtStandardFunctionToString.
    CFunctionActiveX& AddStandardFunction(std::int32_t functionId, std::int32_t applicationId, const _bstr_t& progId,
        EFunctionAvailability availability, bool isPrintable);
    // Only an object for a function that a template lists.
    void RegisterFunction(std::unique_ptr<IFunction> function);

    // The functions document as of now, for the operation phase that the given document names.
    _bstr_t GetXML(const _bstr_t& operationState);
    void UpdateFunctionStates(std::int32_t operationPhase);
    static std::int32_t GetOperationPhase(const _bstr_t& operationState);

    // The control of a called function; throw 530 for a function without one, 535 for a control that is not installed.
    _bstr_t FindActiveXProgId(const _bstr_t& functionCall) const;
    _bstr_t FindActiveXClassId(const _bstr_t& functionCall) const; // without braces

    // Throws 530 for a function that is not offered at present and for user interfaces, which the frame opens itself.
    // The frame hears of the end under the invoke id.
    void ExecuteFunction(const _bstr_t& invokeId, const _bstr_t& functionCall);
    // Throws 530 unless the document offers the function: for printing, or else for running.
    void CheckFunctionAvailable(std::int32_t functionId, bool isPrinting) const;

    // The document that calls a function, if wanted after the check above. Application id 0: none.
    _bstr_t MakeFunctionCall(
        std::int32_t functionId, bool check, std::int32_t operationPhase, std::int32_t applicationId) const;
    _bstr_t MakePrintFunctionCall(
        std::int32_t functionId, bool check, std::int32_t operationPhase, std::int32_t applicationId) const;

private:
    struct Attribute {
        const OLECHAR* name;
        _bstr_t value;
    };

    static std::int32_t GetFunctionId(const _bstr_t& functionCall);
    static _bstr_t BuildFunctionCall(std::int32_t functionId, std::int32_t operationPhase, std::int32_t applicationId);
    void SetDocument(const IXMLDOMDocument2Ptr& document);
    IFunction* FindFunction(std::int32_t functionId) const;
    // Adds the function's object and its element in the document. Application id 0: none.
    template <class Function>
    Function& Add(std::unique_ptr<Function> function, EFunctionAvailability availability, const OLECHAR* element,
        std::initializer_list<Attribute> attributes, std::int32_t applicationId = 0);

    mutable Platform::CriticalSection m_lock; // guards the two below
    std::map<std::int32_t, std::unique_ptr<IFunction>> m_functions; // never removed
    IXMLDOMDocument2Ptr m_document;
    IDTMStatus* m_status = nullptr;
    IDTMNotification* m_notification = nullptr;
    CUIManager* m_uiManager = nullptr;
    IDTMBaseCallback* m_callback = nullptr;
};
