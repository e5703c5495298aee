#pragma once

#include "Platform/Text/Types.h"

#include <cstdint>
#include <initializer_list>
#include <span>

enum class EMenuElement { Parameters, ReadOnlyParameter, MethodButton, Caption, TablePoints };

// What a page shows, one below the other.
struct SMenuElement {
    constexpr SMenuElement(std::uint32_t shownParameterId)
        : parameterId(shownParameterId)
    {
    }
    constexpr SMenuElement(
        EMenuElement elementKind, std::uint32_t firstParameterId = 0, std::uint32_t parameterCount = 1)
        : kind(elementKind)
        , parameterId(firstParameterId)
        , count(parameterCount)
    {
    }

    EMenuElement kind = EMenuElement::Parameters;
    std::uint32_t parameterId = 0;
    std::uint32_t count = 1; // of parameters that follow each other
    const OLECHAR* method = nullptr;
};

// An entry of a navigation tree, and its page. Those below it follow, one level deeper.
struct SMenuRow {
    std::int32_t level = 0;
    std::int32_t id = 0;
    const OLECHAR* name = nullptr;
    const OLECHAR* label = nullptr; // its text key; the name and "_Label" without one
    std::initializer_list<SMenuElement> elements = {};
};

// The navigation tree of one control.
struct SMenuTree {
    const OLECHAR* progId;
    const OLECHAR* namePrefix;
    std::span<const SMenuRow> rows;
};

std::span<const SMenuTree> GetMenuTables();
