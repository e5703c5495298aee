/*
 * A line edit that tells of typed and of set text alike, and shows when the text is too long or
 * refused. Typing reaches onChange through textChanged, while SetText calls it directly. IsCut
 * compares the text with the room inside the frame, and both the shortened drawing and the tip
 * depend on it. SetRejected keeps the mark in the "bad" property, which the sheet colours, and the
 * reason in m_reason for the tip.
 */
#include "UIFramework/Widgets/EntryBox.h"

#include "UIFramework/Widgets/Look.h"
#include "UIFramework/Widgets/Tips.h"

#include <QHelpEvent>
#include <QPainter>
#include <QSignalBlocker>
#include <QStyleOptionFrame>
#include <QToolTip>
#include <QValidator>

#include <algorithm>

namespace {

class DigitsOnly final : public QValidator {
public:
    using QValidator::QValidator;
    State validate(QString& text, int&) const override
    {
        // An empty text passes too, as all_of holds for no characters. The toolkit sends
        // returnPressed only for acceptable text, so Enter works in an empty field.
        const bool isAccepted = std::all_of(text.begin(), text.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
        return isAccepted ? Acceptable : Invalid;
    }
};

class UpperCase final : public QValidator {
public:
    using QValidator::QValidator;
    State validate(QString& text, int&) const override
    {
        // One by one, so that the length and with it the caret stay.
        std::transform(text.begin(), text.end(), text.begin(), [](QChar c) { return c.toUpper(); });
        return Acceptable;
    }
};

}

CEntryBox::CEntryBox(QWidget* parent)
    : CField(parent)
{
    connect(this, &QLineEdit::textChanged, this, [this] { onChange(); });
    connect(this, &QLineEdit::returnPressed, this, [this] { onReturn(); });
}

void CEntryBox::SetText(const QString& text)
{
    {
        // The toolkit would signal only a different text. With its signal blocked and onChange
        // called by hand after the block, the notice comes exactly once either way.
        const QSignalBlocker blocker(this);
        const bool isSelected = hasSelectedText() && selectedText() == QLineEdit::text();
        QLineEdit::setText(text);
        if (isSelected) // the user is about to type over it
            selectAll();
    }
    onChange();
}

void CEntryBox::AcceptDigitsOnly() { setValidator(new DigitsOnly(this)); }
void CEntryBox::TurnIntoUpperCase() { setValidator(new UpperCase(this)); }

void CEntryBox::SetRejected(bool isRejected, const QString& reason)
{
    SetLookProperty(*this, "bad", isRejected);
    // Stored even when isRejected is false; the default empty reason clears the last one.
    m_reason = reason;
}

bool CEntryBox::IsRejected() const { return property("bad").toBool(); }

QRect CEntryBox::GetTextPlace() const
{
    QStyleOptionFrame option;
    initStyleOption(&option);
    constexpr int Margin = 2; // the toolkit's own
    return style()->subElementRect(QStyle::SE_LineEditContents, &option, this).adjusted(Margin, 0, -Margin, 0);
}

bool CEntryBox::IsCut() const { return fontMetrics().horizontalAdvance(text()) > GetTextPlace().width(); }

void CEntryBox::paintEvent(QPaintEvent* event)
{
    // With the focus, the text scrolls along with the caret, so the toolkit's own drawing stays.
    if (hasFocus() || !IsCut())
        return QLineEdit::paintEvent(event);
    QPainter painter(this);
    QStyleOptionFrame option;
    initStyleOption(&option);
    style()->drawPrimitive(QStyle::PE_PanelLineEdit, &option, &painter, this);
    const QRect place = GetTextPlace();
    // From its beginning on: the last digits alone would be another number.
    style()->drawItemText(&painter, place, Qt::AlignLeft | Qt::AlignVCenter, palette(), isEnabled(),
        fontMetrics().elidedText(text(), Qt::ElideRight, place.width()), QPalette::Text);
}

bool CEntryBox::event(QEvent* event)
{
    if (event->type() != QEvent::ToolTip || (m_reason.isEmpty() && !IsCut()))
        return QLineEdit::event(event);
    // An empty reason gets here only with a cut text.
    const QString tip = m_reason.isEmpty() ? text() : IsCut() ? text() + u'\n' + m_reason : m_reason;
    QToolTip::showText(static_cast<QHelpEvent*>(event)->globalPos(), FormatTip(tip), this);
    return true;
}
