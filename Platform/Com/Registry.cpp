/*
 * Keeps keys and their text values in one file that several processes share. A change takes a
 * lock, reads the file afresh, edits the parsed map and replaces the file if its text differs.
 * Reading takes no file lock: GetValue uses a parsed copy that the cache renews when the file's
 * identity, size or time of change differs. Write and Parse are counterparts, and so are Encode
 * and Decode below them, so a change in the format must be made on both sides.
 */
#include "Platform/Com/Registry.h"

#include "Platform/Files/Files.h"
#include "Platform/Text/Case.h"
#include "Platform/Text/Format.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdlib>
#include <map>
#include <memory>
#include <mutex>
#include <system_error>
#include <utility>

// The file, in UTF-8:
//
//     [CLSID\{E06F1FC6-BCA9-47F3-AE54-16D7A9E53848}\InprocServer32]
//     =\opt\y6dtm\Y6Profibus.so
//     ThreadingModel=Apartment
//
// Every key has its line, parents too. Characters that would break this stand as "%" and two hexadecimal digits.
namespace {

// Being transparent, it lets the maps be searched with a string view, without building a string.
// Names that differ only in case share one entry, which keeps the spelling it was first made with.
struct IgnoringCase {
    using is_transparent = void;
    bool operator()(std::u16string_view left, std::u16string_view right) const
    {
        return Platform::CompareIgnoringCase(left, right) < 0;
    }
};

using Values = std::map<std::u16string, std::u16string, IgnoringCase>;
using Keys = std::map<std::u16string, Values, IgnoringCase>;

class File {
public:
    File() = default;
    // The mode matters only when the flags contain O_CREAT. A failed open leaves -1 here and its
    // reason in errno, which Read and ThrowSystemError use.
    File(const std::filesystem::path& path, int flags)
        : m_descriptor(open(path.c_str(), flags | O_CLOEXEC, 0644))
    {
    }
    File(File&& other) noexcept
        : m_descriptor(std::exchange(other.m_descriptor, -1))
    {
    }
    File& operator=(File&& other) noexcept
    {
        // The former descriptor moves to the other object and is closed when that one is
        // destroyed.
        std::swap(m_descriptor, other.m_descriptor);
        return *this;
    }
    ~File()
    {
        if (m_descriptor >= 0)
            close(m_descriptor);
    }

