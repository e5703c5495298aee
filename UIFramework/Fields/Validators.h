#pragma once

#include "Platform/Xml/Dom.h"
#include "UIFramework/Control/FieldInterfaces.h"
#include "UIFramework/Control/Texts.h"

#include <cstdint>
#include <limits>
#include <memory>

// For a fault that nobody explains.
inline constexpr std::uint32_t UnknownErrorText = 19;

// Of a number: both limits are allowed, and it must be a multiple of the step unless that is 0. The texts outlive it.
template <class Number> class CNumericRangeValidator final : public IValidator {
public:
    CNumericRangeValidator(Number minimum, Number maximum, const ITextResource& texts)
        : CNumericRangeValidator(minimum, maximum, 0, texts)
    {
    }
    CNumericRangeValidator(Number minimum, Number maximum, Number step, const ITextResource& texts)
        : m_minimum(minimum)
        , m_maximum(maximum)
        , m_step(step)
        , m_texts(texts)
    {
    }

    bool Validate(const QString& text) override;
    const QString& GetErrorText() const override { return m_errorText; }

private:
    const Number m_minimum;
    const Number m_maximum;
    const Number m_step;
    const ITextResource& m_texts;
    QString m_errorText;
};

using CValidatorNumericRange = CNumericRangeValidator<std::int64_t>;
using CValidatorNumericRangeUnsigned = CNumericRangeValidator<std::uint64_t>;
using CValidatorNumericRange_double = CNumericRangeValidator<double>;

// Of a number written in zeros and ones, like its limits; an empty limit is none.
class CValidatorNumericRangeBase2 final : public IValidator {
public:
    // Throws when a limit is no such number.
    CValidatorNumericRangeBase2(const _bstr_t& minimum, const _bstr_t& maximum, const ITextResource& texts);

    bool Validate(const QString& text) override;
    const QString& GetErrorText() const override { return m_errorText; }

private:
    const QString m_minimumText;
    const QString m_maximumText;
    std::uint32_t m_minimum = 0;
    std::uint32_t m_maximum = std::numeric_limits<std::uint32_t>::max();
    const ITextResource& m_texts;
    QString m_errorText;
};

// The one that the "Validator" element of a field's description or data asks for; null for none or a faulty one.
std::unique_ptr<IValidator> CreateValidator(const IXMLDOMNodePtr& field, const ITextResource& texts);
