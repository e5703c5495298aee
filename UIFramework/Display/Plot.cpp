/*
 * Paints curves over one horizontal and several vertical axes, with title, legend and notes. Each
 * repaint first lays out the legend, as its number of lines decides where the plot area begins,
 * and then draws the axes, the curves above them and last the notes. SMapping joins the area with
 * one pair of axes and gives the pixels for everything drawn in it. A curve passes through
 * ThinOut, ClipLine and, if broken, CutIntoDashes before it is drawn. The channels belong to the
 * plot, and the helpers only borrow them during a repaint.
 */
#include "UIFramework/Display/Plot.h"

#include "UIFramework/Display/Scale.h"
#include "UIFramework/Widgets/Look.h"

#include <QPainter>

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

namespace {

constexpr double AxisWidth = 48;

// From the units of two axes to pixels.
struct SMapping {
    // An axis without a positive span gets the factor 0: all its values then fall on the left or
    // bottom edge instead of causing a division by zero. The factors read the member area, so it
    // must stay declared before them.
    SMapping(const QRectF& plotArea, const SPlotAxis& horizontal, const SPlotAxis& vertical)
        : area(plotArea)
        , x0(horizontal.minimum)
        , y0(vertical.minimum)
        , xFactor(horizontal.span > 0 ? area.width() / horizontal.span : 0)
        , yFactor(vertical.span > 0 ? area.height() / vertical.span : 0)
    {
    }

    double X(double value) const { return area.left() + (value - x0) * xFactor; }
    // Pixel rows count downwards, so larger values are subtracted from the bottom. With a bottom
    // of 250, a height of 200 and an axis from 0 to 100, the value 25 lies at 250 - 25 * 2 = 200.
    double Y(double value) const { return area.bottom() - (value - y0) * yFactor; }
    QPointF operator()(const QPointF& point) const { return { X(point.x()), Y(point.y()) }; }

