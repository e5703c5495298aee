#pragma once

#include "UIFramework/Pages/ApplicationViewBase.h"

class CLabel;

// A text in the place of a page.
class CTextPage : public CApplicationViewBase {
public:
    CTextPage(std::int32_t viewId, IUIController& controller, const QString& textKey);

    void ApplyTexts() override;

private:
    const QString m_textKey;
    CLabel* const m_text;
};
