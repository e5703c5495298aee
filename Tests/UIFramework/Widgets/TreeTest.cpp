#include "UIFramework/Widgets/Tree.h"
#include "Tests/UIFramework/ShownWindow.h"

#include <gtest/gtest.h>

#include <vector>

namespace {

TEST(Tree, SelectsNothingByItselfWhenItemsGo)
{
    CShownWindow window;
    CTree tree(&window);
    std::vector<QString> selected;
    tree.onSelect = [&](QTreeWidgetItem* item) { selected.push_back(item->text(0)); };
    auto* first = new QTreeWidgetItem(&tree, { QStringLiteral("first") });
    auto* child = new QTreeWidgetItem(first, { QStringLiteral("child") });
    auto* second = new QTreeWidgetItem(&tree, { QStringLiteral("second") });
    window.Show();

    tree.Select(child);
    tree.DeleteItem(first);
    EXPECT_EQ(nullptr, tree.currentItem());
    tree.Select(second);
    tree.DeleteItem(new QTreeWidgetItem(&tree));
    EXPECT_EQ(second, tree.currentItem());
    tree.DeleteAllItems();
    EXPECT_EQ((std::vector<QString> { QStringLiteral("child"), QStringLiteral("second") }), selected);
}

}
