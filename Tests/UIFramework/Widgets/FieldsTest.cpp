/*
 * Checks what the input widgets report to their receivers and when they keep silent. Most tests
 * count calls of a handler while the program and a simulated user change the same widget, because
 * for most widgets the user's actions alone may be told. Tests that depend on the focus put the
 * widgets into a shown, active window first.
 */
#include "Tests/UIFramework/ShownWindow.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/ListBox.h"
#include "UIFramework/Widgets/OptionButton.h"
#include "UIFramework/Widgets/SpinBox.h"
#include "UIFramework/Widgets/Tree.h"

#include <QTest>

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

TEST(EntryBox, TellsEachTextThatTheProgramSetsAndEachKey)
{
    CEntryBox entry;
    int changes = 0;
    entry.onChange = [&] { ++changes; };
    entry.SetText(QStringLiteral("5"));
    entry.SetText(QStringLiteral("5"));
    // Setting the same text again is told as well. Below, two typed keys bring the count from 2 to
    // 4.
    EXPECT_EQ(2, changes);
    QTest::keyClicks(&entry, QStringLiteral("12"));
    EXPECT_EQ(4, changes);
    EXPECT_TRUE(entry.isModified());
    entry.SetText(QStringLiteral("7"));
    EXPECT_FALSE(entry.isModified());
}

TEST(EntryBox, RestrictsWhatIsTypedAndNotWhatTheProgramSets)
{
    CEntryBox number;
    number.AcceptDigitsOnly();
    QTest::keyClicks(&number, QStringLiteral("1a2-.3"));
    EXPECT_EQ(QStringLiteral("123"), number.text());
    number.SetText(QStringLiteral("n/a"));
    EXPECT_EQ(QStringLiteral("n/a"), number.text());

    CEntryBox tag;
    tag.TurnIntoUpperCase();
    QTest::keyClicks(&tag, QStringLiteral("fic-1"));
    EXPECT_EQ(QStringLiteral("FIC-1"), tag.text());
}

TEST(EntryBox, ShowsTheBeginningOfWhatDoesNotFit)
{
    CShownWindow window;
    CEntryBox entry(&window);
    entry.resize(40, 20);
    entry.setAlignment(Qt::AlignRight);
    window.Show();
    // An entry with the focus scrolls to its cursor, so the beginning is sure to show only without
    // it.
    entry.clearFocus();
    const auto draw = [&](const char* text) {
        entry.SetText(QString::fromLatin1(text));
        return entry.grab().toImage();
    };
    // These differ only in the digits at the end, which do not fit, so the pictures are the same.
    // The next pair differs in its first digit, which proves that the text is drawn at all.
    EXPECT_EQ(draw("1234567890.25"), draw("1234567890.75"));
    EXPECT_NE(draw("1234567890.25"), draw("9234567890.25"));
}

TEST(SpinBox, TellsTheUsersStepsAlone)
{
    CShownWindow window;
    CSpinBox spin(&window);
    spin.setRange(1, 60);
    int changes = 0;
    spin.onChange = [&] { ++changes; };
    spin.SetValue(59);
    EXPECT_EQ(0, changes);
    window.Show();
    for (int step = 0; step < 3; ++step)
        QTest::keyClick(&spin, Qt::Key_Up);
    EXPECT_EQ(60, spin.value());
    // The first step goes from 59 to 60. The other two meet the end of the range, change nothing
    // and are not told.
    EXPECT_EQ(1, changes);
    // What is typed, the text shown after Return and the value. A comma counts as the decimal
    // point, and a point without digits after it is dropped.
    for (const auto& [typed, shown, value] :
        { std::tuple { "1.5", "1.5", 1.5 }, { "2,25", "2.25", 2.25 }, { "60", "60", 60.0 }, { "7.", "7", 7.0 } }) {
        // Typing replaces the selection. Without it the keys would be added to the old number.
        spin.selectAll();
        QTest::keyClicks(&spin, QString::fromLatin1(typed));
        QTest::keyClick(&spin, Qt::Key_Return);
        EXPECT_EQ(value, spin.value()) << typed;
        EXPECT_EQ(QString::fromLatin1(shown), spin.text());
    }
}

