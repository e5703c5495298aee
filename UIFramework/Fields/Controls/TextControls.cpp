#include "UIFramework/Fields/Controls/TextControls.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Fields/Validators.h"
#include "UIFramework/Widgets/Look.h"

#include <QStringList>
#include <QValidator>

#include <algorithm>

namespace {

constexpr int WidestEntry = 400;

class PackedAscii final : public QValidator {
public:
    using QValidator::QValidator;
    State validate(QString& text, int&) const override
    {
        std::transform(
            text.begin(), text.end(), text.begin(), [](QChar c) { return c >= u'a' && c <= u'z' ? c.toUpper() : c; });
        const bool isAccepted = std::all_of(text.begin(), text.end(), [](QChar c) { return c >= u' ' && c <= u'_'; });
        return isAccepted ? Acceptable : Invalid;
    }
};

// The address as it is written; none when the text is not one.
std::optional<QString> ReadAddress(const QString& text)
{
    QStringList parts = text.split(u'.');
    if (parts.size() != 4)
        return std::nullopt;
    for (QString& part : parts) {
        bool isNumber = false;
        const uint number = part.toUInt(&isNumber);
        if (!isNumber || number > 255)
            return std::nullopt;
        part = QString::number(number);
    }
    return parts.join(u'.');
}

class CAddressValidator final : public IValidator {
public:
    explicit CAddressValidator(const ITextResource& texts)
        : m_texts(texts)
    {
    }
    bool Validate(const QString& text) override
    {
        const bool isValid = ReadAddress(text).has_value();
        m_errorText = isValid ? QString() : m_texts.GetTextById(UnknownErrorText);
        return isValid;
    }
    const QString& GetErrorText() const override { return m_errorText; }

private:
    const ITextResource& m_texts;
    QString m_errorText;
};

}

CFdtTextControl::CFdtTextControl(const SFieldContext& context)
    : CDataControlBase(context)
    , m_entry(new CEntryBox(&GetRoot()))
{
    m_validator = CreateValidator(context.description, GetController().GetTextResource());
    QSize size = ReadSize(context.description, QSize(EntryWidth, RowHeight));
    const _bstr_t length = CGlobalUtilities::GetNodeText(context.description, u"./@stringLength");
    if (!length.empty() && CConversions::ToInt32(length) > 0) {
        SetMaximumLength(CConversions::ToInt32(length));
        if (CGlobalUtilities::GetNodeText(context.description, u"./@autoSize") == u"1") {
            const int needed = m_entry->fontMetrics().horizontalAdvance(u'W') * m_entry->maxLength() + 6;
            size.setWidth(std::max(size.width(), std::min(needed, WidestEntry)));
        }
    }
    SetEntry(*m_entry, size);
    AddUnit();
    m_entry->onReturn = [this] { Commit(); };
    m_entry->onLeave = [this] { Commit(); };
    m_entry->onChange = [this] {
        if (IsReceiving())
            return;
        m_isTyped = true;
        ForgetRefusal();
        UpdateState();
    };
}

void CFdtTextControl::SetMaximumLength(std::int32_t length)
{
    constexpr std::int32_t Longest = 32767; // in the toolkit
    if (length < 0 || std::min(length, Longest) == m_entry->maxLength())
        return;
    // With a new length the entry forgets that the user is typing.
    const bool isModified = m_entry->isModified();
    m_entry->setMaxLength(std::min(length, Longest));
    m_entry->setModified(isModified);
}

void CFdtTextControl::ShowValue(const QString& value)
{
    if (m_entry->hasFocus() && m_entry->isModified())
        return;
    // The caret and a selection stay where nothing changes.
    if (m_entry->text() != value)
        m_entry->SetText(value);
    m_entry->setModified(false);
    m_isTyped = false;
}

std::unique_ptr<IValidator> CFdtTextControl::MakeValidator(const IXMLDOMNodePtr& field) const
{
    return CreateValidator(field, GetController().GetTextResource());
}

void CFdtTextControl::ReadValue(const IXMLDOMNodePtr& controlData)
{
    m_validator = MakeValidator(controlData);
    if (const _bstr_t length = CGlobalUtilities::GetNodeText(controlData, u"./@stringLength"); !length.empty())
        SetMaximumLength(CConversions::ToInt32(length));
    if (const auto value = ReadText(controlData, u"./@value"))
        ShowValue(*value);
}

void CFdtTextControl::AllowEntry(bool isAllowed)
{
    SetLookProperty(*m_entry, "readOnly", !isAllowed);
    // Its text can still be selected and copied.
    m_entry->setFocusPolicy(isAllowed ? Qt::StrongFocus : Qt::ClickFocus);
}

QString CFdtTextControl::FindFault()
{
    return m_validator == nullptr || m_validator->Validate(m_entry->text()) ? QString() : m_validator->GetErrorText();
}

void CFdtTextControl::Commit()
{
    if (IsReceiving() || !m_entry->isModified())
        return;
    m_entry->setModified(false);
    Send<CTextDataSetEvent>(GetTextToSend(), FindFault().isEmpty());
}

CFdtPackedAsciiControl::CFdtPackedAsciiControl(const SFieldContext& context)
    : CFdtTextControl(context)
{
    GetEntry().setValidator(new PackedAscii(&GetEntry()));
}

CFdtIPAddressControl::CFdtIPAddressControl(const SFieldContext& context)
    : CFdtTextControl(context)
{
    UpdateFromControlData(context.description);
}

std::unique_ptr<IValidator> CFdtIPAddressControl::MakeValidator(const IXMLDOMNodePtr&) const
{
    return std::make_unique<CAddressValidator>(GetController().GetTextResource());
}

void CFdtIPAddressControl::ReadValue(const IXMLDOMNodePtr& controlData)
{
    CFdtTextControl::ReadValue(controlData);
    const QString value = CGlobalUtilities::GetNodeQString(controlData, u"./@value");
    ShowValue(ReadAddress(value).value_or(QStringLiteral("0.0.0.0")));
}

QString CFdtIPAddressControl::GetTextToSend() const
{
    return ReadAddress(GetEntry().text()).value_or(GetEntry().text());
}
