/*
 * Checks typed text against the limits in a field's Validator element and words the refusal.
 * CreateValidator chooses the class from the validator type, the edit format and the value type.
 * Validate then parses the text, compares it and leaves a message that GetErrorText returns until
 * the next call; the message is empty when the text was accepted.
 */
#include "UIFramework/Fields/Validators.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Control/GlobalUtilities.h"

#include <QLocale>

#include <concepts>
#include <optional>

namespace {

// Numbers of the messages in ITextResource. The placeholders {min}, {max} and {step} in them are
// filled in below.
enum EText : std::uint32_t { OutsideRange = 20, NoWholeNumber = 22, NoFloatingNumber = 23, NotDivisible = 24 };

// The branch is chosen at compile time; a type other than double and std::uint64_t is read as a
// signed 64-bit number.
template <class Number> Number Convert(const _bstr_t& text)
{
    if constexpr (std::same_as<Number, double>)
        return CConversions::ToDouble(text);
    else if constexpr (std::same_as<Number, std::uint64_t>)
        return CConversions::ToUInt64(text);
    else
        return CConversions::ToInt64(text);
}

// A failed conversion leaves the optional empty, which keeps "no number" apart from a typed 0.
template <class Number> std::optional<Number> Parse(const QString& text)
{
    std::optional<Number> number;
    if (text != u"-") // half a number, which the conversions take for 0
        IgnoreFailureOf([&] { number = Convert<Number>(ToBstr(text)); });
    return number;
}

template <class Number> QString Format(Number number)
{
    // The shortest digits that read back as the same double, so a limit of 0.1 is shown as 0.1 and
    // without rounding noise.
    if constexpr (std::same_as<Number, double>)
        return QString::number(number, 'g', QLocale::FloatingPointShortest);
    else
        return QString::number(number);
}

template <class Number> bool IsMultiple(Number number, Number step)
{
    // A step of 0 must be caught before the remainder, which would divide by it. Multiples count
    // from 0 and not from the minimum: with minimum 1 and step 5, 5 passes and 6 does not.
    if constexpr (std::same_as<Number, double>)
        return true;
    else
        return step <= 0 || number % step == 0;
}

QString DescribeRange(const ITextResource& texts, const QString& minimum, const QString& maximum)
{
    return texts.GetTextById(OutsideRange)
        .replace(QStringLiteral("{min}"), minimum)
        .replace(QStringLiteral("{max}"), maximum);
}

template <class Number>
std::unique_ptr<IValidator> CreateRange(const IXMLDOMNodePtr& element, const ITextResource& texts)
{
    // A missing or empty attribute gives the default. One that cannot be converted throws, and
    // CreateValidator then returns null.
    const auto read = [&](const OLECHAR* attribute, Number otherwise) {
        const _bstr_t text = CGlobalUtilities::GetNodeText(element, attribute);
        return text.empty() ? otherwise : Convert<Number>(text);
    };
    using Limits = std::numeric_limits<Number>;
    // Floating limits default to the infinities because numeric_limits<double>::min() is the
    // smallest positive normal number, which would shut out 0 and everything negative.
    const bool isFloating = std::same_as<Number, double>;
    return std::make_unique<CNumericRangeValidator<Number>>(
        read(u"./@min", isFloating ? -Limits::infinity() : Limits::min()),
        read(u"./@max", isFloating ? Limits::infinity() : Limits::max()), isFloating ? 0 : read(u"./@step", 0), texts);
}

std::unique_ptr<IValidator> Create(const IXMLDOMNodePtr& field, const ITextResource& texts)
{
    const IXMLDOMNodePtr element = field->selectSingleNode(u"./Validator");
    const _bstr_t type = element ? CGlobalUtilities::GetNodeText(element, u"./@type") : _bstr_t();
    if (type == u"numericRange_double")
        return CreateRange<double>(element, texts);
    if (type != u"numericRange")
        return nullptr;
    // Asked before the value type: with this format the limits are written in zeros and ones too,
    // so a minimum of "101" is 5.
    if (CGlobalUtilities::GetNodeText(field, u"./@editFormat") == u"%b")
        return std::make_unique<CValidatorNumericRangeBase2>(CGlobalUtilities::GetNodeText(element, u"./@min"),
            CGlobalUtilities::GetNodeText(element, u"./@max"), texts);
    // Unsigned types get their own class, since the upper half of their 64-bit range does not fit
    // a signed number.
    if (CGlobalUtilities::GetNodeText(field, u"./@valueType").View().starts_with(u"EUInt"))
        return CreateRange<std::uint64_t>(element, texts);
    return CreateRange<std::int64_t>(element, texts);
}

}

// Parsing, range and step are checked in this order, and the first failure gives the message. With
// limits 0 to 10 and step 4, "12" is outside, "6" is not divisible and "8" passes. The range test
// is written as a negation so that a NaN, which fails every comparison, is refused.
template <class Number> bool CNumericRangeValidator<Number>::Validate(const QString& text)
{
    m_errorText.clear();
    const auto number = Parse<Number>(text);
    if (!number)
        m_errorText = m_texts.GetTextById(std::same_as<Number, double> ? NoFloatingNumber : NoWholeNumber);
    else if (!(*number >= m_minimum && *number <= m_maximum))
        m_errorText = DescribeRange(m_texts, Format(m_minimum), Format(m_maximum));
    else if (!IsMultiple(*number, m_step))
        m_errorText = m_texts.GetTextById(NotDivisible).replace(QStringLiteral("{step}"), Format(m_step));
    else
        return true;
    return false;
}

// The body of Validate is in this source file, so each number type used elsewhere needs its
// instantiation here to link.
template class CNumericRangeValidator<std::int64_t>;
template class CNumericRangeValidator<std::uint64_t>;
template class CNumericRangeValidator<double>;

CValidatorNumericRangeBase2::CValidatorNumericRangeBase2(
    const _bstr_t& minimum, const _bstr_t& maximum, const ITextResource& texts)
    : m_minimumText(ToQString(minimum))
    , m_maximumText(ToQString(maximum))
    , m_texts(texts)
{
    // An empty limit keeps the initializer from the class, 0 or the largest 32-bit number.
    if (!minimum.empty())
        m_minimum = CConversions::ToUInt32(minimum, 2);
    if (!maximum.empty())
        m_maximum = CConversions::ToUInt32(maximum, 2);
}

bool CValidatorNumericRangeBase2::Validate(const QString& text)
{
    // Assumes the failure first: if the conversion throws, this message remains. Otherwise it is
    // replaced: with limits "100" and "1010", "111" is 7 and clears it, while "1011" is 11 and
    // gets the range message.
    m_errorText = m_texts.GetTextById(NoWholeNumber);
    IgnoreFailureOf([&] {
        const std::uint32_t number = CConversions::ToUInt32(ToBstr(text), 2);
        const bool isInside = number >= m_minimum && number <= m_maximum;
        m_errorText = isInside ? QString() : DescribeRange(m_texts, m_minimumText, m_maximumText);
    });
    // The message is also the result, so the texts for a refusal must not be empty.
    return m_errorText.isEmpty();
}

std::unique_ptr<IValidator> CreateValidator(const IXMLDOMNodePtr& field, const ITextResource& texts)
{
    std::unique_ptr<IValidator> validator;
    IgnoreFailureOf([&] { validator = Create(field, texts); });
    return validator;
}
