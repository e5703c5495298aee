#pragma once

#include "DevicePages/DataAccess.h"
#include "DevicePages/PageEntry.h"

namespace Offline {

// What every page of the control is made with. Both outlive the pages.
struct SPageContext {
    IUIController& controller;
    const CDataAccess& data;
};

struct SPageRow : SPageEntry {
    std::unique_ptr<CApplicationViewBase> (*make)(std::int32_t viewId, const SPageContext& context);
};

// All pages of the control, in the order of the tree. A new page is a row of this table and a button in the menu of its
// parent.
std::span<const SPageRow> GetPages();
// Null when the control has no page with this number.
std::unique_ptr<CApplicationViewBase> MakePage(std::int32_t viewId, const SPageContext& context);

}
