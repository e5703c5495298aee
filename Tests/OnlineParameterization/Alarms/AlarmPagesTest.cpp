/*
 * Tests the alarm pages of the online parameterization with a positioner whose memory and bus the
 * tests control: output alarms on 1201, diagnostic alarms on 1202, switching alarms on and off on
 * 1203. A test opens a page, waits until its fields come on after reading, enters something,
 * applies it and compares the records in the device. The fixture reaches behind the page for this:
 * it reads and writes records, lists the requests on the bus and lets chosen ones fail. With such
 * faults the tests see that a page neither shows what belongs to another alarm nor claims more
 * than is known about a write.
 */
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"

namespace {

class AlarmPagesThreads : public OpenedPages {
protected:
    void SetUp() override
    {
        OpenedPages::SetUp();
        SetBusTime(std::chrono::milliseconds(3)); // what is requested together then waits together
    }
    static void Choose(CChoiceBox& choice, const char* text)
    {
        const int index = choice.findText(QString::fromUtf8(text));
        // A text that is not in the list gives -1. The assertion then leaves this helper alone;
        // the test goes on and fails at what follows.
        ASSERT_LE(0, index) << text;
        choice.setFocus();
        QTest::keyClick(&choice, Qt::Key_Home);
        for (int i = 0; i < index; ++i)
            QTest::keyClick(&choice, Qt::Key_Down);
    }
    static CButton& GetButton(const QWidget& page, const char* caption, int number = 0)
    {
        // Counts buttons of the same caption from 0. The number goes down only at a matching
        // caption: with 1, the first Apply is passed over and the second returned. Without a match
        // the exception ends the test.
        for (auto* button : FindFields<CButton>(page)) {
            if (button->text() == QString::fromUtf8(caption) && number-- == 0)
                return *button;
        }
        throw std::invalid_argument(caption);
    }
    // Joined in the order of the page; a box without a choice adds an empty part, so an alarm with
    // nothing known about it reads like its name and two bars.
    static QString GetChoices(const QWidget& page)
    {
        QStringList choices;
        for (const auto* choice : FindFields<CChoiceBox>(page))
            choices.append(choice->currentText());
        return choices.join(u'|');
    }
    Bytes ReadRecord(std::uint8_t index) const
    {
        // Goes to the device's memory and not through the DTM, so it shows what has really
        // arrived, whatever the page believes.
        const auto place = CDeviceMemory::Locate(EDeviceBlock::Positioner, index);
        Bytes record;
        positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(place.first, place.second, record); });
        return record;
    }
    void WriteRecord(std::uint8_t index, const char* fields) const
    {
        const auto place = CDeviceMemory::Locate(EDeviceBlock::Positioner, index);
        positioner.Run([&](CPositionerChannel& channel) {
            channel.device.Set(place.first, place.second, EncodeRecord(fields), true);
        });
    }
    // Must be spelled as the channel notes its requests, slot and index with a slash between:
    // SetFault picks a write by this text and CountWrites counts it.
    static std::string NameWrite(std::uint8_t index)
    {
        const auto place = CDeviceMemory::Locate(EDeviceBlock::Positioner, index);
        return "WriteRequest " + std::to_string(place.first) + "/" + std::to_string(place.second);
    }
    void SetFaultOfWrite(std::uint8_t index) const { SetFault(NameWrite(index), EBusFault::DeviceError); }
    // Since the last time.
    std::vector<std::string> TakeRequests() const
    {
        std::vector<std::string> requests;
        // Hands the list over and leaves an empty one, so a test calls this before an action to
        // forget the reads that came earlier.
        positioner.Run([&](CPositionerChannel& channel) { requests = std::exchange(channel.requests, {}); });
        return requests;
    }
    std::ptrdiff_t CountWrites(std::uint8_t index) const
    {
        // Takes the whole list along, so the requests cannot be looked at again after counting.
        return std::ranges::count(TakeRequests(), NameWrite(index));
    }
};

// One record for the settings of one alarm at a time; which alarm is in it depends on what was
// last asked for by command.
constexpr std::uint8_t AlarmSettingsRecord = 159;

