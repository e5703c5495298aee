#pragma once

#include "DTM/Foundation/TimeLimits.h"
#include "DTMSpecific/Parameters/BlockMode.h"
#include "Platform/Text/Bstr.h"

class CDeviceMethod;

// Takes all function blocks out of service, or puts them into automatic mode when the first one is out of service.
void ChangeMode(CDeviceMethod& method);

// The first function block leads the valve. A device that takes another mode for it need not enter that: false when it
// has not done so in time.
bool HasEntered(CDeviceMethod& method, BlockMode::EBlockMode mode, TimeLimit::Duration limit = TimeLimit::Beginning);
// Whether the valve is in service, in words, as the device tells it now.
_bstr_t DescribeMode(CDeviceMethod& method);
