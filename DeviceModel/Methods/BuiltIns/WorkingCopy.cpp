#include "DeviceModel/Methods/BuiltIns/WorkingCopy.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Methods/MethodExceptions.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"

void ReceiveValues(const CWorkingCopy& copy, const std::vector<CTransactionItem>& items)
{
    const CAutoLock lock(*copy.deviceStore.GetLock());
    for (const CTransactionItem& item : items) {
        CValueWrapper& value = copy.store.GetPrimitiveParameter(item.parameterId).GetValueWrapper();
        value.SetRawData(copy.deviceStore.GetPrimitiveParameter(item.parameterId).GetRawData());
        value.CopyToBuffer(copy.formerValues);
    }
}

bool SaveValues(const CWorkingCopy& copy)
{
    return LogFailureOf(u"Not all values of a method could be saved.", HERE, [&] {
        const CAutoLock lock(*copy.deviceStore.GetLock());
        // Values move as bytes: a text is rounded, and may be refused.
        for (const std::uint32_t parameterId : copy.store.GetDifferingParameterIds(copy.formerValues)) {
            copy.deviceStore.GetBufferAdministration().SetModified();
            copy.deviceStore.GetPrimitiveParameter(parameterId)
                .GetValueWrapper()
                .SetRawData(copy.store.GetPrimitiveParameter(parameterId).GetRawData());
        }
    });
}

void SendAllValues(const CWorkingCopy& copy, ICommunication& communication)
{
    const CBaseException failure = CaptureFailure(HERE, [&] {
        for (const std::uint32_t parameterId : copy.store.GetDifferingParameterIds(copy.formerValues))
            communication.WriteParameterFrom(copy.store, parameterId);
    });
    if (failure.HasError())
        throw CBuiltInAbortException(CBuiltInAbortException::CommunicationFailed, failure.GetErrorText());
}
