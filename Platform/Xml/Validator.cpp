/*
 * Checks elements against their schema types while the tree grows. Open puts an entry on m_open
 * and Close takes it off, so the calls must nest as the elements do. An entry holds the set of
 * states that the element's content may be in: the Open of a child moves its parent's set on, and
 * Close wants End to be in it. Open also writes to the tree, as it adds the attributes that have a
 * default.
 */
#include "Platform/Xml/Validator.h"

#include <algorithm>

namespace Platform::Xml {

namespace {

_bstr_t Complain(const OLECHAR* start, const Name& name, const OLECHAR* end) { return start + name.text + end; }

SchemaName GetSchemaName(const Node& node)
{
    const _bstr_t* uri = FindNamespace(node);
    return { uri != nullptr ? *uri : _bstr_t(), node.name->local->text };
}

// Declarations and names such as xml:lang pass even where the type is closed and does not list
// them.
bool IsChecked(const Node& attribute)
{
    return !attribute.name->isDeclaration
        && (attribute.name->prefix == nullptr || attribute.name->prefix->text != u"xml");
}

void AddAttribute(Node& element, const AttributeUse& use, const _bstr_t& value)
{
    Document& document = GetDocument(element);
    const Name* name = document.GetName(use.name.uri.empty() ? use.name.local : use.prefix + u":" + use.name.local);
    if (!use.name.uri.empty()) {
        const _bstr_t* uri = FindNamespace(&element, name->prefix);
        // When the prefix already stands for another URI here, the new name would mean a different
        // attribute, so the default is left out.
        if (uri != nullptr && *uri != use.name.uri)
            return;
        if (uri == nullptr) {
            if (element.declarations == nullptr)
                element.declarations = std::make_unique<std::vector<Declaration>>();
            // The new prefix is kept beside the attributes instead of as an xmlns attribute; the
            // writer later spells it out from there.
            element.declarations->push_back({ name->prefix, use.name.uri });
        }
    }
    Node* attribute = CreateNode(document, EXmlNodeType::Attribute, name);
    Link(element, *attribute);
    attribute->value = value;
}

}

Validator::Validator(std::shared_ptr<const SchemaSet> schemas)
    : m_schemas(std::move(schemas))
{
}

_bstr_t Validator::Open(Node& element)
{
    const SchemaName name = GetSchemaName(element);
    if (!m_open.empty() && m_open.back().type != nullptr && !MayFollow(m_open.back(), name))
        return Complain(u"The element '", *element.name, u"' may not stand here.");
    // Pushed before the schema is looked up, so that an element of an unknown namespace also has
    // an entry for Close to take off. Its type stays null, and its children are then not held
    // against it.
    OpenElement& open = m_open.emplace_back();
    const auto schema = m_schemas->find(name.uri);
    if (schema == m_schemas->end())
        return {};
    const auto type = schema->second->elements.find(name.local);
    if (type == schema->second->elements.end())
        return Complain(u"The element '", *element.name, u"' is not declared in the schema.");
    open = { &type->second, name.uri, type->second.start };
    return CheckAttributes(element, open);
}

bool Validator::MayFollow(OpenElement& parent, const SchemaName& child) const
{
    // The content model names elements of its own namespace without a URI, so a child that shares
    // the parent's URI is compared with an empty one.
    const SchemaName wanted { child.uri != parent.uri ? child.uri : _bstr_t(), child.local };
    std::vector<std::size_t> next;
    // All states that accept the child move on together. From the states 3, 5 and End, with 3 and
    // 5 both wanting "b", a "b" leads to the followers of both, and End drops out. End is tested
    // first because it is no index.
    for (const std::size_t state : parent.states)
        if (state != ContentState::End && *parent.type->states[state].element == wanted)
            next.push_back(parent.type->states[state].next);
    if (!next.empty()) {
        parent.states = parent.type->Resolve(std::move(next));
        return true;
    }
    const auto& open = parent.states;
    const bool isComplete = std::find(open.begin(), open.end(), ContentState::End) != open.end();
    // An open type bears a child that fits nowhere if its own content could end here or the child
    // is of another namespace. The states stay as they are, so what was still wanted is wanted
    // afterwards too.
    return parent.type->isOpen && (isComplete || !wanted.uri.empty());
}

const AttributeType& Validator::GetDescription(const AttributeUse& use) const
{
    const auto schema = !use.name.uri.empty() ? m_schemas->find(use.name.uri) : m_schemas->end();
    if (schema == m_schemas->end())
        return use.attribute;
    // A schema that is there but does not describe the attribute also leads back to the use.
    const auto found = schema->second->attributes.find(use.name.local);
    return found != schema->second->attributes.end() ? found->second : use.attribute;
}

_bstr_t Validator::CheckAttributes(Node& element, const OpenElement& open) const
{
    const auto& uses = open.type->attributes;
    // Runs parallel to uses: the first loop marks what the element has, the second fills in or
    // reports the rest. Defaults are thus added after the walk over the attributes and don't go
    // through it.
    std::vector<bool> isPresent(uses.size());
    for (const Node* attribute = element.firstAttribute; attribute != nullptr; attribute = attribute->next) {
        if (!IsChecked(*attribute))
            continue;
        SchemaName name = GetSchemaName(*attribute);
        // An attribute with the element's own URI counts as one without, so p:size at p:box
        // matches a use named "size".
        if (name.uri == open.uri)
            name.uri = {};
        const auto use
            = std::find_if(uses.begin(), uses.end(), [&](const AttributeUse& other) { return other.name == name; });
        if (use == uses.end()) {
            if (open.type->isOpen)
                continue;
            return Complain(u"The attribute '", *attribute->name, u"' is not declared in the schema.");
        }
        if (!GetDescription(*use).type.Allows(attribute->value))
            return Complain(u"The attribute '", *attribute->name, u"' has a value that the schema does not allow.");
        isPresent[static_cast<std::size_t>(use - uses.begin())] = true;
    }
    for (std::size_t i = 0; i < uses.size(); ++i) {
        if (isPresent[i])
            continue;
        const AttributeUse& use = uses[i];
        const AttributeType& description = GetDescription(use);
        // The default of the use goes before that of the description. Either one also settles a
        // required attribute, which is reported only when there is no default.
        const auto& defaultValue = use.attribute.defaultValue ? use.attribute.defaultValue : description.defaultValue;
        if (defaultValue)
            AddAttribute(element, use, *defaultValue);
        else if (use.attribute.isRequired || description.isRequired)
            return u"The attribute '" + use.name.local + u"' is missing at '" + element.name->text + u"'.";
    }
    return {};
}

_bstr_t Validator::Close(const Node& element)
{
    // Taken off before the checks, so that the stack is right again whichever way the method
    // returns.
    const OpenElement open = std::move(m_open.back());
    m_open.pop_back();
    if (open.type == nullptr)
        return {};
    if (std::find(open.states.begin(), open.states.end(), ContentState::End) == open.states.end())
        return Complain(u"The element '", *element.name, u"' is not complete.");
    // Only text nodes count here; comments don't matter, and the builder has made no nodes of mere
    // white space.
    const bool hasText = open.type->content == EContent::TextOnly || open.type->content == EContent::Mixed;
    for (const Node* child = element.firstChild; child != nullptr && !hasText; child = child->next)
        if (IsText(*child))
            return Complain(u"The element '", *element.name, u"' may not hold text.");
    if (open.type->content == EContent::TextOnly && !open.type->type.Allows(GetText(element)))
        return Complain(u"The element '", *element.name, u"' has a value that the schema does not allow.");
    return {};
}

}
