#pragma once

#include "Platform/Text/Bstr.h"
#include "UIFramework/Widgets/Notice.h"

#include <QPixmap>
#include <QWidget>

// A picture in its own size, or smaller in its proportions where it is higher than its place. Without one it takes no
// room.
class CPicture final : public QWidget {
public:
    CPicture(QWidget* parent, int maximumHeight);

    CNotice<> onClick { this };

    void SetPicture(const QPixmap& picture);
    // Null when the file cannot be read.
    static QPixmap Load(const _bstr_t& path);

protected:
    void paintEvent(QPaintEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;

private:
    const int m_maximumHeight;
    QPixmap m_picture;
};
