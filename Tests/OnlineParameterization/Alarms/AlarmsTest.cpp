/*
 * Drives the alarm pages 1200, 1203 and 1204 of a control against a positioner that the test can
 * change and disturb at will. A test sets up the device through positioner.Run, waits until the
 * page shows it, then clicks or types and looks at both the page and the device. Alarms are listed
 * in 1200, a double click on a selected row leads to 1204, where they are acknowledged, and 1203
 * switches alarms off. Faults, bus time and the control's clock are shared state: what one step
 * sets holds until a later step sets it back.
 */
#include "DTM/Foundation/TimeLimits.h"
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "UIFramework/Display/Grid.h"
#include "UIFramework/Widgets/CheckBox.h"

namespace {

// The helpers read the device and the grid separately, so a test can tell what a page claims from
// what the device really holds.
class AlarmsThreads : public OpenedPages {
protected:
    // Alarms are raised one after another in the order given, and the tests count on that order
    // for the rows: the first id is expected in row 0.
    void Raise(std::initializer_list<std::uint8_t> alarms) const
    {
        positioner.Run([&](CPositionerChannel& channel) {
            for (const std::uint8_t id : alarms)
                channel.device.RaiseAlarm(id);
        });
    }
    int GetState(std::uint8_t id) const
    {
        // Stays -1 when the device does not list the alarm, so a missing alarm differs from a
        // raised one, which the tests expect as 1, and from an acknowledged one, which they expect
        // as 3. The lambda writes into this local, so the result counts on Run having finished it
        // on return.
        int state = -1;
        positioner.Run([&](CPositionerChannel& channel) {
            for (const SDeviceAlarm& alarm : channel.device.GetAlarms())
                state = alarm.id == id ? alarm.state : state;
        });
        return state;
    }
    // Texts are taken from the top row down, so a joined column checks the order of the rows as
    // well as their content. The tests find the alarm numbers in column 4.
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
        // Each check first moves the clock of the control by 50 ms, so 20 checks make one second
        // for its timers. The clock is not set back, and whatever else waits for time in the
        // control moves on too.
        return Waits([&] {
            control->GetController().GetClock().Advance(std::chrono::milliseconds(50));
            return condition();
        });
    }
};

// In both languages, with all that the pages can show.
TEST_F(AlarmsThreads, HavePagesWithoutFlaws)
{
    // The ids are out of order on purpose: the list must show them as the device tells them, 12 31
    // 24 8 32 40 200, and not sorted.
    positioner.Run([&](CPositionerChannel& channel) {
        channel.device.SetAlarms({ { 12, 3, 3, 1 }, { 31, 1, 1, 1 }, { 24, 0, 2, 0 }, { 8, 2, 0, 3 }, { 32, 1, 1, 2 },
            { 40, 0, 1, 3 }, { 200, 7, 9, 5 } });
        const auto actuatorFunction = CDeviceMemory::Locate(EDeviceBlock::Positioner, 102);
        channel.device.Set(actuatorFunction.first, actuatorFunction.second, { 0 }, true); // offers all choices
    });
    for (const auto& [language, name, alarms] :
        { std::tuple { 1033, "en", "Active Alarms:" }, { 1031, "de", "Alarme:" } }) {
        Speak(language);
        // The order matters. The double click at the end of the pass for 1200 opens the details,
        // so 1204 must come right after it, and 1203 needs nothing from the other two.
        for (const std::int32_t viewId : { 1200, 1204, 1203 }) {
            if (viewId == 1204)
                control->GetController().ActivateView(viewId); // its list has led there
            else
                Open(viewId);
            const QWidget& page = control->GetController().GetView(viewId)->GetPage();
            // The label proves that the page speaks the new language, and IsOld that it no longer
            // shows values from before. Without both, the flaws and the picture could be those of
            // a half-filled page.
            ASSERT_TRUE(
                Waits([&] { return HasLabel(page, alarms) && !control->GetController().GetView(viewId)->IsOld(); }));
            const auto grids = FindFields<CGrid>(page);
            // A page without a grid passes at once. The others need at least one row before a cell
            // can be selected.
            ASSERT_TRUE(grids.empty() || WaitsLong([&] { return grids.front()->rowCount() > 0; }));
            if (viewId == 1200) {
                // Selects the second row, alarm 31, because a double click opens nothing while no
                // row is selected.
                grids.front()->setCurrentCell(1, 0);
                control->GetController().GetClock().Advance(std::chrono::seconds(1));
                EXPECT_EQ("12 31 24 8 32 40 200", GetColumn(*grids.front(), 4).join(u' ').toStdString());
            }
            // A graphics effect on the grid marks rows that have not been read again yet, so the
            // page is judged after it has gone.
            EXPECT_TRUE(grids.empty() || WaitsLong([&] { return grids.front()->graphicsEffect() == nullptr; }))
                << viewId;
            // Concerns 1203 alone; for the other views the left side is already true and no check
            // box is looked for.
            EXPECT_TRUE(viewId != 1203 || Waits([&] { return FindFields<CCheckBox>(page).back()->isVisible(); }));
            const QStringList flaws = FindPageFlaws(page);
            EXPECT_TRUE(flaws.isEmpty()) << viewId << " " << name << "\n" << flaws.join(u'\n').toStdString();
            control->SavePicture((std::to_string(viewId) + "-" + name).c_str());
            if (viewId == 1200)
                grids.front()->onDoubleClick(1);
        }
    }
}

