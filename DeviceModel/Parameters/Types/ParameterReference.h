#pragma once

#include <cstdint>
#include <span>

class CParameterBase;
class IVirtualMemory;

// One step of a path into collections and index arrays.
struct IndexReference {
    std::int32_t value = -1; // the index, or the identifier of the parameter whose value is the index
    bool namesParameter = false; // -1 is an index all the same
};

// Resolved anew on each use, so that an index follows its parameter's value. A missing parameter is thrown.
std::int32_t ResolveIndex(const IVirtualMemory& store, const IndexReference& reference);

// The single value that the path leads to, or where the path ended before. Null when the store lacks the first
// parameter; a step that leads nowhere is thrown.
CParameterBase* ResolveParameterReference(
    const IVirtualMemory& store, std::uint32_t identifier, std::span<const IndexReference> path);
