/*
 * Expands a message in one pass from left to right, copying the plain text and replacing each
 * reference by a value converted with ToXmlText. A key that parses as a number picks a parameter
 * id by position, any other key a local variable. Whatever goes wrong in finding a value ends as
 * the same invalid_message_exception.
 */
#include "DeviceModel/Methods/BuiltIns/MessageExpansion.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Methods/MethodExceptions.h"
#include "DeviceModel/Methods/MethodVariableVM.h"
#include "DeviceModel/Parameters/Types/EnumParameter.h"

#include <optional>

namespace {

// Empty means that the key is a name, not that it is wrong.
std::optional<std::uint32_t> ParseIndex(const _bstr_t& key)
{
    try {
        return CConversions::ToUInt(key);
    } catch (const std::exception&) {
        return {};
    }
}

_bstr_t GetParameterText(const IParameters& parameters, std::uint32_t parameterId)
{
    const CPrimitiveParameter& parameter
        = parameters.GetVirtualMemory(OnlineStoreId).GetPrimitiveParameter(parameterId);
    // The cast relies on the type check before it. Enumerations show the label of their value.
    return IsEnumType(parameter.GetDataType()) ? static_cast<const CEnumParameter&>(parameter).GetCurrentValueLabel()
                                               : parameter.GetDisplayValue();
}

_bstr_t GetValueText(const _bstr_t& key, const IParameters& parameters, std::span<const std::uint32_t> parameterIds,
    const CMethodVariableVM* localVariables)
{
    try {
        if (const auto index = ParseIndex(key)) {
            // A number beyond the list is not tried as a variable name: with one id, "0" gives a
            // value and "1" is thrown below.
            if (*index < parameterIds.size())
                return GetParameterText(parameters, parameterIds[*index]);
        } else if (localVariables != nullptr) {
            if (const CParameterBase* variable = localVariables->GetVariable(key))
                return variable->GetDisplayValue();
        }
    } catch (...) {
        // Whatever it was, there is no text to show.
    }
    throw invalid_message_exception();
}

}

_bstr_t ExpandMessage(const _bstr_t& message, const IParameters& parameters,
    std::span<const std::uint32_t> parameterIds, const CMethodVariableVM* localVariables)
{
    // Held for the whole message, so that its values belong to the same moment.
    const CAutoLock lock(*parameters.GetLock());
    const std::u16string_view text = message;
    std::u16string expanded;
    std::size_t position = 0;
    while (true) {
        // Without a percent sign both searches start at npos and find nothing, which ends the
        // loop.
        const std::size_t open = text.find(u'{', text.find(u'%', position));
        const std::size_t close = text.find(u'}', open);
        if (close == std::u16string_view::npos)
            break;
        // Of several percent signs the last one belongs to the reference.
        const std::size_t percent = text.rfind(u'%', open);
        // In "100% of %{0}" the brace is at 9 and the last percent sign before it at 8, so "100%
        // of " is kept.
        expanded += text.substr(position, percent - position);
        expanded += ToXmlText(
            GetValueText(text.substr(open + 1, close - open - 1), parameters, parameterIds, localVariables));
        // The search goes on behind the brace in the original text, so references inside an
        // inserted value are not expanded.
        position = close + 1;
    }
    // A reference without its closing brace stays as it is written.
    return expanded += text.substr(position);
}
