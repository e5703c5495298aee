/*
 * Tests the offline parameterization control with a hosted DTM: what the user enters must be in
 * the stored data after Apply or OK, and nothing besides. The fixture opens the control and works
 * it as a user does, by menu, buttons and keys, while its static helpers go past the control and
 * ask the DTM for its offline values. A test usually enters something on a page, presses a button
 * and compares what the DTM then holds. Some put a CRefusingDtm in between, start a transfer, or
 * save and reopen the project, to see which entries last and what the control says meanwhile.
 */
#include "OfflineParameterization/UICtrl.h"
#include "Tests/OfflineParameterization/RefusingDtm.h"
#include "Tests/OnlineParameterization/OpenedControl.h"
#include "UIFramework/Widgets/ChoiceBox.h"

#include <gmock/gmock.h>

namespace {

// An unscoped enumeration, so that its names convert to the LONG which the DTM's interface and the
// helpers below take as parameter number.
enum EParameter : std::uint32_t {
    ActuatorSerialNumber = 67,
    CutOffLow = 73,
    CutOffHigh = 74,
    TravelLimitLow = 78,
    StrokeLength = 216,
    StrokeLengthUnit = 217,
    SpringUpper = 226
};

class StoredPagesThreads : public DtmWithControl {
protected:
    void SetUp() override
    {
        // The control opens on what the base class has set up. Events left over from opening are
        // handled before the test takes its first step.
        DtmWithControl::SetUp();
        DtmWithControl::Open();
        QApplication::processEvents();
    }
    // Also called by a test itself when it needs a second control beside that of the fixture.
    ComPtr<CFdtActiveXImpl> MakeControl() const override { return MakeObject<Offline::CUICtrl>(); }

    // Hides the inherited Open, which starts the control; that one has to be called as
    // DtmWithControl::Open. It selects the view through the navigation area and returns the page
    // of the view that is then active, which after a failed selection is not the one asked for.
    QWidget& Open(std::int32_t viewId) const
    {
        CUIController& controller = control->GetController();
        EXPECT_TRUE(controller.GetNavigationArea()->SelectView(viewId)) << viewId;
        EXPECT_EQ(viewId, controller.GetActiveViewId());
        return controller.GetView(controller.GetActiveViewId())->GetPage();
    }
    void Press(const char* caption) const { EXPECT_TRUE(control->Click(QString::fromLatin1(caption))) << caption; }
    static void Choose(CChoiceBox& choice, int index)
    {
        // Home makes the count independent of the former choice: index 2 is Home, Down, Down.
        QTest::keyClick(&choice, Qt::Key_Home);
        for (int step = 0; step < index; ++step)
            QTest::keyClick(&choice, Qt::Key_Down);
    }

    // Looks through the calls the frame has noted so far, so older ones must be cleared before the
    // click in question. A test that expects no request waits the whole time, hence the short 200
    // it gives there and 10000 where the request must come.
    bool AsksToClose(std::uint32_t longestWait) const
    {
        const auto isAsked = [](const std::string& call) { return call.starts_with("CloseActiveX"); };
        return ServeUntil([&] { return std::ranges::any_of(frame->calls, isAsked); }, longestWait);
    }

