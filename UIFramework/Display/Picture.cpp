/*
 * Shows a pixmap in a widget that takes its size from it, and reports clicks.
 */
#include "UIFramework/Display/Picture.h"

#include "Platform/Files/Files.h"

#include <QFile>
#include <QMouseEvent>
#include <QPainter>

CPicture::CPicture(QWidget* parent, int maximumHeight)
    : QWidget(parent)
    , m_maximumHeight(maximumHeight)
{
    SetPicture({});
}

void CPicture::SetPicture(const QPixmap& picture)
{
    m_picture = picture;
    setVisible(!picture.isNull());
    QSize size = picture.size();
    // Only the height is limited and the width follows: 400 by 300 with a maximum of 150 becomes
    // 200 by 150. A null picture gives a size of 0 by 0.
    if (size.height() > m_maximumHeight)
        size = QSize(size.width() * m_maximumHeight / size.height(), m_maximumHeight);
    setFixedSize(size);
    update();
}

QPixmap CPicture::Load(const _bstr_t& path)
{
    return QPixmap(QFile::decodeName(Platform::ToFileSystemPath(path).c_str()));
}

void CPicture::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const double ratio = painter.device()->devicePixelRatioF();
    // The painter's own way of making pictures smaller loses fine lines.
    const QSize needed = (QSizeF(size()) * ratio).toSize();
    // Compares real pixels: on a screen with ratio 2, a place 150 high needs 300, so a picture 300
    // high is not reduced.
    const bool isSmaller = needed.height() < m_picture.height();
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawPixmap(
        rect(), isSmaller ? m_picture.scaled(needed, Qt::IgnoreAspectRatio, Qt::SmoothTransformation) : m_picture);
}

void CPicture::mouseReleaseEvent(QMouseEvent* event)
{
    // Letting go outside the picture cancels the click.
    if (event->button() == Qt::LeftButton && rect().contains(event->position().toPoint()))
        onClick();
}
