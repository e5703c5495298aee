/*
 * Creates validators from XML field descriptions and compares both their verdict and their error
 * text with a table. A stand-alone text resource supplies recognisable messages, so each expected
 * text also tells which message was chosen. Descriptions that yield no validator are checked at
 * the end.
 */
#include "UIFramework/Fields/Validators.h"
#include "Tests/UIFramework/Control/FakeController.h"
#include "UIFramework/Control/GlobalUtilities.h"

#include <gtest/gtest.h>

namespace {

struct CRangeTexts final : ITextResource {
    QString GetText(const QString&) const override { return {}; }
    QString GetTextById(std::uint32_t id) const override
    {
        // Only the range and step texts have places to fill in. Any other id comes back as its own
        // number, so an expected 22 or 23 means the text with that id.
        return id == 20 ? QStringLiteral("{min} to {max}")
            : id == 24  ? QStringLiteral("by {step}")
                        : QString::number(id);
    }
};

TEST(Validators, CheckWhatTheirDescriptionAsksFor)
{
    // An empty message means that the input is valid. Both limits belong to the range, and 101 is
    // reported for the range although it misses the step too. With %b the limits are binary like
    // the input: 10 to 1111 is 2 to 15, so 11 (3) passes and 10000 (16) does not.
    const struct {
        const char16_t* field;
        const char16_t* input;
        const char* message;
    } cases[] = {
        { u"<F><Validator type='numericRange' min='0' max='100' step='5'/></F>", u"100", "" },
        { u"<F><Validator type='numericRange' min='0' max='100' step='5'/></F>", u"101", "0 to 100" },
        { u"<F><Validator type='numericRange' min='0' max='100' step='5'/></F>", u"7", "by 5" },
        { u"<F><Validator type='numericRange' min='-5'/></F>", u"-", "22" },
        { u"<F><Validator type='numericRange'/></F>", u"", "22" },
        { u"<F valueType='EUInt32'><Validator type='numericRange' min='1'/></F>", u"18446744073709551615", "" },
        { u"<F valueType='EUInt32'><Validator type='numericRange' min='1'/></F>", u"-1", "22" },
        { u"<F><Validator type='numericRange_double' min='0.1' max='5'/></F>", u"0.1", "" },
        { u"<F><Validator type='numericRange_double' min='0.1' max='5'/></F>", u"0.05", "0.1 to 5" },
        { u"<F><Validator type='numericRange_double'/></F>", u"1,5", "23" },
        { u"<F editFormat='%b'><Validator type='numericRange' min='10' max='1111'/></F>", u"11", "" },
        { u"<F editFormat='%b'><Validator type='numericRange' min='10' max='1111'/></F>", u"2", "22" },
        { u"<F editFormat='%b'><Validator type='numericRange' min='10' max='1111'/></F>", u"10000", "10 to 1111" },
    };
    const CRangeTexts texts;
    for (const auto& [field, input, message] : cases) {
        const auto element = CGlobalUtilities::CreateDocumentFromText(field)->documentElement();
        const auto validator = CreateValidator(element, texts);
        ASSERT_NE(nullptr, validator) << _bstr_t(field);
        // Validate has to run before GetErrorText, which reports on that input.
        EXPECT_EQ(*message == '\0', validator->Validate(ToQString(input))) << _bstr_t(field) << _bstr_t(input);
        EXPECT_EQ(message, validator->GetErrorText().toStdString()) << _bstr_t(field) << _bstr_t(input);
    }
    // No validator element, a type in the wrong case and a limit that is no number all give null,
    // so callers must check for it.
    for (const char16_t* field :
        { u"<F/>", u"<F><Validator type='NumericRange'/></F>", u"<F><Validator type='numericRange' min='abc'/></F>" }) {
        const auto element = CGlobalUtilities::CreateDocumentFromText(field)->documentElement();
        EXPECT_EQ(nullptr, CreateValidator(element, texts)) << _bstr_t(field);
    }
}

}
