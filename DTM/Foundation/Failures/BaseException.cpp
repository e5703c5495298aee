/*
 * Builds the server's own failure from the other kinds of exception and turns it into text or a
 * COM result. The constructors reduce what they get to a location, a code and a description. While
 * the failure travels up, new locations are put in front of the older ones. The error text is
 * looked up only when asked for, so it follows the language of that moment.
 */
#include "DTM/Foundation/Failures/BaseException.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "Platform/Com/ClassObjects.h"

#include <string>
#include <string_view>

namespace {

// The compiler's signature, such as "virtual void CList<T>::Add(const T&) [with T = int]::<lambda()>", without return
// type, template arguments, arguments and what follows: "CList::Add".
std::string QualifiedName(std::string_view signature)
{
    // Each space outside angle brackets discards what was collected, so "virtual " and "void "
    // vanish and only the last word before the parenthesis remains. Spaces inside template
    // arguments are skipped because depth is above zero there.
    std::string name;
    int depth = 0;
    for (const char character : signature) {
        if (character == '>')
            --depth;
        else if (character == '<')
            ++depth;
        else if (depth == 0 && character == '(')
            break;
        else if (depth == 0 && character == ' ')
            name.clear();
        else if (depth == 0)
            name += character;
    }
    constexpr std::string_view Unnamed = "{anonymous}::";
    // Turns "{anonymous}::Convert" into "Convert"; only the first occurrence goes.
    if (const std::size_t position = name.find(Unnamed); position != std::string::npos)
        name.erase(position, Unnamed.length());
    return name;
}

}

_bstr_t MakeSourceLocation(const _bstr_t& function, const _bstr_t& file, std::int32_t line)
{
    // A compiler cache may name files from the build folder.
    std::u16string_view path = file.View();
    // For example, "../../DTM/A.cpp" becomes "DTM/A.cpp".
    while (path.starts_with(u"../"))
        path.remove_prefix(3);
    std::u16string text(function.View());
    text.append(u" (").append(path).append(u":").append(CConversions::ToString(line).View()).append(u")");
    return text;
}

_bstr_t SourceLocation::Text() const
{
    return MakeSourceLocation(_bstr_t(std::string_view(QualifiedName(m_function))), m_file, m_line);
}

_bstr_t SourceLocation::TextWithoutFunction() const { return MakeSourceLocation({}, m_file, m_line); }

// These bodies belong in one module. The destructor is the only virtual function here that is not
// pure, so under the Itanium C++ ABI the type information is emitted with it, and modules that
// throw and catch adapters can share one type.
IBaseExceptionAdapter::IBaseExceptionAdapter() = default;
IBaseExceptionAdapter::IBaseExceptionAdapter(const IBaseExceptionAdapter&) = default;
IBaseExceptionAdapter::~IBaseExceptionAdapter() = default;
IBaseExceptionAdapter& IBaseExceptionAdapter::operator=(const IBaseExceptionAdapter&) = default;

CBaseException::CBaseException(const _bstr_t& location, std::uint16_t errorCode, const _bstr_t& description)
    : m_source(location)
    , m_description(description)
    , m_errorCode(errorCode)
    , m_hasError(true)
{
}

// The code NotSpecified is what makes GetErrorText answer the text stored here instead of looking
// one up.
CBaseException::CBaseException(const _bstr_t& location, const _bstr_t& errorText, const _bstr_t& description)
    : CBaseException(location, ErrorCode::NotSpecified, description)
{
    m_errorText = errorText;
}

CBaseException::CBaseException(const _bstr_t& location, const _com_error& error)
    : CBaseException(location, ErrorCode::ComError, FormatComErrorReport(error))
{
}

CBaseException::CBaseException(const _bstr_t& location, const std::exception& error)
    : CBaseException(location, ErrorCode::StandardException, _bstr_t(error.what()))
{
}

// Code, text and description are those of the inner failure; only the source grows by one line.
CBaseException::CBaseException(const _bstr_t& location, const CBaseException& inner)
    : CBaseException(inner)
{
    PushLocation(location);
}

CBaseException::CBaseException(const _bstr_t& location, const IBaseExceptionAdapter& error)
    : CBaseException(location + u"\n", error.GetErrorCode(), error.GetDescription())
{
}

_bstr_t CBaseException::GetErrorText() const
{
    if (m_errorCode == ErrorCode::NotSpecified)
        return m_errorText;
    const _bstr_t key = GetErrorTextKey();
    // A text in the current language wins; the built-in table is the fallback.
    return GetLanguageSupport().HasText(key) ? GetLanguageText(key) : GetDefaultErrorText(m_errorCode);
}

void CBaseException::Throw(const _bstr_t& location)
{
    PushLocation(location);
    // Throws a copy of type CBaseException even if this object is of a derived class, so overrides
    // of that class do not travel with it.
    throw CBaseException(*this);
}

_bstr_t CBaseException::GetErrorTextKey() const { return GetLanguageSupport().GetErrorTextKey(m_errorCode); }

// Pushing "Load (b.cpp:9)" onto "Read (a.cpp:5)" gives two lines, with Load first.
void CBaseException::PushLocation(const _bstr_t& location) { m_source = location + u"\n" + m_source; }

_bstr_t CBaseException::Format(const _bstr_t& format) const
{
    // Each step works on the result of the one before, so a "%d" or "%s" inside an inserted error
    // text counts as a marker too.
    const _bstr_t withText = CStringUtilities::Replace(format, u"%m", GetErrorText());
    const _bstr_t withDescription = CStringUtilities::Replace(withText, u"%d", m_description);
    return CStringUtilities::Replace(withDescription, u"%s", m_source);
}

HRESULT CBaseException::SetComErrorInfo(REFCLSID classId, REFIID interfaceId) const
{
    // Severity bit and FACILITY_ITF with the code in the low word: code 512 (0x200) gives
    // 0x80040200. It is computed first because it is the answer even when no error information can
    // be created.
    const auto result = static_cast<HRESULT>(0x80040000 | m_errorCode);
    ComPtr<ICreateErrorInfo> information;
    if (FAILED(CreateErrorInfo(information.GetAddress())) || !information)
        return result;

    information->SetGUID(interfaceId);
    _bstr_t progId;
    // The source is optional: a class without a registered ProgID still reports its description.
    if (SUCCEEDED(ProgIDFromCLSID(classId, progId)))
        information->SetSource(progId.GetBSTR());
    information->SetDescription(GetErrorText().GetBSTR());
    SetErrorInfo(ComPtr<IErrorInfo>(information).Get());
    return result;
}

_bstr_t FormatComErrorReport(const _com_error& error)
{
    return u"Report:\nDescription: " + error.Description() + u"\nError Message: " + error.ErrorMessage() + u"\nSource: "
        + error.Source() + u"\n";
}
