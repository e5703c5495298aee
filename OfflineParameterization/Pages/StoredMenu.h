#pragma once

#include "DevicePages/MenuButtons.h"
#include "OfflineParameterization/Pages/StoredView.h"

namespace Offline {

// A page of buttons, each of which shows another page.
class CStoredMenu final : public CStoredView {
public:
    CStoredMenu(std::int32_t viewId, const SPageContext& context, const char* table);

    // Once it was shown to somebody who may not edit, he finds the other pages in the tree alone.
    void Activate() override;

private:
    const CMenuButtons m_buttons;
};

}
