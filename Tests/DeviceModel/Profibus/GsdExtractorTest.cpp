/*
 * Checks how a GSD file becomes values, modules, slots and parameter descriptions, and how damaged
 * or huge files are refused. Several tests write a short text through the fixture and question its
 * extractor, where each successful Load replaces the content of the one before. Others call
 * LoadGsdFile to look at the parsed file itself. ConfigToHex is tested on its own, and the last
 * test reads a real file from the module's folder.
 */
#include "DTM/Foundation/Paths.h"
#include "DeviceModel/Profibus/Gsd/GsdNumbers.h"
#include "Tests/DeviceModel/Profibus/GsdFixture.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>

using testing::ElementsAre;
using testing::Pair;

namespace {

class GsdExtractor : public testing::Test, public CGsdFixture {
protected:
    // "1=AO:94 2=..."
    std::string ShowModules() const
    {
        std::string text;
        // The expected strings rely on the modules coming in ascending order of their numbers.
        for (const auto& [number, module] : gsd.GetModules())
            text += std::to_string(number) + "=" + module.name.ToUtf8() + ":" + module.configurationHex.ToUtf8() + " ";
        return text;
    }
};

}

TEST_F(GsdExtractor, ReadsValues)
{
    ASSERT_TRUE(Load("#Profibus_DP\r\n"
                     "  Vendor_Name = \"Acme; valves\" ; the maker\r\n"
                     "Ident_Number=0x1A\r\n"
                     "Fail_Safe=0X1A\n"
                     "Max_Diag_Data_Len = 1\\ dropped\n"
                     "\n"
                     "   6 ; joined\n"
                     "Max_Tsdr=4000000000\n"
                     "C1_Response_Timeout=7,8\n"
                     "User_Prm_Data=0x00,0x01\n"
                     "Ext_User_Prm_Data_Const(0)=0x02\n"));
    // The semicolon inside the quotes belongs to the value; the one behind them starts a comment.
    EXPECT_EQ(u"Acme; valves", gsd.GetStringValue(u"Vendor_Name"));
    EXPECT_FALSE(gsd.HasStringValue(u"vendor_name"));
    EXPECT_EQ(0x1A, gsd.GetNumericValue(u"Ident_Number"));
    // Only a small x marks a hexadecimal number, so 0X1A is read as far as its 0.
    EXPECT_EQ(0, gsd.GetNumericValue(u"Fail_Safe"));
    // The backslash continues the line: the rest behind it is dropped, the empty line is skipped
    // and the 6 is joined to the 1, which gives 16.
    EXPECT_EQ(16, gsd.GetNumericValue(u"Max_Diag_Data_Len"));
    // 4000000000 is too large for a signed 32-bit number and is cut to the largest one.
    EXPECT_EQ(0x7FFFFFFF, gsd.GetNumericValue(u"Max_Tsdr"));
    // Of a list, the number is the first item.
    EXPECT_EQ(7, gsd.GetNumericValue(u"C1_Response_Timeout"));
    EXPECT_EQ(u"0x00,0x01", gsd.GetUserPrmDataValue(u"User_Prm_Data"));
    EXPECT_EQ(u"0x02", gsd.GetUserPrmDataValue(u"Ext_User_Prm_Data_Const(0)"));
    EXPECT_FALSE(gsd.HasNumericValue(u"User_Prm_Data"));

    ASSERT_TRUE(Load("Revision=\"2\"\n"));
    EXPECT_FALSE(gsd.HasStringValue(u"Vendor_Name"));
    EXPECT_EQ(0, gsd.GetNumericValue(u"Ident_Number"));
}

TEST_F(GsdExtractor, KnowsTheDefaultsWithoutAFile)
{
    EXPECT_FALSE(gsd.Load(u"\\nowhere\\at\\all.gsd"));
    EXPECT_FALSE(gsd.IsLoaded());
    EXPECT_EQ(1, gsd.GetNumericValue(u"Max_Module"));
    EXPECT_TRUE(gsd.HasNumericValue(u"DPV1_Slave"));
    EXPECT_TRUE(gsd.GetModules().empty());
    EXPECT_TRUE(gsd.GetSlots().empty());
}

