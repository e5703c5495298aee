#pragma once

#include "DevicePages/MenuButtons.h"
#include "OnlineParameterization/Pages/DeviceView.h"

// A page of buttons, each of which shows another page. What stands on it is in the table of MenuView.cpp.
class CMenuView final : public CDeviceView {
public:
    CMenuView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;

private:
    CMenuView(const struct SMenuPage& menu, const SPageContext& context);

    const SMenuPage& m_menu;
    const CMenuButtons m_buttons;
};