TEST(ListBox, TellsWhichLineTheUserWants)
{
    CShownWindow window;
    CListBox list(&window);
    list.resize(100, 100);
    std::vector<int> told;
    list.onSelect = [&](int line) { told.push_back(line); };
    list.onDoubleClick = [&](int line) { told.push_back(10 + line); };
    for (const char* text : { "a", "b" })
        list.AddLine(QString::fromLatin1(text));
    window.Show();
    list.setFocus();
    EXPECT_TRUE(told.empty());
    const QPoint second = list.visualItemRect(list.item(1)).center();
    QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, second);
    QTest::mouseDClick(list.viewport(), Qt::LeftButton, {}, second);
    QTest::keyClick(&list, Qt::Key_Return);
    // The double click does not tell the selection again, and Return counts as a double click on
    // the current line.
    EXPECT_EQ((std::vector { 1, 11, 11 }), told);
    list.RemoveLines();
    // Removing the selected line is the program's doing and is not told.
    EXPECT_EQ(3U, told.size());
}

TEST(ChoiceBox, TellsTheUsersChoicesAlone)
{
    CShownWindow window;
    CChoiceBox choice(&window);
    int selections = 0;
    choice.onSelect = [&] { ++selections; };
    choice.SetItems({ QStringLiteral("a"), QStringLiteral("b"), QStringLiteral("c") });
    EXPECT_EQ(-1, choice.GetSelected());
    choice.AddItem(QStringLiteral("d"));
    // Neither filling the list nor adding to it picks a line by itself.
    EXPECT_EQ(-1, choice.GetSelected());
    choice.Select(1);
    EXPECT_EQ(0, selections);
    window.Show();
    QTest::keyClick(&choice, Qt::Key_Down);
    EXPECT_EQ(1, selections);
    EXPECT_EQ(2, choice.GetSelected());
    // A line that does not exist clears the choice, again without a call.
    choice.Select(99);
    EXPECT_EQ(-1, choice.GetSelected());
    EXPECT_EQ(1, selections);
}

// Turns the wheel one notch towards the user. The event goes straight to the widget, so neither
// the mouse nor the focus has to be there.
void TurnWheel(QWidget& widget)
{
    const QPointF place = widget.rect().center();
    QWheelEvent event(
        place, widget.mapToGlobal(place), {}, { 0, -120 }, Qt::NoButton, Qt::NoModifier, Qt::NoScrollPhase, false);
    QApplication::sendEvent(&widget, &event);
}

TEST(ChoiceBox, IgnoresTheWheelUnlessItHasTheFocus)
{
    CShownWindow window;
    CEntryBox entry(&window);
    CChoiceBox choice(&window);
    choice.SetItems({ QStringLiteral("a"), QStringLiteral("b") });
    choice.Select(0);
    window.Show();
    entry.setFocus();
    TurnWheel(choice);
    EXPECT_EQ(0, choice.GetSelected());
    choice.setFocus();
    TurnWheel(choice);
    EXPECT_EQ(1, choice.GetSelected());
}

TEST(Tree, ScrollsWithoutTheFocus)
{
    CShownWindow window;
    CEntryBox entry(&window);
    CTree tree(&window);
    tree.resize(100, 60);
    for (int i = 0; i < 20; ++i)
        new QTreeWidgetItem(&tree, { QString::number(i) });
    window.Show();
    entry.setFocus();
    // A scroll area receives the wheel in its viewport, not in itself.
    TurnWheel(*tree.viewport());
    EXPECT_LT(0, tree.verticalScrollBar()->value());
    // Scrolling must not make an item current.
    EXPECT_EQ(nullptr, tree.currentItem());
}

TEST(CheckBox, TellsClicksAlone)
{
    CCheckBox check;
    int clicks = 0;
    check.onClick = [&] { ++clicks; };
    check.setChecked(true);
    EXPECT_EQ(0, clicks);
    QTest::keyClick(&check, Qt::Key_Space);
    EXPECT_EQ(1, clicks);
    EXPECT_FALSE(check.isChecked());
}

