/*
 * Builds, links and destroys the nodes of a document tree, counts their holders and looks up names
 * and namespaces. Siblings form a list that ends in null, while the first one's previous points to
 * the last. A held node counts once with its owner, and so on up to the document, which thus lives
 * as long as a node in it is held. New nodes without holders are put in place with Link, held ones
 * with Move; nodes outside the tree have looseNodes as their owner.
 */
#include "Platform/Xml/Tree.h"

#include <algorithm>
#include <new>
#include <unordered_set>
#include <utility>

namespace Platform::Xml {

namespace {

// The node that holds a document's loose nodes is of no type of its own.
constexpr EXmlNodeType LooseNodes {};
// The low 32 bits of references count holders and the high ones moves, so the exchange in Drop
// fails when a node has moved meanwhile.
constexpr std::uint64_t OneMove = std::uint64_t(1) << 32;

bool StandsNowhere(const Node* owner) { return owner == nullptr || owner->type == LooseNodes; }

template <class Object> Node* Create(NodeMemory& memory, EXmlNodeType type, const Name* name)
{
    static_assert(sizeof(Object) <= NodeMemory::NodeSize);
    const NodeMemory::Place place = memory.Allocate();
    Node& node = GetNode(*new (place.memory) Object(type, name));
    node.placeNumber = place.number;
    return &node;
}

template <class Object> void Destroy(Node& node, NodeMemory::Return& freed)
{
    auto& object = static_cast<Object&>(GetInterface(node));
    const NodeMemory::Place place { &object, node.placeNumber };
    object.~Object();
    freed.Add(place);
}

void Delete(Node& node, NodeMemory::Return& freed)
{
    if (IsElement(node))
        Destroy<Element>(node, freed);
    else if (node.type == EXmlNodeType::Document)
        delete &static_cast<Document&>(GetInterface(node));
    else
        Destroy<Leaf>(node, freed);
}

// Works without recursion, so a deep tree cannot exhaust the stack: next links the nodes still to
// delete. The top's own next must be null, or its siblings would go too.
void DeleteTree(Node& top)
{
    NodeMemory::Return freed;
    Node* pending = &top;
    const auto addAll = [&](Node* first) {
        if (first == nullptr)
            return;
        first->previous->next = pending;
        pending = first;
    };
    while (pending != nullptr) {
        Node* node = std::exchange(pending, pending->next);
        addAll(node->firstChild);
        addAll(node->firstAttribute);
        Delete(*node, freed);
    }
}

Node*& GetFirst(Node& owner, const Node& node)
{
    return node.type == EXmlNodeType::Attribute ? owner.firstAttribute : owner.firstChild;
}

// With before null the node goes to the end. Appending C to A and B gives C the previous of A,
// which is B, makes C the new previous of A and lets B's next point to C.
void AddToList(Node& owner, Node& node, Node* before)
{
    Node*& first = GetFirst(owner, node);
    node.next = before;
    if (first == nullptr) {
        node.previous = &node;
        first = &node;
    } else {
        Node* following = before != nullptr ? before : first;
        node.previous = std::exchange(following->previous, &node);
        if (before == first)
            first = &node;
        else
            node.previous->next = &node;
    }
    owner.hasNamespaceAttributes |= node.type == EXmlNodeType::Attribute && node.name->isDeclaration;
}

void TakeFromList(Node& owner, Node& node)
{
    Node*& first = GetFirst(owner, node);
    if (node.next != nullptr)
        node.next->previous = node.previous;
    else
        first->previous = node.previous;
    // The first node's previous is the last one, whose next has to stay null.
    if (first == &node)
        first = node.next;
    else
        node.previous->next = node.next;
    node.next = nullptr;
    node.previous = nullptr;
}

// The node must be held: then no other thread can be its last holder and look for the owner meanwhile.
void ChangeOwner(Node& node, Node& newOwner)
{
    Node* oldOwner = node.Owner();
    // Held before the old owner is dropped, or a document above both could lose its last holder in
    // between. The owner is stored before the move is counted, so a thread that sees the new count
    // also sees the new owner.
    newOwner.Hold();
    node.owner.store(&newOwner, std::memory_order_release);
    node.references.fetch_add(OneMove, std::memory_order_release);
    oldOwner->Drop();
}

void KeepDeclarations(Node& node, std::vector<Declaration> declarations)
{
    node.declarations
        = declarations.empty() ? nullptr : std::make_unique<std::vector<Declaration>>(std::move(declarations));
}

// Makes a held node stand nowhere; it remembers the namespaces that were in force.
void Detach(Node& node)
{
    Node* owner = node.Owner();
    if (StandsNowhere(owner))
        return;
    // Inherited declarations are found through the owners, so this comes before the node leaves.
    if (IsElement(node))
        KeepDeclarations(node, GetInheritedDeclarations(node));
    TakeFromList(*owner, node);
    ChangeOwner(node, GetDocument(node).looseNodes);
}

template <class Action> void ForEachInTree(Node& top, Action action)
{
    for (Node* node = &top; node != nullptr; node = GetNextInTree(*node, top)) {
        action(*node);
        for (Node* attribute = node->firstAttribute; attribute != nullptr; attribute = attribute->next)
            action(*attribute);
    }
}

// Names are compared by address and belong to one document, so node names and kept prefixes must
// both point to those of the new one.
void TakeOverNames(Document& document, Node& top)
{
    const auto forEachName = [&](auto action) {
        ForEachInTree(top, [&](Node& node) {
            action(node.name);
            if (node.declarations != nullptr)
                for (Declaration& declaration : *node.declarations)
                    if (declaration.prefix != nullptr)
                        action(declaration.prefix);
        });
    };
    // First what can fail, so that no tree is left between two documents.
    forEachName([&](const Name* name) { document.GetName(name->text); });
    forEachName([&](const Name*& name) { name = document.FindName(name->text); });
}

// Forgets what the new place declares just so.
void DropKnownDeclarations(const Node& owner, Node& node)
{
    // Has to run after TakeOverNames, because prefixes are compared by address. A prefix that the
    // owner binds to another text is kept, and wins since it stands further in.
    if (node.declarations == nullptr)
        return;
    std::erase_if(*node.declarations, [&](const Declaration& declaration) {
        const _bstr_t* uri = FindNamespace(&owner, declaration.prefix);
        return uri != nullptr && *uri == declaration.uri;
    });
    if (node.declarations->empty())
        node.declarations.reset();
}

// Several threads may copy from one document at a time, so a copy does not take the document's memory.
Node* CreateCopy(const Node& source)
{
    thread_local NodeMemory memory;
    Node* copy = CreateNode(GetDocument(source), memory, source.type, source.name);
    copy->value = source.value;
    return copy;
}

void CopyAttributes(const Node& source, Node& copy)
{
    for (const Node* attribute = source.firstAttribute; attribute != nullptr; attribute = attribute->next) {
        Link(copy, *CreateCopy(*attribute));
    }
}

Node* CopyAlone(const Node& source)
{
    Node* copy = CreateCopy(source);
    if (source.declarations != nullptr)
        KeepDeclarations(*copy, *source.declarations);
    CopyAttributes(source, *copy);
    return copy;
}

}

// Only a node's first holder counts with its owner. If a text and its element have no holders and
// the document has one, holding the text makes the counts 1, 1 and 2, and the climb ends there.
std::uint32_t Node::Hold() noexcept
{
    std::uint32_t before = static_cast<std::uint32_t>(references.fetch_add(1, std::memory_order_relaxed));
    const std::uint32_t holders = before + 1;
    for (Node* node = Owner(); before == 0 && node != nullptr; node = node->Owner())
        before = static_cast<std::uint32_t>(node->references.fetch_add(1, std::memory_order_relaxed));
    return holders;
}

// The reverse of Hold: when a count reaches zero, its share in the owner goes as well. A node in a
// tree stays there without holders; one that stands nowhere is deleted with all below it.
std::uint32_t Node::Drop() noexcept
{
    std::uint32_t result = 0;
    for (Node* node = this; node != nullptr;) {
        Node* nodeOwner = nullptr;
        std::uint64_t seen = node->references.load(std::memory_order_acquire);
        // A move in between counts itself, so the owner read here belongs to the references that are changed.
        do {
            nodeOwner = node->owner.load(std::memory_order_acquire);
        } while (!node->references.compare_exchange_weak(
            seen, seen - 1, std::memory_order_acq_rel, std::memory_order_acquire));
        const std::uint32_t holders = static_cast<std::uint32_t>(seen) - 1;
        if (node == this)
            result = holders;
        if (holders != 0)
            break;
        if (StandsNowhere(nodeOwner))
            DeleteTree(*node);
        node = nodeOwner;
    }
    return result;
}

Document::Document()
    : IXMLDOMDocument2(EXmlNodeType::Document, nullptr)
    , looseNodes(LooseNodes, nullptr)
{
    GetNode(*this).name = GetName(u"#document");
    textName = GetName(u"#text");
    // Lets the climb in Hold and Drop go from loose nodes on to the document.
    looseNodes.owner = &GetNode(*this);
}

const Name* Document::GetName(std::u16string_view text)
{
    if (const Name* known = FindName(text))
        return known;
    auto added = std::make_unique<Name>();
    added->text = text;
    added->document = this;
    const std::size_t colon = text.find(u':');
    // Exactly one colon with text on both sides makes a prefix: "a:b" is split, while ":b", "a:"
    // and "a:b:c" stay whole and are their own local name.
    if (colon != text.npos && colon == text.rfind(u':') && colon != 0 && colon + 1 != text.size()) {
        added->prefix = GetName(text.substr(0, colon));
        added->local = GetName(text.substr(colon + 1));
    } else {
        added->local = added.get();
    }
    added->isDeclaration = (added->prefix != nullptr ? added->prefix : added.get())->text == u"xmlns";
    // The key views the text that the Name owns, not the caller's, and is taken before the Name is
    // moved into the map.
    const std::u16string_view key = added->text;
    return m_names.emplace(key, std::move(added)).first->second.get();
}

const Name* Document::FindName(std::u16string_view text) const
{
    const auto found = m_names.find(text);
    return found != m_names.end() ? found->second.get() : nullptr;
}

Node* GetOwner(const Node& node)
{
    Node* owner = node.Owner();
    return StandsNowhere(owner) ? nullptr : owner;
}

Node* GetParent(const Node& node) { return node.type != EXmlNodeType::Attribute ? GetOwner(node) : nullptr; }

// Goes through the tree in document order, without attributes. The climb stops at top, so its
// siblings are left out; node must be top or stand below it.
Node* GetNextInTree(const Node& node, const Node& top)
{
    if (node.firstChild != nullptr)
        return node.firstChild;
    for (const Node* done = &node; done != &top; done = done->Owner())
        if (done->next != nullptr)
            return done->next;
    return nullptr;
}

Node* FindAttribute(const Node& element, const Name* name)
{
    Node* attribute = element.firstAttribute;
    while (attribute != nullptr && attribute->name != name)
        attribute = attribute->next;
    return attribute;
}

Node* CreateNode(Document& document, EXmlNodeType type, const Name* name)
{
    return CreateNode(document, document.memory, type, name);
}

Node* CreateNode(Document& document, NodeMemory& memory, EXmlNodeType type, const Name* name)
{
    Node* node = type == EXmlNodeType::Element ? Create<Element>(memory, type, name) : Create<Leaf>(memory, type, name);
    node->owner.store(&document.looseNodes, std::memory_order_relaxed);
    return node;
}

IXMLDOMNodePtr CloneNode(const Node& source, bool isDeep)
{
    // Held from the start, so that an exception further on deletes the part already copied.
    IXMLDOMNodePtr copy = ToPointer(CopyAlone(source));
    Node& top = GetNode(*copy);
    // The copy stands outside the tree and has to bring along what its source inherits.
    if (IsElement(source))
        KeepDeclarations(top, GetInheritedDeclarations(source));
    Node* parent = &top;
    const Node* parentSource = &source;
    // The two parents move together. If a holds b and d, and b holds c, the copy of b becomes
    // parent for c; d belongs to a, so both climb one step first.
    for (const Node* node = isDeep ? GetNextInTree(source, source) : nullptr; node != nullptr;
         node = GetNextInTree(*node, source)) {
        for (; parentSource != node->Owner(); parentSource = parentSource->Owner())
            parent = parent->Owner();
        Node* nodeCopy = CopyAlone(*node);
        Link(*parent, *nodeCopy);
        if (node->firstChild != nullptr) {
            parent = nodeCopy;
            parentSource = node;
        }
    }
    return copy;
}

// For nodes without holders and of the same document: no count is passed on to the owner.
void Link(Node& owner, Node& node, Node* before)
{
    node.owner.store(&owner, std::memory_order_relaxed);
    AddToList(owner, node, before);
}

// The node must be held, and owner must not be the node or stand below it, or the owners would
// form a ring. Detach comes first because the declarations it gathers need their names taken over
// too.
void Move(Node& owner, Node& node, Node* before)
{
    Detach(node);
    if (&GetDocument(owner) != &GetDocument(node))
        TakeOverNames(GetDocument(owner), node);
    DropKnownDeclarations(owner, node);
    ChangeOwner(node, owner);
    AddToList(owner, node, before);
}

void Remove(Node& node)
{
    // Holders further down count here too, so only a tree that nobody holds is deleted at once.
    // The pointer keeps the node alive through Detach, even if its other holders let go.
    if (node.IsHeld()) {
        const IXMLDOMNodePtr held = ToPointer(&node);
        Detach(node);
    } else {
        TakeFromList(*node.Owner(), node);
        DeleteTree(node);
    }
}

void RemoveChildren(Node& node)
{
    while (node.firstChild != nullptr)
        Remove(*node.firstChild);
}

// The innermost declaration wins, and on one element the attributes go before the kept
// declarations. A default namespace set to nothing gives an empty text, not null.
const _bstr_t* FindNamespace(const Node* element, const Name* prefix)
{
    for (; element != nullptr && IsElement(*element); element = element->Owner()) {
        if (element->hasNamespaceAttributes)
            for (const Node* attribute = element->firstAttribute; attribute != nullptr; attribute = attribute->next)
                if (attribute->name->isDeclaration && attribute->name->DeclaredPrefix() == prefix)
                    return &attribute->value;
        if (element->declarations != nullptr)
            for (const Declaration& declaration : *element->declarations)
                if (declaration.prefix == prefix)
                    return &declaration.uri;
    }
    return nullptr;
}

const _bstr_t* FindNamespace(const Node& node)
{
    if (IsElement(node))
        return FindNamespace(&node, node.name->prefix);
    const bool hasPrefix = node.type == EXmlNodeType::Attribute && node.name->prefix != nullptr;
    return hasPrefix ? FindNamespace(node.Owner(), node.name->prefix) : nullptr;
}

std::vector<Declaration> GetInheritedDeclarations(const Node& top)
{
    std::vector<Declaration> found;
    std::unordered_set<const Name*> hidden; // by what stands further in
    const auto add = [&](const Name* prefix, const _bstr_t& uri) {
        if (hidden.insert(prefix).second && !uri.empty())
            found.push_back({ prefix, uri });
    };
    const auto forEachAttribute = [](const Node& element, auto action) {
        const Node* attribute = element.hasNamespaceAttributes ? element.firstAttribute : nullptr;
        for (; attribute != nullptr; attribute = attribute->next)
            if (attribute->name->isDeclaration)
                action(attribute->name->DeclaredPrefix(), attribute->value);
    };
    // What top declares itself is not inherited, but hides the same prefixes further out. If top
    // binds p and its parent binds p and q, only q is found.
    forEachAttribute(top, [&](const Name* prefix, const _bstr_t&) { hidden.insert(prefix); });
    for (const Node* element = &top; element != nullptr && IsElement(*element); element = element->Owner()) {
        forEachAttribute(*element, add);
        if (element->declarations != nullptr)
            for (const Declaration& declaration : *element->declarations)
                add(declaration.prefix, declaration.uri);
    }
    return found;
}

_bstr_t GetText(const Node& node)
{
    if (!HasChildren(node))
        return node.value;
    if (node.firstChild == nullptr)
        return {};
    if (node.firstChild->next == nullptr && IsText(*node.firstChild))
        return node.firstChild->value;
    std::u16string text;
    // Attributes are not met on this walk, so their values stay out of the text.
    for (const Node* below = GetNextInTree(node, node); below != nullptr; below = GetNextInTree(*below, node))
        if (IsText(*below))
            text += below->value.View();
    return text;
}

}