// Follows alarm 9, raised last and so in row 6, from the list through a refused and then an
// accepted acknowledgement and back to the list.
TEST_F(AlarmsThreads, AreSeenExplainedAndAcknowledged)
{
    const auto& grid = *FindFields<CGrid>(Open(1200).GetPage()).front();
    Raise({ 10, 11, 13, 14, 15, 16, 9 }); // more than the device tells at once
    ASSERT_TRUE(WaitsLong([&] { return grid.rowCount() == 7; }));
    EXPECT_EQ("10 11 13 14 15 16 9", GetColumn(grid, 4).join(u' ').toStdString());

    // The row is given, but without a selected cell the view must not change. The same call after
    // setCurrentCell does lead to the details.
    grid.onDoubleClick(6);
    ASSERT_EQ(1200, control->GetController().GetActiveViewId()) << "nothing is selected yet";
    const_cast<CGrid&>(grid).setCurrentCell(6, 0);
    grid.onDoubleClick(6);
    ASSERT_EQ(1204, control->GetController().GetActiveViewId());
    const QWidget& information = control->GetController().GetView(1204)->GetPage();
    EXPECT_EQ(grid.GetText(6, 1), FindField<CEntryBox>(information, "Name:").text());
    // With writes failing, the click is still accepted, but the page has to say that the device
    // did not confirm, and the alarm stays in state 1.
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_TRUE(control->Click(QStringLiteral("Acknowledge")));
    EXPECT_TRUE(Waits([&] { return HasLabel(information, "The device has not confirmed the acknowledgement."); }));
    EXPECT_EQ(1, GetState(9));
    SetFault({}, EBusFault::None);
    // The keys go to the widget that has the focus at that moment, asked anew for each press. The
    // second Return may thus meet another widget than the first, and still must not leave 1204 or
    // undo the acknowledgement.
    FindFields<CButton>(information).front()->setFocus();
    for (int i = 0; i < 2; ++i) // once too often
        QTest::keyClick(information.window()->focusWidget(), Qt::Key_Return);
    EXPECT_EQ(1204, control->GetController().GetActiveViewId());
    EXPECT_TRUE(Waits([&] { return HasLabel(information, "The alarm is acknowledged"); }));
    EXPECT_EQ(3, GetState(9));
    EXPECT_FALSE(control->Click(QStringLiteral("Acknowledge")));

    EXPECT_TRUE(control->Click(QStringLiteral("Back")));
    EXPECT_EQ(1200, control->GetController().GetActiveViewId());
    // The acknowledged row changes before the list is read again, while the effect still marks the
    // grid as old. The checks after the wait show that the fresh reading agrees and has not lost
    // the other columns.
    EXPECT_EQ("ACTIVE & ACK", grid.GetText(6, 3).toStdString()) << "at once";
    EXPECT_TRUE(grid.graphicsEffect() != nullptr) << "the others have not been read again yet";
    EXPECT_TRUE(WaitsLong([&] { return grid.graphicsEffect() == nullptr; }));
    EXPECT_EQ("ACTIVE & ACK", grid.GetText(6, 3).toStdString());
    EXPECT_EQ("Very High", grid.GetText(6, 2).toStdString()) << "its settings are as before";
}

