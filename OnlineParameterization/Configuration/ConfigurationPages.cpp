#include "OnlineParameterization/Configuration/ActuatorPage.h"
#include "OnlineParameterization/Pages/MenuView.h"
#include "OnlineParameterization/Pages/PageTables.h"
#include "OnlineParameterization/Pages/TextView.h"

std::span<const SPageRow> GetConfigurationPages()
{
    static constexpr SPageRow Pages[] = {
        { 1500, MakeView<CMenuView> }, // configuration
        { 1501, MakeView<CMenuView> }, // custom
        { 1502, MakeView<CMissingView> }, // positioner
        { 1503, MakeView<CMissingView> }, // tuning
        { 1504, MakeView<CMissingView> }, // units
        { 1505, MakeView<CMenuView> }, // information
        { 1506, MakeParameterView<ActuatorPage::Page> }, // actuator
        { 1507, MakeView<CMissingView> }, // valve
        { 1508, MakeView<CMissingView> }, // bus
        { 1509, MakeView<CMissingView> }, // blocks
        { 1600, MakeView<CMenuView> }, // wizards
    };
    return Pages;
}
