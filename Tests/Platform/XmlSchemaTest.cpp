/*
 * Checks a schema cache and the validation that documents run against it while loading. The
 * fixture writes schemas into a folder of its own, adds them to one cache under namespaces such as
 * x-schema:Device.xml and attaches that cache to a new document before it loads any text. A
 * refused document shows as a parse error without a document element, a refused schema as a thrown
 * _com_error.
 */
#include "Platform/Com/ComError.h"
#include "Platform/Files/Files.h"
#include "Platform/Xml/Dom.h"

#include <gtest/gtest.h>

#include <unistd.h>

#include <ctime>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>

namespace {

// Binds fdt to the namespace under which Types.xml is added, so the device schema can refer to
// types from there.
constexpr const char* Start = "<Schema xmlns='urn:schemas-microsoft-com:xml-data' "
                              "xmlns:dt='urn:schemas-microsoft-com:datatypes' xmlns:fdt='x-schema:Types.xml'>";

constexpr const char* TypesSchema = R"(
  <AttributeType name='tag' dt:type='string'/>
  <AttributeType name='version' dt:type='string' default='1.2'/>
  <AttributeType name='state' dt:type='enumeration' dt:values='on off'/>
  <ElementType name='Info' content='empty' model='closed'>
    <attribute type='tag' required='yes'/>
  </ElementType>)";

// After an optional fdt:Info, FDT needs one or more rounds of either a Slave or a Master with an
// optional Note. Slave, Master, Note, Master thus makes three rounds, while a Note alone fits
// none. Open and Free lack model='closed', which lets foreign elements in.
constexpr const char* DeviceSchema = R"(
  <description>Devices</description>
  <AttributeType name='address' dt:type='ui1' required='yes'/>
  <AttributeType name='schemaVersion' dt:type='number' default='1.2'/>
  <ElementType name='FDT' content='eltOnly' model='closed'>
    <attribute type='schemaVersion'/>
    <attribute type='fdt:tag'/>
    <attribute type='fdt:version'/>
    <element type='fdt:Info' minOccurs='0' maxOccurs='1'/>
    <group order='one' minOccurs='1' maxOccurs='*'>
      <element type='Slave'/>
      <group order='seq'><element type='Master'/><element type='Note' minOccurs='0'/></group>
    </group>
  </ElementType>
  <ElementType name='Slave' content='empty' model='closed'>
    <attribute type='address'/>
    <attribute type='fdt:state'/>
  </ElementType>
  <ElementType name='Master' content='empty'/>
  <ElementType name='Note' content='textOnly' dt:type='date' model='closed'/>
  <ElementType name='Many' content='eltOnly' order='many' model='closed'><element type='Master'/><element type='Note'/></ElementType>
  <ElementType name='Open' content='eltOnly'><element type='Master'/></ElementType>
  <ElementType name='Free'/>)";

// Each test gets a new cache. The process id in the folder name keeps test processes that run side
// by side apart.
class XmlSchema : public testing::Test {
protected:
    XmlSchema() { std::filesystem::create_directories(m_folder); }
    ~XmlSchema() override { std::filesystem::remove_all(m_folder); }

    void Add(const std::string& name, const std::string& text)
    {
        const std::filesystem::path file = m_folder / name;
        // The temporary stream closes at the end of this statement, so the text is in the file
        // before add reads it.
        std::ofstream(file) << text;
        m_schemas->add(u"x-schema:" + _bstr_t(name.c_str()), Platform::FromFileSystemPath(file));
    }
    void AddSchema(const std::string& name, const std::string& content) { Add(name, Start + content + "</Schema>"); }

    IXMLDOMDocument2Ptr Load(const std::u16string& text)
    {
        const IXMLDOMDocument2Ptr document = CreateDomDocument();
        document->put_schemas(m_schemas);
        document->loadXML(text);
        return document;
    }
    // In the device schema's namespace.
    IXMLDOMDocument2Ptr LoadDevice(const std::u16string& name, const std::u16string& rest)
    {
        // The start tag is still open where rest begins, so rest must bring the '>' itself, after
        // any attributes. The prefix f differs from the fdt of the schemas, so names can match
        // only by namespace.
        return Load(
            u"<" + name + u" xmlns='x-schema:Device.xml' xmlns:f='x-schema:Types.xml' " + rest + u"</" + name + u">");
    }

