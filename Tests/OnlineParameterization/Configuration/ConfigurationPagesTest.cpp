/*
 * Drives the configuration pages like a user and then looks into the simulated positioner to see
 * what has arrived. A test puts records into the device, opens a page, which reads them, types or
 * picks values, clicks Apply and compares the record in the device with the bytes EncodeRecord
 * makes from a short text. Page, DTM and device are shared through the fixture, and their work
 * goes on in the background, so a test has to wait for the Read button or the label "Written"
 * before it looks at a result. Anything a page is to show when it opens must be in the device
 * before that.
 */
#include "DTM/Foundation/TimeLimits.h"
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "UIFramework/Display/Grid.h"
#include "UIFramework/Widgets/ChoiceBox.h"

namespace {

// The two tests that hold for the configuration pages in general loop over these view ids, so a
// page entered here is covered by both, in two languages and for an observer.
constexpr std::int32_t ConfigurationPages[] = { 1502, 1503, 1504, 1506, 1507, 1508, 1509, 1402 };

class ConfigurationPagesThreads : public OpenedPages {
protected:
    // A clickable Read button is the sign that the page's first read is over. Both captions are
    // tried because one test switches to German. The wait is an EXPECT, so the page is returned
    // even after a timeout and later checks may fail as a consequence.
    QWidget& OpenRead(std::int32_t viewId)
    {
        QWidget& page = Open(viewId).GetPage();
        EXPECT_TRUE(Waits([&] { return CanClick("Read") || CanClick("Lesen"); })) << viewId;
        return page;
    }
    // Labels of fields without a value.
    static QStringList FindEmptyFields(const QWidget& page)
    {
        QStringList empty;
        QString label;
        // Relies on the order of FindFields, where a caption comes before its input: the text of
        // the last label passed is kept and reported as the name of an empty entry or choice.
        // Entries and choices are told apart by dynamic_cast, since only their own classes know
        // their text.
        for (auto* field : FindFields<QWidget>(page)) {
            const auto* entry = dynamic_cast<const CEntryBox*>(field);
            const auto* choice = dynamic_cast<const CChoiceBox*>(field);
            if (const auto* text = dynamic_cast<const CLabel*>(field))
                label = text->text();
            if ((entry != nullptr && entry->text().isEmpty()) || (choice != nullptr && choice->currentText().isEmpty()))
                empty.append(label);
        }
        return empty;
    }
    static bool HasUsableInput(const QWidget& page)
    {
        // An entry may be enabled and still read-only, for instance to let its text be copied, so
        // both are asked. For a choice box being enabled is enough to count as usable.
        const auto entries = FindFields<CEntryBox>(page);
        return std::ranges::any_of(entries, [](const CEntryBox* entry) {
            return entry->isEnabled() && !entry->isReadOnly();
        }) || std::ranges::any_of(FindFields<CChoiceBox>(page), &QWidget::isEnabled);
    }
    std::string GetRecord(std::uint8_t index) const
    {
        // Takes the bytes from the memory of the simulated device and not from the page or the
        // DTM, so a value that was merely shown as written does not pass. The result is a string
        // because gtest compares and prints that directly.
        const auto [slot, address] = CDeviceMemory::Locate(EDeviceBlock::Positioner, index);
        Bytes record;
        positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(slot, address, record); });
        return { record.begin(), record.end() };
    }
    void SetMode(std::uint8_t mode) const
    {
        positioner.Run([&](CPositionerChannel& channel) { channel.device.SetMode(mode); });
    }
};

TEST_F(ConfigurationPagesThreads, ShowAllValuesInAnyLanguage)
{
    for (const auto& [language, name] : { std::pair { 1033, "en" }, { 1031, "de" } }) {
        Speak(language);
        for (const std::int32_t viewId : ConfigurationPages) {
            QWidget& page = OpenRead(viewId);
            ::SavePicture(page, QStringLiteral("page%1-%2").arg(viewId).arg(QString::fromLatin1(name)));
            // The findings are joined and compared with an empty text instead of being counted, so
            // that a failure prints each flaw and the names of the empty fields.
            EXPECT_EQ("", FindPageFlaws(page).join(u'\n').toStdString()) << viewId << " " << name;
            EXPECT_EQ("", FindEmptyFields(page).join(u' ').toStdString()) << viewId << " " << name;
            for (const auto* field : page.findChildren<QWidget*>())
                EXPECT_FALSE(field->toolTip().contains(QStringLiteral("##"))) << field->toolTip().toStdString();
        }
    }
}

