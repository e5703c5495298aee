/*
 * Keeps one description object per parameter and decides which descriptor class it has.
 * GetParameter looks the number up in a map: a known parameter is reloaded in place, a new one
 * goes through Create, which fetches the ControlData document once, picks the class from the
 * parameter type and lets the new object read that same document. Entries are never removed, so a
 * returned pointer stays good as long as the factory lives.
 */
#include "UIFramework/Fields/Descriptors/ParameterDescriptionFactory.h"

#include "UIFramework/Control/GlobalUtilities.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"

#include <utility>

CParameterDescriptionFactory::CParameterDescriptionFactory(ComPtr<IParameterAccess> access)
    : m_access(std::move(access))
{
}

IParameterDescription* CParameterDescriptionFactory::GetParameter(std::int32_t dataSource, std::int32_t parameterId)
{
    const auto found = m_descriptions.find(parameterId);
    if (found != m_descriptions.end()) {
        // Only the contents are read again; the class stays the one chosen at the first request.
        found->second->Reload(dataSource);
        return found->second.get();
    }
    // Created before the map is touched: null or an exception leaves no empty entry behind, which
    // the branch above would dereference.
    auto created = Create(dataSource, parameterId);
    // What the DTM does not describe now, it may later.
    return created ? (m_descriptions[parameterId] = std::move(created)).get() : nullptr;
}

std::unique_ptr<CParameterDescriptor> CParameterDescriptionFactory::Create(
    std::int32_t dataSource, std::int32_t parameterId) const
{
    enum : LONG { Numeric = 0, Text = 1, Enumeration = 2, Bits = 3, DateOrTime = 6, ValueArray = 7 };

    const auto data = CParameterDescriptor::Fetch(m_access.Get(), dataSource, parameterId);
    const auto element = CParameterDescriptor::FindControlData(data.text);
    // The argument only carries the class to build. Read runs after construction because it calls
    // the virtual ReadDetails.
    const auto make = [&]<class Descriptor>(std::in_place_type_t<Descriptor>) -> std::unique_ptr<CParameterDescriptor> {
        auto descriptor = std::make_unique<Descriptor>(m_access, parameterId);
        descriptor->Read(element);
        return descriptor;
    };
    switch (data.parameterType) {
    case Numeric:
        return make(std::in_place_type<CNumericParameterDescriptor>);
    case Text:
        return make(std::in_place_type<CStringParameterDescriptor>);
    case Enumeration:
        return make(std::in_place_type<CEnumParameterDescriptor>);
    case Bits:
        return make(std::in_place_type<CBitEnumParameterDescriptor>);
    case DateOrTime:
        // The value type is taken from the element itself, as no descriptor exists yet that could
        // be asked.
        if (CDateOrTimeParameterDescriptor::Knows(ToValueType(CGlobalUtilities::GetNodeText(element, u"./@valueType"))))
            return make(std::in_place_type<CDateOrTimeParameterDescriptor>);
        return nullptr;
    case ValueArray:
        return make(std::in_place_type<CFFValueArrayParameterDescriptor>);
    default:
        return nullptr; // the DTM does not describe it
    }
}
