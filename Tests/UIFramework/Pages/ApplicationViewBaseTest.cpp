/*
 * Tests how a view hands data to its fields, reports their state, scrolls and asks for help. Fake
 * fields are owned by the view while the tests keep references to them, and a fake controller
 * records what the view tells it. The scrolling test puts the view into a real window, because the
 * focus moves there as it does for a user.
 */
#include "Tests/UIFramework/Control/FakeController.h"
#include "Tests/UIFramework/ShownWindow.h"
#include "UIFramework/Widgets/Button.h"

#include <QApplication>
#include <QScrollBar>
#include <QTest>

#include <gtest/gtest.h>

namespace {

struct CFakeField : IFdtControl {
    CFakeField(std::int32_t number, const QString& itsTag)
        : id(number)
        , tag(itsTag)
    {
    }

    QSize GetSize() const override { return {}; }
    QPoint GetPosition() const override { return {}; }
    void MoveTo(const QPoint&) override { }
    std::int32_t GetControlId() const override { return id; }
    const QString& GetTag() const override { return tag; }
    void SetLabel(const QString&) override { }
    void UpdateFromControlData(const IXMLDOMNodePtr& controlData) override
    {
        // A node without the attribute makes this line fail, which is how a test gets a field that
        // cannot take its data.
        value = controlData->selectSingleNode(u"@value")->text();
    }
    EDataState GetDataState() const override { return state; }
    void ApplyEditability() override { }

    std::int32_t id;
    QString tag;
    _bstr_t value;
    EDataState state = EDataState::Normal;
};

struct ApplicationViewBase : testing::Test {
    CFakeField& Add(std::int32_t id, const QString& tag)
    {
        auto field = std::make_unique<CFakeField>(id, tag);
        // Taken before the move, which leaves the pointer empty. It holds as long as the view
        // keeps the field.
        auto& added = *field;
        EXPECT_TRUE(view.AddControl(std::move(field)));
        return added;
    }

    // Stands before the view, which is built with it and must be destroyed first.
    CFakeController controller;
    CApplicationViewBase view { 1502, controller };
};

TEST_F(ApplicationViewBase, GivesEachFieldItsData)
{
    auto& broken = Add(1, QStringLiteral("a'b"));
    auto& good = Add(2, QStringLiteral("c"));
    // The apostrophe in the tag would end a string in single quotes too early, so this tag stands
    // in double quotes.
    view.UpdateControlData(u"<Data><ControlData tag=\"a'b\"/><ControlData tag='c' value='7'/></Data>");
    EXPECT_EQ(u"", broken.value);
    EXPECT_EQ(u"7", good.value) << "the failure of one field stopped the next";
    // Text that is not XML leaves the values as they were.
    view.UpdateControlData(u"no document");
    EXPECT_EQ(u"7", good.value);
    EXPECT_NE(std::u16string_view::npos, view.GetListOfControls().View().find(u"id=\"1502\""));
    auto second = std::unique_ptr<IFdtControl>(std::make_unique<CFakeField>(2, QString()));
    // The number 2 is taken. The refused field stays with the caller, so the pointer still holds
    // it.
    EXPECT_FALSE(view.AddControl(std::move(second)));
    EXPECT_NE(nullptr, second);
}

TEST_F(ApplicationViewBase, TellsItsStateOnceForEachChange)
{
    auto& field = Add(1, {});
    // The field starts as Normal and each state differs from the one before it, so every entry is
    // a change.
    const std::pair<EDataState, std::int32_t> cases[] = { { EDataState::Modified, 3 }, { EDataState::Refreshing, 2 },
        { EDataState::NotAvailable, 1 }, { EDataState::Error, 4 }, { EDataState::Normal, 0 } };
    for (const auto& [state, shown] : cases) {
        field.state = state;
        view.UpdateViewState();
        // The second call finds the same state and must stay silent: ten calls, five messages.
        view.UpdateViewState();
        EXPECT_EQ(shown, view.GetState());
    }
    EXPECT_EQ(5u, controller.changedViews.size());
}

// A button that turns grey when it is pressed must not move the others away from under the mouse.
TEST_F(ApplicationViewBase, ScrollsOnlyWithTheUser)
{
    CShownWindow window;
    view.setParent(&window);
    view.resize(window.size());
    view.GetPage().setMinimumHeight(2000);
    std::vector<CButton*> buttons;
    for (const int place : { 0, 10, 1900 }) {
        buttons.push_back(new CButton(&view.GetPage()));
        buttons.back()->move(0, place);
    }
    window.Show();
    buttons[1]->setFocus();
    // Disabling the button that has the focus passes the focus on to the one at 1900, far below
    // the window's 300 pixels, and the page must still stay at 0.
    buttons[1]->setEnabled(false);
    EXPECT_TRUE(buttons[2]->hasFocus());
    EXPECT_EQ(0, view.verticalScrollBar()->value());
    buttons[0]->setFocus();
    // Tab skips the disabled button and reaches the same one at 1900. This time the user moved, so
    // the page follows.
    QTest::keyClick(buttons[0], Qt::Key_Tab);
    EXPECT_TRUE(buttons[2]->hasFocus());
    EXPECT_LT(0, view.verticalScrollBar()->value());
    // The view is a member of the fixture. If it were still a child of the window, the window
    // would delete it at the end of this test.
    view.setParent(nullptr);
}

TEST_F(ApplicationViewBase, AsksForItsOwnHelp)
{
    QTest::keyClick(&view, Qt::Key_F1);
    EXPECT_EQ(std::vector<std::int32_t> { 1502 }, controller.helpRequests);
}

}
