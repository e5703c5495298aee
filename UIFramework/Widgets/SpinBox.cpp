/*
 * Shows numbers with a decimal point whatever the user's locale, takes a typed comma for a point
 * before the toolkit checks the text, and paints its own arrows over the finished field.
 */
#include "UIFramework/Widgets/SpinBox.h"

#include "UIFramework/Widgets/Look.h"

#include <QPainter>
#include <QSignalBlocker>

CSpinBox::CSpinBox(QWidget* parent)
    : CField(parent)
{
    setLocale(QLocale::c());
    setAlignment(Qt::AlignRight);
    connect(this, &QDoubleSpinBox::valueChanged, this, [this] { onChange(); });
}

void CSpinBox::SetValue(double value)
{
    const QSignalBlocker blocker(this);
    QDoubleSpinBox::setValue(value);
}

QString CSpinBox::textFromValue(double value) const { return QString::number(value); } // without zeros at its end

// Else "1,5" were 15: the toolkit skips what parts thousands.
QValidator::State CSpinBox::validate(QString& text, int& cursor) const
{
    text.replace(u',', u'.');
    return QDoubleSpinBox::validate(text, cursor);
}

void CSpinBox::paintEvent(QPaintEvent* event)
{
    QDoubleSpinBox::paintEvent(event);
    QPainter painter(this);
    const double half = height() / 2.0;
    DrawChevron(painter, QRectF(width() - 17, half, 16, half), true, isEnabled() && value() > minimum());
    // Flipped about the bottom edge, the same rectangle lands in the upper half: at a height of
    // 20, y from 10 to 20 becomes 10 down to 0.
    painter.translate(0, height());
    painter.scale(1, -1);
    DrawChevron(painter, QRectF(width() - 17, half, 16, half), true, isEnabled() && value() < maximum());
}
