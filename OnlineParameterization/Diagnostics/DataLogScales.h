#pragma once

#include <QString>

#include <array>
#include <cstdint>

class CDeviceAccess;
struct CDeviceUIState;

// The unit in which an axis of a data log counts, and what the axis shows of it.
struct SDataLogScale {
    std::int32_t unit = -1; // by its number in the device; -1: not known
    QString caption;
    double minimum = 0;
    double span = 130;
    double travel = 0; // what 100 % of travel are; 0: not known, or no travel

    bool operator==(const SDataLogScale&) const = default;
};

enum class EDataLogAxis : std::size_t { Travel, Temperature, Pressure };
using DataLogScales = std::array<SDataLogScale, 3>;

// As the device is set now.
DataLogScales GetDataLogScales(const CDeviceAccess& device, const CDeviceUIState& state);

struct SDataLogConversion {
    double factor = 1;
    double offset = 0;

    double operator()(double value) const { return value * factor + offset; }
};
// Of what is drawn already, from one scale of the axis to another.
SDataLogConversion ConvertDataLog(EDataLogAxis axis, const SDataLogScale& from, const SDataLogScale& to);
// Of the friction, which the device tells in kPa.
SDataLogConversion ConvertFriction(const SDataLogScale& pressure);
