#pragma once

#include "DevicePages/MethodProxy.h"
#include "OnlineParameterization/DeviceAccess.h"

#include <chrono>
#include <vector>

// Keeps the fields of pages that the DTM describes in step with the device: gives them their data, has it read, and
// again in cycles what changes on its own. Nothing happens for other pages, nor while none is shown.
class CViewDataRefresh {
public:
    CViewDataRefresh(IUIController& controller, const CDeviceAccess& device, CMethodProxy& methods);
    ~CViewDataRefresh() { StopTimer(); }
    CViewDataRefresh(const CViewDataRefresh&) = delete;
    CViewDataRefresh& operator=(const CViewDataRefresh&) = delete;

    // All data of the shown page.
    void RefreshView();
    void OnParameterChanged(const _bstr_t& parameterId);
    void StopTimer();

private:
    CApplicationViewBase* GetShownView() const; // null when it has no such fields
    void ReadCyclicTimeInterval();
    void BeginEdit(const CApplicationViewBase& view);
    void CyclicRefresh();
    void RequestRead(LONG parameterId) const;

    IUIController& m_controller;
    const CDeviceAccess& m_device;
    CMethodProxy& m_methods;
    std::chrono::milliseconds m_interval { 5000 };
    std::vector<LONG> m_refreshList;
    std::int32_t m_editedView = -1;
    CClock::TimerId m_timer = 0;
};
