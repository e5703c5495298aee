#include "DeviceModel/Parameters/Types/ParameterReference.h"

#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/Types/CollectionParameters.h"
#include "DeviceModel/Parameters/Types/ValueWrapper.h"

#include <cmath>
#include <stdexcept>

namespace {

CParameterBase& Require(CParameterBase* parameter)
{
    if (parameter == nullptr)
        throw std::runtime_error(GetLanguageText(u"COLLECTION_PARAMETER_NOT_FOUND").ToAnsi());
    return *parameter;
}

}

std::int32_t ResolveIndex(const IVirtualMemory& store, const IndexReference& reference)
{
    if (!reference.namesParameter || reference.value == -1)
        return reference.value;
    CParameterBase& parameter = Require(store.GetParameter(static_cast<std::uint32_t>(reference.value)));
    const double index = std::trunc(parameter.GetValueWrapper().GetAsDouble());
    if (!(std::abs(index) <= 0xFFFFFFFF))
        throw std::range_error("The parameter's value is no index");
    return static_cast<std::int32_t>(static_cast<std::int64_t>(index));
}

CParameterBase* ResolveParameterReference(
    const IVirtualMemory& store, std::uint32_t identifier, std::span<const IndexReference> path)
{
    CParameterBase* parameter = store.GetParameter(identifier);
    if (parameter == nullptr)
        return nullptr;
    for (const IndexReference& step : path) {
        if (parameter->GetParameterKind() == EParameterKind::IndexArray)
            parameter = static_cast<CHARTIndexArray*>(parameter)->GetParameterAtIndex(ResolveIndex(store, step));
        else if (parameter->GetParameterKind() == EParameterKind::StandardCollection)
            parameter
                = &Require(static_cast<CStandardCollectionParameter*>(parameter)->GetMember(ResolveIndex(store, step)));
        else
            break;
    }
    return parameter;
}
