#pragma once

#include "DTM/Foundation/Failures/BaseException.h"

#include <type_traits>
#include <utility>

// The frames that stand around the bodies of this server. All of them know the same six kinds of failure: our own,
// component errors, thrown texts, standard exceptions, failures of other modules, and anything else.

// Inside a catch block: whatever was thrown, as our own failure with one more location.
CBaseException TranslateCurrentException(const _bstr_t& location);
// Inside a catch block: writes whatever was thrown to the log at level 1.
void LogCurrentException(const _bstr_t& message, const SourceLocation& here) noexcept;

// Runs the body; a failure passes on to the caller with this location added.
template <class Body> std::invoke_result_t<Body> RethrowFrom(const SourceLocation& here, Body&& body)
{
    try {
        return std::forward<Body>(body)();
    } catch (...) {
        throw TranslateCurrentException(here);
    }
}

// Runs the body and answers its failure, or an exception without an error.
template <class Body> [[nodiscard]] CBaseException CaptureFailure(const _bstr_t& location, Body&& body)
{
    try {
        std::forward<Body>(body)();
        return {};
    } catch (...) {
        return TranslateCurrentException(location);
    }
}

// Runs the body; a failure is logged with the message and ends here. False after a failure.
template <class Body> bool LogFailureOf(const _bstr_t& message, const SourceLocation& here, Body&& body) noexcept
{
    try {
        std::forward<Body>(body)();
        return true;
    } catch (...) {
        LogCurrentException(message, here);
        return false;
    }
}

// Runs the body; a failure ends here without a trace. For attempts that may fail.
template <class Body> void IgnoreFailureOf(Body&& body) noexcept
{
    try {
        std::forward<Body>(body)();
    } catch (...) {
        // As the caller wants it.
    }
}
