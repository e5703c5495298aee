#include "DeviceModel/UIDescription/UIService.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Parameters/ParameterStore.h"

namespace {

constexpr const OLECHAR* EmptyLayout = u"<UILayoutDescription />";

}

CUIService::CUIService(const CUIServiceEnvironment& environment, const _bstr_t& layoutPath)
    : CUIServiceBase(environment)
    , m_layoutBuilder(std::make_unique<CLayoutBuilder>())
{
    const CBaseException failure = CaptureFailure(HERE, [&] { m_layoutBuilder->LoadLayoutFile(layoutPath); });
    if (!failure.HasError())
        return;
    LogError(failure.GetErrorText());
    environment.notification.SignalError(u"Error Loading UI Description! DTM's User Interfaces won't work!");
    m_layoutBuilder.reset();
    SetParameterDescriptionBuilder(nullptr);
}

_bstr_t CUIService::GetLayoutDescription(const CUserInfo&, const _bstr_t& progId, std::uint32_t dataSource)
{
    GetEnvironment().parameters.GetVirtualMemory(dataSource); // one that does not exist is thrown
    if (m_layoutBuilder)
        return m_layoutBuilder->SelectLayout(progId);
    LogError(u"Error in CUIService::GetLayoutDescription - there is no layout builder available");
    return EmptyLayout;
}

_bstr_t CUIService::GetLayoutDescription(const CUserInfo&, const _bstr_t&, std::uint32_t, std::int32_t)
{
    return EmptyLayout;
}
