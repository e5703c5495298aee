/*
 * Checks the areas around the page in a control's window: status line, toolbar, action buttons,
 * identification and navigation tree. The fixture starts a test control, drives it through
 * notifications, direct calls and simulated input, and reads the outcome from the widgets or from
 * a log of actions and help requests. Time comes from the controller's own clock, so delays are
 * tested without waiting. The navigation tests add a small tree that their fixture builds first.
 */
#include "Tests/UIFramework/FindAll.h"
#include "Tests/UIFramework/Window/TestControl.h"
#include "UIFramework/Areas/ActionArea.h"
#include "UIFramework/Areas/IdentificationArea.h"
#include "UIFramework/Areas/NavigationArea.h"
#include "UIFramework/Areas/StatusArea.h"
#include "UIFramework/Areas/ToolbarArea.h"
#include "UIFramework/Display/Picture.h"
#include "UIFramework/Display/SharedIcon.h"
#include "UIFramework/Widgets/Button.h"

#include <QDesktopServices>
#include <QLabel>
#include <QMenu>
#include <QTest>
#include <QTextBrowser>
#include <QToolButton>
#include <QToolTip>

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct Areas : testing::Test, CTestControl {
    // Runs before the members of a derived fixture are made, which therefore can use the window in
    // their initializers.
    Areas() { Init(); }
    // Removed pages write into the log of this test when they go.
    ~Areas() override { QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); }

    // The icons of the status line that are not empty, with their tips or the texts behind them.
    std::vector<std::string> GetStatus()
    {
        // An entry is the icon's number, a space and the text, as in "5 Connected". An icon that
        // shows InStep and has no text is skipped, so the position of later entries depends on
        // what is shown.
        std::vector<std::string> status;
        for (const auto* icon : FindAll<CSharedIcon>(*GetWindow().statusArea)) {
            const auto* text = icon->parentWidget()->findChild<QLabel*>();
            const QString read = text != nullptr ? text->text() : icon->toolTip();
            if (icon->GetIcon() != CSharedIcons::InStep || !read.isEmpty())
                status.push_back(std::to_string(icon->GetIcon()) + " " + read.toStdString());
        }
        return status;
    }
    void NotifyStatus(const _bstr_t& attributes)
    {
        // Expects success; a test of a refused notification has to call Notify itself.
        EXPECT_EQ(S_OK, Notify(ControlUpdate::StatusChanged, u"<DTMInfo " + attributes + u"/>"));
    }
};

TEST_F(Areas, ShowTheStatesOfTheDtm)
{
    EXPECT_THAT(GetStatus(), ElementsAre("5 Connected", "34 Default"));
    // An expected text that ends in a space stands for an icon without a text. An empty state
    // counts as disconnected.
    const std::pair<const char16_t*, const char*> states[] = { { u"GoingOnline", "4 " }, { u"GoingOffline", "3 " },
        { u"Aborted", "1 " }, { u"Configured", "2 Disconnected" }, { u"", "2 Disconnected" } };
    for (const auto& [state, expected] : states) {
        NotifyStatus(_bstr_t(u"state='") + state + u"'");
        EXPECT_EQ(expected, GetStatus()[0]);
    }
    // This message has no state attribute, and the connection still reads Disconnected below.
    NotifyStatus(u"dataSetState='invalidModified' modifiedInDevice='1'");
    IStatusArea& status = *GetWindow().statusArea;
    status.SetLockState(IStatusArea::ELock::DeviceLocked);
    status.SetDirectMode(true);
    status.SetDeviceStatus(IStatusArea::EDevice::Maintenance);
    EXPECT_THAT(GetStatus(),
        ElementsAre("2 Disconnected", "9 Device locked", "30 InvalidModified", "37 Data modified in device",
            "15 Direct mode", "11 Maintenance required"));
    // The value is no boolean, so the whole notification is refused.
    EXPECT_EQ(E_FAIL, Notify(ControlUpdate::StatusChanged, u"<DTMInfo modifiedInDevice='maybe'/>"));
}

