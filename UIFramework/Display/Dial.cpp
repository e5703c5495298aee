/*
 * Draws a round gauge: a ring of five coloured sections, eleven marks, a pointer and the value as
 * text. Set stores a whole SDial and repaints only if something differs. GetAngle turns values
 * into angles for both the ring and the pointer, so the two agree. The painting methods rely on
 * paintEvent having moved the origin to the centre of the ring.
 */
#include "UIFramework/Display/Dial.h"

#include "UIFramework/Display/Scale.h"
#include "UIFramework/Widgets/Look.h"

#include <QPainter>

#include <algorithm>

namespace {

constexpr double Radius = 54;
constexpr double RingWidth = 8;
constexpr double StartAngle = 210;
constexpr double Sweep = 240;
const QColor Outer(0xAE, 0xB9, 0xC2);
const QColor Normal(0x8C, 0xC3, 0xA1);

QRectF AroundLine(double y, double height = 20) { return { -Radius, y - height / 2, 2 * Radius, height }; }

}

void CDial::Set(const SDial& dial)
{
    if (dial == m_dial)
        return;
    m_dial = dial;
    update();
}

double CDial::GetAngle(double value) const
{
    const double span = m_dial.maximum - m_dial.minimum;
    // Values outside the range stop at its ends, and an empty or reversed range gives the start
    // angle. With 0 to 10, the value 5 gives 210 - 0.5 * 240 = 90, straight up.
    const double part = span > 0 ? std::clamp((value - m_dial.minimum) / span, 0.0, 1.0) : 0;
    return StartAngle - part * Sweep;
}

void CDial::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    // The pointer reaches 2 pixels beyond the ring, so the 3 pixels above it are needed.
    painter.translate(width() / 2.0, Radius + 3);
    PaintRing(painter);
    PaintMarks(painter);
    if (m_dial.value)
        PaintPointer(painter);

    painter.setPen(m_dial.value ? Colours::Ink : Colours::Off);
    painter.setFont(GetLookFont(16, true));
    painter.drawText(AroundLine(-2), Qt::AlignCenter, m_dial.value ? m_dial.valueText : QStringLiteral("NA"));
    painter.setPen(Colours::Soft);
    painter.setFont(GetLookFont(11));
    painter.drawText(AroundLine(14), Qt::AlignCenter, m_dial.unit);
}

void CDial::PaintRing(QPainter& painter) const
{
    const double middle = Radius - RingWidth / 2;
    const QRectF place(-middle, -middle, 2 * middle, 2 * middle);
    const std::array<QColor, 5> colours { Outer, Colours::Line, Normal, Colours::Line, Outer };
    double from = m_dial.minimum;
    for (std::size_t section = 0; section < colours.size(); ++section) {
        // Four boundaries make five sections, the last of which ends at the maximum. The
        // boundaries must ascend, as each section starts where the one before ended.
        const double to = section < m_dial.boundaries.size() ? m_dial.boundaries[section] : m_dial.maximum;
        const QColor colour = m_dial.value ? colours[section] : Colours::Well;
        painter.setPen(QPen(colour, RingWidth, Qt::SolidLine, Qt::FlatCap));
        const double start = GetAngle(from);
        // drawArc counts in sixteenths of a degree, against the clock. Angles fall as values rise,
        // so the spans are negative: 0 to 1 of 10 is -24 degrees, passed as -384.
        painter.drawArc(place, int(start * 16), int((GetAngle(to) - start) * 16));
        from = to;
    }
}

void CDial::PaintMarks(QPainter& painter) const
{
    painter.setPen(QPen(Colours::Edge, 1));
    for (int mark = 0; mark <= 10; ++mark) {
        painter.save();
        // A positive rotation of the painter runs with the clock, hence the minus sign.
        painter.rotate(-(StartAngle - mark * Sweep / 10));
        const double outer = Radius - RingWidth - 3;
        painter.drawLine(QPointF(outer, 0), QPointF(outer - (mark % 5 == 0 ? 6 : 4), 0));
        painter.restore();
    }
    // Only the number format of this scale is used; the marks above are evenly spaced whatever it
    // chooses.
    const SScale scale = ChooseScale(m_dial.minimum, m_dial.maximum, 10, 1);
    painter.setPen(Colours::Soft);
    painter.setFont(GetLookFont(11));
    painter.drawText(QRectF(-Radius - 8, 31, 40, 16), Qt::AlignCenter, scale.Format(m_dial.minimum));
    painter.drawText(QRectF(Radius - 32, 31, 40, 16), Qt::AlignCenter, scale.Format(m_dial.maximum));
}

void CDial::PaintPointer(QPainter& painter) const
{
    painter.save();
    // Reads the value unchecked, so paintEvent calls this only when there is one.
    painter.rotate(-GetAngle(*m_dial.value));
    const QLineF line(Radius + 2, 0, Radius - 14, 0);
    // The wider line in the card's colour goes first and leaves a border of 2 pixels on both sides
    // of the pointer.
    painter.setPen(QPen(Colours::Card, 8, Qt::SolidLine, Qt::FlatCap));
    painter.drawLine(line);
    painter.setPen(QPen(Colours::Ink, 4, Qt::SolidLine, Qt::FlatCap));
    painter.drawLine(line);
    painter.restore();
}
