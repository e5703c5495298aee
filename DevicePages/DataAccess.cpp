#include "DevicePages/DataAccess.h"

#include "Platform/Com/ComError.h"
#include "Platform/Text/Variant.h"

#include <stdexcept>

CDataAccess::CDataAccess(ComPtr<IParameterAccess> access, std::int32_t dataSource, const IUIController& controller)
    : m_access(std::move(access))
    , m_dataSource(dataSource)
    , m_controller(controller)
    , m_descriptions(m_access)
{
}

bool CDataAccess::Manage(EEditRequest request, const _bstr_t& data) const
{
    VARIANT_BOOL isAccepted = VARIANT_FALSE;
    CheckResult(m_access->ManageEditSession(m_dataSource, LONG(request), data.GetBSTR(), &isAccepted));
    return isAccepted == VARIANT_TRUE;
}

QString CDataAccess::Enter(std::uint32_t parameterId, const QString& value) const
{
    _variant_t errorText;
    CheckResult(m_access->SetEngineeringValue(m_dataSource, LONG(parameterId), ToBstr(value).GetBSTR(), &errorText));
    return ToQString(errorText.ToText());
}

QString CDataAccess::GetValue(std::uint32_t parameterId) const
{
    const auto* description = Find(parameterId);
    return description != nullptr ? description->GetValue() : QString();
}

QString CDataAccess::GetItem(const _bstr_t& name) const
{
    const ComPtr<IDTMBaseServices> dtm = m_access;
    _variant_t value;
    const bool isKnown = dtm && SUCCEEDED(dtm->GetItem(name.GetBSTR(), &value));
    return isKnown ? ToQString(value.ToText()) : QString();
}

const IParameterDescription* CDataAccess::Find(std::uint32_t parameterId) const
{
    return m_descriptions.GetParameter(m_dataSource, std::int32_t(parameterId));
}

void CDataAccess::ThrowUnknown(std::uint32_t parameterId)
{
    throw std::invalid_argument("The DTM does not describe parameter " + std::to_string(parameterId) + " as expected");
}
