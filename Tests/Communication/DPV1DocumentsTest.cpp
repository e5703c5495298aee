/*
 * Checks the DPV1 documents in both directions. The builder's requests are compared as exact text,
 * attribute order included, after RequestOf has cut off the surrounding element. The extractor is
 * loaded with answers and queried, with FailureOf turning an exception into its error code. Both
 * keep state between calls, the parent's version in one and the last document loaded in the other,
 * so the order of the steps matters.
 */
#include "DTM/Communication/Profibus/DPV1Documents.h"
#include "DTM/Foundation/Failures/BaseException.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// The request element with its attributes in their order, and its content.
std::string RequestOf(const _bstr_t& document)
{
    const std::string text = document.ToUtf8();
    EXPECT_NE(text.find("xmlns=\"x-schema:FDTProfibusDPV1CommunicationSchema.xml\""), std::string::npos) << text;
    // Searching from the FDT tag on skips whatever stands before it, such as an XML declaration;
    // the 1 steps past the closing bracket.
    const std::size_t start = text.find('>', text.find("<FDT")) + 1;
    return text.substr(start, text.find("</FDT>") - start);
}

std::uint16_t FailureOf(const CDPV1XMLExtractor& answer, _bstr_t (CDPV1XMLExtractor::*query)() const)
{
    try {
        (answer.*query)();
        // 0 stands for a query that went through.
        return 0;
    } catch (const CBaseException& error) {
        return error.GetErrorCode();
    }
}

}

TEST(DPV1Documents, WritesRequests)
{
    CDPV1XMLBuilder builder;
    EXPECT_EQ(RequestOf(builder.ReadRequest(0, 255, u"ref")),
        R"(<ReadRequest slot="0" index="255" communicationReference="ref"/>)");
    // Empty data still yields the data element, with an empty byteArray.
    EXPECT_EQ(RequestOf(builder.WriteRequest(1, 2, u"a<b", {})),
        R"(<WriteRequest slot="1" index="2" communicationReference="a&lt;b"><fdt:CommunicationData byteArray=""/></WriteRequest>)");
    EXPECT_EQ(RequestOf(builder.DisconnectRequest(3, 4, u"ref")),
        R"(<DisconnectRequest api="4" busAddress="3" communicationReference="ref"/>)");
    EXPECT_EQ(RequestOf(builder.Abort({})), R"(<Abort communicationReference=""/>)");

    // Older parents do not know the system tag.
    const std::string plain = R"(<ConnectRequest api="0" busAddress="3"/>)";
    EXPECT_EQ(RequestOf(builder.ConnectRequest(3, 0, u"tag")), plain);
    builder.SetParentVersion({ 1, 2, 0, 9 });
    EXPECT_EQ(RequestOf(builder.ConnectRequest(3, 0, u"tag")), plain);
    builder.SetParentVersion({ 1, 2, 1, 0 });
    EXPECT_EQ(RequestOf(builder.ConnectRequest(3, 0, {})), plain);
    EXPECT_EQ(RequestOf(builder.ConnectRequest(3, 0, u"tag")),
        R"(<ConnectRequest api="0" busAddress="3" fdt:systemTag="tag"/>)");
}

TEST(DPV1Documents, ReadsAnswers)
{
    CDPV1XMLExtractor answer;
    // Queries before the first LoadXML fail instead of returning empty text.
    EXPECT_EQ(FailureOf(answer, &CDPV1XMLExtractor::GetByteArray), 528);
    EXPECT_THROW(answer.Contains(u"//FDT"), CBaseException);

    // The parent may choose its own prefixes.
    answer.LoadXML(u"<FDT xmlns:x='x-schema:FDTDataTypesSchema.xml'><ReadResponse errorCode='00'>"
                   u"<x:CommunicationData byteArray='0AFF'/></ReadResponse></FDT>");
    EXPECT_FALSE(answer.HasCommunicationError());
    EXPECT_EQ(answer.GetByteArray(), u"0AFF");
    EXPECT_EQ(answer.GetErrorCode(), u"00");
    // A document that cannot be parsed leaves the one loaded before in place.
    EXPECT_THROW(answer.LoadXML(u"<FDT"), CBaseException);
    EXPECT_EQ(answer.GetByteArray(), u"0AFF");

    // The error element is recognised in the data types namespace and, further down, in none.
    answer.LoadXML(u"<FDT><CommunicationError xmlns='x-schema:FDTDataTypesSchema.xml' byteArray='1'/></FDT>");
    EXPECT_TRUE(answer.HasCommunicationError());
    EXPECT_EQ(FailureOf(answer, &CDPV1XMLExtractor::GetErrorCode), 545);
    answer.LoadXML(u"<FDT><CommunicationError communicationError='timeout' errorCode=''/></FDT>");
    EXPECT_TRUE(answer.HasCommunicationError());
}