TEST_F(GsdExtractor, ReadsModulesAndSlots)
{
    ASSERT_TRUE(Load("Module=\"AO \" 0x94\n7\n"
                     "Ext_Module_Prm_Data_Len=2\nExt_User_Prm_Data_Const(0)=0x01,0x02\nInfo_Text=\"x\"\nEndModule\n"
                     "Module=\"AI\" 0x5,19\nExt_Module_Prm_Data_Len=2\nEndModule\n"
                     "Module=\"Again\" 0x01\n7\nEndModule\n"
                     "SlotDefinition\nSlot(1)=\"Output\" 7 1-3\nSlot(2)=\"Input\" 8 0, 4,7\nSlot(3)=\"Half\" 7\n"
                     "Slot(1)=\"Late\" 1 1\nEndSlotDefinition\n"));
    // "AI" has no line with a number and gets the next one, 8. "Again" claims 7, which is taken,
    // and is dropped. The bytes 0x5 and 19 are written as 05 and 13, and the entry -1 is there
    // without any line in the file.
    EXPECT_EQ("-1=<Empty>:00 7=AO :94 8=AI:0513 ", ShowModules());
    const CProfibusModule& module = gsd.GetModules().at(7);
    EXPECT_EQ(u" 0x94", module.configurationText);
    EXPECT_EQ(2, module.parameterLength);
    EXPECT_THAT(module.constants, ElementsAre(Pair(u"Ext_User_Prm_Data_Const(0)", u"0x01,0x02")));
    EXPECT_EQ(0, gsd.GetModules().at(8).parameterLength); // stood where the module's number belongs

    const CProfibusModuleSlots& slots = gsd.GetSlots();
    // The second Slot(1), "Late", neither adds a slot nor replaces the first.
    ASSERT_EQ(3u, slots.size());
    EXPECT_EQ(u"Output", slots.at(1).name);
    EXPECT_EQ(7, slots.at(1).selectedModule);
    EXPECT_THAT(slots.at(1).possibleModules, ElementsAre(1, 2, 3));
    EXPECT_THAT(slots.at(2).possibleModules, ElementsAre(0, 4, 7));
    // Slot(3) lacks its list of modules, so none of its line is taken over, but the slot itself
    // remains.
    EXPECT_EQ(u"", slots.at(3).name);
    EXPECT_EQ(NoModule, slots.at(3).selectedModule);
}

TEST_F(GsdExtractor, MakesSlotsWhereTheFileHasNone)
{
    ASSERT_TRUE(Load("Max_Module=2\nModule=\"A\" 0x00\nEndModule\nModule=\"B\" 0x00\nEndModule\n"
                     "Module=\"C\" 0x94\nEndModule\n"));
    // Max_Module gives the number of slots, and each one allows all modules.
    ASSERT_EQ(2u, gsd.GetSlots().size());
    const CProfibusModuleSlot& slot = gsd.GetSlots().at(2);
    EXPECT_EQ(u"Slot 2", slot.name);
    EXPECT_EQ(2, slot.selectedModule); // the last empty one
    EXPECT_THAT(slot.possibleModules, ElementsAre(1, 2, 3));

    ASSERT_TRUE(Load("Module=\"C\" 0x94\nEndModule\n"));
    // No module is empty here, so the slot starts with none and offers that as a choice as well.
    EXPECT_EQ(NoModule, gsd.GetSlots().at(1).selectedModule);
    EXPECT_THAT(gsd.GetSlots().at(1).possibleModules, ElementsAre(NoModule, 1));
}

