/*
 * Pins down how XML is loaded, validated, queried and edited, and which error code each kind of
 * failure raises. Failures are caught by CaptureFailure and compared by code, while calls that
 * only report are checked through the captured log. Documents come from short literals loaded
 * without namespace prefixes, unless a test is about the prefixes themselves. The schema test
 * writes its own folder, since the names and places of the files decide what gets loaded.
 */
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "Tests/CapturedLog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

using testing::HasSubstr;
using testing::StartsWith;

namespace {

std::uint16_t CodeOf(const std::function<void()>& body) { return CaptureFailure(u"", body).GetErrorCode(); }

IXMLDOMDocument2Ptr Load(const _bstr_t& xml)
{
    return GetXMLLoader().LoadFromString(xml, false, GetNullNamespaceManager());
}

// Joins the names in document order, so one comparison checks both which children there are and
// how they are placed.
std::string ChildNames(const IXMLDOMNodePtr& parent)
{
    std::string names;
    for (IXMLDOMNodePtr child = parent->firstChild(); child; child = child->nextSibling())
        names += child->nodeName().ToUtf8();
    return names;
}

// A closed, empty element without attributes: <a/> fits it, while <a b='1'/> parses but doesn't
// fit.
constexpr const char* Schema
    = "<Schema xmlns='urn:schemas-microsoft-com:xml-data'><ElementType name='a' model='closed' "
      "content='empty'/></Schema>";

}

TEST(XMLLoader, ReportsWhatDoesNotParse)
{
    CXMLLoaderImpl loader;
    const CBaseException failure
        = CaptureFailure(u"", [&] { loader.LoadFromString(u"<a>\n<b></a>", false, GetNullNamespaceManager()); });
    EXPECT_EQ(failure.GetErrorCode(), 526);
    EXPECT_THAT(failure.GetDescription().ToUtf8(), StartsWith("Error #: "));
    EXPECT_THAT(failure.GetDescription().ToUtf8(), HasSubstr("\n Line #: 2\n LinePos #: "));
    // A load that succeeds doesn't clear the last error.
    loader.LoadFromString(u"<a/>", false, GetNullNamespaceManager());
    EXPECT_EQ(loader.GetLastError(), failure.GetDescription());

    const CBaseException labelled = CaptureFailure(u"", [&] { loader.Validate(u"N", u"<a", false); });
    EXPECT_EQ(labelled.GetErrorCode(), 526);
    // The label is only in the exception; the last error keeps the bare parser text.
    EXPECT_EQ(labelled.GetDescription(), u"XML validation at -->N<-- failed!\n" + loader.GetLastError());

    const CapturedLog log;
    EXPECT_FALSE(loader.IsValid(u"N", u"<a", false));
    EXPECT_THAT(log.Text(), HasSubstr("CXMLLoaderImpl::IsValid ("));
    EXPECT_THAT(log.Text(), HasSubstr("Invalid XML format\r\nXML validation at -->N<-- failed!"));
}

TEST(XMLLoader, GivesQueriesTheirPrefixes)
{
    const _bstr_t xml = u"<FDT xmlns='x-schema:FDTDataTypesSchema.xml'><Item/></FDT>";
    // The document declares its namespace as the default one, and XPath finds such elements only
    // by a prefix. The prefix comes from the manager, not from the document.
    EXPECT_TRUE(GetXMLLoader().LoadFromString(xml, false, GetFdtNamespaceManager())->selectSingleNode(u"//fdt:Item"));
    CNamespaceManager namespaces;
    namespaces.AddNamespace(u"a", u"x-schema:A.xml");
    namespaces.AddNamespace(u"b", u"x-schema:FDTDataTypesSchema.xml");
    EXPECT_TRUE(GetXMLLoader().LoadFromString(xml, false, namespaces)->selectSingleNode(u"//b:Item"));

    // Passes by not throwing. Another namespace gives 526, and no document at all gives 549.
    GetXMLLoader().CheckNamespace(Load(xml), u"x-schema:FDTDataTypesSchema.xml");
    EXPECT_EQ(CodeOf([&] { GetXMLLoader().CheckNamespace(Load(xml), u"x-schema:A.xml"); }), 526);
    EXPECT_EQ(CodeOf([&] { GetXMLLoader().CheckNamespace({}, u"x-schema:A.xml"); }), 549);
}

