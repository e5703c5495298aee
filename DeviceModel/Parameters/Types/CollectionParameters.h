#pragma once

#include "DeviceModel/Parameters/ParameterBase.h"
#include "DeviceModel/Parameters/Types/ParameterReference.h"
#include "DeviceModel/Parameters/Types/SharedUntilChanged.h"

#include <cstddef>
#include <map>
#include <vector>

// What a member or an element is: the parameter itself, or one of those that the parameter holds.
enum EReferenceKind : std::int32_t {
    ReferenceToParameter = 1,
    ReferenceIntoCollection = 4,
    ReferenceIntoIndexArray = 5
};

struct SMember {
    std::uint32_t parameterId = 0;
    _bstr_t label;
    _bstr_t help;
    std::int32_t referenceKind = ReferenceToParameter;
    IndexReference index;
};

// Groups parameters of its store under keys. Has no value.
class CStandardCollectionParameter final : public CParameterBase {
public:
    using Members = std::map<std::int32_t, SMember>;

    CStandardCollectionParameter(IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name)
        : CParameterBase(EParameterKind::StandardCollection, store, identifier, name)
    {
    }

    // A key that is taken is thrown. The parameter need not exist yet.
    void AddMember(std::int32_t key, std::uint32_t parameterId, const _bstr_t& label, const _bstr_t& help);
    // Shares the members with the same collection of other stores until one of them is changed.
    void SetMembers(const CSharedUntilChanged<Members>& members) { m_members = members; }
    std::size_t GetMemberCount() const { return GetMembers().size(); }
    const Members& GetMembers() const { return *m_members; }
    // Null when the store lacks the parameter; an unknown key is thrown.
    CParameterBase* GetMember(std::int32_t key) const;
    // The bytes of a member that is a single value; anything else is thrown.
    std::span<const std::uint8_t> GetMemberData(std::int32_t key) const;

private:
    CSharedUntilChanged<Members> m_members;
};

struct SArrayElement : SMember {
    std::int32_t index = 0;
};

// Names parameters of its store by index.
class CHARTIndexArray final : public CParameterBase {
public:
    CHARTIndexArray(
        IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, std::vector<SArrayElement> elements);

    // The first element of the index; without one, or without its parameter, a CBaseException is thrown.
    CParameterBase* GetParameterAtIndex(std::int32_t index) const;
    const std::vector<SArrayElement>& GetElements() const { return m_elements; }

private:
    std::vector<SArrayElement> m_elements;
};

// Shows a picture: the text is the language key of its path.
class CImageParameter final : public CParameterBase {
public:
    CImageParameter(IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, const _bstr_t& image)
        : CParameterBase(EParameterKind::Image, store, identifier, name)
        , m_image(image)
    {
    }

    const _bstr_t& GetImage() const { return m_image; }

private:
    _bstr_t m_image;
};