// Acknowledgements that wait behind a slow request must go out in their order, and one that has
// waited too long must not go out at all. Rows 0 to 3 hold the alarms 10, 11, 13 and 14.
TEST_F(AlarmsThreads, AreAcknowledgedEachInTimeOrNotAtAll)
{
    auto& grid = *FindFields<CGrid>(Open(1200).GetPage()).front();
    Raise({ 10, 11, 13, 14 });
    ASSERT_TRUE(WaitsLong([&] { return grid.rowCount() == 4; }));
    // Keeps the bus busy with a request for one second. Settle comes first so that no older
    // request is under way, and the recorded requests are cleared so that the first new entry
    // proves that the slow one has reached the device.
    const auto occupyBus = [&] {
        Settle();
        SetBusTime(std::chrono::seconds(1));
        positioner.Run([](CPositionerChannel& channel) { channel.requests.clear(); });
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
            return dtm.As<IParameterAccess>()->ManageEditSession(
                DataSource::Online, LONG(EEditRequest::Read), _bstr_t(u"87").GetBSTR(), answer);
        }));
        bool isBusy = false;
        EXPECT_TRUE(Waits([&] {
            positioner.Run([&](CPositionerChannel& channel) { isBusy = !channel.requests.empty(); });
            return isBusy;
        }));
        SetBusTime({}); // for what comes after it
    };
    // Goes back to the list each time, since the click before has left the details of another
    // alarm open.
    const auto acknowledge = [&](int row) {
        Open(1200);
        grid.setCurrentCell(row, 0);
        grid.onDoubleClick(row);
        EXPECT_TRUE(control->Click(QStringLiteral("Acknowledge")));
    };
    occupyBus();
    acknowledge(0);
    acknowledge(1);
    EXPECT_EQ(1, GetState(10)) << "both wait";
    // Waits for the second alarm and then looks at the first without waiting. Had they gone out in
    // the other order, 10 could still be in state 1 here.
    EXPECT_TRUE(Waits([&] { return GetState(11) == 3; }));
    EXPECT_EQ(3, GetState(10)) << "before the other one";

    occupyBus();
    acknowledge(2);
    // Alarm 13 is ordered first and has waited two halves, the whole TimeLimit::Order, when the
    // bus is free again; 14 has waited one half. So 14 ends in state 3 and 13 stays in 1.
    control->GetController().GetClock().Advance(TimeLimit::Order / 2);
    acknowledge(3);
    control->GetController().GetClock().Advance(TimeLimit::Order / 2);
    EXPECT_TRUE(Waits([&] { return GetState(14) == 3; }));
    EXPECT_EQ(1, GetState(13)) << "too late";

    const QWidget& information = control->GetController().GetView(1204)->GetPage();
    EXPECT_TRUE(Waits([&] { return HasLabel(information, "The alarm is acknowledged"); }));
    // The details still show 14, the last one ordered. Cleared and raised again it is a new alarm
    // under the same number, so the old confirmation has to go and the button has to work once
    // more.
    positioner.Run([](CPositionerChannel& channel) { channel.device.ClearAlarm(14); });
    Raise({ 14 });
    EXPECT_TRUE(WaitsLong([&] { return !HasLabel(information, "The alarm is acknowledged"); }));
    EXPECT_TRUE(control->Click(QStringLiteral("Acknowledge"))) << "it has come anew";
    EXPECT_TRUE(Waits([&] { return GetState(14) == 3; }));
}

