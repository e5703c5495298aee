/*
 * Sets up the whole device model with its GSD file and checks what the bus side sees: the channels
 * of each module and the configuration for the bus master. SetUp reads the device type,
 * initializes the model and then applies the GSD data, on which both tests build.
 */
#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"
#include "DTM/Documents/DeviceType.h"
#include "DTM/Foundation/Paths.h"
#include "DTMSpecific/Y6DeviceModel.h"
#include "DeviceModel/Profibus/Gsd/GsdExtractor.h"
#include "DeviceModel/Profibus/ProfibusExportService.h"
#include "Platform/Com/Channels.h"
#include "Tests/CapturedLog.h"
#include "Tests/Framework/FrameFixture.h"

namespace {

// The device model with the GSD file that is delivered with it.
class ProcessData : public FrameFixture {
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        dtm->GetDeviceType().ReadFromXML(u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
                                         u"<fdt:VersionInformation name='Y6 PA'/></fdt:DtmDeviceType>");
        model.emplace(*dtm, device);
        model->InitializeModel(u"Offline", u"Online");
        CGsdExtractor gsd;
        ASSERT_TRUE(gsd.Load(GetModuleFolder() + u"GSD\\Y6PA.gsd"));
        model->GetProfibusExportService()->ApplyGsd(gsd);
    }

    CProfibusPAUtilities device;
    // Optional, so that the model can be built in SetUp once the device type has been read.
    std::optional<CProfibusY6DeviceModel> model;
};

}

TEST_F(ProcessData, HasAChannelForEachValueOfEveryModule)
{
    CProfibusExportService& service = *model->GetProfibusExportService();
    // The entry at index module - 1 belongs to that module. Module 8 has 6 channels, one for each
    // of the six values that the module test expects.
    const LONG channelCounts[] = { 1, 1, 2, 3, 2, 4, 3, 6 };
    const CapturedLog log(u"LOG_LEVEL_ERROR");
    for (std::int32_t module = 1; module <= 8; ++module) {
        ASSERT_TRUE(service.SetDPV0Configuration(
            u"<A><Slot slotID='1' selModuleID='" + CConversions::ToString(module) + u"'/></A>"));
        EXPECT_TRUE(service.RebuildChannels(true)) << module;
        // Starts at 0, so a call that sets nothing shows up as a wrong count.
        LONG count = 0;
        dtm->GetChannelCollection()->get_Count(&count);
        EXPECT_EQ(channelCounts[module - 1], count) << module;
    }
    EXPECT_EQ("", log.Text());
}

TEST_F(ProcessData, IsWhatTheBusMasterExpects)
{
    // Adjacent literals form one string of hexadecimal digits. It is compared as a whole, so a
    // change in any field fails here.
    EXPECT_EQ(u"0030880014"
              u"0EF40000000000"
              u"00000000"
              u"000F0001010B971000000000"
              u"000000"
              u"000BC68486080508050505"
              u"000200020002",
        model->GetProfibusExportService()->GetBusMasterConfigurationPart());
}
