#pragma once

#include "DeviceModel/Parameters/VirtualMemory.h"

#include <map>
#include <optional>

// The local variables of one run of a device method: parameters that also answer to their names. Letter case counts;
// the first variable of a name stays.
class CMethodVariableVM final : public CVirtualMemory {
public:
    CMethodVariableVM(ICommonServices& commonServices, const _bstr_t& name);

    void AddParameter(std::unique_ptr<CParameterBase> parameter, std::uint32_t identifier) override;

    // Null, with a log entry, for a name that no variable has.
    CParameterBase* GetVariable(const _bstr_t& name) const;
    // These two throw for a variable of another kind.
    CPrimitiveParameter* GetPrimitiveVariable(const _bstr_t& name) const;
    CPrimitiveParameter* GetNumericVariable(const _bstr_t& name) const;

private:
    std::optional<std::uint32_t> FindIdentifier(const _bstr_t& name) const;

    std::map<_bstr_t, std::uint32_t> m_identifiers;
    ICommonServices& m_services;
};
