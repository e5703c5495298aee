#include "DeviceModel/Common/Initializers.h"

#include "DTM/Foundation/FailureFrames.h"

void CParameterInitializerCustom::Initialize()
{
    LogFailureOf(u"CParameterInitializerCustom::Initialize", HERE, [&] { m_initializer->Initialize(); });
}
