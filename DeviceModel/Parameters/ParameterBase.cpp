#include "DeviceModel/Parameters/ParameterBase.h"

#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "Platform/Fdt/Controls.h"

#include <chrono>
#include <stdexcept>

namespace {

[[noreturn]] void ThrowUnsupported()
{
    throw std::runtime_error(GetLanguageText(u"DATATYPE_UNSUPPORTED_OPERATION").ToAnsi());
}

}

CParameterBase::CParameterBase(
    EParameterKind kind, IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name)
    : m_store(store)
    , m_texts({ name, {}, {}, {} })
    , m_timeStamp(GetCurrentTimeStamp())
    , m_identifier(identifier)
    , m_kind(kind)
{
}

std::int64_t CParameterBase::GetCurrentTimeStamp()
{
    using namespace std::chrono;
    return duration_cast<seconds>(system_clock::now().time_since_epoch()).count();
}

void CParameterBase::NotifyAttributeChanged()
{
    if (m_notifiesChanges)
        m_store.NotifyParameterChanged(ControlUpdate::ParameterAttributeChanged, m_identifier);
}

bool CParameterBase::SetData(std::span<const std::uint8_t>) { ThrowUnsupported(); }
std::span<const std::uint8_t> CParameterBase::GetRawData() const { ThrowUnsupported(); }
CValueWrapper& CParameterBase::GetValueWrapper() { ThrowUnsupported(); }
_bstr_t CParameterBase::GetDisplayValue() const { ThrowUnsupported(); }
bool CParameterBase::SetFromEngineeringValue(const _bstr_t&, _bstr_t&) { ThrowUnsupported(); }
_bstr_t CParameterBase::GetUnit() const { ThrowUnsupported(); }
