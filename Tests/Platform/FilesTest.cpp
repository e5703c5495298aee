/*
 * Tests the file functions of the platform layer against real files in a temporary folder: lookup
 * of backslash paths without regard to case, listing, opening, and the replacement of several
 * files in one call. The program defines fchmod, fsync and fclose itself, so that calls from the
 * library land here and fail on demand. Which of them fails is set by three globals shared by the
 * tests, so a test puts back to 0 what it has set before it ends.
 */
#include "Platform/Files/Files.h"

#include "Tests/FullDisk.h"
#include "Tests/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <dlfcn.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <fstream>

namespace {

// Of the drive, in place of what it does otherwise.
int rightsFailure = 0;
// An errno value that fsync is to fail with; 0 lets the call through to the system.
int syncFailure = 0;
int closeFailure = 0;

int Fail(int failure)
{
    // Together with -1 this looks to the library like an ordinary failed call, so its handling of
    // errno is tested too.
    errno = failure;
    return -1;
}

}

// The library finds those of the program first.
extern "C" {
Y6_EXPORT int fchmod(int file, mode_t mode) noexcept
{
    // Goes to the kernel directly, as a call of fchmod by name would end up here again.
    return rightsFailure != 0 ? Fail(rightsFailure) : int(syscall(SYS_fchmod, file, mode));
}
Y6_EXPORT int fsync(int file) { return syncFailure != 0 ? Fail(syncFailure) : int(syscall(SYS_fsync, file)); }
Y6_EXPORT int fclose(std::FILE* file)
{
    // No single system call closes a FILE, whose buffer must be written out first, so the next
    // definition after this one is looked up.
    const int result = reinterpret_cast<int (*)(std::FILE*)>(dlsym(RTLD_NEXT, "fclose"))(file); // it goes all the same
    // Set after the real close, so that errno holds the wanted failure and not what that close
    // left there.
    return closeFailure != 0 ? Fail(closeFailure) : result;
}
}

