#include "DeviceModel/Methods/MethodVariableVM.h"

#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/ParameterBase.h"

CMethodVariableVM::CMethodVariableVM(ICommonServices& commonServices, const _bstr_t& name)
    : CVirtualMemory(nullptr, commonServices, name, false)
    , m_services(commonServices)
{
}

void CMethodVariableVM::AddParameter(std::unique_ptr<CParameterBase> parameter, std::uint32_t identifier)
{
    if (parameter == nullptr)
        return;
    if (m_identifiers.emplace(parameter->GetName(), identifier).second)
        CVirtualMemory::AddParameter(std::move(parameter), identifier);
    else
        KeepUnlisted(std::move(parameter));
}

std::optional<std::uint32_t> CMethodVariableVM::FindIdentifier(const _bstr_t& name) const
{
    const auto found = m_identifiers.find(name);
    if (found != m_identifiers.end())
        return found->second;
    m_services.GetLogger().Log(
        EDeviceModelLogLevel::Error, u"Access violation!", u"Local variable " + name + u" does not exist");
    return {};
}

CParameterBase* CMethodVariableVM::GetVariable(const _bstr_t& name) const
{
    const auto identifier = FindIdentifier(name);
    return identifier ? GetParameter(*identifier) : nullptr;
}

CPrimitiveParameter* CMethodVariableVM::GetPrimitiveVariable(const _bstr_t& name) const
{
    const auto identifier = FindIdentifier(name);
    return identifier ? &GetPrimitiveParameter(*identifier) : nullptr;
}

CPrimitiveParameter* CMethodVariableVM::GetNumericVariable(const _bstr_t& name) const
{
    const auto identifier = FindIdentifier(name);
    return identifier ? &GetNumericParameter(*identifier) : nullptr;
}
