/*
 * Checks the helpers that turn texts into values and back: numbers, flags, bytes, addresses,
 * enumerations, text pieces and paths. Conversions run through Outcome, which makes either the
 * converted text or the exception's message into one string, so that good and bad input share a
 * table. The stream tests use a stream of their own which hides short reads and writes. The path
 * tests work on the real folder of the running program.
 */
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "Platform/Com/ComObject.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <functional>
#include <limits>

using testing::ElementsAre;

namespace {

// What a conversion gives, as a text, or what it throws.
std::string Outcome(const std::function<_bstr_t()>& convert)
{
    // Catches std::exception and what derives from it; anything else passes through and fails the
    // test.
    try {
        return convert().ToUtf8();
    } catch (const std::exception& error) {
        return error.what();
    }
}

// The parameter type lets the compiler pick the overload and deduce Number. Default arguments are
// lost through a function pointer, so the radix is always handed over.
template <class Number> std::string Read(Number (*convert)(const _bstr_t&, int), const _bstr_t& text, int radix = 10)
{
    return Outcome([&] { return CConversions::ToString(convert(text, radix)); });
}

constexpr const char* IsEmpty = "Input is empty";
constexpr const char* InvalidFormat = "Input format is not valid";
constexpr const char* OutOfRange = "Value is out of range";

}

TEST(Conversions, ReadsWholeNumbersOfEveryWidth)
{
    // Each row holds a text and its outcome for four widths. A blank is accepted before a number,
    // not after it. A minus is refused for unsigned types, also behind a blank, where the C
    // library would wrap the value around. 256 is the first value too large for 8 bits, 65536 for
    // 16 and 2147483648 for signed 32.
    for (const auto& [text, int32, uint32, uint16, uint8] : std::initializer_list<std::array<const char*, 5>> {
             { "", IsEmpty, IsEmpty, IsEmpty, IsEmpty },
             { " 12", "12", "12", "12", "12" },
             { "12 ", InvalidFormat, InvalidFormat, InvalidFormat, InvalidFormat },
             { "x", InvalidFormat, InvalidFormat, InvalidFormat, InvalidFormat },
             { "-1", "-1", InvalidFormat, InvalidFormat, InvalidFormat },
             { " -1", "-1", InvalidFormat, InvalidFormat, InvalidFormat },
             { "255", "255", "255", "255", "255" },
             { "256", "256", "256", "256", OutOfRange },
             { "65536", "65536", "65536", OutOfRange, OutOfRange },
             { "2147483648", OutOfRange, "2147483648", OutOfRange, OutOfRange },
             { "99999999999", OutOfRange, OutOfRange, OutOfRange, OutOfRange },
         }) {
        SCOPED_TRACE(text);
        EXPECT_EQ(Read(CConversions::ToInt32, text), int32);
        EXPECT_EQ(Read(CConversions::ToUInt32, text), uint32);
        EXPECT_EQ(Read(CConversions::ToUInt16, text), uint16);
        EXPECT_EQ(Read(CConversions::ToUInt8, text), uint8);
    }
    EXPECT_EQ(Read(CConversions::ToInt32, u"ff", 16), "255");
    EXPECT_EQ(Read(CConversions::ToInt16, u"-32768"), "-32768");
    // The lowest 8-bit value is -128; this is one below it.
    EXPECT_EQ(Read(CConversions::ToInt8, u"-129"), OutOfRange);
}

