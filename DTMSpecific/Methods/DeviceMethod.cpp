/*
 * A device method hands control to its body, which calls back the steps defined here. Most steps
 * pass on to the built-ins, after turning text numbers into language texts and commands into their
 * numbers. Values travel through the store of the run: a read command fills it, GetValue and
 * Assign work on it, and a write command sends from it. So a value has to be assigned before its
 * write command, and read before it is looked at.
 */
#include "DTMSpecific/Methods/DeviceMethod.h"

#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Profibus/ProfibusCommunicationService.h"

CDeviceMethod::CDeviceMethod(CMethodEnvironment& environment, std::int32_t methodId, const _bstr_t& name, Body body)
    : CPROFIBUSMethodBase(environment, methodId, name, {})
    , m_body(std::move(body))
{
}

_bstr_t CDeviceMethod::DoExecute(const _bstr_t& argument, IMethod*)
{
    m_body(*this, argument);
    return {};
}

// In the method mode_method, number 3 is looked up as mode_method_3. Renaming a method therefore
// cuts it off from its texts.
_bstr_t CDeviceMethod::GetText(std::int32_t number) const
{
    return GetLanguageText(GetName() + u"_" + CConversions::ToString(number));
}

_bstr_t CDeviceMethod::GetText(std::int32_t number, const _bstr_t& note) const
{
    return note.empty() ? GetText(number) : GetText(number) + u" " + note;
}

void CDeviceMethod::Acknowledge(
    std::int32_t textNumber, const std::vector<std::uint32_t>& parameterIds, const _bstr_t& note)
{
    m_builtIns.Acknowledge(GetText(textNumber, note), parameterIds);
}

void CDeviceMethod::Conclude(std::int32_t textNumber, const _bstr_t& note)
{
    ClearAbort(); // it has done its work, and would take the page away before anybody has read it
    const _bstr_t text = GetText(textNumber, note);
    // Without a user interface and without a frame the text reaches nobody; the run ends all the
    // same.
    if (!m_builtIns.Tell(text) && GetEnvironment().frame != nullptr)
        GetEnvironment().frame->SignalError(text);
}

void CDeviceMethod::Delay(std::uint32_t seconds, std::int32_t textNumber)
{
    m_builtIns.Delay(seconds, GetText(textNumber));
}

// Question and options are two texts, the options all in one. Callers compare the answer with 0
// and 1, so the order of the options within their text matters to them.
std::uint32_t CDeviceMethod::Select(std::int32_t promptNumber, std::int32_t optionsNumber)
{
    return m_builtIns.SelectFromList(GetText(promptNumber), GetText(optionsNumber));
}

bool CDeviceMethod::Enter(std::int32_t promptNumber, std::uint32_t parameterId)
{
    return m_builtIns.GetDevVarValue(GetText(promptNumber), parameterId);
}

std::uint8_t CDeviceMethod::GetValue(std::uint32_t parameterId) const
{
    // Held until the value has been copied out. The device isn't asked: this is what was last read
    // or assigned.
    const CAutoLock lock(*GetEnvironment().parameters.GetLock());
    return GetStore().GetPrimitiveParameter(parameterId).GetValueWrapper().GetUInt8();
}

void CDeviceMethod::Assign(std::uint32_t parameterId, std::int32_t value)
{
    // What comes next would send or show another value.
    if (!m_builtIns.AssignInteger(parameterId, value))
        ThrowAbort();
}

void CDeviceMethod::Read(EMethodCommand command) { m_builtIns.ReadCommand({ static_cast<std::int32_t>(command), 0 }); }

std::uint8_t CDeviceMethod::Read(EMethodCommand command, std::uint32_t parameterId)
{
    Read(command);
    return GetValue(parameterId);
}

void CDeviceMethod::Write(EMethodCommand command)
{
    m_builtIns.WriteCommand({ static_cast<std::int32_t>(command), 0 });
}

void CDeviceMethod::Write(EMethodCommand command, std::uint32_t parameterId, std::int32_t value)
{
    // An assignment that fails aborts here, so the command never sends the former value.
    Assign(parameterId, value);
    Write(command);
}

std::uint32_t CDeviceMethod::GetConnectionNumber() const
{
    // A missing service, one of another type and a missing device all end in 0. Callers compare
    // two numbers: CSelfCalibration trusts a final status only if the number is the same as when
    // it last heard the device at work.
    const auto* service = dynamic_cast<CProfibusCommunicationService*>(GetEnvironment().communication);
    const CProfibusPAUtilities* device = service != nullptr ? service->GetDeviceCommunication() : nullptr;
    return device != nullptr ? device->GetConnectionNumber() : 0;
}
