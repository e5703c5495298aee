#pragma once

#include "DTM/Foundation/Threads/Decouplers.h"
#include "Platform/Text/Bstr.h"

#include <atomic>
#include <chrono>
#include <cstdint>
#include <memory>

class CCommandQueue;
class CDTMBase;
class CDeviceIdentity;
class CDeviceModelBase;

// Gets the documents that the frame prints. The device's thread builds them, since they may need the device.
class CDocumentationRequests final : public IDecoupledMessages {
public:
    // None is owned.
    CDocumentationRequests(CDTMBase& dtm, CDeviceModelBase& model, CDeviceIdentity& identity, CCommandQueue& requests)
        : m_dtm(dtm)
        , m_model(model)
        , m_identity(identity)
        , m_requests(requests)
    {
    }
    ~CDocumentationRequests();

    // Has the frame print a function once the device is read for it: no window stands still meanwhile. Twice is once.
    // False when the device's thread takes no more.
    bool Print(std::int32_t functionId);
    // It no longer shows what the device holds. Any thread.
    void ForgetDocument();

    // On the frame's thread, whose messages are dispatched while it waits. Empty when the document could not be built.
    // A function call that names no function to print is thrown.
    _bstr_t Get(const _bstr_t& functionCall);

private:
    void OnDecoupledMessage(const _bstr_t& functionId) override;
    void AsynchronousReleaseDTM() override { }
    _bstr_t Build(const _bstr_t& functionCall);

    CDTMBase& m_dtm;
    CDeviceModelBase& m_model;
    CDeviceIdentity& m_identity;
    CCommandQueue& m_requests;
    const std::shared_ptr<CMessageDecoupler> m_frameThread = CMessageDecoupler::Create(*this);
    std::atomic<std::int32_t> m_printedFunction = 0; // that is being read
    bool m_isFramePrinting = false; // on its thread: the user may take his time to choose a printer
    Platform::CriticalSection m_lock; // guards the two below
    _bstr_t m_document; // of the online function, for the frame that is to print it
    std::chrono::steady_clock::time_point m_documentTime;
};
