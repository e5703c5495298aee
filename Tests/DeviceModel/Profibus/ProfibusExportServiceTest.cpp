/*
 * Checks the texts through which the module selection and the user parameters leave the device
 * model and come back: the XML configuration, the layout for the user interface and the
 * hexadecimal part for the bus master. The tests compare whole texts, so order, blanks and letter
 * case count. After each import they also look at what a refused text has left unchanged.
 */
#include "Tests/DeviceModel/Profibus/ModuleFixture.h"

namespace {

class ProfibusExportService : public CModuleTest { };

}

TEST_F(ProfibusExportService, ExchangesTheChosenModules)
{
    // The state that the fixture sets up: slot 1 has module 1, slot 2 has module 3, and either
    // slot could take all three. Names and configurations keep their blanks and letter case, as in
    // "Level  " and " 0xa5,0xB6".
    EXPECT_EQ(u"<DPV0Configuration><SlotList listCount=\"2\">"
              u"<Slot slotID=\"1\" slotName=\"First\" selModuleID=\"1\" isProtected=\"0\">"
              u"<PossibleModule moduleID=\"1\"/><PossibleModule moduleID=\"2\"/><PossibleModule moduleID=\"3\"/></Slot>"
              u"<Slot slotID=\"2\" slotName=\"Second\" selModuleID=\"3\" isProtected=\"0\">"
              u"<PossibleModule moduleID=\"1\"/><PossibleModule moduleID=\"2\"/><PossibleModule moduleID=\"3\"/></Slot>"
              u"</SlotList><ModuleList listCount=\"3\"><Module moduleID=\"1\" moduleName=\"Level  \" "
              u"moduleConfig=\" 0x94\"/><Module moduleID=\"2\" moduleName=\"All\" moduleConfig=\" 0xa5,0xB6\"/>"
              u"<Module moduleID=\"3\" moduleName=\"None\" moduleConfig=\" 0x00\"/></ModuleList></DPV0Configuration>",
        service.GetDPV0Configuration());

    const auto getSelected
        = [&](std::int32_t slot) { return service.GetModuleManager().GetSlots().at(slot).selectedModule; };
    EXPECT_TRUE(Select(9, 1)); // no such slot
    EXPECT_TRUE(Select(2, 77)); // not asked whether it is possible
    EXPECT_EQ(77, getSelected(2));
    EXPECT_FALSE(service.SetDPV0Configuration(u"<Slot"));
    // The slots are taken one after another. Slot 1 has already changed to module 2 when slot 2
    // turns out to have no selection, so the false does not mean that nothing was changed; slot 2
    // keeps its 77. The name of the root element plays no part.
    EXPECT_FALSE(service.SetDPV0Configuration(u"<A><Slot slotID='1' selModuleID='2'/><Slot slotID='2'/></A>"));
    EXPECT_EQ(2, getSelected(1));
    EXPECT_EQ(77, getSelected(2));
}

TEST_F(ProfibusExportService, HasNothingToStoreWithoutAGsdFile)
{
    EXPECT_EQ(service.GetDPV0Configuration(), service.GetDPV0ConfigurationToStore());
    // The file cannot be loaded, and applying what is left of it puts the service into the state
    // without modules that the next checks need.
    EXPECT_FALSE(Load("Module=\"Damaged\" 0x94\nModule=\"Again\" 0x94\n"));
    service.ApplyGsd(gsd);
    EXPECT_EQ(u"", service.GetDPV0ConfigurationToStore());
    EXPECT_FALSE(service.SetDPV0Configuration(service.GetDPV0Configuration())); // would replace the stored one
}

TEST_F(ProfibusExportService, LaysOutTheUserParameters)
{
    // The fallback for a configuration that cannot be used, be it broken XML or a slot without a
    // selected module.
    const _bstr_t empty = u"<UILayoutDescription><NavigationArea/><ApplicationArea "
                          u"enableIconTooltip='1'></ApplicationArea></UILayoutDescription>";
    // The user parameters live in a store of their own, apart from the online and offline values.
    // With Small set to HandlingRead, one numeric control is left in the layout.
    IVirtualMemory& store = parameters.GetVirtualMemory(UserParameterStoreId);
    store.GetPrimitiveParameter(Small).SetHandling(HandlingRead);
    EXPECT_EQ(u"<UILayoutDescription><NavigationArea hide=\"1\"/><ApplicationArea enableIconTooltip=\"1\">"
              u"<GenericView viewId=\"2000\" layoutManager=\"SingleColumnLayout\"><FdtNumericControl tag=\"501\"/>"
              u"</GenericView></ApplicationArea></UILayoutDescription>",
        service.GetModuleSelectionLayout(service.GetDPV0Configuration()));
    EXPECT_EQ(empty, service.GetModuleSelectionLayout(u"<Slot"));
    EXPECT_EQ(empty, service.GetModuleSelectionLayout(u"<Slot slotID='1'/>"));
}

