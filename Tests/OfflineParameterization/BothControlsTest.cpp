/*
 * Runs the frame window with the online and the offline user interface of the DTM and operates it
 * as a user would, by menus, tabs, entries and buttons. Nearly every step polls until the window
 * is ready for it, since the frame works on between the events. The test opens one project twice
 * to show that a value planned offline reaches the device only when the data set is written to it.
 */
#include "Frame/Window/FrameWindow.h"
#include "Tests/DTMCore/RegisteredDtm.h"
#include "Tests/UIFramework/Picture.h"

#include <QAbstractButton>
#include <QLineEdit>
#include <QMenuBar>
#include <QMessageBox>
#include <QTabWidget>
#include <QTest>
#include <QTreeWidget>

#include <gtest/gtest.h>

#include <algorithm>

namespace {

// In milliseconds, and an upper limit only: the waits end as soon as their condition holds.
constexpr int LongWait = 30000;

// Both user interfaces of the DTM, as the frame application finds and loads them, and as its user sees them.
class BothControlsThreads : public testing::Test {
protected:
    BothControlsThreads()
    {
        for (const _bstr_t& library : Libraries())
            EXPECT_EQ(S_OK, Platform::RegisterServer(library));
    }
    static std::vector<_bstr_t> Libraries()
    {
        const _bstr_t path = CRegisteredDtm::LibraryPath();
        // Keeps the path up to and including the last backslash, so that the names of the
        // libraries can be appended directly.
        const _bstr_t programs = path.View().substr(0, path.View().rfind(u'\\') + 1);
        return { programs + u"Y6OnlineParameterization.so", programs + u"Y6OfflineParameterization.so" };
    }

    void Start()
    {
        // The project lies in the folder of the fixture, so a second Start within a test finds
        // what the first one saved.
        window = std::make_unique<CFrameWindow>();
        window->OpenProject(Platform::FromFileSystemPath(folder.Path() / "Plant.xml"));
        window->resize(1200, 800);
        window->show();
        EXPECT_TRUE(QTest::qWaitFor([&] { return window->IsSettled(); }, LongWait));
    }
    void Close()
    {
        window->close();
        // The window is destroyed only after it has really gone from the screen, which may be
        // later than the return of close.
        EXPECT_TRUE(QTest::qWaitFor([&] { return !window->isVisible(); }, LongWait));
        window.reset();
    }
    void Choose(const char* text)
    {
        const auto choose = [&] {
            for (QAction* title : window->menuBar()->actions()) {
                // No menu is opened here, so the signal is sent by hand. Whatever brings the
                // actions up to date before a menu shows then runs as it would for a user.
                Q_EMIT title->menu()->aboutToShow();
                for (QAction* action : title->menu()->actions()) {
                    // A disabled action is passed over and not taken as a failure, as the search
                    // is repeated until the action is enabled or the time is up.
                    if (action->text() != QLatin1String(text) || !action->isEnabled())
                        continue;
                    action->trigger();
                    return true;
                }
            }
            return false;
        };
        EXPECT_TRUE(QTest::qWaitFor(choose, LongWait)) << text;
    }
    QTabWidget& GetTabs() const { return *window->findChild<QTabWidget*>(); }
    void ShowTab(const char* title) const
    {
        for (int index = 0; index < GetTabs().count(); ++index) {
            if (GetTabs().tabText(index).contains(QLatin1String(title)))
                GetTabs().setCurrentIndex(index);
        }
    }
    // Opens the actuator's page of the shown user interface and answers the model number there.
    QLineEdit& OpenActuator() const
    {
        QLineEdit* model = nullptr;
        const auto open = [&] {
            auto* tree = GetTabs().currentWidget()->findChild<QTreeWidget*>();
            const auto items = tree->findItems(QStringLiteral("Actuator"), Qt::MatchExactly | Qt::MatchRecursive);
            if (!tree->isVisible() || items.empty())
                return false;
            // Selects the item only once. The search runs again and again, and a new selection
            // each time could disturb a page that is still being built.
            if (tree->currentItem() != items.front())
                tree->setCurrentItem(items.front());
            const auto entries = GetTabs().currentWidget()->findChildren<QLineEdit*>();
            const auto found = std::ranges::find_if(entries, [](const QLineEdit* entry) {
                return entry->isVisible() && entry->isEnabled() && entry->maxLength() > 0;
            });
            // The entry wanted is the one after the first usable entry, so there has to be a next
            // one. Until then the page counts as unfinished.
            if (found == entries.end() || *found == entries.back())
                return false;
            model = *std::next(found); // after the manufacturer
            return true;
        };
        EXPECT_TRUE(QTest::qWaitFor(open, LongWait));
        return *model;
    }
    static void Type(QLineEdit& entry, const char* text)
    {
        entry.setFocus();
        // With the old text selected, the first key replaces it instead of adding to it.
        entry.selectAll();
        QTest::keyClicks(&entry, QString::fromLatin1(text));
    }
    void Press(const char* caption) const
    {
        const auto press = [&] {
            for (auto* button : GetTabs().currentWidget()->findChildren<QAbstractButton*>()) {
                if (!button->isVisible() || !button->isEnabled() || button->text() != QLatin1String(caption))
                    continue;
                button->click();
                return true;
            }
            return false;
        };
        EXPECT_TRUE(QTest::qWaitFor(press, LongWait)) << caption;
    }
    // Of the frame, before it writes to the device.
    static void Confirm()
    {
        for (QWidget* each : QApplication::topLevelWidgets()) {
            auto* dialog = qobject_cast<QMessageBox*>(each);
            if (dialog != nullptr && dialog->isVisible())
                return dialog->button(QMessageBox::Yes)->click();
        }
        // The box isn't there yet, so look again shortly. A timer is used and not a loop, because
        // it also fires in the event loop that the box runs while it is open.
        QTimer::singleShot(5, &Confirm);
    }

