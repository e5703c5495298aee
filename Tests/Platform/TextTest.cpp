/*
 * Checks the text, number and value types of the platform layer: _bstr_t with its conversions,
 * FormatText, the number readers, and _variant_t with the VARIANT functions. Many tests are tables
 * that set an input beside the exact result, so a new case is mostly a new row. Besides results
 * they pin down ownership: which texts may share a buffer, who frees a string, and how many
 * references a variant holds.
 */
#include "Platform/Com/ComError.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Text/Format.h"
#include "Platform/Text/Numbers.h"
#include "Platform/Text/Variant.h"

#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <thread>
#include <vector>

namespace {

TEST(Bstr, ChangesNoTextThatOthersHold)
{
    _bstr_t text = u"Zone";
    // May share its buffer with text, so both appends below have to leave that buffer alone.
    const _bstr_t copy = text;
    text += u" 1";
    // Source and target are the same text here; the old buffer must live until it has been read
    // twice.
    text += text;
    EXPECT_EQ(text, u"Zone 1Zone 1");
    EXPECT_EQ(copy, u"Zone");

    *text.GetAddress() = _bstr_t(u"new").Copy();
    EXPECT_EQ(u"a " + text + u" b" + copy, u"a new bZone");
    const BSTR owned = text.Copy();
    EXPECT_NE(owned, text.GetBSTR());
    // The pointer is taken over and not copied, so from here on the temporary owns the string and
    // owned must not be freed again.
    EXPECT_EQ(_bstr_t::Attach(owned).GetBSTR(), owned);
}

TEST(Bstr, TellsATextNeverSetFromAnEmptyOneOnlyOutward)
{
    const _bstr_t never;
    const _bstr_t empty = u"";
    EXPECT_EQ(never.GetBSTR(), nullptr);
    // By COM's convention a null BSTR and an empty one mean the same text, so the two differ as
    // pointers but compare as equal.
    EXPECT_NE(empty.GetBSTR(), nullptr);
    EXPECT_EQ(never, empty);
    EXPECT_EQ(never, static_cast<const OLECHAR*>(nullptr));
    EXPECT_STREQ(never.ToUtf8().c_str(), "");
    // A copy of a text never set is a real, empty string, for receivers that expect a pointer.
    EXPECT_NE(_bstr_t::Attach(never.Copy()).GetBSTR(), nullptr);
    EXPECT_EQ(_bstr_t::FromBstr(nullptr).GetBSTR(), nullptr);
}

TEST(Bstr, OrdersByUnitsAndKeepsZeros)
{
    // The length is given because a plain pointer would end at the zero and leave "a".
    const _bstr_t withZero = std::u16string_view(u"a\0b", 3);
    // A BSTR stores its length ahead of the text, so the zero does not cut it off on the way back.
    EXPECT_EQ(_bstr_t::FromBstr(withZero.GetBSTR()).length(), 3u);
    EXPECT_LT(_bstr_t(u"a"), withZero);
    EXPECT_LT(_bstr_t(u"ab"), u"abc");
    // By units a pair comes before the last characters of the basic plane, by characters it would not.
    EXPECT_LT(_bstr_t(u"\U0001F600"), u"\uFFFD");
}

TEST(Bstr, ConvertsTheAnsiCodePage)
{
    std::string all;
    // Starts at 1, since a zero would end the string that c_str hands over. The other 255 bytes
    // must come back unchanged.
    for (int code = 1; code < 256; ++code)
        all.push_back(static_cast<char>(code));
    EXPECT_EQ(_bstr_t(all.c_str()).ToAnsi(), all);
    // The literal is split because "\xB0C" would be read as one escape with three digits.
    EXPECT_EQ(_bstr_t("\x80 20 \xB0"
                      "C"),
        u"\u20AC 20 \u00B0C");
    EXPECT_EQ(_bstr_t(u"\u0416x").ToAnsi(), "?x");
}

TEST(Bstr, ConvertsUtf8AndReplacesWhatIsBroken)
{
    const _bstr_t text = u"\u00B0C \u20AC \U0001F600";
    EXPECT_EQ(text.ToUtf8(),
        "\xC2\xB0"
        "C \xE2\x82\xAC \xF0\x9F\x98\x80");
    EXPECT_EQ(_bstr_t::FromUtf8(text.ToUtf8()), text);
    // Each half of a pair that stands alone becomes U+FFFD, EF BF BD in UTF-8, and the x between
    // them stays.
    EXPECT_EQ(_bstr_t(std::u16string { 0xD83D, u'x', 0xDE00 }).ToUtf8(), "\xEF\xBF\xBDx\xEF\xBF\xBD");
    // Cut short, too long a form, a surrogate, beyond the last character.
    for (const char* broken : { "\xE2\x82", "\xC0\x80", "\xE0\x80\x80", "\xED\xA0\x80", "\xF4\x90\x80\x80", "\xFF" })
        EXPECT_TRUE(_bstr_t::FromUtf8(broken).View().starts_with(u'\uFFFD')) << static_cast<int>(broken[0]);
    // C3 announces a second byte, but "(" cannot be one. Just the C3 is replaced, and "(" is read
    // anew.
    EXPECT_EQ(_bstr_t::FromUtf8("\xC3(x"), u"\uFFFD(x");
}

TEST(BstrThreads, SharesOneTextBetweenThreads)
{
    _bstr_t shared = u"shared";
    // Declared after shared and therefore destroyed first, which joins the threads before the text
    // they came from goes.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i) {
        // The capture gives each thread a _bstr_t of its own; what they have in common is the text
        // behind it.
        threads.emplace_back([text = shared] {
            for (int round = 0; round < 2000; ++round) {
                const _bstr_t copy = text;
                ASSERT_EQ(copy, u"shared");
            }
        });
    }
    // Gives up this thread's hold while the others may still be copying.
    shared = u"";
}