TEST_F(AlarmsThreads, AreReadAgainByThemselvesWhenAnswersWereLost)
{
    const auto& grid = *FindFields<CGrid>(Open(1200).GetPage()).front();
    Raise({ 10 });
    ASSERT_TRUE(WaitsLong([&] { return grid.rowCount() == 1; }));
    SetFault("ReadRequest", EBusFault::DeviceError);
    const QWidget& page = control->GetController().GetView(1200)->GetPage();
    const auto buttons = FindFields<CButton>(page);
    (*std::ranges::find(buttons, QStringLiteral("Poll All"), &CButton::text))->setFocus();
    // The first Return starts the poll. The second must neither leave the list nor do harm, and
    // the button takes no click meanwhile.
    for (int i = 0; i < 2; ++i) // once too often
        QTest::keyClick(page.window()->focusWidget(), Qt::Key_Return);
    EXPECT_EQ(1200, control->GetController().GetActiveViewId());
    EXPECT_FALSE(control->Click(QStringLiteral("Poll All")));
    EXPECT_TRUE(WaitsLong(
        [&] { return HasLabel(control->GetController().GetView(1200)->GetPage(), "The alarms could not be read"); }));
    EXPECT_EQ(1, grid.rowCount()) << "what was known stays";
    // Raised while reading still fails. When the fault ends, the second row must appear without
    // another click on the button.
    Raise({ 11 });
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(WaitsLong([&] { return grid.rowCount() == 2; }));

    // What the device has there is not what it was asked for: the request was refused, or somebody else has asked for
    // another part of the list.
    Raise({ 13, 14, 15, 16, 9 });
    ASSERT_TRUE(WaitsLong([&] { return grid.rowCount() == 7; }));
    // Writing to this place asks the device for a part of the alarm list. With slot and index in
    // its name, the fault hits this one request and leaves the other writes alone.
    const auto [slot, request] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 158);
    // The click is repeated until the button takes it, because it refuses while an earlier poll is
    // running.
    const auto pollAll = [&] {
        EXPECT_TRUE(WaitsLong([&] { return control->Click(QStringLiteral("Poll All")); }));
        Settle();
    };
    SetFault("WriteRequest " + std::to_string(slot) + '/' + std::to_string(request), EBusFault::DeviceError);
    pollAll();
    EXPECT_TRUE(WaitsLong(
        [&] { return HasLabel(control->GetController().GetView(1200)->GetPage(), "The alarms could not be read"); }));
    SetFault({}, EBusFault::None);
    ASSERT_TRUE(WaitsLong([&] { return grid.graphicsEffect() == nullptr; }));
    pollAll();
    control->GetController().GetClock().Advance(std::chrono::seconds(1));
    Settle(); // has the first part, and has asked for the second
    // Writes another request over that of the page, between its first and its second part. The
    // rows must stay 7 and not be mixed from parts that do not belong together.
    positioner.Run([&, slot = slot, request = request](
                       CPositionerChannel& channel) { channel.device.Write(slot, request, { 0 }); });
    EXPECT_TRUE(Passes([&] { return grid.graphicsEffect() != nullptr || grid.rowCount() != 7; }));
    EXPECT_EQ(7, grid.rowCount());
}

