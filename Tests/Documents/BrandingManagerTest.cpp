/*
 * Loads branding descriptions from a temporary file and checks what the manager answers from them:
 * file paths for each device type, the DTM information and the identification for a protocol. Each
 * test gets a fresh manager and folder from the fixture and has to call Load before the manager
 * has anything to tell. The language texts are shared by the whole process, so the fixture clears
 * them after each test.
 */
#include "DTM/Documents/BrandingManager.h"
#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "Tests/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <fstream>

namespace {

// The first name holds an apostrophe, so a lookup that pastes names into a quoted expression would
// fail on it. The two types differ in which pictures they have and in how they name their GSD
// file.
constexpr const char* Description = R"(<DTMBrandingData xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>
  <DTMInformationXML><FDT xmlns='x-schema:DTMInformationSchema.xml'><DtmInfo>
    <fdt:VersionInformation name='DTM'/></DtmInfo></FDT></DTMInformationXML>
  <SupportedDeviceTypes>
    <DeviceType name="Maker's valve">
      <DeviceTypeInfoXML><fdt:DtmDeviceType id='1'/></DeviceTypeInfoXML>
      <DTMDeviceIdentInfoXML protocolId='HART'><FDT id='hart'/></DTMDeviceIdentInfoXML>
      <DTMDeviceIdentInfoXML protocolId='PA'><FDT id='pa'/></DTMDeviceIdentInfoXML>
      <DevicePicture path='.\Image\one.bmp'/><GSDFile path='' pathInNLS='GSD' overwriteFromGSD='1'/>
    </DeviceType>
    <DeviceType name='two'>
      <DeviceTypeInfoXML><fdt:DtmDeviceType id='2'/></DeviceTypeInfoXML>
      <LargeDevicePicture path='C:\two.bmp'/><DeviceIcon path='two.ico'/><GSDFile path='two.gsd' pathInNLS='GSD'/>
    </DeviceType>
  </SupportedDeviceTypes>
  <CompanyLogo path='logo.bmp' address='https://example.com'/><AboutFile/>
</DTMBrandingData>)";

class Branding : public testing::Test {
protected:
    // Texts added by one test would otherwise still be found by the next.
    ~Branding() override { GetLanguageSupport().Clear(); }

    bool Load(const char* text)
    {
        // The stream is a temporary that closes at the end of this statement, so the file is
        // complete before Initialize reads it. A second call overwrites the first file.
        std::ofstream(m_folder.Path() / "info.xml") << text;
        return branding.Initialize(m_folder / u"info.xml");
    }

    CBrandingManager branding;

private:
    TemporaryFolder m_folder;
};

TEST_F(Branding, NamesTheFilesOfADeviceType)
{
    EXPECT_EQ(branding.GetCompanyLogoPath(), u""); // nothing is loaded yet
    ASSERT_TRUE(Load(Description));
    // Added after loading, so the key has to be looked up when the path is asked for. It serves
    // only the first type, whose path is empty; the second names two.gsd itself, and that wins
    // over its key.
    GetLanguageSupport().AddText(u"GSD", u"GSD\\one.gsd");
    const _bstr_t folder = GetModuleFolder();
    const _bstr_t one = u"Maker's valve";
    // Relative paths are put behind the module folder, absolute ones stay as they are, and missing
    // ones stay empty instead of becoming the bare folder. An empty type name still finds the
    // large picture of the second type. The name with quotes and "or" must be compared as plain
    // text and so matches no type.
    const struct {
        _bstr_t actual;
        _bstr_t expected;
    } cases[] = {
        { branding.GetCompanyLogoPath(), folder + u"logo.bmp" },
        { branding.GetCompanyAddress(), u"https://example.com" },
        { branding.GetAboutFilePath(), u"" },
        { branding.GetDevicePicturePath(one), folder + u".\\Image\\one.bmp" },
        { branding.GetDevicePicturePath(u"two"), u"" },
        { branding.GetDevicePicturePath(u"' or @name='two"), u"" },
        { branding.GetLargeDevicePicturePath(u"two"), u"C:\\two.bmp" },
        { branding.GetLargeDevicePicturePath({}), u"C:\\two.bmp" },
        { branding.GetDeviceIconPath(u"two"), folder + u"two.ico" },
        { branding.GetGSDFilePath(one), folder + u"GSD\\one.gsd" },
        { branding.GetGSDFilePath(u"two"), folder + u"two.gsd" },
        { branding.GetGSDFilePath(u"three"), u"" },
        { branding.GetOverwriteFromGSDFlag(one), u"1" },
        { branding.GetOverwriteFromGSDFlag(u"two"), u"" },
    };
    for (const auto& [actual, expected] : cases)
        EXPECT_EQ(actual, expected);
}

TEST_F(Branding, FindsWhatStandsUnderASecondEntryOfTheSameName)
{
    // The first entry has no children, so a lookup that stops at the first matching name would
    // find neither the icon nor the identification.
    ASSERT_TRUE(Load("<DTMBrandingData><SupportedDeviceTypes><DeviceType name='one'/><DeviceType name='one'>"
                     "<DeviceIcon path='one.ico'/><DTMDeviceIdentInfoXML protocolId='PA'><FDT/></DTMDeviceIdentInfoXML>"
                     "</DeviceType></SupportedDeviceTypes></DTMBrandingData>"));
    EXPECT_EQ(branding.GetDeviceIconPath(u"one"), GetModuleFolder() + u"one.ico");
    EXPECT_TRUE(branding.GetDeviceIdentInformation(u"one", u"PA"));
}

TEST_F(Branding, DescribesTheDtmWithTheDeviceTypesItServes)
{
    ASSERT_TRUE(Load(Description));
    // A description that cannot be used leaves the former one in force.
    EXPECT_TRUE(Load("<Other/>"));
    EXPECT_TRUE(Load("<DTMBrandingData>"));
    // The device types are merged into the information on request. The second round shows that
    // asking again does not append them twice: the count stays 2.
    for (int i = 0; i < 2; ++i) {
        const IXMLDOMNodePtr information = branding.GetDTMInformation();
        ASSERT_TRUE(information);
        EXPECT_EQ(SelectNodes(information, u"./DtmInfo/DtmDeviceTypes/fdt:DtmDeviceType").size(), 2U);
        // The description has no DtmDeviceTypes element, so it is created, and it must be in the
        // namespace of the elements around it.
        EXPECT_EQ(information->selectSingleNode(u"./DtmInfo/DtmDeviceTypes")->namespaceURI(),
            u"x-schema:DTMInformationSchema.xml");
    }
    // The protocol picks the second of two entries, and the result is the FDT element inside it,
    // not the wrapper.
    const IXMLDOMNodePtr identification = branding.GetDeviceIdentInformation(u"Maker's valve", u"PA");
    ASSERT_TRUE(identification);
    EXPECT_EQ(identification->xml(), u"<FDT id=\"pa\"/>");
    EXPECT_FALSE(branding.GetDeviceIdentInformation(u"two", u"PA"));

    CBrandingManager other;
    // With no former description to fall back on, a failed load returns false.
    EXPECT_FALSE(other.Initialize(u"no such file.xml"));
    EXPECT_FALSE(other.GetDTMInformation());
}

}
