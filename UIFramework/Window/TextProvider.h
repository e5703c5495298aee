#pragma once

#include "UIFramework/Control/Texts.h"
#include "UIFramework/Window/DtmServices.h"

// The texts of one user interface, in the language of its DTM.
class CTextProvider final : public ITextResource {
public:
    void SetDtm(const CDtmServices& dtm) { m_dtm = dtm; }

    QString GetText(const QString& key) const override;
    // The DTM's text "UI_TEXT_" and the number, or else the English one of our own.
    QString GetTextById(std::uint32_t id) const override;
    // The key itself where the DTM has no text for it: names may be either.
    QString GetTextOrKey(const QString& key) const;

private:
    CDtmServices m_dtm;
};
