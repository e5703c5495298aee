#include "DeviceModel/Common/Initializers.h"

#include "DTM/Foundation/Failures/FailureFrames.h"

void CParameterInitializerCustom::Initialize()
{
    LogFailureOf(u"CParameterInitializerCustom::Initialize", HERE, [&] { m_initializer->Initialize(); });
}
