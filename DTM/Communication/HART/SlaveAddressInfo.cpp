#include "DTM/Communication/HART/SlaveAddressInfo.h"

namespace {

constexpr SBusInformationForm::SAttribute Attributes[] = {
    { u"slaveAddress", true },
    { u"fdt:readAccess", false },
    { u"fdt:writeAccess", false },
};
constexpr SBusInformationForm Form { u"SlaveAddress", u"//BusInformation/SlaveAddress", Attributes };

}

CSlaveAddressInfo::CSlaveAddressInfo()
    : CBusInformation(Form)
{
}
