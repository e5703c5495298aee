#pragma once

#include "UIFramework/Pages/ApplicationViewBase.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <span>

// What the tree and the header of a page show, from its row in the table of a control.
struct SPageEntry {
    std::int32_t viewId;
    std::int32_t parent; // to which Back leads; 0: no way back. Stands before it in the table
    const char* label = nullptr; // in the tree, in English; also the key of its translation. Null: not in the tree
    const char* backTip = ""; // the key of what Back tells on the pages below
    const char* title = nullptr; // in capitals; null: the label

    const char* GetTitle() const { return title != nullptr ? title : label; }
};

// The row of a page; nothing when the table has none.
template <class Row> std::optional<Row> FindPage(std::span<const Row> pages, std::int32_t viewId)
{
    const auto page = std::ranges::find(pages, viewId, &Row::viewId);
    return page != pages.end() ? std::optional(*page) : std::nullopt;
}

// For a row: makes a page of this class, with the content that several pages of the class differ in.
template <class View, const auto&... Content, class Context>
std::unique_ptr<CApplicationViewBase> MakeView(std::int32_t viewId, const Context& context)
{
    return std::make_unique<View>(viewId, context, Content...);
}
