#pragma once

#include "Platform/Xml/Schema.h"

namespace Platform::Xml {

// Checks a document against schemas while it is loaded and adds the attributes that they set by default. A namespace
// without a schema passes. Each call answers what is wrong, an empty text when nothing is.
class Validator {
public:
    explicit Validator(std::shared_ptr<const SchemaSet> schemas);

    // Once the element stands in its place with all its attributes.
    _bstr_t Open(Node& element);
    // Once its children are there.
    _bstr_t Close(const Node& element);

private:
    struct OpenElement {
        const ElementType* type = nullptr; // null when no schema tells
        _bstr_t uri;
        std::vector<std::size_t> states;
    };

    bool MayFollow(OpenElement& parent, const SchemaName& child) const;
    _bstr_t CheckAttributes(Node& element, const OpenElement& open) const;
    // What the schema that describes the attribute says; the use itself when that schema is not there.
    const AttributeType& GetDescription(const AttributeUse& use) const;

    const std::shared_ptr<const SchemaSet> m_schemas;
    std::vector<OpenElement> m_open;
};

}
