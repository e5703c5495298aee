/*
 * Drives a control through its life against a fake DTM and a model that logs: binding, locking,
 * notifications, closing and keyboard focus. The fixture is itself a CTestControl, so Init, Notify
 * and Release without an object act on the control under test, and further CTestControl objects
 * serve as its neighbours. Expectations compare the DTM's calls or the log that model and pages
 * share, and TakeLog empties that log between steps.
 */
#include "UIFramework/Window/FdtActiveXImpl.h"
#include "Tests/UIFramework/Window/TestControl.h"
#include "UIFramework/Areas/NavigationArea.h"
#include "UIFramework/Widgets/Button.h"

#include <QDialog>
#include <QSplitter>
#include <QStackedWidget>
#include <QTest>

#include <gmock/gmock.h>

#include <optional>
#include <stdexcept>

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

struct FdtActiveX : testing::Test, CTestControl {
    // Sends the same event as a click in the action area does, built from the id alone.
    void FireAction(std::int32_t id)
    {
        CActionEvent event(id);
        GetController().FireEvent(event);
    }
};

TEST_F(FdtActiveX, BindsToADtmThatIsMeant)
{
    // This document lacks the xmlns that FunctionCall carries. It is turned down before the DTM
    // hears anything, hence the empty list.
    EXPECT_FALSE(Init(u"<FDT/>"));
    EXPECT_THAT(dtm->calls, IsEmpty());
    EXPECT_TRUE(Init());
    EXPECT_FALSE(Init()) << "a control serves one DTM";
    EXPECT_TRUE(GetController().IsEditAllowed());
    EXPECT_TRUE(GetController().IsPrivateDialogEnabled());
    EXPECT_TRUE(Release());
    // Init ran three times but there is one Register, so neither refused attempt reached the DTM.
    EXPECT_THAT(dtm->calls, ElementsAre("Register Test.UICtrl", "Unregister and unlock ID"));
}

TEST_F(FdtActiveX, RunsWithoutTheLockAndLetsNobodyEdit)
{
    // The registration still returns S_OK but reports VARIANT_FALSE for the lock. The control
    // opens read-only and later unregisters without unlocking, because it has nothing to give
    // back.
    dtm->grantsLock = false;
    EXPECT_TRUE(Init());
    EXPECT_FALSE(GetController().IsEditAllowed());
    EXPECT_TRUE(Release());
    EXPECT_EQ("Unregister ID", dtm->calls.back());
}

TEST_F(FdtActiveX, LetsKnownUsersEditAlone)
{
    // An empty level counts as unknown and may not edit. The last two cases differ only in their
    // first letter and both may, so its case does not matter.
    const std::pair<const char16_t*, bool> cases[] = { { u"observer", false }, { u"", false }, { u"operator", true },
        { u"maintenance", true }, { u"planningEngineer", true }, { u"PlanningEngineer", true } };
    for (const auto& [userLevel, mayEdit] : cases) {
        // A fresh control for each case, because one that is already bound refuses a second Init.
        CTestControl other;
        other.dtm->information = _bstr_t(u"<DTMInfo userLevel='") + userLevel + u"'/>";
        EXPECT_TRUE(other.Init());
        EXPECT_EQ(mayEdit, other.GetController().IsEditAllowed()) << _bstr_t(userLevel);
    }
}

TEST_F(FdtActiveX, DoesNotOpenWithoutNotifications)
{
    // Register now fails with E_FAIL, which makes Init fail. Releasing the control that never
    // opened must still succeed.
    dtm->canRegister = false;
    EXPECT_FALSE(Init());
    EXPECT_TRUE(Release());
}

TEST_F(FdtActiveX, GivesTheDtmItsDataSetBackWhenItCannotStart)
{
    // By the time the model starts, the DTM has already registered the control and granted the
    // lock. The exception therefore has to end in a false result and in both being undone.
    model->onStart = [] { throw std::runtime_error("no parameters"); };
    EXPECT_FALSE(Init());
    EXPECT_EQ("Unregister and unlock ID", dtm->calls.back());
}

