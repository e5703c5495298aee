/*
 * Draws percentages as bars over a grid, with two titles. The setters only store their data and
 * ask for a repaint, and paintEvent works out the whole layout again from the widget's size and
 * the number of values. The numbers below the chart mark the edges between the bands, not the
 * bars.
 */
#include "UIFramework/Display/BarChart.h"

#include "UIFramework/Widgets/Look.h"

#include <QPainter>

#include <algorithm>
#include <cmath>

CBarChart::CBarChart(QWidget* parent, std::size_t count)
    : QWidget(parent)
    , m_values(count)
{
}

void CBarChart::SetBars(std::vector<double> values)
{
    m_values = std::move(values);
    update();
}

void CBarChart::SetTitles(const QString& horizontal, const QString& vertical)
{
    m_horizontalTitle = horizontal;
    m_verticalTitle = vertical;
    update();
}

void CBarChart::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), Colours::Card);
    painter.setFont(GetLookFont(11));
    const QRectF area = QRectF(rect()).adjusted(48, 30, -14, -38);
    painter.setPen(Colours::Soft);
    painter.drawText(QRectF(8, 6, width() - 16, 16), Qt::AlignLeft | Qt::AlignVCenter, m_verticalTitle);
    painter.drawText(QRectF(area.left(), height() - 18, area.width(), 16), Qt::AlignCenter, m_horizontalTitle);
    for (int percent = 0; percent <= 100; percent += 25) {
        const double y = std::round(area.bottom() - percent * area.height() / 100) + 0.5;
        painter.setPen(QPen(percent == 0 ? Colours::Edge : Colours::GridLine, 1));
        painter.drawLine(QPointF(area.left(), y), QPointF(area.right(), y));
        painter.setPen(Colours::Soft);
        painter.drawText(
            QRectF(0, y - 8, area.left() - 7, 16), Qt::AlignRight | Qt::AlignVCenter, QString::number(percent));
    }

    // An empty list counts as one band, which avoids a division by zero.
    const double bandWidth = area.width() / double(std::max<std::size_t>(m_values.size(), 1));
    const QFontMetricsF metrics(painter.font());
    double free = -1e9; // where the next number may begin
    // Runs once more than there are bars, as n bands have n + 1 edges: 16 bars give edges at 0,
    // 6.25, 12.5 and so on to 100. The break below leaves before a value past the end is read.
    for (std::size_t index = 0; index <= m_values.size(); ++index) {
        const double x = area.left() + double(index) * bandWidth;
        const double edge = double(index) * 100 / double(std::max<std::size_t>(m_values.size(), 1));
        const QString text = QString::number(edge);
        const double textWidth = metrics.horizontalAdvance(text);
        if (x - textWidth / 2 >= free) {
            painter.setPen(Colours::Soft);
            painter.drawText(QRectF(x - textWidth, area.bottom() + 4, 2 * textWidth, 16), Qt::AlignCenter, text);
            free = x + textWidth / 2 + 6;
        }
        if (index == m_values.size())
            break;
        // NaN is tested first because clamp would pass it on.
        const double part = std::isnan(m_values[index]) ? 0 : std::clamp(m_values[index] / 100, 0.0, 1.0);
        const double top = std::round(area.bottom() - part * area.height());
        // Neighbours round the same edge, so one bar ends 1 pixel before it and the next begins 2
        // after it: the gap stays 3 pixels at any width.
        painter.fillRect(QRectF(QPointF(std::round(x) + 2, top), QPointF(std::round(x + bandWidth) - 1, area.bottom())),
            Colours::Accent);
    }
}
