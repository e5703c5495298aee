#include "DeviceModel/Services/PersistenceService.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/AccessCodes.h"
#include "DeviceModel/Parameters/ParameterBase.h"
#include "DeviceModel/Parameters/ParameterStore.h"

#include <utility>

namespace {

constexpr std::uint32_t ModelVersion = 1;
constexpr const OLECHAR* EmptyDocument
    = u"<?xml version='1.0'?><DeviceModel version='1'><OnlineData/><OfflineData/><AdditionalData/></DeviceModel>";

std::vector<std::uint8_t> GetBytes(const IXMLDOMDocument2Ptr& document, const OLECHAR* query)
{
    return CConversions::to_byte_array(document->selectSingleNode(query)->text());
}

// A store from before the latest parameters were added is shorter: these keep their defaults.
void ReplaceBeginning(CBinaryBuffer& buffer, std::vector<std::uint8_t> bytes)
{
    const auto present = std::as_const(buffer).GetBytes();
    if (bytes.size() < present.size())
        bytes.insert(bytes.end(), present.begin() + std::ssize(bytes), present.end());
    buffer.Assign(bytes);
}

// The layout of a stored buffer never changes, so the codes leave zeros.
void ClearAccessCodes(const IVirtualMemory& store, CBinaryBuffer& copy)
{
    const std::uint8_t* start = store.GetBuffer(false).GetBytes().data();
    for (const std::uint32_t parameterId : AccessCodeParameterIds) {
        if (!store.HasParameter(parameterId))
            continue;
        // A buffer that was cut off may lack the value.
        IgnoreFailureOf([&] {
            const auto value = store.GetParameter(parameterId)->GetRawData();
            std::ranges::fill(copy.GetBytes(std::size_t(value.data() - start), value.size()), std::uint8_t { 0 });
        });
    }
}

}

void CPersistenceService::AddAdditionalData(const _bstr_t& name, IPersistence* object)
{
    m_additionalData.emplace(name, object);
}

IPersistence* CPersistenceService::GetAdditionalData(const _bstr_t& name) const
{
    const auto found = m_additionalData.find(name);
    return found != m_additionalData.end() ? found->second : nullptr;
}

bool CPersistenceService::IsDirty() const { return m_parameters.IsModified(OfflineStoreId); }

void CPersistenceService::ResetDirty()
{
    const CAutoLock lock(*m_parameters.GetLock());
    m_parameters.GetVirtualMemory(OfflineStoreId).GetBufferAdministration().ClearModified();
}

void CPersistenceService::ReportFailure(const OLECHAR* messageKey, const OLECHAR* logText)
{
    m_notification.SignalError(GetLanguageText(messageKey));
    m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, logText, {});
}

_bstr_t CPersistenceService::GetStoredText(std::uint32_t storeId) const
{
    IVirtualMemory& store = m_parameters.GetVirtualMemory(storeId);
    CBinaryBuffer copy = store.GetBufferAdministration().GetBufferToSave();
    ClearAccessCodes(store, copy);
    return copy.ToText();
}

_bstr_t CPersistenceService::WriteToXML()
{
    _bstr_t xml;
    CBaseException failure = CaptureFailure(HERE, [&] {
        const IXMLDOMDocument2Ptr document
            = GetXMLLoader().LoadFromString(EmptyDocument, true, GetNullNamespaceManager());
        {
            const CAutoLock lock(*m_parameters.GetLock());
            document->selectSingleNode(u"//OnlineData")->put_text(GetStoredText(OnlineStoreId));
            document->selectSingleNode(u"//OfflineData")->put_text(GetStoredText(OfflineStoreId));
        }
        const IXMLDOMNodePtr additionalData = document->selectSingleNode(u"//AdditionalData");
        for (const auto& [name, object] : m_additionalData) {
            if (object == nullptr)
                continue;
            const IXMLDOMElementPtr element = document->createElement(name);
            element->setAttribute(name, object->WriteToXML());
            additionalData->appendChild(element);
        }
        xml = document->xml();
    });
    if (failure.HasError()) {
        ReportFailure(u"PERSISTENCE_SERVICE_ERROR_SAVING_DATA", u"Error during saving Device Model data.");
        failure.Throw(HERE);
    }
    return xml;
}

void CPersistenceService::ReadFromXML(const _bstr_t& text)
{
    bool isOtherVersion = false;
    CBaseException failure = CaptureFailure(HERE, [&] {
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(text, true, GetNullNamespaceManager());
        const _bstr_t version = CXMLUtilities::GetAttributeValue(document, u"/DeviceModel", u"version");
        isOtherVersion = CConversions::ToUInt32(version) != ModelVersion;
        if (isOtherVersion)
            throw CBaseException(HERE, ErrorCode::InvalidArgument, version);
        LoadStores(document);
        for (const auto& [name, object] : m_additionalData) {
            if (object != nullptr && document->selectSingleNode(u"//" + name))
                object->ReadFromXML(CXMLUtilities::GetNodeValue(document, u"//@" + name));
        }
        ResetDirty();
    });
    if (!failure.HasError())
        return;
    if (isOtherVersion)
        ReportFailure(u"PERSISTENCE_SERVICE_ERROR_DATA_VERSION_MISMATCH",
            u"Error during loading Device Model data: data version mismatch or invalid data!");
    else
        ReportFailure(u"PERSISTENCE_SERVICE_ERROR_LOADING_DATA", u"Error during loading Device Model data.");
    failure.Throw(HERE);
}

void CPersistenceService::LoadStores(const IXMLDOMDocument2Ptr& document)
{
    std::vector<std::uint8_t> onlineData = GetBytes(document, u"//OnlineData");
    std::vector<std::uint8_t> offlineData = GetBytes(document, u"//OfflineData");

    const CAutoLock lock(*m_parameters.GetLock());
    IVirtualMemory& online = m_parameters.GetVirtualMemory(OnlineStoreId);
    ReplaceBeginning(online.GetBuffer(false), std::move(onlineData));
    online.RunUpdaters();

    IVirtualMemory& offline = m_parameters.GetVirtualMemory(OfflineStoreId);
    ReplaceBeginning(offline.GetBuffer(true), std::move(offlineData));
    offline.RunUpdaters();
    offline.GetBufferAdministration().CommitEdit();
    offline.GetBufferAdministration().ClearModified();
}
