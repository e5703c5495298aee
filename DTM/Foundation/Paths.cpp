#include "DTM/Foundation/Paths.h"

#include "DTM/Foundation/Text/StringUtilities.h"
#include "Platform/Files/Files.h"

#include <string_view>

_bstr_t GetModuleDirectory(const void* addressInModule)
{
    const _bstr_t path = Platform::GetModuleFileName(addressInModule);
    return path.View().substr(0, path.View().rfind(u'\\') + 1);
}

_bstr_t GetModuleFolder()
{
    static const char AddressInModule = 0;
    return GetModuleDirectory(&AddressInModule);
}

_bstr_t MakeAbsolutePath(const _bstr_t& path)
{
    const std::u16string_view text = path;
    const bool isFromRoot = text.starts_with(u'\\') && !text.starts_with(u"\\\\");
    return isFromRoot || text.find(u":\\") != text.npos ? path : CombinePath(GetModuleFolder(), path);
}

_bstr_t CombinePath(const _bstr_t& folder, const _bstr_t& name)
{
    const _bstr_t start = folder.empty() ? _bstr_t(u".\\") : folder;
    return CStringUtilities::EndsWith(start, u"\\") ? start + name : start + u"\\" + name;
}

_bstr_t CombineXPath(const _bstr_t& query, const _bstr_t& step)
{
    return CStringUtilities::EndsWith(query, u"/") ? query + step : query + u"/" + step;
}

bool FileExists(const _bstr_t& path) { return Platform::PathExists(path); }