TEST(XMLLoader, ValidatesAgainstTheSchemasOfAFolder)
{
    const CapturedLog log;
    CXMLLoaderImpl loader;
    const _bstr_t invalid = u"<a xmlns='x-schema:A.XML' b='1'/>";
    // Without a schema cache the check against schemas is skipped: the text parses, so it counts
    // as valid, and only the log tells of it.
    EXPECT_TRUE(loader.IsValid(u"", invalid, true));
    EXPECT_THAT(log.Text(), HasSubstr("Schema cache is not available yet!"));

    const TemporaryFolder folder;
    std::filesystem::create_directory(folder.Path() / "sub");
    for (const char* link : { "up", "back" }) // who follows both does not end before long
        std::filesystem::create_directory_symlink(folder.Path(), folder.Path() / "sub" / link);
    // Of these only A.XML and b.xml count for the folder itself, whatever the case of the
    // extension. The subfolder adds c.xml, which makes 3.
    for (const char* name : { "A.XML", "b.xml", "notes.txt", ".hidden.xml", "sub/c.xml" })
        std::ofstream(folder.Path() / name) << Schema;
    // Not well formed: it is named in the log but doesn't keep the others from being loaded.
    std::ofstream(folder.Path() / "broken.xml") << "<Schema";

    const _bstr_t path = Platform::FromFileSystemPath(folder.Path());
    EXPECT_TRUE(loader.LoadSchemaFolder(path, false));
    EXPECT_EQ(loader.GetSchemaCache()->length(), 2);
    EXPECT_TRUE(loader.LoadSchemaFolder(path, true));
    EXPECT_EQ(loader.GetSchemaCache()->length(), 3);
    // The name in the cache is built from the file name alone, without the subfolder.
    EXPECT_TRUE(loader.GetSchemaCache()->get(u"x-schema:c.xml"));
    // True needs at least one new schema. The call before had c.xml to add; now all of them are in
    // the cache.
    EXPECT_FALSE(loader.LoadSchemaFolder(path, true));
    EXPECT_FALSE(loader.AddSchemas(path, { u"b.xml" }));
    EXPECT_THAT(log.Text(), HasSubstr("broken.xml\r\n"));

    // The attribute b breaks the closed model of A.XML. With false as the last argument the
    // schemas aren't asked, and parsing is enough.
    EXPECT_FALSE(loader.IsValid(u"", invalid, true));
    EXPECT_TRUE(loader.IsValid(u"", invalid, false));
    EXPECT_TRUE(loader.IsValid(u"", u"<a xmlns='x-schema:A.XML'/>", true));
    loader.ResetSchemaCache();
    EXPECT_FALSE(loader.GetSchemaCache());
}

TEST(XMLUtilities, ReadsValuesAndTellsWhatIsMissing)
{
    const IXMLDOMNodePtr node = Load(u"<x a='1'><y fdt:tag='T' xmlns:fdt='u'/></x>")->documentElement();
    EXPECT_EQ(CXMLUtilities::GetNodeValue(node, u"./@a"), u"1");
    EXPECT_EQ(CXMLUtilities::GetNodeValue(node, u"./@b"), u"");
    // A missing node gives an empty string, not an empty variant, so callers can rely on the type.
    EXPECT_EQ(CXMLUtilities::GetNodeValueVariant(node, u"./@b").vt, VT_BSTR);
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(node, u"", u"a"), u"1");
    // The attribute is found with or without its prefix. Here fdt stands for the namespace u, so
    // the match doesn't depend on the usual one.
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(node, u"y", u"tag"), u"T");
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(node, u"y", u"fdt:tag"), u"T");
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(node, u"z", u"tag"), u"");

    // The last argument makes a missing value a failure. Its description is the query, which tells
    // the reader of a log what was sought.
    const CBaseException noMatch = CaptureFailure(u"", [&] { CXMLUtilities::GetNodeValue(node, u"./@b", true); });
    EXPECT_EQ(noMatch.GetErrorCode(), 558);
    EXPECT_EQ(noMatch.GetDescription(), u"./@b");
    EXPECT_THAT(noMatch.GetSource().ToUtf8(), HasSubstr("\nCXMLUtilities::GetNodeValue ("));
    // A missing element gives 558, an element without the attribute 545.
    EXPECT_EQ(CodeOf([&] { CXMLUtilities::GetAttributeValue(node, u"z", u"a", true); }), 558);
    EXPECT_EQ(CodeOf([&] { CXMLUtilities::GetAttributeValue(node, u"y", u"a", true); }), 545);
    EXPECT_EQ(CodeOf([&] { CXMLUtilities::GetNodeValue({}, u"./@a"); }), 551);
    EXPECT_EQ(CodeOf([&] { CXMLUtilities::GetNodeValue(node, u"y"); }), 549); // an element has no value
}