    QRectF area;
    double x0;
    double y0;
    double xFactor;
    double yFactor;
};

constexpr double LegendSample = 28;
constexpr double LegendGap = 12;
constexpr double LegendHeight = 16;

// The width includes the gaps between the entries but none after the last, so PaintLegend can
// align the line to the right with it.
struct SLegendLine {
    std::vector<const SPlotChannel*> channels;
    double width = 0;
};

double GetLegendWidth(const SPlotChannel& channel)
{
    // Measures with the font that paintEvent sets before PaintLegend; with another one the entries
    // would overlap or drift apart.
    return LegendSample + QFontMetricsF(GetLookFont(11)).horizontalAdvance(channel.title);
}

// The first line stands beside the title; what does not fit goes into further ones.
std::vector<SLegendLine> LayOutLegend(const CPlot& plot)
{
    const double title = QFontMetricsF(GetLookFont(13, true)).horizontalAdvance(plot.title);
    std::vector<SLegendLine> lines(1);
    for (const auto& channel : plot.GetChannels()) {
        if (!channel->isShown)
            continue;
        // The first line gives up room for the title. In a plot 500 wide with a title of 100, it
        // has 500 - 20 - 48 - 116 = 316 pixels and later lines have 432.
        const double free = plot.width() - 20 - AxisWidth - (lines.size() == 1 ? title + 16 : 0);
        const double width = GetLegendWidth(*channel);
        // An entry wider than a whole line still goes into an empty one, so no line stays empty
        // while there are entries. With 316 free, two entries of 150 fit as 312, and a third
        // starts the next line.
        if (!lines.back().channels.empty() && lines.back().width + LegendGap + width > free)
            lines.emplace_back();
        SLegendLine& line = lines.back();
        line.width += width + (line.channels.empty() ? 0 : LegendGap);
        line.channels.push_back(channel.get());
    }
    return lines;
}

QRectF GetArea(const CPlot& plot, std::size_t legendLines)
{
    const auto isShown = [](const SPlotAxis& axis) { return axis.isShown; };
    // Each shown axis after the first takes 48 pixels at the right, plus 4 in all: two of them
    // make 100, and without any the margin is 14. There must be at least one vertical axis, shown
    // or not, as the count starts behind it.
    const double right = std::max(
        14.0, AxisWidth * double(std::count_if(plot.vertical.begin() + 1, plot.vertical.end(), isShown)) + 4);
    return QRectF(plot.rect()).adjusted(AxisWidth, 50 + LegendHeight * double(legendLines - 1), -right, -38);
}

void PaintHorizontalAxis(QPainter& painter, const CPlot& plot, const SMapping& mapping)
{
    const QRectF& area = mapping.area;
    const double end = plot.horizontal.minimum + plot.horizontal.span;
    const SScale scale = ChooseScale(plot.horizontal.minimum, end, area.width(), 70);
    for (const double mark : scale.marks) {
        const double x = std::floor(mapping.X(mark)) + 0.5;
        painter.setPen(QPen(Colours::GridLine, 1));
        painter.drawLine(QPointF(x, area.top()), QPointF(x, area.bottom()));
        painter.setPen(Colours::Soft);
        painter.drawText(QRectF(x - 40, area.bottom() + 3, 80, 16), Qt::AlignCenter, scale.Format(mark));
    }
    painter.drawText(QRectF(area.left(), area.bottom() + 20, area.width(), 16), Qt::AlignCenter, plot.horizontal.title);
}

void PaintVerticalAxis(QPainter& painter, const SPlotAxis& axis, const SMapping& mapping, double x, int number)
{
    const QRectF& area = mapping.area;
    const SScale scale = ChooseScale(axis.minimum, axis.minimum + axis.span, area.height(), 45);
    // Only the first axis draws grid lines, since the marks of the others may lie at other
    // heights. Its numbers end left of the axis line; those of the others begin right of theirs.
    const bool isLeft = number == 0;
    for (const double mark : scale.marks) {
        const double y = std::floor(mapping.Y(mark)) + 0.5;
        if (isLeft) {
            painter.setPen(QPen(Colours::GridLine, 1));
            painter.drawLine(QPointF(area.left(), y), QPointF(area.right(), y));
        }
        painter.setPen(Colours::Soft);
        const QRectF place
            = isLeft ? QRectF(x - AxisWidth, y - 8, AxisWidth - 7, 16) : QRectF(x + 7, y - 8, AxisWidth, 16);
        painter.drawText(
            place, int(isLeft ? Qt::AlignRight : Qt::AlignLeft) | int(Qt::AlignVCenter), scale.Format(mark));
    }
    painter.setPen(QPen(Colours::Edge, 1));
    const double line = std::floor(x) + 0.5;
    painter.drawLine(QPointF(line, area.top()), QPointF(line, area.bottom()));
}

// The names stand above their axes: the first at the left, the others ending with their own, side by side.
void PaintAxisTitles(QPainter& painter, const CPlot& plot, const QRectF& area)
{
    painter.setPen(Colours::Soft);
    const double y = area.top() - 23;
    if (plot.vertical.front().isShown)
        painter.drawText(QRectF(4, y, area.width(), 16), Qt::AlignLeft | Qt::AlignVCenter, plot.vertical.front().title);
    // Goes from the last axis to the second and moves the right end along. In a plot 600 wide, a
    // last title of 40 pixels ends at 596 and the one before it at 596 - 40 - 12 = 544.
    double right = plot.width() - 4;
    for (std::size_t index = plot.vertical.size() - 1; index > 0; --index) {
        const SPlotAxis& axis = plot.vertical[index];
        if (!axis.isShown)
            continue;
        painter.drawText(
            QRectF(area.left(), y, right - area.left(), 16), Qt::AlignRight | Qt::AlignVCenter, axis.title);
        right -= QFontMetricsF(painter.font()).horizontalAdvance(axis.title) + 12;
    }
}

QPen GetPen(const SPlotLine& line) { return { line.colour, line.width, line.style, Qt::SquareCap, Qt::MiterJoin }; }

void PaintLegend(QPainter& painter, const CPlot& plot, const std::vector<SLegendLine>& legend)
{
    // The same baseline as the title in paintEvent, so the first legend line stands level with it.
    double y = 22;
    for (const SLegendLine& line : legend) {
        double x = plot.width() - 20 - line.width;
        for (const SPlotChannel* channel : line.channels) {
            QPen pen = GetPen(channel->line);
            // The square caps of GetPen would lengthen the sample at both ends and eat into the
            // space before its title.
            pen.setCapStyle(Qt::FlatCap);
            painter.setPen(pen);
            painter.drawLine(QPointF(x, y - 4), QPointF(x + LegendSample - 6, y - 4));
            painter.setPen(Colours::Ink);
            painter.drawText(QPointF(x + LegendSample, y), channel->title);
            x += GetLegendWidth(*channel) + LegendGap;
        }
        y += LegendHeight;
    }
}

// What lies within the width of the line itself cannot be told apart: of each such column the highest and the lowest
// point are enough, and the outer ones where the curve comes from afar or goes there.
QList<QPointF> ThinOut(std::span<const QPointF> points, const SMapping& mapping, double columnWidth)
{
    QList<QPointF> result;
    double previousColumn = -std::numeric_limits<double>::infinity();
    // Numbers the columns by pixels, not by axis units, so the thinning adapts to the size of the
    // plot and the span of the axis.
    const auto getColumn = [&](std::size_t index) { return std::floor(mapping.X(points[index].x()) / columnWidth); };
    for (std::size_t first = 0, end = 0; first < points.size(); first = end) {
        const double column = getColumn(first);
        std::size_t lowest = first;
        std::size_t highest = first;
        double nextColumn = std::numeric_limits<double>::infinity();
        // Only neighbouring points are grouped, so the order of the curve is kept. Because end
        // starts behind first, each round moves on by at least one point.
        for (end = first + 1; end < points.size(); ++end) {
            nextColumn = getColumn(end);
            if (nextColumn != column)
                break;
            if (points[end].y() < points[lowest].y())
                lowest = end;
            if (points[end].y() > points[highest].y())
                highest = end;
        }
        // The two extremes must be added in the order in which the curve passes them. If points 4
        // to 9 share a column with the highest at 5 and the lowest at 8, then 5 comes before 8.
        const auto [earlier, later] = std::minmax({ lowest, highest });
        // After a jump of more than one column the incoming line must end at the true first point,
        // or its slope would be wrong. From the column next door the shift is too small to see.
        if (column - previousColumn != 1 && earlier != first)
            result.append(mapping(points[first]));
        result.append(mapping(points[earlier]));
        if (later != earlier)
            result.append(mapping(points[later]));
        // The same for the line that leaves the column, and for the last point of the curve. The
        // test on later avoids adding a point twice.
        if ((nextColumn - column != 1 || end == points.size()) && later != end - 1)
            result.append(mapping(points[end - 1]));
        previousColumn = column;
    }
    return result;
}

// The part of a line inside the rectangle; of no length when there is none. Values far outside, as a sensor that fails
// may give, would take the toolkit forever.
QLineF ClipLine(const QLineF& line, const QRectF& bounds)
{
    // Both are fractions of the line's length, and each cut narrows them. A line from x = 0 to x =
    // 100 with bounds from 20 to 60 keeps 0.2 to 0.6.
    double from = 0;
    double to = 1;
    const auto cut = [&](double start, double step, double minimum, double maximum) {
        // The line runs parallel to these two edges, so it cannot be divided by its step. It is
        // either untouched or wholly outside, and then -1 makes the last comparison fail.
        if (step == 0) {
            if (!(start >= minimum && start <= maximum))
                to = -1;
            return;
        }
        // The braces choose the form of minmax that returns values; the one with two arguments
        // would return references to temporaries that are gone on the next line. Sorting is needed
        // because a negative step meets the maximum first.
        const auto [first, last] = std::minmax({ (minimum - start) / step, (maximum - start) / step });
        from = std::max(from, first);
        to = std::min(to, last);
    };
    cut(line.x1(), line.dx(), bounds.left(), bounds.right());
    cut(line.y1(), line.dy(), bounds.top(), bounds.bottom());
    return from < to ? QLineF(line.pointAt(from), line.pointAt(to)) : QLineF();
}

// Cuts the lines into dashes with gaps, both in pixels, that run on from line to line.
QList<QLineF> CutIntoDashes(const QList<QLineF>& lines, double dash, double gap)
{
    QList<QLineF> dashes;
    bool isDash = true;
    // What remains of the current dash or gap, carried over to the next line. With both 6 long and
    // lines of 4 and 10, the first line is all dash; the second has 2 of dash, 6 of gap and 2 of
    // the next dash.
    double left = dash;
    for (const QLineF& line : lines) {
        const double length = line.length();
        double done = 0;
        while (done < length) {
            const double part = std::min(left, length - done);
            if (isDash)
                dashes.append({ line.pointAt(done / length), line.pointAt((done + part) / length) });
            done += part;
            left -= part;
            if (left > 0)
                continue;
            isDash = !isDash;
            left = isDash ? dash : gap;
        }
    }
    return dashes;
}

// The toolkit draws single lines of one piece up to fifty times faster than joined or dashed ones. The caps close the
// joints.
void PaintChannel(QPainter& painter, const SPlotChannel& channel, const SMapping& mapping)
{
    QList<QLineF> lines;
    // Larger than the clip rectangle set in paintEvent, so the places where lines are cut off stay
    // out of sight.
    const QRectF bounds = mapping.area.adjusted(-5, -5, 5, 5);
    const auto isGap = [](const QPointF& point) { return std::isnan(point.y()); };
    // Each round takes one run of points up to the next NaN and then skips the NaNs, so a gap in
    // the data is not bridged. A run of a single point yields no line and stays invisible.
    for (auto begin = channel.points.begin(); begin != channel.points.end();) {
        const auto end = std::find_if(begin, channel.points.end(), isGap);
        const QList<QPointF> points = ThinOut({ begin, end }, mapping, std::max(channel.line.width, 1.0));
        for (qsizetype index = 1; index < points.size(); ++index) {
            const QLineF line = ClipLine({ points[index - 1], points[index] }, bounds);
            if (!line.isNull())
                lines.append(line);
        }
        begin = std::find_if_not(end, channel.points.end(), isGap);
    }
    // The square caps add half a width at each end, so the lengths allow for that. At width 2, a
    // dash of 6 appears as 8 with a gap of 4, and a dot of 1 appears as 3 with a gap of 3. Any
    // other style is drawn solid.
    const double width = channel.line.width;
    if (channel.line.style == Qt::DashLine)
        lines = CutIntoDashes(lines, 3 * width, 3 * width);
    else if (channel.line.style == Qt::DotLine)
        lines = CutIntoDashes(lines, 0.5 * width, 2.5 * width);
    painter.setPen(QPen(channel.line.colour, width, Qt::SolidLine, Qt::SquareCap));
    painter.drawLines(lines);
}

}

