/*
 * Runs the event log page, 1307, against a simulated positioner whose state is reached inside
 * positioner.Run. One test fills the device with alarms, uploads the log, then uploads it again
 * with a frame lost and once more to abort it. The other counts the writes to one block while the
 * page is opened twice. Shows moves the control's clock as it waits for a label, and GetEvents
 * turns the grid into strings by which two uploads can be compared.
 */
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "UIFramework/Display/Grid.h"

namespace {

struct EventLogThreads : OpenedPages {
    // Advances the clock of the control until it is there.
    bool Shows(const QWidget& page, const char* text)
    {
        return Waits([&] {
            control->GetController().GetClock().Advance(std::chrono::milliseconds(50));
            return HasLabel(page, text);
        });
    }
    static QStringList GetEvents(const CGrid& grid)
    {
        QStringList events;
        for (int row = 0; row < grid.rowCount(); ++row)
            events.append(grid.GetText(row, 1) + u'/' + grid.GetText(row, 2));
        return events;
    }
};

TEST_F(EventLogThreads, ListsWhatTheDeviceHasLogged)
{
    positioner.Run([](CPositionerChannel& channel) {
        // Each round can log a raise and a clear, so eight rounds make 16 entries, beyond the 12
        // that the checks below take for one frame.
        for (int count = 0; count < 8; ++count) {
            channel.device.RaiseAlarm(1);
            channel.device.ClearAlarm(1);
        }
    });
    const QWidget& page = Open(1307).GetPage();
    const CGrid& grid = *FindFields<CGrid>(page).front();
    CButton& refresh = *FindFields<CButton>(page).front();
    refresh.setFocus();
    QTest::keyClick(&refresh, Qt::Key_Return);
    ASSERT_TRUE(Shows(page, "Event log upload is completed"));
    EXPECT_TRUE(grid.hasFocus()) << "and not Back";
    const QStringList events = GetEvents(grid);
    EXPECT_LT(12, events.size()) << "more than one frame holds";
    // filter accepts part of an entry but contains needs the whole one, so a bare "Alarm ON/" is
    // found only where column 2 is empty.
    EXPECT_LE(8, events.filter(QStringLiteral("Alarm ON/")).size());
    EXPECT_FALSE(events.contains(QStringLiteral("Alarm ON/"))) << "each names its alarm";
    control->SavePicture("event-log");
    const auto buttons = FindFields<CButton>(page);
    EXPECT_TRUE(std::ranges::none_of(buttons, [](const CButton* button) { return button->visibleRegion().isEmpty(); }))
        << "they are in sight also in a small window";

    // What another command has left there is no event.
    positioner.Run([](CPositionerChannel& channel) { channel.device.foreignFrames = 3; });
    control->Click(QStringLiteral("Refresh Log"));
    ASSERT_TRUE(Shows(page, "Lost Frames: 1"));
    // Three foreign frames cost one frame, here the first: its 12 entries are missing and the
    // others keep their order.
    EXPECT_EQ(events.mid(12), GetEvents(grid));

    control->Click(QStringLiteral("Refresh Log"));
    control->Click(QStringLiteral("Abort"));
    EXPECT_TRUE(HasLabel(page, "Event log upload aborted"));
}

// The device gives the events the time that it was told.
TEST_F(EventLogThreads, TellTheDeviceNoTimeThatComesLate)
{
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 193);
    const std::string write = "WriteRequest " + std::to_string(slot) + '/' + std::to_string(index);
    const auto countWrites = [&] {
        Settle();
        std::ptrdiff_t count = 0;
        positioner.Run([&](CPositionerChannel& channel) { count = std::ranges::count(channel.requests, write); });
        return count;
    };
    SetBusTime(std::chrono::milliseconds(5));
    const _bstr_t id = u"7";
    ASSERT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
    }));
    Open(1307);
    EXPECT_EQ(0, countWrites());
    Open(1300);
    Open(1307);
    // The count runs over both visits: none on the first, one on the second.
    EXPECT_EQ(1, countWrites());
}

}
