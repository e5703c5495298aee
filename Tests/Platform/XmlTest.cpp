/*
 * Checks the XML document tree: reading it from text and files, writing it, editing it and sharing
 * it between threads. Typically a test parses a short text, changes or queries the tree and
 * compares the written XML, which shows structure, attribute order and namespace declarations at
 * once. Several tests hold nodes longer than the document pointer they came from, because a node
 * has to keep its tree alive. Others set limits on time, depth or memory.
 */
#include "Platform/Com/ComError.h"
#include "Platform/Files/Files.h"
#include "Platform/Xml/Dom.h"

#include <gtest/gtest.h>

#include <malloc.h>
#include <unistd.h>

#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <string>
#include <thread>
#include <vector>

namespace {

// A failed parse marks the test as failed but still returns the document. ASSERT_TRUE can't be
// used here, since it needs a function that returns void.
IXMLDOMDocument2Ptr Load(const _bstr_t& text)
{
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    EXPECT_TRUE(document->loadXML(text)) << document->parseError()->reason();
    return document;
}

std::u16string Repeat(std::u16string_view text, int count)
{
    std::u16string all;
    for (int i = 0; i < count; ++i)
        all += text;
    return all;
}

// Gives each test one document that is loaded again and again, so a later load also has to replace
// what an earlier one left. Its Load hides the free function of that name inside these tests.
class XmlFile : public testing::Test {
protected:
    // remove accepts a path without a file, which is what the test of the missing file leaves.
    ~XmlFile() override { std::filesystem::remove(m_path); }

    bool Load(const std::string& bytes)
    {
        // Binary mode keeps the bytes as given, and the temporary stream closes before the
        // document opens the file.
        std::ofstream(m_path, std::ios::binary) << bytes;
        return m_document->load(Platform::FromFileSystemPath(m_path));
    }

