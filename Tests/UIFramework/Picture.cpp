/*
 * Renders a widget, shown or not, into two PNG files beside the folder of the program.
 */
#include "Tests/UIFramework/Picture.h"

#include <QApplication>
#include <QDir>
#include <QImage>
#include <QWidget>

#include <gtest/gtest.h>

void SavePicture(QWidget& widget, const QString& name)
{
    const QDir folder(QApplication::applicationDirPath() + QStringLiteral("/../pictures"));
    // A failure here ends this function but not the test that called it.
    ASSERT_TRUE(folder.mkpath(QStringLiteral(".")));
    widget.ensurePolished();
    for (const int scale : { 1, 2 }) {
        QImage picture(widget.size() * scale, QImage::Format_ARGB32_Premultiplied);
        // Makes the larger picture hold the same content with twice the pixels, not a larger
        // piece.
        picture.setDevicePixelRatio(scale);
        picture.fill(Qt::white);
        widget.render(&picture);
        const QString suffix = scale == 1 ? QStringLiteral(".png") : QStringLiteral("@2x.png");
        EXPECT_TRUE(picture.save(folder.filePath(name + suffix)));
    }
}