TEST_F(AlarmPagesThreads, ChangeADiagnosticAlarm)
{
    constexpr std::uint8_t Limits = 204;
    constexpr std::uint8_t LowerLifetime = 208;
    // The lifetime is spread over two records: 12030 * 65536 + 1920 is 788400000 fifths of a
    // second, or 1825 days, shown as 5.00 years. Other limits are hundredths, 1000 shown as 10.00,
    // but for the last, where 200 is shown as 200.
    WriteRecord(Limits, "w1000 w2000 w2000 w12030 w58 w200");
    WriteRecord(LowerLifetime, "z22 w1920");
    const QWidget& page = Open(1202).GetPage();
    auto& alarm = *FindFields<CChoiceBox>(page).front();
    const auto limits = FindFields<CEntryBox>(page);
    auto& apply = GetButton(page, "Apply");
    // The boxes of this page stand in the order alarm, category, priority.
    auto& priority = *FindFields<CChoiceBox>(page)[2];
    EXPECT_FALSE(priority.isEnabled()) << "of which alarm";
    Choose(alarm, "EP converter worn");
    EXPECT_FALSE(apply.isEnabled()) << "before it was read";
    GetButton(page, "Read").click();
    ASSERT_TRUE(Waits([&] { return apply.isEnabled(); }));
    EXPECT_TRUE(HasLabel(page, "Read request is successful"));
    QStringList shown;
    for (const auto* limit : limits)
        shown.append(limit->text());
    EXPECT_EQ("10.00 20.00 20.00 5.00 0.58 200", shown.join(u' ').toStdString());

    TakeRequests();
    Type(*limits[0], "5.10");
    // 30 years would be 4730400000 fifths of a second, more than the 4294967295 that two words can
    // hold.
    Type(*limits[3], "30");
    EXPECT_FALSE(apply.isEnabled()) << "it does not fit";
    Type(*limits[3], "4.5");
    Type(*limits[5], "199.6");
    Choose(priority, "High");
    apply.click();
    ASSERT_TRUE(Waits([&] { return apply.isEnabled(); }));
    EXPECT_TRUE(HasLabel(page, "Written"));
    // 4.5 years are 709560000 fifths of a second, or 10827 * 65536 + 1728.
    EXPECT_EQ(EncodeRecord("w510 w2000 w2000 w10827 w58 w200"), ReadRecord(Limits));
    EXPECT_EQ(EncodeRecord("z22 w1728"), ReadRecord(LowerLifetime));
    // The record takes whole numbers here, so 199.6 became 200, and the field shows what the
    // device has and not what was typed.
    EXPECT_EQ(QStringLiteral("200"), limits[5]->text());
    EXPECT_EQ(EncodeRecord("b9 b1 b3 b2 b0"), ReadRecord(AlarmSettingsRecord));
    EXPECT_EQ(1, CountWrites(AlarmSettingsRecord)) << "the whole record at once";

    Choose(alarm, "Friction too high");
    EXPECT_EQ("Friction too high||", GetChoices(page).toStdString()) << "what was read is about another alarm";
    EXPECT_FALSE(apply.isEnabled());
    Choose(alarm, "Select an alarm");
    EXPECT_FALSE(priority.isEnabled());
}

