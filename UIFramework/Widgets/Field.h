#pragma once

#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Notice.h"

#include <QWheelEvent>

// What everything that the user enters has in common, on top of a widget of the toolkit.
template <class Widget> class CField : public Widget {
public:
    explicit CField(QWidget* parent)
        : Widget(parent)
    {
        this->setFocusPolicy(Qt::StrongFocus);
    }

    CNotice<> onFocus { this }; // the user came here; a focus set by the program is not told
    CNotice<> onLeave { this }; // the focus went elsewhere, whoever moved it

protected:
    void focusInEvent(QFocusEvent* event) override
    {
        Widget::focusInEvent(event);
        if (IsMovedByUser(*this, *event))
            onFocus();
    }
    void focusOutEvent(QFocusEvent* event) override
    {
        Widget::focusOutEvent(event);
        // A list or a menu of the field itself is still the field.
        if (event->reason() != Qt::PopupFocusReason)
            onLeave();
    }
    bool focusNextPrevChild(bool next) override
    {
        if (this->isEnabled() && this->isVisible())
            return Widget::focusNextPrevChild(next);
        const CProgramFocus scope(*this);
        return Widget::focusNextPrevChild(next);
    }
    // The page scrolls instead, and no value changes by accident.
    void wheelEvent(QWheelEvent* event) override
    {
        if (this->hasFocus())
            Widget::wheelEvent(event);
        else
            event->ignore();
    }
};
