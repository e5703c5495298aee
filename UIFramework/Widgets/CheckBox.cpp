/*
 * Hands the toolkit's clicked signal on to onClick, without its argument.
 */
#include "UIFramework/Widgets/CheckBox.h"

CCheckBox::CCheckBox(QWidget* parent)
    : CField(parent)
{
    connect(this, &QAbstractButton::clicked, this, [this] { onClick(); });
}
