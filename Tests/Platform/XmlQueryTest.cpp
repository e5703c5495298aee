/*
 * Checks which nodes the DOM's selectNodes and selectSingleNode return for XPath-like queries, in
 * what order, and which queries they refuse. The XmlQuery rows all run against Text: a context is
 * looked up by id, the query is run from it, and Describe turns the result into a string of ids or
 * texts to compare. The XmlSelection tests set up their own documents for what a row can't
 * express, such as declared prefixes, trees outside the document, changes during iteration,
 * quoting and large inputs.
 */
#include "Platform/Com/ComError.h"
#include "Platform/Xml/Dom.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// The ids identify elements in the expected results and pick the context, so they must stay
// unique. The prefixes fdt and f stand for the same namespace, Error is in it without any prefix,
// and p is declared nowhere. Types occurs inside itself, so that a search can reach the same node
// by two ways.
constexpr const OLECHAR* Text = uR"(
<FDT xmlns="x-schema:Info.xml" xmlns:fdt="x-schema:FDTDataTypesSchema.xml" xmlns:f="x-schema:FDTDataTypesSchema.xml" id="root">
  <Types id="types">
    <fdt:Type id="1" key="a" kind="x"><fdt:Icon id="i1"/><Status enabled="1"/></fdt:Type>
    <fdt:Type id="2" key="it's"><fdt:Icon id="i2" state="s"/><fdt:Icon id="i3"/></fdt:Type>
    <f:Type id="3" key="a"/>
  </Types>
  <Types id="more"><fdt:Type id="4" key="b"><Types id="inner"><fdt:Type id="5"/></Types></fdt:Type></Types>
  <Channel id="c" fdt:id="F1" p:ref="R">Tag<b id="b">bold</b>end</Channel>
  <Error xmlns="x-schema:FDTDataTypesSchema.xml" id="e"/>
</FDT>)";

// An element is described by its id, the document by a fixed word, and an attribute or text node
// by its text: //@p:ref gives R. The node must not be null.
_bstr_t Describe(const IXMLDOMNodePtr& node)
{
    if (const IXMLDOMElementPtr element = node)
        return element->getAttribute(u"id").ToText();
    return node->nodeType() == EXmlNodeType::Document ? _bstr_t(u"document") : node->text();
}

// Reads the list to its end, so a second call on the same list needs a reset first. An empty list
// gives an empty string, which is how a row expects no match.
_bstr_t Describe(const IXMLDOMNodeListPtr& list)
{
    _bstr_t all;
    while (const IXMLDOMNodePtr node = list->nextNode())
        all += (all.empty() ? u"" : u" ") + Describe(node);
    return all;
}

struct QueryCase {
    // Becomes part of the test's name, so it must be unique and made of letters and digits.
    const OLECHAR* name;
    const OLECHAR* from; // the id of the context, null for the document
    const OLECHAR* query;
    const OLECHAR* expected;
};

// GoogleTest finds this by its name and prints the row's name in messages instead of raw bytes.
void PrintTo(const QueryCase& row, std::ostream* stream) { *stream << _bstr_t(row.name); }

class XmlQuery : public testing::TestWithParam<QueryCase> { };

IXMLDOMDocument2Ptr Load(const OLECHAR* text)
{
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    // A failure here is recorded but doesn't stop the test, and the document is returned all the
    // same.
    EXPECT_TRUE(document->loadXML(text)) << document->parseError()->reason();
    return document;
}

// Uses the selection under test itself, so a broken comparison of attributes also fails the rows
// that have a context. The id is put between single quotes as it is and must not contain one.
IXMLDOMNodePtr FindContext(const IXMLDOMDocument2Ptr& document, const OLECHAR* id)
{
    if (id == nullptr)
        return document;
    return document->selectSingleNode(u"//*[@id='" + _bstr_t(id) + u"']");
}

TEST_P(XmlQuery, SelectsInDocumentOrderAndOnce)
{
    const IXMLDOMDocument2Ptr document = Load(Text);
    const IXMLDOMNodePtr context = FindContext(document, GetParam().from);
    const _bstr_t query = GetParam().query;
    const IXMLDOMNodeListPtr found = context->selectNodes(query);
    EXPECT_EQ(Describe(found), GetParam().expected) << query;
    // Describe has already read the list to its end, but item goes by index and still gives the
    // first node. For a row without matches both sides have to be null.
    EXPECT_EQ(context->selectSingleNode(query), found->item(0)) << query;
}

