/*
 * Turns a plot into compact JSON and back. WriteFile gathers axes, channels and notes into one
 * object, and Save hands these bytes to Platform::ReplaceFiles. Load checks size, format, kind and
 * channels before it clears anything, then lets the readers fill the plot, where an axis field
 * that is missing or of the wrong type keeps its present value. Plots with fixed ranges neither
 * write nor read their axes.
 */
#include "UIFramework/Display/Plot.h"

#include "Platform/Files/Files.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include <cmath>

// The file of a plot: one JSON object with the axes, the channels by name and the notes. A gap has null for its y.
namespace {

// Load reads up to one byte more than this, which is how it tells a file that is too large from
// one that just fits.
constexpr qint64 MaximumSize = 64 * 1024 * 1024;

QJsonObject WriteAxis(const SPlotAxis& axis)
{
    return { { "title", axis.title }, { "minimum", axis.minimum }, { "span", axis.span }, { "shown", axis.isShown } };
}

void ReadAxis(const QJsonObject& object, SPlotAxis& axis)
{
    axis.title = object["title"].toString(axis.title);
    // Minimum and span are taken together or not at all: with a span that is missing, 0 or
    // negative, both stay as they were.
    if (const double span = object["span"].toDouble(); span > 0) {
        axis.minimum = object["minimum"].toDouble(axis.minimum);
        axis.span = span;
    }
    axis.isShown = object["shown"].toBool(axis.isShown);
}

QJsonArray WritePoints(const std::vector<QPointF>& points)
{
    QJsonArray array;
    for (const QPointF& point : points)
        array.append(QJsonArray { point.x(), point.y() }); // no number becomes null
    return array;
}

std::vector<QPointF> ReadPoints(const QJsonArray& array)
{
    std::vector<QPointF> points;
    points.reserve(std::size_t(array.size()));
    for (const auto& entry : array) {
        const QJsonArray point = entry.toArray();
        // x has to be a number, while a null y becomes NaN and so a gap again. Other entries are
        // skipped: [3, null] gives a gap at 3, [null, 3] gives nothing.
        if (point.size() == 2 && point[0].isDouble() && (point[1].isDouble() || point[1].isNull()))
            points.emplace_back(point[0].toDouble(), point[1].toDouble(std::nan("")));
    }
    return points;
}

}

QByteArray CPlot::WriteFile() const
{
    QJsonArray axes;
    for (const SPlotAxis& axis : vertical)
        axes.append(WriteAxis(axis));
    QJsonArray channels;
    for (const auto& channel : m_channels) {
        channels.append(QJsonObject { { "name", channel->name }, { "title", channel->title },
            { "shown", channel->isShown }, { "points", WritePoints(channel->points) } });
    }
    QJsonArray texts;
    for (const SPlotNote& note : notes)
        texts.append(QJsonObject { { "x", note.place.x() }, { "y", note.place.y() }, { "text", note.text } });
    QJsonObject plot { { "format", "plot 1" }, { "kind", fileKind }, { "channels", channels }, { "notes", texts } };
    if (!hasFixedRanges) {
        plot["horizontal"] = WriteAxis(horizontal);
        plot["vertical"] = axes;
    }
    return QJsonDocument(plot).toJson(QJsonDocument::Compact);
}

bool CPlot::Save(const QString& path) const
{
    return Platform::ReplaceFiles({ { path.toStdString(), WriteFile().toStdString() } });
}

bool CPlot::Load(const QString& path)
{
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return false;
    const QByteArray content = file.read(MaximumSize + 1); // its size may be unknown
    const QJsonObject plot = QJsonDocument::fromJson(content).object();
    // Content that cannot be parsed gives an empty object, whose format is then an empty string,
    // so broken JSON ends here too.
    if (content.size() > MaximumSize || plot["format"].toString() != QStringLiteral("plot 1")
        || plot["kind"].toString() != fileKind || !plot["channels"].isArray())
        return false;

    // The checks that answer false have to stay above this, since the old points are gone
    // afterwards. Channels that the file does not name stay empty.
    ClearData();
    if (!hasFixedRanges) {
        ReadAxis(plot["horizontal"].toObject(), horizontal);
        const QJsonArray axes = plot["vertical"].toArray();
        // The plot's own number of axes counts. Beyond the array's end, at() gives an undefined
        // value and toObject an empty object, so axes that the file lacks keep their settings.
        for (std::size_t index = 0; index < vertical.size(); ++index)
            ReadAxis(axes.at(qsizetype(index)).toObject(), vertical[index]);
    }
    for (const auto& entry : plot["channels"].toArray()) {
        const QJsonObject object = entry.toObject();
        SPlotChannel* channel = FindChannel(object["name"].toString());
        if (channel == nullptr)
            continue;
        channel->title = object["title"].toString();
        channel->isShown = object["shown"].toBool();
        channel->points = ReadPoints(object["points"].toArray());
    }
    for (const auto& entry : plot["notes"].toArray()) {
        const QJsonObject note = entry.toObject();
        notes.push_back({ { note["x"].toDouble(), note["y"].toDouble() }, note["text"].toString() });
    }
    update();
    return true;
}
