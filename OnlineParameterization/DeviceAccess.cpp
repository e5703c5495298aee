#include "OnlineParameterization/DeviceAccess.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "Platform/Com/ComError.h"
#include "Platform/Text/Variant.h"

#include <stdexcept>

CDeviceAccess::CDeviceAccess(ComPtr<IParameterAccess> access, const IUIController& controller)
    : m_access(std::move(access))
    , m_controller(controller)
    , m_descriptions(m_access)
{
}

bool CDeviceAccess::Manage(EEditRequest request, const _bstr_t& data) const
{
    VARIANT_BOOL isAccepted = VARIANT_FALSE;
    CheckResult(m_access->ManageEditSession(DataSource::Online, LONG(request), data.GetBSTR(), &isAccepted));
    return isAccepted == VARIANT_TRUE;
}

bool CDeviceAccess::RequestRead(std::uint32_t parameterId) const
{
    return m_isReady && Manage(EEditRequest::Read, CConversions::ToString(parameterId));
}

void CDeviceAccess::RequestWrite(std::uint32_t parameterId) const
{
    Manage(EEditRequest::Write, CConversions::ToString(parameterId));
}

void CDeviceAccess::RequestUrgentRead(std::uint32_t parameterId) const
{
    VARIANT_BOOL unused = VARIANT_FALSE;
    CheckResult(m_access->RequestParameterRead(DataSource::Online, nullptr, LONG(parameterId), VARIANT_TRUE, &unused));
}

QString CDeviceAccess::Write(std::uint32_t parameterId, const QString& value) const
{
    if (!IsEditAllowed())
        return m_controller.GetTextResource().GetText(QStringLiteral("ONLINE_EDIT_NOT_ALLOWED"));
    // What is shown has fewer digits than the device: only another value may replace it.
    QString refusal = value == GetValue(parameterId) ? QString() : Enter(parameterId, value);
    if (refusal.isEmpty())
        RequestWrite(parameterId);
    return refusal;
}

QString CDeviceAccess::Enter(std::uint32_t parameterId, const QString& value) const
{
    _variant_t errorText;
    CheckResult(
        m_access->SetEngineeringValue(DataSource::Online, LONG(parameterId), ToBstr(value).GetBSTR(), &errorText));
    return ToQString(errorText.ToText());
}

QString CDeviceAccess::GetValue(std::uint32_t parameterId) const
{
    const auto* description = Find(parameterId);
    return description != nullptr ? description->GetValue() : QString();
}

const IParameterDescription* CDeviceAccess::Find(std::uint32_t parameterId) const
{
    return m_descriptions.GetParameter(DataSource::Online, std::int32_t(parameterId));
}

void CDeviceAccess::ThrowUnknown(std::uint32_t parameterId)
{
    throw std::invalid_argument("The DTM does not describe parameter " + std::to_string(parameterId) + " as expected");
}
