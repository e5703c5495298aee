#include "DeviceModel/Methods/BuiltIns/WorkingCopy.h"

#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/AutoLock.h"
#include "DTM/Foundation/FailureFrames.h"
#include "DeviceModel/Methods/MethodExceptions.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Services/Communication.h"

namespace {

// The bytes and not the text: a text is rounded, and may be refused.
void CopyValue(IVirtualMemory& source, IVirtualMemory& destination, std::uint32_t parameterId)
{
    destination.GetPrimitiveParameter(parameterId)
        .GetValueWrapper()
        .SetRawData(source.GetPrimitiveParameter(parameterId).GetRawData());
}

void SendValue(
    IVirtualMemory& workingCopy, IVirtualMemory& deviceStore, ICommunication& communication, std::uint32_t parameterId)
{
    CPrimitiveParameter& parameter = deviceStore.GetPrimitiveParameter(parameterId);
    const std::span<const std::uint8_t> present = parameter.GetRawData();
    const std::vector<std::uint8_t> former(present.begin(), present.end());
    const CAtScopeEnd restore([&] { parameter.GetValueWrapper().SetRawData(former); });
    CopyValue(workingCopy, deviceStore, parameterId);
    communication.WriteParameter(parameterId, true);
}

}

bool SaveValues(IVirtualMemory& workingCopy, IVirtualMemory& deviceStore)
{
    return LogFailureOf(u"Not all values of a method could be saved.", HERE, [&] {
        const CAutoLock lock(*deviceStore.GetLock());
        for (const std::uint32_t parameterId : deviceStore.GetDifferingParameterIds(workingCopy))
            CopyValue(workingCopy, deviceStore, parameterId);
    });
}

void SendAllValues(IVirtualMemory& workingCopy, IVirtualMemory& deviceStore, ICommunication& communication)
{
    const CBaseException failure = CaptureFailure(HERE, [&] {
        for (const std::uint32_t parameterId : deviceStore.GetDifferingParameterIds(workingCopy))
            SendValue(workingCopy, deviceStore, communication, parameterId);
    });
    if (failure.HasError())
        throw CBuiltInAbortException(CBuiltInAbortException::CommunicationFailed, failure.GetErrorText());
}