    // Sets an offline value past the control and returns the DTM's reason against it; an empty
    // text means there was none.
    static std::string Enter(const CHostedDtm& owner, LONG parameter, const _bstr_t& value)
    {
        _variant_t reason;
        owner.As<IParameterAccess>()->SetEngineeringValue(DataSource::Offline, parameter, value.GetBSTR(), &reason);
        return reason.ToText().ToUtf8();
    }
    // The data belong to the request: the number of a parameter as text for Read, nothing for
    // AcceptEdits.
    static bool Manage(const CHostedDtm& owner, LONG dataSource, EEditRequest request, const _bstr_t& data = {})
    {
        return IsAccepted([&](VARIANT_BOOL* answer) {
            return owner.As<IParameterAccess>()->ManageEditSession(dataSource, LONG(request), data.GetBSTR(), answer);
        });
    }
    // Asks the DTM and not the page, so what is merely typed does not count.
    static std::string GetStored(const CHostedDtm& owner, LONG parameter)
    {
        LONG type = 0;
        const IXMLDOMDocument2Ptr data = CreateDomDocument();
        data->loadXML(ReadText([&](BSTR* text) {
            return owner.As<IParameterAccess>()->GetControlData(DataSource::Offline, parameter, &type, text);
        }));
        // exactValue comes first, and value serves where there is no such attribute. A parameter
        // asked for here must have one of the two.
        const IXMLDOMNodePtr exact = data->selectSingleNode(u"//@exactValue");
        return (exact ? exact : data->selectSingleNode(u"//@value"))->text().ToUtf8();
    }
    static std::vector<std::string> GetAllStored(const CHostedDtm& owner)
    {
        // Entries read like 67=A-2040, so that a difference names its parameter. A parameter
        // absent from this list can change without the tests noticing.
        std::vector<std::string> values;
        for (const LONG parameter : { 57, 59, 66, 67, 73, 74, 78, 79, 80, 83, 95, 96, 97, 103, 216, 217, 218, 219, 220,
                 221, 222, 223, 224, 225, 226, 227, 228, 230, 231, 232, 233, 234, 235, 236, 237, 238, 239, 240, 241,
                 242, 243, 245, 251, 255, 257, 476 })
            values.push_back(std::to_string(parameter) + "=" + GetStored(owner, parameter));
        return values;
    }
    static std::vector<std::string> FindChanges(
        const std::vector<std::string>& before, const std::vector<std::string>& after)
    {
        // Both lists must be in text order, or set_difference gives nonsense. What is in the later
        // list alone remains, so a changed parameter appears once, with its new value.
        std::vector<std::string> changes;
        std::ranges::set_difference(after, before, std::back_inserter(changes), std::ranges::less {});
        return changes;
    }
    std::vector<std::string> GetSorted() const
    {
        auto values = GetAllStored(dtm);
        // By text and not by number: 217=1 stands before 67=A-2040, since 2 comes before 6.
        // Expected changes have to be listed in this order.
        std::ranges::sort(values);
        return values;
    }
};

TEST_F(StoredPagesThreads, HaveNoFlawsInAnyLanguage)
{
    for (const auto& [language, name] : { std::pair { 1033, "en" }, { 1031, "de" } }) {
        ASSERT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->SetLanguage(language, answer); }));
        // The control may still speak the former language when SetLanguage returns. The button
        // with the new caption shows that it has followed.
        const char* back = language == 1033 ? "Cancel" : "Abbrechen";
        EXPECT_TRUE(Waits([&] { return CanClick(back); }));
        for (const std::int32_t viewId : { 3000, 3001, 3002, 3003, 3004, 3006, 3007, 1508 }) {
            QWidget& page = Open(viewId);
            const QStringList flaws = FindPageFlaws(page);
            EXPECT_TRUE(flaws.isEmpty()) << viewId << " " << name << "\n" << flaws.join(u'\n').toStdString();
            for (const auto* field : page.findChildren<QWidget*>())
                EXPECT_FALSE(field->toolTip().contains(QStringLiteral("##"))) << field->toolTip().toStdString();
            ::SavePicture(page, QStringLiteral("stored%1-%2").arg(viewId).arg(QString::fromLatin1(name)));
        }
        // The loop ends on page 1508; the picture of the whole window shows this one instead.
        Open(3006);
        ::SavePicture(control->GetWindow(), QStringLiteral("offline-%1").arg(QString::fromLatin1(name)));
    }
}

TEST_F(StoredPagesThreads, AreFoundInTheMenuAboveThem) { EXPECT_EQ("", FindPagesOffTheWay()); }

