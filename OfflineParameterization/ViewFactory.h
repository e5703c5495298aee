#pragma once

#include "DevicePages/DataAccess.h"
#include "UIFramework/Pages/ApplicationViewBase.h"

#include <memory>

namespace Offline {

// What every page of the control is made with. Both outlive the pages.
struct SPageContext {
    IUIController& controller;
    const CDataAccess& data;
};

// Makes the page with this number; null when the control has none.
std::unique_ptr<CApplicationViewBase> MakePage(std::int32_t viewId, const SPageContext& context);

}
