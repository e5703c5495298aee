#pragma once

#include "OnlineParameterization/ViewFactory.h"

class CLabel;

// A text in the place of a page.
class CTextView : public CApplicationViewBase {
public:
    CTextView(std::int32_t viewId, const SPageContext& context, const QString& textKey);

    void Activate() override;
    void ApplyTexts() override;

private:
    const QString m_textKey;
    CLabel* const m_text;
};

struct CMissingView final : CTextView {
    CMissingView(std::int32_t viewId, const SPageContext& context)
        : CTextView(viewId, context, QStringLiteral("ONLINE_PAGE_NOT_AVAILABLE"))
    {
    }
};
