#pragma once

#include "Platform/Text/Bstr.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

enum class EXmlNodeType : std::uint8_t {
    Element = 1,
    Attribute = 2,
    Text = 3,
    ProcessingInstruction = 7,
    Comment = 8,
    Document = 9
};

// The document tree behind the interfaces of Dom.h; only Platform/Xml works with it.
namespace Platform::Xml {

struct Name;

// A namespace that a node brought along from where it stood or was created for, beside its xmlns attributes.
struct Declaration {
    const Name* prefix = nullptr; // null for the default namespace
    _bstr_t uri;
};

// The owner is the parent, an attribute's element or, for a node that stands nowhere, its document's loose nodes. A
// node that is held holds its owner, so a tree lives as long as anybody holds any node of it, and a move changes one
// pointer only.
struct Y6_EXPORT Node {
    Node(EXmlNodeType nodeType, const Name* nodeName) noexcept
        : name(nodeName)
        , type(nodeType)
    {
    }

    // Both are safe on any thread and answer the number of holders left. The last one out frees the tree.
    std::uint32_t Hold() noexcept;
    std::uint32_t Drop() noexcept;
    bool IsHeld() const noexcept { return static_cast<std::uint32_t>(references.load(std::memory_order_acquire)) != 0; }
    Node* Owner() const noexcept { return owner.load(std::memory_order_relaxed); }

    std::atomic<std::uint64_t> references { 0 }; // holders, and above them the number of moves
    std::atomic<Node*> owner { nullptr };
    Node* next = nullptr;
    Node* previous = nullptr; // the first one's is the last one
    Node* firstChild = nullptr;
    Node* firstAttribute = nullptr;
    const Name* name;
    _bstr_t value; // of every type but elements and documents
    std::unique_ptr<std::vector<Declaration>> declarations;
    EXmlNodeType type;
    bool hasNamespaceAttributes = false; // once true, stays so
    std::uint8_t placeNumber = 0; // in the memory that it came from
};

}
