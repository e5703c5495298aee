#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <memory>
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
    // Device models of one type register the same names: those so far are kept once for all of them.
    virtual void ShareNames() = 0;
};

class CLookupService final : public INameLookup {
public:
    _bstr_t GetNameForID(std::uint32_t identifier) const override;
    std::uint32_t GetIDForName(const _bstr_t& name) const override;
    void AddNameForID(std::uint32_t identifier, const _bstr_t& name) override;
    bool HasName(const _bstr_t& name) const override { return FindID(name) != nullptr; }
    bool HasID(std::uint32_t identifier) const override { return FindName(identifier) != nullptr; }
    void ShareNames() override;

private:
    struct SNames {
        std::unordered_map<std::uint32_t, _bstr_t> names;
        std::unordered_map<_bstr_t, std::uint32_t> identifiers;

        bool operator==(const SNames&) const = default;
    };

    // Null when there is none.
    const _bstr_t* FindName(std::uint32_t identifier) const;
    const std::uint32_t* FindID(const _bstr_t& name) const;

    std::shared_ptr<const SNames> m_shared = std::make_shared<SNames>();
    SNames m_own; // registered later
};
