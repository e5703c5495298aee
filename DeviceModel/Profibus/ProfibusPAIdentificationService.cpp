/*
 * Compares up to three parameters read from the device with the values expected of it, and
 * remembers the number of the connection over which they matched. Both ReadIdentificationData,
 * which connects by itself and reports by its result, and EnsureRightDevice, which guards commands
 * and throws, end in ReadAndCompare. That reads into the online store and then compares there. A
 * match holds only while that connection lasts, so a new connection leads to a new question.
 */
#include "DeviceModel/Profibus/ProfibusPAIdentificationService.h"

#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"
#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/AutoFlag.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/Types/EnumParameter.h"
#include "DeviceModel/Profibus/ProfibusCommunicationService.h"

namespace {

// The device fills its texts up with blanks, their defaults end in zeros.
_bstr_t TrimFilling(const _bstr_t& text)
{
    // For "AB", two blanks and a zero, the first cut leaves "AB" with its blanks and the second
    // leaves "AB". Without a zero the first cut keeps everything. A text of blanks alone becomes
    // empty, as npos + 1 wraps to 0.
    std::u16string_view trimmed = text;
    trimmed = trimmed.substr(0, trimmed.find(u'\0'));
    return trimmed.substr(0, trimmed.find_last_not_of(u' ') + 1);
}

}

void CProfibusPAIdentificationService::SetDeviceIdParameter(std::uint32_t parameterId)
{
    m_deviceIdParameter = parameterId; // also when it is missing: no device is the right one then
    m_deviceId = TrimFilling(m_parameters.GetPrimitiveParameter(parameterId).GetValueWrapper().ToText());
}

void CProfibusPAIdentificationService::SetManufacturerIdParameter(std::uint32_t parameterId)
{
    m_manufacturerIdParameter = parameterId;
    m_manufacturerId = m_parameters.GetPrimitiveParameter(parameterId).GetValueWrapper().GetUInt16();
}

bool CProfibusPAIdentificationService::ReadIdentificationData()
{
    bool isIdentified = false;
    // Cleared first and set only after a completed comparison, so a failed connection or read does
    // not count as another device.
    m_hasOtherAnswered = false;
    LogFailureOf({}, HERE.NamedInLog(), [&] {
        if (!EnsureConnect())
            return;
        isIdentified = ReadAndCompare();
        m_hasOtherAnswered = !isIdentified;
        // Runs inside the guarded body, so a failure of the handler is logged too and the result
        // stays false.
        if (m_hasOtherAnswered && m_onWrongDevice)
            m_onWrongDevice(true);
    });
    return isIdentified;
}

bool CProfibusPAIdentificationService::EnsureRightDevice()
{
    // The question reads parameters by commands of its own. Without this branch a command that
    // comes here meanwhile would start the question again, without end.
    if (m_isAsking)
        return m_communication.GetDeviceCommunication()->GetConnectionNumber() == m_askedConnection;
    if (!IsConfigured())
        return false;
    // On a connection already identified nothing is read again. A read that fails throws from here
    // before the handler is called, since no other device has shown itself.
    if (!IsIdentified() && !ReadAndCompare()) {
        if (m_onWrongDevice)
            m_onWrongDevice(false);
        throw CBaseException(HERE, ErrorCode::RequestDenied, {});
    }
    return true;
}

bool CProfibusPAIdentificationService::IsIdentified() const
{
    const CProfibusPAUtilities* device = m_communication.GetDeviceCommunication();
    return device != nullptr && device->IsConnected() && device->GetConnectionNumber() == m_identifiedConnection;
}

// Access to the device is held only for connecting and is given back on return. False means that
// there is no device object or that someone else has the access.
bool CProfibusPAIdentificationService::EnsureConnect()
{
    CProfibusPAUtilities* device = m_communication.GetDeviceCommunication();
    if (device == nullptr)
        return false;
    const CAutoProfibusAccessRelease ownership(*device);
    if (!ownership.IsOwner())
        return false;
    if (!device->IsConnected())
        device->QuickConnect();
    return true;
}

bool CProfibusPAIdentificationService::ReadAndCompare()
{
    const CAutoFlag asking(m_isAsking);
    // Values read over a connection that was not identified may come from another device, so they
    // must not be taken for fresh ones.
    if (!IsIdentified())
        m_communication.ForgetReadValues();
    // Forgotten before the first read: if one throws, the device counts as not identified.
    m_identifiedConnection = 0;
    // A transfer has selected the offline store, whose values are not the device's.
    const CAtScopeEnd restore(
        [this, selected = m_parameters.GetSelectedVirtualMemoryId()] { m_parameters.SelectVirtualMemory(selected); });
    m_parameters.SelectVirtualMemory(OnlineStoreId);
    const CProfibusPAUtilities& device = *m_communication.GetDeviceCommunication();
    // When not connected, the first read is expected to make the next connection. With 4 as the
    // latest number, 5 is asked for; EnsureRightDevice then answers false until the number is 5,
    // and true from there on.
    m_askedConnection = device.IsConnected() ? device.GetConnectionNumber() : device.GetConnectionNumber() + 1;
    for (const std::uint32_t parameterId : { m_deviceIdParameter, m_manufacturerIdParameter, m_thirdParameter }) {
        if (parameterId != 0)
            Read(parameterId);
    }
    if (!Compare())
        return false;
    m_identifiedConnection = m_askedConnection;
    return true;
}

// A parameter that is not set passes, so with none set the result is true. The lock is held
// throughout, so that the values are compared in one state.
bool CProfibusPAIdentificationService::Compare() const
{
    const CAutoLock lock(*m_parameters.GetLock());
    const auto find = [this](std::uint32_t parameterId) -> const CPrimitiveParameter* {
        return parameterId != 0 ? &m_parameters.GetPrimitiveParameter(parameterId) : nullptr;
    };
    if (const auto* manufacturerId = find(m_manufacturerIdParameter);
        manufacturerId != nullptr && manufacturerId->GetValueWrapper().GetUInt16() != m_manufacturerId)
        return false;
    if (const auto* third = find(m_thirdParameter)) {
        // A third parameter that is not an enumeration can never match, as it has no list to judge
        // by.
        const auto* listed = dynamic_cast<const CEnumParameter*>(third);
        if (listed == nullptr || !listed->IsPossibleValue(listed->GetValueWrapper().GetUInt16()))
            return false;
    }
    const auto* deviceId = find(m_deviceIdParameter);
    return deviceId == nullptr || TrimFilling(deviceId->GetValueWrapper().ToText()) == m_deviceId;
}

// Throws instead of returning, so that Compare is not reached and the connection stays
// unidentified.
void CProfibusPAIdentificationService::Read(std::uint32_t parameterId)
{
    // A parameter that cannot be read would be passed over, and its old value compared.
    const CPrimitiveParameter& parameter = m_parameters.GetPrimitiveParameter(parameterId);
    if (!m_communication.GetCommandSelector().HasReadCommand(parameterId) || !parameter.IsVisible()
        || !parameter.IsReadable())
        throw CBaseException(HERE, ErrorCode::RequestDenied, parameter.GetName());
    m_communication.ReadParameter(parameterId);
}