    const std::filesystem::path m_path
        = std::filesystem::temp_directory_path() / ("XmlFile" + std::to_string(getpid()) + ".xml");
    const IXMLDOMDocument2Ptr m_document = CreateDomDocument();
};

TEST(XmlLoad, KeepsWhatCountsAndDropsSpaceBetweenElements)
{
    const IXMLDOMDocument2Ptr document = Load(u"<?xml version='1.0' encoding='UTF-16'?>\n<a>\n\t<b x='1'  "
                                              u"y='&lt;&#228;'/> <c> text <![CDATA[<&]]> </c>\n</a>\n");
    // The encoding is gone from the declaration, the space between elements is dropped, and the
    // CDATA section joins the text around it as escaped characters. Space next to real text stays.
    EXPECT_EQ(document->xml(), u"<?xml version=\"1.0\"?><a><b x=\"1\" y=\"&lt;\u00e4\"/><c> text &lt;&amp; </c></a>");
    const IXMLDOMElementPtr root = document->documentElement();
    EXPECT_EQ(root->childNodes()->length(), 2);
    EXPECT_EQ(root->selectSingleNode(u"c")->text(), u" text <& ");
    // An element has no value of its own, so the variant is null and not an empty string.
    EXPECT_EQ(root->firstChild()->nodeValue().vt, VT_NULL);
}

TEST(XmlLoad, TellsWhereATextIsWrong)
{
    // Starts with a good tree to show that the failed load below removes it.
    const IXMLDOMDocument2Ptr document = Load(u"<old/>");
    EXPECT_FALSE(document->loadXML(u"<a>\n <b>\u00e4\U0001F600</c>\n</a>"));
    const IXMLDOMParseErrorPtr error = document->parseError();
    EXPECT_LT(error->errorCode(), 0);
    EXPECT_EQ(error->line(), 2);
    // Positions count UTF-16 units from zero. Nine units stand before the c of the wrong end tag
    // in its line, with the emoji counted as two. The first line takes four units including its
    // line break, so filepos is 4 + 9 = 13.
    EXPECT_EQ(error->linepos(), 9);
    EXPECT_EQ(error->filepos(), 13);
    EXPECT_EQ(error->srcText(), u" <b>\u00e4\U0001F600</c>");
    EXPECT_FALSE(error->reason().empty());
    EXPECT_FALSE(document->documentElement()) << "neither the old tree nor a part of the new one stays";

    // A good load also clears the error of the one before.
    EXPECT_TRUE(document->loadXML(u"<a/>"));
    EXPECT_EQ(document->parseError()->errorCode(), 0);
}

TEST(XmlLoad, RefusesBadAndDangerousTextsQuickly)
{
    // Each entity names the one before it ten times, so e29 would expand to 10 to the power of 29
    // copies of e0. The parser has to give up long before that.
    std::u16string bomb = u"<!DOCTYPE a [<!ENTITY e0 'lol'>";
    for (int i = 1; i < 30; ++i) {
        const std::u16string name = _bstr_t(std::to_string(i)).c_str();
        const std::u16string before = _bstr_t(std::to_string(i - 1)).c_str();
        bomb += u"<!ENTITY e" + name + u" '" + Repeat(u"&e" + before + u";", 10) + u"'>";
    }
    // 10000 levels are refused, while the 1000 levels further down must load.
    const std::u16string deep = Repeat(u"<a>", 10000) + Repeat(u"</a>", 10000);
    const auto start = std::chrono::steady_clock::now();
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    // The text with the zero character passes its length of 6, as it would otherwise end at the
    // zero and be a good document. U+0133 is a letter that XML 1.0 kept out of names before its
    // fifth edition. The external entity and the external DTD have to fail as well, not be
    // fetched.
    for (const std::u16string& text : { std::u16string(), std::u16string(u"<a>"), std::u16string(u"<a b='1' b='2'/>"),
             std::u16string(u"<a/><b/>"), std::u16string(u"<a>\x1</a>"), std::u16string(u"<a/>\0<", 6),
             std::u16string(u"<\u0133/>"), std::u16string(u"<a>&nothing;</a>"),
             std::u16string(u"<!DOCTYPE a [<!ENTITY e SYSTEM 'file:///etc/passwd'>]><a>&e;</a>"),
             std::u16string(u"<!DOCTYPE a SYSTEM 'http://localhost/a.dtd'><a/>"), bomb + u"]><a>&e29;</a>", deep }) {
        EXPECT_FALSE(document->loadXML(text)) << _bstr_t(text.substr(0, 60));
        EXPECT_NE(document->parseError()->errorCode(), 0);
    }
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
    EXPECT_TRUE(document->loadXML(Repeat(u"<a>", 1000) + Repeat(u"</a>", 1000)));
    // Reading takes a name with 100000 colons, although createElement refuses one with two.
    EXPECT_TRUE(document->loadXML(u"<" + Repeat(u"a:", 100000) + u"a/>"));
}

TEST_F(XmlFile, IsReadInItsOwnEncoding)
{
    EXPECT_TRUE(Load("<?xml version='1.0' encoding='windows-1252'?><a b='\xe4\x80'/>"));
    EXPECT_EQ(m_document->documentElement()->getAttribute(u"b").ToText(), u"\u00e4\u20ac");
    // Without a declaration the byte order mark decides: first UTF-8, then little-endian UTF-16.
    // The latter contains zero bytes, so its length of 10 is passed: two for the mark and eight
    // for four characters.
    EXPECT_TRUE(Load("\xef\xbb\xbf<a b='\xc3\xa4'/>"));
    EXPECT_EQ(m_document->documentElement()->getAttribute(u"b").ToText(), u"\u00e4");
    EXPECT_TRUE(Load(std::string("\xff\xfe<\0a\0/\0>\0", 10)));
    // An encoding that can't be converted is an error, not a reason to guess.
    EXPECT_FALSE(Load("<?xml version='1.0' encoding='ISO-2022-CN-EXT'?><a/>"));
}

// Texts and files go through different parsers, which must agree on every document.
TEST_F(XmlFile, MeansTheSameAsItsText)
{
    // The rows don't say whether a text is good; both ways must only give the same answer and the
    // same tree. They cover line ends and tabs in attributes, character references, split CDATA
    // sections, an undeclared prefix and several breaches of the grammar.
    for (const char* text : {
             "<?xml version='1.0'?>\r\n<a b=' 1\t2\r\n3 &#10;&#13;&lt;&apos;'>\r\n<!-- c --><?d e ?> x\r\ny "
             "</a><!--f-->",
             "<a>&amp;lt;<![CDATA[ <b>&amp;]]]]>&gt;&#x1F600;</a>",
             "<?xml version='1.1' encoding='UTF-8' standalone='yes'?><p:a xmlns:p='u' p:b='1' b='2'><b:c/></p:a>",
             "<a b='<'/>",
             "<a>]]></a>",
             "<a>&#xFFFE;</a>",
             "<a b='1'c='2'/>",
             "<!-- a -- b --><a/>",
             " <?xml version='1.0'?><a/>",
             "<a/>text",
             "<a><?xml b?></a>",
         }) {
        const IXMLDOMDocument2Ptr fromText = CreateDomDocument();
        // This also fills m_document for the comparison below. The text is already UTF-16 here, so
        // a declared UTF-8 must not confuse loadXML.
        EXPECT_EQ(fromText->loadXML(_bstr_t::FromUtf8(text)), Load(text)) << text;
        EXPECT_EQ(fromText->xml(), m_document->xml()) << text;
    }
}

TEST_F(XmlFile, ThatIsMissingIsAParseError)
{
    EXPECT_FALSE(m_document->load(Platform::FromFileSystemPath(m_path)));
    // The HRESULT form of the system's error 2, file not found.
    EXPECT_EQ(static_cast<std::uint32_t>(m_document->parseError()->errorCode()), 0x80070002);
    EXPECT_EQ(m_document->parseError()->url(), Platform::FromFileSystemPath(m_path));
}

TEST(XmlWrite, AnyTextComesBack)
{
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    const IXMLDOMElementPtr root = document->createElement(u"a");
    document->appendChild(root);
    // Tab, carriage return and line feed would be normalized by a parser if they were written raw
    // in an attribute, so the writer must use character references for them.
    const _bstr_t text = u"<&>'\"]]>\t\r\n \u00e4\u20ac\U0001F600";
    root->setAttribute(u"b", text);
    root->put_text(text);
    const IXMLDOMElementPtr again = Load(document->xml())->documentElement();
    EXPECT_EQ(again->getAttribute(u"b").ToText(), text);
    EXPECT_EQ(again->text(), text);
    EXPECT_EQ(again->xml(), root->xml());

    // None of these but the digits can stand in XML: control characters, a noncharacter and halves
    // of surrogate pairs without their partner. Each becomes one question mark, so seven units
    // stay seven. The length is passed because of the zero inside.
    const OLECHAR impossible[] = { u'1', 0, 1, 0xFFFF, 0xD800, u'2', 0xDC00 };
    root->setAttribute(u"b", _bstr_t(std::u16string_view(impossible, std::size(impossible))));
    EXPECT_EQ(Load(document->xml())->documentElement()->getAttribute(u"b").ToText(), u"1????2?");
}

TEST(XmlWrite, InnerElementCarriesTheNamespacesItNeeds)
{
    const IXMLDOMDocument2Ptr document = Load(
        u"<FDT xmlns='x:Info' xmlns:fdt='x:Types' xmlns:un='x:Unused'><Outer xmlns:fdt='x:Nearer'><fdt:Type a='1'>"
        u"<Inner fdt:b='2'/></fdt:Type></Outer></FDT>");
    // The inner element needs fdt in its nearer meaning, and the default namespace for Inner. The
    // unused prefix un is left out.
    const _bstr_t written = document->selectSingleNode(u"//fdt:Type")->xml();
    EXPECT_EQ(written, u"<fdt:Type xmlns:fdt=\"x:Nearer\" xmlns=\"x:Info\" a=\"1\"><Inner fdt:b=\"2\"/></fdt:Type>");
    EXPECT_EQ(Load(written)->xml(), written);

    const IXMLDOMNodePtr copy = document->selectSingleNode(u"//fdt:Type")->cloneNode(true);
    // The copy has no parent to look up prefixes in, so it must have brought its namespaces along.
    EXPECT_EQ(copy->xml(), written) << "also when it stands nowhere";
}

TEST(XmlWrite, NamesOfNewNodesMustBeNames)
{
    const IXMLDOMDocument2Ptr document = Load(u"<a/>");
    // Names are written as they are, so one with a space, a '>' or a quote would change the markup
    // around it.
    for (const OLECHAR* name : { u"", u"1", u"a b", u"a>", u"a:", u":a", u"a:b:c", u"a='1' b", u"#text", u"\u20ac" }) {
        EXPECT_THROW(document->createElement(name), _com_error) << _bstr_t(name);
        EXPECT_THROW(document->documentElement()->setAttribute(name, u""), _com_error) << _bstr_t(name);
    }
    document->documentElement()->appendChild(document->createElement(u"Gr\u00f6\u00dfe"));
    EXPECT_EQ(document->xml(), u"<a><Gr\u00f6\u00dfe/></a>");
}

TEST(XmlTree, PutsNodesWhereTheyAreWanted)
{
    const IXMLDOMDocument2Ptr document = Load(u"<a><b/><c/></a>");
    const IXMLDOMElementPtr root = document->documentElement();
    const IXMLDOMNodePtr b = root->firstChild();
    const IXMLDOMNodePtr c = b->nextSibling();
    root->insertBefore(document->createElement(u"d"), b);
    root->insertBefore(document->createElement(u"e"), c);
    // Appending a node that already has a place moves it: d, b, e, c becomes d, e, c, b.
    root->appendChild(b);
    EXPECT_EQ(root->xml(), u"<a><d/><e/><c/><b/></a>");
    // Inserting a node before itself must leave it where it is, although a move starts by taking
    // the node out.
    root->insertBefore(c, c);
    EXPECT_EQ(root->replaceChild(document->createElement(u"f"), c), c);
    EXPECT_EQ(root->xml(), u"<a><d/><e/><f/><b/></a>");
    EXPECT_EQ(c->parentNode(), nullptr);
    // Puts c two levels below root, so that appending root to c would close a circle.
    b->appendChild(c);
    EXPECT_THROW(c->appendChild(root), _com_error) << "below itself";
    EXPECT_THROW(root->appendChild(root), _com_error);
    EXPECT_THROW(root->appendChild(nullptr), _com_error);
    EXPECT_THROW(root->removeChild(c), _com_error) << "not its child";
    EXPECT_THROW(document->appendChild(document->createElement(u"second")), _com_error);
    // The refused calls must not have taken anything out of its place.
    EXPECT_EQ(root->xml(), u"<a><d/><e/><f/><b><c/></b></a>");
    root->put_text(u"only");
    EXPECT_EQ(root->xml(), u"<a>only</a>");
    // b has left the tree with the old content, but the held pointer keeps it and its child.
    EXPECT_EQ(b->xml(), u"<b><c/></b>") << "what is held stays whole";
}

TEST(XmlTree, AttributesKeepTheirOrder)
{
    const IXMLDOMElementPtr element = Load(u"<a xmlns:p='x:p' b='1' c='2'/>")->documentElement();
    // The number becomes text, and the prefix p finds its namespace in the element's own
    // declaration.
    element->setAttribute(u"p:d", 3);
    element->setAttribute(u"b", u"4");
    const IXMLDOMNodePtr c = element->ownerDocument()->createAttribute(u"c");
    c->put_nodeValue(u"5");
    const IXMLDOMNamedNodeMapPtr attributes = element->attributes();
    const IXMLDOMNodePtr old = attributes->getNamedItem(u"c");
    // The new attribute takes the place of the old one, which lives on in old with its value 2.
    attributes->setNamedItem(c);
    EXPECT_EQ(element->xml(), u"<a xmlns:p=\"x:p\" b=\"4\" c=\"5\" p:d=\"3\"/>");
    EXPECT_EQ(old->text(), u"2");
    // The namespace declaration counts as an attribute, so p:d has index 3. An index past the end
    // gives null.
    ASSERT_EQ(attributes->length(), 4);
    const IXMLDOMNodePtr d = attributes->item(3);
    EXPECT_EQ(d->baseName() + u" " + d->namespaceURI(), u"d x:p");
    EXPECT_EQ(attributes->item(4), nullptr);
    element->removeAttribute(u"b");
    element->removeAttribute(u"missing");
    // The map was fetched before the removal, so it has to follow changes to the element.
    EXPECT_EQ(attributes->length(), 3);
    EXPECT_EQ(element->getAttribute(u"b").vt, VT_NULL);
}

TEST(XmlTree, NodesMoveBetweenDocuments)
{
    const IXMLDOMDocument2Ptr target = Load(u"<FDT xmlns='x:State' xmlns:fdt='x:Types'><Transition/></FDT>");
    IXMLDOMNodePtr error;
    IXMLDOMNodePtr inner;
    {
        // The source document pointer ends with this block, while the moved nodes must stay
        // usable.
        const IXMLDOMDocument2Ptr source
            = Load(u"<FDT xmlns='x:Other' xmlns:fdt='x:Types'><fdt:Error tag='T'><Text/></fdt:Error><Rest/></FDT>");
        error = source->selectSingleNode(u"//fdt:Error");
        inner = error->firstChild();
        target->selectSingleNode(u"//Transition")->appendChild(error);
        EXPECT_EQ(source->xml(), u"<FDT xmlns=\"x:Other\" xmlns:fdt=\"x:Types\"><Rest/></FDT>");
    }
    // Moving keeps the identity of the nodes; held pointers now lead to the target document.
    EXPECT_EQ(target->selectSingleNode(u"//fdt:Error"), error);
    EXPECT_EQ(target->selectSingleNode(u"//Text"), inner);
    EXPECT_EQ(inner->ownerDocument(), target);
    EXPECT_EQ(inner->namespaceURI(), u"x:Other");
    // Text keeps its namespace x:Other, but the default here is x:State. The writer therefore adds
    // a declaration, and puts it on the moved element.
    EXPECT_EQ(target->xml(),
        u"<FDT xmlns=\"x:State\" xmlns:fdt=\"x:Types\"><Transition><fdt:Error xmlns=\"x:Other\" tag=\"T\"><Text/>"
        u"</fdt:Error></Transition></FDT>");
}

TEST(XmlTree, NewElementsTakeTheirNamespaceFromTheirPlaceOrTheirMaker)
{
    const IXMLDOMDocument2Ptr document = Load(u"<FDT xmlns='x:Functions' xmlns:app='x:App'/>");
    const IXMLDOMElementPtr root = document->documentElement();
    // createElement gets no namespace, so app is looked up once the element has its place below
    // root.
    root->appendChild(document->createElement(u"app:Id"));
    root->appendChild(document->createNode(EXmlNodeType::Element, u"Function", u"x:Functions"));
    // This namespace differs from the default around it and has to be declared in the output; the
    // one of Function is the same and needs nothing.
    root->appendChild(document->createNode(EXmlNodeType::Element, u"Error", u"x:Types"));
    EXPECT_EQ(root->firstChild()->namespaceURI(), u"x:App");
    EXPECT_EQ(root->xml(),
        u"<FDT xmlns=\"x:Functions\" xmlns:app=\"x:App\"><app:Id/><Function/><Error xmlns=\"x:Types\"/></FDT>");
}

TEST(XmlTree, HeldNodeKeepsTheTreeAroundIt)
{
    // The pointer to the document is gone after this line, so only node keeps the tree.
    IXMLDOMNodePtr node = Load(u"<a><b><c/></b></a>")->selectSingleNode(u"//c");
    EXPECT_EQ(node->parentNode()->parentNode()->xml(), u"<a><b><c/></b></a>");
    EXPECT_EQ(node->ownerDocument()->documentElement()->nodeName(), u"a");
    node = node->parentNode()->removeChild(node);
    EXPECT_EQ(node->ownerDocument()->xml(), u"<a><b/></a>");
    // The new element was never put into the tree, but it too must keep its document.
    node = node->ownerDocument()->createElement(u"d");
    EXPECT_EQ(node->ownerDocument()->documentElement()->nodeName(), u"a");
}

TEST(XmlTree, AnswersItsInterfaces)
{
    const IXMLDOMDocument2Ptr document = Load(u"<a b='1'>t</a>");
    const IXMLDOMNodePtr root = document->documentElement();
    // Converting between these pointers asks the object for the interface and gives null if it has
    // none.
    EXPECT_TRUE(IXMLDOMElementPtr(root));
    EXPECT_FALSE(IXMLDOMElementPtr(root->firstChild()));
    EXPECT_FALSE(IXMLDOMElementPtr(IXMLDOMNodePtr(document)));
    EXPECT_TRUE(IsSameObject(IXMLDOMDocument2Ptr(root->parentNode()), document));
    EXPECT_FALSE(IXMLDOMDocument2Ptr(root));
}

TEST(XmlTree, TreesMadeByHandMayBeDeep)
{
    // Far deeper than the parser accepts, hence built by hand. Reading, searching, copying,
    // writing and freeing such a tree must not take stack space for each level.
    constexpr int Depth = 100000;
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    IXMLDOMNodePtr deepest = document;
    for (int i = 0; i < Depth; ++i)
        deepest = deepest->appendChild(document->createElement(u"a"));
    deepest->put_text(u"t");
    EXPECT_EQ(document->text(), u"t");
    EXPECT_EQ(document->selectNodes(u"//a")->length(), Depth);
    const IXMLDOMNodePtr copy = document->documentElement()->cloneNode(true);
    EXPECT_EQ(copy->xml(), document->xml());
}

TEST(XmlTree, LongEditingFreesWhatItRemoves)
{
    const IXMLDOMDocument2Ptr document = Load(u"<a xmlns='x:A'><b c='1'><d/></b></a>");
    const IXMLDOMElementPtr root = document->documentElement();
    const IXMLDOMNodePtr pattern = root->firstChild()->cloneNode(true);
    // Counts the bytes in use on the heap. The limit allows 100000 bytes for 20000 rounds, or five
    // a round, so keeping even one removed element in each would exceed it.
    const std::size_t before = mallinfo2().uordblks;
    for (int i = 0; i < 20000; ++i) {
        root->removeChild(root->firstChild());
        root->appendChild(pattern->cloneNode(true));
    }
    EXPECT_LT(mallinfo2().uordblks, before + 100000);
    EXPECT_EQ(root->xml(), u"<a xmlns=\"x:A\"><b c=\"1\"><d/></b></a>");
}

// A list is walked and dropped on one thread while another moves the same nodes between documents.
TEST(XmlTreeThreads, ReferencesMayBeDroppedOnAnyThread)
{
    const IXMLDOMDocument2Ptr documents[] = { Load(u"<a/>"), Load(u"<a/>") };
    IXMLDOMNodePtr root = documents[0]->documentElement();
    for (int i = 0; i < 50; ++i)
        root->appendChild(documents[0]->createElement(u"b"))->appendChild(documents[0]->createElement(u"c"));
    for (int round = 0; round < 50; ++round) {
        IXMLDOMNodeListPtr held = root->selectNodes(u".//c");
        // The list moves into the thread, which then drops what may be the last references to it
        // while the loop below moves its nodes.
        std::thread other([list = std::move(held)]() mutable { list.Reset(); });
        // The target changes with each round: document 1 first, then 0 again. After 50 rounds the
        // children are back in document 0.
        const IXMLDOMNodePtr target = documents[(round + 1) % 2]->documentElement();
        // Appending takes the child away from root, which is what ends this loop.
        while (const IXMLDOMNodePtr child = root->firstChild())
            target->appendChild(child);
        root = target;
        other.join();
    }
    EXPECT_EQ(root->selectNodes(u"b/c")->length(), 50);
}

TEST(XmlTreeThreads, SeveralMayReadADocument)
{
    const IXMLDOMDocument2Ptr document = Load(Repeat(u"<a b='1'>", 100) + u"t" + Repeat(u"</a>", 100));
    const auto read = [&] {
        for (int i = 0; i < 50; ++i) {
            // Searching only reads, yet any cache that a search filled behind the scenes would be
            // shared by both threads.
            EXPECT_EQ(document->selectNodes(u"//a[@b='1']/@b")->length(), 100);
            EXPECT_EQ(document->selectSingleNode(u"//text()")->parentNode()->text(), u"t");
        }
    };
    std::thread other(read);
    read();
    other.join();
}

TEST(XmlTreeThreads, SeveralMayCopyFromADocument)
{
    const IXMLDOMDocument2Ptr document = Load(u"<a><b c='1'><d>text</d></b></a>");
    // Both threads make and drop copies of the same element at once. Comparing only every 500th,
    // four in each thread, leaves most of the time for the copying.
    const auto copy = [&] {
        for (int i = 0; i < 2000; ++i) {
            const IXMLDOMNodePtr copied = document->documentElement()->cloneNode(true);
            if (i % 500 == 0) {
                EXPECT_EQ(copied->xml(), u"<a><b c=\"1\"><d>text</d></b></a>");
            }
        }
    };
    std::thread other(copy);
    copy();
    other.join();
}

// In time that grows with the size; with its square both would take far longer than the limit.
TEST(XmlDocument, LoadsWhatIsVeryLong)
{
    std::u16string namespaces = u"<a";
    for (int i = 0; i < 60000; ++i) {
        const std::string number = std::to_string(i);
        const std::string declaration = " xmlns:p" + number + "='x:" + number + "'";
        // Widens the characters one by one, which is enough for plain ASCII.
        namespaces.append(declaration.begin(), declaration.end());
    }
    // One value of 20 million characters, and one element with 60000 namespace declarations.
    for (const std::u16string& text : { u"<a b='" + Repeat(u"0123456789", 2000000) + u"'/>", namespaces + u"/>" }) {
        const std::clock_t start = std::clock();
        Load(text)->namespaces();
        EXPECT_LT(std::clock() - start, 5 * CLOCKS_PER_SEC);
    }
}

TEST(XmlDocument, ListsTheNamespacesItUses)
{
    EXPECT_FALSE(Load(u"<a/>")->namespaces());
    const IXMLDOMSchemaCollectionPtr namespaces
        = Load(u"<a xmlns='x:A' xmlns:b='x:B'><b:c xmlns:d='x:A'/></a>")->namespaces();
    // x:A is declared for two prefixes but is listed once.
    ASSERT_EQ(namespaces->length(), 2);
    EXPECT_EQ(namespaces->namespaceURI(0) + namespaces->namespaceURI(1), u"x:Ax:B");
}

}
