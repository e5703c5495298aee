/*
 * Translates between backslash paths in _bstr_t and the slash paths in UTF-8 that Linux takes, and
 * does the file work on top of that. Text paths go through ToFileSystemPath, which also finds
 * names written in another letter case. ReplaceFiles writes each content to a FreshFile beside its
 * target and starts to rename only when all are written. Failures come back as false, null or an
 * empty value.
 */
#include "Platform/Files/Files.h"

#include "Platform/Text/Case.h"

#include <dlfcn.h>
#include <link.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <list>
#include <string>
#include <system_error>
#include <utility>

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
    // A relative path has no folder before its first part, so the search then starts in the
    // current one. An error ends the loop and leaves what was found so far.
    for (fs::directory_iterator entry(folder.empty() ? "." : folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const fs::path present = entry->path().filename();
        // Folders list their entries in no fixed order, so the smallest name wins. With "Data" and
        // "DATA" present, "data" always leads to "DATA".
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

// Stands beside the file that it is to replace, and goes if it never does.
class FreshFile {
public:
    explicit FreshFile(const fs::path& path)
    {
        // The rename would otherwise replace the link and not the file behind it. A target that
        // does not exist yet fails here and is taken as given.
        std::error_code error;
        m_target = fs::canonical(path, error); // a link stays one
        if (error)
            m_target = path;
    }
    ~FreshFile()
    {
        // Closing and unlinking can set errno, and the caller should still see why the write or
        // rename failed.
        const int error = errno;
        if (m_file != nullptr)
            std::fclose(m_file);
        if (!m_path.empty())
            unlink(m_path.c_str());
        errno = error;
    }
    FreshFile(const FreshFile&) = delete;
    FreshFile& operator=(const FreshFile&) = delete;

    bool Write(std::string_view content)
    {
        struct stat former { };
        const bool isReplacing = stat(m_target.c_str(), &former) == 0;
        if (isReplacing && !S_ISREG(former.st_mode)) {
            errno = S_ISDIR(former.st_mode) ? EISDIR : EINVAL;
            return false;
        }
        // A rename needs rights to the folder alone, so without this question a write-protected
        // file would be replaced.
        if (isReplacing && access(m_target.c_str(), W_OK) != 0)
            return false;
        if (!Create())
            return false;
        if (isReplacing)
            fchmod(fileno(m_file), former.st_mode & 0777); // refused by network drives that have rights of their own
        // The order matters: fwrite fills the buffer, fflush passes it to the system, fsync waits
        // for the drive, and fclose can report a late failure. Renaming before that could leave an
        // incomplete file under the target's name after a crash. The exchange empties m_file
        // first, so the destructor does not close it again even when fclose fails.
        return std::fwrite(content.data(), 1, content.size(), m_file) == content.size() && std::fflush(m_file) == 0
            && (fsync(fileno(m_file)) == 0 || errno == EINVAL) // a drive without it tells of a failure at the close
            && std::fclose(std::exchange(m_file, nullptr)) == 0;
    }
    bool Replace()
    {
        // Within one file system a rename happens in a single step, so readers find either the old
        // content or the new. That is why the fresh file stands in the target's own folder.
        if (std::rename(m_path.c_str(), m_target.c_str()) != 0)
            return false;
        m_path.clear();
        return true;
    }

private:
    // Under a name that nobody has.
    bool Create()
    {
        for (int number = 0; m_file == nullptr; ++number) {
            const fs::path path = m_target.native() + ".new" + std::to_string(number);
            // The x makes fopen fail with EEXIST for a taken name: if "a.xml.new0" is there,
            // "a.xml.new1" is next. Other errors must end the loop, as no further number would
            // help. The e keeps the file from programs started meanwhile.
            m_file = std::fopen(path.c_str(), "wxe");
            if (m_file != nullptr)
                m_path = path;
            else if (errno != EEXIST)
                return false;
        }
        return true;
    }

    fs::path m_target;
    fs::path m_path; // empty: there is none to take away
    std::FILE* m_file = nullptr;
};

}

fs::path Platform::ToFileSystemPath(const _bstr_t& path)
{
    std::string text = path.ToUtf8();
    // The system's calls stop at a null character, so the path would name another file than the
    // text does.
    if (text.find('\0') != std::string::npos)
        return {};
    std::replace(text.begin(), text.end(), '\\', '/');
    const fs::path exact = text;
    if (text.empty() || Exists(exact))
        return exact;
    fs::path found;
    // Each part is looked up inside the folder found so far. For "\opt\DATA\a.xml" with
    // "/opt/data/A.xml" on the disk, "opt" stays, "DATA" becomes "data" and "a.xml" becomes
    // "A.xml". A part without a match keeps its spelling, so the path of a new file comes out
    // usable.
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

// The address may be anything inside a loaded module, such as one of its functions; the loader
// tells which module holds it. The answer is empty if none does.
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
        // Leaves out names that would not find their file again: a backslash would turn into a
        // separator, and bytes that are no valid UTF-8 do not survive the way through _bstr_t.
        if (name.find('\\') != std::string::npos || text.ToUtf8() != name)
            continue;
        std::error_code ignored;
        // The folder test follows links and the link test does not, so a link to a folder is
        // marked as both. An entry that cannot be examined counts as neither.
        files.push_back({ text, entry->is_directory(ignored), entry->is_symlink(ignored) });
    }
    return files;
}

_bstr_t Platform::GetSystemLibraryFolder() { return u"\\usr\\lib"; }

_bstr_t Platform::GetApplicationDataFolder()
{
    // A relative value is passed over, as the XDG rules ask. Appending an empty part and taking
    // the parent gives "/home/u/cfg" for both "/home/u/cfg" and "/home/u/cfg/".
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
    // Tells whether a folder was made, so false comes for a path that is already there as well as
    // for a failure.
    return fs::create_directories(ToFileSystemPath(path), error);
}

std::FILE* Platform::OpenFile(const _bstr_t& path, const char* mode)
{
    const fs::path file = ToFileSystemPath(path);
    std::error_code error;
    // Opening a pipe could block until someone takes its other end, and a folder would open for
    // reading and fail only later. A missing file passes, so that fopen can create it or set errno
    // itself.
    const fs::file_type type = fs::status(file, error).type();
    if (type == fs::file_type::directory || type == fs::file_type::fifo || type == fs::file_type::socket) {
        errno = EACCES;
        return nullptr;
    }
    return std::fopen(file.c_str(), (std::string(mode) + "e").c_str());
}

bool Platform::ReplaceFiles(std::initializer_list<FileContent> files)
{
    // A list, because a FreshFile can be neither copied nor moved and a vector would have to move
    // it. On any return the destructors remove the files that were not renamed.
    std::list<FreshFile> freshFiles;
    for (const FileContent& file : files) {
        if (!freshFiles.emplace_back(file.path).Write(file.content))
            return false;
    }
    // Renames in the order given and stops at the first failure: targets before it then have their
    // new content, the others keep the old.
    return std::ranges::all_of(freshFiles, &FreshFile::Replace);
}
