#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <unordered_map>

// Names of parameters, commands, methods and menu items by number, and the other way round. Filled while the device
// model is set up, then only read, from any thread.
class INameLookup {
public:
    virtual ~INameLookup() = default;

    // "No name for 42" for an unknown identifier.
    virtual _bstr_t GetNameForID(std::uint32_t identifier) const = 0;
    // Throws CBaseException for an unknown name; case counts.
    virtual std::uint32_t GetIDForName(const _bstr_t& name) const = 0;
    // The first name of an identifier stays, and so does the first identifier of a name.
    virtual void AddNameForID(std::uint32_t identifier, const _bstr_t& name) = 0;
    virtual bool HasName(const _bstr_t& name) const = 0;
    virtual bool HasID(std::uint32_t identifier) const = 0;
};

class CLookupService final : public INameLookup {
public:
    _bstr_t GetNameForID(std::uint32_t identifier) const override;
    std::uint32_t GetIDForName(const _bstr_t& name) const override;
    void AddNameForID(std::uint32_t identifier, const _bstr_t& name) override;
    bool HasName(const _bstr_t& name) const override { return m_identifiers.contains(name); }
    bool HasID(std::uint32_t identifier) const override { return m_names.contains(identifier); }

private:
    std::unordered_map<std::uint32_t, _bstr_t> m_names;
    std::unordered_map<_bstr_t, std::uint32_t> m_identifiers;
};
