#pragma once

#include "OnlineParameterization/Diagnostics/DataLogScales.h"
#include "UIFramework/Control/Texts.h"
#include "UIFramework/Display/Plot.h"

#include <chrono>
#include <optional>

// What the device has told over time, as curves in a plot: it has the units of the device as long as it grows, and
// those of its file when it comes from one.
class CDataLog {
public:
    enum EChannel : std::size_t {
        Setpoint,
        Position,
        Deviation,
        SupplyPressure,
        CPlusPressure,
        CMinusPressure,
        Temperature,
        Friction
    };
    static constexpr std::size_t ChannelCount = 8;

    explicit CDataLog(CPlot& plot);

    void Begin(std::chrono::seconds duration, std::size_t sampleCount);
    // As the device tells the value; none leaves a gap. The plot is painted anew when its owner says so.
    void Add(EChannel channel, std::chrono::seconds time, std::optional<double> value);
    void Clear();

    // Converts what is there. False when nothing changes; a log from a file keeps its own until it is cleared.
    bool SetScales(const DataLogScales& scales);
    bool IsFromFile() const { return m_isFromFile; }

    void Show(EChannel channel, bool isShown);
    bool IsShown(EChannel channel) const { return m_channels[channel]->isShown; }
    void ApplyTexts(const ITextResource& texts);

    // Two files: the plot's own, and beside it the units and ranges as lines of text. A log that cannot be saved or
    // loaded leaves everything as it was.
    bool Save(const QString& path) const;
    bool Load(const QString& path);

private:
    QByteArray WriteScales() const;
    void ReadScales(const QByteArray& content);
    std::vector<SPlotAxis*> GetAxes() const;

    CPlot& m_plot;
    std::array<SPlotChannel*, ChannelCount> m_channels {};
    DataLogScales m_scales;
    bool m_isFromFile = false;
};