TEST(Conversions, Reads64BitNumbersUpToTheirLimits)
{
    const auto read = [](const _bstr_t& text) {
        return Outcome([&] { return CConversions::ToString(CConversions::ToInt64(text)); });
    };
    EXPECT_EQ(read(u"9223372036854775807"), "9223372036854775807");
    // The 64-bit conversions differ from the narrower ones: a number one too large counts as a
    // wrong format, not as out of range.
    EXPECT_EQ(read(u"9223372036854775808"), InvalidFormat);
    EXPECT_EQ(read(u"-9223372036854775808"), "-9223372036854775808");
    // A lone sign is taken as 0, while the blank in the next line, accepted by the narrower
    // conversions, is refused here.
    EXPECT_EQ(read(u"-"), "0");
    EXPECT_EQ(read(u" 1"), InvalidFormat);
    EXPECT_EQ(CConversions::ToUInt64(u"+18446744073709551615"), std::numeric_limits<std::uint64_t>::max());
    EXPECT_EQ(Outcome([] { return CConversions::ToString(CConversions::ToUInt64(u"-1")); }), InvalidFormat);
}

TEST(Conversions, WritesNumbersAndTimes)
{
    EXPECT_EQ(CConversions::ToString(std::numeric_limits<std::int32_t>::min()), u"-2147483648");
    EXPECT_EQ(CConversions::ToString(std::int16_t { -1 }), u"-1");
    // The double nearest to 0.1 lies about 5.55e-18 above it, which shows as a 6 in the eighteenth
    // place after the point.
    EXPECT_EQ(CConversions::ToString(0.1), u"0.100000000000000006");
    EXPECT_EQ(CConversions::ToString(-2.345, 2), u"-2.35");
    // The longest number there is: a sign, 309 digits, the point and 3 decimals make 314
    // characters, so the conversion needs room for all of them.
    EXPECT_EQ(CConversions::ToString(-std::numeric_limits<double>::max(), 3).length(), 1 + 309 + 1 + 3);
    const SYSTEMTIME time { 2008, 3, 14, 9, 5, 7, 42 };
    EXPECT_EQ(CConversions::ToString(&time, false), u"2008-03-14");
    // Every part is padded to its width: month 3 becomes 03 and 42 milliseconds become 042.
    EXPECT_EQ(CConversions::ToString(&time, true), u"2008-03-14T09:05:07.042");
    EXPECT_EQ(Outcome([] { return CConversions::ToString(nullptr, true); }), IsEmpty);
    // VARIANT_TRUE is -1, so a 1 does not count as true here.
    EXPECT_EQ(CConversions::VariantBoolToString(1), u"VARIANT_FALSE");
}

TEST(Conversions, ReadsFlagsByTheirExactText)
{
    // The two functions read different spellings, ToBool the lower and ToBOOL the upper case, and
    // neither takes the other's. An empty text is false for ToBool.
    EXPECT_TRUE(CConversions::ToBool(u"true"));
    EXPECT_FALSE(CConversions::ToBool(u""));
    EXPECT_THROW(CConversions::ToBool(u"TRUE"), std::runtime_error);
    EXPECT_TRUE(CConversions::ToBOOL(u"TRUE"));
    EXPECT_THROW(CConversions::ToBOOL(u"true"), std::runtime_error);
}

TEST(Conversions, TakesOnlyTwoHexadecimalDigitsForAByte)
{
    const auto convert = [](const _bstr_t& text, bool removeBlanks = false) {
        return Outcome([&] {
            const auto bytes = CConversions::to_byte_array(text, removeBlanks);
            return CConversions::ToHexString(bytes.empty() ? nullptr : bytes.data(), bytes.size());
        });
    };
    EXPECT_EQ(convert(u"0aFf"), "0AFF");
    EXPECT_EQ(convert(u""), "");
    EXPECT_EQ(convert(u"0A FF", true), "0AFF");
    // Without its blank the text has three digits, which cannot be split into pairs; that has a
    // message of its own.
    EXPECT_EQ(convert(u"0A F", true), "Invalid argument at CConversions::to_byte_array");
    // All have the right length of two. A general number parser would accept a sign, a leading
    // blank or the start of a 0x prefix; here each character must itself be a digit.
    for (const OLECHAR* text : { u"0G", u"-1", u" 1", u"0x" })
        EXPECT_EQ(convert(text), InvalidFormat) << _bstr_t(text);
}