TEST(OptionButton, ExcludesItsOwnGroupWhenTheUserPicks)
{
    CShownWindow window;
    // The number is the group: the first two exclude each other, while the third under the same
    // parent stays as it is.
    COptionButton first(&window, 1);
    COptionButton second(&window, 1);
    COptionButton other(&window, 2);
    int clicks = 0;
    second.onClick = [&] { ++clicks; };
    window.Show();

    first.setChecked(true);
    other.setChecked(true);
    second.click();
    EXPECT_TRUE(second.isChecked() && !first.isChecked() && other.isChecked());
    second.click();
    EXPECT_TRUE(second.isChecked()) << "a second click took the option back";
    EXPECT_EQ(2, clicks);
    second.setChecked(false);
    // Clearing the second does not bring the first back.
    EXPECT_FALSE(first.isChecked() || second.isChecked()) << "the program may leave a group without any";

    first.setFocus();
    QTest::keyClick(&first, Qt::Key_Down);
    // The arrow key moves the focus and picks the option in one step. It counts as a click, the
    // third after the two above.
    EXPECT_TRUE(second.hasFocus() && second.isChecked());
    EXPECT_EQ(3, clicks);
}

TEST(Fields, TellOnlyAFocusThatTheUserMoved)
{
    CShownWindow window;
    CEntryBox first(&window);
    CEntryBox second(&window);
    CButton third(&window);
    int arrivals = 0;
    for (auto* entry : { &first, &second })
        entry->onFocus = [&] { ++arrivals; };
    third.onFocus = [&] { ++arrivals; };
    window.Show();

    first.setFocus();
    // The program moved the focus here, so nobody is told.
    EXPECT_EQ(0, arrivals);
    QTest::keyClick(&first, Qt::Key_Tab);
    ASSERT_TRUE(second.hasFocus());
    EXPECT_EQ(1, arrivals);
    // A disabled field cannot keep the focus, so it moves on to the next one. The user did not ask
    // for that, and the count stays at 1.
    second.setEnabled(false);
    EXPECT_TRUE(third.hasFocus()) << "the user lost the place on the page";
    EXPECT_EQ(1, arrivals);
    third.hide();
    // The second field is still disabled, so the first is the one left to take the focus.
    EXPECT_TRUE(first.hasFocus());
    EXPECT_EQ(1, arrivals);
    third.show();
    QTest::mouseClick(&third, Qt::LeftButton);
    third.setFocus(Qt::MouseFocusReason);
    // The click and the call with the mouse as its reason make one arrival together.
    EXPECT_EQ(2, arrivals);
}

TEST(Fields, HearNoSecondClickThatWasMeantForAnother)
{
    CButton question;
    CButton yes; // appears where the question was
    int count = 0;
    yes.onClick = [&] { ++count; };
    // Sends the second half of a double click. Qt reports that press as a double click to whatever
    // lies under the mouse by then, even if the first press went to another widget.
    const auto clickAgain = [&] {
        for (const auto type : { QEvent::MouseButtonDblClick, QEvent::MouseButtonRelease }) {
            QMouseEvent event(type, { 5, 5 }, { 5, 5 }, Qt::LeftButton, Qt::LeftButton, Qt::NoModifier);
            QApplication::sendEvent(&yes, &event);
        }
    };
    QTest::mouseClick(&question, Qt::LeftButton);
    clickAgain();
    // This button never had a first click of its own, so the second one is not its own either.
    EXPECT_EQ(0, count);
    QTest::mouseClick(&yes, Qt::LeftButton);
    clickAgain();
    // After a click of its own the second counts too: 1 + 1.
    EXPECT_EQ(2, count);
}

TEST(Fields, StopAFailureOfTheirReceiver)
{
    CButton button;
    button.onClick = [] { throw std::runtime_error("no answer"); };
    EXPECT_NO_THROW(button.click());
    // The handler removes itself while it runs, so the button must not rely on its member during
    // the call. The click after that finds no handler.
    button.onClick = [&] { button.onClick = nullptr; };
    button.click();
    button.click();
}

}
