#pragma once

#include "UIFramework/Pages/ApplicationViewBase.h"
#include "UIFramework/Widgets/Notice.h"

class CButton;
class CLabel;
class QProgressBar;

// The page that has the control while the DTM makes sure of the device and reads it, and that tells why it could not.
class CConsistencyView final : public CApplicationViewBase {
public:
    static constexpr std::int32_t Id = 99999;

    explicit CConsistencyView(IUIController& controller);

    CNotice<> onButton { this };

    void Activate() override;
    void SetText(const QString& text);
    void SetProgress(int percent); // shows the bar again
    // In place of the bar: what the user can do about it.
    void ShowAdvice(const QString& advice);
    void SetButton(const QString& text);
    // Takes the focus from another button, to which it moved on when the tree or a page was hidden.
    void FocusButton();

private:
    CLabel* m_text = nullptr;
    QProgressBar* m_bar = nullptr;
    CLabel* m_advice = nullptr;
    CButton* m_button = nullptr;
};
