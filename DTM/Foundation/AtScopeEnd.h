#pragma once

#include <utility>

// Runs a function at the end of the scope, however the scope is left. The function must not throw.
template <class Function> class CAtScopeEnd {
public:
    explicit CAtScopeEnd(Function function)
        : m_function(std::move(function))
    {
    }
    ~CAtScopeEnd() { m_function(); }
    CAtScopeEnd(const CAtScopeEnd&) = delete;
    CAtScopeEnd& operator=(const CAtScopeEnd&) = delete;

private:
    Function m_function;
};