TEST_F(StoredPagesThreads, StoreWhatTheUserHasChangedAndNothingElse)
{
    // Three decimals, so that a page which wrote back a rounded 0.13 merely because it had shown
    // the value would leave a change to find.
    EXPECT_EQ("", Enter(dtm, CutOffLow, u"0.126"));
    EXPECT_TRUE(Manage(dtm, DataSource::Offline, EEditRequest::AcceptEdits));
    const auto before = GetSorted();
    // Also what the user looks at, and what he takes back.
    for (const std::int32_t viewId : { 3002, 3003, 3006, 3007 })
        Open(viewId);
    // Nothing has been entered in the control yet, so this Apply must store nothing, although four
    // pages have read and shown their values.
    Press("Apply");
    EXPECT_THAT(FindChanges(before, GetSorted()), testing::IsEmpty());

    const QWidget& actuator = Open(3006);
    Type(FindField<CEntryBox>(actuator, "Model Number:"), "A-2040");
    auto& brand = FindField<CChoiceBox>(Open(3007), "Manufacturer:");
    brand.setFocus();
    QTest::keyClicks(&brand, QStringLiteral("harb\t")); // not the brand of the list that begins like this
    // Two entries wait on other pages by now, yet OK is off, because it goes by the page that is
    // shown.
    Open(1508);
    EXPECT_FALSE(CanClick("OK")) << "a page for reading alone";
    // It stays while he looks at everything else, in another language.
    for (int round = 0; round < 8; ++round) {
        for (const std::int32_t viewId : { 3000, 3002, 3007 })
            Open(viewId);
    }
    // There and back: the texts of the pages change twice, the entries must not. Each wait lets
    // the control finish one change before the next begins.
    ASSERT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->SetLanguage(1031, answer); }));
    EXPECT_TRUE(Waits([&] { return CanClick("Abbrechen"); }));
    ASSERT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->SetLanguage(1033, answer); }));
    EXPECT_TRUE(Waits([&] { return CanClick("Cancel"); }));

    // The unit is on two pages.
    auto& strokeUnit = FindField<CChoiceBox>(Open(3003), "Stroke Length:");
    // Flipping between 0 and 1 is a change whatever the DTM began with.
    const int otherUnit = strokeUnit.GetSelected() == 0 ? 1 : 0;
    Choose(strokeUnit, otherUnit);
    Press("Apply");
    EXPECT_FALSE(CanClick("Apply"));
    // One Apply stores the entries of three pages. Brand and model number were typed long before,
    // and the unit is stored as the index of its choice.
    EXPECT_THAT(FindChanges(before, GetSorted()),
        testing::ElementsAre("217=" + std::to_string(otherUnit), "67=A-2040", "83=harb"));
    Open(3006);
    // The page object taken before the changes of language is used again: a view keeps its page
    // while others are shown. The unit is found by its tooltip.
    const auto units = FindFields<CChoiceBox>(actuator);
    EXPECT_TRUE(std::ranges::any_of(units, [&](const CChoiceBox* unit) {
        return unit->toolTip()
            == control->GetController().GetTextResource().GetText(QStringLiteral("TT_ACOV_CMB_STROKE_LENGTH_UNIT"))
            && unit->GetSelected() == otherUnit;
    }));

    // A length is meant in the unit beside it, whatever another page says.
    Type(FindField<CEntryBox>(actuator, "Stroke Length:"), "61");
    Open(3003);
    // If otherUnit is 1, then 61 was typed beside unit 1, and this chooses 0 on the other page.
    // The length wins: 61 is stored with unit 1, and this box goes back to 1 after Apply.
    Choose(strokeUnit, 1 - otherUnit);
    Press("Apply");
    EXPECT_EQ("61", GetStored(dtm, StrokeLength));
    EXPECT_EQ(std::to_string(otherUnit), GetStored(dtm, StrokeLengthUnit));
    EXPECT_EQ(otherUnit, strokeUnit.GetSelected());
}

TEST_F(StoredPagesThreads, ShowWhatIsStoredInAnotherWindow)
{
    // A second control on the same DTM, under an id of its own.
    const COpenedControl other(MakeControl(), dtm.As<IDispatch>(), u"UI 2");
    ASSERT_TRUE(other.isOpen);
    // The fixture's Open would turn the page of the first control, so this one is turned through
    // its own controller.
    other.GetController().ActivateView(3006);
    const auto& shown = FindField<CEntryBox>(other.GetController().GetView(3006)->GetPage(), "Model Number:");
    Type(FindField<CEntryBox>(Open(3006), "Model Number:"), "G-5");
    Press("Apply");
    // The other window hears of the change only while events are served, hence the wait.
    EXPECT_TRUE(Waits([&] { return shown.text() == QStringLiteral("G-5"); }));
    EXPECT_TRUE(other.Close());
}

