/*
 * Measures how long a full plot takes to paint, next to the bare drawing of the same curves as a
 * yardstick. Both benchmarks take their points from one function and prepare them before the timed
 * loop, so that the loop holds little but painting.
 */
#include "Tests/UIFramework/BenchmarkToolkit.h"
#include "UIFramework/Display/Plot.h"

#include <QImage>
#include <QPainter>

#include <benchmark/benchmark.h>

#include <cmath>

namespace {

// PaintPlot lists eight line styles, so this number cannot grow without that list.
constexpr int Channels = 8;
constexpr int Points = 2700;

// A valve on the move, with the noise of its sensor.
QPointF GetPoint(int channel, int index)
{
    // The last term adds a sawtooth from 0 to 0.6. Over all channels the values stay between 30
    // and 105.6.
    return { double(index), 50 + 5 * channel + 20 * std::sin(index / (20.0 + channel)) + index % 7 * 0.1 };
}

// A whole screen of eight recorded channels.
void PaintPlot(benchmark::State& state)
{
    StartToolkit();
    CPlot plot;
    plot.resize(1920, 1080);
    // As wide as the number of points, so that they all lie in view.
    plot.horizontal.span = Points;
    const SPlotLine lines[] = { PlotLines::Setpoint, PlotLines::Position, PlotLines::Third, PlotLines::Fourth,
        PlotLines::Fifth, PlotLines::Sixth, PlotLines::Seventh, PlotLines::Eighth };
    for (int channel = 0; channel < Channels; ++channel) {
        auto& added = plot.AddChannel(QString::number(channel), lines[channel]);
        for (int index = 0; index < Points; ++index)
            added.points.push_back(GetPoint(channel, index));
    }
    QImage screen(plot.size(), QImage::Format_RGB32);
    for (auto _ : state)
        plot.render(&screen);
}
BENCHMARK(PaintPlot)->Unit(benchmark::kMillisecond);

// The same points as the toolkit draws them by itself.
void PaintBarePolylines(benchmark::State& state)
{
    StartToolkit();
    std::vector<QPolygonF> lines(Channels);
    for (int channel = 0; channel < Channels; ++channel) {
        for (int index = 0; index < Points; ++index) {
            const QPointF point = GetPoint(channel, index);
            // Spreads the points over the width and turns y round, since pixels count downwards:
            // point 1350 at the value 50 lands on 960, 580. Even 105.6 stays inside, at 24.
            lines[std::size_t(channel)].append({ point.x() * 1920 / Points, 1080 - point.y() * 10 });
        }
    }
    QImage screen(1920, 1080, QImage::Format_RGB32);
    for (auto _ : state) {
        QPainter painter(&screen);
        painter.setRenderHint(QPainter::Antialiasing);
        painter.setPen(QPen(Qt::black, 2));
        for (const QPolygonF& line : lines)
            painter.drawPolyline(line);
    }
}
BENCHMARK(PaintBarePolylines)->Unit(benchmark::kMillisecond);

}
