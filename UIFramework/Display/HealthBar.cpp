/*
 * Draws a horizontal bar whose filled part follows a percentage and whose colour follows the
 * grade, with a tick for the normal grade and an end mark for the others.
 */
#include "UIFramework/Display/HealthBar.h"

#include "UIFramework/Widgets/Look.h"

#include <QPainter>

#include <algorithm>
#include <cmath>
#include <utility>

CHealthBar::CHealthBar(QWidget* parent, EGrade grade)
    : QWidget(parent)
    , m_grade(grade)
{
}

void CHealthBar::SetGrade(EGrade grade)
{
    m_grade = grade;
    update();
}

void CHealthBar::SetPercent(double percent)
{
    // Keeps m_percent between 0 and 100 and never NaN, so painting needs no checks: 120 becomes
    // 100.
    percent = std::isnan(percent) ? 0 : std::clamp(percent, 0.0, 100.0);
    if (std::exchange(m_percent, percent) != percent)
        update();
}

void CHealthBar::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    const QRectF trough(0, (height() - 14) / 2, width(), 14);
    QRectF filled = trough;
    filled.setWidth(std::round(trough.width() * m_percent / 100));
    painter.fillRect(trough, Colours::Well);
    // At zero, neither the tick nor the end mark is drawn.
    if (filled.isEmpty())
        return;
    if (m_grade != EGrade::Normal) {
        painter.fillRect(filled, m_grade == EGrade::Warning ? Colours::Warning : Colours::Alarm);
        // The end mark stands out 2 pixels above and below the trough. The limit of 0 keeps it
        // inside the widget when the filled part is only 1 pixel wide.
        painter.fillRect(QRectF(std::max(filled.right() - 2, 0.0), filled.top() - 2, 2, 18), Colours::Ink);
        return;
    }
    painter.fillRect(filled, Colours::GoodPale);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(trough.center());
    painter.setPen(QPen(Colours::Good, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(QPolygonF { { -3.5, 0 }, { -1, 2.5 }, { 3.5, -2.5 } });
}