    bool IsOpen() const { return m_descriptor >= 0; }
    int Get() const { return m_descriptor; }

private:
    int m_descriptor = -1;
};

[[noreturn]] void ThrowSystemError(const std::filesystem::path& path)
{
    throw std::system_error(errno, std::generic_category(), "Registry file " + path.string());
}

std::filesystem::path GetPath()
{
    // A variable that is set but empty counts as not set.
    if (const char* path = std::getenv("Y6_REGISTRY"); path != nullptr && path[0] != '\0')
        return path;
    return Platform::ToFileSystemPath(Platform::GetApplicationDataFolder()) / "y6dtm" / "registry";
}

std::string Encode(std::u16string_view text, std::u16string_view special)
{
    std::u16string encoded;
    for (const OLECHAR character : text) {
        // Escaping "%" itself keeps the coding reversible. Names also escape "=" and "[", so that
        // the first "=" of a line ends the name and no value line looks like a key: "a=b" becomes
        // "a%3Db", and a line feed becomes "%0A".
        if (character < u' ' || character == u'%' || special.find(character) != special.npos)
            encoded += FormatText(u"%%%02X", character);
        else
            encoded += character;
    }
    return _bstr_t(encoded).ToUtf8();
}

std::u16string Decode(std::string_view line)
{
    std::string decoded;
    for (std::size_t i = 0; i < line.size(); ++i) {
        // A "%" without two characters after it stays as it is. In "a%3Db" the digits at 2 and 3
        // give "=", and i then skips them, so that "b" comes next.
        if (line[i] == '%' && i + 2 < line.size()) {
            decoded.push_back(static_cast<char>(std::strtol(std::string(line.substr(i + 1, 2)).c_str(), nullptr, 16)));
            i += 2;
        } else {
            decoded.push_back(line[i]);
        }
    }
    return std::u16string(_bstr_t::FromUtf8(decoded));
}

// The maps are sorted, so equal contents always give equal text; ChangeKeys relies on this to
// notice that nothing changed.
std::string Write(const Keys& keys)
{
    std::string text;
    for (const auto& [path, values] : keys) {
        text += "[" + Encode(path, u"") + "]\n";
        for (const auto& [name, value] : values)
            text += Encode(name, u"=[") + "=" + Encode(value, u"") + "\n";
    }
    return text;
}

Keys Parse(std::string_view text)
{
    Keys keys;
    // Points into the map at the key whose lines are being read. Adding keys to a std::map does
    // not move its elements, so the pointer stays good.
    Values* values = nullptr;
    while (!text.empty()) {
        const std::string_view line = text.substr(0, text.find('\n'));
        // The last line may lack its line feed; the minimum then removes just what is left.
        text.remove_prefix(std::min(line.size() + 1, text.size()));
        const std::size_t equals = line.find('=');
        // The key test comes first, because a path may contain "=". Lines before the first key and
        // lines without "=" are dropped, and of two values with one name the later counts.
        if (line.starts_with('[') && line.ends_with(']'))
            values = &keys[Decode(line.substr(1, line.size() - 2))];
        else if (values != nullptr && equals != line.npos)
            (*values)[Decode(line.substr(0, equals))] = Decode(line.substr(equals + 1));
    }
    return keys;
}

// A missing file is an empty registry.
Keys Read(const std::filesystem::path& path, const File& file)
{
    if (!file.IsOpen()) {
        // errno still comes from the open in File's constructor, so a file must be read right
        // after the attempt to open it.
        if (errno != ENOENT && errno != ENOTDIR)
            ThrowSystemError(path);
        return {};
    }
    std::string text;
    char buffer[16384];
    ssize_t count = 0;
    // The offset is the number of bytes read so far, so short reads are continued correctly: 20000
    // bytes may come as 16384 at 0 and 3616 at 16384, and then a count of 0 ends the loop.
    while ((count = pread(file.Get(), buffer, sizeof(buffer), static_cast<off_t>(text.size()))) > 0)
        text.append(buffer, static_cast<std::size_t>(count));
    if (count < 0)
        ThrowSystemError(path);
    return Parse(text);
}

// What the file held when it was read last. The file stays open, so that no later one can take its place unnoticed.
class Cache {
public:
    std::shared_ptr<const Keys> Get()
    {
        const std::filesystem::path path = GetPath();
        const std::lock_guard lock(m_mutex);
        struct stat state { };
        const bool exists = stat(path.c_str(), &state) == 0;
        if (m_keys == nullptr || exists != m_file.IsOpen() || !IsSame(state)) {
            // Dropped before reading, so that if Read throws, the next call finds no keys and
            // tries again.
            m_keys.reset();
            m_file = File(path, O_RDONLY);
            m_state = {};
            // The state is taken from the opened file and not from the stat above, since the path
            // may have come to name another file in between.
            if (m_file.IsOpen())
                fstat(m_file.Get(), &m_state);
            m_keys = std::make_shared<const Keys>(Read(path, m_file));
        }
        // Callers share an unchanging map; one who still holds the old map can go on using it
        // after another thread has renewed the cache.
        return m_keys;
    }

private:
    bool IsSame(const struct stat& state) const
    {
        return state.st_ino == m_state.st_ino && state.st_dev == m_state.st_dev && state.st_size == m_state.st_size
            && state.st_mtim.tv_sec == m_state.st_mtim.tv_sec && state.st_mtim.tv_nsec == m_state.st_mtim.tv_nsec;
    }

