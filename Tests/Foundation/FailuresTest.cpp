/*
 * Checks how thrown values of different kinds become one kind of failure, how they are logged, and
 * how locations are put in front of their source on the way up. One table of thrown values feeds
 * both the capturing and the logging test. Further tests cover the text of source locations, the
 * choice between default, given and language texts, and the error information left for COM
 * callers.
 */
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "Platform/Com/ClassObjects.h"
#include "Tests/CapturedLog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <stdexcept>

using testing::HasSubstr;
using testing::StartsWith;

namespace {

// Offers awkward places for HERE: a member template whose parameter type has parentheses of its
// own, a generic lambda, and a lambda within a lambda. All three places must be named after the
// enclosing member.
class COuter {
public:
    template <class T> std::vector<_bstr_t> FindPlaces(const std::function<T(int)>&) const
    {
        const auto inLambda = [](auto) { return HERE.Text(); };
        return { HERE, inLambda(1), [] { return [] { return HERE.Text(); }(); }() };
    }
};

// Returns a pointer and is a template, so both the return type and the argument <int> have to
// disappear from the name. The location travels through the reference for that reason.
template <class T> class CTemplate {
public:
    static const _bstr_t* Find(T, _bstr_t& place)
    {
        place = HERE;
        return &place;
    }
};

// Reaches the code under test only through the adapter interface. Its code 600 has no default
// text, hence "_not_found_" in the table.
class ForeignFailure : public IBaseExceptionAdapter {
public:
    std::uint16_t GetErrorCode() const override { return 600; }
    _bstr_t GetSource() const override { return u"elsewhere"; }
    _bstr_t GetDescription() const override { return u"foreign"; }
};

void ThrowNumber() { throw 1; }

// Captured and logged texts are listed separately because they differ: a std::runtime_error is
// captured as "Catched standard C++ exception" but logged as "C++ Exception".
struct ThrownCase {
    std::function<void()> body;
    std::uint16_t code;
    const char* errorText;
    const char* description;
    const char* logged; // source, error text and details, as far as they do not depend on lines
};

// A logged text that starts with ")" follows the end of the location given by HERE, whose line
// number is left open. A CBaseException is logged with its own source L1 instead.
const ThrownCase ThrownCases[] = {
    { [] { throw CBaseException(u"L1", 558, u"//a"); }, 558, "Invalid XPath", "//a", "L1\r\nInvalid XPath\r\n//a\r\n" },
    { [] { throw _bstr_t(u"Bad input"); }, 512, "Bad input", "", ")\r\nBad input\r\n\r\n" },
    { [] { throw std::runtime_error("boom"); }, 550, "Catched standard C++ exception", "boom",
        ")\r\nC++ Exception\r\nboom\r\n" },
    { [] { throw ForeignFailure(); }, 600, "_not_found_", "foreign",
        "elsewhere\r\nIBaseExceptionAdapter Exception, ErrorCode=600\r\nforeign\r\n" },
    { ThrowNumber, 516, "Unknown error", "", ")\r\nUnhandled Exception\r\n\r\n" },
};

}

TEST(SourceLocation, NamesFunctionFileAndLine)
{
    EXPECT_EQ(MakeSourceLocation(u"f", u".\\a", 7), u"f (.\\a:7)");
    const _bstr_t file = u" (Tests/Foundation/FailuresTest.cpp:";
    for (const _bstr_t& place : COuter().FindPlaces<int>({}))
        EXPECT_THAT(place.ToUtf8(), HasSubstr((u"COuter::FindPlaces" + file).ToUtf8()));
    _bstr_t place;
    CTemplate<int>::Find(1, place);
    EXPECT_THAT(place.ToUtf8(), HasSubstr((u"CTemplate::Find" + file).ToUtf8()));
    EXPECT_THAT(SourceLocation("void f()", "a", 7).TextWithoutFunction().ToUtf8(), " (a:7)");
    EXPECT_THAT(SourceLocation("void f()", "a", 7).NamedInLog().LogText().ToUtf8(), "f (a:7)");
}

TEST(FailureFrames, TurnWhateverWasThrownIntoOneKind)
{
    for (const ThrownCase& thrown : ThrownCases) {
        const CBaseException failure = CaptureFailure(u"L2", thrown.body);
        SCOPED_TRACE(thrown.errorText);
        EXPECT_TRUE(failure.HasError());
        EXPECT_EQ(failure.GetErrorCode(), thrown.code);
        EXPECT_EQ(failure.GetErrorText().ToUtf8(), thrown.errorText);
        EXPECT_EQ(failure.GetDescription().ToUtf8(), thrown.description);
        EXPECT_THAT(failure.GetSource().ToUtf8(), StartsWith("L2"));
    }
    EXPECT_FALSE(CaptureFailure(u"", [] {}).HasError());

    const CBaseException failure = CaptureFailure(u"", [] { CheckResult(E_FAIL); });
    EXPECT_EQ(failure.GetErrorCode(), ErrorCode::ComError);
    // The message of the system may vary, so the pattern only asks that it is not empty.
    EXPECT_THAT(failure.GetDescription().ToUtf8(),
        testing::MatchesRegex("Report:\nDescription: \nError Message: .+\nSource: \n"));
}

