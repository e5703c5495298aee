#pragma once

#include "Platform/Text/Bstr.h"

#include <optional>

// The keys and values under which component servers register ("CLSID\{...}\InprocServer32"). They live in one small
// file: y6dtm/registry in the application data folder (~/.config), or the file that the environment variable
// Y6_REGISTRY names. Every change is written at once and seen by all processes; one that cannot be written throws
// std::system_error. Names ignore the case of ASCII letters. The empty value name is a key's default value.
namespace Platform::Registry {

// Both create the key with its parents.
Y6_EXPORT void SetValue(const _bstr_t& keyPath, const _bstr_t& valueName, const _bstr_t& value);
Y6_EXPORT void CreateKey(const _bstr_t& keyPath);
// With everything below it; a missing key is no error.
Y6_EXPORT void DeleteKey(const _bstr_t& keyPath);
Y6_EXPORT std::optional<_bstr_t> GetValue(const _bstr_t& keyPath, const _bstr_t& valueName);

}