TEST_F(StoredPagesThreads, StoreWhatWasEnteredBeforeItsFieldWentOff)
{
    const QWidget& travel = Open(3002);
    auto& low = FindField<CChoiceBox>(travel, "Low:");
    // Taken by position: 0 is the low cut-off and 2 the low travel limit, as the stored values
    // show. A field added before them would shift both.
    const auto entries = FindFields<CEntryBox>(travel);
    Choose(low, 1);
    Type(*entries[0], "4");
    // This choice puts the first field out of use with its 4 still unstored; the 4 must be stored
    // all the same, together with the 7.
    Choose(low, 2);
    Type(*entries[2], "7");
    Press("Apply");
    EXPECT_TRUE(HasLabel(travel, "Stored"));
    EXPECT_EQ("4.00 7.00", GetStored(dtm, CutOffLow) + " " + GetStored(dtm, TravelLimitLow));
}

TEST_F(StoredPagesThreads, StoreNothingThatIsWrong)
{
    const QWidget& travel = Open(3002);
    Choose(FindField<CChoiceBox>(travel, "Low:"), 1);
    Choose(FindField<CChoiceBox>(travel, "High:"), 1);
    const auto entries = FindFields<CEntryBox>(travel);
    // The lower value 50 is above the upper 40, which makes the pair wrong although each number
    // alone would do.
    Type(*entries[0], "50");
    Type(*entries[1], "40");
    EXPECT_FALSE(CanClick("OK"));
    // The last choice box of the page has nothing to do with the two limits. A good change beside
    // the wrong ones must not bring the buttons back.
    CChoiceBox& language = *FindFields<CChoiceBox>(travel).back();
    Choose(language, language.GetSelected() == 0 ? 1 : 0);
    EXPECT_FALSE(CanClick("OK"));
    EXPECT_FALSE(CanClick("Apply"));
    ::SavePicture(control->GetWindow(), QStringLiteral("offline-wrong"));
    const auto tells = [&](const char* reason) {
        return std::ranges::any_of(FindFields<QWidget>(travel),
            [&](const QWidget* field) { return field->toolTip().startsWith(QString::fromUtf8(reason)); });
    };
    EXPECT_TRUE(tells("Lower value must be"));
    ASSERT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->SetLanguage(1031, answer); }));
    EXPECT_TRUE(Waits([&] { return CanClick("Abbrechen"); }));
    // The entries are as wrong as before, but the reason must no longer be given in English.
    EXPECT_FALSE(tells("Lower value must be"));
    Type(*entries[1], "60 "); // the DTM takes no blank
    // With 60 above 50 the pair is right again. The caption of this button is the same in both
    // languages.
    Press("OK");
    EXPECT_EQ("60.00", GetStored(dtm, CutOffHigh));
}

TEST_F(StoredPagesThreads, StayWithWhatTheDtmRefuses)
{
    EXPECT_TRUE(control->Close());
    // The control talks to the wrapper, while dtm remains the real one, so GetStored sees what has
    // really arrived behind the refusal.
    DtmWithControl::Open(MakeObject<CRefusingDtm>(dtm, ActuatorSerialNumber));
    QApplication::processEvents();
    const QWidget& actuator = Open(3006);
    auto& model = FindField<CEntryBox>(actuator, "Model Number:");
    Type(FindField<CEntryBox>(actuator, "Manufacturer:"), "Somebody");
    Type(model, "D-1");
    // OK is pressed on another page, so the control has to turn back to the page of the refused
    // value by itself.
    Open(3000);
    frame->calls.clear();
    control->GetWindow().resize(760, 420); // no room for the whole page
    Press("OK");
    QApplication::processEvents();
    EXPECT_EQ(3006, control->GetController().GetActiveViewId());
    EXPECT_TRUE(control->Shows(QStringLiteral("Not stored: 1 of 2 values")));
    // The message must be scrolled into view in the small window: a label outside the visible part
    // has an empty visibleRegion.
    EXPECT_TRUE(std::ranges::any_of(FindFields<CLabel>(actuator), [](const CLabel* label) {
        return label->text().startsWith(QStringLiteral("Not stored")) && !label->visibleRegion().isEmpty();
    }));
    ::SavePicture(control->GetWindow(), QStringLiteral("offline-refused"));
    EXPECT_TRUE(model.IsRejected());
    EXPECT_EQ("D-1", model.text().toStdString());
    // The manufacturer, 66, was taken although the model number beside it was refused, hence 1 of
    // 2.
    EXPECT_EQ("Somebody", GetStored(dtm, 66));
    EXPECT_FALSE(CanClick("OK"));
    EXPECT_FALSE(AsksToClose(200));
}

