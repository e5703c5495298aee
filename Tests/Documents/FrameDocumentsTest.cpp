// What the frame hands in, and the helpers that read it.

#include "DTM/Documents/DtmDeviceList.h"
#include "DTM/Documents/SchemaVersion.h"
#include "DTM/Documents/Translator.h"
#include "DTM/Documents/UserInfo.h"
#include "DTM/Documents/XMLComparer.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "Tests/Documents/TestTools.h"

#include <gtest/gtest.h>

namespace {

IXMLDOMDocument2Ptr Load(const _bstr_t& text)
{
    return GetXMLLoader().LoadFromString(text, false, GetNullNamespaceManager());
}

// The attributes are pasted in as markup. The namespace stands on FDT, and User inherits it.
_bstr_t MakeUser(const _bstr_t& attributes)
{
    return u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><User " + attributes + u"/></FDT>";
}

}

TEST(UserInfo, ReadsTheUsersRights)
{
    CUserInfo user;
    // Before a document is loaded, the level reads as 0, while the yes-or-no rights fail.
    EXPECT_EQ(user.GetUserLevel(), 0);
    EXPECT_EQ(FailureOf([&] { user.IsAdministrator(); }), "528");

    // Only '1' is taken as yes here: oemService='true' leaves the right off.
    user.LoadFromXML(MakeUser(u"userLevel='maintenance' administrator='1' oemService='true'"));
    EXPECT_EQ(user.GetUserLevel(), 2);
    EXPECT_TRUE(user.IsAdministrator());
    EXPECT_FALSE(user.IsOEMService());
    // Level names are case sensitive, so 'Maintenance' is unknown and reads as 0 where
    // 'maintenance' gave 2. The administrator right of the former document is gone as well.
    user.LoadFromXML(MakeUser(u"userLevel='Maintenance'"));
    EXPECT_EQ(user.GetUserLevel(), 0);
    EXPECT_FALSE(user.IsAdministrator());
}

TEST(UserInfo, GainsNothingFromARefusedDocument)
{
    CUserInfo user;
    user.LoadFromXML(MakeUser(u"userLevel='observer' administrator='0'"));
    // Both documents claim the highest rights, one in a foreign namespace and one as broken XML.
    // After the refusal the rights still read as absent, and asking does not fail as it does on a
    // user that was never loaded.
    for (const OLECHAR* refused : { u"<FDT xmlns='x-schema:Other.xml' userLevel='planningEngineer' administrator='1'/>",
             u"<FDT userLevel='planningEngineer'" }) {
        EXPECT_EQ(FailureOf([&] { user.LoadFromXML(refused); }), "526");
        EXPECT_EQ(user.GetUserLevel(), 0);
        EXPECT_FALSE(user.IsAdministrator());
    }
}

TEST(DeviceList, ReadsBothFormsAndWritesBackChanges)
{
    CDtmDeviceList list;
    EXPECT_EQ(FailureOf([&] { list.GetXML(); }), "528");
    list.LoadFromXML(u"<FDT><DeviceList><Device a='1'/><Device a='2'/><Device a='3'/></DeviceList></FDT>");
    EXPECT_EQ(list.devices.size(), 3u);
    // The same list with a namespace prefix. It replaces the three devices instead of adding to
    // them, so one is left.
    list.LoadFromXML(
        u"<d:FDT xmlns:d='x-schema:DTMDeviceListSchema.xml'><d:DeviceList><d:Device a='4'/></d:DeviceList></d:FDT>");
    ASSERT_EQ(list.devices.size(), 1u);
    // The nodes in the list belong to the loaded document, so a change to one shows in GetXML
    // without being stored back.
    IXMLDOMElementPtr(list.devices[0].node)->setAttribute(u"a", u"changed");
    EXPECT_NE(list.GetXML().ToUtf8().find("changed"), std::string::npos);

    EXPECT_EQ(FailureOf([&] { list.AddDtmDevice({}); }), "551");
    EXPECT_EQ(FailureOf([&] { list.LoadFromXML(u"<FDT"); }), "526");
    // A failed load leaves the list empty; the devices of the former document do not stay.
    EXPECT_TRUE(list.devices.empty());
}

