#include "DeviceModel/Parameters/Types/CollectionParameters.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DeviceModel/Parameters/ParameterStore.h"

#include <algorithm>
#include <stdexcept>

namespace {

[[noreturn]] void ThrowText(const _bstr_t& key) { throw std::runtime_error(GetLanguageText(key).ToAnsi()); }

// The parameter that a member or an element stands for, which may be one inside the parameter it names.
CParameterBase* Follow(const IVirtualMemory& store, CParameterBase* parameter, const SMember& member)
{
    if (member.referenceKind == ReferenceToParameter)
        return parameter;
    const std::int32_t index = ResolveIndex(store, member.index);
    if (index == -1)
        return parameter;
    if (parameter == nullptr)
        ThrowText(u"COLLECTION_PARAMETER_NOT_FOUND");
    const bool isIntoArray = member.referenceKind == ReferenceIntoIndexArray;
    if (parameter->GetParameterKind()
        != (isIntoArray ? EParameterKind::IndexArray : EParameterKind::StandardCollection))
        ThrowText(u"DATATYPE_NOT_SUPPORTED");
    return isIntoArray ? static_cast<const CHARTIndexArray*>(parameter)->GetParameterAtIndex(index)
                       : static_cast<const CStandardCollectionParameter*>(parameter)->GetMember(index);
}

}

void CStandardCollectionParameter::AddMember(
    std::int32_t key, std::uint32_t parameterId, const _bstr_t& label, const _bstr_t& help)
{
    if (!m_members.Change().try_emplace(key, SMember { parameterId, label, help, ReferenceToParameter, {} }).second)
        ThrowText(u"COLLECTION_DUPLICATE_PARAMETER");
}

CParameterBase* CStandardCollectionParameter::GetMember(std::int32_t key) const
{
    const auto found = m_members->find(key);
    if (found == m_members->end())
        ThrowText(u"COLLECTION_PARAMETER_NOT_FOUND");
    return Follow(GetStore(), GetStore().GetParameter(found->second.parameterId), found->second);
}

std::span<const std::uint8_t> CStandardCollectionParameter::GetMemberData(std::int32_t key) const
{
    const CParameterBase* member = GetMember(key);
    if (member == nullptr)
        ThrowText(u"COLLECTION_PARAMETER_NOT_FOUND");
    if (member->GetParameterKind() != EParameterKind::Primitive)
        ThrowText(u"DATATYPE_NOT_SUPPORTED");
    return member->GetRawData();
}

CHARTIndexArray::CHARTIndexArray(
    IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, std::vector<SArrayElement> elements)
    : CParameterBase(EParameterKind::IndexArray, store, identifier, name)
    , m_elements(std::move(elements))
{
}

CParameterBase* CHARTIndexArray::GetParameterAtIndex(std::int32_t index) const
{
    const auto found = std::ranges::find(m_elements, index, &SArrayElement::index);
    const SArrayElement element = found != m_elements.end() ? *found : SArrayElement();
    CParameterBase* parameter = GetStore().GetParameter(element.parameterId);
    if (parameter == nullptr)
        throw CBaseException(HERE, GetLanguageText(u"COLLECTION_PARAMETER_NOT_FOUND"), {});
    return Follow(GetStore(), parameter, element);
}
