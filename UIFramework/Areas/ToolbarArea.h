/*
 * Declares a bar of icon buttons that callers address by command number; the layout places the
 * widgets, while the map finds them again.
 */
#pragma once

#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Control/UserInterface.h"

#include <QWidget>

#include <map>

class QHBoxLayout;
class QToolButton;

// A click on one of its buttons becomes a CActionEvent.
class CToolbarArea final : public QWidget, public IToolbarArea {
public:
    CToolbarArea(QWidget* parent, IUIController& controller);

    void AddButtonIcon(std::int32_t command, const QIcon& icon, EButton type, const QString& text) override;
    void AddButtonBitmapFile(std::int32_t command, const _bstr_t& path, EButton type, const QString& text) override;
    bool DeleteButton(std::int32_t command) override;
    bool EnableButton(std::int32_t command, bool enable) override;
    void AddSeparator() override;

private:
    struct SButton {
        QToolButton* widget = nullptr;
        // The tip while enabled, already cut to its greatest length.
        QString text;
    };

    // Takes the button as well as the command, because the event also tells whether it is checked.
    void Click(std::int32_t command, const QToolButton& button);

    IUIController& m_controller;
    std::map<std::int32_t, SButton> m_buttons;
    QHBoxLayout* m_row = nullptr;
};
