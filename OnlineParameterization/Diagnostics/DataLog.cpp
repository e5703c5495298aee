/*
 * Keeps the curves of a recording in a plot that it does not own, and converts them when the units
 * of the device change. Values go from Add, through the scale of the channel's axis, into the
 * points of the plot; SetScales converts those points in place, and ApplyTexts then has to write
 * the new unit captions into the axis titles. Save and Load pair the plot's file with a text file
 * of captions and ranges. After a Load the scales stay frozen until Clear or Begin, as the units
 * are those of the file.
 */
#include "OnlineParameterization/Diagnostics/DataLog.h"

#include "DevicePages/UIServices.h"
#include "OnlineParameterization/Pages/ResultFiles.h"
#include "Platform/Files/Files.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

using enum EDataLogAxis;

// Rows stand in the order of EChannel, since Add, Show and the constructor use the number of a
// channel as the index.
constexpr struct SChannel {
    const char* name; // in files
    const char* title;
    const SPlotLine& line;
    EDataLogAxis axis;
} Channels[CDataLog::ChannelCount] = {
    { "Setpoint", "Setpoint", PlotLines::Setpoint, Travel },
    { "Position", "Position", PlotLines::Position, Travel },
    { "Deviation", "Deviation", PlotLines::Third, Travel },
    { "Supply Pressure", "Supply Pressure", PlotLines::Fourth, Pressure },
    { "C +", "C+ Pressure", PlotLines::Fifth, Pressure },
    { "C -", "C- Pressure", PlotLines::Sixth, Pressure },
    { "Temperature", "Temperature", PlotLines::Seventh, Temperature },
    { "Friction", "Friction", PlotLines::Eighth, Pressure },
};
// By EDataLogAxis; %1 takes the caption of the unit.
constexpr const char* AxisTitles[]
    = { "Position / Setpoint / Deviation [%1]", "Temperature [%1]", "Pressure / Friction [%1]" };

constexpr qint64 LongestScales = 4096;
constexpr qsizetype LongestUnit = 32;

QString GetScalesPath(const QString& path) { return path + QStringLiteral("Ppt"); }

}

CDataLog::CDataLog(CPlot& plot)
    : m_plot(plot)
{
    plot.fileKind = QStringLiteral("data log");
    plot.horizontal.span = 60;
    plot.vertical.resize(m_scales.size());
    for (std::size_t channel = 0; channel < ChannelCount; ++channel) {
        const SChannel& row = Channels[channel];
        // The pointers lead into the plot, so the plot and its channels have to live as long as
        // this log.
        m_channels[channel] = &plot.AddChannel(QString::fromLatin1(row.name), row.line, std::size_t(row.axis));
    }
}

void CDataLog::Begin(std::chrono::seconds duration, std::size_t sampleCount)
{
    Clear();
    m_plot.horizontal.minimum = 0;
    m_plot.horizontal.span = double(duration.count());
    for (auto* channel : m_channels)
        channel->points.reserve(sampleCount);
}

void CDataLog::Add(EChannel channel, std::chrono::seconds time, std::optional<double> value)
{
    constexpr double Gap = std::numeric_limits<double>::quiet_NaN();
    const SDataLogScale& scale = m_scales[std::size_t(Channels[channel].axis)];
    // NaN stands for a gap and passes through the conversions below as NaN. Travel comes in
    // percent: 50 with a full travel of 80 mm is stored as 40; without a known full travel it
    // becomes a gap.
    double shown = value.value_or(Gap);
    if (Channels[channel].axis == Travel)
        shown = scale.travel > 0 ? shown / 100 * scale.travel : Gap;
    else if (channel == Friction)
        shown = ConvertFriction(scale)(shown);
    auto& points = m_channels[channel]->points;
    // A gap takes a single NaN point however many values are missing, and none before the first
    // value, so long pauses do not pile up points.
    const bool isInGap = points.empty() || std::isnan(points.back().y());
    if (!std::isnan(shown) || !isInGap)
        points.emplace_back(double(time.count()), shown);
}

void CDataLog::Clear()
{
    m_isFromFile = false;
    m_plot.ClearData();
}

