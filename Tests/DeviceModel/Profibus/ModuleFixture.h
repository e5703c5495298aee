/*
 * Prepares a configured device for tests of CProfibusExportService, with the fixture itself as the
 * service's module tables. SetUp brings the DTM into its state, registers a read command and then
 * hands the loaded GSD data to the service. Through FillModules and CreateUserParameters the
 * service can ask which parameters belong to which module and which ones the user may set.
 */
#pragma once

#include "DTM/Documents/DeviceType.h"
#include "DeviceModel/Profibus/ProfibusCommandBlock.h"
#include "DeviceModel/Profibus/ProfibusExportService.h"
#include "Tests/DeviceModel/Profibus/GsdFixture.h"
#include "Tests/DeviceModel/Services/ServiceFixture.h"

// A device with two slots and three modules: "Level" and "All" carry cyclic values, "None" has none.
class CModuleTest : public CServiceTest, public CGsdFixture, private IModuleTables {
protected:
    enum EUserParameter : std::uint32_t { Small = 500, Large };

    // "Level" and "None" have no number of their own and get 1 and 3 around the 2 of "All"; the
    // slot lines rely on these numbers.
    static constexpr const char* DeviceGsd
        = "Vendor_Name=\"Acme\"\nIdent_Number=0x1234\nMax_Diag_Data_Len=20\nC1_Response_Timeout=0x0102\n"
          "DPV1_Slave=1\nSync_Mode_supp=1\nStatus_Alarm_supp=1\n"
          "Module=\"Level  \" 0x94\nEndModule\n"
          "Module=\"All\" 0xa5,0xB6\n2\nExt_Module_Prm_Data_Len=2\nExt_User_Prm_Data_Const(0)=0xab,1\nEndModule\n"
          "Module=\"None\" 0x00\nEndModule\n"
          "SlotDefinition\nSlot(1)=\"First\" 1 1-3\nSlot(2)=\"Second\" 3 1-3\nEndSlotDefinition\n";

    void SetUp() override
    {
        CServiceTest::SetUp();
        Enter(EDtmState::Configured);
        dtm->GetDeviceType().ReadFromXML(
            u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
            u"<fdt:VersionInformation name='Y6' version='1.2' date='2026-01-02'/></fdt:DtmDeviceType>");
        // The command reads both Value and Local, but only Local is assigned to it below. Its
        // items are added first, because the store takes over ownership.
        auto command = std::make_unique<CProfibusCommandBlock>(30, u"read", 40001, 8, false);
        for (const CTransactionItem& item : { CTransactionItem { Value }, CTransactionItem { Local } })
            command->AddReadItem(item);
        communication.GetCommandSelector().AddParameterCommand(Local, 30, false);
        communication.GetCommandAssembler().ForwardToCommandStore(std::move(command), 30);
        // ApplyGsd needs the loaded file, so a failed Load ends SetUp here.
        ASSERT_TRUE(Load(DeviceGsd));
        service.ApplyGsd(gsd);
    }

    void FillModules(IModuleParameters& modules, const INameLookup& names) override
    {
        const auto add = [&](const OLECHAR* name, std::uint32_t parameterId) {
            // The lookup numbers module names from ModuleNameBase on, so the difference is the
            // module's number in the GSD file.
            modules.AddModuleParameter(
                static_cast<std::int32_t>(names.GetIDForName(name) - ModuleNameBase), parameterId);
        };
        add(u"Level", Level);
        for (const EParameter parameter : { Value, Local, Level })
            add(u"All", parameter);
        modules.AddModuleParameter(77, Level); // there is none
    }
    void CreateUserParameters(
        IUserParameters& userParameters, ICommonServices& commonServices, IVirtualMemory& store) override
    {
        // Works on the store passed in, which needn't be the fixture's own.
        CParameterFactory factory(store, &commonServices);
        factory.CreateNumericParameter(Small, u"small", EInt8);
        // A negative start value shows whether the sign survives.
        factory.CreateNumericParameter(Large, u"large", EInt16)->GetValueWrapper().SetInt16(-2);
        userParameters.AddUserParameter(Small);
        userParameters.AddUserParameter(Large);
    }

    bool Select(std::int32_t slot, std::int32_t module)
    {
        return service.SetDPV0Configuration(u"<DPV0Configuration><SlotList><Slot slotID='"
            + CConversions::ToString(slot) + u"' selModuleID='" + CConversions::ToString(module)
            + u"'/></SlotList></DPV0Configuration>");
    }

    // Created together with the fixture and thus before SetUp, so the base class must already have
    // made dtm in its constructor.
    CProfibusExportService service { services, parameters, nullptr, *dtm, communication, *this };
};
