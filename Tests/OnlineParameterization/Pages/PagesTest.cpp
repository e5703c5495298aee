/*
 * Tests whole pages as the user meets them: opened by number in a control, filled from a simulated
 * positioner and operated through their labels, entries and buttons. A test usually opens a page,
 * waits until it is usable, changes something and compares the page with what the positioner holds
 * or was asked. Faults and a slower bus bring about lost, refused and late answers, and the
 * controller's clock is advanced by hand to reach the time limits. Several tests keep references
 * to a page and its fields while another page is open, and so rely on pages living on after they
 * are left.
 */
#include "DTM/Foundation/TimeLimits.h"
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "UIFramework/Display/SharedIcon.h"

namespace {

using PagesThreads = OpenedPages;

TEST_F(PagesThreads, HaveNoFlawsInAnyLanguage)
{
    Open(1506);
    for (const auto& [language, name, alarms] :
        { std::tuple { 1033, "en", "Active Alarms:" }, { 1031, "de", "Alarme:" } }) {
        Speak(language);
        const auto& page = Open(1506).GetPage();
        EXPECT_TRUE(Waits([&] { return HasLabel(page, alarms); })) << "open pages change with it";
        // 1506 comes last, so it is the page in the picture of the whole control, and it is open
        // when the next round changes the language.
        for (const std::int32_t viewId :
            { 1201, 1300, 1301, 1302, 1304, 1305, 1307, 1400, 1500, 1501, 1505, 1600, 1601, 1506 }) {
            auto& view = Open(viewId);
            // Flaws are looked for only when the values are there, since an entry without its
            // value says little about whether the text fits.
            EXPECT_TRUE(Waits([&] { return IsUsable(view.GetPage()); })) << viewId;
            const QStringList flaws = FindPageFlaws(view.GetPage());
            EXPECT_TRUE(flaws.isEmpty()) << viewId << " " << name << "\n" << flaws.join(u'\n').toStdString();
            // findChildren also returns hidden fields, so their tool tips are checked as well.
            for (const auto* field : view.GetPage().findChildren<QWidget*>())
                EXPECT_FALSE(field->toolTip().contains(QStringLiteral("##"))) << field->toolTip().toStdString();
            ::SavePicture(view.GetPage(), QStringLiteral("page%1-%2").arg(viewId).arg(QString::fromLatin1(name)));
        }
        control->SavePicture(name);
    }
}

TEST_F(PagesThreads, AreFoundInTheMenuAboveThem)
{
    // Compared as a whole: one more page that the menu does not lead to fails the test, and so
    // does the disappearance of this known exception.
    EXPECT_EQ("Automatic Calibration Settings", FindPagesOffTheWay()) << "whose button says Modify Settings";
}

TEST_F(PagesThreads, KnowTheModeAlsoWhenTheUserLeafsThroughThem)
{
    Settle();
    for (int i = 0; i < 10; ++i) {
        const auto& page = Open(i % 2 == 0 ? 1500 : 1501).GetPage();
        const auto labels = FindFields<CLabel>(page);
        // There is no waiting here on purpose. The mode must be on the page as soon as it opens,
        // and not pale, although the user came from another page only a second ago.
        const auto service = std::ranges::find(labels, QStringLiteral("SRV"), &CLabel::text);
        // Has to end the test, because the iterator is dereferenced next.
        ASSERT_NE(labels.end(), service);
        EXPECT_EQ(nullptr, (*service)->graphicsEffect()) << "old on page " << i;
        Settle();
        control->GetController().GetClock().Advance(std::chrono::seconds(1));
    }
}

TEST_F(PagesThreads, SayInWordsThatFitWhenTheFrameForbidsFiles)
{
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrivateDialogEnabled(VARIANT_FALSE, answer); }));
    // The refusal reaches the controller some time after the call has returned; a click before
    // that could still open a dialog.
    ASSERT_TRUE(Waits([&] { return !control->GetController().IsPrivateDialogEnabled(); }));
    for (const auto& [language, load, text] :
        { std::tuple { 1033, "Load", "private dialogs" }, { 1031, "Laden", "eigene Dialoge" } }) {
        Speak(language);
        for (std::int32_t viewId = 1301; viewId <= 1306; ++viewId) {
            const auto& page = Open(viewId).GetPage();
            ASSERT_TRUE(Waits([&] { return control->Click(QString::fromLatin1(load)); })) << viewId;
            EXPECT_TRUE(control->Shows(QString::fromLatin1(text))) << viewId;
            // Looked for after the click, so that the message itself is measured too.
            EXPECT_EQ("", FindPageFlaws(page).join(u'\n').toStdString()) << viewId;
        }
    }
}

