#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "Tests/UIFramework/BenchmarkToolkit.h"

#include <benchmark/benchmark.h>

#include <ctime>

namespace {

// The whole window, as large as a screen, with a device that moves.
struct SOpenedDashboard final : OpenedPages {
    SOpenedDashboard()
    {
        SetUp();
        positioner.Run([](CPositionerChannel& channel) { channel.device.RaiseAlarm(9); });
        control->GetWindow().resize(1920, 1080);
        LetPass(60);
    }
    ~SOpenedDashboard() override { TearDown(); }
    void TestBody() override { }

    void LetPass(int time)
    {
        for (int second = 0; second < time; ++second) {
            control->GetController().GetClock().Advance(std::chrono::seconds(1));
            QTest::qWait(15);
        }
    }
};

void PaintDashboard(benchmark::State& state)
{
    StartToolkit();
    const SOpenedDashboard dashboard;
    QWidget& window = dashboard.control->GetWindow();
    QImage screen(window.size(), QImage::Format_RGB32);
    for (auto _ : state)
        window.render(&screen);
}
BENCHMARK(PaintDashboard)->Unit(benchmark::kMillisecond);

// Of all threads, for a minute of the dashboard's time. The simulated device counts with it.
void FollowDeviceForAMinute(benchmark::State& state)
{
    StartToolkit();
    SOpenedDashboard dashboard;
    for (auto _ : state) {
        const std::clock_t start = std::clock();
        dashboard.LetPass(60);
        state.SetIterationTime(double(std::clock() - start) / CLOCKS_PER_SEC);
    }
}
BENCHMARK(FollowDeviceForAMinute)->Unit(benchmark::kMillisecond)->UseManualTime()->Iterations(3);

}
