#include "DeviceModel/Profibus/Gsd/GsdExtractor.h"

namespace {

template <class Values> typename Values::mapped_type FindValue(const Values& values, const _bstr_t& key)
{
    const auto found = values.find(key);
    return found != values.end() ? found->second : typename Values::mapped_type {};
}

}

const CGsdFile& CGsdExtractor::GetFile() const
{
    static const CGsdFile nothing;
    return m_file != nullptr ? *m_file : nothing;
}

bool CGsdExtractor::Load(const _bstr_t& path)
{
    m_file = LoadGsdFile(path);
    return IsLoaded();
}

_bstr_t CGsdExtractor::GetStringValue(const _bstr_t& key) const { return FindValue(GetFile().texts, key); }

std::int32_t CGsdExtractor::GetNumericValue(const _bstr_t& key) const { return FindValue(GetFile().numbers, key); }

_bstr_t CGsdExtractor::GetUserPrmDataValue(const _bstr_t& key) const
{
    return FindValue(GetFile().userParameterData, key);
}
