#include "UIFramework/Fields/Controls/TextLabels.h"

#include "UIFramework/Widgets/Label.h"

#include <algorithm>

CFdtLabelBase::CFdtLabelBase(const SFieldContext& context, const char* look, const QSize& size)
    : CFdtControlBase(context)
    , m_label(new CLabel(&GetRoot(), CGlobalUtilities::GetNodeQString(context.description, u"./@label")))
{
    m_label->setProperty("kind", look);
    m_label->ensurePolished();
    m_label->resize(size);
    GetRoot().resize(size);
}

void CFdtLabelBase::SetLabel(const QString& label)
{
    m_label->setText(label);
    Arrange();
}

void CFdtLabelBase::UpdateFromControlData(const IXMLDOMNodePtr& controlData)
{
    if (const auto label = ReadText(controlData, u"./@label"))
        SetLabel(*label);
}

CFdtStaticTextControl::CFdtStaticTextControl(const SFieldContext& context)
    : CFdtLabelBase(context, "", ReadSize(context.description, QSize(400, 24)))
    , m_size(GetRoot().size())
{
    GetLabel().setWordWrap(true);
    GetLabel().setAlignment(Qt::AlignLeft | Qt::AlignTop);
    CFdtStaticTextControl::Arrange();
}

void CFdtStaticTextControl::Arrange()
{
    const int height = std::max(m_size.height(), GetLabel().heightForWidth(m_size.width()));
    GetLabel().resize(m_size.width(), height);
    GetRoot().resize(GetLabel().size());
}

CFdtCaptionControl::CFdtCaptionControl(const SFieldContext& context)
    : CFdtLabelBase(context, "name", ReadSize(context.description, QSize(400, 20)))
    , m_line(new QWidget(&GetRoot()))
{
    m_line->setProperty("kind", "lines");
    m_line->setAttribute(Qt::WA_StyledBackground);
    CFdtCaptionControl::Arrange();
}

void CFdtCaptionControl::Arrange()
{
    const QSize size = GetRoot().size();
    const QString& text = GetLabel().text();
    const int textWidth = text.isEmpty() ? 0 : GetLabel().fontMetrics().horizontalAdvance(text) + 8;
    const int start = std::min(textWidth, size.width());
    GetLabel().setVisible(!text.isEmpty());
    GetLabel().resize(start, size.height());
    m_line->setGeometry(start, size.height() / 2, size.width() - start, 1);
}

CFdtStaticControl::CFdtStaticControl(const SFieldContext& context)
    : CFdtLabelBase(context, "chipStrong", QSize(400, 20))
{
    GetLabel().setIndent(10);
}
