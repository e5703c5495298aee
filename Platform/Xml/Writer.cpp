/*
 * Turns a node and all below it into XML text. Write makes the same walk twice, once to learn the
 * length and once to fill a string of just that length, so both walks must yield the same
 * characters. WriteTree goes through the tree without recursion; Open writes what comes before a
 * node's children and Close the end tag after them. Namespaces that are in force without an xmlns
 * attribute of the element are spelled out on the way, so that a part of a document can be read by
 * itself.
 */
#include "Platform/Xml/Writer.h"

#include <algorithm>
#include <array>
#include <new>

namespace Platform::Xml {

namespace {

enum class EPlace { Text, Attribute };

bool IsCharacter(std::u16string_view text, std::size_t index)
{
    const OLECHAR unit = text[index];
    // Half of a surrogate pair is good only beside its other half. D83D followed by DE00 passes at
    // both places, while D83D alone does not.
    if (unit >= 0xD800 && unit <= 0xDBFF)
        return index + 1 < text.size() && text[index + 1] >= 0xDC00 && text[index + 1] <= 0xDFFF;
    if (unit >= 0xDC00 && unit <= 0xDFFF)
        return index > 0 && text[index - 1] >= 0xD800 && text[index - 1] <= 0xDBFF;
    return unit >= u' ' ? unit < 0xFFFE : unit == u'\t' || unit == u'\n' || unit == u'\r';
}

// Empty when the character stands for itself.
std::u16string_view GetEscape(std::u16string_view text, std::size_t index, EPlace place)
{
    switch (text[index]) {
    case u'&':
        return u"&amp;";
    case u'<':
        return u"&lt;";
    case u'>':
        return u"&gt;";
    // A parser turns a bare carriage return into a line feed, and tabs and line feeds in an
    // attribute into spaces. As references they come back unchanged.
    case u'\r':
        return u"&#13;";
    case u'"':
        return place == EPlace::Attribute ? u"&quot;" : u"";
    case u'\t':
        return place == EPlace::Attribute ? u"&#9;" : u"";
    case u'\n':
        return place == EPlace::Attribute ? u"&#10;" : u"";
    default:
        // XML 1.0 has no way to write such a character, not even as a reference, so a question
        // mark takes its place.
        return IsCharacter(text, index) ? u"" : u"?";
    }
}

// What never needs a closer look.
constexpr auto PlainCharacters = [] {
    std::array<bool, 128> plain {};
    // Starting at the space leaves tabs, line ends and other control characters to GetEscape. The
    // quotation mark goes there too, as its escape depends on the place.
    for (OLECHAR character = u' '; character < plain.size(); ++character)
        plain[character] = character != u'&' && character != u'<' && character != u'>' && character != u'"';
    return plain;
}();

bool IsPlain(OLECHAR character) { return character < PlainCharacters.size() && PlainCharacters[character]; }

// Works twice: first it only counts, then it writes into a text of that length. So a long document takes no more memory
// than its text.
class Writer {
public:
    explicit Writer(BSTR target = nullptr)
        : m_target(target)
    {
    }

    void WriteTree(const Node& top);
    std::size_t GetLength() const { return m_length; }

private:
    void Append(std::u16string_view text)
    {
        if (m_target != nullptr)
            std::copy(text.begin(), text.end(), m_target + m_length);
        // Serves as the count in the first walk and as the place to write at in the second, so it
        // grows in both.
        m_length += text.size();
    }
    void AppendEscaped(std::u16string_view text, EPlace place);
    void AppendAttribute(std::u16string_view name, std::u16string_view value);
    void AppendDeclarations(const Node& element, const Node& top);
    void Open(const Node& node, const Node& top);
    void Close(const Node& node);