    const CRegisteredDtm dtm;
    const TemporaryFolder folder;
    std::unique_ptr<CFrameWindow> window;
};

TEST_F(BothControlsThreads, KeepTheDataSetAndTheDeviceApart)
{
    Start();
    Choose("Disconnect");
    EXPECT_TRUE(QTest::qWaitFor([&] { return window->IsSettled(); }, LongWait));
    Choose("Offline parameterization");
    Type(OpenActuator(), "PLAN-1");
    QApplication::processEvents();
    SavePicture(*window, QStringLiteral("offline-in-frame"));
    Press("OK");
    // The tab of the offline user interface closes after OK, and the window must not be closed
    // before that.
    EXPECT_TRUE(QTest::qWaitFor([&] { return GetTabs().count() <= 1; }, LongWait));
    Close();

    Start(); // connected, with the online user interface
    Choose("Offline parameterization");
    ShowTab("Online");
    QLineEdit& inDevice = OpenActuator();
    // The planned value went into the data set only, so the device must not show it yet.
    EXPECT_NE("PLAN-1", inDevice.text().toStdString());
    Type(inDevice, "DEVICE-2");
    Press("Apply");
    // Reads the entry only once it is enabled again after Apply, and expects the new value to have
    // stayed.
    EXPECT_TRUE(QTest::qWaitFor([&] { return inDevice.isEnabled(); }, LongWait));
    EXPECT_EQ("DEVICE-2", inDevice.text().toStdString());
    ShowTab("Offline");
    EXPECT_EQ("PLAN-1", OpenActuator().text().toStdString());

    // Has to be started before the menu entry is chosen, as Choose may not return until the
    // question of the frame is answered.
    QTimer::singleShot(5, &Confirm);
    Choose("Write the data set to the device");
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window->GetCurrentDevice()->IsTransferring(); }, LongWait));
    ShowTab("Online");
    // Asks repeatedly, as the page may still show "DEVICE-2" for a while after the transfer has
    // ended.
    EXPECT_TRUE(QTest::qWaitFor([&] { return OpenActuator().text() == QLatin1String("PLAN-1"); }, LongWait));
    Close();
}

}
