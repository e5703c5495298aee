#include "DTM/Foundation/IdGenerator.h"

#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "Platform/Com/ClassObjects.h"

#include <atomic>

std::uint32_t CIdGenerator::GetId()
{
    static std::atomic<std::uint32_t> last { 1 };
    const std::uint32_t id = ++last;
    if (id != 0)
        return id;
    GetLogger().Log(LOG_LEVEL_WARNING, {}, HERE, u"Id overflow -> 0", {});
    return ++last;
}

_bstr_t CIdGenerator::CreateGuidString()
{
    return CStringUtilities::ToLower(CStringUtilities::Mid(StringFromGUID(CreateGuid()), 1, 36));
}
