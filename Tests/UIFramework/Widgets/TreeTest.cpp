/*
 * Checks which selections the tree reports when items are deleted, and paints a small tree with
 * two buttons for people to judge. The handler copies the text of an item at once, since the tests
 * delete items before they compare.
 */
#include "UIFramework/Widgets/Tree.h"
#include "Tests/UIFramework/Picture.h"
#include "Tests/UIFramework/ShownWindow.h"
#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Widgets/Button.h"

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
    // The selected child goes with its parent. The tree must not move on to a neighbour, as Qt's
    // own would.
    tree.DeleteItem(first);
    EXPECT_EQ(nullptr, tree.currentItem());
    tree.Select(second);
    // Deleting an item that is not selected leaves the selection alone.
    tree.DeleteItem(new QTreeWidgetItem(&tree));
    EXPECT_EQ(second, tree.currentItem());
    tree.DeleteAllItems();
    // The two calls of Select() were told and the deletions were not.
    EXPECT_EQ((std::vector<QString> { QStringLiteral("child"), QStringLiteral("second") }), selected);
}

TEST(Tree, LooksAsItShould)
{
    CShownWindow window;
    SetLookProperty(window, "kind", QStringLiteral("band"));
    CTree tree(&window);
    tree.setGeometry(0, 0, 235, 120);
    auto* root = new QTreeWidgetItem(&tree, { QStringLiteral("Y6 PA Online") });
    auto* group = new QTreeWidgetItem(root, { QStringLiteral("Information") });
    auto* page = new QTreeWidgetItem(group, { QStringLiteral("Actuator") });
    page->setIcon(0, CSharedIcons::GetIcon(CSharedIcons::Changed));
    new QTreeWidgetItem(new QTreeWidgetItem(root, { QStringLiteral("Wizards") }), { QStringLiteral("Failure Mode") });
    // The branch of the selected page has to be open for the page to be seen. "Wizards" stays
    // closed, so the picture holds both kinds of branch.
    root->setExpanded(true);
    group->setExpanded(true);
    CButton read(&window, QStringLiteral("Read"));
    CButton apply(&window, QStringLiteral("Apply"));
    apply.SetMain(true);
    read.setGeometry(10, 140, 100, 28);
    apply.setGeometry(120, 140, 100, 28);
    window.resize(235, 180);
    window.Show();
    tree.Select(page);
    // Gives the picture the selection as it looks with the focus, which needs the window to be
    // active already.
    tree.setFocus();
    SavePicture(window, QStringLiteral("tree"));
}

}
