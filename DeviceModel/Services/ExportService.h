#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>
#include <vector>

class CDTMParameterDocumentImpl;
class CParameterBase;
class CPrimitiveParameter;
class IAuditService;
class ICommonServices;
class IDTMNotification;
class IParameters;

// Shows chosen parameters as DTM variables in the parameter document that the frame gets, and takes values back from
// one that the frame gives. Neither fails towards its caller; both do nothing without a document.
class IExportService {
public:
    virtual ~IExportService() = default;

    // False when it was registered before. Set-up only.
    virtual bool AddExportedVariable(std::uint32_t parameterId) = 0;
    // Replaces the document's variables by the offline values, in the order of registration.
    virtual void ExportVariables(const CDTMParameterDocumentImpl& document) = 0;
    // Sets the variables that the document marks as writable into the selected store; the frame hears of those that
    // could not be set.
    virtual void ImportVariables(const CDTMParameterDocumentImpl& document) = 0;
};

class CExportServiceBase : public IExportService {
public:
    // None is owned. Without an audit service no change is recorded.
    CExportServiceBase(ICommonServices& commonServices, IParameters& parameters, IAuditService* auditService,
        IDTMNotification& notification)
        : m_commonServices(commonServices)
        , m_parameters(parameters)
        , m_auditService(auditService)
        , m_notification(notification)
    {
    }

    bool AddExportedVariable(std::uint32_t parameterId) override;
    void ExportVariables(const CDTMParameterDocumentImpl& document) override;
    void ImportVariables(const CDTMParameterDocumentImpl& document) override;

protected:
    ICommonServices& m_commonServices;
    IParameters& m_parameters;

private:
    template <class Body> void LogFailureAs(const OLECHAR* text, const Body& body);
    void ImportVariable(const IXMLDOMNodePtr& variable);
    // False with a message when the parameter refuses.
    bool SetValue(CPrimitiveParameter& parameter, const IXMLDOMNodePtr& variable, _bstr_t& message);
    void LogChange(const CPrimitiveParameter& parameter, const _bstr_t& before, const _bstr_t& after);

    IAuditService* m_auditService;
    IDTMNotification& m_notification;
    std::vector<std::uint32_t> m_exported; // in the order of registration
};
