#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <vector>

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
    bool HasName(const _bstr_t& name) const override;
    bool HasID(std::uint32_t identifier) const override;

private:
    struct Entry {
        std::uint32_t identifier;
        _bstr_t name;
    };

    template <class Key>
    std::vector<std::uint32_t>::const_iterator FindPlace(
        const std::vector<std::uint32_t>& order, const Key& key, Key Entry::*member) const;
    template <class Key>
    const Entry* Find(const std::vector<std::uint32_t>& order, const Key& key, Key Entry::*member) const;

    // Each device model has thousands of names: maps would take three times the memory.
    std::vector<Entry> m_entries;
    std::vector<std::uint32_t> m_byIdentifier; // positions of entries
    std::vector<std::uint32_t> m_byName;
};
