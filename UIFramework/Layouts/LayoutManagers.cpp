/*
 * Works out where the fields of a page go and how much room they need. FindLayoutManager turns a
 * name into one of three functions with the same signature. The two that arrange in columns ask
 * each item for its size, move it and grow the extent through Include; the third only measures.
 * Nothing is kept between calls, so a page can be arranged again when its fields change size.
 */
#include "UIFramework/Layouts/LayoutManagers.h"

#include <algorithm>

namespace {

constexpr int Left = 22;
constexpr int Top = 20;
constexpr int RowGap = 8;
constexpr int ColumnGap = 110;

void Include(QSize& extent, const QRect& place)
{
    extent = extent.expandedTo({ place.x() + place.width(), place.y() + place.height() });
}

}

SArrangement ArrangeSingleColumn(const std::vector<ILayoutItem*>& items)
{
    SArrangement arrangement { .extent = { Left, RowGap }, .divider = {} };
    QRect row(Left, Top, 0, 0); // as far as it is filled
    std::int32_t group = 0;
    for (ILayoutItem* item : items) {
        const QSize size = item->GetSize();
        // Skipped before the group is noted, so an item without size between two neighbours of a
        // group does not part them.
        if (size.isEmpty())
            continue;
        const bool isBeside = group != 0 && item->GetLayoutHint() == group;
        if (isBeside)
            row.setWidth(row.width() + Left);
        else if (row.height() > 0)
            row = QRect(Left, row.y() + row.height() + RowGap, 0, 0);
        // With a first field 100 wide, the row starts at 22 and is 100 + 22 wide by now, so its
        // neighbour goes to x = 144.
        const QPoint corner(row.x() + row.width(), row.y());
        item->MoveTo(corner);
        Include(arrangement.extent, QRect(corner, size));
        row.setSize({ row.width() + size.width(), std::max(row.height(), size.height()) });
        group = item->GetLayoutHint();
    }
    return arrangement;
}

SArrangement ArrangeDoubleColumn(const std::vector<ILayoutItem*>& items)
{
    int firstWidth = 0;
    // The widest left item must be known before the first right one can be placed.
    for (const ILayoutItem* item : items) {
        if (item->GetColumn() == 0)
            firstWidth = std::max(firstWidth, item->GetSize().width());
    }
    SArrangement arrangement { .extent = { Left, RowGap }, .divider = {} };
    int tops[] = { Top, Top };
    for (ILayoutItem* item : items) {
        const QSize size = item->GetSize();
        if (size.isEmpty())
            continue;
        if (item->IsNewRow())
            tops[0] = tops[1] = std::max(tops[0], tops[1]);
        const bool isRight = item->GetColumn() != 0;
        const QPoint corner(isRight ? firstWidth + ColumnGap : Left, tops[isRight]);
        item->MoveTo(corner);
        Include(arrangement.extent, QRect(corner, size));
        tops[isRight] += size.height() + RowGap;
    }
    // Half way between the columns: a left one 200 wide ends at 222, the line stands at 266 and
    // the right one starts at 310.
    arrangement.divider = QRect(firstWidth + 66, Top, 1, std::max(tops[0], tops[1]) - Top);
    return arrangement;
}

SArrangement ArrangeAsPlaced(const std::vector<ILayoutItem*>& items)
{
    SArrangement arrangement { .extent = { 0, 0 }, .divider = {} };
    for (const ILayoutItem* item : items)
        Include(arrangement.extent, QRect(item->GetPosition(), item->GetSize()));
    return arrangement;
}

LayoutManager FindLayoutManager(const QString& name)
{
    return name == u"SingleColumnLayout" ? ArrangeSingleColumn
        : name == u"DoubleColumnLayout"  ? ArrangeDoubleColumn
        : name == u"DummyLayout"         ? ArrangeAsPlaced
                                         : nullptr;
}
