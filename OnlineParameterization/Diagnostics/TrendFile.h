#pragma once

#include <QByteArray>

#include <array>
#include <cstddef>
#include <optional>
#include <vector>

// The trends of one value, over spans of different length.
struct STrends {
    enum EVariable { None, Position, Deviation, Friction };
    static constexpr std::array<std::size_t, 4> Counts { 24, 31, 12, 25 }; // of hours, days, months and years

    EVariable variable = None;
    std::array<std::vector<float>, 4> values; // empty: not known

    bool IsWhole() const;
    bool IsEmpty() const;
};

// As a table of texts, which other programs read as well. Only whole trends can be written.
QByteArray WriteTrendFile(const STrends& trends);
// None when it is no such table or lacks a value.
std::optional<STrends> ReadTrendFile(const QByteArray& content);