TEST(XMLUtilities, WritesValuesAndAttributes)
{
    const IXMLDOMDocument2Ptr document = Load(u"<x a='1'><y/></x>");
    CXMLUtilities::SetNodeValue(document, u"//@a", u"2");
    // Neither a query without a match nor a null node raises anything; both calls leave the
    // document as it is.
    CXMLUtilities::SetNodeValue(document, u"//@b", u"2");
    CXMLUtilities::SetNodeValue({}, u"//@a", u"3");
    CXMLUtilities::SetAttributeValue(document, u"x", u"a", u"<4>");
    // y has no such attribute yet, so it is created. The next call finds no x/z and makes no
    // element for it.
    CXMLUtilities::SetAttributeValue(document, u"x/y", u"fdt:tag", u"T");
    CXMLUtilities::SetAttributeValue(document, u"x/z", u"c", u"5");
    EXPECT_EQ(CXMLUtilities::GetNodeValue(document, u"x/@a"), u"<4>");
    EXPECT_EQ(CXMLUtilities::GetNodeValue(document, u"x/y/@fdt:tag"), u"T");
    CXMLUtilities::RemoveXMLAttribute(document->documentElement(), u"a");
    // Removing what is already gone is allowed, but a node that isn't an element gives 551.
    CXMLUtilities::RemoveXMLAttribute(document->documentElement(), u"a");
    EXPECT_FALSE(document->selectSingleNode(u"//@a"));
    EXPECT_EQ(CodeOf([&] { CXMLUtilities::RemoveXMLAttribute(document, u"a"); }), 551);
}

TEST(XMLUtilities, PlacesChildren)
{
    const IXMLDOMDocument2Ptr document = Load(u"<x/>");
    const IXMLDOMNodePtr root = document->documentElement();
    const auto make = [&](const OLECHAR* name) { return IXMLDOMNodePtr(document->createElement(name)); };
    // With true as the last argument a child goes in front of the others, so A, added second, ends
    // up before C.
    CXMLUtilities::AddChildNode(root, make(u"C"), false, true);
    CXMLUtilities::AddChildNode(root, make(u"A"), false, true);
    // B goes right behind A and before C, which its list doesn't name. Z is in no list and goes to
    // the end.
    CXMLUtilities::InsertChildInOrder(root, make(u"B"), { u"A", u"B" });
    CXMLUtilities::InsertChildInOrder(root, make(u"Z"), { u"A", u"B", u"C" });
    EXPECT_EQ(ChildNames(root), "ABCZ");
    // The third argument asks for a copy: A gets one and Z itself stays under the root. The next
    // call passes false there and so moves Z away, under B.
    CXMLUtilities::AddChildNode(root->firstChild(), root->selectSingleNode(u"Z"), true, false);
    CXMLUtilities::InsertChildByXPath(document, u"x/B", root->selectSingleNode(u"Z"), false, false);
    EXPECT_EQ(ChildNames(root), "ABC");
    EXPECT_EQ(ChildNames(root->firstChild()), "Z");
    EXPECT_EQ(CodeOf([&] { CXMLUtilities::InsertChildByXPath(document, u"x/Q", make(u"D"), false, false); }), 549);
    EXPECT_EQ(CodeOf([&] { CXMLUtilities::AddChildNode(root, {}, false, false); }), 549);

    CXMLUtilities::ReplaceXMLElement(root->firstChild(), make(u"N"));
    CXMLUtilities::RemoveXMLElement(root->selectSingleNode(u"C"));
    EXPECT_EQ(ChildNames(root), "NB");
    // A node that was created but never inserted has no parent to be removed from or replaced in.
    EXPECT_EQ(CodeOf([&] { CXMLUtilities::RemoveXMLElement(make(u"loose")); }), 551);
    EXPECT_EQ(CodeOf([&] { CXMLUtilities::ReplaceXMLElement(make(u"loose"), make(u"N")); }), 551);
    CXMLUtilities::RemoveXMLElement(root);
    EXPECT_FALSE(document->documentElement());
}