TEST(Conversions, ReadsAddressesOfFourNumbers)
{
    const auto convert = [](const _bstr_t& text) {
        return Outcome([&] { return CConversions::IPAddressToString(CConversions::ToIPAddress(text)); });
    };
    // The first number goes into the highest byte: 192 is C0, 168 is A8, then 00 and 01.
    EXPECT_EQ(CConversions::ToIPAddress(u"192.168.0.1"), 0xC0A80001);
    EXPECT_EQ(convert(u"192.168.0.1"), "192.168.0.1");
    EXPECT_EQ(convert(u""), "0.0.0.0");
    EXPECT_EQ(convert(u"192.168.0.256"), OutOfRange);
    // Text behind the fourth number gets its own message, while a number that is absent counts as
    // a wrong format.
    EXPECT_EQ(convert(u"1.2.3.4x"), "Invalid IP address");
    EXPECT_EQ(convert(u"1.2.3"), InvalidFormat);
    EXPECT_EQ(convert(u"1.2.3."), InvalidFormat);
}

TEST(StringUtilities, CutsAndJoinsTexts)
{
    using S = CStringUtilities;
    // The vertical tab is not among the characters trimmed, so it stays and also ends the
    // trimming.
    EXPECT_EQ(S::Trim(u"\t x\v \r\n"), u"x\v");
    EXPECT_EQ(S::TrimRight(u"   "), u"");
    EXPECT_EQ(S::AfterLastOf(u"a\\b/c", u"/\\"), u"c");
    // Without any of the separators the whole text comes back.
    EXPECT_EQ(S::AfterLastOf(u"abc", u"\\"), u"abc");
    EXPECT_EQ(S::BeforeFirstOf(u"a;b;c", u";"), u"a");
    EXPECT_EQ(S::Mid(u"abc", 1, 2), u"bc");
    // Asking for more than is left gives nothing, not the remaining c.
    EXPECT_EQ(S::Mid(u"abc", 2, 2), u"");
    // Start plus count would wrap around: 4 and the largest size add up to 3, which looks like a
    // valid end in a text of length 3.
    EXPECT_EQ(S::Mid(u"abc", 4, std::numeric_limits<std::size_t>::max()), u"");
    // Only the first occurrence is replaced.
    EXPECT_EQ(S::Replace(u"{0}-{0}", u"{0}", u"a"), u"a-{0}");
    // One separator remains between the parts, whether both sides bring one or neither does.
    EXPECT_EQ(S::Join(u"c:\\x\\", u"\\y", u"\\"), u"c:\\x\\y");
    EXPECT_EQ(S::Join(u"c:\\x", u"y", u"\\"), u"c:\\x\\y");
    std::vector<_bstr_t> parts;
    // Each character of the last argument separates by itself, and empty parts are kept: four
    // separators give five parts.
    S::Split(u";a;;b,", parts, u";,");
    EXPECT_THAT(parts, ElementsAre(u"", u"a", u"", u"b", u""));
}

TEST(StringUtilities, ComparesAndChangesCase)
{
    using S = CStringUtilities;
    EXPECT_TRUE(S::IsEqual(u"AbC", u"aBc", true));
    EXPECT_FALSE(S::IsEqual(u"AbC", u"aBc"));
    EXPECT_FALSE(S::IsEqual(u"ab", u"abc", true));
    EXPECT_EQ(S::ToLower(u"ÄÖ.XML Ω"), u"äö.xml ω");
    EXPECT_EQ(S::ToUpper(u"ä1"), u"Ä1");
    // A search from the front finds aa at 0, not at the end, so it could not answer the first
    // question. An empty ending fits any text.
    EXPECT_TRUE(S::EndsWith(u"aaa", u"aa") && S::EndsWith(u"x", u"") && S::Contains(u"abc", u"bc"));
}

