#pragma once

#include "Platform/Files/Files.h"

#include <cstdlib>
#include <filesystem>
#include <stdexcept>
#include <string>

// An empty folder for one test; goes with everything in it.
class TemporaryFolder {
public:
    TemporaryFolder()
    {
        std::string path = (std::filesystem::temp_directory_path() / "y6test.XXXXXX").string();
        if (mkdtemp(path.data()) == nullptr)
            throw std::runtime_error("No folder for a test");
        m_path = path;
    }
    ~TemporaryFolder()
    {
        std::error_code ignored;
        std::filesystem::remove_all(m_path, ignored);
    }
    TemporaryFolder(const TemporaryFolder&) = delete;
    TemporaryFolder& operator=(const TemporaryFolder&) = delete;

    const std::filesystem::path& Path() const { return m_path; }
    // As the system writes it, with backslashes; the name may hold several parts.
    _bstr_t operator/(const _bstr_t& name) const { return Platform::FromFileSystemPath(m_path) + u"\\" + name; }

private:
    std::filesystem::path m_path;
};
