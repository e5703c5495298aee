#pragma once

#include "Platform/Xml/DataTypes.h"
#include "Platform/Xml/Tree.h"

#include <map>
#include <memory>
#include <optional>
#include <vector>

// Schemas as XML-Data Reduced writes them: element types with their attributes and the order of their elements.
namespace Platform::Xml {

// The namespace is empty for what belongs to the schema itself.
struct SchemaName {
    _bstr_t uri;
    _bstr_t local;

    bool operator==(const SchemaName&) const = default;
};

struct AttributeType {
    DataType type;
    bool isRequired = false;
    std::optional<_bstr_t> defaultValue;
};

struct AttributeUse {
    SchemaName name;
    _bstr_t prefix; // that the schema writes
    // Of an attribute that another schema describes, only what the reference itself says.
    AttributeType attribute;
};

// The children allowed, as states: a set of them says what may come next. State 0 is the end.
struct ContentState {
    static constexpr std::size_t End = 0;

    std::optional<SchemaName> element; // without one the state stands for its two followers
    std::size_t next = End;
    std::size_t other = End;
};

enum class EContent { Empty, TextOnly, ElementsOnly, Mixed };

struct ElementType {
    EContent content = EContent::Mixed;
    bool isOpen = true; // also for what it does not name
    DataType type;
    std::vector<AttributeUse> attributes;
    std::vector<ContentState> states;
    std::vector<std::size_t> start;

    // Each state once, and in place of one without an element those that it stands for.
    std::vector<std::size_t> Resolve(std::vector<std::size_t> pending) const;
};

struct Schema {
    IXMLDOMNodePtr root;
    std::map<_bstr_t, ElementType> elements;
    std::map<_bstr_t, AttributeType> attributes;
};

// By namespace.
using SchemaSet = std::map<_bstr_t, std::shared_ptr<const Schema>>;

// Throws _com_error with a description when the file is no schema or contradicts itself.
std::shared_ptr<const Schema> ReadSchema(const _bstr_t& uri, const _bstr_t& path);

// What a collection made by CreateSchemaCache holds now; null for null and for any other collection.
std::shared_ptr<const SchemaSet> GetSchemas(const IXMLDOMSchemaCollectionPtr& collection);

}
