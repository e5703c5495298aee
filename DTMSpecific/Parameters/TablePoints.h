#pragma once

#include <cstdint>

class IVirtualMemory;

// Whether the valve follows the points of the characteristic table.
bool UsesTable(const IVirtualMemory& parameters);

// How many points the table has: the device knows a few sizes, and any other one means the next larger of them.
std::uint32_t CountTablePoints(const IVirtualMemory& parameters);
