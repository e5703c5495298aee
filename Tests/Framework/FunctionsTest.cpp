/*
 * Asks the function manager which functions it offers, how it describes them in XML, and what it
 * does when one is run, opened as a control or printed. The set-up gives it four: 12 from a
 * template, 2 and 3 with a control each, and 4 without one. Whether one is enabled follows from
 * the state of the DTM and from the controls that are open, and the tests change both.
 */
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/Functions/FunctionManagerImpl.h"
#include "Platform/Com/Registry.h"
#include "Platform/Text/Format.h"
#include "Tests/FailureOf.h"
#include "Tests/Framework/FrameFixture.h"

#include <gtest/gtest.h>

namespace {

using Calls = std::vector<std::string>;

_bstr_t Call(int functionId)
{
    return FormatText(u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' xmlns:func='x-schema:DTMFunctionsSchema.xml'>"
                      u"<FDTFunctionCall func:functionId='%d'/></FDT>",
        functionId);
}

class FunctionsTest : public FrameFixture {
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        Manager().LoadTemplate(
            u"<FDT xmlns='x-schema:DTMFunctionsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
            u"xmlns:appId='x-schema:FDTApplicationIdSchema.xml'><Functions label='Test'><Function functionId='12' "
            u"printable='0'><Status enabled='1'/></Function></Functions></FDT>");
        // The second number is the application: 10 comes out as fdtOfflineParameterize, 12 as
        // fdtOnlineParameterize. The last argument tells whether the function can be printed.
        Manager().AddStandardFunction(2, 10, u"Test.Offline", AvailableAlways, true);
        Manager().AddStandardFunction(3, 12, u"Test.Online", AvailableWithCommunication, false);
        Manager().AddFunction(4, u"Reset", AvailableWithoutCommunication, false);
        frame->calls.clear();
    }
    CFunctionManagerImpl& Manager() { return dtm->GetFunctionManager(); }
    // The ids of the enabled functions.
    std::string GetEnabled()
    {
        const _bstr_t xml = Manager().GetXML(
            u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml'><Phase operationPhase='runtime'/></FDT>");
        CXMLNodeSelection functions;
        functions.Load(xml, u"//*[Status/@enabled='1']/@functionId", false, GetNullNamespaceManager());
        std::string ids;
        // Ids come in the order of the XML with a space behind each, so the expected texts end
        // with one.
        while (functions.NextNode())
            ids += functions.GetNode()->nodeValue().ToText().ToUtf8() + " ";
        return ids;
    }
};

TEST_F(FunctionsTest, AreOfferedAsStateAndOpenControlsAllow)
{
    Enter(EDtmState::Configured);
    EXPECT_EQ(GetEnabled(), "12 2 4 ");
    Enter(EDtmState::Online);
    // Communication brings in 3 and takes out 4.
    EXPECT_EQ(GetEnabled(), "12 2 3 ");
    // An entry without a control is enough: 3 is not offered while its control counts as open, but
    // 2, with another control, still is.
    dtm->GetUIManager().RegisterControl(u"Test.Online", u"id", nullptr);
    EXPECT_EQ(GetEnabled(), "12 2 ");
}

TEST_F(FunctionsTest, AreDescribedInTheFormOfTheSchema)
{
    GetEnabled();
    const _bstr_t xml = Manager().GetXML(u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml'/>");
    const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(xml, false, GetFdtNamespaceManager());
    const auto get = [&](const OLECHAR* query) { return CXMLUtilities::GetNodeValue(document, query, true); };
    EXPECT_EQ(get(u"//func:StandardFunction[@functionId='2']/@printableStandardFunction"), u"1");
    EXPECT_EQ(
        get(u"//func:StandardFunction[@functionId='2']/appId:ApplicationId/@applicationId"), u"fdtOfflineParameterize");
    EXPECT_EQ(get(u"//func:Function[@functionId='4']/@label"), u"Reset");
    EXPECT_EQ(get(u"//func:Function[@functionId='4']/@hasGUI"), u"0");
    EXPECT_EQ(get(u"//func:Function[@functionId='4']/func:Status/@hidden"), u"0");
}

TEST_F(FunctionsTest, RunOnlyWhenOfferedAndWithoutUserInterface)
{
    Enter(EDtmState::Online);
    GetEnabled();
    Manager().ExecuteFunction(u"id", Call(12));
    EXPECT_EQ(frame->TakeCalls(), Calls { "OnInvokedFunctionFinished id|0" });
    const auto execute = [&](int id) { return FailureOf([&] { Manager().ExecuteFunction(u"id", Call(id)); }); };
    // Although 3 is offered online, it needs its control and cannot be run here, and the text says
    // so; 4, unavailable online, and the unknown 99 get the same code without a hint.
    EXPECT_EQ(execute(3), Failure(ErrorCode::FunctionNotFound, "3 (is user interface!)"));
    EXPECT_EQ(execute(4), Failure(ErrorCode::FunctionNotFound, "4"));
    EXPECT_EQ(execute(99), Failure(ErrorCode::FunctionNotFound, "99"));
    EXPECT_TRUE(frame->calls.empty());

    // The refused second function 4 would have been available online too; that 4 still cannot run
    // shows that the first one is unchanged.
    EXPECT_EQ(FailureOf([&] { Manager().AddFunction(4, u"Again", AvailableAlways, true); }),
        Failure(ErrorCode::InvalidKey, ""));
    EXPECT_EQ(execute(4), Failure(ErrorCode::FunctionNotFound, "4"));
}

TEST_F(FunctionsTest, NameTheirControl)
{
    EXPECT_EQ(Manager().FindActiveXProgId(Call(3)), u"Test.Online");
    EXPECT_EQ(FailureOf([&] { Manager().FindActiveXProgId(Call(4)); }).first, ErrorCode::FunctionNotFound);
    // The ProgID is known, but the registry does not lead from it to a class yet.
    EXPECT_EQ(FailureOf([&] { Manager().FindActiveXClassId(Call(3)); }).first, ErrorCode::InvalidProgId);
    Platform::Registry::SetValue(u"Test.Online\\CLSID", {}, u"{077ff06e-8dda-4581-ab80-aa57843cbb79}");
    // Braces are dropped and the letters raised to upper case.
    EXPECT_EQ(Manager().FindActiveXClassId(Call(3)), u"077FF06E-8DDA-4581-AB80-AA57843CBB79");
    // A key left behind would make the check for InvalidProgId above fail in a later run on the
    // same registry.
    Platform::Registry::DeleteKey(u"Test.Online");
}

TEST_F(FunctionsTest, AreCalledForPrintingWhenPrintable)
{
    // With 0 for both, the phase is written as notSupported and the application is left out. The
    // true asks for a printable function, which 3 is not; with false, 3 is accepted.
    const _bstr_t call = Manager().MakePrintFunctionCall(2, true, 0, 0);
    const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(call, false, GetFdtNamespaceManager());
    EXPECT_EQ(CXMLUtilities::GetNodeValue(document, u"//FDTFunctionCall/@func:functionId"), u"2");
    EXPECT_EQ(CXMLUtilities::GetNodeValue(document, u"//FDTFunctionCall/@ops:operationPhase"), u"notSupported");
    EXPECT_FALSE(document->selectSingleNode(u"//appId:ApplicationId"));
    EXPECT_EQ(FailureOf([&] { Manager().MakePrintFunctionCall(3, true, 0, 0); }).first, ErrorCode::FunctionNotFound);

    const IXMLDOMDocument2Ptr named = GetXMLLoader().LoadFromString(
        Manager().MakePrintFunctionCall(3, false, 3, 12), false, GetFdtNamespaceManager());
    EXPECT_EQ(CXMLUtilities::GetNodeValue(named, u"//appId:ApplicationId/@applicationId"), u"fdtOnlineParameterize");
}

}