TEST_F(PagesThreads, ChangeWhatTheDeviceHolds)
{
    const auto deadVolume = CDeviceMemory::Locate(EDeviceBlock::Positioner, 169);
    // 0x3E000000 is the float 2^-3. Writing back the two digits on the page would change these
    // bytes, which is how the test notices a value that was written without having been edited.
    const Bytes exact { 0x3E, 0, 0, 0 }; // 0.125, of which the page shows two digits
    positioner.Run(
        [&](CPositionerChannel& channel) { channel.device.Set(deadVolume.first, deadVolume.second, exact, true); });
    auto& view = Open(1506);
    const QWidget& page = view.GetPage();
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    auto& model = FindField<CEntryBox>(page, "Model Number:");
    auto& lower = FindField<CEntryBox>(page, "Spring Range Lower:");
    auto& upper = FindField<CEntryBox>(page, "Spring Range Upper:");

    Type(upper, "2.4");
    Type(lower, "3");
    // The lower end, 3, lies above the upper end, 2.4, so the pair cannot be applied. With 0.8 it
    // can.
    EXPECT_FALSE(CanClick("Apply"));
    Type(lower, "0.8");
    Type(model, "A-2040");
    control->SavePicture("changed");
    control->Click(QStringLiteral("Apply"));
    // Locked as soon as Apply is clicked, so nothing can be typed while the values are on their
    // way.
    EXPECT_FALSE(model.isEnabled());
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    EXPECT_EQ(QStringLiteral("A-2040"), model.text());
    EXPECT_TRUE(HasLabel(page, "Written"));
    Bytes record;
    positioner.Run(
        [&](CPositionerChannel& channel) { channel.device.Read(deadVolume.first, deadVolume.second, record); });
    EXPECT_EQ(exact, record) << "what the user has left alone stays";

    // Another look at the device, and not at what was entered.
    Open(1500);
    Open(1506);
    // The same field as before, now locked until the page has read the device again.
    EXPECT_FALSE(model.isEnabled());
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    EXPECT_EQ("A-2040 0.80 2.40", (model.text() + u' ' + lower.text() + u' ' + upper.text()).toStdString());

    // Somebody else has changed a value that the user takes for the one he wants.
    positioner.Run([&](CPositionerChannel& channel) {
        // 0x3F000000 is 0.5, while the page still shows the value it read before.
        channel.device.Set(deadVolume.first, deadVolume.second, { 0x3F, 0, 0, 0 }, true);
    });
    control->Click(QStringLiteral("Apply"));
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    // No entry differs from what was read, so Apply writes nothing, but it reads again and brings
    // the 0.50 to the page.
    EXPECT_TRUE(HasLabel(page, "Nothing was changed"));
    EXPECT_EQ("0.50", FindField<CEntryBox>(page, "Dead Volume:").text().toStdString());
}

TEST_F(PagesThreads, KeepWhatTheDeviceHasNotTaken)
{
    auto& view = Open(1506);
    const QWidget& page = view.GetPage();
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    auto& model = FindField<CEntryBox>(page, "Model Number:");
    const QString before = model.text();
    SetFault("WriteRequest", EBusFault::DeviceError);
    Type(model, "B-1");
    control->Click(QStringLiteral("Apply"));
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    // Only the values that the user has changed are counted, not all those on the page.
    EXPECT_TRUE(HasLabel(page, "Not written: 1 of 1 values. The marked fields tell why."));
    control->SavePicture("not-taken");

    // It stays, marked, while the user looks at something else.
    Open(1500);
    Open(1506);
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    EXPECT_EQ(QStringLiteral("B-1"), model.text());
    EXPECT_TRUE(model.IsRejected());
    EXPECT_EQ(std::int32_t(EDataState::Error), view.GetState());
    // Read gives up the entry: the device's value returns and the error state goes with the mark.
    control->Click(QStringLiteral("Read"));
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    EXPECT_EQ(before, model.text());
    EXPECT_EQ(0, view.GetState());
}