// The device still has the settings of the former alarm in their record.
TEST_F(AlarmPagesThreads, NeverShowTheSettingsOfAnotherAlarm)
{
    // A write to this record makes the device fetch the settings of an alarm. When it fails, the
    // settings record still holds those of the alarm before.
    constexpr std::uint8_t CommandRecord = 164;
    const QWidget& page = Open(1202).GetPage();
    auto& alarm = *FindFields<CChoiceBox>(page).front();
    auto& read = GetButton(page, "Read");
    auto& apply = GetButton(page, "Apply");
    Choose(alarm, "EP converter worn");
    read.click();
    ASSERT_TRUE(Waits([&] { return apply.isEnabled(); }));
    Choose(alarm, "Friction too high");
    SetFaultOfWrite(CommandRecord);
    read.click();
    EXPECT_FALSE(alarm.isEnabled());
    auto& limit = *FindFields<CEntryBox>(page).front();
    // The limits need no command and arrive, while category and priority stay empty because they
    // would be those of EP converter worn.
    EXPECT_TRUE(Waits([&] { return limit.text() == QStringLiteral("100"); }));
    EXPECT_TRUE(Passes([&] { return HasLabel(page, "Not everything could be read: the device does not answer"); }));
    EXPECT_EQ("Friction too high||", GetChoices(page).toStdString());
    EXPECT_FALSE(apply.isEnabled());
    SetFault({}, EBusFault::None);
    read.click();
    EXPECT_TRUE(Passes([&] { return apply.isEnabled(); }, std::chrono::milliseconds(20)));
    EXPECT_EQ("Friction too high|Maintenance Required|Medium", GetChoices(page).toStdString());

    // They come when the user no longer waits for them, because another user interface has asked.
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, AlarmSettingsRecord);
    // This time the command gets through and only reading the settings fails, so the device now
    // holds those of Friction too high.
    SetFault("ReadRequest " + std::to_string(slot) + "/" + std::to_string(index), EBusFault::DeviceError);
    read.click();
    EXPECT_TRUE(Passes([&] { return alarm.isEnabled(); }));
    // The page has moved on to another alarm when the settings of the former one come in. They
    // must not be shown under the new name.
    Choose(alarm, "EP converter worn");
    SetFault({}, EBusFault::None);
    // Stands for the other user interface: the read is requested from the DTM itself, past the
    // page.
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm.As<IParameterAccess>()->ManageEditSession(
            DataSource::Online, LONG(EEditRequest::Read), _bstr_t(u"167").GetBSTR(), answer);
    }));
    // That something does not appear cannot be waited for, so the test lets everything under way
    // come to rest before it looks.
    Settle();
    EXPECT_EQ("EP converter worn||", GetChoices(page).toStdString());
}

TEST_F(AlarmPagesThreads, ChangeOneOutputAlarm)
{
    const QWidget& page = Open(1201).GetPage();
    auto& distance = FindField<CEntryBox>(page, "Distance:");
    ASSERT_TRUE(Waits([&] { return distance.isEnabled(); }));
    auto& time = FindField<CEntryBox>(page, "Time:");
    auto& low = FindField<CEntryBox>(page, "Lo:");
    TakeRequests();
    // Belongs to the second group with its own Apply, and must stay a mere entry while the first
    // group is written.
    Type(low, "12");
    Type(distance, "7.5");
    // No number, so it locks the Apply of its own group and leaves that of the other alone.
    Type(time, "-");
    EXPECT_FALSE(GetButton(page, "Apply").isEnabled());
    EXPECT_TRUE(GetButton(page, "Apply", 1).isEnabled()) << "of another alarm";
    Type(time, "20");
    FindFields<CCheckBox>(page).front()->click();
    Choose(FindField<CChoiceBox>(page, "Category:"), "Failure");
    GetButton(page, "Apply").click();
    // The fields are off while the device is written to and come on again with the outcome, which
    // is what the waits in these tests go by.
    EXPECT_FALSE(distance.isEnabled());
    ASSERT_TRUE(Waits([&] { return distance.isEnabled(); }));
    EXPECT_TRUE(HasLabel(page, "Written"));
    // The outcome is the last label of the page and has to be scrolled to, or the user would not
    // see it.
    EXPECT_FALSE(FindFields<CLabel>(page).back()->visibleRegion().isEmpty())
        << "although the page is higher than the window";
    EXPECT_EQ(EncodeRecord("f7.5"), ReadRecord(111));
    EXPECT_EQ(EncodeRecord("b1 b1 b3 b1 b0"), ReadRecord(AlarmSettingsRecord));
    EXPECT_EQ(1, CountWrites(AlarmSettingsRecord));
    EXPECT_EQ(QStringLiteral("12"), low.text()) << "waits for its own button";
    // The record of the other group's limit is as it was: the 12 was not sent along.
    EXPECT_EQ(EncodeRecord("f0"), ReadRecord(116));
}

