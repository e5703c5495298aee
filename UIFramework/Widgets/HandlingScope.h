#pragma once

#include <QPointer>
#include <QWidget>

// Open while something runs that the user has set off at a widget. Every call into the DTM may let its notifications
// in; they wait for the end, so that no page changes under its own hands. On the window thread.
class CHandlingScope {
public:
    explicit CHandlingScope(const QWidget* widget)
        : m_widget(widget)
        , m_outer(m_innermost)
    {
        m_innermost = this;
    }
    ~CHandlingScope() { m_innermost = m_outer; }
    CHandlingScope(const CHandlingScope&) = delete;
    CHandlingScope& operator=(const CHandlingScope&) = delete;

    // Whether one is open for the window or a widget in it, dialogs included.
    static bool IsOpenIn(const QWidget* window)
    {
        for (const CHandlingScope* scope = m_innermost; scope != nullptr; scope = scope->m_outer) {
            if (scope->BelongsTo(window))
                return true;
        }
        return false;
    }

private:
    bool BelongsTo(const QWidget* window) const
    {
        if (m_widget == nullptr)
            return true; // gone meanwhile: it may have been anybody's
        const QWidget* widget = m_widget;
        while (widget != nullptr && widget != window)
            widget = widget->parentWidget();
        return widget == window;
    }

    const QPointer<const QWidget> m_widget;
    const CHandlingScope* const m_outer;
    static inline const CHandlingScope* m_innermost = nullptr;
};
