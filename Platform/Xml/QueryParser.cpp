/*
 * Turns the text of a query into a Query by recursive descent and keeps the results for later
 * calls. Steps are numbered within their path, so sets of them fit into the bits of a StepSet. The
 * parsing methods for paths return a Part, which tells the steps that it begins and ends with, and
 * Join links two of these by writing the beginnings of the second into the ending steps of the
 * first. Whatever does not fit the grammar or the limits throws through Require. GetQuery looks
 * among the finished queries first and parses when the text is new.
 */
#include "Platform/Xml/QueryParser.h"

#include "Platform/Com/ComError.h"
#include "Platform/Com/Unknown.h"
#include "Platform/Text/Numbers.h"

#include <limits>
#include <mutex>
#include <string>
#include <unordered_map>
#include <utility>

namespace Platform::Xml {

namespace {

// Limits parentheses, not() and paths in conditions together, since each of them makes the parser
// call itself.
constexpr int MaximumNesting = 32;
// One bit of a StepSet for each step of a path.
constexpr std::size_t MaximumSteps = std::numeric_limits<StepSet>::digits;

[[noreturn]] void Fail() { ThrowComError(E_INVALIDARG); }

void Require(bool condition)
{
    if (!condition)
        Fail();
}

// A part of a path, by the steps that it begins and ends with.
struct Part {
    int levelsUp = 0;
    // Whether the node where the part starts is itself among those it selects, as for a single
    // dot.
    bool selectsStart = false;
    StepSet children = 0;
    StepSet descendants = 0;
    // The steps whose nodes the part selects; what follows the part is linked to these.
    StepSet last = 0;
};

enum class ELink { Child, Descendant };

class Parser {
public:
    explicit Parser(std::u16string_view text)
        : m_rest(text)
    {
    }

    std::shared_ptr<const Query> Parse()
    {
        m_query->path = ParsePath();
        // Blanks at the end are gone by now, because Take skips them even when it does not find
        // its token. Anything else left over makes the query malformed.
        Require(m_rest.empty());
        return m_query;
    }

private:
    Path ParsePath();
    Part ParseUnion(Path& path);
    Part ParseAlternative(Path& path);
    Part ParseStep(Path& path);
    Part ParseNameStep(Path& path);
    Part Join(Path& path, const Part& first, const Part& second, ELink link);
    void ParseBrackets(Path& path, Step& step);
    std::vector<Condition> ParseConditions();
    Condition ParseCondition();
    std::size_t ParseName();
    _bstr_t ParseText();

    void SkipSpace() { m_rest.remove_prefix(std::min(m_rest.find_first_not_of(u" \t\r\n"), m_rest.size())); }
    bool Take(std::u16string_view token);
    bool TakeWord(std::u16string_view word);
    std::u16string_view TakeWord();

