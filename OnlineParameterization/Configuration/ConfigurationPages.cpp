/*
 * Maps the numbers of the configuration pages to the functions that make their views. Menus share
 * CMenuView, and pages with behaviour of their own have a class.
 */
#include "OnlineParameterization/Configuration/ActuatorPage.h"
#include "OnlineParameterization/Configuration/BlockInformationView.h"
#include "OnlineParameterization/Configuration/BusInformationView.h"
#include "OnlineParameterization/Configuration/PositionerView.h"
#include "OnlineParameterization/Configuration/TuningView.h"
#include "OnlineParameterization/Configuration/UnitsView.h"
#include "OnlineParameterization/Configuration/ValvePage.h"
#include "OnlineParameterization/Pages/MenuView.h"
#include "OnlineParameterization/Pages/PageTables.h"

std::span<const SPageRow> GetConfigurationPages()
{
    // Static, because the returned span only points at the rows and must outlive the call.
    static constexpr SPageRow Pages[] = {
        { 1500, MakeView<CMenuView> }, // configuration
        { 1501, MakeView<CMenuView> }, // custom
        { 1502, MakeView<CPositionerView> }, // positioner
        { 1503, MakeView<CTuningView> }, // tuning
        { 1504, MakeView<CUnitsView> }, // units
        { 1505, MakeView<CMenuView> }, // information
        { 1506, MakeParameterView<ActuatorPage::Page> }, // actuator
        { 1507, MakeParameterView<ValvePage::Page> }, // valve
        { 1508, MakeView<CBusInformationView> }, // bus
        { 1509, MakeView<CBlockInformationView> }, // blocks
        { 1600, MakeView<CMenuView> }, // wizards
    };
    return Pages;
}