TEST_F(ConfigurationPagesThreads, ShowTheBlocksOfTheDevice)
{
    positioner.Run([](CPositionerChannel& channel) {
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Output, 2);
        channel.device.Set(slot, index, EncodeRecord("s32 FV-101"), true);
    });
    const auto grids = FindFields<CGrid>(OpenRead(1509));
    // Puts a bar behind each cell, the last one included. A row of four columns therefore gives
    // four bars, and an added, lost or empty column changes the text.
    const auto getRow = [](const CGrid& grid, int row) {
        std::string texts;
        for (int column = 0; column < grid.columnCount(); ++column)
            texts += grid.GetText(row, column).toStdString() + "|";
        return texts;
    };
    EXPECT_EQ("AO FB|FV-101|Automatic|Automatic|", getRow(*grids.at(0), 4));
    EXPECT_EQ("AOFB__SP|50.00|Good|", getRow(*grids.at(1), 4));
}

TEST_F(ConfigurationPagesThreads, WriteWhatTheUserHasChanged)
{
    struct SCase {
        std::int32_t viewId;
        const char* label;
        const char* value; // null: the choice before this one
        std::uint8_t index; // of the record in the device
        const char* record;
    };
    // Each case changes one field and names the record it belongs to. The case of record 165 lists
    // the neighbours too: 7000 has to land in its own place while 6300 and both 4600 stay as they
    // were, which shows that a write of one field keeps the rest of a shared record.
    for (const auto& [viewId, label, value, index, record] : std::initializer_list<SCase> {
             { 1502, "Low:", "2.5", 38, "f2.5" },
             { 1503, "Deadband:", "0.75", 22, "f0.75" },
             { 1503, "Min pulse Up 2:", "7000", 165, "b0 b1 z6 w6300 w7000 w4600 w4600" },
             { 1504, "Stem Diameter:", nullptr, 178, "b0" },
             { 1507, "Valve Tag:", "FV-202", 179, "s6 FV-202" },
             { 1402, "Stroke Length:", "30", 166, "w30" },
         }) {
        const QWidget& page = OpenRead(viewId);
        if (value != nullptr)
            Type(FindField<CEntryBox>(page, label), value);
        else
            QTest::keyClick(&FindField<CChoiceBox>(page, label), Qt::Key_Up);
        EXPECT_TRUE(control->Click(QStringLiteral("Apply"))) << viewId;
        // Apply returns before the device has the value. Without this wait GetRecord could still
        // find the former record.
        EXPECT_TRUE(Waits([&] { return HasLabel(page, "Written"); })) << viewId;
        const Bytes expected = EncodeRecord(record);
        // Just the beginning is compared, as long as the expected bytes are, because a case may
        // describe the first part of a longer record.
        EXPECT_EQ(std::string(expected.begin(), expected.end()), GetRecord(index).substr(0, expected.size())) << viewId;
    }
}

// The page reads anew when the user comes back to it, and its fields are locked meanwhile.
TEST_F(ConfigurationPagesThreads, LetTheUserTypeOnAfterALookAtAnotherTab)
{
    constexpr std::uint8_t Gain = 35;
    // Each case is what is typed, how far the cursor then goes back, the value that arrives
    // meanwhile, and what is typed afterwards. "5." and "5" give 5.5. "5", one step back and "1"
    // give 15, not 51, so the cursor has to keep its place. With nothing typed the new 12 may come
    // in, but "7" must replace it and not make 127 or 712.
    const struct {
        const char* typed; // over 5.00
        int stepsBack;
        const char* meanwhile; // in the device
        const char* rest;
        const char* record;
    } cases[] = {
        { "5.", 0, "f5", "5", "f5.5" },
        { "5", 1, "f5", "1", "f15" },
        { "", 0, "f12", "7", "f7" },
    };
    const auto setGain = [&](const char* record) {
        const auto place = CDeviceMemory::Locate(EDeviceBlock::Positioner, Gain);
        positioner.Run([&](CPositionerChannel& channel) {
            channel.device.Set(place.first, place.second, EncodeRecord(record), true);
        });
    };
    QWidget& page = OpenRead(1503);
    auto& gain = FindField<CEntryBox>(page, "P:");
    for (const auto& [typed, stepsBack, meanwhile, rest, record] : cases) {
        SCOPED_TRACE(record);
        // The case before has left its own value in the device and in the field, so each one
        // starts from 5 again, read by the page.
        setGain("f5");
        ASSERT_TRUE(control->Click(QStringLiteral("Read")));
        ASSERT_TRUE(Passes([&] { return gain.isEnabled(); }));
        Type(gain, typed);
        for (int step = 0; step < stepsBack; ++step)
            QTest::keyClick(&gain, Qt::Key_Left);
        control->GetWindow().hide();
        setGain(meanwhile);
        Pause(std::chrono::seconds(20));
        control->GetWindow().show();
        // The locked state has to be seen first. The field is still enabled from before, so
        // waiting for the enabled state alone could succeed before the new read has even begun.
        ASSERT_TRUE(Passes([&] { return !gain.isEnabled(); }));
        ASSERT_TRUE(Passes([&] { return gain.isEnabled(); }));
        // TypeOn gets the text but no field: the focus, too, must have come back to the entry
        // after it was locked.
        TypeOn(rest);
        EXPECT_TRUE(control->Click(QStringLiteral("Apply")));
        ASSERT_TRUE(Passes([&] { return CanClick("Read"); }));
        const Bytes expected = EncodeRecord(record);
        EXPECT_EQ(std::string(expected.begin(), expected.end()), GetRecord(Gain)) << gain.text().toStdString();
    }
}

