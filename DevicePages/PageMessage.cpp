#include "DevicePages/PageMessage.h"

#include "UIFramework/Display/SharedIcon.h"
#include "UIFramework/Pages/PageFields.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Look.h"

#include <QScrollArea>
#include <QScrollBar>

namespace {

constexpr int LineHeight = 20;

}

CPageMessage::CPageMessage(QWidget& page, const ITextResource& texts)
    : m_texts(texts)
    , m_cover(new QWidget(&page))
    , m_scrolling(qobject_cast<QScrollArea*>(page.parentWidget()->parentWidget())->verticalScrollBar())
    , m_sign(new CSharedIcon(&page))
    , m_label(new CLabel(&page))
{
    SetLookProperty(*m_cover, "kind", QStringLiteral("page"));
    page.setMinimumHeight(page.minimumHeight() + LineHeight);
    m_cover->resize(page.minimumWidth(), LineHeight);
    m_sign->resize(16, 16);
    m_label->resize(page.minimumWidth() - ToPixelsX(30), LineHeight);
    Place();
    QObject::connect(m_scrolling, &QScrollBar::valueChanged, &m_receiver, [this] { Place(); });
    QObject::connect(m_scrolling, &QScrollBar::rangeChanged, &m_receiver, [this] { Place(); });
}

CPageMessage::CPageMessage(QWidget& page, const ITextResource& texts, const QRect& place)
    : m_texts(texts)
    , m_cover(new QWidget(&page))
    , m_scrolling(nullptr)
    , m_sign(new CSharedIcon(m_cover))
    , m_label(new CLabel(m_cover))
{
    SetLookProperty(*m_cover, "kind", QStringLiteral("page"));
    m_cover->setGeometry(place);
    m_cover->hide();
    m_sign->setGeometry(0, (place.height() - 16) / 2, 16, 16);
    m_label->setGeometry(20, 0, place.width() - 20, place.height());
    m_label->setWordWrap(true);
}

void CPageMessage::Show(EKind kind, const QString& caption, const QStringList& values)
{
    m_caption = caption;
    m_values = values;
    m_sign->SetIcon(kind == EKind::Failure ? CSharedIcons::Rejected
            : kind == EKind::Success       ? CSharedIcons::Good
                                           : CSharedIcons::InStep);
    SetLookProperty(*m_label, "kind", kind == EKind::Failure ? QStringLiteral("strong") : QString());
    ApplyTexts();
    Place();
    if (onShow)
        onShow();
}

void CPageMessage::Place() const
{
    if (m_scrolling == nullptr)
        return m_cover->setVisible(!m_caption.isEmpty());
    const int hidden = m_caption.isEmpty() ? 0 : m_scrolling->maximum() - m_scrolling->value();
    const int top = m_cover->parentWidget()->minimumHeight() - LineHeight - hidden;
    m_cover->move(0, top);
    m_cover->setVisible(hidden > 0);
    m_sign->move(ToPixelsX(10), top + 2);
    m_label->move(ToPixelsX(24), top);
}

void CPageMessage::ApplyTexts()
{
    QString text = m_caption.isEmpty() ? QString() : TranslateCaption(m_texts, m_caption);
    for (const QString& value : m_values)
        text = text.arg(value);
    m_label->setText(text);
}
