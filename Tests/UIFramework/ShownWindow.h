#pragma once

#include "UIFramework/Widgets/Look.h"

#include <QApplication>
#include <QWidget>

// A window with the look, shown and active, so that its widgets take the focus.
class CShownWindow : public QWidget {
public:
    CShownWindow()
    {
        ApplyLook(*this);
        resize(400, 300);
    }

    // Once its widgets are there.
    void Show()
    {
        show();
        QApplication::setActiveWindow(this);
        QApplication::processEvents();
    }
};
