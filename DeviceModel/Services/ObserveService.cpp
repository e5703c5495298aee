#include "DeviceModel/Services/ObserveService.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Parameters/ParameterBase.h"
#include "DeviceModel/Parameters/ParameterStore.h"

#include <algorithm>

void CObserveService::AddObservedParameter(std::uint32_t parameterId)
{
    {
        const CAutoLock lock(m_lock);
        if (std::ranges::find(m_observed, parameterId) != m_observed.end())
            return;
        m_observed.push_back(parameterId);
    }
    NotifyListChanged();
}

void CObserveService::RemoveObservedParameter(std::uint32_t parameterId)
{
    {
        const CAutoLock lock(m_lock);
        if (std::erase(m_observed, parameterId) == 0)
            return;
    }
    NotifyListChanged();
}

void CObserveService::NotifyListChanged() const
{
    m_environment.controls->BroadcastNotification(ControlUpdate::ObserveListChanged, {});
}

_bstr_t CObserveService::GetObserveUIParams() const
{
    _bstr_t xml;
    IgnoreFailureOf([&] {
        const CAutoLock listLock(m_lock);
        const CAutoLock storesLock(*m_environment.parameters->GetLock());
        const IVirtualMemory& online = m_environment.parameters->GetVirtualMemory(OnlineStoreId);
        CXMLDocumentBuilder builder;
        builder.AddElement(u"ObserveUIParams");
        for (const std::uint32_t parameterId : m_observed) {
            const CParameterBase* parameter = online.GetParameter(parameterId);
            if (parameter == nullptr)
                continue;
            builder.AddElement(u"Parameter");
            builder.SetAttribute(u"parameterID", CConversions::ToString(parameterId));
            builder.SetAttribute(u"name", parameter->GetName());
            builder.SetAttribute(u"label", GetLanguageText(parameter->GetLabel()));
            builder.SetAttribute(u"unit", parameter->GetUnit());
            builder.MoveToParent();
        }
        xml = builder.GetXML();
    });
    return xml;
}
