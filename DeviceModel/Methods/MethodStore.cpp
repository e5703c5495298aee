#include "DeviceModel/Methods/MethodStore.h"

#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Common/Method.h"
#include "Platform/Text/Format.h"

#include <utility>

CMethodStore::CMethodStore(ICommonServices& commonServices)
    : m_commonServices(commonServices)
{
}

CMethodStore::~CMethodStore() = default;

void CMethodStore::AddMethod(std::int32_t methodId, std::unique_ptr<IMethod> method)
{
    const _bstr_t name = method->GetName();
    std::unique_ptr<IMethod>& place = m_methods[methodId];
    if (place != nullptr) {
        m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, u"Access violation!",
            FormatText(u"There is already a method with id %d ! The old one was overwritten.", methodId));
        m_replaced.push_back(std::move(place));
    }
    place = std::move(method);
    m_commonServices.GetLookupService().AddNameForID(static_cast<std::uint32_t>(methodId), name);
}

IMethod* CMethodStore::GetMethod(std::int32_t methodId) const
{
    const auto found = m_methods.find(methodId);
    if (found != m_methods.end())
        return found->second.get();
    m_commonServices.GetLogger().Log(
        EDeviceModelLogLevel::Error, u"Access violation!", FormatText(u"Method with id %d does not exist", methodId));
    return nullptr;
}