namespace {

using Platform::PathExists;
using Platform::ToFileSystemPath;

TEST(Files, FindsNamesWhateverTheirCase)
{
    const TemporaryFolder folder;
    ASSERT_TRUE(Platform::CreateFolders(folder / u"XML\\Inner"));
    std::ofstream(folder.Path() / "XML/Settings.xml") << "upper";
    // The part "." stays in the result as it is, and the two names around it take the case they
    // have on disk.
    EXPECT_EQ(ToFileSystemPath(folder / u"xml\\.\\SETTINGS.xml"), folder.Path() / "XML/./Settings.xml");
    EXPECT_TRUE(PathExists(folder / u"Xml\\inner\\..\\settings.XML"));

    // The exact name wins.
    std::ofstream(folder.Path() / "XML/settings.xml") << "lower";
    EXPECT_EQ(ToFileSystemPath(folder / u"XML\\settings.xml").filename(), "settings.xml");
    // What does not exist keeps its name, below the folder that does.
    EXPECT_EQ(ToFileSystemPath(folder / u"xml\\New\\File"), folder.Path() / "XML/New/File");
    EXPECT_FALSE(PathExists(folder / u"xml\\New\\File"));
}

TEST(Files, TakesNoTextWithAZeroForAPath)
{
    const TemporaryFolder folder;
    // The zero is added as a string of its own because a literal would end at it. Cut there, the
    // text would name the folder itself, which exists, and the answer would be true.
    EXPECT_FALSE(PathExists((folder / u"") + std::u16string(1, u'\0') + u".xml"));
    EXPECT_FALSE(PathExists(u""));
}

TEST(Files, CreatesFoldersOnce)
{
    const TemporaryFolder folder;
    EXPECT_TRUE(Platform::CreateFolders(folder / u"a\\b\\c\\"));
    // False also means that there was nothing left to create; the closing backslash above made no
    // further folder.
    EXPECT_FALSE(Platform::CreateFolders(folder / u"a\\b\\c"));
    std::ofstream(folder.Path() / "file") << "x";
    EXPECT_FALSE(Platform::CreateFolders(folder / u"file\\below"));
}

TEST(Files, ListsFoldersFilesAndLinks)
{
    const TemporaryFolder folder;
    Platform::CreateFolders(folder / u"inner");
    std::ofstream(folder.Path() / ".hidden") << "x";
    // A backslash separates folders in these paths, so this file could not be named by one and is
    // left out of the list.
    std::ofstream(folder.Path() / "back\\slash") << "x";
    std::filesystem::create_directory_symlink("inner", folder.Path() / "link");
    std::vector<std::string> found;
    for (const auto& file : Platform::ListFolder(folder / u""))
        found.push_back(file.name.ToUtf8() + (file.isFolder ? " folder" : "") + (file.isLink ? " link" : ""));
    EXPECT_THAT(found, testing::UnorderedElementsAre(".hidden", "inner folder", "link folder link"));
    EXPECT_TRUE(Platform::ListFolder(folder / u"missing").empty());
}

TEST(Files, OpensFilesOnly)
{
    const TemporaryFolder folder;
    std::FILE* file = Platform::OpenFile(folder / u"log.txt", "w");
    ASSERT_NE(file, nullptr);
    std::fclose(file);
    EXPECT_EQ(Platform::OpenFile(folder / u"missing.txt", "r"), nullptr);
    EXPECT_EQ(errno, ENOENT);
    // The folder exists, and fopen for reading accepts a folder on Linux, so the refusal has to
    // come from OpenFile.
    EXPECT_EQ(Platform::OpenFile(folder / u"", "r"), nullptr);
}

TEST(Files, ReplacesFilesOnlyByWholeOnes)
{
    const TemporaryFolder folder;
    const auto read = [&](const char* name) {
        std::ifstream file(folder.Path() / name);
        return std::string(std::istreambuf_iterator<char>(file), {});
    };
    // The first file always gets valid content, so a failure at the second shows whether the first
    // is held back as well.
    const auto write = [&](const char* first, const char* second, const std::string& content) {
        return Platform::ReplaceFiles({ { folder.Path() / first, "first" }, { folder.Path() / second, content } });
    };
    ASSERT_TRUE(write("a", "b", "old"));
    std::filesystem::permissions(folder.Path() / "b", std::filesystem::perms(0600));
    std::filesystem::create_symlink("b", folder.Path() / "link");
    std::ofstream(folder.Path() / "b.new0") << "of somebody else";
    // Writing through the link must change b, keep its rights of 0600 and leave the link a link.
    ASSERT_TRUE(write("a", "link", "newer"));
    EXPECT_EQ("newer", read("b"));
    EXPECT_TRUE(std::filesystem::is_symlink(folder.Path() / "link"));
    EXPECT_EQ(std::filesystem::perms(0600), std::filesystem::status(folder.Path() / "b").permissions());
    EXPECT_EQ("of somebody else", read("b.new0"));

    {
        const FullDisk disk(100);
        // 101 is one byte over the limit and fits a usual stream buffer, so it may fail as late as
        // the flush; 100'000 is too long to wait there.
        for (const std::size_t length : { 101, 100'000 }) {
            EXPECT_FALSE(write("c", "b", std::string(length, 'x'))) << length;
            EXPECT_EQ(EFBIG, errno);
        }
    }
    std::filesystem::create_directory(folder.Path() / "inner");
    EXPECT_FALSE(write("c", "inner", ""));
    EXPECT_FALSE(write("c", "missing/d", ""));
    EXPECT_FALSE(Platform::ReplaceFiles({ { "/dev/full", "x" } }));
    EXPECT_EQ("newer", read("b"));
    std::vector<std::string> names;
    for (const auto& file : Platform::ListFolder(folder / u""))
        names.push_back(file.name.ToUtf8());
    // There is no c and no leftover under another name, so the failed calls took back their first
    // file too.
    EXPECT_THAT(names, testing::UnorderedElementsAre("a", "b", "b.new0", "link", "inner"));
}

TEST(Files, ReplacesThemOnDrivesThatCanDoLess)
{
    const TemporaryFolder folder;
    // Refused rights and a sync that is not supported (EINVAL) are put up with; EIO and ENOSPC
    // mean that the content may be lost.
    const struct {
        int rights;
        int sync;
        bool isWritten;
    } drives[] = { { EPERM, 0, true }, { 0, EINVAL, true }, { 0, EIO, false }, { EPERM, ENOSPC, false } };
    ASSERT_TRUE(Platform::ReplaceFiles({ { folder.Path() / "a", "old" } }));
    for (const auto& [rights, sync, isWritten] : drives) {
        rightsFailure = rights;
        syncFailure = sync;
        EXPECT_EQ(isWritten, Platform::ReplaceFiles({ { folder.Path() / "a", "new" } })) << rights << ' ' << sync;
        // In the last row the rights fail with EPERM first, yet errno has to be ENOSPC, the
        // failure that stopped the replacement.
        EXPECT_TRUE(isWritten || errno == sync);
    }
    rightsFailure = syncFailure = 0;
}

// A drive without fsync has no other way to tell that the content has not arrived.
TEST(Files, KeepsTheFormerOneWhenTheNewOneCannotBeClosed)
{
    const TemporaryFolder folder;
    ASSERT_TRUE(Platform::ReplaceFiles({ { folder.Path() / "a", "old" } }));
    // This failure alone is tolerated, as the test before shows, which leaves the close to report
    // the loss.
    syncFailure = EINVAL;
    closeFailure = EDQUOT;
    EXPECT_FALSE(Platform::ReplaceFiles({ { folder.Path() / "a", "new" } }));
    EXPECT_EQ(EDQUOT, errno);
    syncFailure = closeFailure = 0;
    std::ifstream file(folder.Path() / "a");
    EXPECT_EQ("old", std::string(std::istreambuf_iterator<char>(file), {}));
    EXPECT_EQ(1U, Platform::ListFolder(folder / u"").size());
}

TEST(Files, KnowsTheUsersFolder)
{
    const char* const before = std::getenv("XDG_CONFIG_HOME");
    // Copied, because setenv may invalidate the pointer that getenv gave.
    const std::string kept = before != nullptr ? before : "";
    setenv("XDG_CONFIG_HOME", "/home/one/settings/", 1);
    EXPECT_EQ(Platform::GetApplicationDataFolder(), u"\\home\\one\\settings");
    setenv("XDG_CONFIG_HOME", "relative", 1);
    EXPECT_TRUE(Platform::GetApplicationDataFolder().View().ends_with(u"\\.config"));
    kept.empty() ? unsetenv("XDG_CONFIG_HOME") : setenv("XDG_CONFIG_HOME", kept.c_str(), 1);
}

TEST(Files, KnowsTheLibraryOfAnAddress)
{
    // Static, so that its address lies in the program's own image and not on the stack.
    static const int InProgram = 0;
    const _bstr_t program = Platform::GetModuleFileName(&InProgram);
    EXPECT_EQ(ToFileSystemPath(program), std::filesystem::read_symlink("/proc/self/exe"));
    const _bstr_t library = Platform::GetModuleFileName(reinterpret_cast<const void*>(&Platform::PathExists));
    EXPECT_TRUE(library.View().starts_with(u'\\'));
    EXPECT_TRUE(library.View().ends_with(u"\\libPlatform.so"));
    EXPECT_TRUE(PathExists(library));
    EXPECT_EQ(Platform::GetModuleFileName(nullptr), u"");
}

}
