#include "DTMSpecific/Modules/UserParameterInitializer.h"

#include "DeviceModel/Parameters/ParameterFactory.h"
#include "DeviceModel/Profibus/Modules/ModuleParameters.h"

namespace {

struct SUserParameterRow {
    std::uint32_t id;
    const OLECHAR* name;
    const OLECHAR* label;
};

constexpr SUserParameterRow Rows[] = {
    { 597, u"User_Parameter1", u"User_Parameter1_Label" },
    { 598, u"User_Parameter2", u"User_Parameter2_Label" },
    { 599, u"User_Parameter3", u"User_Parameter3_Label" },
};

}

void CProfibusUserParameterInitializer::Initialize()
{
    CParameterFactory factory(m_store, &m_commonServices);
    for (const SUserParameterRow& row : Rows) {
        CNumericParameter& parameter = *factory.CreateNumericParameter(row.id, row.name, EInt8);
        parameter.SetLabel(row.label);
        parameter.AddRange(-128, 127);
        parameter.SetHandling(HandlingRead);
        parameter.EnableChangeNotification(true);
    }
    for (const SUserParameterRow& row : Rows)
        m_userParameters.AddUserParameter(row.id);
}
