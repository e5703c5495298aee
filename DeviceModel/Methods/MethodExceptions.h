#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <exception>
#include <utility>

// How a device method ends before its time. CMethodBase::Execute handles them.

// By its own body.
class method_abort_exception final : public std::exception {
public:
    const char* what() const noexcept override { return "Method aborted"; }
};

// By the user, or by IMethod::Abort while a page waited.
class cancel_exception final : public std::exception {
public:
    const char* what() const noexcept override { return "BuiltIn canceled!"; }
};

// By a text that names a value which does not exist.
class invalid_message_exception final : public std::exception {
public:
    const char* what() const noexcept override { return "Input message is invalid!"; }
};

// By a built-in function that could not reach the device.
class CBuiltInAbortException {
public:
    static constexpr std::int32_t CommunicationFailed = 5;

    CBuiltInAbortException(std::int32_t code, _bstr_t text)
        : m_text(std::move(text))
        , m_code(code)
    {
    }

    std::int32_t GetCode() const { return m_code; }
    const _bstr_t& GetText() const { return m_text; }

private:
    _bstr_t m_text;
    std::int32_t m_code;
};
