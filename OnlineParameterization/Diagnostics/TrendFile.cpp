/*
 * Turns the four trends into a table separated by tabs, and back. Each trend has two columns, the
 * index of the row from 0 and the value. The reader goes by the position of the cells, ignores the
 * indices and gives nothing when the heading or a value is missing.
 */
#include "OnlineParameterization/Diagnostics/TrendFile.h"

#include <QList>

#include <algorithm>
#include <cmath>

namespace {

// Indexed by STrends::EVariable, so the order has to be the same.
constexpr const char* Titles[] = { "", "Position Trend [%]", "Deviation Trend [%]", "Friction Trend [kPa]" };
constexpr char Heading[] = "Day Trend(X)\tDay Trend(Y)\tMonth Trend(X)\tMonth Trend(Y)\tYear Trend(X)\tYear Trend(Y)\t"
                           "25Years Trend(X)\t25Years Trend(Y)";
// That of the longest trend, the 31 days.
constexpr std::size_t RowCount = 31;
constexpr char LineEnd[] = "\r\n";

std::optional<float> ReadValue(const QByteArray& cell)
{
    bool isNumber = false;
    const float value = cell.toFloat(&isNumber);
    // The text "nan" or "inf" can pass as a number, but is refused here.
    return isNumber && std::isfinite(value) ? std::optional(value) : std::nullopt;
}

}

bool STrends::IsWhole() const
{
    for (std::size_t span = 0; span < Counts.size(); ++span) {
        if (values[span].size() != Counts[span])
            return false;
    }
    return true;
}

bool STrends::IsEmpty() const { return std::ranges::all_of(values, &std::vector<float>::empty); }

QByteArray WriteTrendFile(const STrends& trends)
{
    QByteArray text;
    if (trends.variable != STrends::None)
        text += Titles[trends.variable] + QByteArray(LineEnd);
    text += Heading + QByteArray(LineEnd);
    for (std::size_t row = 0; row < RowCount; ++row) {
        for (std::size_t span = 0; span < STrends::Counts.size(); ++span) {
            const bool isLast = span + 1 == STrends::Counts.size();
            // Two empty cells keep the later columns in place: from row 24 on, the hours are blank
            // while the days go on.
            if (row >= STrends::Counts[span])
                text += "\t\t";
            else
                text += QByteArray::number(int(row)) + '\t' + QByteArray::number(trends.values[span][row], 'g', 6)
                    + (isLast ? "" : "\t");
        }
        text += LineEnd;
    }
    return text;
}

std::optional<STrends> ReadTrendFile(const QByteArray& content)
{
    QList<QByteArray> lines = content.split('\n');
    for (QByteArray& line : lines) {
        if (line.endsWith('\r'))
            line.chop(1);
    }
    STrends trends;
    for (const auto variable : { STrends::Position, STrends::Deviation, STrends::Friction }) {
        // There is a first line even when the content is empty.
        if (lines.first() == Titles[variable])
            trends.variable = variable;
    }
    if (trends.variable != STrends::None)
        lines.removeFirst(); // a file need not have a title
    // Needs the heading and 31 rows. The size is checked first, so the rows below can be indexed
    // after the heading has been taken.
    if (lines.size() <= qsizetype(RowCount) || lines.takeFirst() != Heading)
        return {};
    for (std::size_t row = 0; row < RowCount; ++row) {
        const QList<QByteArray> cells = lines[qsizetype(row)].split('\t');
        for (std::size_t span = 0; span < STrends::Counts.size(); ++span) {
            if (row >= STrends::Counts[span])
                continue;
            // The value of the third trend is in cell 5. In a row that is too short, the cell
            // comes back empty and is refused.
            const auto value = ReadValue(cells.value(qsizetype(2 * span + 1)));
            if (!value)
                return {};
            trends.values[span].push_back(*value);
        }
    }
    return trends;
}
