#include "DevicePages/PageMessage.h"

#include "UIFramework/Display/SharedIcon.h"
#include "UIFramework/Pages/PageFields.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Look.h"

#include <QScrollArea>
#include <QTimer>

CPageMessage::CPageMessage(QWidget& page, const ITextResource& texts)
    : m_texts(texts)
    , m_cover(nullptr)
    , m_sign(new CSharedIcon(&page))
    , m_label(new CLabel(&page))
{
    constexpr int Height = 20;
    const int top = page.minimumHeight();
    m_sign->setGeometry(ToPixelsX(10), top + 2, 16, 16);
    m_label->setGeometry(ToPixelsX(24), top, page.minimumWidth() - ToPixelsX(30), Height);
    page.setMinimumHeight(top + Height);
}

CPageMessage::CPageMessage(QWidget& page, const ITextResource& texts, const QRect& place)
    : m_texts(texts)
    , m_cover(new QWidget(&page))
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
    if (m_cover != nullptr)
        m_cover->setVisible(!caption.isEmpty());
    if (kind != EKind::Note && scrollsToSight)
        ScrollToSight();
    if (onShow)
        onShow();
}

// The user may have a small window. He may be about to see the page first.
void CPageMessage::ScrollToSight() const
{
    QTimer::singleShot(0, m_sign, [sign = m_sign] {
        for (QWidget* widget = sign; widget != nullptr; widget = widget->parentWidget()) {
            if (auto* area = qobject_cast<QScrollArea*>(widget))
                area->ensureWidgetVisible(sign, 0, 4);
        }
    });
}

void CPageMessage::ApplyTexts()
{
    QString text = m_caption.isEmpty() ? QString() : TranslateCaption(m_texts, m_caption);
    for (const QString& value : m_values)
        text = text.arg(value);
    m_label->setText(text);
}