TEST_F(FdtActiveX, StartsWithTheFirstPageAndAQuarterForTheTree)
{
    model->onStart = [&] {
        auto* navigation = GetController().GetNavigationArea();
        navigation->AddEntry(7, QStringLiteral("First"), nullptr);
        navigation->AddEntry(8, QStringLiteral("Second"), nullptr);
        GetController().SetSplitterProportion(0.25);
    };
    Init();
    Show();
    // Nothing here activated page 7; it is active because its entry was added first.
    EXPECT_EQ(7, GetController().GetActiveViewId());
    // Show makes the window 940 wide, and 0.25 of that is 235; one pixel is allowed for rounding.
    EXPECT_NEAR(235, GetWindow().splitter->sizes()[0], 1);
    EXPECT_TRUE(GetWindow().navigationArea->hasFocus());
    // Hides the tree and shows it again. Events are processed after each step so that the splitter
    // really lays itself out, and the width must come back to 235.
    for (const bool hide : { true, false }) {
        GetController().HideNavigationArea(hide);
        QApplication::processEvents();
    }
    EXPECT_NEAR(235, GetWindow().splitter->sizes()[0], 1);
    // Deleting and selecting what is selected open no page.
    TakeLog();
    GetController().GetNavigationArea()->DeleteItem(GetController().GetNavigationArea()->GetRootItem());
    EXPECT_THAT(log, IsEmpty());
    EXPECT_TRUE(GetController().GetNavigationArea()->SelectView(8));
    EXPECT_THAT(log, ElementsAre("7 left", "8 active"));
}

TEST_F(FdtActiveX, GivesATreeThatComesLateItsPlace)
{
    model->onStart = [&] {
        // The proportion is set while the window has no final size, and the tree is hidden right
        // after. The value has to be kept until the tree first appears, when it gives 235 of 940
        // again.
        GetController().SetSplitterProportion(0.25);
        GetController().HideNavigationArea(true);
    };
    Init();
    Show();
    GetController().HideNavigationArea(false);
    QApplication::processEvents();
    EXPECT_NEAR(235, GetWindow().splitter->sizes()[0], 1);
}

TEST_F(FdtActiveX, DeliversNotificationsInTheirOrderAfterTheEvent)
{
    Init();
    // Action 1 fires action 2 from within itself, so the inner one notifies first, with 499 + 2 =
    // 501, and the outer one follows with 500. Neither may be delivered by processEvents while an
    // action is still running.
    model->onAction = [&](CActionEvent& event) {
        if (event.actionId == 1)
            FireAction(2);
        Notify(499 + event.actionId);
        QApplication::processEvents(); // as a question to the user does
    };
    FireAction(1);
    // Returns S_OK although delivery is still to come: 502 has to queue behind 501 and 500, which
    // are waiting already.
    EXPECT_EQ(S_OK, Notify(502));
    EXPECT_THAT(TakeLog(), ElementsAre("action 1 2", "action 2 2"));
    QApplication::processEvents();
    EXPECT_THAT(TakeLog(), ElementsAre("model hears 501", "model hears 500", "model hears 502"));

    // One that comes while another is being delivered.
    GetController().ActivateView(7);
    TakeLog();
    // Asks for 502 in the middle of delivering 500. Page 7 must hear 500 before anybody hears 502,
    // and the check for 500 keeps the callback from notifying without end.
    model->onUpdate = [&](std::int32_t kind) {
        if (kind == 500)
            Notify(502);
    };
    Notify(500);
    EXPECT_THAT(TakeLog(), ElementsAre("model hears 500", "7 hears 500", "model hears 502", "7 hears 502"));
}

