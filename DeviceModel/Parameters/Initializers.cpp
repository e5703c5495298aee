#include "DeviceModel/Parameters/Initializers.h"

#include "DTM/Foundation/FailureFrames.h"

void CParameterInitializerCustom::Initialize()
{
    LogFailureOf({}, HERE, [&] { m_initializer->Initialize(); });
}
