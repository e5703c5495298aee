#pragma once

// Open while something runs that the user or a timer has set off. Every call into the DTM may let its notifications in;
// they wait for the end, so that no page changes under its own hands. On the window thread.
class CHandlingScope {
public:
    CHandlingScope() { ++m_depth; }
    ~CHandlingScope() { --m_depth; }
    CHandlingScope(const CHandlingScope&) = delete;
    CHandlingScope& operator=(const CHandlingScope&) = delete;

    static bool IsOpen() { return m_depth != 0; }

private:
    static inline int m_depth = 0;
};