TEST_F(PagesThreads, GoOnWithTheEntriesOnceTheDeviceAnswersAgain)
{
    auto& view = Open(1506);
    const QWidget& page = view.GetPage();
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    auto& model = FindField<CEntryBox>(page, "Model Number:");
    // Applies one entry while the bus fails, checks what the page says during the failure, then
    // ends the fault and expects the page to recover without a click and with the entry still in
    // its field.
    const auto applyDuring = [&](EBusFault fault, const char* text, const char* outcome, const char* reason) {
        Type(model, text);
        SetFault({}, fault);
        control->Click(QStringLiteral("Apply"));
        // Old values and a Read button that can be clicked are the sign that the page has noticed
        // the silence.
        EXPECT_TRUE(Passes([&] { return view.IsOld() && CanClick("Read"); }));
        EXPECT_FALSE(IsUsable(page));
        QStringList reasons;
        for (const auto* sign : FindFields<CSharedIcon>(page)) {
            if (!sign->toolTip().isEmpty())
                reasons.append(sign->toolTip());
        }
        // The reasons of all marked fields are joined, so a second mark would show as a longer
        // text with a bar in it.
        EXPECT_EQ(reason, reasons.join(u'|').toStdString()) << "no other field is marked";
        EXPECT_TRUE(HasLabel(page, outcome));
        control->SavePicture("silent");
        SetFault({}, EBusFault::None);
        EXPECT_TRUE(Passes([&] { return IsUsable(page); }));
        EXPECT_EQ(text, model.text().toStdString());
    };
    constexpr char NotWritten[] = "Not written: 1 of 1 values. The marked fields tell why.";
    applyDuring(EBusFault::DeviceError, "B-1", NotWritten, "The device has not taken this value");
    EXPECT_TRUE(HasLabel(page, NotWritten));
    // The device still has the former value, so the entry can be sent again.
    EXPECT_TRUE(CanClick("Apply"));
    // The device has it, and nobody knows.
    applyDuring(EBusFault::AnswersAndRefuses, "B-2", "Not confirmed: 1 of 1 values. The marked fields tell why.",
        "The device has not confirmed this value");
    // The page has found B-2 in the device when reading again, which settles what the missing
    // confirmation had left open.
    EXPECT_TRUE(HasLabel(page, "Written"));

    // One value alone is lost for a while.
    Type(model, "B-3");
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 169);
    // Names one single request, so all other values of the page still arrive.
    const std::string read = "ReadRequest " + std::to_string(slot) + "/" + std::to_string(index);
    SetFault(read, EBusFault::DeviceError);
    Open(1500);
    Open(1506);
    EXPECT_TRUE(Passes([&] { return CanClick("Read"); }));
    // One missing value does not make the others old, but it is enough to keep the page from being
    // usable.
    EXPECT_FALSE(view.IsOld() || IsUsable(page));
    std::ptrdiff_t count = 0;
    // Emptied so that only the questions of the period measured below are counted.
    positioner.Run([](CPositionerChannel& channel) { channel.requests.clear(); });
    const auto end = control->GetController().GetClock().GetElapsed() + 24 * TimeLimit::Telegram;
    EXPECT_TRUE(
        Passes([&] { return control->GetController().GetClock().GetElapsed() > end; }, std::chrono::seconds(1)));
    positioner.Run([&](CPositionerChannel& channel) { count = std::ranges::count(channel.requests, read); });
    // Between 5 and 11 questions in 24 telegram times, which is less than one in every two.
    EXPECT_TRUE(count > 4 && count < 12) << count << ": it never gives up, and leaves the bus to others";
    SetFault({}, EBusFault::None);
    EXPECT_TRUE(Passes([&] { return IsUsable(page); }));
    EXPECT_EQ("B-3", model.text().toStdString());
    // The complaint has to go once the missing value has come.
    EXPECT_FALSE(HasLabel(page, "Not everything could be read: the device does not answer"));
}

