#pragma once

#include "DTM/Communication/Profibus/DPV1Documents.h"
#include "DTM/Documents/SchemaVersion.h"
#include "DTM/Foundation/Failures/BaseException.h"

#include <cstdint>

class CCommunicationProvider;

// Blocking DPV1 access to the one device: every operation returns when the device has answered without an error, or
// throws. Bytes are hexadecimal text. One thread at a time, which should own the access meanwhile; another one may
// disconnect or abort under it. Without a provider everything throws 528.
class CDPV1AccessSynchron {
public:
    void SetCommunicationProvider(CCommunicationProvider* provider) { m_provider = provider; } // not owned
    // The requests are written for the given FDT version, or for an older one when the parent or the installed schema
    // is older.
    void SetConnectionParameters(
        std::uint8_t busAddress, std::uint8_t api, const _bstr_t& systemTag, const SchemaVersion& version = {});
    // In milliseconds; -1, as at first, waits for ever.
    void SetTimeouts(std::int32_t connect, std::int32_t readWrite, std::int32_t disconnect);

    void Connect(std::uint8_t busAddress, std::uint8_t api, const _bstr_t& systemTag, const SchemaVersion& version);
    void Connect(); // with the parameters set before
    void Disconnect();
    // Never fails.
    void Abort() noexcept;
    bool IsConnected() const; // the DTM is online
    std::uint32_t GetConnectionNumber() const; // another one for each connection

    _bstr_t Read(std::uint8_t slot, std::uint8_t index);
    void Write(std::uint8_t slot, std::uint8_t index, const _bstr_t& data);

    // Exclusive use of the device by the calling thread, which may take it again; false when the time is over.
    bool ObtainOwnership(std::int32_t milliseconds);
    void ReleaseOwnership();

    // The answer, when it is a good one. Throws 563 for a communication error and 564 for an error of the device.
    static CDPV1XMLExtractor ValidateResponseXML(const _bstr_t& response);
    // Of the installed communication schema; 0.0.0.0 when it does not tell.
    static SchemaVersion GetDPV1SchemaVersion();

private:
    CCommunicationProvider& GetProvider(const SourceLocation& here) const;
    // Sends a request under a new invoke id and waits for a good answer. One that says that there is no connection ends
    // it, and the next user connects anew.
    template <class Send> CDPV1XMLExtractor Exchange(std::int32_t milliseconds, const Send& send);
    void LowerVersion(const SchemaVersion& version);

    CCommunicationProvider* m_provider = nullptr;
    std::uint8_t m_busAddress = 0;
    std::uint8_t m_api = 0;
    _bstr_t m_systemTag;
    SchemaVersion m_version;
    std::int32_t m_connectTimeout = -1;
    std::int32_t m_readWriteTimeout = -1;
    std::int32_t m_disconnectTimeout = -1;
    CDPV1XMLBuilder m_requests;
};
