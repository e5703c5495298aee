#pragma once

#include "DeviceModel/Parameters/Types/BitEnumParameter.h"
#include "DeviceModel/Parameters/Types/CollectionParameters.h"
#include "DeviceModel/Parameters/Types/EnumParameter.h"
#include "DeviceModel/Parameters/Types/NumericParameter.h"
#include "DeviceModel/Parameters/Types/StringParameter.h"
#include "DeviceModel/Parameters/Types/TimeParameter.h"

class ICommonServices;

// Creates parameters in a store, which owns them, and registers their names when it has common services. A type that an
// operation does not know gives null. The order of creation fixes where the values lie.
class CParameterFactory {
public:
    CParameterFactory(IVirtualMemory& store, ICommonServices* commonServices)
        : m_store(store)
        , m_commonServices(commonServices)
    {
    }

    CNumericParameter* CreateNumericParameter(std::uint32_t identifier, const _bstr_t& name, EValueType type);
    CEnumParameter* CreateEnumParameter(std::uint32_t identifier, const _bstr_t& name, EValueType type);
    CBitEnumParameter* CreateBitEnumParameter(std::uint32_t identifier, const _bstr_t& name, EValueType type);
    // The length as of CStringParameter.
    CStringParameter* CreateStringParameter(
        std::uint32_t identifier, const _bstr_t& name, EValueType type, std::uint32_t length);
    CTimeParameter* CreateTimeParameter(std::uint32_t identifier, const _bstr_t& name, ETimeKind kind);
    CStandardCollectionParameter* CreateCollection(std::uint32_t identifier, const _bstr_t& name);

private:
    template <class Parameter, class... Arguments>
    Parameter* Create(std::uint32_t identifier, const Arguments&... arguments);
    void RegisterName(std::uint32_t identifier, const _bstr_t& name);

    IVirtualMemory& m_store;
    ICommonServices* m_commonServices;
};