    std::u16string_view m_rest;
    int m_nesting = 0;
    std::shared_ptr<Query> m_query = std::make_shared<Query>();
};

bool IsNameCharacter(OLECHAR c)
{
    // The colon is left out, as ParseName deals with it. From 0x80 on every character is accepted.
    return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9') || c == u'_' || c == u'-'
        || c == u'.' || c >= 0x80;
}

bool Parser::Take(std::u16string_view token)
{
    SkipSpace();
    if (!m_rest.starts_with(token))
        return false;
    m_rest.remove_prefix(token.size());
    return true;
}

std::u16string_view Parser::TakeWord()
{
    SkipSpace();
    std::size_t length = 0;
    while (length < m_rest.size() && IsNameCharacter(m_rest[length]))
        ++length;
    const std::u16string_view word = m_rest.substr(0, length);
    m_rest.remove_prefix(length);
    return word;
}

bool Parser::TakeWord(std::u16string_view word)
{
    // Compares a whole word, so "android" is not taken for "and", and puts the text back when it
    // differs.
    const std::u16string_view before = m_rest;
    if (TakeWord() == word)
        return true;
    m_rest = before;
    return false;
}

Path Parser::ParsePath()
{
    Require(++m_nesting <= MaximumNesting);
    Path path;
    const Part whole = ParseUnion(path);
    path.levelsUp = whole.levelsUp;
    path.selectsStart = whole.selectsStart;
    path.children = whole.children;
    path.descendants = whole.descendants;
    path.last = whole.last;
    --m_nesting;
    return path;
}

Part Parser::ParseUnion(Path& path)
{
    Part all = ParseAlternative(path);
    while (Take(u"|")) {
        const Part other = ParseAlternative(path);
        // A path has one starting level for all its alternatives, so "../a | b" is refused.
        Require(other.levelsUp == all.levelsUp);
        all.selectsStart |= other.selectsStart;
        all.children |= other.children;
        all.descendants |= other.descendants;
        all.last |= other.last;
    }
    return all;
}

Part Parser::ParseAlternative(Path& path)
{
    // Stands for the root as the first part: it has no ending steps, so what follows is linked to
    // the start alone.
    const Part root { .levelsUp = Path::FromRoot, .selectsStart = true };
    Part part;
    // The longer token is tried first, since a single slash would match its beginning. A step must
    // follow either, so a slash alone is refused.
    if (Take(u"//"))
        part = Join(path, root, ParseStep(path), ELink::Descendant);
    else if (Take(u"/"))
        part = Join(path, root, ParseStep(path), ELink::Child);
    else
        part = ParseStep(path);
    while (true) {
        if (Take(u"//"))
            part = Join(path, part, ParseStep(path), ELink::Descendant);
        else if (Take(u"/"))
            part = Join(path, part, ParseStep(path), ELink::Child);
        else
            return part;
    }
}

// Links two parts so that the second is sought from what the first selects. For a/b, a is step 0
// and b is step 1: the first part ends with the set 01, so step 0 gets 10 as its children, and the
// joined part begins with 01 and ends with 10. With a//b the set 10 goes to the descendants
// instead.
Part Parser::Join(Path& path, const Part& first, const Part& second, ELink link)
{
    if (second.levelsUp != 0) {
        // Up goes only from the context.
        Require(link == ELink::Child && second.levelsUp > 0 && first.levelsUp >= 0 && first.last == 0);
        // Levels add up, so ../../a starts two levels above the context. The second part replaces
        // the first, which had no steps of its own to keep.
        Part higher = second;
        higher.levelsUp += first.levelsUp;
        return higher;
    }
    const bool isDeep = link == ELink::Descendant;
    // Refuses a dot behind a double slash, as the sets cannot say that every descendant is
    // selected.
    Require(!isDeep || !second.selectsStart);
    const StepSet children = isDeep ? 0 : second.children;
    const StepSet descendants = second.descendants | (isDeep ? second.children : 0);
    for (std::size_t i = 0; i < path.steps.size(); ++i) {
        if ((first.last >> i & 1) != 0) {
            path.steps[i].children |= children;
            path.steps[i].descendants |= descendants;
        }
    }
    Part joined = first;
    // If the first part may select its own start, as in ./a or from the root, the second part's
    // beginnings are also beginnings of the whole.
    if (first.selectsStart) {
        joined.children |= children;
        joined.descendants |= descendants;
    }
    joined.selectsStart = first.selectsStart && second.selectsStart;
    // A second part that may stay where it is leaves the first one's ends standing: a/. still ends
    // with a.
    joined.last = second.last | (second.selectsStart ? first.last : 0);
    return joined;
}

Part Parser::ParseStep(Path& path)
{
    if (Take(u"(")) {
        Require(++m_nesting <= MaximumNesting);
        const Part group = ParseUnion(path);
        Require(Take(u")"));
        --m_nesting;
        return group;
    }
    // Two dots are tried before one, which would match them too.
    if (Take(u".."))
        return { .levelsUp = 1, .selectsStart = true };
    if (Take(u"."))
        return { .selectsStart = true };
    return ParseNameStep(path);
}

Part Parser::ParseNameStep(Path& path)
{
    // Stays right until the step is added at the end, because paths in its brackets number their
    // steps separately.
    const std::size_t number = path.steps.size();
    Require(number < MaximumSteps);
    Step step;
    if (Take(u"@")) {
        step.type = EXmlNodeType::Attribute;
        // Lets the walk keep attribute steps apart from those for child nodes.
        path.attributes |= StepSet(1) << number;
    }
    step.name = ParseName();
    if (step.type == EXmlNodeType::Element && Take(u"(")) {
        // text() is the one name that may have parentheses. Its name then becomes the one that
        // fits everything, so the type alone decides.
        Require(m_query->names[step.name].written == u"text" && Take(u")"));
        step.type = EXmlNodeType::Text;
        m_query->names[step.name].written = u"*";
    }
    ParseBrackets(path, step);
    path.steps.push_back(std::move(step));
    return { .children = StepSet(1) << number, .last = StepSet(1) << number };
}

void Parser::ParseBrackets(Path& path, Step& step)
{
    while (Take(u"[")) {
        SkipSpace();
        if (!m_rest.empty() && m_rest[0] >= u'0' && m_rest[0] <= u'9') {
            const ParsedNumber<std::uint32_t> number = ParseUInt32(m_rest, 10);
            // Attributes are matched without counters, so they cannot have a position.
            Require(!number.isOutOfRange && step.type != EXmlNodeType::Attribute);
            m_rest.remove_prefix(number.length);
            Condition position;
            position.kind = Condition::EKind::Position;
            position.position = number.value;
            // Counters are numbered through the whole path: a[0]/b[1] uses counters 0 and 1.
            position.counter = path.positionCount++;
            step.conditions.push_back(std::move(position));
        } else {
            // All conditions of a step must hold, so [a and b] ends up the same as [a][b].
            for (Condition& condition : ParseConditions())
                step.conditions.push_back(std::move(condition));
        }
        Require(Take(u"]"));
    }
}

std::vector<Condition> Parser::ParseConditions()
{
    std::vector<Condition> conditions;
    do
        conditions.push_back(ParseCondition());
    while (TakeWord(u"and"));
    return conditions;
}

Condition Parser::ParseCondition()
{
    Condition condition;
    const std::u16string_view before = m_rest;
    if (TakeWord(u"not") && Take(u"(")) {
        Require(++m_nesting <= MaximumNesting);
        condition.kind = Condition::EKind::NotAll;
        condition.all = ParseConditions();
        Require(Take(u")"));
        --m_nesting;
        return condition;
    }
    // An element may be called not. Unless a parenthesis follows, the word is given back and read
    // as the start of a path.
    m_rest = before;
    condition.path = std::make_unique<Path>(ParsePath());
    if (Take(u"=")) {
        condition.kind = Condition::EKind::Equals;
        condition.value = ParseText();
    }
    return condition;
}

// Adds the name to the one list of the whole query, paths in conditions included, and answers its
// index there.
std::size_t Parser::ParseName()
{
    TestedName name;
    if (Take(u"*")) {
        name.written = u"*";
    } else {
        name.local = TakeWord();
        name.written = name.local;
        if (m_rest.starts_with(u':')) {
            m_rest.remove_prefix(1);
            // The word read first turns out to be the prefix, and the word after the colon takes
            // its place: fdt:dt gives the prefix fdt, the local name dt and fdt:dt as written.
            name.prefix = std::exchange(name.local, TakeWord());
            name.written = name.prefix + u":" + name.local;
            Require(!name.prefix.empty());
        }
        Require(!name.local.empty());
    }
    m_query->names.push_back(std::move(name));
    return m_query->names.size() - 1;
}

// A quote inside is written twice.
_bstr_t Parser::ParseText()
{
    SkipSpace();
    Require(!m_rest.empty() && (m_rest[0] == u'\'' || m_rest[0] == u'"'));
    const OLECHAR quote = m_rest[0];
    std::u16string text;
    while (true) {
        // Searches from 1 to pass the opening quote; a text without a closing one is refused.
        const std::size_t end = m_rest.find(quote, 1);
        Require(end != m_rest.npos);
        text += m_rest.substr(1, end - 1);
        m_rest.remove_prefix(end + 1);
        // A quote right behind the closing one means a quote in the text, and it then serves as
        // the opening one of the next round. 'it''s' gives it, then the quote, then s.
        if (!m_rest.starts_with(quote))
            return text;
        text += quote;
    }
}

// Queries with a value in them come and go, so the collection starts anew when it is full.
class QueryCollection {
public:
    std::shared_ptr<const Query> Get(const _bstr_t& text)
    {
        {
            const std::scoped_lock lock(m_mutex);
            if (const auto found = m_queries.find(text); found != m_queries.end())
                return found->second;
        }
        // Parsed outside the lock, so a long query does not hold up other threads. Two threads may
        // parse the same text at once; the first result stays in the collection and both are good
        // to use. A malformed query throws here and is not kept.
        std::shared_ptr<const Query> query = Parser(text).Parse();
        const std::scoped_lock lock(m_mutex);
        // Queries still in use survive this, since their users share the ownership.
        if (m_queries.size() >= MaximumSize)
            m_queries.clear();
        m_queries.emplace(text, query);
        return query;
    }

private:
    static constexpr std::size_t MaximumSize = 500;
    std::mutex m_mutex;
    std::unordered_map<_bstr_t, std::shared_ptr<const Query>> m_queries;
};

}

std::shared_ptr<const Query> GetQuery(const _bstr_t& text)
{
    static QueryCollection queries;
    return queries.Get(text);
}

}