TEST_F(Areas, ShowAShortExchangeWithoutFlicker)
{
    const std::string exchanging = "16 Communication with device is in progress";
    // Moves the clock and reads the entry after the connection, which is where the exchange
    // appears.
    const auto advance = [&](int milliseconds) {
        GetController().GetClock().Advance(std::chrono::milliseconds(milliseconds));
        return GetStatus()[1];
    };
    NotifyStatus(u"isCommunicating='1'");
    // Ending the exchange hides its icon only after a delay: it is still there after 90
    // milliseconds and gone after 100. A new start within that time must cancel the hiding, or the
    // icon would vanish during the following 500.
    NotifyStatus(u"isCommunicating='0'");
    EXPECT_EQ(exchanging, advance(90));
    NotifyStatus(u"isCommunicating='1'");
    EXPECT_EQ(exchanging, advance(500));
    NotifyStatus(u"isCommunicating='0'");
    EXPECT_NE(exchanging, advance(100));
}

TEST_F(Areas, TurnClicksIntoActions)
{
    using enum IToolbarArea::EButton;
    CToolbarArea& toolbar = *GetWindow().toolbarArea;
    const QIcon icon = CSharedIcons::GetIcon(CSharedIcons::Help);
    toolbar.AddButtonIcon(10, icon, Checked, QString(300, u'x'));
    toolbar.AddButtonIcon(11, icon, Push, QStringLiteral("Print"));
    // Without a usable picture no button appears, neither for an empty icon nor for a file that
    // can't be read. Two of the four calls therefore count.
    toolbar.AddButtonIcon(12, QIcon(), Push, QStringLiteral("No picture"));
    toolbar.AddButtonBitmapFile(13, u"\\no\\such.bmp", Push, {});
    const auto buttons = toolbar.findChildren<QToolButton*>();
    ASSERT_EQ(2, buttons.size());
    buttons[0]->click();
    buttons[0]->click();
    buttons[1]->click();
    // A checked button reports its new state, 1 or 0, and a push button reports 2.
    EXPECT_THAT(TakeLog(), ElementsAre("action 10 1", "action 10 0", "action 11 2"));
    // Tips are cut after 255 characters.
    EXPECT_EQ(QString(255, u'x') + QStringLiteral("..."), buttons[0]->toolTip());
    toolbar.EnableButton(11, false);
    // The tip of a disabled button gives way to this notice, and the original has to be kept for
    // the time it is enabled again.
    EXPECT_EQ(QStringLiteral("This button is currently disabled!"), buttons[1]->toolTip());
    toolbar.EnableButton(11, true);
    EXPECT_EQ(QStringLiteral("Print"), buttons[1]->toolTip());

    // A button that its own click replaces.
    model->onAction = [&](CActionEvent&) {
        // The button is deleted while its own click is still being handled, so the object has to
        // outlive this call.
        toolbar.DeleteButton(11);
        toolbar.AddButtonIcon(11, icon, Push, QStringLiteral("Print again"));
    };
    // The pointer is good for this last click only; afterwards the number 11 belongs to the new
    // button.
    buttons[1]->click();
    EXPECT_TRUE(toolbar.DeleteButton(11));
    EXPECT_FALSE(toolbar.DeleteButton(11));
}

TEST_F(Areas, LineUpTheButtonsBelowThePage)
{
    CActionArea& actions = *GetWindow().actionArea;
    for (const int id : { 300, 400, 500, 600 })
        EXPECT_TRUE(actions.AddButton(id, QString::number(id), IActionArea::EAlignment::Right));
    // A number can be used once, even with another alignment.
    EXPECT_FALSE(actions.AddButton(300, {}, IActionArea::EAlignment::Left));
    EXPECT_TRUE(actions.AddButton(100, QStringLiteral("100"), IActionArea::EAlignment::Left));
    // The buttons get their places only when the window is laid out.
    Show();
    std::map<int, QString> places;
    for (const auto* button : FindAll<CButton>(actions))
        places[button->x()] = button->text();
    // Buttons on the right keep the order in which they were added and end at the right edge, 110
    // pixels apart. The left one starts at 10 although it was added last.
    const std::map<int, QString> expected { { 10, QStringLiteral("100") }, { 500, QStringLiteral("300") },
        { 610, QStringLiteral("400") }, { 720, QStringLiteral("500") }, { 830, QStringLiteral("600") } };
    EXPECT_EQ(expected, places);
    EXPECT_FALSE(actions.EnableButton(999, true));
    EXPECT_FALSE(actions.SetCaptionBitmap(u"\\no\\such.bmp"));
    FindAll<CButton>(actions)[0]->click();
    QTest::keyClick(FindAll<CButton>(actions)[0], Qt::Key_F1);
    QTest::keyClick(GetWindow().navigationArea, Qt::Key_F1);
    // The help requests carry negative numbers for the areas: -1 for the action buttons and -2 for
    // the tree.
    EXPECT_THAT(TakeLog(), ElementsAre("action 300 2", "help -1", "help -2"));
}

