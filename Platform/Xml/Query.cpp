/*
 * Runs a parsed query over a tree. Select fetches the query, an Evaluation binds its names to the
 * document once, and Walk finds the starting node and goes through the tree below it in document
 * order. On the way it carries sets of steps, one bit for each, that the next nodes may satisfy;
 * MatchNode tests a node against such a set and tells which steps that opens for its children and
 * descendants. Conditions that contain a path start a Walk of their own from the tested node. The
 * sink ends a walk by answering false.
 */
#include "Platform/Xml/Query.h"

#include "Platform/Xml/QueryParser.h"

#include <algorithm>
#include <bit>

namespace Platform::Xml {

namespace {

// Means the schema of the data types also where nothing declares it.
constexpr std::u16string_view KnownPrefix = u"fdt";
const _bstr_t KnownNamespace = u"x-schema:FDTDataTypesSchema.xml";

// A tested name in terms of one document.
struct BoundName {
    enum class EKind { Any, Written, WrittenOrNamespace, Namespace };

    EKind kind = EKind::Any;
    const Name* written = nullptr;
    const Name* local = nullptr;
    _bstr_t uri;
};

BoundName Bind(const TestedName& name, const Document& document)
{
    BoundName bound;
    // Steps for text() come here too, since the parser gives them this name.
    if (name.written == u"*")
        return bound;
    // A name without a prefix, or with one that nobody declared, is compared as written. A
    // declared prefix p makes p:a a matter of namespace and local name, whatever prefix the node
    // uses. An undeclared fdt:a accepts either way.
    bound.kind = BoundName::EKind::Written;
    bound.written = document.FindName(name.written);
    if (name.prefix.empty())
        return bound;
    const auto& prefixes = document.selectionPrefixes;
    const auto declared = std::find_if(prefixes.begin(), prefixes.end(),
        [&](const SelectionPrefix& selection) { return selection.prefix == name.prefix; });
    if (declared == prefixes.end() && name.prefix != KnownPrefix)
        return bound;
    bound.kind = declared != prefixes.end() ? BoundName::EKind::Namespace : BoundName::EKind::WrittenOrNamespace;
    bound.local = document.FindName(name.local);
    bound.uri = declared != prefixes.end() ? declared->uri : KnownNamespace;
    return bound;
}

bool HasName(const Node& node, const BoundName& tested)
{
    switch (tested.kind) {
    case BoundName::EKind::Any:
        return true;
    case BoundName::EKind::Written:
        return node.name == tested.written;
    default:
        break;
    }
    // Text nodes do not get this far, because their steps accept any name, so the node is an
    // element or attribute and has a name to look into.
    if (node.name->local != tested.local)
        return false;
    const bool isWritten = node.name == tested.written;
    if (isWritten && tested.kind == BoundName::EKind::WrittenOrNamespace)
        return true;
    // A prefix that nobody declares can only be taken at its word.
    const _bstr_t* uri = FindNamespace(node);
    return uri != nullptr ? *uri == tested.uri : isWritten;
}

class Evaluation {
public:
    Evaluation(const Query& query, const Document& document)
    {
        m_names.reserve(query.names.size());
        // Keeps the order of the query's names, since a step's name number is used as an index
        // into both lists.
        for (const TestedName& name : query.names)
            m_names.push_back(Bind(name, document));
    }

    // Tells the sink each node selected until it answers false.
    template <class Sink> void Walk(const Path& path, const Node& context, Sink sink) const;

private:
    // A part of the tree below a top whose nodes may satisfy the same steps.
    struct Region {
        // Where climbing back ends; the top itself is not visited as part of the region.
        const Node* top = nullptr;
        Node* next = nullptr;
        // All steps to test here, those in descendants included.
        StepSet steps = 0;
        // Steps that stay open at every depth below, while the others hold for one level.
        StepSet descendants = 0;

        void GoOnBehind(const Node& node);
    };
    struct Match {
        bool isSelected = false;
        StepSet children = 0;
        StepSet descendants = 0;
    };

    Match MatchNode(const Path& path, const Node& node, StepSet steps, std::uint32_t* positions) const;
    bool IsSatisfied(const Condition& condition, const Node& node, std::uint32_t* positions) const;
    template <class Sink>
    bool WalkAttributes(const Path& path, const Node& node, StepSet steps, const Sink& sink) const;