TEST_F(FdtActiveX, KeepsNotificationsOutOfAPagesOwnWork)
{
    Init();
    CTestControl neighbour;
    neighbour.Init();
    // Runs inside a click or a timer of the first control. That control must hold its notification
    // back and refuse to close, while the neighbour, in which nothing runs, is served at once.
    const auto ask = [&] {
        Notify(ControlUpdate::ParameterReceived); // while it waits for the DTM
        QApplication::processEvents(); // as a question to the user does
        EXPECT_THAT(log, IsEmpty());
        EXPECT_FALSE(Release()) << "the page is still needed";
        neighbour.Notify(ControlUpdate::ParameterReceived);
        EXPECT_THAT(neighbour.TakeLog(), ElementsAre("model hears 100"));
    };
    const auto expectNotification = [&] {
        // The held notification arrives through the event loop once the click or timer has
        // returned, so it is waited for.
        EXPECT_TRUE(QTest::qWaitFor([&] { return !log.empty(); }));
        EXPECT_THAT(TakeLog(), ElementsAre("model hears 100"));
    };
    QDialog dialog(GetWindow().pages);
    // Work in a dialog that belongs to the pages counts as the page's own work, just like work on
    // the pages themselves.
    for (QWidget* place : { static_cast<QWidget*>(GetWindow().pages), static_cast<QWidget*>(&dialog) }) {
        CButton button(place);
        button.onClick = ask;
        button.click();
        expectNotification();
    }
    CClock& clock = GetController().GetClock();
    clock.Start(std::chrono::seconds(1), [&] {
        ask();
        EXPECT_TRUE(neighbour.Release()) << "nothing runs in it";
    });
    clock.Advance(std::chrono::seconds(1));
    expectNotification();
}

TEST_F(FdtActiveX, TellsTheOthersWhenOneFails)
{
    Init();
    GetController().ActivateView(7);
    TakeLog();
    // The model writes its entry before it throws, so it still appears in the log. Page 7 must
    // hear the same notification although the caller gets E_FAIL.
    model->onUpdate = [](std::int32_t) { throw std::runtime_error("no data"); };
    EXPECT_EQ(E_FAIL, Notify(ControlUpdate::StatusChanged, u"no document"));
    EXPECT_THAT(TakeLog(), ElementsAre("model hears 1", "7 hears 1"));
    GetController().ActivateView(8);
    // Page 8 is active now and page 7 is not; with this setting the inactive page hears the
    // notification as well.
    GetController().SetUpdateAllViews(true);
    TakeLog();
    Notify(100);
    EXPECT_THAT(TakeLog(), ElementsAre("model hears 100", "7 hears 100", "8 hears 100"));
}

TEST_F(FdtActiveX, KeepsItsWindowWhileSomethingRunsInIt)
{
    Init();
    // An action is still running when this asks to close, so the request is refused.
    model->onAction = [&](CActionEvent&) { EXPECT_FALSE(Release()); };
    FireAction(600);
    model->canClose = false;
    EXPECT_FALSE(Release());
    model->canClose = true;
    {
        QDialog question(GetWindow().pages);
        question.open();
        EXPECT_FALSE(Release());
        QDialog ofAnotherOne;
        // This dialog has no parent in the window and was opened last. The question beneath it is
        // still open and must go on blocking the release.
        ofAnotherOne.open();
        EXPECT_FALSE(Release());
    }
    // The refused attempts must not have unregistered anything: the DTM holds the control until
    // the release that succeeds.
    EXPECT_NE(nullptr, dtm->control);
    EXPECT_TRUE(Release());
}

TEST_F(FdtActiveX, ClosesWithoutHarmToItsNeighbour)
{
    // Closes the older control in one round and the newer one in the other, so that neither order
    // of creation and closing harms the one that stays.
    for (const bool closesFirst : { true, false }) {
        std::optional<CTestControl> first(std::in_place);
        std::optional<CTestControl> second(std::in_place);
        for (CTestControl* each : { &*first, &*second }) {
            each->Init();
            each->GetController().ActivateView(7);
            each->GetController().GetStatusArea()->SetCommunicating(false); // a timer runs
            each->Show();
        }
        auto& closing = closesFirst ? first : second;
        CTestControl& staying = closesFirst ? *second : *first;
        EXPECT_TRUE(closing->Release());
        closing.reset();
        QApplication::processEvents();
        // The staying control's timer has to work on after its neighbour is gone.
        staying.GetController().GetClock().Advance(std::chrono::seconds(1));
        staying.TakeLog();
        staying.GetController().ActivateView(8);
        EXPECT_EQ(S_OK, staying.Notify(100));
        EXPECT_THAT(staying.log, ElementsAre("7 left", "8 active", "model hears 100", "8 hears 100"));
    }
}

