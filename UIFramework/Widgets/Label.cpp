/*
 * Measures the text anew at each paint and tip request, so that a resize or a new text needs no
 * bookkeeping; what fits is left to QLabel.
 */
#include "UIFramework/Widgets/Label.h"

#include "UIFramework/Widgets/Tips.h"

#include <QHelpEvent>
#include <QMouseEvent>
#include <QPainter>
#include <QStyle>
#include <QToolTip>

CLabel::CLabel(QWidget* parent, const QString& text)
    : QLabel(parent)
{
    setTextFormat(Qt::PlainText);
    setText(text);
}

void CLabel::paintEvent(QPaintEvent* event)
{
    if (!IsCut())
        return QLabel::paintEvent(event);
    QPainter painter(this);
    drawFrame(&painter);
    const QRect place = contentsRect();
    style()->drawItemText(&painter, place, int(alignment()), palette(), isEnabled(),
        fontMetrics().elidedText(text(), Qt::ElideRight, place.width()), foregroundRole());
}

bool CLabel::event(QEvent* event)
{
    // A tip set on the label wins over the cut text.
    if (event->type() != QEvent::ToolTip || !toolTip().isEmpty() || !IsCut())
        return QLabel::event(event);
    QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), FormatTip(text()), this);
    return true;
}

void CLabel::mouseReleaseEvent(QMouseEvent* event)
{
    QLabel::mouseReleaseEvent(event);
    // Letting go outside the label calls the click off.
    if (event->button() == Qt::LeftButton && rect().contains(event->position().toPoint()))
        onClick();
}

bool CLabel::IsCut() const
{
    // Wrapped text, several lines and pictures never count as cut, as eliding here works on a
    // single line.
    return !wordWrap() && pixmap(Qt::ReturnByValue).isNull() && !text().contains(u'\n')
        && fontMetrics().horizontalAdvance(text()) > contentsRect().width();
}