    std::mutex m_mutex; // guards all of it
    File m_file;
    struct stat m_state { };
    std::shared_ptr<const Keys> m_keys;
};

std::shared_ptr<const Keys> GetKeys()
{
    static Cache& cache = *new Cache; // classes are still looked up while the process ends
    return cache.Get();
}

// Reads, changes and replaces the file while no other process does.
template <class Change> void ChangeKeys(const Change& change)
{
    const std::filesystem::path path = GetPath();
    // Made absolute first, because a bare file name from the environment variable has no parent
    // folder to create.
    std::filesystem::create_directories(std::filesystem::absolute(path).parent_path());
    std::filesystem::path lockPath = path;
    lockPath += ".lock";
    // The lock has a file of its own, since a lock on the registry file would stay with the
    // replaced one. Each call opens it anew, so threads of one process exclude each other too, and
    // closing it at the end of the scope lets go even after an exception.
    const File lock(lockPath, O_RDWR | O_CREAT | O_NOFOLLOW);
    if (!lock.IsOpen() || flock(lock.Get(), LOCK_EX) != 0)
        ThrowSystemError(lockPath);

    // Read from the file and not from the cache: under the lock this is the newest state, and no
    // change by another process gets lost.
    Keys keys = Read(path, File(path, O_RDONLY));
    const std::string before = Write(keys);
    change(keys);
    const std::string after = Write(keys);
    // An unchanged text is not written, which leaves the file's state alone and the caches valid.
    if (after != before && !Platform::ReplaceFiles({ { path, after } }))
        ThrowSystemError(path);
}

std::u16string_view GetParent(std::u16string_view path)
{
    const std::size_t last = path.rfind(u'\\');
    return last != path.npos ? path.substr(0, last) : std::u16string_view();
}

Values& CreateWithParents(Keys& keys, std::u16string_view path)
{
    // Goes up from "CLSID\{A}\ProgID" to "CLSID\{A}" and "CLSID", and ends at the empty parent.
    // try_emplace leaves the values of keys that exist untouched.
    for (std::u16string_view parent = GetParent(path); !parent.empty(); parent = GetParent(parent))
        keys.try_emplace(std::u16string(parent));
    return keys[std::u16string(path)];
}

bool IsBelow(std::u16string_view path, std::u16string_view parent)
{
    // The separator must follow the parent's name, so "CLSID\AB" is not below "CLSID\A". The size
    // test comes first because it keeps the index within the path.
    return path.size() > parent.size() && path[parent.size()] == u'\\'
        && Platform::CompareIgnoringCase(path.substr(0, parent.size()), parent) == 0;
}

}

namespace Platform::Registry {

void SetValue(const _bstr_t& keyPath, const _bstr_t& valueName, const _bstr_t& value)
{
    ChangeKeys([&](Keys& keys) { CreateWithParents(keys, keyPath)[std::u16string(valueName)] = value.View(); });
}

void CreateKey(const _bstr_t& keyPath)
{
    ChangeKeys([&](Keys& keys) { CreateWithParents(keys, keyPath); });
}

void DeleteKey(const _bstr_t& keyPath)
{
    ChangeKeys([&](Keys& keys) {
        std::erase_if(keys, [&](const auto& key) {
            return CompareIgnoringCase(key.first, keyPath) == 0 || IsBelow(key.first, keyPath);
        });
    });
}

std::optional<_bstr_t> GetValue(const _bstr_t& keyPath, const _bstr_t& valueName)
{
    // Holding the pointer keeps the map alive while its iterators are in use.
    const std::shared_ptr<const Keys> keys = GetKeys();
    const auto key = keys->find(keyPath.View());
    if (key == keys->end())
        return std::nullopt;
    const auto value = key->second.find(valueName.View());
    // A value that exists but is empty gives an empty text; only a missing key or value gives
    // nullopt.
    return value != key->second.end() ? std::optional<_bstr_t>(value->second) : std::nullopt;
}

}
