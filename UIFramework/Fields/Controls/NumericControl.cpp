#include "UIFramework/Fields/Controls/NumericControl.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"

#include <QKeyEvent>
#include <QRegularExpression>

#include <functional>

namespace {

// Asks about each character that the user types. What he pastes or deletes passes.
class CTypingFilter final : public QObject {
public:
    CTypingFilter(QLineEdit& entry, std::function<bool(const QString&)> accepts)
        : QObject(&entry)
        , m_entry(entry)
        , m_accepts(std::move(accepts))
    {
        entry.installEventFilter(this);
    }

    bool eventFilter(QObject* watched, QEvent* event) override
    {
        if (event->type() != QEvent::KeyPress)
            return QObject::eventFilter(watched, event);
        const QString typed = static_cast<QKeyEvent*>(event)->text();
        if (typed.isEmpty() || !typed.front().isPrint())
            return false;
        QString text = m_entry.text();
        const bool hasSelection = m_entry.hasSelectedText();
        const auto start = hasSelection ? m_entry.selectionStart() : m_entry.cursorPosition();
        text.replace(start, m_entry.selectedText().size(), typed);
        return !m_accepts(text);
    }

private:
    QLineEdit& m_entry;
    const std::function<bool(const QString&)> m_accepts;
};

const QRegularExpression& GetPattern(SNumberRules::EKind kind)
{
    // The digits before the point are the first group, those behind it the second.
    static const QRegularExpression nothing(QStringLiteral("^()()$"));
    static const QRegularExpression natural(QStringLiteral("^(\\d*)()$"));
    static const QRegularExpression whole(QStringLiteral("^-?(\\d*)()$"));
    static const QRegularExpression floating(QStringLiteral("^-?(?:(\\d+)(?:\\.(\\d*))?(?:[eE]-?\\d{0,3})?)?$"));
    static const QRegularExpression hexadecimal(QStringLiteral("^([0-9A-Fa-f]*)()$"));
    switch (kind) {
    case SNumberRules::EKind::Unsigned:
        return natural;
    case SNumberRules::EKind::Signed:
        return whole;
    case SNumberRules::EKind::Floating:
        return floating;
    case SNumberRules::EKind::Hexadecimal:
        return hexadecimal;
    case SNumberRules::EKind::Nothing:
        break;
    }
    return nothing;
}

std::optional<double> Convert(const QString& text, SNumberRules::EKind kind)
{
    std::optional<double> number;
    IgnoreFailureOf([&] {
        number = kind == SNumberRules::EKind::Hexadecimal ? CConversions::ToUInt32(ToBstr(text), 16)
                                                          : CConversions::ToDouble(ToBstr(text));
    });
    return number;
}

}

void SNumberRules::SetValueType(const QString& name)
{
    struct SType {
        const char16_t* name;
        EKind kind;
        double minimum;
        double maximum;
    };
    static constexpr SType types[] = {
        { u"EUInt8", EKind::Unsigned, 0, 255 },
        { u"EUInt16", EKind::Unsigned, 0, 65535 },
        { u"EUInt24", EKind::Unsigned, 0, 16777215 },
        { u"EUInt32", EKind::Unsigned, 0, 4294967295 },
        { u"EInt8", EKind::Signed, -128, 127 },
        { u"EInt16", EKind::Signed, -32768, 32767 },
        { u"EInt24", EKind::Signed, -8388608, 8388607 },
        { u"EInt32", EKind::Signed, -2147483648.0, 2147483647 },
        { u"EFloat", EKind::Floating, -3.4e38, 3.4e38 },
        { u"EDouble", EKind::Floating, -1.7e308, 1.7e308 },
    };
    for (const SType& type : types) {
        if (name != QStringView(type.name))
            continue;
        minimum = type.minimum;
        maximum = type.maximum;
        if (!hasFormat)
            kind = type.kind;
    }
}

void SNumberRules::SetEditFormat(const QString& format)
{
    static const QRegularExpression pattern(QStringLiteral("^%(\\d*)(?:\\.(\\d+)(?=f))?([fdxX])$"));
    const auto match = pattern.match(format);
    if (!match.hasMatch())
        return;
    const QString letter = match.captured(3);
    hasFormat = true;
    kind = letter == u"f" ? EKind::Floating : letter == u"d" ? EKind::Signed : EKind::Hexadecimal;
    digits = match.captured(1).toInt();
    decimals = match.captured(2).toInt();
}

bool SNumberRules::CanBecomeNumber(const QString& text) const
{
    const auto match = GetPattern(kind).match(text);
    if (!match.hasMatch() || (digits != 0 && match.capturedLength(1) > digits)
        || (decimals != 0 && match.capturedLength(2) > decimals))
        return false;
    if (text.startsWith(u'-') && minimum >= 0)
        return false;
    // More digits only lead further away from 0, unless they belong to a negative exponent.
    const auto number = Convert(text, kind);
    if (!number || text.contains(QStringLiteral("e-"), Qt::CaseInsensitive))
        return true;
    return *number < 0 ? *number >= minimum : *number == 0 || *number <= maximum;
}

CFdtNumericControl::CFdtNumericControl(const SFieldContext& context)
    : CFdtTextControl(context)
{
    GetEntry().setAlignment(Qt::AlignRight);
    m_rules.SetEditFormat(CGlobalUtilities::GetNodeQString(context.description, u"./@editFormat"));
    new CTypingFilter(GetEntry(), [this](const QString& text) { return m_rules.CanBecomeNumber(text); });
}

void CFdtNumericControl::ReadValue(const IXMLDOMNodePtr& controlData)
{
    CFdtTextControl::ReadValue(controlData);
    ShowValue(CGlobalUtilities::GetNodeQString(controlData, u"./@value").trimmed());
    m_rules.SetValueType(CGlobalUtilities::GetNodeQString(controlData, u"./@valueType"));
    m_rules.SetEditFormat(CGlobalUtilities::GetNodeQString(controlData, u"./@editFormat"));
    const auto limit = [&](const OLECHAR* attribute, double otherwise) {
        return Convert(CGlobalUtilities::GetNodeQString(controlData, attribute), m_rules.kind).value_or(otherwise);
    };
    m_rules.minimum = limit(u"./@min", m_rules.minimum);
    m_rules.maximum = limit(u"./@max", m_rules.maximum);
}

QString CFdtNumericControl::GetTextToSend() const
{
    const QString text = GetEntry().text();
    if (m_rules.kind != SNumberRules::EKind::Hexadecimal)
        return text;
    const auto number = Convert(text, m_rules.kind);
    return number ? QString::number(std::uint32_t(*number)) : text;
}