// Each length counts its own two bytes. The parameterisation has 2 + 10 + 3 = 15 bytes, hence
// 000F, the modules 2 + 2 = 4, an empty table 2, and the whole part 41, hence 0029.
TEST_F(ProfibusExportService, DescribesTheDeviceToTheBusMaster)
{
    // All with their lengths: the slave, the parameterisation with the user parameters, the modules, empty tables.
    EXPECT_EQ(u"0029880014"
              u"0EF400000002010000"
              u"0000"
              u"000F2001010B123400800800"
              u"00FFFE"
              u"00049400"
              u"000200020002",
        service.GetBusMasterConfigurationPart());
    // Module 2 has one configuration byte more than module 1, A5B6 for 94, and adds the two
    // parameter bytes AB01. The total grows from 41 to 44, or 002C, and the parameterisation from
    // 15 to 17, or 0011.
    ASSERT_TRUE(Select(1, 2));
    EXPECT_EQ(u"002C880014"
              u"0EF400000002010000"
              u"0000"
              u"00112001010B123400800800"
              u"00FFFEAB01"
              u"0005A5B600"
              u"000200020002",
        service.GetBusMasterConfigurationPart());
}

TEST_F(ProfibusExportService, TakesWhatTheBusMasterSends)
{
    const std::string slave = "880114001122334455667788990A", prm = "2001010B123400800800";
    // The accepted text has two tables with a byte each, so 41 becomes 43, or 002B. Among the
    // refused ones are lengths that reach past the end, one of 0 that is less than its own two
    // bytes, one with a minus sign, a digit that is not hexadecimal, and a text whose total is
    // right but whose tables are absent.
    const struct {
        std::string text;
        bool isTaken;
    } cases[] = {
        { "002B" + slave + "000F" + prm + "05FF38" + "00049400"
                + "0002000300"
                  "0003FF",
            true },
        { "", false },
        { "002", false },
        { "0028" + slave + "000C" + prm + "00049400"
                + "0002000200"
                  "02",
            false }, // without the user parameters
        { "002A" + slave + "000F" + prm + "05FF38" + "00049400" + "000200020002", false }, // a wrong length
        { "0029" + slave + "000F" + prm + "05FF38" + "00049400" + "00020002000G", false },
        { "0023" + slave + "000F" + prm + "05FF38" + "00049400", false },
        { "0029" + slave + "FFFF" + prm + "05FF38" + "00049400" + "000200020002", false },
        { "0029" + slave + "-FFF" + prm + "05FF38" + "00049400" + "000200020002", false },
        { "0029" + slave + "000F" + prm + "05FF38" + "00009400" + "000200020002", false },
        { "0029" + slave + "000F" + prm + "05FF38" + "00049400" + "000200020003", false },
    };
    for (const auto& [text, isTaken] : cases) {
        // Taken anew in each round. The first text is accepted, so all later rounds have to leave
        // that one in place and not the initial state.
        const _bstr_t before = service.GetBusMasterConfigurationPart();
        EXPECT_EQ(isTaken, service.SetBusMasterConfigurationPart(_bstr_t(text.c_str()))) << text;
        EXPECT_EQ(isTaken ? _bstr_t(text.c_str()) : before, service.GetBusMasterConfigurationPart()) << text;
    }
    // Still the values of the first text: 05 is 5, and FF38 is 65336 - 65536 = -200 as a signed
    // 16-bit number.
    EXPECT_EQ("5", Show(parameters.GetVirtualMemory(UserParameterStoreId), Small));
    EXPECT_EQ("-200", Show(parameters.GetVirtualMemory(UserParameterStoreId), Large));
}
