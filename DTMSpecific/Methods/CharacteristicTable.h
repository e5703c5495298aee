#pragma once

#include "DeviceModel/Methods/MethodBase.h"

class CDeviceMethod;

// The device shows one point of its characteristic at a time: the one that was selected before.

// The argument names the point: <ParameterInfos><ParameterInfo value='7'/></ParameterInfos>.
void SelectTableEntry(CDeviceMethod& method, const _bstr_t& argument);
void ReadTableSize(CDeviceMethod& method);

enum class ETableAccess : std::uint8_t { Read, Write };

// Runs before a point is read from the device or written to it, and selects that point. Doesn't finish when the device
// shows another one: then the point must not be transferred. The first point also brings the size of the table.
class CTablePointAction final : public CMethodBase {
public:
    CTablePointAction(CMethodEnvironment& environment, ETableAccess access, std::uint32_t point);

private:
    _bstr_t DoExecute(const _bstr_t& argument, IMethod* caller) override;
    bool RunDeviceMethod(std::int32_t methodId);

    const ETableAccess m_access;
    const std::uint32_t m_point;
};
