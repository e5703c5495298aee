/*
 * Checks the fonts, the handling of texts and the conversion from dialog units to pixels that the
 * widgets share. The look must stay below the window that it was applied to and leave the rest of
 * the process alone, its number format included.
 */
#include "Tests/UIFramework/ShownWindow.h"
#include "UIFramework/Widgets/DialogUnits.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Tips.h"

#include <QFontInfo>

#include <gtest/gtest.h>

#include <clocale>
#include <cstdio>

namespace {

TEST(Look, FindsItsFonts)
{
    EXPECT_EQ(QStringLiteral("Liberation Sans"), QFontInfo(GetLookFont(11)).family());
    EXPECT_EQ(QStringLiteral("Liberation Mono"), QFontInfo(GetListFont()).family());
}

TEST(Look, EndsAtTheRootThatItWasGiven)
{
    QWidget frame;
    const QFont before = frame.font();
    {
        CShownWindow control;
        CLabel label(&control);
        control.Show();
        EXPECT_EQ(11, label.font().pixelSize());
    }
    CLabel outside(&frame);
    // Built after the styled window is gone, so a font left behind would show here.
    EXPECT_EQ(before, outside.font());
    EXPECT_TRUE(qApp->styleSheet().isEmpty());
}

TEST(Look, TakesTextsAsTheyStand)
{
    CLabel label(nullptr, QStringLiteral("a <b>c</b> & d"));
    EXPECT_EQ(Qt::PlainText, label.textFormat());
    EXPECT_FALSE(FormatTip(QStringLiteral("<b>bold</b>")).contains(QStringLiteral("<b>")));
    EXPECT_EQ(QStringLiteral("1 < 2"), FormatTip(QStringLiteral("1 < 2")));
    // These 200 characters must break into at least three lines.
    EXPECT_GE(FormatTip(QStringLiteral("word ").repeated(40)).count(u'\n'), 2);
}

TEST(Look, KeepsThePointInNumbers)
{
    char text[8];
    std::snprintf(text, sizeof text, "%.1f", 0.5);
    EXPECT_STREQ("0.5", text);
    EXPECT_STREQ("C", std::setlocale(LC_NUMERIC, nullptr));
}

TEST(DialogUnits, KeepEdgesTogether)
{
    EXPECT_EQ(QRect(0, 0, 6, 13), ToPixels({ 0, 0, 4, 8 }));
    const QRect left = ToPixels({ 7, 9, 11, 13 });
    const QRect right = ToPixels({ 18, 9, 5, 13 });
    // The two share the edge 7 + 11 = 18, which is 27 pixels. Rounding 7 and 11 by themselves
    // would give 11 + 17 = 28 and an overlap of one pixel.
    EXPECT_EQ(left.right() + 1, right.left());
}

}
