#pragma once

#include "Platform/Text/Bstr.h"

class CCommandQueue;
class CDTMBase;
class CDeviceIdentity;
class CDeviceModelBase;

// Gets the documents that the frame prints. The device's thread builds them, since they may need the device.
class CDocumentationRequests {
public:
    // None is owned.
    CDocumentationRequests(CDTMBase& dtm, CDeviceModelBase& model, CDeviceIdentity& identity, CCommandQueue& requests)
        : m_dtm(dtm)
        , m_model(model)
        , m_identity(identity)
        , m_requests(requests)
    {
    }

    // On the frame's thread, whose messages are dispatched while it waits. Empty when the document could not be built.
    // A function call that names no function to print is thrown.
    _bstr_t Get(const _bstr_t& functionCall);

private:
    _bstr_t Build(const _bstr_t& functionCall);

    CDTMBase& m_dtm;
    CDeviceModelBase& m_model;
    CDeviceIdentity& m_identity;
    CCommandQueue& m_requests;
};
