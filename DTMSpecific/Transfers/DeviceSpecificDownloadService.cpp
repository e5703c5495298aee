/*
 * Builds the list of parameters to write: it first reads the modes from the device, then adds what
 * ListDataSet names for a download.
 */
#include "DTMSpecific/Transfers/DeviceSpecificDownloadService.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DTMSpecific/Transfers/TransferList.h"
#include "DeviceModel/Common/Communication.h"

using namespace ParameterId;

void CDeviceSpecificDownloadService::BuildParameterList()
{
    // Without this, a second run would add to the earlier list.
    ClearParameterList();
    // The modes are the device's own: the data set takes them over.
    for (const EParameterId mode : { Func1TargetMode, Func2TargetMode, Func3TargetMode, Trans1ActualMode })
        GetCommunication().ReadParameter(mode);
    for (const std::uint32_t parameterId : ListDataSet(GetOfflineParameters(), ETransferDirection::Download))
        AddParameter(parameterId);
}