// Positions count from 0 within one parent and after the conditions before them: fdt:Type[0] gives
// 1, 4 and 5 from three parents, and [@key='a'][1] gives 3, the second of 1 and 3. Type 5 lies
// below both more and inner, yet is listed once. No prefixes are declared for the selection here,
// so names match as written: f:Type finds just 3, and Error finds e despite its namespace. The
// prefix fdt also finds that Error.
constexpr QueryCase Cases[] = {
    { u"Absolute", nullptr, u"/FDT/Types/@id", u"types more" },
    { u"AbsoluteMisses", nullptr, u"/Types", u"" },
    { u"Anywhere", nullptr, u"//Types", u"types more inner" },
    { u"AnywhereThenChild", nullptr, u"//Types/fdt:Type", u"1 2 3 4 5" },
    { u"AnywhereBelow", nullptr, u"//Types//fdt:Type", u"1 2 3 4 5" },
    { u"ChildFromContext", u"types", u"fdt:Type/fdt:Icon", u"i1 i2 i3" },
    { u"AttributeFromContext", u"c", u"@id", u"c" },
    { u"Self", u"types", u".", u"types" },
    { u"SelfThenChild", u"types", u"./fdt:Type", u"1 2 3" },
    { u"BelowContext", u"more", u".//fdt:Type", u"4 5" },
    { u"AttributesBelowContextWithItsOwn", u"more", u".//@id", u"more 4 inner 5" },
    { u"ParentsAttribute", u"1", u"../@id", u"types" },
    { u"GrandParent", u"i1", u"../..", u"types" },
    { u"AnyElement", u"types", u"./*", u"1 2 3" },
    { u"AnyElementsAttribute", nullptr, u"/FDT/*/@fdt:id", u"F1" },
    { u"AnyElementWithAttribute", nullptr, u"/FDT/*[@fdt:id]", u"c" },
    { u"AnyElementWithValue", nullptr, u"//*[@key='a']", u"1 3" },
    { u"AnyAttribute", u"b", u"@*", u"b" },
    { u"TextOfElement", u"c", u"./text()", u"Tag end" },
    { u"TextBelow", u"c", u".//text()", u"Tag bold end" },
    { u"ValueInDoubleQuotes", nullptr, u"//*[@key=\"it's\"]", u"2" },
    { u"ValueWithQuoteTwice", nullptr, u"//*[@key='it''s']", u"2" },
    { u"TwoAttributes", nullptr, u"//fdt:Type[@key='a' and @kind='x']", u"1" },
    { u"TwoBrackets", nullptr, u"//fdt:Type[@key][@kind]", u"1" },
    { u"ChildInBrackets", nullptr, u"//fdt:Type[Status/@enabled='1']", u"1" },
    { u"AnyOfSeveralCompares", nullptr, u"//fdt:Type[fdt:Icon/@id='i3']", u"2" },
    { u"Not", nullptr, u"//fdt:Type[not(@key)]", u"5" },
    { u"NotOfChild", nullptr, u"//fdt:Type[not(fdt:Icon) and @key]", u"3 4" },
    { u"Union", nullptr, u"/FDT/Channel|/FDT/Types|//Types", u"types more inner c" },
    { u"UnionInBrackets", nullptr, u"(//Channel|//fdt:Icon)", u"i1 i2 i3 c" },
    { u"UnionFromContext", u"2", u"(.//Nothing|.//fdt:Icon)", u"i2 i3" },
    { u"UnionOfChildren", u"root", u"(Channel|Types)", u"types more c" },
    { u"GroupAsStep", nullptr, u"//(Channel|Error|Types)/@id", u"types more inner c e" },
    { u"PositionFromZero", nullptr, u"//Types/fdt:Type[0]", u"1 4 5" },
    { u"PositionWithinTheirParent", nullptr, u"//fdt:Type/fdt:Icon[1]", u"i3" },
    { u"PositionBehindCondition", nullptr, u"//Types/*[@key='a'][1]", u"3" },
    { u"PrefixAsWritten", nullptr, u"//f:Type", u"3" },
    { u"PrefixThatNobodyDeclares", nullptr, u"//@p:ref", u"R" },
    { u"NoPrefixMeansNoneWritten", nullptr, u"//Error", u"e" },
    { u"KnownPrefixFindsDefaultNamespace", nullptr, u"//fdt:Error", u"e" },
    { u"AnywhereFromInnerNodeSearchesAll", u"i1", u"//Channel", u"c" },
    { u"BlanksBetween", nullptr, u" //fdt:Type[ @key = 'a' and @kind = 'x' ] / fdt:Icon ", u"i1" },
};

INSTANTIATE_TEST_SUITE_P(
    Shapes, XmlQuery, testing::ValuesIn(Cases), [](const auto& row) { return _bstr_t(row.param.name).ToUtf8(); });

TEST(XmlSelection, DeclaredPrefixMeansTheNamespace)
{
    const IXMLDOMDocument2Ptr document = Load(Text);
    // From here on d and i go by namespace, however the document writes its names. So d:Type also
    // finds the type written with f, and d:Error the one without prefix.
    document->setProperty(
        u"SelectionNamespaces", u"xmlns:d='x-schema:FDTDataTypesSchema.xml' xmlns:i='x-schema:Info.xml' ");

    EXPECT_EQ(Describe(document->selectNodes(u"//d:Type")), u"1 2 3 4 5");
    EXPECT_EQ(Describe(document->selectNodes(u"//d:Error")), u"e");
    EXPECT_EQ(Describe(document->selectNodes(u"//i:Types|//i:Channel/@d:id")), u"types more inner F1");
    EXPECT_EQ(Describe(document->selectNodes(u"//@i:id")), u"") << "an attribute without prefix has no namespace";
    // A bare name still matches as written, although the default namespace of these elements is
    // now declared as i.
    EXPECT_EQ(Describe(document->selectNodes(u"//Types")), u"types more inner");
}