TEST_F(Areas, OpenWebPagesAlone)
{
    CIdentificationArea& area = *GetWindow().identificationArea;
    bool hasHand = false;
    const auto click = [&](const char* link) {
        QPixmap logo(10, 200);
        logo.fill(Qt::black);
        area.SetLinkImage(logo, QString::fromLatin1(link));
        auto* picture = FindAll<CPicture>(area)[1];
        // The picture is shrunk to the height of 63 with its proportions kept: 10 * 63 / 200 is
        // 3.15, so 3 pixels wide.
        EXPECT_EQ(QSize(3, 63), picture->size()) << "higher than the area";
        hasHand = picture->cursor().shape() == Qt::PointingHandCursor;
        QTextBrowser opened; // its slot takes an address
        // Catches the address in place of a real browser. The handlers for file and ftp are there
        // to notice a link that should not have been opened.
        for (const char* scheme : { "http", "https", "file", "ftp" })
            QDesktopServices::setUrlHandler(QString::fromLatin1(scheme), &opened, "setSource");
        QTest::mouseClick(picture, Qt::LeftButton);
        // Must happen before opened is destroyed at the end of this call, as the handlers point to
        // it.
        for (const char* scheme : { "http", "https", "file", "ftp" })
            QDesktopServices::unsetUrlHandler(QString::fromLatin1(scheme));
        return opened.source().toString().toStdString();
    };
    EXPECT_EQ("https://example.com/a?b=c", click("https://example.com/a?b=c"));
    EXPECT_TRUE(hasHand);
    // Only web addresses with a host may open. The rest must do nothing and also not show the
    // hand.
    for (const char* link : { "", "file:///usr/bin/env", "/usr/bin/env", "ftp://example.com", "http:", "calc.exe" })
        EXPECT_TRUE(click(link).empty() && !hasHand) << link;
    NotifyStatus(u"isPrivateDialogEnabled='0'");
    // The same kind of link that worked above is dead while private dialogs are disabled.
    EXPECT_EQ("", click("https://example.com/"));
}

// Builds Device with the children Group and Other, and Leaf below Group. The members must stay in
// this order, since each entry is made from the ones before it. leaf and other refer to entries of
// the tree and end with them.
struct NavigationArea : Areas {
    CNavigationArea& tree = *GetWindow().navigationArea;
    QTreeWidgetItem* top = tree.AddEntry(1, QStringLiteral("Device"), nullptr).item;
    QTreeWidgetItem* group = tree.AddEntry(2, QStringLiteral("Group"), top).item;
    SNavigationEntry& leaf = tree.AddEntry(3, QStringLiteral("Leaf"), group);
    SNavigationEntry& other = tree.AddEntry(4, QStringLiteral("Other"), top);

    // In the order Device, Group, Leaf, Other.
    std::vector<std::int32_t> GetStates()
    {
        return { tree.GetItemData(top)->state, tree.GetItemData(group)->state, leaf.state, other.state };
    }
};

TEST_F(NavigationArea, RaisesTheStateOfAPageToItsAncestors)
{
    for (const int id : { 3, 4 })
        GetController().ActivateView(id);
    GetController().GetView(3)->SetState(EDataState::Modified);
    // The tree doesn't follow the pages until its mode says so.
    EXPECT_EQ(0u, tree.GetMaxState());
    EXPECT_TRUE(leaf.item->icon(0).isNull());
    tree.SetMode(INavigationArea::EMode::OfPages);
    // Switching the mode picks up a state that was set before.
    EXPECT_THAT(GetStates(), ElementsAre(3, 3, 3, 0));
    EXPECT_FALSE(leaf.item->icon(0).isNull());
    GetController().GetView(4)->SetState(EDataState::Error);
    // An ancestor shows the highest state below it: Device takes 4 from Other, while Group only
    // sees the 3 of Leaf.
    EXPECT_THAT(GetStates(), ElementsAre(4, 3, 3, 4));
    GetController().GetView(4)->SetState(EDataState::Normal);
    // The state of Device falls back to 3, so it has to be worked out anew from the children and
    // can't only be raised.
    EXPECT_THAT(GetStates(), ElementsAre(3, 3, 3, 0));
    EXPECT_EQ(3u, tree.GetMaxState());
}

