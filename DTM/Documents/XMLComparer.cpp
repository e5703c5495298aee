#include "DTM/Documents/XMLComparer.h"

#include <algorithm>
#include <string_view>
#include <utility>
#include <vector>

namespace {

// An element that has attributes: its path and its attributes as name and value, sorted.
using Entry = std::pair<_bstr_t, std::vector<std::pair<_bstr_t, _bstr_t>>>;

// The path stands for the node itself, the base for what lies below it.
void Flatten(const IXMLDOMNodePtr& node, const _bstr_t& path, const _bstr_t& base, std::vector<Entry>& entries)
{
    if (const IXMLDOMNamedNodeMapPtr attributes = node->attributes()) {
        Entry entry { path, {} };
        for (LONG i = 0; i < attributes->length(); ++i) {
            const IXMLDOMNodePtr attribute = attributes->item(i);
            const _bstr_t name = attribute->nodeName();
            if (name.View().find(u"xmlns") == std::u16string_view::npos)
                entry.second.emplace_back(name, attribute->nodeValue().ToText());
        }
        if (!entry.second.empty()) {
            std::sort(entry.second.begin(), entry.second.end());
            entries.push_back(std::move(entry));
        }
    }
    for (IXMLDOMNodePtr child = node->firstChild(); child; child = child->nextSibling()) {
        if (child->nodeType() != EXmlNodeType::Element)
            continue;
        const _bstr_t childPath = base + u"/" + child->nodeName();
        Flatten(child, childPath, childPath, entries);
    }
}

std::vector<Entry> Flatten(const IXMLDOMNodePtr& node)
{
    std::vector<Entry> entries;
    Flatten(node, node->nodeName(), {}, entries);
    std::sort(entries.begin(), entries.end());
    return entries;
}

}

bool CXMLComparer::IsEqual(const IXMLDOMNodePtr& first, const IXMLDOMNodePtr& second)
{
    return Flatten(first) == Flatten(second);
}