TEST_F(StoredPagesThreads, StayWhenTheDataSetCannotBeStored)
{
    EXPECT_TRUE(control->Close());
    // Values are taken here and only storing them fails. The pointer is kept so that the answer
    // can be changed under the open control.
    const ComPtr<CRefusingDtm> refusing = MakeObject<CRefusingDtm>(dtm, 0);
    DtmWithControl::Open(refusing);
    QApplication::processEvents();
    const QWidget& actuator = Open(3006);
    Type(FindField<CEntryBox>(actuator, "Model Number:"), "E-3");
    // First a call that fails, then one that succeeds and says VARIANT_FALSE; the control must
    // treat both as not stored.
    for (const HRESULT answer : { E_FAIL, S_OK }) {
        refusing->answerToStoring = answer;
        frame->calls.clear();
        Press("OK");
        EXPECT_THAT(frame->calls, testing::Contains(testing::HasSubstr("could not be stored")));
        EXPECT_FALSE(AsksToClose(200));
        EXPECT_FALSE(HasLabel(actuator, "Stored"));
        // The entry is still waiting, so the second round can press OK without typing again.
        EXPECT_TRUE(CanClick("OK"));
    }
    refusing->answerToStoring.reset();
    frame->calls.clear();
    Press("Apply");
    // The frame is asked to save the project once the DTM has accepted the edits.
    EXPECT_THAT(frame->calls, testing::Contains(testing::StartsWith("SaveRequest")));
    Press("Cancel");
    EXPECT_TRUE(AsksToClose(10000)) << "nothing is left to lose";
}

TEST_F(StoredPagesThreads, AskBeforeTheyLoseWhatTheDtmKeepsForThem)
{
    EXPECT_TRUE(control->Close());
    const ComPtr<CRefusingDtm> describing = MakeObject<CRefusingDtm>(dtm, 0);
    const auto describe = [&](const _bstr_t& label) {
        describing->layout = u"<UILayoutDescription><ApplicationArea><GenericView viewId='4000'><FdtTextControl "
                             u"controlId='1' tag='67' stringLength='16' label='"
            + label + u"'/></GenericView></ApplicationArea></UILayoutDescription>";
    };
    describe(u"Number");
    DtmWithControl::Open(describing);
    CUIController& controller = control->GetController();
    QApplication::processEvents();
    controller.ActivateView(4000);
    // The new text reaches the page only when the control asks for the description again, which
    // LayoutChanged makes it do.
    describe(u"Serial number");
    controller.OnUpdateUI(ControlUpdate::LayoutChanged, {});
    EXPECT_TRUE(control->Shows(QStringLiteral("Serial number")));

    CEntryBox& entry = *FindAll<CEntryBox>(controller.GetView(4000)->GetPage()).front();
    Type(entry, "F-4");
    QTest::keyClick(&entry, Qt::Key_Return);
    // On a page described by the DTM, Return alone hands the value over, without Apply. That is
    // why Cancel has something to lose.
    EXPECT_EQ("F-4", GetStored(dtm, ActuatorSerialNumber));
    const auto answer = [&](const _bstr_t& button) {
        // The frame's reply has to lie ready before the click, since the question is put and
        // answered during it.
        frame->text = u"<FDT xmlns='x-schema:FDTUserMessageSchema.xml'><FDTUserMessageResponse resultMessage='" + button
            + u"'/></FDT>";
        frame->calls.clear();
        Press("Cancel");
    };
    answer(u"buttonNo");
    // The question is the one call the frame gets; after No there is no request to close.
    EXPECT_THAT(frame->calls, testing::ElementsAre(testing::HasSubstr("lose the changes?")));
    EXPECT_EQ("F-4", GetStored(dtm, ActuatorSerialNumber));
    answer(u"buttonYes");
    EXPECT_TRUE(AsksToClose(10000));
    // Yes takes back what the DTM held, so the number is empty as it was before F-4.
    EXPECT_EQ("", GetStored(dtm, ActuatorSerialNumber));
}