TEST(StringUtilities, StoresATextAsItsByteCountAndCharacters)
{
    const ComPtr<IStream> stream = Platform::CreateMemoryStream();
    CStringUtilities::WriteToStream(u"AB", stream.Get());
    CStringUtilities::WriteToStream(u"", stream.Get());
    // One byte more than the 12 expected, so that a record written too long would show in the
    // count.
    std::array<std::uint8_t, 13> bytes {};
    ULONG count = 0;
    stream->Seek(0, EStreamSeek::Set, nullptr);
    stream->Read(bytes.data(), bytes.size(), &count);
    // Four bytes of count and two characters for AB, then a bare count of 0 for the empty text. No
    // closing zero is stored.
    EXPECT_EQ(CConversions::ToHexString(bytes.data(), count), u"040000004100420000000000");

    stream->Seek(0, EStreamSeek::Set, nullptr);
    EXPECT_EQ(CStringUtilities::ReadFromStream(stream.Get()), u"AB");
    EXPECT_EQ(CStringUtilities::ReadFromStream(stream.Get()), u"");
}

namespace {

// Answers S_OK whatever it delivers, as some frames' streams do.
class CareLessStream final : public ComObject<IStream> {
public:
    explicit CareLessStream(const std::vector<std::uint8_t>& bytes)
        : m_stream(Platform::CreateMemoryStream(bytes.data(), bytes.size()))
    {
    }
    HRESULT Read(void* buffer, ULONG size, ULONG* bytesRead) override
    {
        // S_FALSE is 1 and failures are negative, so the minimum turns S_FALSE into S_OK and lets
        // failures through. A short read then shows in bytesRead alone.
        return std::min(S_OK, m_stream->Read(buffer, size, bytesRead));
    }
    // Claims success without taking a byte, so the writer can notice only by the count.
    HRESULT Write(const void*, ULONG, ULONG* bytesWritten) override
    {
        *bytesWritten = 0;
        return S_OK;
    }
    HRESULT Seek(std::int64_t, EStreamSeek, std::uint64_t*) override { return E_NOTIMPL; }

private:
    ComPtr<IStream> m_stream;
};

}

TEST(StringUtilities, RefusesDamagedTextRecords)
{
    // In order: a count cut in half, a text shorter than its count, two counts far beyond the
    // data, and an odd count of 3 although each character takes two bytes.
    for (const OLECHAR* record : { u"0400", u"040000004100", u"FEFFFF7F4100", u"FFFFFFFF", u"0300000041004200" }) {
        const auto stream = MakeObject<CareLessStream>(CConversions::to_byte_array(record));
        EXPECT_THROW(CStringUtilities::ReadFromStream(stream.Get()), std::runtime_error) << _bstr_t(record);
    }
    const auto stream = MakeObject<CareLessStream>(std::vector<std::uint8_t>());
    EXPECT_THROW(CStringUtilities::WriteToStream(u"A", stream.Get()), std::runtime_error);
    EXPECT_EQ(Outcome([] { return CStringUtilities::ReadFromStream(nullptr); }),
        "CStringUtilities::ReadFromStream: Stream is null");
}

TEST(FdtEnumerations, GiveOneTextForEachValueAndReadItBack)
{
    // User levels and data set states are numbered from 0 and operation phases from 1, hence the
    // value + 1.
    for (std::int32_t value = 0; value <= 3; ++value) {
        EXPECT_EQ(StringToFdtUserLevel(FdtUserLevelToString(value)), value);
        EXPECT_EQ(StringToFdtDataSetState(FdtDataSetStateToString(value)), value);
        EXPECT_EQ(StringToFdtOperationPhase(FdtOperationPhaseToString(value + 1)), value + 1);
    }
    // The answer is numbered from 1, the default button from 0.
    EXPECT_EQ(FdtButtonToString(3), u"buttonOk");
    EXPECT_EQ(StringToFdtButton(u"buttonOk"), FdtAnswerOk);
    // Names that are unknown or differ in case give the answer for none instead of an exception.
    EXPECT_EQ(StringToFdtButton(u"nobutton"), FdtAnswerNone);
    EXPECT_EQ(StringToFdtButton(u"ButtonOk"), FdtAnswerNone);
}