TEST_F(ConfigurationPagesThreads, LeaveOutTheTravelLimitThatIsOff)
{
    const QWidget& page = OpenRead(1502);
    auto& low = FindField<CChoiceBox>(page, "Low:");
    // These are taken by position because an entry and a choice share the caption "Low:". Entry 0
    // is the value of the low limit, which goes to record 38, as the case "Low:" with 2.5 shows.
    const auto entries = FindFields<CEntryBox>(page);
    const std::string before = GetRecord(38);
    Type(*entries[0], "4");
    QTest::keyClick(&low, Qt::Key_Down);
    Type(*entries[2], "7");
    control->Click(QStringLiteral("Apply"));
    EXPECT_TRUE(Waits([&] { return HasLabel(page, "Written"); }));
    // The 4 was typed while the limit was on, and the choice was moved afterwards. Apply must
    // leave the low limit's record alone but still end with "Written" for the 7 in the other
    // entry.
    EXPECT_EQ(before, GetRecord(38));
    EXPECT_EQ("7.00", entries[2]->text().toStdString());
}

TEST_F(ConfigurationPagesThreads, WriteAValueThatLooksLikeTheFormerOne)
{
    positioner.Run([](CPositionerChannel& channel) {
        // The new values look like the old ones once they are rounded: 0.054 is 0.05 and 0.004 is
        // 0.00 with two decimals. If the page compared texts, it would find no change and leave
        // the old numbers in the device. The records below must hold exactly 0.05 and 0.
        for (const auto& [index, record] : { std::pair { 22, "f1.04" }, { 36, "f0.054" }, { 37, "f0.004" } }) {
            const auto [slot, address] = CDeviceMemory::Locate(EDeviceBlock::Positioner, std::uint8_t(index));
            channel.device.Set(slot, address, EncodeRecord(record), true);
        }
    });
    const QWidget& page = OpenRead(1503);
    control->Click(QStringLiteral("Default"));
    Type(FindField<CEntryBox>(page, "I:"), "0.00");
    control->Click(QStringLiteral("Apply"));
    EXPECT_TRUE(Waits([&] { return HasLabel(page, "Written"); }));
    for (const auto& [index, record] : { std::pair { 22, "f1" }, { 36, "f0.05" }, { 37, "f0" } }) {
        const Bytes expected = EncodeRecord(record);
        EXPECT_EQ(std::string(expected.begin(), expected.end()), GetRecord(std::uint8_t(index))) << index;
    }
}

TEST_F(ConfigurationPagesThreads, ShowTheStandardUnitWhereverItIsMeant)
{
    positioner.Run([](CPositionerChannel& channel) {
        const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 183);
        channel.device.Set(slot, index, EncodeRecord("f0 b1"), true);
    });
    const QWidget& page = OpenRead(1504);
    // The first pass checks the unit that came from the device, the second the one that the click
    // on Default has set. Both labels have to follow together, before anything is applied.
    for (const char* unit : { "mm", "%" }) {
        for (const char* value : { "Setpoint:", "Deviation:" })
            EXPECT_EQ(unit, FindField<CLabel>(page, value).text().toStdString());
        control->Click(QStringLiteral("Default"));
    }
}

TEST_F(ConfigurationPagesThreads, ChangeTheCharacteristicOnlyOutOfService)
{
    constexpr char Note[] = "Note: Put the device in \"Out of Service\" to change the character selection";
    const QWidget& page = OpenRead(1502);
    auto& characteristic = FindField<CChoiceBox>(page, "Character:");
    const auto isNoteShown = [&] {
        return std::ranges::any_of(FindFields<CLabel>(page),
            [&](const CLabel* label) { return label->isVisible() && label->text() == QLatin1String(Note); });
    };
    CClock& clock = control->GetController().GetClock();
    // Changes the mode behind the page's back and moves the page's clock on until the choice box
    // has followed. Mode 128 is out of service. The box is usable in that mode alone, and the note
    // must be visible exactly when the box is locked.
    const auto follow = [&](std::uint8_t mode) {
        SetMode(mode);
        EXPECT_TRUE(Waits([&] {
            clock.Advance(std::chrono::milliseconds(20)); // the page asks every two seconds
            return characteristic.isEnabled() == (mode == 128);
        }));
        EXPECT_EQ(mode != 128, isNoteShown());
    };
    EXPECT_FALSE(characteristic.isEnabled());
    const std::string before = GetRecord(89);
    follow(128);
    QTest::keyClick(&characteristic, Qt::Key_Down);
    follow(16); // in service again before it is applied
    // The choice was made while it was allowed, but the device is in service again. Apply must
    // count it as not written, 1 of 1, and leave record 89 alone.
    control->Click(QStringLiteral("Apply"));
    EXPECT_TRUE(HasLabel(page, "Not written: 1 of 1 values. The marked fields tell why."));
    EXPECT_EQ(before, GetRecord(89));
    follow(128);
    // No key is pressed again: the choice refused before must have been kept in the field, so that
    // this second Apply writes it.
    control->Click(QStringLiteral("Apply"));
    clock.Advance(std::chrono::milliseconds(100));
    EXPECT_TRUE(Waits([&] { return HasLabel(page, "Written"); }));
    EXPECT_NE(before, GetRecord(89));
}

