#pragma once

#include "DTM/Framework/Object/DTMParameterDocumentImpl.h"
#include "DTM/Interfaces/DtmInterfaces.h"

// Another DTM of the project, borrowed from the frame on first use and given back at the end. Make one for the length
// of a function; on the frame's thread.
class CDTMProxy {
public:
    // The services are not owned.
    CDTMProxy(IContainerServices* containerServices, const _bstr_t& systemTag)
        : m_containerServices(containerServices)
        , m_systemTag(systemTag)
    {
    }
    ~CDTMProxy() { ReleaseDTM(); }
    CDTMProxy(const CDTMProxy&) = delete;
    CDTMProxy& operator=(const CDTMProxy&) = delete;

    // Throws 539 when the project has no such DTM.
    const ComPtr<IUnknown>& LoadDTM();
    void ReleaseDTM();

    // These throw 540 for a DTM without parameters. The document then holds the other DTM's parameters.
    void GetBusInformation(CDTMParameterDocumentImpl& document);
    // Throws 541 when the other DTM does not take the document.
    void SetParameterDocument(const CDTMParameterDocumentImpl& document);
    // Also 541 when it then reports another address than the given one.
    void SetBusInformation(const CBusInformation& busInformation);

private:
    ComPtr<IDtmParameter> GetParameterAccess();

    IContainerServices* m_containerServices;
    _bstr_t m_systemTag;
    ComPtr<IUnknown> m_dtm;
};
