#include "DTM/Framework/Object/DTMBaseImpl.h"

#include "DTM/Documents/FdtVersionExtender.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/Decouplers.h"
#include "DTM/Foundation/Threads/GIT.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Files/Files.h"

#include <mutex>
#include <utility>

namespace {

ComPtr<IFdtChannelCollection> CreateChannelDictionary()
{
    ComPtr<IFdtChannelCollection> channels;
    return SUCCEEDED(CreateComponent(CLSID_ChannelDictionary, channels)) ? channels : nullptr;
}

// The last DTM of the process takes the shared schemas and texts with it. A new one that starts meanwhile, on another
// thread, waits until they are gone, and loads its own.
void CountObject(bool isNew)
{
    static Platform::CriticalSection lock; // guards the count and the removal
    static std::int32_t count = 0;
    const std::lock_guard guard(lock);
    count += isNew ? 1 : -1;
    if (count == 0) {
        GetXMLLoader().ResetSchemaCache();
        GetLanguageSupport().Clear();
    }
}

// Puts an interface into the global interface table in place of the one there.
template <class Interface> void Replace(std::atomic<DWORD>& cookie, const ComPtr<Interface>& object)
{
    GetGIT().RevokeInterface(cookie.exchange(0));
    if (object)
        cookie = GetGIT().RegisterInterface(object);
}

}

CDTMBaseImpl::CDTMBaseImpl() = default;

CDTMBaseImpl::~CDTMBaseImpl() { GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, HERE, {}, {}); }

void CDTMBaseImpl::InitializeFramework(const void* module)
{
    CountObject(true);
    m_isInitialized = true;
    m_linkedDtms.SetContainerServices(this);
    SelfRegistration(module);
    m_channels = CreateChannelDictionary();
    if (!m_channels)
        throw CBaseException(HERE, ErrorCode::ComObjectNotCreated, u"CChannelDictionary");
    m_versionExtender = std::make_unique<CFdtVersionExtender_1_2>(this);
    m_persistenceManager.Initialize(this, this, this, this, &m_deviceType);
    m_parameterDocument.Initialize(this, {});
    m_functionManager.Initialize(this, this, &m_uiManager, this);
    m_uiManager.Initialize(this, this);
    m_onlineStateObserver.Initialize(&m_stateMachine.GetTracker(), this, this, &m_uiManager);
}

void CDTMBaseImpl::SelfRegistration(const void* module)
{
    if (module == nullptr || CreateChannelDictionary())
        return;
    // Only these two places: a bare name would be searched for wherever the process was started.
    const _bstr_t folders[] = { Platform::GetSystemLibraryFolder(), GetModuleDirectory(module) };
    for (const _bstr_t& folder : folders) {
        if (!folder.empty() && SUCCEEDED(Platform::RegisterServer(CombinePath(folder, u"VelmoraSatellite_01.dll"))))
            return;
    }
    throw CBaseException(HERE, ErrorCode::ComObjectNotCreated, {});
}

void CDTMBaseImpl::TerminateFramework()
{
    if (!m_isInitialized)
        return;
    _bstr_t tag; // a device that cannot tell it must not stop what follows
    IgnoreFailureOf([&] { tag = GetTag(); });
    const auto log = [&](std::int32_t level, const OLECHAR* text) { GetLogger().Log(level, tag, HERE, text, {}); };
    log(LOG_LEVEL_LIBRARY_TRACE, u"");
    m_onlineStateObserver.Terminate();
    m_uiManager.Shutdown();
    m_uiManager.RevokeControls();
    SetContainer(nullptr);
    SetCommunicationInterface(nullptr);
    m_stateMachine.GetTracker().Clear();
    // Only now, since the parts that end still ask for the state. One of them may have ended the framework already.
    if (!m_isInitialized.exchange(false))
        return;
    m_channels.Reset();
    CountObject(false);
    if (s_borrowedDtms != 0)
        log(LOG_LEVEL_WARNING, u"Imbalance between GetDTMForSystemTag and ReleaseDTMForSystemTag detected!");
}

void CDTMBaseImpl::SetContainer(const ComPtr<IFdtContainer>& container)
{
    Replace(m_containerCookie, container);
    if (!container)
        return;
    _bstr_t path;
    if (SUCCEEDED(container->GetXMLSchemaPath(path.GetAddress())))
        SetText(m_schemaPath, path);
}

void CDTMBaseImpl::SetCommunicationInterface(const ComPtr<IFdtCommunication>& communication)
{
    Replace(m_communicationCookie, communication);
}

ComPtr<IFdtContainer> CDTMBaseImpl::GetFrameInterface()
{
    return GetGIT().GetInterface<IFdtContainer>(m_containerCookie);
}

ComPtr<IFdtCommunication> CDTMBaseImpl::GetCommunication()
{
    return GetGIT().GetInterface<IFdtCommunication>(m_communicationCookie);
}

void CDTMBaseImpl::SetUserInfo(const _bstr_t& userInformation)
{
    RethrowFrom(HERE, [&] { m_userInfo.LoadFromXML(userInformation); });
}

void CDTMBaseImpl::SetDeviceType(const CDeviceType& deviceType)
{
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, GetTag(), HERE, {}, {});
    deviceType.CopyTo(m_deviceType);
}

CFdtVersionExtenderBase& CDTMBaseImpl::GetVersionExtender() const
{
    if (!m_versionExtender)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});
    return *m_versionExtender;
}

ComPtr<IFdtChannel> CDTMBaseImpl::FindChannelByName(const _bstr_t& channelId)
{
    ComPtr<IDispatch> channel;
    const HRESULT result = m_channels->get_Item(_variant_t(channelId), channel.GetAddress());
    if (FAILED(result) || !channel)
        throw CBaseException(HERE, ErrorCode::ChannelNotFound, {});
    return channel;
}