// The control forgets pages that nobody has looked at for long, and others are reached without the tree.
TEST_F(NavigationArea, OpensThePageOfTheSelectedEntryAnew)
{
    EXPECT_TRUE(tree.SelectView(3));
    // Opens page 4 behind the tree's back. Selecting entry 3 a second time may then be no change
    // for the tree, but the removed page must still be opened.
    GetController().ActivateView(4);
    GetController().RemoveView(3);
    EXPECT_TRUE(tree.SelectView(3));
    EXPECT_EQ(3, GetController().GetActiveViewId());
}

TEST_F(NavigationArea, ReadsStatesFromDocuments)
{
    // The first view has a state that is no number and the second has no viewID. Both are skipped
    // without stopping the third.
    const _bstr_t document = u"<Views><ApplicationView viewID='3' state='x'/><ApplicationView state='1'/>"
                             u"<ApplicationView viewID='4' state='2'/></Views>";
    tree.ReadViewStates(document);
    EXPECT_THAT(GetStates(), ElementsAre(0, 0, 0, 0));
    tree.SetMode(INavigationArea::EMode::FromDocuments);
    tree.ReadViewStates(document);
    // Unlike states of pages, these are not raised: Device stays at 0 although Other has 2.
    EXPECT_THAT(GetStates(), ElementsAre(0, 0, 0, 2));
}

TEST_F(NavigationArea, KeepsItsEntries)
{
    leaf.tag = QStringLiteral("leaf");
    EXPECT_EQ(&leaf, tree.FindEntryByTag(QStringLiteral("leaf")));
    EXPECT_EQ(other.item, tree.FindItemByViewId(4));
    EXPECT_FALSE(tree.SelectView(99));
    // An entry with children can't be deleted; they have to go first.
    EXPECT_FALSE(tree.DeleteItem(top));
    // Takes the whole branch, so Leaf goes with Group. The references leaf and other must not be
    // used from here on.
    tree.DeleteChildItems(top);
    EXPECT_EQ(nullptr, tree.FindItemByViewId(3));
    EXPECT_TRUE(tree.DeleteItem(top));
    EXPECT_EQ(nullptr, tree.GetRootItem());
    EXPECT_THAT(log, IsEmpty()) << "a page opened meanwhile";
}

TEST_F(NavigationArea, ShowsACutTextAsTip)
{
    Show();
    // Sends the tip event to the viewport, as Qt does, and returns what the application then
    // shows.
    const auto findTip = [&](const QTreeWidgetItem* item) {
        const QPoint place = tree.visualItemRect(item).center();
        QHelpEvent event(QEvent::ToolTip, place, tree.viewport()->mapToGlobal(place));
        QApplication::sendEvent(tree.viewport(), &event);
        return QToolTip::text();
    };
    // A text that fits needs no tip.
    EXPECT_EQ(QString(), findTip(top));
    top->setText(0, QString(200, u'w'));
    EXPECT_EQ(top->text(0), findTip(top));
    // The tip belongs to the application and would otherwise stay for the next test.
    QToolTip::hideText();
}

TEST_F(NavigationArea, OpensAndClosesFromItsMenu)
{
    Show();
    const QPoint place = tree.visualItemRect(top).center();
    QContextMenuEvent event(QContextMenuEvent::Mouse, place, tree.viewport()->mapToGlobal(place));
    // Returns while the menu is still open, so the test can go on to use it. The click also
    // selects the entry under it.
    QApplication::sendEvent(tree.viewport(), &event);
    EXPECT_EQ(top, tree.GetSelectedItem());
    auto* menu = tree.findChild<QMenu*>();
    ASSERT_NE(nullptr, menu);
    // Opens the branch down to Group, not just the entry itself; the first action closes it in the
    // same way.
    menu->actions()[1]->trigger();
    EXPECT_TRUE(group->isExpanded());
    menu->actions()[0]->trigger();
    EXPECT_FALSE(group->isExpanded());
    menu->close();
}

}
