#include "DeviceModel/Common/LookupService.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "Platform/Text/Format.h"

_bstr_t CLookupService::GetNameForID(std::uint32_t identifier) const
{
    const auto found = m_names.find(identifier);
    return found != m_names.end() ? found->second : FormatText(u"No name for %d", identifier);
}

std::uint32_t CLookupService::GetIDForName(const _bstr_t& name) const
{
    const auto found = m_identifiers.find(name);
    if (found == m_identifiers.end())
        throw CBaseException(HERE, FormatText(u"no id for name %s found", name), _bstr_t());
    return found->second;
}

void CLookupService::AddNameForID(std::uint32_t identifier, const _bstr_t& name)
{
    m_names.emplace(identifier, name);
    m_identifiers.emplace(name, identifier);
}
