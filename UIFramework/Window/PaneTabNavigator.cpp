/*
 * Gathers the widgets of the panes into one list, pane by pane, and turns it so that the search
 * for a tab stop starts just behind the present widget.
 */
#include "UIFramework/Window/PaneTabNavigator.h"

#include <QWidget>

#include <algorithm>

namespace {

bool IsTabStop(const QWidget& widget)
{
    return widget.isVisible() && widget.isEnabled() && (widget.focusPolicy() & Qt::TabFocus)
        && widget.focusProxy() == nullptr;
}

void AppendWidgets(QWidget& pane, std::vector<QWidget*>& widgets)
{
    widgets.push_back(&pane);
    // The focus chain is a ring through the whole window, so widgets outside the pane are left
    // out.
    for (QWidget* next = pane.nextInFocusChain(); next != &pane; next = next->nextInFocusChain()) {
        if (pane.isAncestorOf(next))
            widgets.push_back(next);
    }
}

}

bool CPaneTabNavigator::MoveFocus(const QWidget* from, bool forward) const
{
    std::vector<QWidget*> widgets;
    for (QWidget* pane : m_panes)
        AppendWidgets(*pane, widgets);
    if (!forward)
        std::ranges::reverse(widgets);
    // From behind the present one round to it; it may be disabled by now.
    const auto present = std::ranges::find(widgets, from);
    // With A, B, C and B present the list becomes C, A, B, so B is tried last.
    if (present != widgets.end())
        std::ranges::rotate(widgets, present + 1);
    const auto next = std::ranges::find_if(widgets, [&](const QWidget* widget) { return IsTabStop(*widget); });
    if (next == widgets.end())
        return false;
    (*next)->setFocus(forward ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    return true;
}
