/*
 * Checks the text files that belong to the DTM against each other. The languages come from the
 * DTM's own information and the keys from the language file, so that a new language or text is
 * tested without a change here. English is the measure: each language needs the same keys with the
 * same placeholders, and its code leads to the translated attributes of the alarm files.
 */
#include "DTM/Documents/BrandingManager.h"
#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

#include <gtest/gtest.h>

#include <regex>
#include <set>

namespace {

// Lists each percent sign with the character after it, in order: "%1 of %2" gives "%1" and "%2". A
// percent sign at the very end is not counted.
std::vector<std::string> GetPlaceholders(const _bstr_t& text)
{
    const std::string ansi = text.ToAnsi();
    const std::regex placeholder("%.");
    return { std::sregex_token_iterator(ansi.begin(), ansi.end(), placeholder), {} };
}

}

TEST(DtmFiles, HoldEveryTextInEveryLanguageThatTheDtmOffers)
{
    const _bstr_t path = MakeAbsolutePath(u"NLS\\Language.xml");
    CLanguageSupportImpl english;
    english.SetLanguageFromFile(path, u"1033", false);
    const std::vector<IXMLDOMNodePtr> keys
        = SelectNodes(GetXMLLoader().LoadFromFile(path, false, GetNullNamespaceManager()), u"//text/@key");
    EXPECT_FALSE(keys.empty());
    std::set<_bstr_t> different;
    // A set refuses what it already holds, which reveals a key that occurs twice.
    for (const IXMLDOMNodePtr& key : keys)
        EXPECT_TRUE(different.insert(key->text()).second) << key->text() << " stands there twice";

    CBrandingManager branding;
    ASSERT_TRUE(branding.Initialize(u"XML\\DTMInfo.xml"));
    const std::vector<IXMLDOMNodePtr> languages
        = SelectNodes(branding.GetDTMInformation(), u".//fdt:SupportedLanguages/fdt:LanguageId/@languageId");
    // With fewer languages, the comparison below would prove nothing.
    EXPECT_GE(languages.size(), 2U);
    std::set<_bstr_t> codes;
    for (const IXMLDOMNodePtr& language : languages) {
        CLanguageSupportImpl texts;
        texts.SetLanguageFromFile(path, language->text(), false);
        for (const IXMLDOMNodePtr& key : keys) {
            EXPECT_TRUE(texts.HasText(key->text())) << key->text();
            // A text is filled in by its placeholders, so a missing, additional or reordered one
            // counts as a mistake.
            EXPECT_EQ(GetPlaceholders(texts.GetText(key->text())), GetPlaceholders(english.GetText(key->text())))
                << key->text();
        }
        const _bstr_t code = texts.GetText(u"ID_LANGUAGE_CODE");
        EXPECT_TRUE(codes.insert(code).second) << code << " stands for two languages";
        // The English alarm texts stand in the attributes without a suffix.
        if (code == u"en")
            continue;
        // For the code "de", the query finds alarms that have shortDescription but lack
        // shortDescription_de. Nothing may be found.
        for (const OLECHAR* file : { u"XML\\AlarmInformation.xml", u"XML\\DiagnosticAlarmInformation.xml" })
            for (const OLECHAR* text : { u"shortDescription", u"faultDescription", u"consequences" })
                EXPECT_TRUE(
                    SelectNodes(GetXMLLoader().LoadFromFile(MakeAbsolutePath(file), false, GetNullNamespaceManager()),
                        _bstr_t(u"//Alarm[@") + text + u" and not(@" + text + u"_" + code + u")]")
                        .empty())
                    << _bstr_t(file) << " lacks a " << _bstr_t(text) << " in " << code;
    }
}