// Widens the axis to whole tens and never narrows it. From 0 to 100, the value 103 gives a maximum
// of 110, and -4 then gives a minimum of -10 and a span of 120. NaN changes nothing.
void SPlotAxis::Include(double value)
{
    constexpr double Step = 10;
    // Needs the old minimum, from which the span still counts, so it comes before the next line.
    const double maximum = std::max(minimum + span, std::ceil(value / Step) * Step);
    minimum = std::min(minimum, std::floor(value / Step) * Step);
    span = maximum - minimum;
}

// Gives the value of a point at exactly x, or one on the straight line between its neighbours:
// between (10, 4) and (20, 8), x = 12 gives 4.8. There is none before the first point, after the
// last or beside a NaN. The points are expected in ascending x.
std::optional<double> SPlotChannel::FindValue(double x) const
{
    for (std::size_t index = 0; index < points.size(); ++index) {
        if (points[index].x() == x)
            return std::isnan(points[index].y()) ? std::nullopt : std::optional(points[index].y());
        if (index > 0 && points[index - 1].x() < x && x < points[index].x()) {
            const QPointF& from = points[index - 1];
            const double part = (x - from.x()) / (points[index].x() - from.x());
            const double value = from.y() + part * (points[index].y() - from.y());
            return std::isnan(value) ? std::nullopt : std::optional(value);
        }
    }
    return std::nullopt;
}

