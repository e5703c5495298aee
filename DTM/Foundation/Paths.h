#pragma once

#include "Platform/Text/Bstr.h"

// The folder of the library or program that holds the address, with a backslash at its end.
_bstr_t GetModuleDirectory(const void* addressInModule);
// That of this server's own library, wherever it is installed.
_bstr_t GetModuleFolder();
// The DTM's own files are named from there. A path with a drive, or from the root of the file system, stays as it is.
_bstr_t MakeAbsolutePath(const _bstr_t& path);
// Joined by one backslash; an empty folder means the current one.
_bstr_t CombinePath(const _bstr_t& folder, const _bstr_t& name);
// Joined by one "/".
_bstr_t CombineXPath(const _bstr_t& query, const _bstr_t& step);
// True for folders too.
bool FileExists(const _bstr_t& path);