// Nothing comes until the second question, then all but the first value.
TEST_F(PagesThreads, AskAgainForTheTelegramThatHeldUpTheOthers)
{
    const auto [slot, index] = CDeviceMemory::Locate(EDeviceBlock::Positioner, 169);
    SetFault("ReadRequest " + std::to_string(slot) + "/" + std::to_string(index), EBusFault::DeviceError);
    positioner.Run([](CPositionerChannel& channel) { channel.faultCount = 1; });
    SetBusTime(std::chrono::milliseconds(500));
    const QWidget& page = Open(1506).GetPage();
    CClock& clock = control->GetController().GetClock();
    clock.Advance(std::chrono::milliseconds(100));
    clock.Advance(std::chrono::seconds(3));
    // Without the delay, Settle brings in the answers that were still under way. The page stays
    // locked, since the first value is not among them.
    SetBusTime({});
    Settle();
    EXPECT_FALSE(IsUsable(page));
    clock.Advance(std::chrono::seconds(3));
    // A value that has been asked for again is only late, so the page must not complain yet.
    EXPECT_FALSE(HasLabel(page, "Not everything could be read: the device does not answer"));
    Settle();
    EXPECT_TRUE(IsUsable(page));
}

TEST_F(PagesThreads, TellOfAFailureThatCameWhileTheUserWasElsewhere)
{
    const QWidget& page = Open(1506).GetPage();
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    auto& model = FindField<CEntryBox>(page, "Model Number:");
    SetFault("WriteRequest", EBusFault::DeviceError);
    Type(model, "B-1");
    control->Click(QStringLiteral("Apply"));
    // Left without waiting for the answer, so the refusal arrives while the other page is shown.
    Open(1500);
    // The condition is never true. The call only keeps things running long enough for the failure
    // to come in, and false is its expected result.
    EXPECT_FALSE(ServeUntil([] { return false; }, 300));
    Open(1506);
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    EXPECT_TRUE(HasLabel(page, "Not written: 1 of 1 values. The marked fields tell why."));
    EXPECT_TRUE(model.IsRejected());
    EXPECT_EQ("B-1", model.text().toStdString());
}

TEST_F(PagesThreads, WaitForATransferThatThePageHasNotSeenBeginOrEnd)
{
    // Slow enough for the transfers to last through all the checks up to the line that sets the
    // time back to 0.
    SetBusTime(std::chrono::milliseconds(10));
    const QWidget& alarm = Open(1201).GetPage(); // has not read everything yet
    const auto transfers = dtm.As<IDtmOnlineParameter>();
    // Kept by name because the same identifier is needed again to cancel this transfer.
    const _bstr_t waiting = u"8";
    for (const _bstr_t& id : { _bstr_t(u"7"), waiting })
        EXPECT_TRUE(IsAccepted(
            [&](VARIANT_BOOL* answer) { return transfers->DownloadRequest(id.GetBSTR(), nullptr, answer); }));
    constexpr char Advice[] = "Wait until the transfer has ended";
    EXPECT_TRUE(Waits([&] { return HasLabel(alarm, Advice); }));
    const auto stays = [&](const QWidget& page) {
        // Twice the time of silence, after which a page might take a quiet transfer for one that
        // has ended.
        control->GetController().GetClock().Advance(2 * TimeLimit::Silence);
        return HasLabel(page, Advice);
    };
    EXPECT_TRUE(stays(alarm));
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return transfers->CancelAction(waiting.GetBSTR(), answer); }));
    EXPECT_FALSE(ServeUntil([] { return false; }, 100));
    EXPECT_TRUE(stays(alarm)) << "the other one goes on";
    // This page and the next are opened in the middle of the transfer, so they cannot have been
    // told of its beginning.
    EXPECT_TRUE(stays(Open(1203).GetPage()));
    const QWidget& valve = Open(1507).GetPage();
    EXPECT_TRUE(stays(valve) && !IsUsable(valve));
    SetBusTime(std::chrono::milliseconds(0));
    EXPECT_TRUE(Passes([&] { return IsUsable(valve); }));
    // The transfer ended while this page was not shown. It has to find that out when it is opened
    // again.
    Open(1201);
    EXPECT_TRUE(Passes([&] { return IsUsable(alarm); }));
    EXPECT_FALSE(HasLabel(alarm, Advice));
}