    const std::filesystem::path m_folder
        = std::filesystem::temp_directory_path() / ("XmlSchema" + std::to_string(getpid()));
    const IXMLDOMSchemaCollectionPtr m_schemas = CreateSchemaCache();
};

TEST_F(XmlSchema, ChecksWhatItCovers)
{
    // The other way round than they refer to each other.
    AddSchema("Device.xml", DeviceSchema);
    // Device.xml went in while its fdt references had no schema yet, so add must not insist on
    // finding them.
    AddSchema("Types.xml", TypesSchema);
    // A closed FDT takes no foreign element. Open does, but still refuses a Slave ahead of its
    // Master and an undeclared element of the schema's own namespace. A ui1 ends at 255, so
    // address 256 fails, and a date has to be written like 2007-08-14.
    struct {
        bool isGood;
        const OLECHAR* name;
        const OLECHAR* rest;
    } const cases[] = {
        { true, u"FDT", u"><Slave address='7'/>" },
        { true, u"FDT",
            u"f:tag='x'><f:Info tag=''/><Slave address='7' f:state='on'/><Master/><Note>2007-08-14</Note><Master/>" },
        { false, u"FDT", u">" },
        { false, u"FDT", u"><Slave address='7'/>text" },
        { false, u"FDT", u"><Note>2007-08-14</Note>" },
        { false, u"FDT", u"><Slave address='7'/><f:Info tag=''/>" },
        { false, u"FDT", u"><f:Info tag=''/><f:Info tag=''/><Master/>" },
        { false, u"FDT", u"><f:Info/><Master/>" },
        { false, u"FDT", u"tag='x'><Master/>" },
        { false, u"FDT", u"><Master/><x xmlns='urn:other'/>" },
        { false, u"FDT", u"><Slave/>" },
        { false, u"FDT", u"><Slave address='256'/>" },
        { false, u"FDT", u"><Slave address=''/>" },
        { false, u"FDT", u"><Slave address='7' f:state='open'/>" },
        { false, u"FDT", u"><Slave address='7'><Master/></Slave>" },
        { false, u"FDT", u"><Master/><Note>14.8.2007</Note>" },
        { false, u"Unknown", u">" },
        { true, u"Many", u"><Note>2007-08-14</Note><Master/><Master/>" },
        { true, u"Many", u">" },
        { false, u"Many", u"><Slave address='7'/>" },
        { true, u"Open", u"a='1'><x xmlns='urn:other'/><Master/><Slave address='7'/>" },
        { false, u"Open", u"><Slave address='7'/><Master/>" },
        { false, u"Open", u"><Master/><Unknown/>" },
        { true, u"Free", u">text<Master/><x xmlns='urn:other' any='1'><y/></x>" },
    };
    for (const auto& row : cases) {
        const IXMLDOMDocument2Ptr document = LoadDevice(row.name, row.rest);
        const IXMLDOMParseErrorPtr error = document->parseError();
        EXPECT_EQ(error->errorCode() == 0, row.isGood)
            << _bstr_t(row.name) << _bstr_t(row.rest) << ": " << error->reason();
        EXPECT_EQ(static_cast<bool>(document->documentElement()), row.isGood);
    }
}

TEST_F(XmlSchema, AddsDefaultAttributes)
{
    AddSchema("Device.xml", DeviceSchema);
    AddSchema("Types.xml", TypesSchema);
    // Neither schemaVersion nor fdt:version is given here, so both must come from the schemas.
    const IXMLDOMDocument2Ptr document = LoadDevice(u"FDT", u"><Master/>");
    EXPECT_EQ(document->selectSingleNode(u"//FDT/@schemaVersion")->text(), u"1.2");
    EXPECT_EQ(document->selectSingleNode(u"//@fdt:version")->namespaceURI(), u"x-schema:Types.xml");
    EXPECT_NE(Load(std::u16string(document->xml()))->documentElement(), nullptr);
    EXPECT_EQ(LoadDevice(u"FDT", u"schemaVersion='2'><Master/>")->selectSingleNode(u"//@schemaVersion")->text(), u"2");
}

