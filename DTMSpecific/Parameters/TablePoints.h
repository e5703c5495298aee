#pragma once

#include <cstdint>

// The points of the characteristic table, numbered from 0, each a pair of parameters.
constexpr std::uint32_t TablePointCount = 33;
constexpr std::uint32_t GetTableXId(std::uint32_t point) { return 621 + 2 * point; }
constexpr std::uint32_t GetTableYId(std::uint32_t point) { return point == 0 ? 54 : 620 + 2 * point; }
