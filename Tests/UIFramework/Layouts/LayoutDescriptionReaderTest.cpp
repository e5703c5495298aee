/*
 * Feeds layout descriptions to a test control and checks the navigation tree and the pages that
 * result. Each test reads several descriptions into the same controller, so what a read keeps,
 * replaces or ignores depends on the reads before it.
 */
#include "UIFramework/Layouts/LayoutDescriptionReader.h"
#include "Tests/UIFramework/Window/TestControl.h"
#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Widgets/EntryBox.h"

#include <gtest/gtest.h>

#include <QTreeWidgetItem>

#include <stdexcept>

namespace {

class LayoutDescriptionReader : public testing::Test {
protected:
    LayoutDescriptionReader()
    {
        test.Init();
        test.Show();
    }

    void Read(const _bstr_t& content)
    {
        ReadLayoutDescription(u"<UILayoutDescription>" + content + u"</UILayoutDescription>", controller);
    }
    qsizetype CountEntries(std::int32_t viewId) const
    {
        // Searches at all depths below the page. The view must exist, as its pointer is used
        // unchecked.
        return controller.GetView(viewId)->GetPage().findChildren<QLineEdit*>().size();
    }

    CTestControl test;
    // Must stay below test, because members are initialised in the order of their declaration.
    CUIController& controller = test.GetController();
};

const _bstr_t Tree
    = u"<NavigationArea><Entry label='Device' assignedApplicationViewId='1'><Entry label='Valve' tag='v' "
      u"assignedApplicationViewId='2'/></Entry><Entry label='Nothing'/></NavigationArea>";

TEST_F(LayoutDescriptionReader, KeepsTheSelectionWhenTheTreeIsBuiltAgain)
{
    INavigationArea& tree = *controller.GetNavigationArea();
    Read(Tree);
    EXPECT_EQ(1, controller.GetActiveViewId());
    SNavigationEntry* valve = tree.FindEntryByTag(QStringLiteral("v"));
    ASSERT_NE(nullptr, valve);
    EXPECT_EQ(QStringLiteral("Device"), valve->item->parent()->text(0));
    EXPECT_NE(nullptr, tree.FindItemByViewId(0)) << "without a page of its own";

    // Selects the second view, as the first read had activated view 1; only then does the next
    // read show that the selection is kept.
    tree.SelectView(2);
    Read(Tree);
    EXPECT_EQ(2, tree.GetItemData(tree.GetSelectedItem())->viewId);
    // Neither an empty area nor a description that is cut off removes the existing tree.
    Read(u"<NavigationArea/>");
    ReadLayoutDescription(u"<UILayoutDescription", controller);
    EXPECT_NE(nullptr, tree.FindItemByViewId(2));
    // Hiding takes the value 1; the word true has no effect.
    Read(u"<NavigationArea hide='true'/>");
    EXPECT_FALSE(controller.IsNavigationAreaHidden());
    Read(u"<NavigationArea hide='1'/>");
    EXPECT_TRUE(controller.IsNavigationAreaHidden());
}

TEST_F(LayoutDescriptionReader, ReplacesPagesAndSkipsWhatIsNoField)
{
    Read(u"<ApplicationArea><GenericView viewId='5'><FdtTextControl/></GenericView></ApplicationArea>");
    controller.ActivateView(5);
    // Three entries remain: the two without a number and the first one with number 3. The text,
    // the name in the wrong case, the missing image and the second number 3 add none.
    Read(u"<ApplicationArea><!-- new --><GenericView viewId='5'>text<FdtTextControl/><FdtTextControl/><fdtTextControl/>"
         u"<FdtImageControl imagePath='/no/such.png'/><FdtTextControl controlId='3'/><FdtTextControl controlId='3'/>"
         u"</GenericView><TabbedContainer viewId='6'/></ApplicationArea>");
    EXPECT_EQ(3, CountEntries(5)) << "of two with one number the first stays";
    EXPECT_EQ(nullptr, controller.GetView(6));

    // A faulty page is not half there; the one before it is.
    EXPECT_THROW(Read(u"<ApplicationArea><GenericView viewId='7'/><GenericView viewId='8'><FdtTextControl "
                      u"groupType='x'/></GenericView></ApplicationArea>"),
        std::exception);
    EXPECT_NE(nullptr, controller.GetView(7));
    EXPECT_EQ(nullptr, controller.GetView(8));
}

}
