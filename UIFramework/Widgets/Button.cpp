#include "UIFramework/Widgets/Button.h"

#include "UIFramework/Widgets/Look.h"

#include <QKeyEvent>

CButton::CButton(QWidget* parent, const QString& text)
    : CField(parent)
{
    setText(text);
    setAutoDefault(false);
    connect(this, &QAbstractButton::clicked, this, [this] { onClick(); });
}

void CButton::SetMain(bool isMain) { SetLookProperty(*this, "main", isMain); }

void CButton::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter)
        click();
    else
        CField::keyPressEvent(event);
}
