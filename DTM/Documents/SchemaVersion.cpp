#include "DTM/Documents/SchemaVersion.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"

#include <algorithm>
#include <string_view>

std::int32_t SchemaVersion::Compare(const SchemaVersion& other) const
{
    for (const auto part :
        { &SchemaVersion::major, &SchemaVersion::minor, &SchemaVersion::release, &SchemaVersion::build }) {
        if (this->*part != other.*part)
            return this->*part < other.*part ? -1 : 1;
    }
    return 0;
}

void SchemaVersion::Parse(const _bstr_t& text)
{
    LogFailureOf({}, HERE, [&] {
        const std::u16string_view view = text.View();
        const std::size_t firstPoint = view.find(u'.');
        if (firstPoint == view.npos)
            throw CBaseException(HERE, ErrorCode::SchemaVersionError, {});
        major = CConversions::ToInt32(view.substr(0, firstPoint));

        const std::u16string_view digits = view.substr(view.rfind(u'.') + 1);
        std::int32_t* const parts[] = { &minor, &release, &build };
        for (std::size_t i = 0; i < std::min(digits.size(), std::size(parts)); ++i)
            *parts[i] = digits[i] >= u'0' && digits[i] <= u'9' ? digits[i] - u'0' : 0;
    });
}