TEST_F(FdtActiveX, OutlivesAWindowThatItsHostDestroyed)
{
    Init();
    GetController().ActivateView(7);
    // From here on the areas no longer exist and GetStatusArea gives null. Activating, notifying
    // and releasing must nevertheless work without a window.
    delete &GetWindow();
    EXPECT_EQ(nullptr, GetController().GetStatusArea());
    GetController().ActivateView(8);
    EXPECT_EQ(S_OK, Notify(ControlUpdate::StatusChanged, u"<DTMInfo state='Online'/>"));
    EXPECT_TRUE(Release());
}

TEST_F(FdtActiveX, LetsAPageRemoveItself)
{
    Init();
    GetController().ActivateView(7);
    GetController().ActivateView(8);
    auto* button = new CButton(&GetController().GetView(8)->GetPage());
    // The button sits on the page that it removes. The page leaves at once but may be deleted only
    // after the click has returned, which is why "8 left" and "8 gone" come apart.
    button->onClick = [&] { GetController().RemoveView(8); };
    TakeLog();
    button->click();
    EXPECT_THAT(TakeLog(), ElementsAre("8 left"));
    EXPECT_EQ(nullptr, GetController().GetView(8));
    EXPECT_EQ(0, GetWindow().pages->currentIndex()) << "another page shows without being active";
    // Deferred deletions are sent explicitly, as processEvents would not carry them out at this
    // level of the event loop.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    EXPECT_THAT(TakeLog(), ElementsAre("8 gone"));
    // CTestModel makes no page from 100 on, so nothing becomes active and the log stays empty.
    GetController().ActivateView(100);
    EXPECT_THAT(log, IsEmpty());
}

TEST_F(FdtActiveX, LeadsTheTabKeyThroughItsPanes)
{
    model->onStart = [&] {
        GetController().GetNavigationArea()->AddEntry(7, QStringLiteral("Page"), nullptr);
        auto* actions = GetController().GetActionArea();
        for (const int id : { 500, 600 })
            actions->AddButton(id, QString::number(id), IActionArea::EAlignment::Right);
        actions->EnableButton(500, false);
    };
    Init();
    // Both buttons lie on the same spot, so their positions cannot decide which of them the Tab
    // key reaches first.
    for (const char* name : { "one", "two" })
        (new CButton(&GetController().GetView(7)->GetPage(), QString::fromLatin1(name)))->move(0, 30);
    Show();
    // Sends the key to the focused widget and names the one that has the focus afterwards.
    // Whatever is not a CButton is reported as "tree".
    const auto press = [&](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(QApplication::focusWidget(), key, modifiers);
        const auto* button = dynamic_cast<CButton*>(QApplication::focusWidget());
        return button != nullptr ? button->text().toStdString() : "tree";
    };
    // Starts from the tree. Button 500 is disabled, so the focus goes from "two" straight to
    // "600", then to the tree and round again.
    for (const char* expected : { "one", "two", "600", "tree", "one" })
        EXPECT_EQ(expected, press(Qt::Key_Tab));
    for (const char* expected : { "tree", "600", "two" })
        EXPECT_EQ(expected, press(Qt::Key_Backtab, Qt::ShiftModifier));
    GetController().HideActionArea(true);
    GetController().HideNavigationArea(true);
    EXPECT_EQ("one", press(Qt::Key_Tab));
    // Disabled together, the buttons pass the focus to nobody, whom the next key would reach.
    GetController().HideActionArea(false);
    for (const char* expected : { "two", "600" })
        EXPECT_EQ(expected, press(Qt::Key_Tab));
    GetController().GetActionArea()->EnableAllButtons(false);
    EXPECT_EQ(nullptr, QApplication::focusWidget());
}

}
