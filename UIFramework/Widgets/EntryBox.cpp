#include "UIFramework/Widgets/EntryBox.h"

#include "UIFramework/Widgets/Look.h"

#include <QSignalBlocker>
#include <QValidator>

#include <algorithm>

namespace {

class DigitsOnly final : public QValidator {
public:
    using QValidator::QValidator;
    State validate(QString& text, int&) const override
    {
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
        const QSignalBlocker blocker(this);
        QLineEdit::setText(text);
    }
    onChange();
}

void CEntryBox::AcceptDigitsOnly() { setValidator(new DigitsOnly(this)); }
void CEntryBox::TurnIntoUpperCase() { setValidator(new UpperCase(this)); }
void CEntryBox::SetRejected(bool isRejected) { SetLookProperty(*this, "bad", isRejected); }
bool CEntryBox::IsRejected() const { return property("bad").toBool(); }