// Categories and priorities come only on a command.
TEST_F(AlarmPagesThreads, ChangeLimitsAlsoWhileTheDeviceKeepsTheRestToItself)
{
    // Set before the page opens, so that category and priority are lacking from the first reading
    // on.
    SetFaultOfWrite(164);
    const QWidget& page = Open(1201).GetPage();
    auto& distance = FindField<CEntryBox>(page, "Distance:");
    // The first round types nothing and sees how reading ended; the second writes 7.5 and sees
    // what is said when the rest cannot be read back.
    for (const auto& [limit, outcome] : { std::pair("", "Not everything could be read: the device does not answer"),
             { "7.5", "Written, but not confirmed: the device does not answer" } }) {
        if (*limit != '\0') {
            Type(distance, limit);
            GetButton(page, "Apply").click();
        }
        EXPECT_FALSE(distance.isEnabled());
        ASSERT_TRUE(Passes([&] { return distance.isEnabled(); }));
        EXPECT_TRUE(HasLabel(page, outcome));
    }
    EXPECT_EQ(EncodeRecord("f7.5"), ReadRecord(111));

    // The rest comes while the user goes on.
    auto& time = FindField<CEntryBox>(page, "Time:");
    // An entry in progress: when the settings arrive later, neither its text nor the focus may be
    // lost.
    Type(time, "2");
    auto& category = FindField<CChoiceBox>(page, "Category:");
    EXPECT_FALSE(category.isEnabled()) << "a choice would be lost to what comes";
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Passes([&] { return category.currentText() == QStringLiteral("Maintenance Required"); }));
    EXPECT_EQ("2", time.text().toStdString());
    EXPECT_TRUE(time.hasFocus());
}

// The news of an answer come to the window when the user has entered something else, which the device then refuses.
TEST_F(AlarmPagesThreads, KeepACategoryFromAnOlderAnswer)
{
    const QWidget& page = Open(1201).GetPage();
    auto& category = FindField<CChoiceBox>(page, "Category:");
    ASSERT_TRUE(Waits([&] { return category.isEnabled(); }));
    // With the command failing, the page is left to try again later. That later answer is the one
    // that will come too late.
    SetFaultOfWrite(164);
    control->Click(QStringLiteral("Read"));
    ASSERT_TRUE(Passes([&] { return category.isEnabled(); }));
    SetFault({}, EBusFault::None);
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, AlarmSettingsRecord);
    const std::string read = "ReadRequest " + std::to_string(slot) + "/" + std::to_string(index);
    TakeRequests();
    CClock& clock = control->GetController().GetClock();
    ASSERT_TRUE(Waits([&] {
        // Moving the control's clock on by hand brings the next attempt soon. The loop ends as
        // soon as the read is on the bus.
        clock.Advance(std::chrono::milliseconds(10));
        return std::ranges::count(TakeRequests(), read) > 0;
    }));
    // The window lives in this same thread, so during the sleep the answer can come in but not be
    // handled. It is still waiting when the user makes his choice.
    std::this_thread::sleep_for(std::chrono::milliseconds(100)); // the window is busy
    SetFaultOfWrite(AlarmSettingsRecord);
    Choose(category, "Failure");
    GetButton(page, "Apply").click();
    ASSERT_TRUE(Passes([&] { return category.isEnabled(); }));
    // The choice stays although the write failed and the older answer, with another category, was
    // handled after it.
    EXPECT_EQ("Failure", category.currentText().toStdString());
    EXPECT_TRUE(HasLabel(page, "Not written: 1 of 1 values. The marked fields tell why."));
}

TEST_F(AlarmPagesThreads, TakeNoTemperatureForOneInAnotherUnit)
{
    constexpr std::uint8_t Temperature = 181;
    const QWidget& page = Open(1201).GetPage();
    const auto entries = FindFields<CEntryBox>(page);
    ASSERT_TRUE(Waits([&] { return entries[0]->isEnabled(); }));
    Type(*entries[0], "7.5");
    // Typed in the unit shown at that time; the record written below changes the unit while
    // another page is open.
    Type(*entries[10], "70");
    Open(1500);
    WriteRecord(Temperature, "f24.5 b1");
    Open(1201);
    ASSERT_TRUE(Waits([&] {
        // The degree sign has a literal of its own, because the F would otherwise be read as a
        // further digit of the escape.
        return HasLabel(page,
                   "\xB0"
                   "F")
            && entries[0]->isEnabled();
    }));
    // The 70 is given up for the device's own limit in the new unit, since it would mean another
    // temperature there. The 7.5 has no such unit and is kept.
    EXPECT_EQ("7.5 80.00", (entries[0]->text() + u' ' + entries[10]->text()).toStdString());
}