CPlot::CPlot(QWidget* parent)
    : QWidget(parent)
{
}

SPlotChannel& CPlot::AddChannel(const QString& name, const SPlotLine& line, std::size_t axis)
{
    // Each channel has its own place on the heap, so the returned reference stays valid when more
    // are added. Names are not checked for duplicates; FindChannel returns the first match.
    m_channels.push_back(std::make_unique<SPlotChannel>(SPlotChannel { name, name, line, axis }));
    return *m_channels.back();
}

SPlotChannel* CPlot::FindChannel(const QString& name) const
{
    const auto found = std::find_if(
        m_channels.begin(), m_channels.end(), [&](const auto& channel) { return channel->name == name; });
    return found != m_channels.end() ? found->get() : nullptr;
}

// Keeps the channels themselves, so pointers and references to them remain valid.
void CPlot::ClearData()
{
    notes.clear();
    for (const auto& channel : m_channels)
        channel->points.clear();
    update();
}

void CPlot::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    painter.fillRect(rect(), Colours::Card);
    const std::vector<SLegendLine> legend = LayOutLegend(*this);
    const QRectF area = GetArea(*this, legend.size());
    // A plot this small shows only its background.
    if (area.width() < 20 || area.height() < 20)
        return;
    painter.setPen(Colours::Ink);
    painter.setFont(GetLookFont(13, true));
    painter.drawText(QPointF(area.left(), 22), title);
    // Must be set before the legend and the axes are painted, which place their texts by the
    // widths of this font.
    painter.setFont(GetLookFont(11));
    PaintLegend(painter, *this, legend);
    PaintAxisTitles(painter, *this, area);

    PaintHorizontalAxis(painter, *this, SMapping(area, horizontal, vertical.front()));
    // Where the next axis at the right stands. The first of them is on the edge of the area and
    // each shown one moves it on by 48 pixels, the room that GetArea has left.
    double x = area.right();
    for (std::size_t index = 0; index < vertical.size(); ++index) {
        if (!vertical[index].isShown)
            continue;
        const SMapping mapping(area, horizontal, vertical[index]);
        PaintVerticalAxis(painter, vertical[index], mapping, index == 0 ? area.left() : x, int(index));
        if (index > 0)
            x += AxisWidth;
    }
    painter.setPen(QPen(Colours::Edge, 1));
    painter.drawLine(QPointF(area.left(), area.bottom() + 0.5), QPointF(area.right(), area.bottom() + 0.5));

    // Only from here on, so that the axes and grid lines stay sharp.
    painter.setRenderHint(QPainter::Antialiasing);
    // The 2 pixels above and below keep a curve that runs along the minimum or maximum from being
    // cut to half its width.
    painter.setClipRect(area.adjusted(0, -2, 0, 2));
    for (const auto& channel : m_channels) {
        // AddChannel takes any axis number, so a channel whose axis does not exist is left out
        // here.
        if (channel->isShown && channel->axis < vertical.size())
            PaintChannel(painter, *channel, SMapping(area, horizontal, vertical[channel->axis]));
    }
    painter.setPen(Colours::Soft);
    // Notes are placed by the first vertical axis, whichever channel they concern, and are clipped
    // like the curves.
    const SMapping mapping(area, horizontal, vertical.front());
    for (const SPlotNote& note : notes)
        painter.drawText(QRectF(mapping(note.place) - QPointF(40, 8), QSizeF(80, 16)), Qt::AlignCenter, note.text);
}
