#pragma once

#include "OfflineParameterization/ViewFactory.h"
#include "UIFramework/Pages/PageFields.h"

namespace Offline {

// A page of the stored data set: its own fields below its name and the way back.
class CStoredView : public CApplicationViewBase {
public:
    CStoredView(std::int32_t viewId, const SPageContext& context, const SPageText& table);

    void ApplyTexts() override;

protected:
    const SPageContext& GetContext() const { return m_context; }
    const CPageFields& GetFields() const { return m_fields; }
    const ITextResource& GetTexts() const { return GetController().GetTextResource(); }

private:
    const SPageContext& m_context;
    const SPageRow m_page;
    CPageFields m_fields; // first, so that the Tab key comes to them first
    CPageFields m_header;
};

}