TEST_F(PagesThreads, ShowWhatATransferHasWritten)
{
    const QWidget& page = Open(1506).GetPage();
    ASSERT_TRUE(Waits([&] { return IsUsable(page); }));
    auto& model = FindField<CEntryBox>(page, "Model Number:");
    auto& maker = FindField<CEntryBox>(page, "Manufacturer:");
    // An entry that has not been applied, in a field other than the one the transfer changes.
    Type(maker, "Another");
    constexpr LONG ModelNumber = 67;
    const auto access = dtm.As<IParameterAccess>();
    _variant_t refusal;
    // Goes into the offline data and not to the device. Only the download that follows the
    // accepted edits carries it there.
    access->SetEngineeringValue(DataSource::Offline, ModelNumber, _bstr_t(u"D-5").GetBSTR(), &refusal);
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return access->ManageEditSession(DataSource::Offline, LONG(EEditRequest::AcceptEdits), nullptr, answer);
    }));
    const _bstr_t id = u"7";
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm.As<IDtmOnlineParameter>()->DownloadRequest(id.GetBSTR(), nullptr, answer);
    }));
    // Waited for first, so that the next line looks at the page after the transfer has been
    // noticed.
    EXPECT_TRUE(Waits([&] { return !CanClick("Apply"); }));
    EXPECT_TRUE(Waits([&] { return IsUsable(page) && model.text() == QStringLiteral("D-5"); }));
    EXPECT_EQ(QStringLiteral("Another"), maker.text()) << "the user's own entry stays";
    // The user's entry still differs from the device, so there is something left to apply.
    EXPECT_TRUE(CanClick("Apply"));
}

TEST_F(PagesThreads, LeaveTheBusAloneWhileNobodyLooks)
{
    Open(1509);
    const auto countRequests = [&] {
        std::size_t count = 0;
        // Takes the list and leaves an empty one, so each count covers only the time since the
        // last.
        positioner.Run([&](CPositionerChannel& channel) { count = std::exchange(channel.requests, {}).size(); });
        return count;
    };
    const auto runClock = [&] {
        control->GetController().GetClock().Advance(std::chrono::seconds(10));
        Settle();
        return countRequests();
    };
    EXPECT_LT(0U, runClock());
    runClock(); // what was asked is answered
    control->GetWindow().hide();
    // Requests already under way may still arrive, so rounds of 10 s are repeated until one is
    // empty. The four rounds after it must be empty too.
    EXPECT_TRUE(Waits([&] { return runClock() == 0; })) << "but for what was on its way already";
    for (int i = 0; i < 4; ++i)
        EXPECT_EQ(0U, runClock()) << "nor once in a while";
    control->GetWindow().show();
    EXPECT_TRUE(Waits([&] { return countRequests() > 0; }));
}

// The next page would wait for all that the former one has asked.
TEST_F(PagesThreads, TakeTheirQuestionsBackWhenTheyAreLeft)
{
    const auto countReads = [&] {
        std::ptrdiff_t count = 0;
        positioner.Run([&](CPositionerChannel& channel) {
            // Counts reads in slot 2 only and empties the whole list, so requests of other kinds
            // do not blur the figure.
            count = std::ranges::count_if(std::exchange(channel.requests, {}),
                [](const std::string& request) { return request.starts_with("ReadRequest 2/"); });
        });
        return count;
    };
    Open(1506);
    SetBusTime(std::chrono::milliseconds(200)); // the next page may take a while to open
    // Throws away the requests made while the page opened.
    countReads();
    control->GetController().GetClock().Advance(std::chrono::seconds(1));
    // Makes sure that the page has begun to ask. Otherwise a small count at the end would prove
    // nothing.
    ASSERT_TRUE(Waits([&] { return countReads() > 0; }));
    Open(1500);
    SetBusTime({});
    Settle();
    // With the delay gone, every question still waiting would have reached the device by now.
    // Those of the page that was left must be missing.
    EXPECT_GT(10, countReads()) << "of some twenty";
}

TEST_F(PagesThreads, LetTheUserReadAgainWhatTheBusHasLost)
{
    SetFault("ReadRequest", EBusFault::DeviceError);
    const QWidget& page = Open(1506).GetPage();
    CClock& clock = control->GetController().GetClock();
    clock.Advance(std::chrono::seconds(1));
    // One second is too soon to call the device silent, so the page still waits for its own
    // questions.
    EXPECT_FALSE(CanClick("Read"));
    clock.Advance(TimeLimit::Silence);
    EXPECT_TRUE(CanClick("Read"));
    EXPECT_FALSE(IsUsable(page));
    EXPECT_FALSE(CanClick("Apply"));
    SetFault({}, EBusFault::None);
    control->Click(QStringLiteral("Read"));
    EXPECT_TRUE(Passes([&] { return IsUsable(page); }));
}

}
