/*
 * Hands the identification service the ids of the three parameters it is to use; an exception on
 * the way is logged and leaves the later ones unset.
 */
#include "DTMSpecific/DeviceModelServicesInitializer.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Profibus/ProfibusPAIdentificationService.h"

void CDeviceModelServicesInitializer::Initialize()
{
    LogFailureOf({}, HERE, [&] {
        m_identification.SetDeviceIdParameter(ParameterId::PhysDeviceId);
        m_identification.SetManufacturerIdParameter(ParameterId::PhysDeviceManId);
        m_identification.SetIdentificationParameter3(ParameterId::Func3BlkProfileRev);
    });
}
