/*
 * Plugs the parts that are specific to this device into the general device model. Most overrides
 * create an initializer on the spot, run it and drop it, so that its results remain only in the
 * objects passed in by reference. CreateParameterInitializer hands its initializer out instead,
 * and the transfer services are kept in members of the base class.
 */
#include "DTMSpecific/Y6DeviceModel.h"

#include "DTMSpecific/Commands/CommandInitializer.h"
#include "DTMSpecific/DeviceModelServicesInitializer.h"
#include "DTMSpecific/Menus/MenuInitializer.h"
#include "DTMSpecific/Methods/MethodInitializer.h"
#include "DTMSpecific/Modules/ChannelInitializer.h"
#include "DTMSpecific/Modules/UserParameterInitializer.h"
#include "DTMSpecific/Parameters/ParameterInitializer.h"
#include "DTMSpecific/Transfers/DeviceSpecificDownloadService.h"
#include "DTMSpecific/Transfers/DeviceSpecificUploadService.h"

void CProfibusY6DeviceModel::Callback_CreateUpDownLoadServices(const CUpDownLoadEnvironment& environment)
{
    // Both services get the same environment; another call replaces the earlier ones.
    m_uploadService = std::make_unique<CDeviceSpecificUploadService>(environment);
    m_downloadService = std::make_unique<CDeviceSpecificDownloadService>(environment);
}

// The caller owns the result and must run Initialize itself, unlike with the methods below, which
// have finished their work when they return.
std::unique_ptr<IInitializer> CProfibusY6DeviceModel::CreateParameterInitializer(
    IVirtualMemory& store, ICommonServices* commonServices, IOperations* operations)
{
    return std::make_unique<CParameterInitializer>(store, commonServices, operations);
}

void CProfibusY6DeviceModel::AddCommands(
    CCommandAssembler& assembler, CCommandSelector& selector, CProfibusBlockStore& blocks)
{
    // The temporary lives until the end of this statement, so nothing may keep a pointer to the
    // initializer itself.
    CProfibusCommandInitializer(assembler, selector, blocks).Initialize();
}

void CProfibusY6DeviceModel::AddMethods(CMethodEnvironment& environment)
{
    CMethodInitializer(environment).Initialize();
}

void CProfibusY6DeviceModel::AddMenus(IMenuBuilder& menus) { CMenuInitializer(menus).Initialize(); }

void CProfibusY6DeviceModel::SetUpIdentification(CProfibusPAIdentificationService& identification)
{
    CDeviceModelServicesInitializer(identification).Initialize();
}

void CProfibusY6DeviceModel::FillModules(IModuleParameters& modules, const INameLookup& names)
{
    CProfibusChannelInitializer(modules, names).Initialize();
}

void CProfibusY6DeviceModel::CreateUserParameters(
    IUserParameters& parameters, ICommonServices& commonServices, IVirtualMemory& store)
{
    CProfibusUserParameterInitializer(parameters, commonServices, store).Initialize();
}
