#include "DTMSpecific/Modules/ChannelInitializer.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Common/LookupService.h"
#include "DeviceModel/Profibus/Modules/ModuleParameters.h"

#include <initializer_list>

using namespace ParameterId;

namespace {

struct SModuleRow {
    const OLECHAR* name;
    std::initializer_list<EParameterId> processData; // in the order of their bytes
};

constexpr SModuleRow Modules[] = {
    { u"SP (short)", { Func1SetpointValue } },
    { u"SP (long)", { Func1SetpointValue } },
    { u"RCAS_IN+RCAS_OUT", { Func1RcasInValue, Func1RcasOutValue } },
    { u"SP+READBACK+POS_D", { Func1SetpointValue, Func1ReadbackValue, Func1PositionDiscreteValue } },
    { u"SP+CHECKBACK", { Func1SetpointValue, Func1CheckBack } },
    { u"SP+READBACK+POS_D+CHECKBACK",
        { Func1SetpointValue, Func1ReadbackValue, Func1PositionDiscreteValue, Func1CheckBack } },
    { u"RCAS_IN+RCAS_OUT+CHECKBACK", { Func1RcasInValue, Func1RcasOutValue, Func1CheckBack } },
    { u"SP+RIN+RB+ROUT+POS_D+CB",
        { Func1SetpointValue, Func1RcasInValue, Func1ReadbackValue, Func1RcasOutValue, Func1PositionDiscreteValue,
            Func1CheckBack } },
};

}

void CProfibusChannelInitializer::Initialize()
{
    LogFailureOf({}, HERE, [&] {
        for (const SModuleRow& module : Modules) {
            const auto number = static_cast<std::int32_t>(m_names.GetIDForName(module.name) - ModuleNameBase);
            for (const EParameterId parameterId : module.processData)
                m_modules.AddModuleParameter(number, parameterId);
        }
    });
}
