#pragma once

#include "OnlineParameterization/ViewFactory.h"

#include <span>

struct SPageRow {
    std::int32_t viewId;
    std::unique_ptr<CApplicationViewBase> (*make)(std::int32_t viewId, const SPageContext& context);
};

template <class View> std::unique_ptr<CApplicationViewBase> MakeView(std::int32_t viewId, const SPageContext& context)
{
    return std::make_unique<View>(viewId, context);
}

// Each room of pages has a table of its own.
std::span<const SPageRow> GetDashboardPages();
std::span<const SPageRow> GetAlarmPages();
std::span<const SPageRow> GetDiagnosticsPages();
std::span<const SPageRow> GetCalibrationPages();
std::span<const SPageRow> GetConfigurationPages();
