/*
 * Turns the events of a parser into nodes below m_parent, which begins at the document, goes down
 * when an element starts and back up when it ends. Text gathers in m_text until other markup
 * arrives and then becomes one leaf. With a validator at hand, an element is checked once its
 * attributes are linked and again at its end. A problem stays in m_refusal, which makes Run answer
 * false.
 */
#include "Platform/Xml/TreeBuilder.h"

#include "Platform/Xml/Loader.h"

#include <algorithm>
#include <new>
#include <utility>

namespace Platform::Xml {

namespace {

bool IsAscii(std::string_view text)
{
    return std::all_of(text.begin(), text.end(), [](char c) { return static_cast<signed char>(c) >= 0; });
}

_bstr_t Widen(std::string_view text)
{
    if (!IsAscii(text))
        return _bstr_t::FromUtf8(text);
    BSTR wide = SysAllocStringLen(nullptr, text.size());
    if (wide == nullptr)
        throw std::bad_alloc();
    std::copy(text.begin(), text.end(), wide);
    return _bstr_t::Attach(wide);
}

}

TreeBuilder::TreeBuilder(Document& document)
    : m_document(document)
    , m_parent(&GetNode(document))
{
    if (const auto schemas = document.isValidating ? GetSchemas(document.schemaCache) : nullptr)
        m_validator.emplace(schemas);
}

void TreeBuilder::RethrowException() const
{
    if (m_exception != nullptr)
        std::rethrow_exception(m_exception);
}

void TreeBuilder::Check(const _bstr_t& problem)
{
    if (!problem.empty())
        m_refusal = problem;
}

void TreeBuilder::StartElement(const char* name, const char* const* attributes)
{
    // The text so far belongs to the old parent, so it must become a leaf before m_parent changes.
    FinishText();
    if (++m_depth > MaximumDepth)
        return Check(u"The elements stand too deep in each other.");
    Node* element = CreateNode(m_document, EXmlNodeType::Element, GetName(name));
    Link(*m_parent, *element);
    for (; attributes[0] != nullptr; attributes += 2) {
        Node* attribute = CreateNode(m_document, EXmlNodeType::Attribute, GetName(attributes[0]));
        // Linked before the value is made, because GetValue can throw and the tree already holds
        // the node by then.
        Link(*element, *attribute);
        attribute->value = GetValue(attributes[1]);
    }
    m_parent = element;
    if (m_validator)
        Check(m_validator->Open(*element));
}

void TreeBuilder::EndElement()
{
    FinishText();
    if (m_validator)
        Check(m_validator->Close(*m_parent));
    --m_depth;
    m_parent = m_parent->Owner();
}

void TreeBuilder::AddComment(std::string_view text)
{
    AddLeaf(EXmlNodeType::Comment, m_document.GetName(u"#comment"), text);
}

void TreeBuilder::AddInstruction(const char* target, std::string_view text)
{
    AddLeaf(EXmlNodeType::ProcessingInstruction, GetName(target), text);
}

void TreeBuilder::SetDeclaration(std::string_view version, int standalone)
{
    m_document.declaration = u"version=\"" + Widen(version) + u"\"";
    if (standalone >= 0)
        m_document.declaration += standalone != 0 ? u" standalone=\"yes\"" : u" standalone=\"no\"";
}

void TreeBuilder::RefuseDocumentType() { Check(u"A document type declaration is not allowed."); }

void TreeBuilder::AddLeaf(EXmlNodeType type, const Name* name, std::string_view text)
{
    FinishText();
    Node* node = CreateNode(m_document, type, name);
    Link(*m_parent, *node);
    node->value = GetValue(text);
}

void TreeBuilder::FinishText()
{
    if (m_text.empty())
        return;
    // Emptied first, since AddLeaf calls FinishText again and would otherwise never come to an
    // end.
    const std::string text = std::exchange(m_text, {});
    // Indentation such as "\n  " between tags leaves no node, while " a " keeps its spaces.
    if (text.find_first_not_of(" \t\r\n") != text.npos)
        AddLeaf(EXmlNodeType::Text, m_document.textName, text);
}

const Name* TreeBuilder::GetName(const char* name)
{
    return m_names.Get(name, [this](std::string_view text) {
        // Runs only for a name that is not among the recent ones; a repeated one was looked at
        // when it came in.
        m_hasAsciiNames = m_hasAsciiNames && IsAscii(text);
        return m_document.GetName(Widen(text));
    });
}

_bstr_t TreeBuilder::GetValue(std::string_view text)
{
    return text.size() <= 15 ? m_values.Get(text, Widen) : Widen(text);
}

}
