/*
 * Draws a round lamp whose state shows in its colour and in a sign on top. SetState repaints only
 * on a change, and paintEvent derives everything from the state.
 */
#include "UIFramework/Display/Lamp.h"

#include "UIFramework/Widgets/Look.h"

#include <QPainter>

#include <algorithm>

void CLamp::SetState(ELamp state)
{
    if (state == m_state)
        return;
    m_state = state;
    update();
}

void CLamp::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(QRectF(rect()).center());
    // All shapes below are given in a square of 16 units around the centre. The lamp grows with
    // the widget up to 21 pixels: at 16 the circle is 14 pixels wide, at 21 or more about 18.
    const double size = std::min({ width(), height(), 21 }) / 16.0;
    painter.scale(size, size);

    const bool isOrange = m_state == ELamp::Busy || m_state == ELamp::Warning;
    // The last colour serves both Alarm and Failed, and would also be given to a new state that
    // has no case here.
    const QColor colour = m_state == ELamp::Off ? Colours::Well
        : m_state == ELamp::On                  ? Colours::Accent
        : m_state == ELamp::Good                ? Colours::Good
        : isOrange                              ? Colours::Warning
                                                : Colours::Alarm;
    painter.setPen(m_state == ELamp::Off ? QPen(QColor(0xAE, 0xB9, 0xC2), 1) : QPen(Qt::NoPen));
    painter.setBrush(colour);
    painter.drawEllipse(QPointF(), 7, 7);

    const QColor sign = isOrange ? Colours::Ink : Colours::Card;
    painter.setPen(QPen(sign, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(Qt::NoBrush);
    // States that share a colour differ by their sign: Busy has dots and Warning a stroke with a
    // point. On and Good share the tick and differ only in colour.
    switch (m_state) {
    case ELamp::Off:
        break;
    case ELamp::On:
    case ELamp::Good:
        painter.drawPolyline(QPolygonF { { -3.2, 0.2 }, { -0.9, 2.5 }, { 3.4, -2.4 } });
        break;
    case ELamp::Busy:
        // The round cap of the pen turns each point into a dot 2 units wide.
        for (const double x : { -3.5, 0.0, 3.5 })
            painter.drawPoint(QPointF(x, 0));
        break;
    case ELamp::Warning:
    case ELamp::Alarm:
        painter.drawLine(QPointF(0, -3.6), QPointF(0, 0.6));
        painter.drawPoint(QPointF(0, 3.6));
        break;
    case ELamp::Failed:
        painter.drawLine(QPointF(-2.5, -2.5), QPointF(2.5, 2.5));
        painter.drawLine(QPointF(2.5, -2.5), QPointF(-2.5, 2.5));
        break;
    }
}
