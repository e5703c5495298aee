#pragma once

#include "OnlineParameterization/DeviceAnswers.h"
#include "OnlineParameterization/DeviceCommand.h"
#include "UIFramework/Pages/ApplicationViewBase.h"

#include <memory>

class CAlarmInformation;

// What every page of the control is made with. All of it outlives the pages.
struct SPageContext {
    IUIController& controller;
    CDeviceAccess& device;
    CDeviceAnswers& answers; // whether what is shown is old
    CDeviceCommand& command;
    CDeviceUIState& state;
    const CAlarmInformation& alarms;
    const CAlarmInformation& diagnosticAlarms;
};

// Makes the page with this number; null when the control has none. A new page is a line in the table of its room
// (Pages/PageTables.h) and has the constructor (std::int32_t viewId, const SPageContext& context).
std::unique_ptr<CApplicationViewBase> MakePage(std::int32_t viewId, const SPageContext& context);