// Between two writes the device has the one and not the other, and may move the valve.
TEST_F(AlarmPagesThreads, HaveAnOutputAlarmOnOnlyWithItsOwnLimits)
{
    const QWidget& page = Open(1201).GetPage();
    auto& distance = FindField<CEntryBox>(page, "Distance:");
    ASSERT_TRUE(Waits([&] { return distance.isEnabled(); }));
    const auto apply = [&](const char* limit, const char* action) {
        TakeRequests();
        // Flips the switch, so the first call turns the alarm on and the second turns it off.
        FindFields<CCheckBox>(page).front()->click();
        Type(distance, limit);
        Choose(FindField<CChoiceBox>(page, "Valve Action:"), action);
        GetButton(page, "Apply").click();
        EXPECT_TRUE(Waits([&] { return distance.isEnabled(); }));
        // Requests other than these three writes leave no trace in the text, so reads in between
        // do not disturb the comparison.
        std::string order;
        for (const std::string& request : TakeRequests())
            order += request == NameWrite(110) ? "on/off "
                : request == NameWrite(111)    ? "limit "
                : request == NameWrite(114)    ? "action "
                                               : "";
        return order;
    };
    // Switching on comes last, when limit and action are already in the device; switching off
    // comes first, before they change. The alarm is thus never on with half of its new values.
    EXPECT_EQ("limit action on/off ", apply("7.5", "Action 2 of the device"));
    EXPECT_EQ("on/off action limit ", apply("9", "None"));
}

// The device would act, or raise an alarm, by a limit that nobody wants.
TEST_F(AlarmPagesThreads, SwitchNoAlarmOnWhoseLimitWasNotTaken)
{
    const QWidget& output = Open(1201).GetPage();
    auto& distance = FindField<CEntryBox>(output, "Distance:");
    auto& isOn = *FindFields<CCheckBox>(output).front();
    ASSERT_TRUE(Waits([&] { return distance.isEnabled(); }));
    isOn.click();
    Type(distance, "7.5");
    Choose(FindField<CChoiceBox>(output, "Valve Action:"), "Action 2 of the device");
    for (const EBusFault fault : { EBusFault::DeviceError, EBusFault::None }) {
        // In the first round only the write of the limit fails, yet all 3 values count as not
        // written: action and switch are held back because of it. In the second the same entries
        // are applied again, without typing.
        SetFault(NameWrite(111), fault);
        const bool isTaken = fault == EBusFault::None;
        GetButton(output, "Apply").click();
        ASSERT_TRUE(Passes([&] { return distance.isEnabled(); }));
        EXPECT_TRUE(HasLabel(output, isTaken ? "Written" : "Not written: 3 of 3 values. The marked fields tell why."));
        // The page keeps what the user wants, even while the device still has the alarm off.
        EXPECT_TRUE(isOn.isChecked());
        EXPECT_EQ(EncodeRecord(isTaken ? "b1" : "b0"), ReadRecord(110)) << "whether it is on";
        EXPECT_EQ(EncodeRecord(isTaken ? "b2" : "b0"), ReadRecord(114)) << "what the valve does then";
    }

    const QWidget& diagnostic = Open(1202).GetPage();
    Choose(*FindFields<CChoiceBox>(diagnostic).front(), "EP converter worn");
    GetButton(diagnostic, "Read").click();
    auto& apply = GetButton(diagnostic, "Apply");
    ASSERT_TRUE(Passes([&] { return apply.isEnabled(); }));
    // Flips the switch, changes a limit and tells whether the alarm is on in the device
    // afterwards, which is the second byte of the settings record.
    const auto change = [&](const char* limit) {
        FindFields<CCheckBox>(diagnostic).front()->click();
        Type(*FindFields<CEntryBox>(diagnostic).front(), limit);
        apply.click();
        Settle();
        return ReadRecord(AlarmSettingsRecord).at(1) != 0;
    };
    // The alarm was on, so the first change turns it off, with no fault set. Only then can the
    // second try to turn it on while its limit is refused.
    EXPECT_FALSE(change("5"));
    ASSERT_TRUE(Passes([&] { return apply.isEnabled(); }));
    SetFault(NameWrite(204), EBusFault::DeviceError);
    EXPECT_FALSE(change("6"));
}