bool CDataLog::SetScales(const DataLogScales& scales)
{
    if (m_isFromFile || scales == m_scales)
        return false;
    for (std::size_t index = 0; index < scales.size(); ++index) {
        const SDataLogScale former = std::exchange(m_scales[index], scales[index]);
        if (former == scales[index])
            continue;
        // New values will follow the new scale, so the old points have to move with it, or one
        // curve would mix two units.
        const auto convert = ConvertDataLog(EDataLogAxis(index), former, scales[index]);
        for (auto* channel : m_channels) {
            if (channel->axis != index)
                continue;
            for (QPointF& point : channel->points)
                point.setY(convert(point.y()));
        }
        m_plot.vertical[index].minimum = scales[index].minimum;
        m_plot.vertical[index].span = scales[index].span;
    }
    m_plot.update();
    return true;
}

void CDataLog::Show(EChannel channel, bool isShown)
{
    if (std::exchange(m_channels[channel]->isShown, isShown) == isShown)
        return;
    const std::size_t axis = m_channels[channel]->axis;
    // An axis stays visible while at least one of its channels does.
    m_plot.vertical[axis].isShown = std::ranges::any_of(
        m_channels, [axis](const SPlotChannel* other) { return other->axis == axis && other->isShown; });
    m_plot.update();
}

void CDataLog::ApplyTexts(const ITextResource& texts)
{
    const auto translate = [&](const char* text) { return TranslateCaption(texts, QString::fromLatin1(text)); };
    m_plot.title = translate("Data Logger");
    m_plot.horizontal.title = translate("Time [s]");
    for (std::size_t axis = 0; axis < m_scales.size(); ++axis)
        m_plot.vertical[axis].title = translate(AxisTitles[axis]).arg(m_scales[axis].caption);
    for (std::size_t channel = 0; channel < ChannelCount; ++channel)
        m_channels[channel]->title = translate(Channels[channel].title);
    m_plot.update();
}

// Files

std::vector<SPlotAxis*> CDataLog::GetAxes() const
{
    // WriteScales and ReadScales both go by this order; a change here would make older files give
    // their ranges to the wrong axes.
    std::vector<SPlotAxis*> axes { &m_plot.horizontal };
    for (SPlotAxis& axis : m_plot.vertical)
        axes.push_back(&axis);
    return axes;
}

// Neither makes sense with the other half of an older log.
bool CDataLog::Save(const QString& path) const
{
    return Platform::ReplaceFiles({ { path.toStdString(), m_plot.WriteFile().toStdString() },
        { GetScalesPath(path).toStdString(), WriteScales().toStdString() } });
}

bool CDataLog::Load(const QString& path)
{
    if (!m_plot.Load(path))
        return false;
    m_isFromFile = true;
    // Without this second file the log still loads: the captions become empty and the ranges stay
    // those of the plot.
    ReadScales(CResultFiles::Read(GetScalesPath(path), LongestScales).value_or(QByteArray()));
    return true;
}

QByteArray CDataLog::WriteScales() const
{
    constexpr char LineEnd[] = "\r\n";
    QByteArray text;
    // Three captions, then minimum and span of four axes: eleven lines.
    for (const SDataLogScale& scale : m_scales)
        text += scale.caption.toLatin1() + LineEnd;
    for (const SPlotAxis* axis : GetAxes())
        text += QByteArray::number(axis->minimum, 'g', 6) + LineEnd + QByteArray::number(axis->span, 'g', 6) + LineEnd;
    return text;
}

// What is missing or makes no sense there stays as the plot has it.
void CDataLog::ReadScales(const QByteArray& content)
{
    QList<QByteArray> lines = content.split('\n');
    const auto takeLine = [&] {
        QByteArray line = lines.isEmpty() ? QByteArray() : lines.takeFirst();
        if (line.endsWith('\r'))
            line.chop(1);
        return line;
    };
    for (SDataLogScale& scale : m_scales)
        scale = { .caption = QString::fromLatin1(takeLine().left(LongestUnit)) };
    // Takes its line even when the number is refused, so that the next ones stay in step. A plot
    // minimum of 1.2345678 is written as 1.23457; reading that back must not replace the exact
    // one.
    const auto takeNumber = [&](double& number, bool isSpan) {
        const QByteArray line = takeLine();
        bool isNumber = false;
        const double value = line.toDouble(&isNumber);
        // The plot knows more digits.
        const bool isSame = line == QByteArray::number(number, 'g', 6);
        if (isNumber && std::isfinite(value) && (value > 0 || !isSpan) && !isSame)
            number = value;
    };
    for (SPlotAxis* axis : GetAxes()) {
        takeNumber(axis->minimum, false);
        takeNumber(axis->span, true);
    }
}
