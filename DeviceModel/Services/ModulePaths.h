#pragma once

#include "Platform/Text/Bstr.h"

// The DTM's own files are named relative to the folder of its library, so that it works wherever it is installed.

// With a backslash at its end.
_bstr_t GetModuleFolder();
// A path with a drive, or from the root of the file system, stays as it is.
_bstr_t MakeAbsolutePath(const _bstr_t& path);