TEST_F(AlarmPagesThreads, HaveRoomForTheLimitsOfEveryAlarm)
{
    for (const auto& [language, read, alarms] :
        { std::tuple { 1033, "Read", "Active Alarms:" }, { 1031, "Lesen", "Alarme:" } }) {
        Speak(language);
        QWidget& page = Open(1202).GetPage();
        // The label in the new language shows that the page has changed over; flaws looked for
        // earlier would be those of the old texts.
        ASSERT_TRUE(Waits([&] { return HasLabel(page, alarms); }));
        auto& alarm = *FindFields<CChoiceBox>(page).front();
        QStringList flaws;
        // Entry 0 is no alarm but the request to select one. Each Down goes on to the next alarm,
        // and the page is examined again with its limits.
        for (int i = 1; i < alarm.count(); ++i) {
            QTest::keyClick(&alarm, Qt::Key_Down);
            flaws += FindPageFlaws(page);
        }
        // The same flaw tends to turn up with many alarms and is reported once.
        flaws.removeDuplicates();
        EXPECT_TRUE(flaws.isEmpty()) << flaws.join(u'\n').toStdString();
        Choose(alarm, language == 1033 ? "EP converter worn" : "EP-Wandler verschlissen");
        GetButton(page, read).click();
        EXPECT_TRUE(Waits([&] { return FindFields<CEntryBox>(page).front()->isEnabled(); }));
        ::SavePicture(page, QStringLiteral("page1202-%1").arg(QString::fromLatin1(read)));
    }
}

// What the device has not taken must not look as if it had.
TEST_F(AlarmPagesThreads, TellWhatWasNotWritten)
{
    const QWidget& page = Open(1201).GetPage();
    auto& category = FindField<CChoiceBox>(page, "Category:");
    ASSERT_TRUE(Waits([&] { return category.isEnabled(); }));
    // Stays set to the end of the test, so that each Apply below meets it.
    SetFaultOfWrite(AlarmSettingsRecord);
    Choose(category, "Failure");
    GetButton(page, "Apply").click();
    ASSERT_TRUE(Waits([&] { return category.isEnabled(); }));
    EXPECT_TRUE(HasLabel(page, "Not written: 1 of 1 values. The marked fields tell why."));
    EXPECT_EQ(QStringLiteral("Failure"), category.currentText());

    // Also when he looks at something else meanwhile.
    GetButton(page, "Apply").click();
    Open(1500);
    // The condition is never met, so this serves events for the full 100 ms and returns false. The
    // write comes to its end while its page is out of sight.
    EXPECT_FALSE(ServeUntil([] { return false; }, 100));
    Open(1201);
    ASSERT_TRUE(Waits([&] { return category.isEnabled(); }));
    EXPECT_TRUE(HasLabel(page, "Not written: 1 of 1 values. The marked fields tell why."));

    // The device reports this alarm, although it is off here.
    Type(FindField<CEntryBox>(page, "Lo:"), "12");
    // Two values are due although one was typed: the limit, which the device takes, and the
    // reporting of the alarm, which goes to the failing record.
    GetButton(page, "Apply", 1).click();
    ASSERT_TRUE(Waits([&] { return category.isEnabled(); }));
    EXPECT_TRUE(HasLabel(page, "Not written: 1 of 2 values. The marked fields tell why."));

    const QWidget& diagnostic = Open(1202).GetPage();
    Choose(*FindFields<CChoiceBox>(diagnostic).front(), "EP converter worn");
    GetButton(diagnostic, "Read").click();
    auto& apply = GetButton(diagnostic, "Apply");
    ASSERT_TRUE(Waits([&] { return apply.isEnabled(); }));
    // The second box is the category, after that for the alarm.
    Choose(*FindFields<CChoiceBox>(diagnostic)[1], "Check Function");
    apply.click();
    ASSERT_TRUE(Waits([&] { return apply.isEnabled(); }));
    EXPECT_TRUE(HasLabel(diagnostic, "Not written: 1 of 1 values. The marked fields tell why."));
}

