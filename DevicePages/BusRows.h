#pragma once

#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DevicePages/DataAccess.h"
#include "DevicePages/ParameterFields.h"
#include "UIFramework/Widgets/EntryBox.h"

// What the bus pages of both user interfaces show.
namespace BusRows {

using namespace ParameterId;

inline constexpr char Table[] = R"(
page 447 216
group    -   6  48 440  52  "Device Information"
label    -  16  64  70   9  "Device ID:" soft
entry  234  88  62 116  13  readonly TT_FFIV_ED_DEVICE_ID
label    - 226  64  86   9  "Node Address:" soft
entry  233 314  62  58  13  readonly right TT_FFIV_ED_NODE_ADDRESS
label    - 226  83  86   9  "Software Rev:" soft
entry  241 314  81 116  13  readonly TT_FFIV_ED_SOFTWARE_REV
group    -   6 102 440  72  "Description Information"
label    -  16 118  70   9  "Device Type:" soft
entry  246  88 116 116  13  readonly TT_FFIV_ED_DEVICE_TYPE
label    -  16 137  70   9  "Manufacturer:" soft
entry  236  88 135 116  13  readonly TT_FFIV_ED_MANUFACTURER_ID
label    -  16 156  70   9  "DTM Rev:" soft
entry  245  88 154 116  13  readonly TT_FFIV_ED_DTM_REV
label    - 226 118  86   9  "Device Rev:" soft
entry  247 314 116 116  13  readonly TT_FFIV_ED_DEVICE_REV
label    - 226 137  86   9  "DD Rev:" soft
entry  243 314 135 116  13  readonly TT_FFIV_ED_DD_REV
)";

inline constexpr SParameterField Fields[] = {
    { .field = 246, .parameter = PhysDeviceId },
    { .field = 241, .parameter = PhysSoftwareRev },
    { .field = 243, .parameter = PhysBlkDdRev },
    { .field = 247, .parameter = PhysHardwareRev },
    { .field = 236, .parameter = PhysDeviceManId, .kind = SParameterField::Choice },
    { .field = 234, .parameter = PhysDeviceSerNum },
};

// No parameters hold these.
inline void ShowItems(const CPageFields& fields, const CDataAccess& data)
{
    fields.Get<CEntryBox>(233).SetText(data.GetItem(u"DeviceNodeId"));
    fields.Get<CEntryBox>(245).SetText(data.GetItem(u"DTMVersion"));
}

}
