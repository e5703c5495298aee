#pragma once

#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Interfaces/DtmInterfaces.h"

#include <cstddef>
#include <memory>
#include <vector>

// What is known of a DTM that is linked to this one.
class CLinkedDTMImpl {
public:
    // Reads the other DTM's parameters; a failure is logged and answered with false. The services are not owned.
    bool Initialize(const _bstr_t& systemTag, std::unique_ptr<CBusInformation> busInformation,
        IContainerServices* containerServices);

    _bstr_t GetTag() const { return m_tag; }
    _bstr_t GetDeviceTypeName() const { return m_deviceTypeName; }
    _bstr_t GetBusInformation() const { return m_busInformation->GetXML(); }
    // Writes to the other DTM; throws unless it keeps what was written.
    void SetBusInformation(const _bstr_t& xml);

private:
    bool Load();

    IContainerServices* m_containerServices = nullptr;
    _bstr_t m_systemTag;
    std::unique_ptr<CBusInformation> m_busInformation;
    _bstr_t m_tag;
    _bstr_t m_deviceTypeName;
};

// The DTMs below a channel. On the frame's thread.
class CLinkedDTMListImpl {
public:
    // Not owned.
    void SetContainerServices(IContainerServices* containerServices) { m_containerServices = containerServices; }

    // Reads the list anew; DTMs that cannot be read are left out. Throws 557 for a protocol without addresses.
    void Refresh(const _bstr_t& systemTag, const _bstr_t& channelPath, const _bstr_t& protocolId);
    void Clear() { m_dtms.clear(); }
    std::size_t GetCount() const { return m_dtms.size(); }
    // Throws 513 outside of the list.
    CLinkedDTMImpl& GetAt(std::size_t index);

private:
    std::vector<std::unique_ptr<CLinkedDTMImpl>> m_dtms;
    IContainerServices* m_containerServices = nullptr;
};