TEST_F(GsdExtractor, RefusesDamagedAndAbsurdFilesAtOnce)
{
    // Expanded, these 19999 slots with 65535 modules each would need about 1.3 billion entries.
    std::string manySlots = "SlotDefinition\n";
    for (int slot = 1; slot < 20000; ++slot)
        manySlots += "Slot(" + std::to_string(slot) + ")=\"S\" 1 1-65535\n";
    // An item of 65535 takes 256 bytes by the rule shown in the ConfigToHex test, so 150000 of
    // them would make more than 38 million bytes.
    std::string manyBytes = "Module=\"A\" 1";
    for (int item = 0; item < 150000; ++item)
        manyBytes += ",65535";
    const std::string cases[] = {
        "Module=\"A\" 0x94\nModule=\"B\" 0x95\n",
        "PrmText=1\nText(1)=\"On\"\nDefault=1\nEndPrmText\n",
        "PrmText=1\nPrmText=2\n",
        "ExtUserPrmData=1 \"A\"\nExtUserPrmData=2 \"B\"\n",
        "SlotDefinition\nSlotDefinition\n",
        "SlotDefinition\nSlot()=\"S\" 1 1\n",
        "Max_Module=2000000000\n",
        "SlotDefinition\nSlot(1)=\"S\" 1 1-2147483647\n",
        "SlotDefinition\nSlot(1)=\"S\" 1 -2147483647-5\n",
        "Module=\"A\" 2147483647\nEndModule\n",
        "Module=\"A\" 0x94\n99999999999\nEndModule\n",
        manySlots,
        manyBytes,
        std::string(2 << 20, 'x'),
    };
    const auto start = std::chrono::steady_clock::now();
    // A valid first line goes before each text, so the refusal must come from what follows it.
    for (const std::string& text : cases)
        EXPECT_FALSE(Load("Vendor_Name=\"Acme\"\n" + text)) << text.substr(0, 60);
    // On Linux this is a device that never ends, so reading must not wait for the end of the file.
    EXPECT_FALSE(gsd.Load(u"\\dev\\zero"));
    // A million characters that go on and on are no more than a value.
    std::string endless;
    // Each round adds four characters and one continued line, so 250000 lines are joined into a
    // single value.
    while (endless.size() < 1000000)
        endless += "1,\\\n";
    EXPECT_TRUE(Load("Max_Diag_Data_Len=" + endless + "\nRevision=\"1\"\n"));
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5)); // far less without a debugger
}

TEST_F(GsdExtractor, KeepsWhatParametersMean)
{
    const auto file = LoadGsdFile(Write("PrmText=3\nText(0)=\"Off\"\nText(1)=\"On\"\nText(1)=\"Late\"\nEndPrmText\n"
                                        "ExtUserPrmData=5 \"Mode\"\nBit(2) 0 0-1\nPrm_Text_Ref=3\nVisible=0\n"
                                        "EndExtUserPrmData\n"));
    // The first text for a number wins, so "Late" is dropped.
    EXPECT_THAT(file->prmTexts.at(3), ElementsAre(Pair(0, u"Off"), Pair(1, u"On")));
    const CExtUserPrmData& data = file->extUserPrmData.at(5);
    EXPECT_EQ(u"Bit(2)", data.dataType);
    EXPECT_EQ(u"0", data.defaultValue);
    EXPECT_EQ(u"0-1", data.allowedValues);
    EXPECT_EQ(3, data.textReference);
    // Changeable isn't in the file and defaults to 1; Visible is given as 0.
    EXPECT_EQ(u"1", data.changeable);
    EXPECT_EQ(u"0", data.visible);
}