TEST_F(XmlSchema, LetsPassWhatItDoesNotCover)
{
    AddSchema("Device.xml", DeviceSchema);
    EXPECT_TRUE(Load(u"<UILayout any='1'><FDT/></UILayout>")->documentElement());
    // Info lacks its required tag and the state is not a listed value, but the rules for both are
    // in Types.xml, which was not added.
    EXPECT_TRUE(LoadDevice(u"FDT", u"><f:Info any='1'/><Slave address='7' f:state='any'/>")->documentElement())
        << "a schema that others refer to is missing";
    // The outer element is not covered, yet the empty FDT inside it is still checked and fails for
    // want of a Slave or Master.
    EXPECT_FALSE(Load(u"<a><FDT xmlns='x-schema:Device.xml'/></a>")->documentElement());

    const IXMLDOMDocument2Ptr unchecked = CreateDomDocument();
    unchecked->put_schemas(m_schemas);
    // Must come before loading; the same empty FDT then passes although the cache is attached.
    unchecked->put_validateOnParse(false);
    EXPECT_TRUE(unchecked->loadXML(u"<FDT xmlns='x-schema:Device.xml'/>"));
}

TEST_F(XmlSchema, RefusesBadSchemas)
{
    std::string groups;
    for (int i = 0; i < 900; ++i)
        groups = "<group>" + groups + "</group>";
    // Besides the 900 nested groups, these fail for a missing name, an unknown content or order,
    // undeclared types, an unbound prefix, a duplicate name and an enumeration without values.
    for (const std::string& content : { std::string("<ElementType/>"),
             std::string("<ElementType name='a' content='all'/>"), std::string("<ElementType name='a' order='any'/>"),
             std::string("<ElementType name='a'><element type='b'/></ElementType>"),
             std::string("<ElementType name='a'><element type='p:b'/></ElementType>"),
             std::string("<ElementType name='a'><attribute type='b'/></ElementType>"),
             std::string("<ElementType name='a'/><ElementType name='a'/>"),
             std::string("<AttributeType name='a' dt:type='enumeration'/>"),
             "<ElementType name='a'>" + groups + "</ElementType>" })
        EXPECT_THROW(AddSchema("Bad.xml", content), _com_error) << content.substr(0, 80);
    EXPECT_THROW(Add("Bad.xml", "<Schema/>"), _com_error);
    EXPECT_THROW(Add("Bad.xml", "no document"), _com_error);
    EXPECT_THROW(m_schemas->add(u"x", u"\\missing.xml"), _com_error);
    // A refused schema must not leave an entry behind.
    EXPECT_EQ(m_schemas->length(), 0);

    AddSchema("Good.xml", "<ElementType name='a'/>");
    ASSERT_EQ(m_schemas->length(), 1);
    EXPECT_EQ(m_schemas->namespaceURI(0), u"x-schema:Good.xml");
    EXPECT_TRUE(m_schemas->get(u"x-schema:Good.xml"));
    EXPECT_FALSE(m_schemas->get(u"x-schema:Bad.xml"));
}

// A frame's schema may leave it open which of its many descriptions an element meets.
TEST_F(XmlSchema, ChecksAmbiguousContentsInTime)
{
    // Each of the 200 children may match any of 4000 optional entries as long as the order is
    // kept. Trying the combinations one by one would never end.
    std::string content;
    for (int i = 0; i < 4000; ++i)
        content += "<element type='a' minOccurs='0'/>";
    AddSchema(
        "Device.xml", "<ElementType name='a'/><ElementType name='FDT' content='eltOnly'>" + content + "</ElementType>");
    std::u16string children = u">";
    for (int i = 0; i < 200; ++i)
        children += u"<a/>";
    const std::clock_t start = std::clock();
    EXPECT_TRUE(LoadDevice(u"FDT", children)->documentElement());
    EXPECT_LT((std::clock() - start) / CLOCKS_PER_SEC, 5);
}

using XmlSchemaThreads = XmlSchema;

TEST_F(XmlSchemaThreads, MayBeAddedWhileDocumentsAreChecked)
{
    // The document below is valid with and without Types.xml in the cache, so the result must not
    // depend on how far the other thread has come.
    AddSchema("Device.xml", DeviceSchema);
    std::thread other([this] {
        for (int i = 0; i < 50; ++i)
            AddSchema("Types.xml", TypesSchema);
    });
    for (int i = 0; i < 50; ++i)
        EXPECT_TRUE(LoadDevice(u"FDT", u"f:tag='x'><Slave address='7'/>")->documentElement());
    // The thread uses this fixture, so it must end before the test does.
    other.join();
}

}
