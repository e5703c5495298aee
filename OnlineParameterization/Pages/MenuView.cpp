#include "OnlineParameterization/Pages/MenuView.h"

#include <algorithm>
#include <stdexcept>

struct SMenuPage {
    // What becomes of the buttons for an observer, and afterwards for others.
    enum EObserver { NothingChanges, DisabledForGood, DisabledMeanwhile };

    std::int32_t viewId;
    EObserver observer;
    const char* table; // the number of a button is that of its page
};

namespace {

constexpr SMenuPage Menus[] = {
    { 1400, SMenuPage::DisabledForGood, R"(
page 447 153
group     -    6  48 440 100  "Calibration options"
group     -   16  61 420  42
label     -   24  65 404  10  "Automatic calibration for travel calibration, leakage test, and auto tune" centre soft
button 1401  166  81 120  15  "Automatic Calibration" TT_MCAV_BN_AUTOCALI
group     -   16 107 420  32
button 1403  166 116 120  15  "Pressure Sensors Calibration" TT_MCAV_BN_PRESSENCALI
)" },
    { 1500, SMenuPage::DisabledMeanwhile, R"(
page 447 89
group     -    6  48 440  38  "Configuration Options"
button 1501   26  64 120  15  "Custom" TT_COM_BN_CUSTOM
button 1505  166  64 120  15  "Information" TT_COM_BN_INFORMATION
button 1600  306  64 120  15  "Wizards" TT_COM_BN_WIZARDS
)" },
    { 1501, SMenuPage::DisabledForGood, R"(
page 447 88
group     -    6  48 440  38  "Custom Configuration Options"
button 1502   26  64 120  15  "Positioner" TT_COM_BN_POSITIONER
button 1503  166  64 120  15  "Tuning" TT_COM_BN_TUNING
button 1504  306  64 120  15  "Units" TT_COM_BN_UNITS
)" },
    { 1505, SMenuPage::DisabledForGood, R"(
page 446 114
group     -    6  48 440  60  "Information Configuration Options"
button 1506   86  66 120  15  "Actuator" TT_COM_BN_ACTUATOR
button 1507  246  66 120  15  "Valve" TT_COM_BN_VALVE
button 1508   86  87 120  15  "PB Information" TT_COM_BN_FF_INFORMATION
button 1509  246  87 120  15  "PB Block Information" TT_COM_BN_FF_BLOCK_INFORMATION
)" },
    { 1600, SMenuPage::NothingChanges, R"(
page 447 84
group     -    6  48 440  34  "Wizards Configuration Options"
button 1601  166  62 120  15  "Failure Mode" TT_COM_BN_FAILURE_MODE
)" },
};

const SMenuPage& FindMenu(std::int32_t viewId)
{
    const auto* menu = std::ranges::find(Menus, viewId, &SMenuPage::viewId);
    if (menu == std::end(Menus))
        throw std::invalid_argument("There is no menu page " + std::to_string(viewId));
    return *menu;
}

}

CMenuView::CMenuView(std::int32_t viewId, const SPageContext& context)
    : CMenuView(FindMenu(viewId), context)
{
}

CMenuView::CMenuView(const SMenuPage& menu, const SPageContext& context)
    : CDeviceView(menu.viewId, context, menu.table)
    , m_menu(menu)
    , m_buttons(GetFields(), menu.table, context.controller)
{
}

void CMenuView::Activate()
{
    CDeviceView::Activate();
    const bool isObserver = GetController().IsObserver();
    if (m_menu.observer == SMenuPage::NothingChanges || (m_menu.observer == SMenuPage::DisabledForGood && !isObserver))
        return;
    m_buttons.Enable(!isObserver);
}
