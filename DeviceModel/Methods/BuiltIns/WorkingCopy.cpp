#include "DeviceModel/Methods/BuiltIns/WorkingCopy.h"

#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Methods/MethodExceptions.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Services/Communication.h"

namespace {

using Bytes = std::vector<std::uint8_t>;

// Values move as bytes: a text is rounded, and may be refused.
Bytes GetBytes(const IVirtualMemory& store, std::uint32_t parameterId)
{
    const std::span<const std::uint8_t> bytes = store.GetPrimitiveParameter(parameterId).GetRawData();
    return { bytes.begin(), bytes.end() };
}

// Answers the former value.
Bytes Exchange(IVirtualMemory& deviceStore, std::uint32_t parameterId, const Bytes& bytes)
{
    const CAutoLock lock(*deviceStore.GetLock());
    Bytes former = GetBytes(deviceStore, parameterId);
    deviceStore.GetPrimitiveParameter(parameterId).GetValueWrapper().SetRawData(bytes);
    return former;
}

std::vector<std::uint32_t> GetChangedParameterIds(IVirtualMemory& workingCopy, const IVirtualMemory& deviceStore)
{
    const CAutoLock lock(*deviceStore.GetLock());
    return deviceStore.GetDifferingParameterIds(workingCopy);
}

}

bool SaveValues(IVirtualMemory& workingCopy, IVirtualMemory& deviceStore)
{
    return LogFailureOf(u"Not all values of a method could be saved.", HERE, [&] {
        for (const std::uint32_t parameterId : GetChangedParameterIds(workingCopy, deviceStore))
            Exchange(deviceStore, parameterId, GetBytes(workingCopy, parameterId));
    });
}

void SendAllValues(IVirtualMemory& workingCopy, IVirtualMemory& deviceStore, ICommunication& communication)
{
    const CBaseException failure = CaptureFailure(HERE, [&] {
        for (const std::uint32_t parameterId : GetChangedParameterIds(workingCopy, deviceStore)) {
            const Bytes former = Exchange(deviceStore, parameterId, GetBytes(workingCopy, parameterId));
            const CAtScopeEnd restore([&] {
                LogFailureOf(u"A value of a method could not be taken back.", HERE,
                    [&] { Exchange(deviceStore, parameterId, former); });
            });
            communication.WriteParameter(parameterId, true);
        }
    });
    if (failure.HasError())
        throw CBuiltInAbortException(CBuiltInAbortException::CommunicationFailed, failure.GetErrorText());
}
