/*
 * Arranges plain boxes with layout managers found by name and compares the resulting corners, page
 * extent and divider. The fixture collects the boxes in order, and Arrange moves them in place, so
 * a second call starts from the positions of the first.
 */
#include "UIFramework/Layouts/LayoutManagers.h"

#include <gtest/gtest.h>

#include <list>
#include <sstream>

namespace {

struct CBox final : ILayoutItem {
    QRect place;

    QSize GetSize() const override { return place.size(); }
    QPoint GetPosition() const override { return place.topLeft(); }
    void MoveTo(const QPoint& corner) override { place.moveTopLeft(corner); }
};

class LayoutManagers : public testing::Test {
protected:
    CBox& Add(int width, int height, int group = 0)
    {
        CBox& box = boxes.emplace_back();
        // Starts at a corner no layout assigns, so an item left alone is recognised by 1,2.
        box.place = QRect(1, 2, width, height);
        box.SetLayoutHint(group);
        items.push_back(&box);
        return box;
    }
    // The corners of the items, and the extent of the page.
    std::string Arrange(const char* name)
    {
        const SArrangement arrangement = FindLayoutManager(QString::fromLatin1(name))(items);
        std::ostringstream text;
        for (const CBox& box : boxes)
            text << box.place.x() << ',' << box.place.y() << ' ';
        text << arrangement.extent.width() << 'x' << arrangement.extent.height();
        divider = arrangement.divider;
        return text.str();
    }

    // A list, because items holds pointers to the boxes and a list does not move its elements when
    // it grows.
    std::list<CBox> boxes;
    std::vector<ILayoutItem*> items;
    QRect divider;
};

TEST_F(LayoutManagers, PutGroupsIntoOneRow)
{
    EXPECT_EQ("22x8", Arrange("SingleColumnLayout"));
    Add(100, 20, 3);
    Add(50, 30, 3);
    Add(10, 10);
    Add(0, 0); // hidden
    Add(10, 10, 3);
    // The second box starts at 22 + 100 + 22 = 144, and the next row at 20 + 30 + 8 = 58, below
    // the taller one. The last box has group 3 again but gets its own row, since others stand
    // between. The empty box keeps its place and takes no room.
    EXPECT_EQ("22,20 144,20 22,58 1,2 22,76 194x86", Arrange("SingleColumnLayout"));
    EXPECT_EQ("22,20 144,20 22,58 1,2 22,76 194x86", Arrange("SingleColumnLayout")) << "again";
}

TEST_F(LayoutManagers, PutColumnsBesideEachOther)
{
    Add(100, 20);
    CBox& right = Add(50, 30);
    right.SetColumn(1);
    right.SetNewRow(false);
    Add(80, 10);
    // Both columns share the row height: 20 + 30 + 8 = 58. The extent is 210 + 50 by 58 + 10.
    EXPECT_EQ("22,20 210,20 22,58 260x68", Arrange("DoubleColumnLayout"));
    EXPECT_EQ(QRect(166, 20, 1, 56), divider);
}

TEST_F(LayoutManagers, LeaveTheOthersWhereTheyAre)
{
    Add(300, 400);
    EXPECT_EQ("1,2 301x402", Arrange("DummyLayout"));
    EXPECT_EQ(nullptr, FindLayoutManager(QStringLiteral("dummyLayout")));
}

}