    const BSTR m_target;
    std::size_t m_length = 0;
};

void Writer::AppendEscaped(std::u16string_view text, EPlace place)
{
    std::size_t start = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (IsPlain(text[i]))
            continue;
        const std::u16string_view escape = GetEscape(text, i, place);
        if (escape.empty())
            continue;
        // What needs no escape is copied in one run. For "a<b" this appends "a" and then the
        // escape, start becomes 2, and the last call after the loop appends "b".
        Append(text.substr(start, i - start));
        Append(escape);
        start = i + 1;
    }
    Append(text.substr(start));
}

void Writer::AppendAttribute(std::u16string_view name, std::u16string_view value)
{
    Append(name);
    Append(u"=\"");
    AppendEscaped(value, EPlace::Attribute);
    Append(u"\"");
}

bool IsUsed(const Name* prefix, const Node& top)
{
    for (const Node* node = &top; node != nullptr; node = GetNextInTree(*node, top)) {
        if (!IsElement(*node))
            continue;
        if (node->name->prefix == prefix)
            return true;
        // An attribute without a prefix is in no namespace, so it never makes use of the default
        // one.
        if (prefix == nullptr)
            continue;
        for (const Node* attribute = node->firstAttribute; attribute != nullptr; attribute = attribute->next)
            if (attribute->name->prefix == prefix)
                return true;
    }
    return false;
}

// The top one repeats what is declared around it; one further in adds what it brought along.
void Writer::AppendDeclarations(const Node& element, const Node& top)
{
    // An inner element without declarations of its own has nothing to add to what is written
    // further out.
    if (&element != &top && element.declarations == nullptr)
        return;
    for (const Declaration& declaration : GetInheritedDeclarations(element)) {
        // Inside, a prefix that already has the same URI at the parent is skipped: the top one
        // looked through its whole tree for uses and has written it, or an element between did. At
        // the top nothing is known yet, so each prefix in use is written.
        const _bstr_t* known = &element != &top ? FindNamespace(element.Owner(), declaration.prefix) : nullptr;
        if ((known != nullptr && *known == declaration.uri) || !IsUsed(declaration.prefix, element))
            continue;
        Append(u" ");
        AppendAttribute(
            declaration.prefix != nullptr ? u"xmlns:" + declaration.prefix->text : u"xmlns", declaration.uri);
    }
}

void Writer::Open(const Node& node, const Node& top)
{
    switch (node.type) {
    case EXmlNodeType::Element:
        Append(u"<");
        Append(node.name->text);
        AppendDeclarations(node, top);
        for (const Node* attribute = node.firstAttribute; attribute != nullptr; attribute = attribute->next) {
            Append(u" ");
            AppendAttribute(attribute->name->text, attribute->value);
        }
        // A childless element is finished here, as WriteTree calls Close only when it climbs up
        // from a last child.
        Append(node.firstChild != nullptr ? u">" : u"/>");
        break;
    case EXmlNodeType::Attribute:
        AppendAttribute(node.name->text, node.value);
        break;
    case EXmlNodeType::Text:
        AppendEscaped(node.value, EPlace::Text);
        break;
    case EXmlNodeType::ProcessingInstruction:
        Append(u"<?");
        Append(node.name->text);
        Append(u" ");
        // Instructions and comments go out as they are, because a parser does not resolve
        // references in them.
        Append(node.value);
        Append(u"?>");
        break;
    case EXmlNodeType::Comment:
        Append(u"<!--");
        Append(node.value);
        Append(u"-->");
        break;
    case EXmlNodeType::Document:
        if (const _bstr_t& declaration = GetDocument(node).declaration; !declaration.empty()) {
            Append(u"<?xml ");
            Append(declaration);
            Append(u"?>");
        }
        break;
    }
}

void Writer::Close(const Node& node)
{
    // The climb can also end at the document, which has no end tag.
    if (!IsElement(node))
        return;
    Append(u"</");
    Append(node.name->text);
    Append(u">");
}

void Writer::WriteTree(const Node& top)
{
    const Node* node = &top;
    while (true) {
        Open(*node, top);
        if (node->firstChild != nullptr) {
            node = node->firstChild;
            continue;
        }
        // Climbs until a node has a next sibling, closing each parent on the way. In
        // <a><b/><c/></a> it goes from c to a, writes </a> and stops there. The test against top
        // comes first, so the siblings of top are never written.
        while (node != &top && node->next == nullptr) {
            node = node->Owner();
            Close(*node);
        }
        if (node == &top)
            return;
        node = node->next;
    }
}

}

_bstr_t Write(const Node& node)
{
    Writer counter;
    counter.WriteTree(node);
    // SysAllocStringLen makes room for the closing null itself, so the count needs no extra
    // character.
    BSTR text = SysAllocStringLen(nullptr, counter.GetLength());
    if (text == nullptr)
        throw std::bad_alloc();
    Writer(text).WriteTree(node);
    return _bstr_t::Attach(text);
}

}
