/*
 * Gives the tests of this folder a device model whose online and offline stores hold the same
 * additional parameters, two methods that merely note their runs, an audit service and a menu
 * builder on top of them. The constructor fills the model, SetUp forgets the calls that this
 * caused, and Select turns XML answers into plain lists that a test can compare.
 */
#pragma once

#include "DTM/Documents/UserInfo.h"
#include "DeviceModel/Services/AuditService.h"
#include "DeviceModel/UIDescription/MenuBuilder.h"
#include "Tests/DeviceModel/Methods/MethodFixture.h"
#include "Tests/DeviceModel/Services/ServiceFixture.h"

// Parameter IDs come back as the tag attribute in the XML, method IDs as actionId, so the expected
// texts of the tests contain these numbers literally.
constexpr EParameter Flags { 30 };
constexpr EParameter Mode { 31 };
constexpr EParameter Octets { 32 };
constexpr EParameter Since { 33 };
constexpr EParameter Picture { 34 };
constexpr EParameter Group { 35 };
constexpr std::int32_t Calibrate = 500;
constexpr std::int32_t Prepare = 501;

// The services' device model with one parameter of every kind, two methods and a menu builder. Texts that the
// language lacks show as "##" and their key.
class CUITest : public CServiceTest {
protected:
    CUITest()
    {
        // Both stores get the same parameters, so a test may change one and use the other as the
        // untouched counterpart.
        for (CVirtualMemory* store : { &online, &offline }) {
            CParameterFactory factory(*store, nullptr);
            CBitEnumParameter* flags = factory.CreateBitEnumParameter(Flags, u"flags", EBitEnum8);
            flags->AddPossibleValue(1, u"warm", {});
            flags->AddPossibleValue(0x80, u"hot", u"too hot");
            flags->SetValueState(0x80, BitWarning);
            CEnumParameter* mode = factory.CreateEnumParameter(Mode, u"mode", EEnum8);
            mode->AddPossibleValue(4, u"auto", {});
            mode->AddPossibleValue(16, u"manual", {});
            mode->SetDisplayKind(2);
            // The operations are a member declared further down, but members exist before the
            // constructor's body runs, so the address is good here.
            mode->SetPreEditAction(Prepare, &operations);
            factory.CreateStringParameter(Octets, u"octets", EOctetString, 4);
            factory.CreateTimeParameter(Since, u"since", ETimeKind::TimeOfDay);
            // The image takes a language key and not a path. The text added below resolves it to
            // C:\valve.png.
            store->AddParameter(
                std::make_unique<CImageParameter>(*store, Picture, u"picture", u"PICTURE_PATH"), Picture);
            factory.CreateCollection(Group, u"group")->AddMember(1, Level, {}, {});
        }
        AddMethod(Calibrate, u"calibrate").SetHelp(u"how to calibrate");
        AddMethod(Prepare, u"prepare");
        GetLanguageSupport().AddText(u"PICTURE_PATH", u"C:\\valve.png");
        audit.Start();
    }
    void SetUp() override
    {
        CServiceTest::SetUp();
        // Has to come after the base class's SetUp, so that its calls are dropped as well and a
        // test sees just its own.
        frame->calls.clear();
    }

    CTestMethod& AddMethod(std::int32_t methodId, const _bstr_t& name)
    {
        auto method = std::make_unique<CTestMethod>(methods, methodId, name, [this](CTestMethod& self, const _bstr_t&) {
            runs.push_back(self.GetMethodId());
            return _bstr_t();
        });
        // Taken before the move: the pointer changes hands, but the method stays at its address.
        CTestMethod& added = *method;
        added.SetShowStartScreen(false);
        methods.GetMethodStore().AddMethod(methodId, std::move(method));
        return added;
    }
    CNumericParameter& GetNumber(std::uint32_t parameterId, std::uint32_t dataSource = OnlineStoreId)
    {
        // The cast to a reference throws std::bad_cast for a parameter that is not a number, so a
        // wrong ID ends the test at once.
        return dynamic_cast<CNumericParameter&>(
            parameters.GetVirtualMemory(dataSource).GetPrimitiveParameter(parameterId));
    }
    CUIServiceEnvironment GetEnvironment() { return { parameters, services, *dtm, audit, &operations }; }

    // The order of these members matters. The operations need the methods, and the menu builder's
    // environment refers to the audit service and the operations, so it comes after them.
    CMethodEnvironment methods { services, parameters, &communication, services, nullptr };
    COperations operations { methods };
    // Method IDs in the order of their runs. Nothing empties it between two steps of a test; the
    // tests do that with std::exchange.
    std::vector<std::int32_t> runs;
    CAuditService audit { services, *dtm };
    CMenuBuilder menus { GetEnvironment() };
    CUserInfo observer;
};

// Of the nodes that a query selects in a text.
inline std::vector<std::string> Select(const _bstr_t& xml, const _bstr_t& query)
{
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    // ASSERT_TRUE cannot be used in a function that returns a value, so a broken text is reported
    // and the query goes on.
    EXPECT_TRUE(document->loadXML(xml)) << xml;
    std::vector<std::string> values;
    const IXMLDOMNodeListPtr nodes = document->selectNodes(query);
    // Elements come as their whole XML, attributes as their bare value, in the order in which the
    // query lists them.
    while (const IXMLDOMNodePtr node = nodes->nextNode())
        values.push_back(
            (node->nodeType() == EXmlNodeType::Element ? node->xml() : node->nodeValue().ToText()).ToUtf8());
    return values;
}
