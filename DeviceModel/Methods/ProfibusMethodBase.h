#pragma once

#include "DeviceModel/Methods/BuiltIns/ProfibusBuiltInLibrary.h"
#include "DeviceModel/Methods/MethodBase.h"

// Base of the device's methods: they work on the selected store and move whole commands to and from the device.
class CPROFIBUSMethodBase : public CMethodBase {
public:
    CPROFIBUSMethodBase(CMethodEnvironment& environment, std::int32_t methodId, const _bstr_t& name,
        const _bstr_t& label, const _bstr_t& help = {}, bool usesWorkingCopy = false)
        : CMethodBase(environment, methodId, name, label, help, usesWorkingCopy, EMethodStore::Selected)
        , m_builtIns(label, environment)
    {
        SetBuiltInLibrary(&m_builtIns);
    }

protected:
    CPROFIBUSBuiltInLibrary m_builtIns;
};
