#include "UIFramework/Widgets/Button.h"

#include "UIFramework/Widgets/Look.h"

#include <QApplication>
#include <QKeyEvent>
#include <QMouseEvent>

CButton::CButton(QWidget* parent, const QString& text)
    : CField(parent)
{
    setText(text);
    setAutoDefault(false);
    connect(this, &QAbstractButton::clicked, this, [this] { onClick(); });
}

void CButton::SetMain(bool isMain) { SetLookProperty(*this, "main", isMain); }

void CButton::mousePressEvent(QMouseEvent* event)
{
    m_sincePress.start();
    CField::mousePressEvent(event);
}

// The first click may have put this button in the place of another one, such as "Yes". The second one does not mean it.
void CButton::mouseDoubleClickEvent(QMouseEvent* event)
{
    if (m_sincePress.isValid() && m_sincePress.elapsed() <= QApplication::doubleClickInterval())
        CField::mouseDoubleClickEvent(event);
}

void CButton::keyPressEvent(QKeyEvent* event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isEnter && !event->isAutoRepeat())
        click();
    else
        CField::keyPressEvent(event);
}
