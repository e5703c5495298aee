/*
 * Declares the last class of the device model's hierarchy, which adds overrides but no data of its
 * own. The overrides are private, so they are reached through the base class, and that decides
 * when each of them runs.
 */
#pragma once

#include "DeviceModel/Profibus/ProfibusDeviceModel.h"

// The device model of the Y6 PA.
class CProfibusY6DeviceModel final : public CProfibusDeviceModel {
public:
    // Both outlive the device model.
    CProfibusY6DeviceModel(CDTMBase& dtm, CProfibusPAUtilities& device)
        : CProfibusDeviceModel(dtm, device)
    {
    }

private:
    // Fills the two service members that are inherited from the base class.
    void Callback_CreateUpDownLoadServices(const CUpDownLoadEnvironment& environment) override;

    // Only creates the initializer; ownership passes to the caller.
    std::unique_ptr<IInitializer> CreateParameterInitializer(
        IVirtualMemory& store, ICommonServices* commonServices, IOperations* operations) override;
    void AddCommands(CCommandAssembler& assembler, CCommandSelector& selector, CProfibusBlockStore& blocks) override;
    void AddMethods(CMethodEnvironment& environment) override;
    void AddMenus(IMenuBuilder& menus) override;
    void SetUpIdentification(CProfibusPAIdentificationService& identification) override;

    void FillModules(IModuleParameters& modules, const INameLookup& names) override;
    void CreateUserParameters(
        IUserParameters& parameters, ICommonServices& commonServices, IVirtualMemory& store) override;
};
