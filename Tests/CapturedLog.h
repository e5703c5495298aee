/*
 * Sends the shared logger's output to a file in a folder of its own, hands that file's content
 * back as text, and closes the logger at the end of the scope.
 */
#pragma once

#include "DTM/Foundation/Failures/Logger.h"
#include "Tests/TemporaryFolder.h"

#include <fstream>
#include <iterator>
#include <string>

// The server's log during one test; the logger is unconfigured again afterwards.
class CapturedLog {
public:
    explicit CapturedLog(const _bstr_t& level = u"LOG_LEVEL_WARNING")
    {
        GetLogger().Configure(u"<Configuration outFile='" + m_folder / u"log.txt" + u"' logLevel='" + level + u"'/>");
    }
    ~CapturedLog() { static_cast<CDefaultLogger&>(GetLogger()).Close(); }

    std::string Text() const
    {
        std::ifstream file(m_folder.Path() / "log.txt");
        return { std::istreambuf_iterator<char>(file), {} };
    }

private:
    // Destroyed after the destructor's body has run, so the log is closed before this member goes.
    TemporaryFolder m_folder;
};
