#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "UIFramework/Display/Grid.h"

namespace {

class AlarmsThreads : public OpenedPages {
protected:
    void Raise(std::initializer_list<std::uint8_t> alarms) const
    {
        positioner.Run([&](CPositionerChannel& channel) {
            for (const std::uint8_t id : alarms)
                channel.device.RaiseAlarm(id);
        });
    }
    static QStringList GetColumn(const CGrid& grid, int column)
    {
        QStringList texts;
        for (int row = 0; row < grid.rowCount(); ++row)
            texts << grid.GetText(row, column);
        return texts;
    }
    // While the time of the control passes quickly.
    bool WaitsLong(const std::function<bool()>& condition) const
    {
        return Waits([&] {
            control->GetController().GetClock().Advance(std::chrono::milliseconds(50));
            return condition();
        });
    }
};

TEST_F(AlarmsThreads, AreListedAndExplained)
{
    positioner.Run([&](CPositionerChannel& channel) {
        channel.device.SetAlarms({ { 12, 3, 3, 1 }, { 31, 1, 1, 1 }, { 24, 0, 2, 0 }, { 8, 2, 0, 3 }, { 32, 1, 1, 2 },
            { 40, 0, 1, 3 }, { 200, 7, 9, 5 } });
    });
    auto& view = Open(1200);
    auto& grid = *FindFields<CGrid>(view.GetPage()).front();
    ASSERT_TRUE(WaitsLong([&] { return grid.rowCount() == 7; }));
    EXPECT_EQ("12 31 24 8 32 40 200", GetColumn(grid, 4).join(u' ').toStdString());
    grid.setCurrentCell(1, 0);
    control->SavePicture("alarms");
}

}
