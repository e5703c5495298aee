#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Node.h"

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

// The query dialect: paths of names, "*", "@", "text()", "." and leading "..", unions and groups as a step, and in
// brackets a position from 0 or paths, alone or compared with a text, joined by "and" and turned round by "not()".
namespace Platform::Xml {

struct Path;

struct Condition {
    enum class EKind { Position, Exists, Equals, NotAll };

    EKind kind = EKind::Exists;
    std::uint32_t position = 0;
    std::size_t counter = 0; // which of the path's positions this one is
    std::unique_ptr<Path> path;
    _bstr_t value;
    std::vector<Condition> all;
};

// Steps are numbered across all alternatives of a path; a set of steps is a set of bits.
using StepSet = std::uint64_t;

struct Step {
    EXmlNodeType type = EXmlNodeType::Element;
    std::size_t name = 0; // in the query's names
    std::vector<Condition> conditions;
    StepSet children = 0; // the steps that go on at the children and attributes of what this one selects
    StepSet descendants = 0; // and those that go on at any depth below
};

// A tree walk carries the sets of steps that a node may satisfy from its ancestors; that needs one pass, and finds the
// nodes in document order and once each.
struct Path {
    static constexpr int FromRoot = -1;

    int levelsUp = 0; // from the context to where it starts, or FromRoot
    bool selectsStart = false;
    StepSet children = 0;
    StepSet descendants = 0;
    StepSet last = 0;
    StepSet attributes = 0; // the steps that select attributes
    std::size_t positionCount = 0;
    std::vector<Step> steps;
};

struct TestedName {
    _bstr_t written; // "*" for any name
    _bstr_t prefix;
    _bstr_t local;
};

struct Query {
    std::vector<TestedName> names;
    Path path;
};

// The same text gives the same query again as long as it is in use; throws _com_error when it is malformed.
std::shared_ptr<const Query> GetQuery(const _bstr_t& text);

}
