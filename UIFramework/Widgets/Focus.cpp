/*
 * Tells focus moved by the user from focus moved by the program, using the event's reason and a
 * property that CProgramFocus sets on the window.
 */
#include "UIFramework/Widgets/Focus.h"

#include <QVariant>

namespace {
constexpr char ProgramMovesFocus[] = "programMovesFocus";
}

bool IsMovedByUser(const QWidget& widget, const QFocusEvent& event)
{
    switch (event.reason()) {
    case Qt::MouseFocusReason:
    case Qt::TabFocusReason:
    case Qt::BacktabFocusReason:
    case Qt::ShortcutFocusReason:
        return !widget.window()->property(ProgramMovesFocus).toBool();
    default:
        return false;
    }
}

void SetEnabled(QWidget& widget, bool isEnabled, QWidget& heir)
{
    // Must come before setEnabled, which would move the focus itself. setFocus() gives a reason
    // that IsMovedByUser turns down.
    if (!isEnabled && widget.window()->focusWidget() == &widget)
        heir.setFocus();
    widget.setEnabled(isEnabled);
}

CProgramFocus::CProgramFocus(QWidget& widget)
    : m_window(*widget.window())
{
    m_window.setProperty(ProgramMovesFocus, true);
}

CProgramFocus::~CProgramFocus() { m_window.setProperty(ProgramMovesFocus, false); }
