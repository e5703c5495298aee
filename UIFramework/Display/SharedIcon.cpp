/*
 * Paints the icon that is set, 16 by 16, in the widget's middle.
 */
#include "UIFramework/Display/SharedIcon.h"

#include <QPainter>

void CSharedIcon::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    CSharedIcons::Paint(painter, QRectF((width() - 16) / 2, (height() - 16) / 2, 16, 16), m_id);
}
