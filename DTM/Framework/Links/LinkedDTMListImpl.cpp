#include "DTM/Framework/Links/LinkedDTMListImpl.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Links/DTMProxy.h"

bool CLinkedDTMImpl::Initialize(
    const _bstr_t& systemTag, std::unique_ptr<CBusInformation> busInformation, IContainerServices* containerServices)
{
    m_systemTag = systemTag;
    m_busInformation = std::move(busInformation);
    m_containerServices = containerServices;
    return Load();
}

bool CLinkedDTMImpl::Load()
{
    return LogFailureOf({}, HERE, [&] {
        CDTMProxy dtm(m_containerServices, m_systemTag);
        CDTMParameterDocumentImpl parameters;
        dtm.GetBusInformation(parameters);
        m_tag = CXMLUtilities::GetNodeValue(parameters.GetDocument(), u"//DtmDevice/@fdt:tag");
        m_deviceTypeName = CXMLUtilities::GetNodeValue(
            parameters.GetDocument(), u"//fdt:DtmDeviceType/fdt:VersionInformation/@name");
        parameters.WriteToTarget(*m_busInformation);
    });
}

void CLinkedDTMImpl::SetBusInformation(const _bstr_t& xml)
{
    const std::unique_ptr<CBusInformation> busInformation = m_busInformation->Clone();
    busInformation->Parse(xml);
    CDTMProxy(m_containerServices, m_systemTag).SetBusInformation(*busInformation);
    Load();
}

void CLinkedDTMListImpl::Refresh(const _bstr_t& systemTag, const _bstr_t& channelPath, const _bstr_t& protocolId)
{
    if (m_containerServices == nullptr)
        throw CBaseException(HERE, ErrorCode::NotInitialized, _bstr_t());
    Clear();
    std::vector<_bstr_t> systemTags;
    m_containerServices->GetLinkedDTMs(systemTag, channelPath, systemTags);
    for (const _bstr_t& linkedTag : systemTags) {
        std::unique_ptr<CBusInformation> busInformation = CreateBusInformation(protocolId);
        if (busInformation == nullptr)
            throw CBaseException(HERE, ErrorCode::ProtocolNotSupported, protocolId);
        auto dtm = std::make_unique<CLinkedDTMImpl>();
        if (dtm->Initialize(linkedTag, std::move(busInformation), m_containerServices))
            m_dtms.push_back(std::move(dtm));
    }
}

CLinkedDTMImpl& CLinkedDTMListImpl::GetAt(std::size_t index)
{
    if (index >= m_dtms.size())
        throw CBaseException(HERE, ErrorCode::InvalidIndex, _bstr_t());
    return *m_dtms[index];
}
