#pragma once

#include <QFocusEvent>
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
