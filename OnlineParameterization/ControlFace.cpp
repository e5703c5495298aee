#include "OnlineParameterization/ControlFace.h"

#include "UIFramework/Control/AreaInterfaces.h"

namespace {

constexpr SWindowFace::SEntry Tree[] = {
    { 0, "Y6 PA Online", 0 },
    { 1, "Dashboard", 1100 },
    { 1, "Alarms", 1200 },
    { 2, "Alarm Enabling Configuration", 1203 },
    { 2, "Digital Output Alarm Configuration", 1201 },
    { 2, "Diagnostic Alarm Configuration", 1202 },
    { 1, "Diagnostics", 1300 },
    { 2, "Histogram", 1301 },
    { 2, "Trends", 1302 },
    { 2, "Multi Step Test", 1303 },
    { 2, "Ramp Test", 1304 },
    { 2, "Partial Stroke Test", 1305 },
    { 2, "Data Logger", 1306 },
    { 2, "Event Log", 1307 },
    { 1, "Calibration", 1400 },
    { 2, "Automatic Calibration", 1401 },
    { 3, "Automatic Calibration Settings", 1402 },
    { 2, "Pressure Sensors Calibration", 1403 },
    { 1, "Configuration", 1500 },
    { 2, "Custom", 1501 },
    { 3, "Positioner", 1502 },
    { 3, "Tuning", 1503 },
    { 3, "Units", 1504 },
    { 2, "Information", 1505 },
    { 3, "Actuator", 1506 },
    { 3, "Valve", 1507 },
    { 3, "PB Information", 1508 },
    { 3, "PB Block Information", 1509 },
    { 2, "Wizards", 1600 },
    { 3, "Failure Mode", 1601 },
};

constexpr SWindowFace::SButton Buttons[]
    = { { CControlFace::Read, "BUTTON_LABEL_READ" }, { CControlFace::Default, "BUTTON_LABEL_DEFAULT" },
          { CControlFace::Apply, "BUTTON_LABEL_APPLY" }, { CControlFace::Close, "BUTTON_LABEL_CLOSE", true } };

constexpr SWindowFace Face { Tree, Buttons, CControlFace::Apply, 1100 };

}

CControlFace::CControlFace(IUIController& controller, ComPtr<IDTMBaseServices> dtm)
    : CWindowFace(controller, std::move(dtm), Face)
{
    IStatusArea& status = *controller.GetStatusArea();
    status.SetLockState(IStatusArea::ELock::Device);
    status.SetDirectMode(true);
}

void EnablePageButtons(const IUIController& controller, bool read, bool setDefault, bool apply)
{
    IActionArea* actions = controller.GetActionArea();
    if (actions == nullptr)
        return;
    const bool mayEdit = controller.IsEditAllowed();
    actions->EnableButton(CControlFace::Read, read);
    actions->EnableButton(CControlFace::Default, setDefault && mayEdit);
    actions->EnableButton(CControlFace::Apply, apply && mayEdit);
}
