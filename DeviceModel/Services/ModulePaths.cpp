#include "DeviceModel/Services/ModulePaths.h"

#include "DTM/Foundation/Paths.h"

#include <string_view>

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
