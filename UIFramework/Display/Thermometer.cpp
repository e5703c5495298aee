/*
 * Paints a thermometer with its scale at the left. Set stores new values and asks for a repaint,
 * and paintEvent derives the positions from the widget's size. The marks and the column share
 * getY, which keeps the level in line with the scale.
 */
#include "UIFramework/Display/Thermometer.h"

#include "UIFramework/Display/Scale.h"
#include "UIFramework/Widgets/Look.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

void CThermometer::Set(const STemperature& temperature)
{
    // NaN does not even equal itself, so setting it again repaints.
    if (temperature == m_temperature)
        return;
    m_temperature = temperature;
    update();
}

void CThermometer::paintEvent(QPaintEvent*)
{
    constexpr double BulbRadius = 8;
    const double x = std::round(width() / 2.0) + 9;
    const double top = 8;
    const double bottom = height() - 2 * BulbRadius - 6;
    const double span = m_temperature.maximum - m_temperature.minimum;
    const auto getY = [&](double value) {
        // Values outside the range are held at its ends, and an empty range puts them at the
        // bottom. From -20 to 80, 30 lies halfway.
        return bottom - (span > 0 ? std::clamp((value - m_temperature.minimum) / span, 0.0, 1.0) : 0) * (bottom - top);
    };

    QPainter painter(this);
    painter.setFont(GetLookFont(11));
    const SScale scale = ChooseScale(m_temperature.minimum, m_temperature.maximum, bottom - top, 16);
    for (const double mark : scale.marks) {
        const double y = std::floor(getY(mark)) + 0.5;
        painter.setPen(QPen(Colours::Edge, 1));
        painter.drawLine(QPointF(x - 11, y), QPointF(x - 6, y));
        painter.setPen(Colours::Soft);
        painter.drawText(QRectF(x - 45, y - 8, 31, 16), Qt::AlignRight | Qt::AlignVCenter, scale.Format(mark));
    }

    painter.setRenderHint(QPainter::Antialiasing);
    const QPointF bulb(x, height() - BulbRadius - 2);
    painter.setPen(QPen(Colours::Edge, 1));
    painter.setBrush(Colours::Card);
    painter.drawEllipse(bulb, BulbRadius - 0.5, BulbRadius - 0.5);
    painter.drawRoundedRect(QRectF(x - 4, top - 6, 8, bulb.y() - top), 4, 4);
    painter.setPen(Qt::NoPen);
    // Filled once more without a pen, to cover the tube's lower outline where it runs into the
    // bulb.
    painter.drawEllipse(bulb, BulbRadius - 1, BulbRadius - 1);
    painter.setBrush(Colours::Accent);
    painter.drawEllipse(bulb, BulbRadius - 3, BulbRadius - 3);
    if (std::isnan(m_temperature.value))
        return;
    const double level = getY(m_temperature.value);
    painter.drawRect(QRectF(x - 2, level, 4, bulb.y() - level));
}
