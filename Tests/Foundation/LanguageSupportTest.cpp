/*
 * Checks where CLanguageSupportImpl gets its texts from (single additions, XML files and strings,
 * binary files) and what it answers for a key it does not have. Each test gets a fresh folder and
 * a fresh language object from the fixture, writes its files there, loads them and asks for texts
 * and for the current language. Loads that should fail run inside CaptureFailure, so that their
 * code can be compared and the object looked at afterwards.
 */
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "Tests/TemporaryFolder.h"

#include <gtest/gtest.h>

#include <fstream>

namespace {

// An lcid leads to a code in the first table, and the code picks the locale of each text. The odd
// entries have their reasons: markup inside a text, a text in one language only, a text without a
// key and a code with an apostrophe in it.
constexpr const char* Languages = R"(<Texts>
  <languages><language lcid="1033" code="en"/><language lcid="1031" code="de"/><language lcid="9" code="it's"/></languages>
  <group>
    <text key="OPEN"><locale code="en">Open</locale><locale code="de">Öff<b>nen</b></locale></text>
    <text key="ONLY_DE"><locale code="de">Nur</locale></text>
    <text><locale code="de">without a key</locale></text>
    <text key="ODD"><locale code="it's">odd</locale></text>
  </group>
</Texts>)";

class LanguageSupportTest : public testing::Test {
protected:
    _bstr_t WriteFile(const _bstr_t& name, std::string_view content)
    {
        const _bstr_t path = folder / name;
        std::ofstream(Platform::ToFileSystemPath(path), std::ios::binary) << content;
        return path;
    }
    // The length goes along explicitly because the records contain zero bytes, at which a plain C
    // string would end.
    _bstr_t WriteBinary(const _bstr_t& name, const _bstr_t& hexadecimal)
    {
        const auto bytes = CConversions::to_byte_array(hexadecimal, true);
        return WriteFile(name, { reinterpret_cast<const char*>(bytes.data()), bytes.size() });
    }

    const TemporaryFolder folder;
    CLanguageSupportImpl language;
};

}

TEST_F(LanguageSupportTest, ShowsMissingTextsByTheirKey)
{
    language.AddText(u"A", u"Alpha");
    EXPECT_EQ(language.GetText(u"A"), u"Alpha");
    // Keys are compared with their case: A is known, a is not and comes back behind the prefix.
    EXPECT_EQ(language.GetText(u"a"), u"##a");
    language.SetMissingTextPrefix(u"?");
    EXPECT_EQ(language.GetText(u"B"), u"?B");
    // The prefix set above belongs to this one object; the free function still answers with ##.
    EXPECT_EQ(GetLanguageText(u"missing"), u"##missing");
}

TEST_F(LanguageSupportTest, LoadsOneLanguageOfAFile)
{
    const _bstr_t path = WriteFile(u"Language.xml", Languages);
    language.SetLanguageFromFile(path, u"1031", false);
    EXPECT_EQ(language.GetText(u"OPEN"), u"Öffnen");
    EXPECT_EQ(language.GetLanguage(), u"1031");

    // With true as the last argument the new language is laid over the old one: OPEN changes to
    // English, while ONLY_DE, which has no English locale, keeps its German text.
    language.SetLanguageFromFile(path, u"1033", true);
    EXPECT_EQ(language.GetText(u"OPEN"), u"Open");
    EXPECT_EQ(language.GetText(u"ONLY_DE"), u"Nur");

    language.AddText(u"ADDED", u"stays while the same file is loaded again");
    // Path and language are those of the load before, so nothing is read again; a real reload with
    // false would have dropped ADDED.
    language.SetLanguageFromFile(path, u"1033", false);
    EXPECT_TRUE(language.HasText(u"ADDED"));

    language.SetLanguageFromString(_bstr_t::FromUtf8(Languages), u"9", false);
    EXPECT_EQ(language.GetText(u"ODD"), u"odd");
    EXPECT_FALSE(language.HasText(u"OPEN"));
}

TEST_F(LanguageSupportTest, KeepsItsTextsWhenALoadFails)
{
    const _bstr_t path = WriteFile(u"Language.xml", Languages);
    language.SetLanguageFromFile(path, u"1033", false);
    const auto load = [&](const _bstr_t& file, const _bstr_t& lcid) {
        return CaptureFailure(u"", [&] { language.SetLanguageFromFile(file, lcid, false); });
    };
    const CBaseException unknown = load(path, u"1036");
    EXPECT_EQ(unknown.GetErrorCode(), 520);
    EXPECT_EQ(unknown.GetDescription(), u"1036");
    // Put unchanged between the quotes of an XPath, this lcid would match two languages. It has to
    // end like the unknown 1036.
    EXPECT_EQ(load(path, u"1033' or @lcid='1031").GetErrorCode(), 520);
    EXPECT_EQ(load(folder / u"missing.xml", u"1033").GetErrorCode(), 526);
    const auto loadBinary = [&](const _bstr_t& file) {
        return CaptureFailure(u"", [&] { language.SetLanguageFromBinaryFile(file, false); }).GetErrorCode();
    };
    // Here the system's own error number arrives as the code of the failure.
    EXPECT_EQ(loadBinary(folder / u"missing.bin"), ENOENT);
    // This one opens and cannot be read; a second call must not take it for loaded.
    EXPECT_EQ(loadBinary(u"\\proc\\self\\mem"), 522);
    EXPECT_EQ(loadBinary(u"\\proc\\self\\mem"), 522);
    EXPECT_EQ(language.GetText(u"OPEN"), u"Open");
    EXPECT_EQ(language.GetLanguage(), u"1033");
}

TEST_F(LanguageSupportTest, ReadsBinaryFilesUpToTheFirstBrokenRecord)
{
    const _bstr_t header = u"07040000"; // 1031
    // A record is the character count and characters of the key, a zero character, then the same
    // for the text: 1, A, 0, 2, BC, 0.
    const _bstr_t record = u"01000000 4100 0000 02000000 4200 4300 0000"; // A: BC
    // Each rest follows one good record: nothing at all, a text without its closing zero, or a
    // length that the file cannot hold. A must be readable every time and D must not appear.
    for (const OLECHAR* rest : { u"", u"01000000 4400 0000 02000000 4500 4600", u"FFFFFFFF 4400 0000 00000000 0000",
             u"FFFFFF7F 4400", u"01000000 4400 0000 00000080 0000" }) {
        // The rest is part of the file name, so every round loads a path of its own and none can
        // pass for the file already loaded.
        language.SetLanguageFromBinaryFile(WriteBinary(u"texts" + _bstr_t(rest), header + record + rest), false);
        EXPECT_EQ(language.GetText(u"A"), u"BC");
        EXPECT_EQ(language.GetLanguage(), u"1031");
        EXPECT_EQ(language.GetText(u"D"), u"##D") << _bstr_t(rest);
    }
    // A header without one good record leaves nothing behind, neither its own language nor the
    // texts of the load before.
    language.SetLanguageFromBinaryFile(WriteBinary(u"short", header), false);
    EXPECT_EQ(language.GetLanguage(), u"");
    EXPECT_FALSE(language.HasText(u"A"));
}
