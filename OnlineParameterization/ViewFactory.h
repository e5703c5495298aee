#pragma once

#include "DevicePages/PageEntry.h"
#include "OnlineParameterization/DeviceAnswers.h"
#include "OnlineParameterization/DeviceCommand.h"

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

// What is different in the header of a page.
struct SHeaderHabits {
    bool needsService = false; // there is no way back while the device is out of service
    bool hasDashboard = true;
    bool asksFailureMode = true; // else the page itself does
};

// A page of the control. Its class has the constructor (std::int32_t viewId, const SPageContext& context).
struct SPageRow : SPageEntry {
    std::unique_ptr<CApplicationViewBase> (*make)(std::int32_t viewId, const SPageContext& context);
    SHeaderHabits header {};
};

// All of them, in the order of the tree. A new page is a row of this table and a button in the menu of its parent.
std::span<const SPageRow> GetPages();
// Null when the control has no page with this number.
std::unique_ptr<CApplicationViewBase> MakePage(std::int32_t viewId, const SPageContext& context);
