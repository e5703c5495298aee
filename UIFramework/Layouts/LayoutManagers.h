#pragma once

#include "UIFramework/Control/LayoutItem.h"

#include <QRect>
#include <QString>

#include <vector>

// Where the fields of a page go, in their order. Those without a size take no room.
struct SArrangement {
    QSize extent; // of the page
    QRect divider; // between two columns; empty: there is none
};
using LayoutManager = SArrangement (*)(const std::vector<ILayoutItem*>& items);

// Below each other; neighbours of one group share a row.
SArrangement ArrangeSingleColumn(const std::vector<ILayoutItem*>& items);
// Column 0 at the left, the others at the right. An item that starts a new row stands below all before it.
SArrangement ArrangeDoubleColumn(const std::vector<ILayoutItem*>& items);
// Leaves them where they are.
SArrangement ArrangeAsPlaced(const std::vector<ILayoutItem*>& items);

// By its name in layouts: "SingleColumnLayout", "DoubleColumnLayout", "DummyLayout". Null for others.
LayoutManager FindLayoutManager(const QString& name);
