#include "Platform/Xml/QuickLoader.h"

#include "Platform/Xml/TreeBuilder.h"

#include <libxml/parser.h>

#include <climits>
#include <memory>
#include <new>

namespace Platform::Xml {

namespace {

struct ContextDeleter {
    void operator()(xmlParserCtxt* context) const { xmlFreeParserCtxt(context); }
};

const char* ToText(const xmlChar* text) { return text != nullptr ? reinterpret_cast<const char*>(text) : ""; }

template <class Action> void Run(void* context, Action action)
{
    auto* parser = static_cast<xmlParserCtxt*>(context);
    auto& builder = *static_cast<TreeBuilder*>(parser->_private);
    if (!builder.IsStopped() && !builder.Run(action))
        xmlStopParser(parser);
}

void StartDocument(void* context)
{
    const auto* parser = static_cast<const xmlParserCtxt*>(context);
    if (parser->standalone != -1) // that is without a declaration
        Run(context,
            [&](TreeBuilder& builder) { builder.SetDeclaration(ToText(parser->version), parser->standalone); });
}

void StartElement(void* context, const xmlChar* name, const xmlChar** attributes)
{
    static constexpr const char* None[] = { nullptr };
    const auto* texts = attributes != nullptr ? reinterpret_cast<const char* const*>(attributes) : None;
    Run(context, [&](TreeBuilder& builder) { builder.StartElement(ToText(name), texts); });
}

void AddText(void* context, const xmlChar* text, int length)
{
    Run(context, [&](TreeBuilder& builder) { builder.AddText({ ToText(text), static_cast<std::size_t>(length) }); });
}

// Names as written and in their order: the parser's first interface, which knows no namespaces.
xmlSAXHandler MakeHandler()
{
    xmlSAXHandler handler {};
    handler.initialized = 1;
    handler.startDocument = StartDocument;
    handler.startElement = StartElement;
    handler.endElement
        = [](void* context, const xmlChar*) { Run(context, [](TreeBuilder& builder) { builder.EndElement(); }); };
    handler.characters = AddText;
    handler.ignorableWhitespace = AddText;
    handler.comment = [](void* context, const xmlChar* text) {
        Run(context, [&](TreeBuilder& builder) { builder.AddComment(ToText(text)); });
    };
    handler.processingInstruction = [](void* context, const xmlChar* target, const xmlChar* text) {
        Run(context, [&](TreeBuilder& builder) { builder.AddInstruction(ToText(target), ToText(text)); });
    };
    handler.internalSubset = [](void* context, const xmlChar*, const xmlChar*, const xmlChar*) {
        Run(context, [](TreeBuilder& builder) { builder.RefuseDocumentType(); });
    };
    return handler;
}

// The parser compares each attribute of an element with all others, which takes too long in a huge tag. No tag holds
// another "<", so one in every piece of this size keeps them short.
bool HasShortTags(std::string_view text)
{
    constexpr std::size_t LargestTag = 8192;
    while (text.size() > LargestTag) {
        const std::size_t tag = text.substr(1, LargestTag).rfind('<');
        if (tag == text.npos)
            return false;
        text.remove_prefix(tag + 1);
    }
    return true;
}

}

bool LoadQuickly(Document& document, const std::string& text)
{
    // The parser takes a zero for the end of the text.
    if (text.size() > INT_MAX / 2 || text.find('\0') != text.npos || !HasShortTags(text))
        return false;
    [[maybe_unused]] static const bool isReady = (xmlInitParser(), true); // once, before several threads parse
    static const xmlSAXHandler Handler = MakeHandler();
    const std::unique_ptr<xmlParserCtxt, ContextDeleter> context(xmlNewParserCtxt());
    if (context == nullptr)
        throw std::bad_alloc();
    TreeBuilder builder(document);
    *context->sax = Handler;
    context->_private = &builder;
    constexpr int Options = XML_PARSE_NOENT | XML_PARSE_NONET | XML_PARSE_HUGE | XML_PARSE_IGNORE_ENC;
    xmlCtxtReadMemory(context.get(), text.data(), static_cast<int>(text.size()), nullptr, "UTF-8", Options);
    builder.RethrowException();
    if (builder.IsStopped() || context->wellFormed == 0 || context->errNo != XML_ERR_OK)
        return false;
    // This parser lets some names pass that the thorough one refuses, and a missing space before "standalone".
    return builder.HasAsciiNames() && context->standalone < 0;
}

}
