/*
 * Turns a schema document into element and attribute types, and the content of each element type
 * into a small state machine. ReadSchema loads the file and hands its root to a Reader, which
 * reads the attribute types, then the element types that refer to them, and last checks that the
 * named elements exist. States are built back to front: the Add methods for groups and members are
 * given the state that follows and return the one to enter by. Resolve later follows the branching
 * states until it meets elements or the end.
 */
#include "Platform/Xml/Schema.h"

#include "Platform/Com/ComError.h"
#include "Platform/Xml/Loader.h"

#include <algorithm>

namespace Platform::Xml {

namespace {

constexpr std::u16string_view SchemaNamespace = u"urn:schemas-microsoft-com:xml-data";
constexpr std::u16string_view TypeNamespace = u"urn:schemas-microsoft-com:datatypes";
// Groups are read by recursion, so this bounds the stack. The element type's own content counts as
// the first level, which leaves 99 for groups inside it.
constexpr int MaximumNesting = 100;
constexpr std::size_t MaximumStates = 10000;

[[noreturn]] void Refuse(const _bstr_t& reason)
{
    ComPtr<ICreateErrorInfo> errorInfo;
    if (SUCCEEDED(CreateErrorInfo(errorInfo.GetAddress())))
        errorInfo->SetDescription(reason.GetBSTR());
    throw _com_error(E_FAIL, errorInfo);
}

void Require(bool condition, const OLECHAR* problem, const _bstr_t& what)
{
    if (!condition)
        Refuse(_bstr_t(u"Not a valid schema: ") + problem + u": " + what);
}

bool HasNamespace(const Node& node, std::u16string_view wanted)
{
    const _bstr_t* uri = FindNamespace(node);
    return uri != nullptr && *uri == wanted;
}

bool IsSchemaElement(const Node& node, std::u16string_view name)
{
    return IsElement(node) && node.name->local->text == name && HasNamespace(node, SchemaNamespace);
}

// Looks for the name as written. A name that the document does not know comes back from FindName
// as null and matches no attribute.
std::optional<_bstr_t> FindValue(const Node& element, std::u16string_view name)
{
    const Node* attribute = FindAttribute(element, GetDocument(element).FindName(name));
    return attribute != nullptr ? std::optional(attribute->value) : std::nullopt;
}

_bstr_t GetValue(const Node& element, std::u16string_view name) { return FindValue(element, name).value_or(_bstr_t()); }

_bstr_t GetRequiredValue(const Node& element, std::u16string_view name)
{
    const _bstr_t value = GetValue(element, name);
    Require(!value.empty(), u"an attribute is missing", _bstr_t(name));
    return value;
}

_bstr_t GetTypeValue(const Node& element, std::u16string_view name)
{
    for (const Node* attribute = element.firstAttribute; attribute != nullptr; attribute = attribute->next)
        if (attribute->name->local->text == name && HasNamespace(*attribute, TypeNamespace))
            return attribute->value;
    return {};
}

std::vector<_bstr_t> Split(std::u16string_view text)
{
    constexpr std::u16string_view Space = u" \t\r\n";
    std::vector<_bstr_t> words;
    for (std::size_t start = text.find_first_not_of(Space); start != text.npos; start = text.find_first_not_of(Space)) {
        text.remove_prefix(start);
        // The last word has no space after it, so npos is cut down to the length that is left.
        const std::size_t length = std::min(text.find_first_of(Space), text.size());
        words.emplace_back(text.substr(0, length));
        text.remove_prefix(length);
    }
    return words;
}

// The type stands at the element itself or at a "datatype" below it.
DataType ReadDataType(const Node& element)
{
    const Node* holder = &element;
    for (const Node* child = element.firstChild; child != nullptr; child = child->next)
        if (IsSchemaElement(*child, u"datatype"))
            holder = child;
    const _bstr_t name = GetTypeValue(*holder, u"type");
    DataType type { FindCheck(name), {} };
    if (name == u"enumeration") {
        type.values = Split(GetTypeValue(*holder, u"values"));
        Require(!type.values.empty(), u"an enumeration has no values", GetValue(element, u"name"));
    }
    return type;
}

// Changes only what the element states, so a reference with required "no" undoes the type's "yes",
// while one that is silent keeps it.
void ReadUse(const Node& element, AttributeType& attribute)
{
    if (const auto required = FindValue(element, u"required"))
        attribute.isRequired = *required == u"yes";
    if (const auto value = FindValue(element, u"default"))
        attribute.defaultValue = *value;
}

AttributeType ReadAttributeType(const Node& element)
{
    AttributeType attribute;
    attribute.type = ReadDataType(element);
    ReadUse(element, attribute);
    return attribute;
}

class Reader {
public:
    Reader(Schema& schema, const _bstr_t& uri)
        : m_schema(schema)
        , m_uri(uri)
    {
    }

