/*
 * Fills a page with one centred text, looked up by its key again whenever the texts are applied.
 */
#include "DevicePages/TextPage.h"

#include "UIFramework/Widgets/Label.h"

#include <QVBoxLayout>

CTextPage::CTextPage(std::int32_t viewId, IUIController& controller, const QString& textKey)
    : CApplicationViewBase(viewId, controller)
    , m_textKey(textKey)
    , m_text(new CLabel(&GetPage()))
{
    m_text->setProperty("kind", "soft");
    m_text->setAlignment(Qt::AlignCenter);
    auto* column = new QVBoxLayout(&GetPage());
    column->addWidget(m_text);
    // Named with its class because no override further down can run during construction.
    CTextPage::ApplyTexts();
}

void CTextPage::ApplyTexts() { m_text->setText(GetController().GetTextResource().GetText(m_textKey)); }