TEST_F(ConfigurationPagesThreads, ShowTheTimesOfTheEnteredGains)
{
    const QWidget& page = OpenRead(1503);
    EXPECT_TRUE(HasLabel(page, "5.00 s") && HasLabel(page, "0.01 s"));
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 35);
    positioner.Run([&](CPositionerChannel& channel) { channel.device.Set(slot, index, EncodeRecord("f8"), true); });
    const _bstr_t gain = u"70";
    // Lets the DTM read parameter 70 for another caller. The page does not click Read itself and
    // has to take over the new gain, whose time goes from 5.00 s to 8.00 s.
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm.As<IParameterAccess>()->ManageEditSession(
            DataSource::Online, LONG(EEditRequest::Read), gain.GetBSTR(), answer);
    }));
    EXPECT_TRUE(Waits([&] { return HasLabel(page, "8.00 s"); })) << "somebody else has changed it";
    Type(FindField<CEntryBox>(page, "P:"), "1000");
    Type(FindField<CEntryBox>(page, "I:"), "0");
    EXPECT_TRUE(HasLabel(page, "100000.00 s"));
    EXPECT_TRUE(HasLabel(page, "0.00 s"));
}

TEST_F(ConfigurationPagesThreads, NeedALengthOfLinearValvesOnly)
{
    const QWidget& page = OpenRead(1402);
    auto& length = FindField<CEntryBox>(page, "Stroke Length:");
    Type(length, "2.5"); // the device keeps whole numbers
    EXPECT_FALSE(CanClick("Apply"));
    control->Click(QStringLiteral("Default")); // a rotary valve
    EXPECT_FALSE(length.isEnabled());
    // The 2.5 has blocked Apply until now. Once the length does not matter and is locked, its bad
    // text must not block the other values any longer.
    EXPECT_TRUE(CanClick("Apply"));
}

TEST_F(ConfigurationPagesThreads, LeaveNothingToAnObserverOrWithoutAnswers)
{
    SetFault("ReadRequest", EBusFault::DeviceError);
    for (const std::int32_t viewId : ConfigurationPages) {
        QWidget& page = Open(viewId).GetPage();
        // Moves the clock two seconds past the limit for a silent device instead of waiting for
        // it, so each page must have given up reading by the next line.
        control->GetController().GetClock().Advance(TimeLimit::Silence + std::chrono::seconds(2));
        EXPECT_TRUE(HasLabel(page, "Not everything could be read: the device does not answer")) << viewId;
        EXPECT_TRUE(CanClick("Read")) << viewId;
        EXPECT_FALSE(HasUsableInput(page) || CanClick("Apply")) << viewId;
    }
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(control->Close());
    // The control belongs to the DTM that is released next, so it is closed and destroyed first.
    // The user is set on the new DTM before Connect and before the control opens.
    control.reset();

    EXPECT_TRUE(dtm.ReleaseCommunication() && dtm.Release() && dtm.Create(CRegisteredDtm::ProgId) && dtm.InitNew()
        && dtm.SetEnvironment() && dtm.SetDeviceType() && dtm.SetUser(u"observer"));
    Connect();
    // The qualified name opens the control itself. Plain Open with a view id, as in the loop
    // below, goes to a page within it.
    DtmWithControl::Open();
    for (const std::int32_t viewId : ConfigurationPages) {
        QWidget& page = Open(viewId).GetPage();
        // An observer still gets to see the values. Waiting until no field is empty makes sure
        // that the inputs are locked because of the user and not because the read is unfinished.
        EXPECT_TRUE(Waits([&] { return FindEmptyFields(page).isEmpty(); })) << viewId;
        EXPECT_FALSE(HasUsableInput(page) || CanClick("Default") || CanClick("Apply")) << viewId;
    }
}

}
