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
    const Name* prefix = nullptr;
    const Name* local = nullptr;
    _bstr_t uri;
};

BoundName Bind(const TestedName& name, const Document& document)
{
    BoundName bound;
    if (name.written == u"*")
        return bound;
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
    bound.prefix = document.FindName(name.prefix);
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
        for (const TestedName& name : query.names)
            m_names.push_back(Bind(name, document));
    }

    // Tells the sink each node selected until it answers false.
    template <class Sink> void Walk(const Path& path, const Node& context, Sink sink) const;

private:
    // Where a node's siblings go on, and the steps that they may satisfy.
    struct Level {
        Node* next = nullptr;
        StepSet steps = 0;
        StepSet descendants = 0;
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

Evaluation::Match Evaluation::MatchNode(
    const Path& path, const Node& node, StepSet steps, std::uint32_t* positions) const
{
    Match match;
    for (; steps != 0; steps &= steps - 1) {
        const int number = std::countr_zero(steps);
        const Step& step = path.steps[static_cast<std::size_t>(number)];
        const auto isSatisfied = [&](const Condition& condition) { return IsSatisfied(condition, node, positions); };
        if (step.type != node.type || !HasName(node, m_names[step.name])
            || !std::all_of(step.conditions.begin(), step.conditions.end(), isSatisfied))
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
    for (Node* attribute = steps != 0 ? node.firstAttribute : nullptr; attribute != nullptr;
         attribute = attribute->next)
        if (MatchNode(path, *attribute, steps, nullptr).isSelected && !sink(*attribute))
            return false;
    return true;
}

template <class Sink> void Evaluation::Walk(const Path& path, const Node& context, Sink sink) const
{
    Node* start = &const_cast<Node&>(context);
    for (int level = 0; path.levelsUp == Path::FromRoot || level < path.levelsUp; ++level) {
        Node* owner = GetOwner(*start);
        if (owner == nullptr && path.levelsUp != Path::FromRoot)
            return;
        if (owner == nullptr)
            break;
        start = owner;
    }
    Level top { start->firstChild, path.children | path.descendants, path.descendants };
    if (path.levelsUp == Path::FromRoot && start->type != EXmlNodeType::Document) {
        // A tree that stands nowhere is searched as if it were a document's.
        top.next = start;
    } else {
        if (path.selectsStart && !sink(*start))
            return;
        if (!WalkAttributes(path, *start, top.steps, sink))
            return;
    }
    // Attributes of descendants are met on the way down, too.
    if (top.next == nullptr || ((top.steps & ~path.attributes) | top.descendants) == 0)
        return;

    std::vector<Level> levels;
    levels.reserve(16);
    levels.push_back(top);
    std::vector<std::uint32_t> positions(path.positionCount);
    while (!levels.empty()) {
        Level& level = levels.back();
        if (level.next == nullptr) {
            levels.pop_back();
            positions.resize(levels.size() * path.positionCount);
            continue;
        }
        Node& node = *level.next;
        level.next = node.next;
        const Match match = MatchNode(
            path, node, level.steps & ~path.attributes, positions.data() + (levels.size() - 1) * path.positionCount);
        if (match.isSelected && !sink(node))
            return;
        if (!IsElement(node))
            continue;
        const StepSet descendants = level.descendants | match.descendants;
        const StepSet steps = descendants | match.children;
        if (!WalkAttributes(path, node, steps, sink))
            return;
        if (node.firstChild != nullptr && ((steps & ~path.attributes) | descendants) != 0) {
            levels.push_back({ node.firstChild, steps, descendants });
            positions.resize(levels.size() * path.positionCount);
        }
    }
}

}

std::vector<Node*> Select(const Node& context, const _bstr_t& text, ESelect select)
{
    const std::shared_ptr<const Query> query = GetQuery(text);
    std::vector<Node*> found;
    Evaluation(*query, GetDocument(context)).Walk(query->path, context, [&](Node& node) {
        found.push_back(&node);
        return select == ESelect::All;
    });
    return found;
}

}
