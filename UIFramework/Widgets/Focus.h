#pragma once

#include <QFocusEvent>
#include <QSignalBlocker>
#include <QWidget>

// Whether the user brought the focus here, by mouse or key. The toolkit itself moves it on when its widget is disabled
// or hidden, and that counts as the program's doing.
bool IsMovedByUser(const QWidget& widget, const QFocusEvent& event);

// While it lives, what the focus does in the window is the program's doing.
class CProgramFocus {
public:
    explicit CProgramFocus(QWidget& widget);
    ~CProgramFocus();
    CProgramFocus(const CProgramFocus&) = delete;
    CProgramFocus& operator=(const CProgramFocus&) = delete;

private:
    QWidget& m_window;
};

// A widget that turns grey leaves its focus to the heir. The toolkit would hand it on to the next one, where a key that
// is pressed twice may do something else.
void SetEnabled(QWidget& widget, bool isEnabled, QWidget& heir);

// Lets a list, tree or table take the focus. One without a current item would make its first one that, and tell it as
// if the user had selected it.
template <class View, class TakeFocus> void FocusWithoutSelecting(View& view, TakeFocus takeFocus)
{
    if (view.currentItem() != nullptr)
        return takeFocus();
    const QSignalBlocker blocker(view);
    takeFocus();
    view.setCurrentItem(nullptr);
}