TEST(Translator, ReplacesKeysInBraces)
{
    GetLanguageSupport().AddText(u"KEY", u"Valve");
    // The value '{A}{B}' begins and ends with a brace, so everything between the outer two is one
    // key, A}{B. This text makes that visible as "odd".
    GetLanguageSupport().AddText(u"A}{B", u"odd");
    const IXMLDOMDocument2Ptr document
        = Load(u"<A a='{KEY}' b='KEY' c='{' d='{KEY' e='{A}{B}' f='{NO_SUCH_KEY}'><B a='{KEY}'>{KEY}</B></A>");
    CTranslator::TranslateAttributeValues(document);
    // A lone '{' is too short to hold a key, and an unclosed one is left alone. An unknown key is
    // shown behind ##. Text between tags keeps its braces, since only attributes are translated.
    EXPECT_EQ(document->xml().ToUtf8(),
        R"(<A a="Valve" b="KEY" c="{" d="{KEY" e="odd" f="##NO_SUCH_KEY"><B a="Valve">{KEY}</B></A>)");
    EXPECT_EQ(FailureOf([] { CTranslator::TranslateAttributeValues({}); }), "551");
}

TEST(Comparer, ComparesElementsWithTheirAttributesInAnyOrder)
{
    // Elements without attributes do not count, nor do their names or any text, so S beside text
    // equals T and U. Attributes with xmlns in their name are skipped, even myxmlns. Equal
    // children are counted: two S differ from one. The value '1/b:2' guards against comparing
    // attributes as joined text, where it could pass for a second attribute b. In the last row the
    // values are the same overall but paired differently, and that must count as a difference.
    struct {
        const OLECHAR* first;
        const OLECHAR* second;
        bool isEqual;
    } constexpr Cases[] = {
        { u"<M a='1' b='2'><S x='1'/><T y='2'/></M>", u"<M b='2' a='1'><T y='2'/><S x='1'/></M>", true },
        { u"<M a='1'><S/>text</M>", u"<M a='1'><T/><U/></M>", true },
        { u"<M xmlns:fdt='f' a='1' myxmlns='2'/>", u"<M a='1'/>", true },
        { u"<M><S x='1'/></M>", u"<N><S x='1'/></N>", true },
        { u"<M><S x='1'/></M>", u"<M><S x='1' y='1'/></M>", false },
        { u"<M><S x='1'/></M>", u"<M><S x='2'/></M>", false },
        { u"<M><S x='1'/><S x='1'/></M>", u"<M><S x='1'/></M>", false },
        { u"<M a='1/b:2'/>", u"<M a='1' b='2'/>", false },
        // The same modules in other slots.
        { u"<M><Slot slotID='1' selModuleID='3'/><Slot slotID='2' selModuleID='5'/></M>",
            u"<M><Slot slotID='1' selModuleID='5'/><Slot slotID='2' selModuleID='3'/></M>", false },
    };
    for (const auto& test : Cases) {
        const IXMLDOMNodePtr first = Load(test.first)->documentElement();
        const IXMLDOMNodePtr second = Load(test.second)->documentElement();
        EXPECT_EQ(CXMLComparer::IsEqual(first, second), test.isEqual) << first->xml().ToUtf8();
    }
    EXPECT_EQ(FailureOf([] { CXMLComparer::IsEqual({}, Load(u"<M/>")); }), "COM");
}

TEST(SchemaVersion, ParsesOneDigitAPart)
{
    // The digits behind the last point give one part each, up to three. 1.23456 becomes 1, 2, 3, 4
    // and the rest is dropped; 1.2x stops at the letter. In 1.2.1 the last point leaves 1 as the
    // second part. Without a point, or with nothing before it, all parts stay zero.
    struct {
        const OLECHAR* text;
        SchemaVersion version;
    } constexpr Cases[] = {
        { u"1.21", { 1, 2, 1, 0 } },
        { u"10.2", { 10, 2, 0, 0 } },
        { u"1.2x", { 1, 2, 0, 0 } },
        { u"1.23456", { 1, 2, 3, 4 } },
        { u"1.2.1", { 1, 1, 0, 0 } },
        { u"12", {} },
        { u".21", {} },
    };
    for (const auto& test : Cases) {
        SchemaVersion version;
        version.Parse(test.text);
        EXPECT_EQ(version.Compare(test.version), 0) << _bstr_t(test.text).ToUtf8();
    }
    EXPECT_GT(SchemaVersion({ 2, 0, 0, 0 }).Compare({ 1, 9, 9, 9 }), 0);
    EXPECT_LT(SchemaVersion({ 1, 2, 0, 5 }).Compare({ 1, 2, 1, 0 }), 0);
}