TEST(FdtEnumerations, GiveTheRestForUnknownValues)
{
    constexpr std::int32_t lowest = std::numeric_limits<std::int32_t>::min();
    constexpr std::int32_t highest = std::numeric_limits<std::int32_t>::max();
    // Both ends of the type and -1 catch a table lookup that checks only one side. 21 comes right
    // after 20, which still has a data type text.
    for (const std::int32_t value : { lowest, -1, 21, highest }) {
        // Message type, button set and user level fall back to a usable value; data type and
        // standard function have none and give an empty text.
        EXPECT_EQ(FdtMessageTypeToString(value), u"messageInformation");
        EXPECT_EQ(FdtButtonSetToString(value), u"buttonsOk");
        EXPECT_EQ(FdtUserLevelToString(value), u"observer");
        EXPECT_EQ(FdtDataTypeToString(value), u"");
        EXPECT_EQ(FdtStandardFunctionToString(value), u"");
    }
    EXPECT_EQ(FdtCommunicationErrorToString(0), u"");
    EXPECT_EQ(FdtCommunicationErrorToString(11), u"sequenceTimeExpired");
    EXPECT_EQ(FdtStandardFunctionToString(16), u"fdtNetworkManagement");
    EXPECT_EQ(FdtDataTypeToString(20), u"dtmSpecific");
    EXPECT_EQ(FdtOperationPhaseToString(0), u"notSupported");
}

TEST(Paths, JoinWithOneSeparator)
{
    EXPECT_EQ(CombinePath(u"c:\\a", u"b.xml"), u"c:\\a\\b.xml");
    EXPECT_EQ(CombinePath(u"c:\\a\\", u".\\XML\\x.xml"), u"c:\\a\\.\\XML\\x.xml");
    // An empty folder stands for the current one.
    EXPECT_EQ(CombinePath(u"", u"b.xml"), u".\\b.xml");
    EXPECT_EQ(CombineXPath(u"//a/", u"b"), u"//a/b");
    // Only the end of the first part decides whether a slash is added, so one at the start of the
    // second stays. In XPath the result means something else: // reaches descendants at any depth.
    EXPECT_EQ(CombineXPath(u"//a", u"/b"), u"//a//b");
}

TEST(Paths, FindTheFolderOfTheProgram)
{
    // The address of something inside a module is enough to find that module, and a static
    // variable lies in the program itself.
    static const int inThisProgram = 0;
    const _bstr_t folder = GetModuleDirectory(&inThisProgram);
    EXPECT_TRUE(CStringUtilities::EndsWith(folder, u"\\"));
    // A folder counts as existing too, not only a file.
    EXPECT_TRUE(FileExists(folder));
    EXPECT_TRUE(FileExists(CombinePath(folder, u"TestFoundation")));
    EXPECT_FALSE(FileExists(CombinePath(folder, u"missing")));
}

TEST(Paths, OfTheDtmStartAtItsLibrary)
{
    const _bstr_t folder = GetModuleFolder();
    EXPECT_TRUE(folder.View().ends_with(u'\\'));
    EXPECT_EQ(MakeAbsolutePath({}), folder);
    EXPECT_EQ(MakeAbsolutePath(u".\\XML\\a.xml"), folder + u".\\XML\\a.xml");
    // A drive, a scheme or a leading backslash marks a path as absolute, and it comes back
    // unchanged.
    for (const OLECHAR* path : { u"C:\\a.xml", u"file:\\a", u"\\opt\\dtm\\a.xml" })
        EXPECT_EQ(MakeAbsolutePath(path), path);
}
