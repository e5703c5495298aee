#include "OnlineParameterization/Pages/TextView.h"

#include "OnlineParameterization/ControlFace.h"
#include "UIFramework/Widgets/Label.h"

#include <QVBoxLayout>

CTextView::CTextView(std::int32_t viewId, const SPageContext& context, const QString& textKey)
    : CApplicationViewBase(viewId, context.controller)
    , m_textKey(textKey)
    , m_text(new CLabel(&GetPage()))
{
    m_text->setProperty("kind", "soft");
    m_text->setAlignment(Qt::AlignCenter);
    auto* column = new QVBoxLayout(&GetPage());
    column->addWidget(m_text);
    CTextView::ApplyTexts();
}

void CTextView::Activate()
{
    CApplicationViewBase::Activate();
    EnablePageButtons(GetController(), false, false, false);
}

void CTextView::ApplyTexts() { m_text->setText(GetController().GetTextResource().GetText(m_textKey)); }
