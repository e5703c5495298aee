#include "DeviceModel/Profibus/Gsd/GsdFile.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Profibus/Gsd/GsdParser.h"
#include "Platform/Files/Files.h"

#include <optional>
#include <system_error>

namespace {

constexpr std::size_t MaxFileSize = 1 << 20;

// Tells one state of a file from the next.
struct SFileVersion {
    std::filesystem::path path;
    std::filesystem::file_time_type time;
    std::uintmax_t size = 0;

    bool operator==(const SFileVersion&) const = default;
};

// Nothing when it is no file, or too large for a GSD file.
std::optional<SFileVersion> FindFile(const _bstr_t& path)
{
    std::error_code error;
    SFileVersion file;
    file.path = Platform::ToFileSystemPath(path);
    file.size = std::filesystem::file_size(file.path, error);
    if (error || file.size > MaxFileSize)
        return {};
    file.time = std::filesystem::last_write_time(file.path, error);
    return file;
}

std::string ReadWhole(const _bstr_t& path)
{
    const std::unique_ptr<std::FILE, int (*)(std::FILE*)> file(Platform::OpenFile(path, "rb"), std::fclose);
    if (file == nullptr)
        throw std::runtime_error("GSD file cannot be opened");
    std::string bytes(MaxFileSize, '\0');
    bytes.resize(std::fread(bytes.data(), 1, bytes.size(), file.get()));
    return bytes;
}

std::shared_ptr<const CGsdFile> ParseFile(const _bstr_t& path, bool isReadable)
{
    auto file = std::make_shared<CGsdFile>();
    CGsdParser parser(*file);
    IgnoreFailureOf([&] {
        if (!isReadable)
            return;
        const _bstr_t text(std::string_view(ReadWhole(path)));
        for (std::u16string_view rest = text; !rest.empty();) {
            const std::size_t end = std::min(rest.find(u'\n'), rest.size());
            parser.ReadLine(rest.substr(0, end));
            rest.remove_prefix(std::min(end + 1, rest.size()));
        }
        parser.Finish();
        file->isComplete = true;
    });
    return file;
}

}

std::shared_ptr<const CGsdFile> LoadGsdFile(const _bstr_t& path)
{
    static Platform::CriticalSection lock; // guards the two below
    static std::weak_ptr<const CGsdFile> latest;
    static SFileVersion latestVersion;

    const std::optional<SFileVersion> version = FindFile(path);
    const CAutoLock guard(lock);
    std::shared_ptr<const CGsdFile> file = latest.lock();
    if (file != nullptr && version == latestVersion)
        return file;
    file = ParseFile(path, version.has_value());
    if (version) {
        latest = file;
        latestVersion = *version;
    }
    return file;
}
