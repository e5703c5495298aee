/*
 * Registers the user interface library, opens a project in a real frame window and waits until the
 * tree of the control shows its current item. The window has to be closed before the library is
 * unregistered.
 */
#include "Frame/Window/FrameWindow.h"
#include "Tests/DTMCore/RegisteredDtm.h"
#include "Tests/UIFramework/Picture.h"

#include <QLabel>
#include <QTest>
#include <QTreeWidget>

#include <gtest/gtest.h>

// The library of the user interface, as a frame application finds and loads it.
TEST(ControlInWindowThreads, OpensInATabOfTheFrame)
{
    const CRegisteredDtm dtm;
    const _bstr_t path = CRegisteredDtm::LibraryPath();
    // Takes the folder of the DTM library, separator included. Without a separator npos + 1 is 0,
    // which leaves the bare file name.
    const _bstr_t library
        = path.View().substr(0, path.View().rfind(u'\\') + 1) + _bstr_t(u"Y6OnlineParameterization.so");
    ASSERT_EQ(S_OK, Platform::RegisterServer(library));
    const TemporaryFolder folder;
    CFrameWindow window;
    window.OpenProject(Platform::FromFileSystemPath(folder.Path() / "Plant.xml"));
    window.show();
    const auto findTree = [&]() -> QTreeWidget* {
        for (auto* tree : window.findChildren<QTreeWidget*>()) {
            // Hidden trees and trees without a current item are passed over, so the caller may use
            // currentItem() directly.
            if (tree->isVisible() && tree->currentItem() != nullptr)
                return tree;
        }
        return nullptr;
    };
    ASSERT_TRUE(QTest::qWaitFor([&] { return findTree() != nullptr; }, 30000));
    EXPECT_EQ(QStringLiteral("Dashboard"), findTree()->currentItem()->text(0));
    SavePicture(window, QStringLiteral("online-in-frame"));
    window.close();
    EXPECT_TRUE(QTest::qWaitFor([&] { return !window.isVisible(); }, 20000));
    EXPECT_EQ(S_OK, Platform::UnregisterServer(library));
}
