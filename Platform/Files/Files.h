#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdio>
#include <filesystem>
#include <initializer_list>
#include <string_view>
#include <vector>

// Inside the system a path is written with backslashes, also below a Unix root ("\opt\dtm\XML"). Only these functions
// translate it.
namespace Platform {

// The file or folder that a path means; a name of another (ASCII) letter case is found when the exact one does not
// exist. Empty for a text that cannot be a path.
Y6_EXPORT std::filesystem::path ToFileSystemPath(const _bstr_t& path);
Y6_EXPORT _bstr_t FromFileSystemPath(const std::filesystem::path& path);

// The library or program that holds an address, as a full path; empty when none does.
Y6_EXPORT _bstr_t GetModuleFileName(const void* address);
// True for folders too.
Y6_EXPORT bool PathExists(const _bstr_t& path);

struct FoundFile {
    _bstr_t name;
    bool isFolder = false;
    bool isLink = false;
};
// Everything in a folder but "." and ".." and names that no text here can express, in the file system's order; empty
// when it cannot be read.
Y6_EXPORT std::vector<FoundFile> ListFolder(const _bstr_t& folder);

// Where the system keeps shared libraries, without a backslash at its end.
Y6_EXPORT _bstr_t GetSystemLibraryFolder();
// The user's folder for application data, without a backslash at its end.
Y6_EXPORT _bstr_t GetApplicationDataFolder();
// With all missing parents; false when it existed already or could not be made.
Y6_EXPORT bool CreateFolders(const _bstr_t& path);

// Null when it cannot be opened or is a folder or a pipe; errno then tells why. Modes as of fopen.
Y6_EXPORT std::FILE* OpenFile(const _bstr_t& path, const char* mode);

struct FileContent {
    std::filesystem::path path;
    std::string_view content;
};
// Takes the place of the files at these paths once all of them are whole on the disk. When false, also for a full disk,
// all that was there is as it was, and errno tells why.
Y6_EXPORT bool ReplaceFiles(std::initializer_list<FileContent> files);

}