TEST_F(GsdExtractor, ReadsTabsAndAnyLetterCase)
{
    const auto file = LoadGsdFile(Write("PRMTEXT\t=\t3\nTEXT (0)\t=\t\"Off\t;\"\nENDPRMTEXT\n"
                                        "extuserprmdata\t=\t5\t\"Mode\"\nBit(2)\t0\t0-1\nprm_text_ref\t=\t3\n"
                                        "CHANGEABLE=0\nvisible=0\nendextuserprmdata\n"
                                        "slotdefinition\n\tSLOT (1)\t=\t\"Output\"\t7\t1-3\nendslotdefinition\n"));
    ASSERT_TRUE(file->isComplete);
    // Tabs separate words outside the quotes, but inside them a tab and a semicolon are kept.
    EXPECT_THAT(file->prmTexts.at(3), ElementsAre(Pair(0, u"Off\t;")));
    const CExtUserPrmData& data = file->extUserPrmData.at(5);
    // This name keeps its quotes, unlike the texts above and the slot name below.
    EXPECT_EQ(u"\"Mode\"", data.name);
    EXPECT_EQ(u"0-1", data.allowedValues);
    EXPECT_EQ(3, data.textReference);
    EXPECT_EQ(u"0", data.changeable);
    EXPECT_EQ(u"0", data.visible);
    EXPECT_EQ(u"Output", file->slots.at(1).name);
    EXPECT_EQ(7, file->slots.at(1).selectedModule);
    EXPECT_THAT(file->slots.at(1).possibleModules, ElementsAre(1, 2, 3));
}

TEST_F(GsdExtractor, SharesAFileUntilItChanges)
{
    const _bstr_t path = Write("Revision=\"1\"\n");
    CGsdExtractor other;
    ASSERT_TRUE(gsd.Load(path) && other.Load(path));
    // Equal addresses show that both extractors use one parsed file, not two equal ones.
    EXPECT_EQ(&gsd.GetModules(), &other.GetModules());
    // One character longer, so the size changes even if the time stamp doesn't.
    Write("Revision=\"12\"\n");
    ASSERT_TRUE(other.Load(path));
    // An extractor keeps the content it has loaded until it loads again, even when another one has
    // seen the newer file.
    EXPECT_EQ(u"1", gsd.GetStringValue(u"Revision"));
    EXPECT_EQ(u"12", other.GetStringValue(u"Revision"));
}

TEST(ConfigToHex, WritesWholeBytes)
{
    // An item takes value / 256 + 1 bytes: 256 gives two, 512 three and 4096 seventeen. Empty or
    // unreadable items still give one zero byte, so the later ones keep their places.
    const struct {
        const OLECHAR* list;
        const OLECHAR* hex;
    } cases[] = { { u" 0x13, 0x23", u"1323" }, { u"148", u"94" }, { u"", u"00" }, { u"0x13,,0x23", u"130023" },
        { u"0x5,0x13", u"0513" }, { u"256", u"0100" }, { u"512", u"000200" }, { u"0xZZ", u"00" },
        { u"4096", u"0000000000000000000000000000001000" } };
    for (const auto& [list, hex] : cases)
        EXPECT_EQ(hex, ConfigToHex(list)) << _bstr_t(list);
}

TEST_F(GsdExtractor, ReadsTheFileOfTheDevice)
{
    // Needs the GSD folder next to the module under test.
    ASSERT_TRUE(gsd.Load(GetModuleFolder() + u"GSD\\Y6PA.gsd"));
    EXPECT_EQ(u"Vantrosoft", gsd.GetStringValue(u"Vendor_Name"));
    EXPECT_EQ(0x9710, gsd.GetNumericValue(u"Ident_Number"));
    EXPECT_EQ("-1=<Empty>:00 1=SP (short) :A4 2=SP (long) :82840805 3=RCAS_IN+RCAS_OUT :C4848408050805 "
              "4=SP+READBACK+POS_D:C68486080508050505 5=SP+CHECKBACK :C3848208050A "
              "6=SP+READBACK+POS_D+CHECKBACK:C784890805080505050A 7=RCAS_IN+RCAS_OUT+CHECKBACK:C58487080508050A "
              "8=SP+RIN+RB+ROUT+POS_D+CB:CB898E080508050805080505050A ",
        ShowModules());
    EXPECT_EQ(4, gsd.GetSlots().at(1).selectedModule);
}
