/*
 * Shows a number with its unit and, where allowed, edits it in a child field that covers the box.
 * Focus that the user moves here starts the entry, Return leads to Confirm, and leaving the field
 * hides it without taking its text. A rejected text keeps the field open, and the next change
 * removes the mark. Confirmed entries call onEnter, SetValue alone does not.
 */
#include "UIFramework/Display/ValueBox.h"

#include "UIFramework/Display/Scale.h"
#include "UIFramework/Widgets/Look.h"

#include <QPainter>

#include <cmath>
#include <utility>

CValueBox::CValueBox(QWidget* parent)
    : QWidget(parent)
    , m_entry(this)
{
    m_entry.hide();
    m_entry.setAlignment(Qt::AlignCenter);
    m_entry.onReturn = [this] { Confirm(); };
    m_entry.onLeave = [this] { EndEntry(); };
    m_entry.onChange = [this] { m_entry.SetRejected(false); };
}

void CValueBox::SetValue(std::optional<double> value)
{
    // The exchange stores the new value in any case and returns the old one for the comparison.
    if (std::exchange(m_value, value) != value)
        update();
}

void CValueBox::SetUnit(const QString& unit)
{
    if (std::exchange(m_unit, unit) != unit)
        update();
}

void CValueBox::SetDecimals(int decimals)
{
    m_decimals = decimals;
    update();
}

void CValueBox::SetFontSize(int pixels)
{
    m_fontSize = pixels;
    update();
}

void CValueBox::SetRange(double minimum, double maximum)
{
    // Confirm alone checks the range; SetValue takes values beyond it.
    m_minimum = minimum;
    m_maximum = maximum;
}

void CValueBox::AllowEntry(bool isAllowed)
{
    m_isEntryAllowed = isAllowed;
    setFocusPolicy(isAllowed ? Qt::StrongFocus : Qt::NoFocus);
    setCursor(isAllowed ? Qt::IBeamCursor : Qt::ArrowCursor);
    if (!isAllowed)
        EndEntry();
    update();
}

QString CValueBox::GetNumberText() const { return m_value ? FormatFixed(*m_value, m_decimals) : QString(); }

void CValueBox::StartEntry()
{
    m_entry.setGeometry(rect());
    // This is the rounded text, so confirming it unchanged sets the rounded number: 12.34 with one
    // decimal becomes 12.3.
    m_entry.SetText(GetNumberText());
    m_entry.show();
    m_entry.setFocus();
    m_entry.selectAll();
}

void CValueBox::EndEntry() { m_entry.hide(); }

void CValueBox::Confirm()
{
    // A comma is what many users type.
    bool isNumber = false;
    const double value = m_entry.text().trimmed().replace(u',', u'.').toDouble(&isNumber);
    if (!isNumber || !(value >= m_minimum && value <= m_maximum) || !std::isfinite(value))
        return m_entry.SetRejected(true);
    // The new value is set and the field hidden before onEnter, so its handler finds the box up to
    // date.
    SetValue(value);
    EndEntry();
    onEnter(value);
}

void CValueBox::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    if (m_isEntryAllowed) {
        painter.setPen(QPen(Colours::Edge, 1));
        painter.setBrush(Colours::Card);
        painter.drawRoundedRect(QRectF(rect()).adjusted(0.5, 0.5, -0.5, -0.5), 2, 2);
    }
    const QString number = GetNumberText();
    if (number.isEmpty())
        return;
    const QFont strong = GetLookFont(m_fontSize, true);
    const QFont soft = GetLookFont(11);
    const double numberWidth = QFontMetricsF(strong).horizontalAdvance(number);
    const double unitWidth = m_unit.isEmpty() ? 0 : 3 + QFontMetricsF(soft).horizontalAdvance(m_unit);
    // Number and unit are centred together: in a width of 100, a number of 40 and a unit of 17
    // plus the gap of 3 start at 20, the unit at 63.
    const double x = (width() - numberWidth - unitWidth) / 2;
    const double baseline = std::round((height() + QFontMetricsF(strong).capHeight()) / 2);
    painter.setPen(Colours::Ink);
    painter.setFont(strong);
    painter.drawText(QPointF(x, baseline), number);
    painter.setPen(Colours::Soft);
    painter.setFont(soft);
    painter.drawText(QPointF(x + numberWidth + 3, baseline), m_unit);
}

void CValueBox::resizeEvent(QResizeEvent*) { m_entry.setGeometry(rect()); }

void CValueBox::focusInEvent(QFocusEvent* event)
{
    // Code can give the focus even under Qt::NoFocus, so the permission is tested here too.
    if (m_isEntryAllowed && IsMovedByUser(*this, *event))
        StartEntry();
}
