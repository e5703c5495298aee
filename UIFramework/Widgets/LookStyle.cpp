/*
 * Draws check boxes, radio buttons and the arrows of tree branches by hand and leaves other
 * elements to Fusion. drawPrimitive sends each of these to its helper; the two indicators share
 * GetIndicatorPlace for the place and PrepareFrame for pen and brush. pixelMetric reports the same
 * IndicatorSize, so that the layout keeps just the room that is drawn in.
 */
#include "UIFramework/Widgets/LookStyle.h"

#include "UIFramework/Widgets/Look.h"

#include <QPainter>
#include <QStyleOption>

namespace {

constexpr double IndicatorSize = 13;

QRectF GetIndicatorPlace(const QStyleOption& option)
{
    const QPointF corner = QRectF(option.rect).center() - QPointF(IndicatorSize / 2, IndicatorSize / 2);
    // Half pixels, so that a 1px pen covers whole ones. In a 20 by 20 rect at 0, 0 the corner 3.5
    // rounds to 4, and the frame from 4.5 to 16.5 covers pixels 4 to 16, 13 in all.
    return { std::round(corner.x()) + 0.5, std::round(corner.y()) + 0.5, IndicatorSize - 1, IndicatorSize - 1 };
}

void PrepareFrame(QPainter& painter, bool isEnabled, bool isFilled)
{
    painter.setRenderHint(QPainter::Antialiasing);
    const QColor accent = isEnabled ? Colours::Accent : Colours::Off;
    painter.setPen(QPen(isFilled ? accent : isEnabled ? Colours::Edge : Colours::Line, 1));
    painter.setBrush(isEnabled ? Colours::Card : Colours::Well);
}

void DrawCheck(QPainter& painter, const QStyleOption& option)
{
    const bool isEnabled = option.state & QStyle::State_Enabled;
    const bool isOn = option.state & QStyle::State_On;
    const QRectF place = GetIndicatorPlace(option);
    PrepareFrame(painter, isEnabled, isOn);
    // The fill takes the frame's colour, so PrepareFrame must come first: Accent when enabled, Off
    // when not.
    if (isOn)
        painter.setBrush(painter.pen().color());
    painter.drawRoundedRect(place, 2, 2);
    if (!isOn)
        return;
    painter.setPen(QPen(Colours::Card, 1.7, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.setBrush(Qt::NoBrush);
    const QPointF corner = place.topLeft();
    painter.drawPolyline(
        QPolygonF { corner + QPointF(2.8, 6.2), corner + QPointF(5, 8.6), corner + QPointF(9.4, 3.6) });
}

void DrawRadio(QPainter& painter, const QStyleOption& option)
{
    const bool isEnabled = option.state & QStyle::State_Enabled;
    const bool isOn = option.state & QStyle::State_On;
    const QRectF place = GetIndicatorPlace(option);
    PrepareFrame(painter, isEnabled, isOn);
    painter.drawEllipse(place);
    if (!isOn)
        return;
    painter.setBrush(painter.pen().color());
    painter.setPen(Qt::NoPen);
    // A dot 6 across in a ring of 12.
    painter.drawEllipse(place.center(), 3, 3);
}

}

CLookStyle::CLookStyle()
    : QProxyStyle(QStringLiteral("Fusion"))
{
}

void CLookStyle::drawPrimitive(
    PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const
{
    // The helpers change pen, brush and render hints of a painter that belongs to the caller.
    painter->save();
    switch (element) {
    case PE_IndicatorCheckBox:
    case PE_IndicatorItemViewItemCheck:
        DrawCheck(*painter, *option);
        break;
    case PE_IndicatorRadioButton:
        DrawRadio(*painter, *option);
        break;
    case PE_IndicatorBranch:
        // A branch without children draws nothing, so no connecting lines appear.
        if (option->state & State_Children) {
            const QPointF corner = QRectF(option->rect).center() - QPointF(8, 8);
            DrawChevron(*painter, QRectF(corner, QSizeF(16, 16)), option->state & State_Open, true);
        }
        break;
    default:
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
    painter->restore();
}

int CLookStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const
{
    switch (metric) {
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
        return int(IndicatorSize);
    case PM_CheckBoxLabelSpacing:
    case PM_RadioButtonLabelSpacing:
        return 5;
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}