TEST_F(AlarmsThreads, AreSwitchedOffOnlyWhereThePageShowsThem)
{
    // Gives the three records as hexadecimal words, two digits a byte and a space after each
    // record: FF FF FF FE reads "fffffffe ".
    const auto getWords = [&] {
        std::string words;
        positioner.Run([&](CPositionerChannel& channel) {
            for (const std::uint8_t index : { 212, 213, 214 }) {
                const auto place = CDeviceMemory::Locate(EDeviceBlock::Positioner, index);
                Bytes record;
                channel.device.Read(place.first, place.second, record);
                for (const std::uint8_t byte : record)
                    words += QString::number(byte, 16).rightJustified(2, u'0').toStdString();
                words += ' ';
            }
        });
        return words;
    };
    // The last byte FE has its lowest bit clear. That bit is alarm 64, so row 20 of the second
    // grid has to be unchecked and row 21 checked.
    positioner.Run([](CPositionerChannel& channel) {
        const auto place = CDeviceMemory::Locate(EDeviceBlock::Positioner, 214);
        channel.device.Set(place.first, place.second, { 0xFF, 0xFF, 0xFF, 0xFE }, true);
    });
    // Failing writes are enough to keep this page from completing its reading. Until it knows the
    // values of the device, Apply must stay unavailable.
    SetFault("WriteRequest", EBusFault::DeviceError);
    const QWidget& page = Open(1203).GetPage();
    EXPECT_FALSE(CanClick("Apply"));
    EXPECT_TRUE(WaitsLong([&] { return HasLabel(page, "Not everything could be read: the device does not answer"); }));
    EXPECT_FALSE(CanClick("Apply")) << "nobody knows what the device has";
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(control->Click(QStringLiteral("Read")));
    ASSERT_TRUE(WaitsLong([&] { return CanClick("Apply"); }));

    const auto grids = FindFields<CGrid>(page);
    EXPECT_FALSE(grids[1]->IsChecked(20, 1)) << "alarm 64";
    EXPECT_TRUE(grids[1]->IsChecked(21, 1));
    FindFields<CCheckBox>(page)[1]->click(); // none
    grids[0]->setCurrentCell(31, 0); // 32
    QTest::keyClick(grids[0], Qt::Key_Space);
    control->SavePicture("1203-changed");
    EXPECT_TRUE(control->Click(QStringLiteral("Apply")));
    ASSERT_TRUE(WaitsLong([&] { return HasLabel(page, "Written"); }));
    // After none and then alarm 32, which is the lowest bit of record 213, the rest of that record
    // is zero. The lowest bit of 212 and the top nine bits of 214, ff8, have no row here, so the
    // user cannot switch them off.
    EXPECT_EQ("00000001 00000001 ff800000 ", getWords()) << "alarms without a row stay on";

    // What was not applied stays.
    control->Click(QStringLiteral("Default"));
    // Leaves the page with the defaults entered but not applied. On return the view must still
    // hold them, and it drops them once they are written.
    Open(1200);
    auto& view = Open(1203);
    ASSERT_TRUE(WaitsLong([&] { return CanClick("Apply"); }));
    EXPECT_TRUE(view.HasEntries());
    EXPECT_TRUE(control->Click(QStringLiteral("Apply")));
    ASSERT_TRUE(WaitsLong([&] { return HasLabel(page, "Written"); }));
    EXPECT_FALSE(view.HasEntries());
    EXPECT_EQ("10c7fd01 401f2180 fffdc0e0 ", getWords());

    // Somebody else has changed what the user takes for his choice.
    positioner.Run([](CPositionerChannel& channel) {
        // The default word 401f2180 has its lowest bit clear, so row 31 is unchecked; the device
        // now has it set. The user has entered nothing since, so Apply must write nothing and take
        // over the value of the device.
        const auto place = CDeviceMemory::Locate(EDeviceBlock::Positioner, 213);
        channel.device.Set(place.first, place.second, { 0, 0, 0, 1 }, true);
    });
    EXPECT_FALSE(grids[0]->IsChecked(31, 1));
    EXPECT_TRUE(control->Click(QStringLiteral("Apply")));
    ASSERT_TRUE(WaitsLong([&] { return CanClick("Apply"); }));
    EXPECT_TRUE(HasLabel(page, "Nothing was changed"));
    EXPECT_TRUE(grids[0]->IsChecked(31, 1));

    // A key that is pressed when a transfer has locked the field is not meant for the selected alarm.
    auto& all = *FindFields<CCheckBox>(page).front();
    all.setFocus();
    // Slows the bus so that the transfer holds the lock long enough to be seen. Row 31 is still
    // the current cell, and if the focus had moved to the grid with the lock, Space would uncheck
    // it.
    SetBusTime(std::chrono::milliseconds(5));
    const _bstr_t id = u"7";
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
    }));
    ASSERT_TRUE(Waits([&] { return !all.isEnabled(); }));
    SetBusTime({});
    ASSERT_TRUE(WaitsLong([&] { return all.isEnabled(); }));
    QTest::keyClick(page.window()->focusWidget(), Qt::Key_Space);
    EXPECT_TRUE(grids[0]->IsChecked(31, 1));
}

}
