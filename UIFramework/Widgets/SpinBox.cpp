#include "UIFramework/Widgets/SpinBox.h"

#include "UIFramework/Widgets/Look.h"

#include <QPainter>
#include <QSignalBlocker>

CSpinBox::CSpinBox(QWidget* parent)
    : CField(parent)
{
    setLocale(QLocale::c());
    setAlignment(Qt::AlignRight);
    connect(this, &QSpinBox::valueChanged, this, [this] { onChange(); });
}

void CSpinBox::SetValue(int value)
{
    const QSignalBlocker blocker(this);
    QSpinBox::setValue(value);
}

void CSpinBox::paintEvent(QPaintEvent* event)
{
    QSpinBox::paintEvent(event);
    QPainter painter(this);
    const double half = height() / 2.0;
    DrawChevron(painter, QRectF(width() - 17, half, 16, half), true, isEnabled() && value() > minimum());
    painter.translate(0, height());
    painter.scale(1, -1);
    DrawChevron(painter, QRectF(width() - 17, half, 16, half), true, isEnabled() && value() < maximum());
}