// Neither a lost answer to a write nor silence after a failed one tells more than is known.
TEST_F(AlarmPagesThreads, TellWhatBecameOfAWriteOnABadBus)
{
    constexpr char NotWritten[] = "Not written: 1 of 1 values. The marked fields tell why.";
    const QWidget& enabling = Open(1203).GetPage();
    ASSERT_TRUE(Passes([&] { return CanClick("Apply"); }));
    FindFields<CCheckBox>(enabling)[1]->click();
    // Reads fail while writes get through: the change is made, but the page cannot read it back
    // and must say so until the bus works again.
    SetFault("ReadRequest", EBusFault::DeviceError);
    EXPECT_TRUE(control->Click(QStringLiteral("Apply")));
    EXPECT_TRUE(Passes([&] { return HasLabel(enabling, "Written, but not confirmed: the device does not answer"); }));
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Passes([&] { return CanClick("Apply"); }));
    EXPECT_TRUE(HasLabel(enabling, "Written"));
    FindFields<CCheckBox>(enabling)[0]->click();
    constexpr char NotTaken[] = "The device has not taken the marked alarms";
    // The first text is expected while the fault lasts, the second once the device can be read.
    // With DeviceError nothing was taken and the text stays; with AnswersAndRefuses the page
    // learns only by reading that the write had worked.
    for (const auto& [fault, before, after] : { std::tuple { EBusFault::DeviceError, NotTaken, NotTaken },
             { EBusFault::AnswersAndRefuses, "The device has not confirmed the marked alarms", "Written" } }) {
        SetFault({}, fault);
        EXPECT_TRUE(control->Click(QStringLiteral("Apply")));
        // Read can be clicked when the attempt is over; Apply further down, when the device has
        // been read again.
        EXPECT_TRUE(Passes([&] { return CanClick("Read"); }));
        EXPECT_TRUE(HasLabel(enabling, before));
        SetFault({}, EBusFault::None);
        EXPECT_TRUE(Passes([&] { return CanClick("Apply"); }));
        EXPECT_TRUE(HasLabel(enabling, after));
    }

    const QWidget& diagnostic = Open(1202).GetPage();
    Choose(*FindFields<CChoiceBox>(diagnostic).front(), "EP converter worn");
    GetButton(diagnostic, "Read").click();
    ASSERT_TRUE(Passes([&] { return GetButton(diagnostic, "Apply").isEnabled(); }));
    Type(*FindFields<CEntryBox>(diagnostic)[3], "4.5"); // two parameters
    SetFault({}, EBusFault::DeviceError);
    GetButton(diagnostic, "Apply").click();
    // One field is one value to the user, so it counts as 1 even though it is spread over two
    // records.
    EXPECT_TRUE(Passes([&] { return HasLabel(diagnostic, NotWritten); }));
    SetFault({}, EBusFault::None);

    const QWidget& output = Open(1201).GetPage();
    auto& category = FindField<CChoiceBox>(output, "Category:");
    ASSERT_TRUE(Passes([&] { return category.isEnabled(); }));
    // Applies under a fault that meets all requests, then clears it and reads the outcome a second
    // time, when the page has been able to ask the device.
    const auto applyOnBadBus = [&](EBusFault fault, const char* before, const char* after) {
        SetFault({}, fault);
        GetButton(output, "Apply").click();
        EXPECT_TRUE(Passes([&] { return HasLabel(output, before); }));
        SetFault({}, EBusFault::None);
        EXPECT_TRUE(Passes([&] { return category.isEnabled(); }));
        // Waits for the text and the button together, as the message may change once more when
        // reading back is done.
        EXPECT_TRUE(Passes([&] { return CanClick("Read") && HasLabel(output, after); }));
    };
    FindFields<CCheckBox>(output).front()->click(); // as the device reports it
    // The device takes the limit, but its answer gets lost, so the page cannot tell at once
    // whether it did.
    SetFault(NameWrite(111), EBusFault::AnswerLost);
    Type(FindField<CEntryBox>(output, "Distance:"), "7.5");
    // The device has the limit, but nobody knew when it was the turn of the switch.
    for (const char* outcome : { "Not written: 2 of 3 values. The marked fields tell why.", "Written" }) {
        // The first Apply holds back switch and action, 2 of 3, because the limit is in doubt. By
        // the second the page has read the 7.5 from the device, and the rest can follow although
        // the fault is still set.
        GetButton(output, "Apply").click();
        ASSERT_TRUE(Passes([&] { return category.isEnabled(); }));
        EXPECT_TRUE(HasLabel(output, outcome));
    }
    Choose(category, "Failure");
    // The same choice is applied under both faults: refused outright it stays not written, while a
    // write that merely lacks its confirmation turns out as written.
    applyOnBadBus(EBusFault::DeviceError, NotWritten, NotWritten);
    applyOnBadBus(EBusFault::AnswersAndRefuses, "Not confirmed: 1 of 1 values. The marked fields tell why.", "Written");
}

}
