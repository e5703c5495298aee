#pragma once

#include <atomic>

// Whether something has changed since it was last stored; set at first. Any thread may ask and reset, whoever changes
// the thing itself.
class CChangeMark {
public:
    CChangeMark() = default;
    CChangeMark(const CChangeMark& other)
        : m_isSet(other.m_isSet.load())
    {
    }
    CChangeMark& operator=(const CChangeMark& other) { return *this = bool(other); }
    CChangeMark& operator=(bool isSet)
    {
        m_isSet = isSet;
        return *this;
    }
    operator bool() const { return m_isSet; }

private:
    std::atomic<bool> m_isSet = true;
};