TEST(FailureFrames, LogWhateverWasThrown)
{
    const CapturedLog log;
    for (const ThrownCase& thrown : ThrownCases) {
        EXPECT_FALSE(LogFailureOf(u"FIC-100", HERE, thrown.body));
        // The log grows with each row, so only its end belongs to the current one.
        EXPECT_THAT(log.Text(), testing::EndsWith(thrown.logged));
    }
    EXPECT_THAT(log.Text(), HasSubstr("Level: 1, FIC-100\r\nL1\r\n"));
    EXPECT_TRUE(LogFailureOf(u"", HERE, [] {}));
}

TEST(FailureFrames, AddTheirLocationsInFront)
{
    const auto rethrowTwice = [] {
        return RethrowFrom({ "void L3()", "c", 3 }, [] {
            return RethrowFrom(
                { "int L2()", "b", 2 }, []() -> int { throw CBaseException(u"L1", ErrorCode::Timeout, u"details"); });
        });
    };
    const CBaseException failure = CaptureFailure(u"L4", rethrowTwice);
    // Each level adds itself in front: L1, then L2 (b:2), then L3 (c:3), and finally L4.
    EXPECT_EQ(failure.GetSource(), u"L4\nL3 (c:3)\nL2 (b:2)\nL1");
    // Only the first %m is replaced; the second stays as it is.
    EXPECT_EQ(failure.Format(u"%s %m %d %m"), failure.GetSource() + u" Timeout details %m");
    EXPECT_EQ(RethrowFrom(HERE, [] { return 5; }), 5);
}

TEST(BaseException, PrefersTheTextOfTheLanguage)
{
    const CBaseException coded(u"", ErrorCode::InvalidXmlFormat, u"");
    const CBaseException given(u"", _bstr_t(u"X"), u"");
    EXPECT_EQ(coded.GetErrorText(), u"Invalid XML format");
    GetLanguageSupport().AddText(u"ERROR_TEXT_526", u"Kein XML");
    GetLanguageSupport().AddText(u"ERROR_TEXT_512", u"Unbestimmt");
    // The failure was created before this text was added, so the lookup happens when the text is
    // asked for.
    EXPECT_EQ(coded.GetErrorText(), u"Kein XML");
    EXPECT_EQ(given.GetErrorText(), u"X");
    EXPECT_EQ(CBaseException(u"", ErrorCode::NotSpecified, u"").GetErrorText(), u"");
    // The language texts are shared, and later tests expect the defaults.
    GetLanguageSupport().Clear();
}

TEST(BaseException, LeavesErrorInformationForTheCaller)
{
    const HRESULT result
        = CBaseException(u"", ErrorCode::InvalidArgument, u"").SetComErrorInfo(GUID_NULL, IErrorInfo::Iid);
    // The high word 0x8004 marks an interface-specific failure; the low word 0x227 is 551.
    EXPECT_EQ(static_cast<std::uint32_t>(result), 0x80040227);
    ComPtr<IErrorInfo> information;
    // Fetching the error object also clears it for the thread. The test stops on failure because
    // the pointer is used next.
    ASSERT_EQ(GetErrorInfo(information.GetAddress()), S_OK);
    GUID interfaceId;
    information->GetGUID(&interfaceId);
    EXPECT_EQ(interfaceId, IErrorInfo::Iid);
    const _com_error error(result, information);
    EXPECT_EQ(error.Description(), u"Invalid function argument");
    EXPECT_EQ(error.Source(), u"");
}

TEST(ErrorTexts, BelongToTheirCodes)
{
    EXPECT_EQ(GetDefaultErrorText(512), u"Not specified");
    EXPECT_EQ(GetDefaultErrorText(ErrorCode::ComObjectNotCreated), u"Failed to create a COM object");
    EXPECT_EQ(GetDefaultErrorText(ErrorCode::DataSetNotUnlocked), u"DataSet cannot be unlocked");
    EXPECT_EQ(GetDefaultErrorText(585), u"Permission not granted due to user level");
    // The values 511 and 586 lie directly outside the known codes 512 and 585.
    for (const std::uint16_t unknown : { 0, 511, 586 })
        EXPECT_EQ(GetDefaultErrorText(unknown), u"_not_found_");
}