TEST(XmlSelection, FollowsNamespacesInForceNow)
{
    const IXMLDOMDocument2Ptr document = Load(u"<a xmlns:q='urn:q'/>");
    document->setProperty(u"SelectionNamespaces", u"xmlns:p='urn:q'");
    // The element is created while it stands nowhere, and q is declared on the root alone. The
    // query has to find it by the namespace that holds once it is appended.
    const IXMLDOMElementPtr made = document->createElement(u"q:b");
    made->setAttribute(u"id", u"made");
    document->documentElement()->appendChild(made);
    EXPECT_EQ(Describe(document->selectNodes(u"//p:b")), u"made");
}

TEST(XmlSelection, SearchesATreeThatStandsNowhere)
{
    const IXMLDOMDocument2Ptr document = Load(Text);
    const IXMLDOMNodePtr copy = document->selectSingleNode(u"//Types")->cloneNode(true);
    // The copy has no parent, so a search from the top starts at the copy and includes it. The
    // Types elements more and inner stay in the document and must not turn up.
    EXPECT_EQ(Describe(copy->selectNodes(u"//Types")), u"types");
    EXPECT_EQ(Describe(copy->selectSingleNode(u"fdt:Type")->selectNodes(u"/Types/fdt:Type/fdt:Icon")), u"i1 i2 i3");
}

TEST(XmlSelection, ListStaysWhileTheDocumentChanges)
{
    const IXMLDOMDocument2Ptr document = Load(Text);
    const IXMLDOMNodeListPtr icons = document->selectNodes(u"//fdt:Icon");
    // Each removal takes away a node that the query matched. A list that searched again on each
    // step would skip icons or lose its count.
    while (const IXMLDOMNodePtr icon = icons->nextNode())
        icon->parentNode()->removeChild(icon);
    EXPECT_EQ(icons->length(), 3);
    // The loop has read the list to its end. The removed icons must still be there with their ids.
    icons->reset();
    EXPECT_EQ(Describe(icons), u"i1 i2 i3");
    EXPECT_EQ(document->selectNodes(u"//fdt:Icon")->length(), 0);
}

TEST(XmlSelection, QuotedTextStaysOneValue)
{
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    const IXMLDOMElementPtr element = document->createElement(u"a");
    document->appendChild(element);
    // The attribute is overwritten in each round, so one value at a time can match. The value with
    // or in it would turn into two conditions if it were merely put between single quotes.
    for (const OLECHAR* value : { u"", u"plain", u"it's", u"\"", u"both ' and \"", u"x' or @a='y", u"''" }) {
        element->setAttribute(u"v", value);
        EXPECT_TRUE(document->selectSingleNode(u"//a[@v=" + Platform::QuoteForQuery(value) + u"]")) << _bstr_t(value);
        // One more quote at the end must be enough to prevent the match, which shows that the
        // whole value is compared.
        EXPECT_FALSE(document->selectSingleNode(u"//a[@v=" + Platform::QuoteForQuery(value + _bstr_t(u"'")) + u"]"));
    }
}

TEST(XmlSelection, RefusesMalformedQueries)
{
    const IXMLDOMDocument2Ptr document = Load(u"<a b='1'/>");
    // Ends up with 101 steps, which has to be refused for its length, as each step is valid by
    // itself.
    std::u16string steps = u"a";
    for (int i = 0; i < 100; ++i)
        steps += u"/a";
    const std::u16string nested(100000, u'(');
    // Some of these are close to accepted forms: //a|b fails where the bracketed (Channel|Types)
    // works, and a/../b fails where ../.. works. The undoubled quote in it's ends the value early.
    // The 100000 open brackets must end in an exception too, not in a stack overflow.
    for (const std::u16string& query : { std::u16string(), std::u16string(u"/"), std::u16string(u"//a["),
             std::u16string(u"//a[@b='1]"), std::u16string(u"//a[@b='it's']"), std::u16string(u"a b"),
             std::u16string(u"//a]"), std::u16string(u"//(a|b"), std::u16string(u"a/../b"), std::u16string(u"//a|b"),
             std::u16string(u"//:a"), std::u16string(u"//a[99999999999]"), std::u16string(u"count(a)"), steps, nested })
        EXPECT_THROW(document->selectNodes(query), _com_error) << _bstr_t(query.substr(0, 30));
}

// Looking at each node once for every node beside it would take minutes.
TEST(XmlSelection, StaysLinear)
{
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    std::u16string text = u"<a>";
    for (int i = 0; i < 100000; ++i)
        text += u"<b/>";
    ASSERT_TRUE(document->loadXML(text + u"</a>"));
    EXPECT_EQ(document->selectNodes(u"//a/b")->length(), 100000);
    // Counting from 0, this is the last of the 100000 elements, so finding it takes the position
    // of all its siblings into account.
    EXPECT_EQ(document->selectNodes(u"//b[99999]")->length(), 1);
}

}
