#pragma once

// Marks work as under way: the flag is set meanwhile and cleared on every exit.
class CAutoFlag {
public:
    explicit CAutoFlag(bool& flag)
        : m_flag(flag)
    {
        m_flag = true;
    }
    ~CAutoFlag() { m_flag = false; }
    CAutoFlag(const CAutoFlag&) = delete;
    CAutoFlag& operator=(const CAutoFlag&) = delete;

private:
    bool& m_flag;
};
