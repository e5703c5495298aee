#pragma once

#include <sys/resource.h>

#include <csignal>

// As long as it lives, no file of this process takes more bytes than these.
class FullDisk {
public:
    explicit FullDisk(rlim_t longestFile)
        : m_handler(std::signal(SIGXFSZ, SIG_IGN)) // so that the write fails
    {
        getrlimit(RLIMIT_FSIZE, &m_before);
        const rlimit limit { longestFile, m_before.rlim_max };
        setrlimit(RLIMIT_FSIZE, &limit);
    }
    ~FullDisk()
    {
        setrlimit(RLIMIT_FSIZE, &m_before);
        std::signal(SIGXFSZ, m_handler);
    }
    FullDisk(const FullDisk&) = delete;
    FullDisk& operator=(const FullDisk&) = delete;

private:
    void (*m_handler)(int);
    rlimit m_before {};
};