// Passed to FormatText as it is, to show that an unscoped enumeration prints as its number.
enum PlainNumber { Seven = 7 };

TEST(Format, PrintsAsTheOriginalLibrary)
{
    const std::uint32_t large = 4000000000;
    // Arguments of 32 bits follow the sign of the directive: 4000000000 as %d gives 4000000000 -
    // 4294967296 = -294967296. Those of 64 bits keep their full value even at %d, as 5000000000
    // shows. Smaller ones are widened first, so an int8 of -1 prints as FFFFFFFF. A half is
    // rounded to the even digit, which makes 2.5 at %.0f a 2.
    const std::pair<_bstr_t, const OLECHAR*> cases[] = {
        { FormatText(u"%ld %d %u %lu", -1, large, -1, large), u"-1 -294967296 4294967295 4000000000" },
        { FormatText(u"%I64d %I64u %lld", std::numeric_limits<std::int64_t>::min(), ~0ULL, -1),
            u"-9223372036854775808 18446744073709551615 -1" },
        { FormatText(u"%d %u", 5000000000, 5000000000u), u"5000000000 5000000000" },
        { FormatText(u"0x%08X %02x %#x %X", 0xBEEF, std::uint8_t { 10 }, 255, std::int8_t { -1 }),
            u"0x0000BEEF 0a 0xff FFFFFFFF" },
        { FormatText(u"[%04d-%02d-%2d] %+d %-3d|", 24, 7, 5, 3, Seven), u"[0024-07- 5] +3 7  |" },
        { FormatText(u"%.18g %01.2f %G %.0f", 0.1, -0.001, 2e9, 2.5), u"0.100000000000000006 -0.00 2E+09 2" },
        { FormatText(u"%.2f", 3.4028234663852886e38), u"340282346638528859811704183484516925440.00" },
        { FormatText(u"%.1f %g", 20, 100u), u"20.0 100" },
        { FormatText(u"%-6s|%6s|%.2s|%c", u"t63", _bstr_t(u"\u00B0C"), u"long", u'x'), u"t63   |    \u00B0C|lo|x" },
        { FormatText(u"100%% [%]"), u"100% [%]" },
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(text, expected);
}

TEST(Format, NeverReadsWhatIsNotThere)
{
    // A directive without an argument is printed as it stands.
    EXPECT_EQ(FormatText(u"%s and %s", u"one"), u"one and %s");
    // One that does not fit its argument is printed too but still uses it up: 5, "five" and 5.5
    // are passed over, and the last %d gets the 5.
    EXPECT_EQ(FormatText(u"%s %d %d %d", 5, u"five", 5.5, 5), u"%s %d %d 5");
    EXPECT_EQ(FormatText(u"%n%p%*d%", 1), u"%n%p%*d%");
    EXPECT_EQ(FormatText(u"%999999999999d %.5000f", 1, 1.0), u"%999999999999d %.5000f");
    // 1.7e308 has 309 digits before the point, then come the point and 1000 decimals. That is more
    // than the width of 1000, so no padding is added.
    EXPECT_EQ(FormatText(u"%-1000.1000f", 1.7e308).length(), 309u + 1 + 1000);
}

TEST(Numbers, ReadsIntegersAt32Bits)
{
    struct Case {
        const OLECHAR* text;
        int radix;
        std::int32_t value;
        // Units used up, leading blanks and sign included: " \t-12 x" gives 5. Without a digit it
        // is 0, even for "  -".
        std::size_t length;
        bool isOutOfRange = false;
    };
    // Radix 0 takes the base from the prefix, so "08" is octal and stops before the 8. "0x" with
    // no digit after it is read as "0". Too large a number gives the nearest limit, and its
    // remaining digits are used up all the same.
    const Case cases[] = {
        { u" \t-12 x", 10, -12, 5 },
        { u"+ff", 16, 255, 3 },
        { u"0xfFg", 0, 255, 4 },
        { u"0x", 16, 0, 1 },
        { u"017", 0, 15, 3 },
        { u"08", 0, 0, 1 },
        { u"2147483647", 10, 2147483647, 10 },
        { u"-2147483648", 10, std::numeric_limits<std::int32_t>::min(), 11 },
        { u"2147483648", 10, 2147483647, 10, true },
        { u"-99999999999999999999999", 10, std::numeric_limits<std::int32_t>::min(), 24, true },
        { u"", 10, 0, 0 },
        { u"  -", 10, 0, 0 },
        { u"x", 10, 0, 0 },
    };
    for (const Case& expected : cases) {
        const auto number = ParseInt32(expected.text, expected.radix);
        EXPECT_EQ(number.value, expected.value) << _bstr_t(expected.text);
        EXPECT_EQ(number.length, expected.length) << _bstr_t(expected.text);
        EXPECT_EQ(number.isOutOfRange, expected.isOutOfRange) << _bstr_t(expected.text);
    }
    EXPECT_EQ(ParseUInt32(u"4294967295", 10).value, 4294967295u);
    // A minus is allowed here and wraps around: 0 - 1 is 4294967295.
    EXPECT_EQ(ParseUInt32(u"-1", 10).value, 4294967295u);
    EXPECT_TRUE(ParseUInt32(u"4294967296", 10).isOutOfRange);
}

TEST(Numbers, ReadsDecimalNotationOnly)
{
    EXPECT_EQ(ParseDouble(u" -1.5e3x").value, -1500);
    EXPECT_EQ(ParseDouble(u" -1.5e3x").length, 7u);
    // An e without digits is no exponent, so just ".5" is read.
    EXPECT_EQ(ParseDouble(u".5e").length, 2u);
    EXPECT_EQ(ParseDouble(u"0x10").length, 1u);
    EXPECT_EQ(ParseDouble(u"1,5").value, 1);
    EXPECT_EQ(ParseDouble(u"3.4028234663852886e38").value, 3.4028234663852886e38);
    for (const OLECHAR* text : { u"", u"-", u".", u"e5", u"nan", u"-inf", u"--1" })
        EXPECT_EQ(ParseDouble(text).length, 0u) << _bstr_t(text);
    EXPECT_TRUE(ParseDouble(u"1e999").isOutOfRange);
    // Too small to be told from zero counts as out of range, whereas "0e5" below is a true zero.
    EXPECT_TRUE(ParseDouble(u"1e-999").isOutOfRange);
    EXPECT_FALSE(ParseDouble(u"0e5").isOutOfRange);
}

TEST(Variant, ConvertsByValue)
{
    struct Case {
        _variant_t value;
        VARTYPE type;
        const OLECHAR* text; // of the converted value; null when that fails
    };
    // A named variable keeps the type at 32 bits; the literal -2147483648 would be a long.
    const std::int32_t minimum = std::numeric_limits<std::int32_t>::min();
    const Case cases[] = {
        { u"255", VT_UI1, u"255" },
        { u"256", VT_UI1, nullptr },
        { u"-1", VT_UI1, nullptr },
        { u" 12 ", VT_I4, u"12" },
        { u"2.5", VT_I4, u"2" },
        { u"12x", VT_I4, nullptr },
        { u"", VT_I4, nullptr },
        { u"18446744073709551615", VT_UI8, u"18446744073709551615" },
        { u"9223372036854775807", VT_I8, u"9223372036854775807" },
        { u"9223372036854775808", VT_I8, nullptr },
        { u"True", VT_BOOL, u"-1" },
        { u"0", VT_BOOL, u"0" },
        { u"maybe", VT_BOOL, nullptr },
        { u"1e400", VT_R8, nullptr },
        { u"1900-01-01", VT_DATE, nullptr }, // a date has no text
        { minimum, VT_BSTR, u"-2147483648" },
        { 0.1, VT_BSTR, u"0.1" },
        { 1e300, VT_R4, nullptr },
        { 4000000000u, VT_I4, nullptr },
        { _variant_t(7, VT_UINT), VT_BSTR, u"7" },
        { _variant_t(), VT_BSTR, u"" },
        { _variant_t(), VT_I4, u"0" },
        { u"", VT_EMPTY, u"" },
        { u"x", VT_EMPTY, nullptr },
    };
    for (const Case& row : cases) {
        // The 5 has to survive a failed conversion, which shows that the target is not touched
        // before success is certain.
        _variant_t converted = 5;
        const HRESULT result = VariantChangeType(&converted, &row.value, row.type);
        if (SUCCEEDED(result) && row.type != VT_DATE) {
            ASSERT_NE(row.text, nullptr) << row.value.ToText();
            EXPECT_EQ(converted.vt, row.type);
            EXPECT_EQ(converted.ToText(), row.text);
        } else if (FAILED(result)) {
            EXPECT_EQ(row.text, nullptr) << row.value.ToText();
            EXPECT_EQ(converted.ToInt32(), 5);
        }
    }
    // Days counted from 30 December 1899; 2024 has a 29 February, 2023 has none.
    EXPECT_EQ(_variant_t(u"2024-02-29").ChangeType(VT_DATE).date, 45351);
    EXPECT_THROW(_variant_t(u"2023-02-29").ChangeType(VT_DATE), _com_error);
}

TEST(Variant, RefusesNullAndUnknownTypes)
{
    VARIANT null;
    null.vt = VT_NULL;
    _variant_t target = u"kept";
    EXPECT_EQ(VariantChangeType(&target, &null, VT_BSTR), DISP_E_TYPEMISMATCH);
    VARIANT foreign;
    foreign.vt = static_cast<VARTYPE>(0x2011);
    EXPECT_EQ(VariantCopy(&target, &foreign), DISP_E_BADVARTYPE);
    // Neither failure above may clear the target before it is noticed.
    EXPECT_EQ(target.ToText(), u"kept");
    EXPECT_THROW(_variant_t { foreign }, _com_error);
}

TEST(Variant, OwnsWhatItHolds)
{
    ComPtr<ICreateErrorInfo> object;
    CreateErrorInfo(object.GetAddress());
    // COM offers no way to ask for the count, but Release returns what is left, which after an
    // AddRef is the count as it was.
    const auto countReferences = [&] {
        object->AddRef();
        return object->Release();
    };
    {
        const _variant_t first(object.Get());
        _variant_t second = first;
        second = u"text";
        _variant_t third = first;
        // Detach and Attach move the reference without counting. The three that remain belong to
        // object, first and fourth, as second has given its own up for a text and third is empty.
        VARIANT raw = third.Detach();
        const _variant_t fourth = _variant_t::Attach(raw);
        EXPECT_EQ(raw.vt, VT_EMPTY);
        EXPECT_EQ(countReferences(), 3u);
        // Source and target are one variant, so its text must not be freed before it has been
        // converted.
        VariantChangeType(&second, &second, VT_BSTR);
        EXPECT_EQ(second.ToText(), u"text");
    }
    EXPECT_EQ(countReferences(), 1u);
}

}
