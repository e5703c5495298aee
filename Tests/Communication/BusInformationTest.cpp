/*
 * Checks how bus information objects travel to and from XML. One test writes a master-slave object
 * out and reads it into another, one feeds in whole parameter documents with good and bad
 * attributes, and one lets a factory pick the class from a protocol's identifier. MakeDocument
 * supplies the surrounding document, so the tests vary only the inner bus element.
 */
#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Communication/HART/SlaveAddressInfo.h"
#include "Tests/FailureOf.h"

#include <gtest/gtest.h>

#include <string>

namespace {

_bstr_t MakeDocument(const _bstr_t& bus)
{
    return u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmDevice>"
           u"<BusInformation>"
        + bus + u"</BusInformation></DtmDevice></FDT>";
}

}

TEST(BusInformation, SurvivesTheDataSet)
{
    CMasterSlaveBusInfo written;
    EXPECT_TRUE(written.IsDirty());
    // An unset address is written as an empty attribute, not as 0.
    EXPECT_EQ(written.GetXML(),
        u"<BusInformation xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' >\n"
        u"<MasterSlaveBus busAddress='' busMasterConfigurationPart='' />\n</BusInformation>");
    written.SetBusAddress(7);
    written.SetModuleConfiguration(u"42 & 'more' <");

    CMasterSlaveBusInfo read;
    read.ReadFromXML(written.WriteToXML());
    EXPECT_FALSE(read.IsDirty());
    EXPECT_TRUE(read.IsEqual(written));
    EXPECT_EQ(read.GetBusAddress(), 7);
    EXPECT_EQ(read.GetModuleConfiguration(), u"42 & 'more' <");
    // A clone counts as dirty even when its source does not.
    EXPECT_TRUE(read.Clone()->IsDirty());

    // Only a different value makes the object dirty: 7 over 7 does not, 8 over 7 does.
    read.SetBusAddress(7);
    EXPECT_FALSE(read.IsDirty());
    read.SetBusAddress(8);
    EXPECT_TRUE(read.IsDirty());
    EXPECT_FALSE(read.IsEqual(written));
}

TEST(BusInformation, ReadsParameterDocuments)
{
    CMasterSlaveBusInfo info;
    info.ReadFromXML(MakeDocument(
        u"<MasterSlaveBus busAddress='126' busMasterConfigurationPart='00' fdt:readAccess='x' fdt:writeAccess='y'/>"));
    EXPECT_EQ(info.GetBusAddress(), 126);
    EXPECT_NE(info.GetXML().ToUtf8().find("fdt:readAccess='x' fdt:writeAccess='y' />"), std::string::npos);
    EXPECT_EQ(info.GetNode()->selectSingleNode(u"MasterSlaveBus/@busAddress")->text(), u"126");

    EXPECT_EQ(FailureTextOf([&] { info.Parse(MakeDocument(u"<MasterSlaveBus busAddress='5'/>")); }),
        "558 //BusInformation/MasterSlaveBus/@busMasterConfigurationPart");
    // The address was taken over before the missing second attribute raised the failure, so a
    // failed Parse can leave the object partly changed.
    EXPECT_EQ(info.GetBusAddress(), 5);
    EXPECT_EQ(FailureTextOf([&] {
        info.Parse(MakeDocument(u"<MasterSlaveBus busAddress='-1' busMasterConfigurationPart=''/>"));
    }),
        "550 Input format is not valid");
    // Parse accepts 300, unlike the -1 above; the range is checked only when the address is asked
    // for.
    info.Parse(MakeDocument(u"<MasterSlaveBus busAddress='300' busMasterConfigurationPart=''/>"));
    EXPECT_EQ(FailureTextOf([&] { info.GetBusAddress(); }), "550 Value is out of range");
    // Without a bus element Parse succeeds and the address is empty, so the failure comes from the
    // getter.
    info.Parse(u"<FDT/>");
    EXPECT_EQ(FailureTextOf([&] { info.GetBusAddress(); }), "550 Input is empty");
}

TEST(BusInformation, IsMadeForAProtocol)
{
    const auto profibus = CreateBusInformation(u"036d1499-387b-11d4-86e1-00e0987270b9");
    const auto hart = CreateBusInformation(u"036D1498-387B-11D4-86E1-00E0987270B9");
    ASSERT_TRUE(dynamic_cast<CMasterSlaveBusInfo*>(profibus.get()));
    ASSERT_TRUE(dynamic_cast<CSlaveAddressInfo*>(hart.get()));
    // Letter case does not matter in the identifier, but braces do: this form yields a null
    // pointer.
    EXPECT_FALSE(CreateBusInformation(u"{036D1499-387B-11D4-86E1-00E0987270B9}"));

    EXPECT_FALSE(hart->IsEqual(*profibus));
    EXPECT_TRUE(hart->IsEqual(*hart->Clone()));
    hart->Parse(MakeDocument(u"<SlaveAddress slaveAddress='3'/>"));
    EXPECT_NE(hart->GetXML().ToUtf8().find("<SlaveAddress slaveAddress='3' />"), std::string::npos);
    // The other form of the same element holds nothing for it.
    hart->Parse(MakeDocument(u"<MasterSlaveBus busAddress='5' busMasterConfigurationPart=''/>"));
    EXPECT_NE(hart->GetXML().ToUtf8().find("slaveAddress=''"), std::string::npos);
}
