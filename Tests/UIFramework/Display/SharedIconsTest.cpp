/*
 * Goes through the icon numbers in use and checks that each gives a picture that is not blank,
 * while numbers without an icon give a null one. All are laid out with their numbers in a window
 * whose picture is saved.
 */
#include "UIFramework/Display/SharedIcons.h"
#include "Tests/UIFramework/Picture.h"
#include "Tests/UIFramework/ShownWindow.h"
#include "UIFramework/Widgets/Label.h"

#include <gtest/gtest.h>

namespace {

TEST(SharedIcons, HasAPictureForEachUsedNumber)
{
    CShownWindow window;
    SetLookProperty(window, "kind", QStringLiteral("band"));
    int place = 0;
    // This icon shows nothing, so its image is what a blank picture looks like.
    const QImage empty = CSharedIcons::GetIcon(CSharedIcons::InStep).pixmap(16).toImage();
    for (const int id : { 1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12, 13, 15, 16, 20, 27, 29, 30, 31, 35, 36, 37, 201, 202, 213,
             230, 233, 242 }) {
        const QIcon icon = CSharedIcons::GetIcon(id);
        EXPECT_NE(empty, icon.pixmap(16).toImage()) << id;
        auto* picture = new CLabel(&window);
        picture->setPixmap(icon.pixmap(QSize(16, 16), 2.0));
        // Seven to a column: the ninth, at place 8, goes to x 70 and y 34.
        picture->setGeometry(10 + place / 7 * 60, 10 + place % 7 * 24, 16, 16);
        auto* number = new CLabel(&window, QString::number(id));
        number->setGeometry(32 + place / 7 * 60, 10 + place % 7 * 24, 30, 16);
        ++place;
    }
    window.resize(250, 180);
    window.Show();
    SavePicture(window, QStringLiteral("icons"));
    for (const int id : { 0, 10, 38 })
        EXPECT_TRUE(CSharedIcons::GetIcon(id).isNull()) << id;
}

}
