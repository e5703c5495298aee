#pragma once

#include "Platform/Com/ComError.h"
#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <exception>

// The text "function (file:line)" of a place in the code, as log entries and exceptions carry it.
_bstr_t MakeSourceLocation(const _bstr_t& function, const _bstr_t& file, std::int32_t line);

// A place in the code before anyone has asked for its text; costs nothing to pass.
class SourceLocation {
public:
    constexpr SourceLocation(const char* function, const char* file, std::int32_t line)
        : m_function(function)
        , m_file(file)
        , m_line(line)
    {
    }
    // The qualified function name without its arguments.
    _bstr_t Text() const;
    // As Text, without the function name: " (file:line)".
    _bstr_t TextWithoutFunction() const;
    operator _bstr_t() const { return Text(); }

    // The log names only the file and line of a place that caught a foreign failure, unless the place asks for its
    // name.
    constexpr SourceLocation NamedInLog() const
    {
        SourceLocation named = *this;
        named.m_isNamedInLog = true;
        return named;
    }
    _bstr_t LogText() const { return m_isNamedInLog ? Text() : TextWithoutFunction(); }

private:
    const char* m_function;
    const char* m_file;
    std::int32_t m_line;
    bool m_isNamedInLog = false;
};

#define HERE SourceLocation(__PRETTY_FUNCTION__, __FILE__, __LINE__)
// For a place that bears the name of another function.
#define HERE_AS(function) SourceLocation(function, __FILE__, __LINE__)

// Lets separately built modules throw failures that this server understands.
class Y6_EXPORT IBaseExceptionAdapter {
public:
    IBaseExceptionAdapter();
    IBaseExceptionAdapter(const IBaseExceptionAdapter&);
    virtual ~IBaseExceptionAdapter();
    IBaseExceptionAdapter& operator=(const IBaseExceptionAdapter&);

    virtual std::uint16_t GetErrorCode() const = 0;
    virtual _bstr_t GetSource() const = 0;
    virtual _bstr_t GetDescription() const = 0;
};

// The one failure of the DTM server: thrown by value, caught by reference. Codes: ErrorTexts.h.
class CBaseException {
public:
    CBaseException() = default; // no failure yet
    CBaseException(const _bstr_t& location, std::uint16_t errorCode, const _bstr_t& description);
    CBaseException(const _bstr_t& location, const _bstr_t& errorText, const _bstr_t& description);
    CBaseException(const _bstr_t& location, const _com_error& error);
    CBaseException(const _bstr_t& location, const std::exception& error);
    CBaseException(const _bstr_t& location, const CBaseException& inner);
    CBaseException(const _bstr_t& location, const IBaseExceptionAdapter& error);
    CBaseException(const CBaseException&) = default;
    CBaseException& operator=(const CBaseException&) = default;
    virtual ~CBaseException() = default;

    // In the current language if it has the text.
    virtual _bstr_t GetErrorText() const;
    // Throws this failure again with one more location.
    [[noreturn]] virtual void Throw(const _bstr_t& location);

    bool HasError() const { return m_hasError; }
    std::uint16_t GetErrorCode() const { return m_errorCode; }
    const _bstr_t& GetSource() const { return m_source; }
    const _bstr_t& GetDescription() const { return m_description; }
    _bstr_t GetErrorTextKey() const;
    void PushLocation(const _bstr_t& location);
    // Replaces the first "%m" by the error text, then "%d" by the description, then "%s" by the source.
    _bstr_t Format(const _bstr_t& format) const;
    // Leaves error information for the thread's caller and answers the failure as a result.
    HRESULT SetComErrorInfo(REFCLSID classId, REFIID interfaceId) const;

private:
    _bstr_t m_source; // newest location first
    _bstr_t m_description;
    _bstr_t m_errorText;
    std::uint16_t m_errorCode = 512;
    bool m_hasError = false;
};

_bstr_t FormatComErrorReport(const _com_error& error);