TEST(XMLUtilities, CopiesATreeUnderAnotherName)
{
    const IXMLDOMDocument2Ptr document = Load(u"<x xmlns='u'><y a='1' b='2'><z c='3'>text</z></y></x>");
    const IXMLDOMNodePtr source = document->documentElement()->firstChild();
    // Only the top element gets the new name; namespace, attributes and content are taken over,
    // and the copy hangs under no parent.
    const IXMLDOMNodePtr copy = CXMLUtilities::CloneNode(source, u"new");
    EXPECT_FALSE(copy->parentNode());
    EXPECT_EQ(copy->namespaceURI(), u"u");
    EXPECT_EQ(copy->nodeName(), u"new");
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(copy, u"", u"b"), u"2");
    EXPECT_EQ(CXMLUtilities::GetAttributeValue(copy->firstChild(), u"", u"c"), u"3");
    EXPECT_EQ(copy->text(), u"text");
}

TEST(XMLNodeSelection, WalksTheNodesOfAQuery)
{
    CXMLNodeSelection selection;
    selection.Load(u"<x><y a='1'/><y a='2'/></x>", u"//@a", false, GetNullNamespaceManager());
    // The first pass uses the query that Load ran. Select then starts it again, so the second pass
    // must meet the same two nodes.
    for (int i = 0; i < 2; ++i, selection.Select()) {
        EXPECT_TRUE(selection.NextNode());
        EXPECT_TRUE(selection.NextNode());
        EXPECT_EQ(selection.GetNode()->text(), u"2");
        EXPECT_FALSE(selection.NextNode());
    }
}

TEST(XMLDocumentBuilder, BuildsTheCommunicationErrorDocument)
{
    // The ampersand has to be escaped by the builder, or Load would fail. The 1 becomes the word
    // abort, and an empty string leaves its attribute out.
    const auto document = Load(BuildCommunicationErrorDocument(1, u"T&1", u"", u"D", u""));
    const IXMLDOMNodePtr error = document->documentElement()->firstChild();
    EXPECT_EQ(document->documentElement()->namespaceURI(), u"");
    EXPECT_EQ(error->nodeName(), u"CommunicationError");
    EXPECT_EQ(error->namespaceURI(), u"x-schema:FDTDataTypesSchema.xml");
    EXPECT_EQ(CXMLUtilities::GetNodeValue(error, u"@communicationError"), u"abort");
    EXPECT_EQ(CXMLUtilities::GetNodeValue(error, u"@tag"), u"T&1");
    EXPECT_EQ(CXMLUtilities::GetNodeValue(error, u"@descriptor"), u"D");
    EXPECT_FALSE(error->selectSingleNode(u"@errorCode"));
    // The last argument is the namespace of the outer element; when it is empty, that element has
    // none.
    EXPECT_EQ(
        Load(BuildCommunicationErrorDocument(1, u"", u"", u"", u"x-schema:A.xml"))->documentElement()->namespaceURI(),
        u"x-schema:A.xml");

    CXMLDocumentBuilder builder;
    builder.AddElement(u"r");
    builder.AddElement(u"a");
    // AddElement steps into the element it adds, so without this b would become a child of a.
    builder.MoveToParent();
    builder.AddElement(u"b");
    EXPECT_EQ(ChildNames(builder.GetDocument()->documentElement()), "ab");
}
