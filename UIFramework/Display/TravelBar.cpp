/*
 * Shows a value as a bar that starts at zero, beside a scale, and lets the user drag it. GetY and
 * GetValueAt are each other's inverse within the trough, so the bar follows the mouse. A press
 * just starts the drag; each move sets the value and then calls onDrag, and the release sets it a
 * last time and calls onRelease.
 */
#include "UIFramework/Display/TravelBar.h"

#include "UIFramework/Display/Scale.h"
#include "UIFramework/Widgets/Look.h"

#include <QMouseEvent>
#include <QPainter>

#include <algorithm>
#include <cmath>

namespace {
constexpr double Margin = 8;
constexpr double TroughLeft = 29;
constexpr double TroughWidth = 15;
}

void CTravelBar::Set(const STravel& travel)
{
    if (travel == m_travel)
        return;
    m_travel = travel;
    update();
}

void CTravelBar::SetValue(double value)
{
    STravel travel = m_travel;
    travel.value = value;
    Set(travel);
}

void CTravelBar::AllowEntry(bool isAllowed)
{
    m_isEntryAllowed = isAllowed;
    // Taking entry away ends a drag, whose release then reports nothing. Allowing it does not
    // start one.
    m_isDragged = m_isDragged && isAllowed;
    setCursor(isAllowed ? Qt::SizeVerCursor : Qt::ArrowCursor);
    update();
}

double CTravelBar::GetY(double value) const
{
    const double span = m_travel.maximum - m_travel.minimum;
    const double part = span > 0 ? std::clamp((value - m_travel.minimum) / span, 0.0, 1.0) : 0;
    return height() - Margin - part * (height() - 2 * Margin);
}

double CTravelBar::GetValueAt(double y) const
{
    // At a height of 216 the trough has 200 pixels, so y = 58 is a quarter from the top and gives
    // 80 between -10 and 110. The divisor of at least 1 prevents a division by zero in a very low
    // widget.
    const double part = std::clamp((y - Margin) / std::max(height() - 2 * Margin, 1.0), 0.0, 1.0);
    return m_travel.maximum - part * (m_travel.maximum - m_travel.minimum);
}

void CTravelBar::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setFont(GetLookFont(11));
    const SScale scale = ChooseScale(m_travel.minimum, m_travel.maximum, height() - 2 * Margin, 28);
    for (const double mark : scale.marks) {
        const double y = std::floor(GetY(mark)) + 0.5;
        painter.setPen(QPen(Colours::Edge, 1));
        painter.drawLine(QPointF(TroughLeft - 6, y), QPointF(TroughLeft - 1, y));
        // Above the last mark the half step may lie beyond the maximum, where GetY would hold it
        // at the end; the test below leaves it out.
        const double half = std::floor(GetY(mark + scale.step / 2)) + 0.5;
        if (mark + scale.step / 2 < m_travel.maximum)
            painter.drawLine(QPointF(TroughLeft - 4, half), QPointF(TroughLeft - 1, half));
        painter.setPen(Colours::Soft);
        painter.drawText(QRectF(-10, y - 8, TroughLeft + 2, 16), Qt::AlignRight | Qt::AlignVCenter, scale.Format(mark));
    }

    painter.fillRect(QRectF(TroughLeft, Margin, TroughWidth, height() - 2 * Margin), Colours::Well);
    if (std::isnan(m_travel.value))
        return;
    const double y = std::round(GetY(m_travel.value));
    // From -10 to 110, a value of -5 hangs below zero. When zero is outside the range, the bar
    // starts at the nearer end.
    const double zero = std::round(GetY(0));
    painter.fillRect(QRectF(TroughLeft, std::min(y, zero), TroughWidth, std::abs(zero - y)),
        m_travel.isSetpoint ? Colours::Soft : Colours::Accent);
    painter.fillRect(QRectF(TroughLeft - 2, y - 1, TroughWidth + 4, 2), Colours::Ink);
    if (!m_isEntryAllowed)
        return;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(Colours::Ink);
    const double grip = TroughLeft + TroughWidth + 2;
    painter.drawPolygon(QPolygonF { { grip, y }, { grip + 8, y - 5 }, { grip + 8, y + 5 } });
}

void CTravelBar::mousePressEvent(QMouseEvent* event)
{
    m_isDragged = m_isEntryAllowed && event->button() == Qt::LeftButton;
}

void CTravelBar::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_isDragged)
        return;
    SetValue(GetValueAt(event->position().y()));
    onDrag(m_travel.value);
}

void CTravelBar::mouseReleaseEvent(QMouseEvent* event)
{
    // Letting go of another button does not end the drag.
    if (!m_isDragged || event->button() != Qt::LeftButton)
        return;
    // Cleared first, so that IsDragged already answers false while onRelease is handled.
    m_isDragged = false;
    SetValue(GetValueAt(event->position().y()));
    onRelease(m_travel.value);
}
