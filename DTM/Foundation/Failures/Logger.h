#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"
#include "Platform/Xml/Dom.h"

#include <atomic>
#include <cstdint>
#include <cstdio>
#include <initializer_list>
#include <memory>

enum ELogLevel : std::int32_t {
    LOG_LEVEL_ERROR = 1,
    LOG_LEVEL_WARNING = 2,
    LOG_LEVEL_INFO = 3,
    LOG_LEVEL_TRACE = 4,
    LOG_LEVEL_LIBRARY_TRACE = 5
};

// The diagnostic output of the server. Silent until configured; never fails into the code that logs. Any thread.
class CLogger {
public:
    virtual ~CLogger() = default;

    // One line, whatever the level.
    virtual bool LogText(const _bstr_t& text) = 0;
    virtual bool Log(std::int32_t level, const _bstr_t& message, const _bstr_t& source, const _bstr_t& errorText,
        const _bstr_t& details)
        = 0;
    // The text of one element Configuration with the attributes outFile, truncate and logLevel. Has no effect once it
    // has succeeded. Without outFile the entries go to the debugger output, which is standard error here.
    virtual bool Configure(const _bstr_t& configuration) = 0;
    // Whether an entry of the level would be written: asked before its texts are built.
    virtual bool IsLogged(std::int32_t level) const noexcept = 0;

    // Builds the text of the place only for an entry that is written.
    bool Log(std::int32_t level, const _bstr_t& message, const SourceLocation& source, const _bstr_t& errorText,
        const _bstr_t& details)
    {
        return IsLogged(level) && Log(level, message, source.Text(), errorText, details);
    }
};

class CDefaultLogger final : public CLogger {
public:
    using CLogger::Log;
    bool LogText(const _bstr_t& text) override;
    bool Log(std::int32_t level, const _bstr_t& message, const _bstr_t& source, const _bstr_t& errorText,
        const _bstr_t& details) override;
    bool Configure(const _bstr_t& configuration) override;
    bool IsLogged(std::int32_t level) const noexcept override { return m_isConfigured && level <= m_level; }
    // Closes the file; the logger is silent from then on.
    void Close() noexcept;

private:
    struct CloseFile {
        void operator()(std::FILE* file) const { std::fclose(file); }
    };

    void SetLogLevel(const IXMLDOMDocument2Ptr& configuration);
    bool WriteEntry(std::initializer_list<std::u16string_view> parts) noexcept;

    std::unique_ptr<std::FILE, CloseFile> m_file;
    std::atomic<bool> m_isConfigured { false };
    std::atomic<std::int32_t> m_level { LOG_LEVEL_WARNING };
    Platform::CriticalSection m_lock; // guards the file and the configuration
};

// By name; any other text means LOG_LEVEL_ERROR.
std::int32_t StringToLogLevel(const _bstr_t& text);

// The process has one.
CLogger& GetLogger();
