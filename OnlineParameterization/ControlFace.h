#pragma once

#include "DevicePages/WindowFace.h"

// What stands around the pages of the connected device.
class CControlFace : public CWindowFace {
public:
    enum EAction : std::int32_t { Read = 300, Default = 400, Apply = 500, Close = 600 };

    CControlFace(IUIController& controller, ComPtr<IDTMBaseServices> dtm);
};

// The buttons that work on the shown page. A page enables them when it is activated and whenever its data changes;
// Default and Apply stay off for whoever may not edit.
void EnablePageButtons(const IUIController& controller, bool read, bool setDefault, bool apply);