    std::vector<BoundName> m_names;
};

// Goes to the node that follows in document order once the node's own subtree is done or skipped.
// It climbs until an ancestor has a next sibling. If b is the last child of top and c the last
// child of b, going on behind c climbs to b, then meets top and ends the region. The node must lie
// below top.
void Evaluation::Region::GoOnBehind(const Node& node)
{
    const Node* done = &node;
    while (done->next == nullptr) {
        done = done->Owner();
        if (done == top) {
            next = nullptr;
            return;
        }
    }
    next = done->next;
}

Evaluation::Match Evaluation::MatchNode(
    const Path& path, const Node& node, StepSet steps, std::uint32_t* positions) const
{
    Match match;
    // Takes the steps from the lowest bit up, clearing one each round: the set 1010 in binary
    // gives steps 1 and 3. A node may satisfy several steps, and their results are joined, so it
    // is still told to the sink once.
    for (; steps != 0; steps &= steps - 1) {
        const int number = std::countr_zero(steps);
        const Step& step = path.steps[static_cast<std::size_t>(number)];
        if (step.type != node.type || !HasName(node, m_names[step.name]))
            continue;
        const auto isSatisfied = [&](const Condition& condition) { return IsSatisfied(condition, node, positions); };
        // Conditions are tested in their written order and the first that fails ends the test. A
        // position therefore counts just the nodes that passed what stands before it: a[@x][1] is
        // the second a that has an x.
        if (!std::all_of(step.conditions.begin(), step.conditions.end(), isSatisfied))
            continue;
        match.isSelected |= (path.last >> number & 1) != 0;
        match.children |= step.children;
        match.descendants |= step.descendants;
    }
    return match;
}

bool Evaluation::IsSatisfied(const Condition& condition, const Node& node, std::uint32_t* positions) const
{
    bool isFound = false;
    switch (condition.kind) {
    case Condition::EKind::Position:
        // Counts from zero, so [0] is the first. Asking changes the counter, so a condition must
        // be asked once for each node.
        return positions[condition.counter]++ == condition.position;
    case Condition::EKind::NotAll:
        return !std::all_of(condition.all.begin(), condition.all.end(),
            [&](const Condition& inner) { return IsSatisfied(inner, node, positions); });
    case Condition::EKind::Exists:
        Walk(*condition.path, node, [&](Node&) {
            isFound = true;
            return false;
        });
        return isFound;
    case Condition::EKind::Equals:
        // One node with the value is enough: b='x' holds when the second of two b elements is x.
        // The search goes on past those that differ.
        Walk(*condition.path, node, [&](Node& found) {
            isFound = HasChildren(found) ? GetText(found) == condition.value : found.value == condition.value;
            return !isFound;
        });
        return isFound;
    }
    return false;
}

template <class Sink>
bool Evaluation::WalkAttributes(const Path& path, const Node& node, StepSet steps, const Sink& sink) const
{
    steps &= path.attributes;
    // The parser refuses positions on attributes, so no counters are needed here.
    for (Node* attribute = steps != 0 ? node.firstAttribute : nullptr; attribute != nullptr;
         attribute = attribute->next)
        if (MatchNode(path, *attribute, steps, nullptr).isSelected && !sink(*attribute))
            return false;
    return true;
}

template <class Sink> void Evaluation::Walk(const Path& path, const Node& context, Sink sink) const
{
    Node* start = &const_cast<Node&>(context);
    // Going up more levels than there are selects nothing, whereas a path from the root climbs
    // until no owner is left.
    for (int level = 0; path.levelsUp == Path::FromRoot || level < path.levelsUp; ++level) {
        Node* owner = GetOwner(*start);
        if (owner == nullptr && path.levelsUp != Path::FromRoot)
            return;
        if (owner == nullptr)
            break;
        start = owner;
    }
    Region all { start, start->firstChild, path.children | path.descendants, path.descendants };
    if (path.levelsUp == Path::FromRoot && start->type != EXmlNodeType::Document) {
        // A tree that stands nowhere is searched as if it were a document's.
        all.top = start->Owner();
        // The topmost node is itself tested as a child would be, so /a finds it if it is named a.
        all.next = start;
    } else {
        // The start goes before its attributes, and those before its descendants, which keeps
        // document order.
        if (path.selectsStart && !sink(*start))
            return;
        if (!WalkAttributes(path, *start, all.steps, sink))
            return;
    }
    // Attributes of descendants are met on the way down, too.
    const auto leadsDown
        = [&](StepSet steps, StepSet descendants) { return ((steps & ~path.attributes) | descendants) != 0; };
    // Attribute steps for the children's level alone were dealt with just now. Those open to
    // descendants, as in //@id, still need the way down.
    if (all.next == nullptr || !leadsDown(all.steps, all.descendants))
        return;

    // A stack of its own instead of recursion, so a deep tree does not use up the call stack.
    std::vector<Region> regions;
    regions.reserve(16);
    regions.push_back(all);
    // Each region has a block of positionCount counters, in the order of the stack: with two
    // counters, those of the third region are 4 and 5.
    std::vector<std::uint32_t> positions(path.positionCount);
    while (!regions.empty()) {
        Region& region = regions.back();
        if (region.next == nullptr) {
            regions.pop_back();
            // Cuts off the counters of the finished region, so that the next one at this height
            // gets new ones that start at zero.
            positions.resize(regions.size() * path.positionCount);
            continue;
        }
        Node& node = *region.next;
        const Match match = MatchNode(
            path, node, region.steps & ~path.attributes, positions.data() + (regions.size() - 1) * path.positionCount);
        if (match.isSelected && !sink(node))
            return;
        // For //a/b the search begins with a open to all descendants. At an a the children get the
        // steps a and b, while a alone stays open further down.
        const StepSet descendants = region.descendants | match.descendants;
        const StepSet steps = descendants | match.children;
        if (!WalkAttributes(path, node, steps, sink))
            return;
        const bool goesDown = node.firstChild != nullptr && leadsDown(steps, descendants);
        // Positions count among siblings, so these need a region of their own.
        if (goesDown && steps == region.steps && descendants == region.descendants && path.positionCount == 0) {
            // Nothing changes for the children, so the region simply goes deeper; //a covers a
            // whole tree with one region in this way.
            region.next = node.firstChild;
            continue;
        }
        // Must come before the push, which may move the regions in memory and leave this reference
        // dangling. The region then goes on behind the node when the children are done.
        region.GoOnBehind(node);
        if (goesDown) {
            regions.push_back({ &node, node.firstChild, steps, descendants });
            positions.resize(regions.size() * path.positionCount);
        }
    }
}

}

std::vector<Node*> Select(const Node& context, const _bstr_t& text, ESelect select)
{
    // Held until the walk ends, because the collection may drop its own reference in the meantime.
    const std::shared_ptr<const Query> query = GetQuery(text);
    std::vector<Node*> found;
    Evaluation(*query, GetDocument(context)).Walk(query->path, context, [&](Node& node) {
        found.push_back(&node);
        return select == ESelect::All;
    });
    return found;
}

}
