#pragma once

#include "UIFramework/Widgets/Field.h"

#include <QElapsedTimer>
#include <QPushButton>

class CButton : public CField<QPushButton> {
public:
    explicit CButton(QWidget* parent = nullptr, const QString& text = {});

    CNotice<> onClick { this };

    // The one button of the window that the user is led to.
    void SetMain(bool isMain);

protected:
    void keyPressEvent(QKeyEvent* event) override; // Enter presses it too
    void mousePressEvent(QMouseEvent* event) override;
    void mouseDoubleClickEvent(QMouseEvent* event) override;

private:
    QElapsedTimer m_sincePress;
};
