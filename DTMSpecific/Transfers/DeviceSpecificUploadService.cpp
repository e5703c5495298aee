#include "DTMSpecific/Transfers/DeviceSpecificUploadService.h"

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DTMSpecific/Parameters/TablePoints.h"
#include "DTMSpecific/Transfers/TransferList.h"
#include "DeviceModel/Commands/CommunicationOptimizer.h"
#include "DeviceModel/Common/Communication.h"

using namespace ParameterId;

void CDeviceSpecificUploadService::BuildParameterList()
{
    ClearParameterList();
    // What the list depends on is the device's own.
    GetCommunication().ReadParameter(Trans1ValveType);
    GetCommunication().ReadParameter(Trans1LinType);
    if (UsesTable(GetOfflineParameters()))
        GetCommunication().ReadParameter(Trans1TabActualNumber);
    // The next download writes it, and must not replace the device's limit by a default.
    GetCommunication().ReadParameter(Trans1TotalValveTravelLimit);
    CCommunicationOptimizer* optimizer = GetCommunication().GetOptimizer();
    if (optimizer == nullptr)
        return;
    for (const std::uint32_t parameterId :
        optimizer->SelectReads(ListDataSet(GetOfflineParameters(), ETransferDirection::Upload)))
        AddParameter(parameterId);
}
