/*
 * Gives text-only pages: CTextView shows the text of the key it is handed, and CMissingView fixes
 * that key for a page that is not available.
 */
#pragma once

#include "DevicePages/TextPage.h"
#include "OnlineParameterization/ViewFactory.h"

// Has nothing to read or to apply.
class CTextView : public CTextPage {
public:
    CTextView(std::int32_t viewId, const SPageContext& context, const QString& textKey)
        : CTextPage(viewId, context.controller, textKey)
    {
    }

    void Activate() override;
};

struct CMissingView final : CTextView {
    CMissingView(std::int32_t viewId, const SPageContext& context)
        : CTextView(viewId, context, QStringLiteral("ONLINE_PAGE_NOT_AVAILABLE"))
    {
    }
};
