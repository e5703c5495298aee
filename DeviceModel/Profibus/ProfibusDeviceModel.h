#pragma once

#include "DeviceModel/DeviceModelBase.h"
#include "DeviceModel/Profibus/Modules/ModuleParameters.h"

class CCommandAssembler;
class CCommandSelector;
class CProfibusBlockStore;
class CProfibusCommunicationService;
class CProfibusExportService;
class CProfibusPAIdentificationService;
class CProfibusPAUtilities;
class IInitializer;
class IMenuBuilder;
class IOperations;

// The device model of a PROFIBUS PA device. The derived class brings the device's own tables.
class CProfibusDeviceModel : public CDeviceModelBase, private IModuleTables {
public:
    // Creates everything, once; see CDeviceModelBase::Initialize. The controls are those of the two data sets.
    void InitializeModel(const _bstr_t& offlineProgId, const _bstr_t& onlineProgId);

    // Null until the model is initialized.
    CProfibusExportService* GetProfibusExportService() const;
    CProfibusPAIdentificationService* GetProfibusIdentificationService() const;

protected:
    // Both outlive the device model.
    CProfibusDeviceModel(CDTMBase& dtm, CProfibusPAUtilities& device)
        : CDeviceModelBase(dtm)
        , m_device(device)
    {
    }

    // The device's tables. A failure of the first two is logged and ends there, what they created stays.
    virtual std::unique_ptr<IInitializer> CreateParameterInitializer(
        IVirtualMemory& store, ICommonServices* commonServices, IOperations* operations)
        = 0;
    virtual void AddCommands(CCommandAssembler& assembler, CCommandSelector& selector, CProfibusBlockStore& blocks) = 0;
    virtual void AddMethods(CMethodEnvironment& environment) = 0;
    virtual void AddMenus(IMenuBuilder& menus) = 0;
    // Names the parameters by which the device is identified; they have their defaults then.
    virtual void SetUpIdentification(CProfibusPAIdentificationService& identification) = 0;

private:
    void Callback_CreateCommunicationLayer() override;
    void Callback_CreateIdentificationService() override;
    void Callback_CreateMethodLayer() override;
    void Callback_CreateExportService() override;
    void Callback_RunInitializers() override;

    CProfibusCommunicationService& GetProfibusCommunication() const;
    IModuleTables& GetModuleTables() { return *this; }

    CProfibusPAUtilities& m_device;
};
