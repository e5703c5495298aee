#include "DeviceModel/Parameters/ParameterFactory.h"

#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/ParameterStore.h"

namespace {

CSharedUntilChanged<CNumericOptions> MakeOptions(const OLECHAR* displayFormat)
{
    CNumericOptions options;
    options.displayFormat = displayFormat;
    return CSharedUntilChanged(options);
}

}

template <class Parameter, class... Arguments>
Parameter* CParameterFactory::Create(std::uint32_t identifier, const Arguments&... arguments)
{
    auto parameter = std::make_unique<Parameter>(m_store, identifier, arguments...);
    Parameter* created = parameter.get();
    m_store.AddParameter(std::move(parameter), identifier);
    return created;
}

void CParameterFactory::RegisterName(std::uint32_t identifier, const _bstr_t& name)
{
    if (m_commonServices != nullptr)
        m_commonServices->GetLookupService().AddNameForID(identifier, name);
}

CNumericParameter* CParameterFactory::CreateNumericParameter(
    std::uint32_t identifier, const _bstr_t& name, EValueType type)
{
    if (!IsNumberType(type))
        return nullptr;
    static const auto unsignedOptions = MakeOptions(u"%u");
    static const auto signedOptions = MakeOptions(u"%d");
    auto* parameter = Create<CNumericParameter>(identifier, name, type);
    if (type <= EInt32)
        parameter->SetOptions(type <= EUInt32 ? unsignedOptions : signedOptions);
    if (!name.empty())
        RegisterName(identifier, name);
    return parameter;
}

CEnumParameter* CParameterFactory::CreateEnumParameter(std::uint32_t identifier, const _bstr_t& name, EValueType type)
{
    if (!IsEnumType(type))
        return nullptr;
    auto* parameter = Create<CEnumParameter>(identifier, name, type);
    RegisterName(identifier, name);
    return parameter;
}

CBitEnumParameter* CParameterFactory::CreateBitEnumParameter(
    std::uint32_t identifier, const _bstr_t& name, EValueType type)
{
    if (!IsBitEnumType(type))
        return nullptr;
    auto* parameter = Create<CBitEnumParameter>(identifier, name, type);
    RegisterName(identifier, name);
    return parameter;
}

CStringParameter* CParameterFactory::CreateStringParameter(
    std::uint32_t identifier, const _bstr_t& name, EValueType type, std::uint32_t length)
{
    if (!IsStringType(type))
        return nullptr;
    auto* parameter = Create<CStringParameter>(identifier, name, type, length);
    parameter->ApplyDefault();
    if (type != EOctetString)
        RegisterName(identifier, name);
    return parameter;
}

CTimeParameter* CParameterFactory::CreateTimeParameter(std::uint32_t identifier, const _bstr_t& name, ETimeKind kind)
{
    auto* parameter = Create<CTimeParameter>(identifier, name, kind);
    parameter->ApplyDefault();
    RegisterName(identifier, name);
    return parameter;
}

CStandardCollectionParameter* CParameterFactory::CreateCollection(std::uint32_t identifier, const _bstr_t& name)
{
    auto* parameter = Create<CStandardCollectionParameter>(identifier, name);
    RegisterName(identifier, name);
    return parameter;
}
