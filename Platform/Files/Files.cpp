#include "Platform/Files/Files.h"

#include "Platform/Text/Case.h"

#include <dlfcn.h>
#include <link.h>
#include <pwd.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <string>
#include <system_error>

namespace fs = std::filesystem;

namespace {

bool HasName(const fs::path& name, const _bstr_t& wanted)
{
    return Platform::CompareIgnoringCase(_bstr_t::FromUtf8(name.native()), wanted) == 0;
}

// The entry of a folder that differs from the name in letter case alone, the first of several; else the name itself.
fs::path FindIgnoringCase(const fs::path& folder, const fs::path& name)
{
    const _bstr_t wanted = _bstr_t::FromUtf8(name.native());
    fs::path found;
    std::error_code error;
    for (fs::directory_iterator entry(folder.empty() ? "." : folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const fs::path present = entry->path().filename();
        if (HasName(present, wanted) && (found.empty() || present < found))
            found = present;
    }
    return found.empty() ? name : found;
}

bool Exists(const fs::path& path)
{
    std::error_code error;
    return fs::exists(path, error);
}

}

fs::path Platform::ToFileSystemPath(const _bstr_t& path)
{
    std::string text = path.ToUtf8();
    if (text.find('\0') != std::string::npos)
        return {};
    std::replace(text.begin(), text.end(), '\\', '/');
    const fs::path exact = text;
    if (text.empty() || Exists(exact))
        return exact;
    fs::path found;
    for (const fs::path& part : exact)
        found /= Exists(found / part) ? part : FindIgnoringCase(found, part);
    return found;
}

_bstr_t Platform::FromFileSystemPath(const fs::path& path)
{
    std::string text = path.native();
    std::replace(text.begin(), text.end(), '/', '\\');
    return _bstr_t::FromUtf8(text);
}

_bstr_t Platform::GetModuleFileName(const void* address)
{
    Dl_info info {};
    link_map* module = nullptr;
    if (dladdr1(address, &info, reinterpret_cast<void**>(&module), RTLD_DL_LINKMAP) == 0 || module == nullptr)
        return {};
    std::error_code error;
    // The program itself has no name here.
    const fs::path path
        = module->l_name[0] == '\0' ? fs::read_symlink("/proc/self/exe", error) : fs::absolute(module->l_name, error);
    return error ? _bstr_t() : FromFileSystemPath(path);
}

bool Platform::PathExists(const _bstr_t& path) { return Exists(ToFileSystemPath(path)); }

std::vector<Platform::FoundFile> Platform::ListFolder(const _bstr_t& folder)
{
    std::vector<FoundFile> files;
    std::error_code error;
    for (fs::directory_iterator entry(ToFileSystemPath(folder), error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string name = entry->path().filename();
        const _bstr_t text = _bstr_t::FromUtf8(name);
        if (name.find('\\') != std::string::npos || text.ToUtf8() != name)
            continue;
        std::error_code ignored;
        files.push_back({ text, entry->is_directory(ignored), entry->is_symlink(ignored) });
    }
    return files;
}

_bstr_t Platform::GetSystemLibraryFolder() { return u"\\usr\\lib"; }

_bstr_t Platform::GetApplicationDataFolder()
{
    if (const char* folder = std::getenv("XDG_CONFIG_HOME"); folder != nullptr && folder[0] == '/')
        return FromFileSystemPath((fs::path(folder) / "").parent_path()); // without a slash at its end
    const char* home = std::getenv("HOME");
    if (home == nullptr || home[0] != '/') {
        const passwd* user = getpwuid(getuid());
        home = user != nullptr ? user->pw_dir : "/";
    }
    return FromFileSystemPath(fs::path(home) / ".config");
}

bool Platform::CreateFolders(const _bstr_t& path)
{
    std::error_code error;
    return fs::create_directories(ToFileSystemPath(path), error);
}

std::FILE* Platform::OpenFile(const _bstr_t& path, const char* mode)
{
    const fs::path file = ToFileSystemPath(path);
    std::error_code error;
    const fs::file_type type = fs::status(file, error).type();
    if (type == fs::file_type::directory || type == fs::file_type::fifo || type == fs::file_type::socket) {
        errno = EACCES;
        return nullptr;
    }
    return std::fopen(file.c_str(), (std::string(mode) + "e").c_str());
}