// The bus is slow, the DTM takes no more requests, and the project is closed right after OK.
TEST_F(StoredPagesThreads, AreStoredWhenTheProjectClosesAtOnce)
{
    SetBusTime(std::chrono::milliseconds(50));
    Connect();
    // 159 requests on a bus that needs 50 ms keep the DTM busy. Their answers are ignored, since
    // it is meant to reach the point where it takes no more.
    for (LONG parameter = 1; parameter < 160; ++parameter)
        Manage(dtm, DataSource::Online, EEditRequest::Read, _bstr_t::FromUtf8(std::to_string(parameter)));
    ComPtr<IStream> project;
    // The project is saved at the very moment the control asks for it, so B-7 must be in the DTM
    // by then.
    frame->onCall = [&](const std::string& call) {
        if (call.starts_with("SaveRequest"))
            project = dtm.Save();
    };
    Type(FindField<CEntryBox>(Open(3006), "Model Number:"), "B-7");
    Press("OK");
    EXPECT_EQ("B-7", GetStored(dtm, ActuatorSerialNumber));
    // The control may decline to close while it is still busy, so closing is tried until it
    // succeeds.
    EXPECT_TRUE(Waits([&] { return control->Close(); }));
    control.reset();
    SetBusTime(std::chrono::milliseconds(0));
    EXPECT_TRUE(dtm.ReleaseCommunication());
    EXPECT_TRUE(dtm.Release());
    ASSERT_TRUE(project);
    // Saving leaves the stream at its end, and opening reads from the current position.
    project->Seek(0, EStreamSeek::Set, nullptr);
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId, project));
    EXPECT_EQ("B-7", GetStored(dtm, ActuatorSerialNumber));
}

TEST_F(StoredPagesThreads, WaitForTheEndOfATransfer)
{
    SetBusTime(std::chrono::milliseconds(2));
    Connect();
    Type(FindField<CEntryBox>(Open(3006), "Model Number:"), "C-8");
    const _bstr_t id = u"7";
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
    }));
    Press("OK"); // before the user interface has heard of it
    // The start of the transfer is not yet known to the window when OK is pressed, and still
    // nothing may be stored until it ends.
    EXPECT_NE("C-8", GetStored(dtm, ActuatorSerialNumber));
    EXPECT_FALSE(CanClick("OK"));
    EXPECT_TRUE(control->Shows(QStringLiteral("Waiting for a transfer")));
    ASSERT_TRUE(control->Close());
    DtmWithControl::Open(); // in the middle of it
    // This control was not there when the transfer began, and must hold Apply back nevertheless.
    // What is typed meanwhile stays in the field.
    auto& model = FindField<CEntryBox>(Open(3006), "Model Number:");
    Type(model, "C-9");
    EXPECT_FALSE(CanClick("Apply"));
    EXPECT_TRUE(Waits([&] { return CanClick("Apply"); }));
    EXPECT_EQ("C-9", model.text().toStdString());
    Press("Apply");
    EXPECT_EQ("C-9", GetStored(dtm, ActuatorSerialNumber));

    ASSERT_TRUE(control->Close());
    DtmWithControl::Open();
    EXPECT_TRUE(CanClick("OK"));
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm.As<IDtmOnlineParameter>()->UploadRequest(id.GetBSTR(), nullptr, answer);
    }));
    // First the beginning, then the end: without this wait the next one could pass before the
    // transfer had shown in the window.
    EXPECT_TRUE(Waits([&] { return !CanClick("Cancel"); }));
    EXPECT_TRUE(Waits([&] { return CanClick("Cancel"); }));
    EXPECT_FALSE(CanClick("OK")) << "nothing is left to store";
}

TEST_F(StoredPagesThreads, ChangeNothingForAnObserver)
{
    EXPECT_TRUE(control->Close());
    control.reset();
    // The role of the user is given when the DTM is opened, so the project is saved and opened
    // again for an observer.
    const ComPtr<IStream> project = dtm.Save();
    EXPECT_TRUE(dtm.Release());
    project->Seek(0, EStreamSeek::Set, nullptr);
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId, project, u"observer"));
    DtmWithControl::Open();
    for (const auto* label : FindFields<CLabel>(Open(3002)))
        EXPECT_FALSE(label->isVisible() && label->text().startsWith(QStringLiteral("Note:"))) << "he cannot follow it";
    EXPECT_FALSE(FindField<CEntryBox>(Open(3006), "Model Number:").isEnabled());
    EXPECT_FALSE(CanClick("OK"));
    EXPECT_FALSE(CanClick("Apply"));
    EXPECT_TRUE(CanClick("Cancel"));
}

}
