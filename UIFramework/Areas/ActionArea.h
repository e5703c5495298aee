/*
 * Declares a row of buttons kept under ids chosen by the caller, together with a caption that can
 * be a picture or a text. Callers never hold a button themselves: they name it by its id in each
 * later call, and a bool answer tells whether the call succeeded.
 */
#pragma once

#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Control/UserInterface.h"

#include <QWidget>

#include <map>

class CButton;
class CPicture;
class QHBoxLayout;
class QLabel;

// A click on one of its buttons becomes a CActionEvent.
class CActionArea final : public QWidget, public IActionArea {
public:
    CActionArea(QWidget* parent, IUIController& controller);

    bool AddButton(std::int32_t id, const QString& text, EAlignment alignment) override;
    bool RemoveButton(std::int32_t id) override;
    bool EnableButton(std::int32_t id, bool enable) override;
    bool SetButtonText(std::int32_t id, const QString& text) override;
    bool SetMainButton(std::int32_t id) override;
    void EnableAllButtons(bool enable) override;
    void RemoveAllButtons() override;
    bool SetCaptionBitmap(const _bstr_t& path) override;
    void SetCaptionText(const QString& text, const QFont& font, const QColor& colour) override;

protected:
    void keyPressEvent(QKeyEvent* event) override; // F1

private:
    CButton* Find(std::int32_t id) const;

    IUIController& m_controller;
    // Ordered by id, not by place on screen; a map holds at most one button for an id.
    std::map<std::int32_t, CButton*> m_buttons;
    CPicture* m_captionPicture = nullptr;
    QLabel* m_captionText = nullptr;
    QHBoxLayout* m_left = nullptr;
    QHBoxLayout* m_right = nullptr;
};