    void Read(const Node& root);

private:
    ElementType ReadElementType(const Node& element);
    AttributeUse ReadAttributeUse(const Node& element, const std::map<_bstr_t, AttributeType>& own);
    SchemaName ReadReference(const Node& element, _bstr_t& prefix);

    std::size_t AddState(ElementType& type, ContentState state);
    std::size_t AddGroup(ElementType& type, const Node& group, const _bstr_t& order, std::size_t next);
    std::size_t AddMember(ElementType& type, const Node& member, std::size_t next);
    std::size_t AddOnce(ElementType& type, const Node& member, std::size_t next);

    Schema& m_schema;
    const _bstr_t m_uri;
    int m_nesting = 0;
};

bool IsMember(const Node& node) { return IsSchemaElement(node, u"element") || IsSchemaElement(node, u"group"); }

void Reader::Read(const Node& root)
{
    Require(IsSchemaElement(root, u"Schema"), u"the root is another element", root.name->text);
    // Attribute types come first, wherever they stand, since ReadAttributeUse looks them up while
    // the element types are read.
    for (const Node* child = root.firstChild; child != nullptr; child = child->next) {
        if (!IsSchemaElement(*child, u"AttributeType"))
            continue;
        const _bstr_t name = GetRequiredValue(*child, u"name");
        const bool isNew = m_schema.attributes.emplace(name, ReadAttributeType(*child)).second;
        Require(isNew, u"an attribute type stands twice", name);
    }
    for (const Node* child = root.firstChild; child != nullptr; child = child->next) {
        if (!IsSchemaElement(*child, u"ElementType"))
            continue;
        const _bstr_t name = GetRequiredValue(*child, u"name");
        const bool isNew = m_schema.elements.emplace(name, ReadElementType(*child)).second;
        Require(isNew, u"an element type stands twice", name);
    }
    // Only now are all element types known, as they may name each other or themselves in any
    // order.
    for (const auto& [name, type] : m_schema.elements)
        for (const ContentState& state : type.states)
            Require(!state.element || !state.element->uri.empty() || m_schema.elements.contains(state.element->local),
                u"an element type is missing", state.element ? state.element->local : name);
}

ElementType Reader::ReadElementType(const Node& element)
{
    ElementType type;
    const _bstr_t content = GetValue(element, u"content");
    if (content == u"empty")
        type.content = EContent::Empty;
    else if (content == u"textOnly")
        type.content = EContent::TextOnly;
    else if (content == u"eltOnly")
        type.content = EContent::ElementsOnly;
    else
        Require(content.empty() || content == u"mixed", u"the content is of no known kind", content);
    type.isOpen = GetValue(element, u"model") != u"closed";
    type.type = ReadDataType(element);

    std::map<_bstr_t, AttributeType> own;
    for (const Node* child = element.firstChild; child != nullptr; child = child->next)
        if (IsSchemaElement(*child, u"AttributeType"))
            own.emplace(GetRequiredValue(*child, u"name"), ReadAttributeType(*child));
    for (const Node* child = element.firstChild; child != nullptr; child = child->next)
        if (IsSchemaElement(*child, u"attribute"))
            type.attributes.push_back(ReadAttributeUse(*child, own));

    // Takes index 0, which ContentState::End stands for, so it must come before any AddState.
    type.states.emplace_back();
    const OLECHAR* usualOrder = type.content == EContent::Mixed ? u"many" : u"seq";
    // With "seq" over a and b, b becomes state 1 leading to 0 and a becomes state 2 leading to 1,
    // so the start is 2. With "many" over the same two, the start is branch state 1, which Resolve
    // turns into a, b and the end.
    const std::size_t start
        = AddGroup(type, element, FindValue(element, u"order").value_or(_bstr_t(usualOrder)), ContentState::End);
    type.start = type.Resolve({ start });
    return type;
}

// Splits "x:item" at the colon and gives the namespace bound to x, or an empty one when that is
// the schema's own. Without a colon, prefix is left as it was.
SchemaName Reader::ReadReference(const Node& element, _bstr_t& prefix)
{
    const _bstr_t type = GetRequiredValue(element, u"type");
    const std::size_t colon = type.View().find(u':');
    if (colon == std::u16string_view::npos)
        return { {}, type };
    prefix = type.View().substr(0, colon);
    const Name* name = GetDocument(element).FindName(prefix);
    // A null name would ask for the default namespace instead of an unknown prefix.
    const _bstr_t* uri = name != nullptr ? FindNamespace(&element, name) : nullptr;
    Require(uri != nullptr, u"a prefix is not declared", prefix);
    return { *uri != m_uri ? *uri : _bstr_t(), type.View().substr(colon + 1) };
}

AttributeUse Reader::ReadAttributeUse(const Node& element, const std::map<_bstr_t, AttributeType>& own)
{
    AttributeUse use;
    use.name = ReadReference(element, use.prefix);
    if (use.name.uri.empty()) {
        const auto inner = own.find(use.name.local);
        const auto outer = m_schema.attributes.find(use.name.local);
        const bool isKnown = inner != own.end() || outer != m_schema.attributes.end();
        Require(isKnown, u"an attribute type is missing", use.name.local);
        // A type inside the element type hides one at the root. It is copied, so ReadUse below
        // changes this use alone.
        use.attribute = inner != own.end() ? inner->second : outer->second;
    }
    ReadUse(element, use.attribute);
    return use;
}

// Gives an index and not a reference, because the vector moves its states when it grows.
std::size_t Reader::AddState(ElementType& type, ContentState state)
{
    Require(type.states.size() < MaximumStates, u"an element type names too many elements", m_uri);
    type.states.push_back(std::move(state));
    return type.states.size() - 1;
}

// All these answer the state from which the node's elements lead on to the next one.
std::size_t Reader::AddGroup(ElementType& type, const Node& group, const _bstr_t& order, std::size_t next)
{
    Require(++m_nesting <= MaximumNesting, u"groups stand too deep in each other", m_uri);
    Require(order == u"seq" || order == u"one" || order == u"many", u"an order is not known", order);
    const bool isSequence = order == u"seq";
    const bool isRepeated = order == u"many";
    // A repeated group turns around this state: each member leads back to it, and it leads on to
    // next or into the members again. In a group without members both followers stay at next.
    const std::size_t end = isRepeated ? AddState(type, { std::nullopt, next, next }) : next;
    std::optional<std::size_t> start;
    // The first child's previous is the last child. The walk goes backwards because a member needs
    // the state after it.
    const Node* last = group.firstChild != nullptr ? group.firstChild->previous : nullptr;
    for (const Node* member = last; member != nullptr;
         member = member != group.firstChild ? member->previous : nullptr) {
        if (!IsMember(*member))
            continue;
        // In a sequence a member leads to the start of the one behind it, otherwise straight to
        // the end.
        const std::size_t first = AddMember(type, *member, isSequence ? start.value_or(end) : end);
        // For a choice of a, b and c this gives c, then a branch to b or c, then a branch to a or
        // that branch.
        start = isSequence || !start ? first : AddState(type, { std::nullopt, first, *start });
    }
    if (isRepeated && start)
        type.states[end].other = *start;
    --m_nesting;
    // Entering a repeated group at its turning state lets it match nothing. Any other group
    // without members is passed over.
    return isRepeated ? end : start.value_or(next);
}

std::size_t Reader::AddOnce(ElementType& type, const Node& member, std::size_t next)
{
    if (IsSchemaElement(member, u"group"))
        return AddGroup(type, member, FindValue(member, u"order").value_or(u"seq"), next);
    _bstr_t prefix;
    return AddState(type, { ReadReference(member, prefix), next, next });
}

// Any minOccurs but "0" counts as one, and so does any maxOccurs but "*".
std::size_t Reader::AddMember(ElementType& type, const Node& member, std::size_t next)
{
    const bool isOptional = GetValue(member, u"minOccurs") == u"0";
    if (GetValue(member, u"maxOccurs") != u"*") {
        const std::size_t once = AddOnce(type, member, next);
        return isOptional ? AddState(type, { std::nullopt, once, next }) : once;
    }
    // Added before the member, which needs it as its follower, so the way back into the member is
    // filled in afterwards. If again is state 1 and a single element is state 2, entry at 1 allows
    // none and entry at 2 demands one first.
    const std::size_t again = AddState(type, { std::nullopt, next, next });
    const std::size_t once = AddOnce(type, member, again);
    type.states[again].other = once;
    return isOptional ? again : once;
}

}

// isSeen keeps the result free of duplicates and ends the circles that repeated groups can form
// without an element.
std::vector<std::size_t> ElementType::Resolve(std::vector<std::size_t> pending) const
{
    std::vector<std::size_t> resolved;
    std::vector<bool> isSeen(states.size());
    while (!pending.empty()) {
        const std::size_t current = pending.back();
        pending.pop_back();
        if (isSeen[current])
            continue;
        isSeen[current] = true;
        // The end has no element either, so it is told by its number. In the result it says that
        // the content may stop here.
        if (current == ContentState::End || states[current].element) {
            resolved.push_back(current);
        } else {
            pending.push_back(states[current].next);
            pending.push_back(states[current].other);
        }
    }
    return resolved;
}

std::shared_ptr<const Schema> ReadSchema(const _bstr_t& uri, const _bstr_t& path)
{
    const IXMLDOMDocument2Ptr document = CreateDomDocument();
    document->put_validateOnParse(false);
    if (!document->load(path))
        Refuse(document->parseError()->reason());
    auto schema = std::make_shared<Schema>();
    // Holding the root holds the document above it too, which so outlives this function.
    schema->root = document->documentElement();
    Reader(*schema, uri).Read(GetNode(*schema->root));
    return schema;
}

}
