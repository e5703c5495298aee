#include "DTMSpecific/Y6DeviceModel.h"

#include "DTMSpecific/Methods/MethodInitializer.h"
#include "DTMSpecific/Parameters/ParameterInitializer.h"

void CProfibusY6DeviceModel::Callback_CreateUpDownLoadServices(const CUpDownLoadEnvironment& environment)
{
    CProfibusDeviceModel::Callback_CreateUpDownLoadServices(environment);
}

std::unique_ptr<IInitializer> CProfibusY6DeviceModel::CreateParameterInitializer(
    IVirtualMemory& store, ICommonServices* commonServices, IOperations* operations)
{
    return std::make_unique<CParameterInitializer>(store, commonServices, operations);
}

void CProfibusY6DeviceModel::AddCommands(CCommandAssembler&, CCommandSelector&, CProfibusBlockStore&) { }
void CProfibusY6DeviceModel::AddMethods(CMethodEnvironment& environment)
{
    CMethodInitializer(environment).Initialize();
}

void CProfibusY6DeviceModel::AddMenus(IMenuBuilder&) { }
void CProfibusY6DeviceModel::SetUpIdentification(CProfibusPAIdentificationService&) { }
void CProfibusY6DeviceModel::FillModules(IModuleParameters&, const INameLookup&) { }
void CProfibusY6DeviceModel::CreateUserParameters(IUserParameters&, ICommonServices&, IVirtualMemory&) { }
