/*
 * Builds fields from layout descriptions, feeds them data as XML and works them with keys and
 * clicks. Each field sends its input as an event to the fake controller, which passes it to the
 * fixture; the fixture notes it as text such as "5=120" and may refuse it. What came of it is read
 * back from the page: the text in the widget, the icon beside the field that stands for its state
 * and the tip of that icon. A test therefore calls Build first, then Update, and finds its widgets
 * after that.
 */
#include "Tests/UIFramework/Control/FakeController.h"
#include "UIFramework/Display/Lamp.h"
#include "UIFramework/Display/Picture.h"
#include "UIFramework/Display/SharedIcon.h"
#include "UIFramework/Fields/Controls/NumericControl.h"
#include "UIFramework/Layouts/LayoutDescriptionReader.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/OptionButton.h"

#include <QDateEdit>
#include <QProgressBar>
#include <QTest>

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Page 7 with the fields of a test, and what they tell the edit model.
class FieldsOfLayouts : public testing::Test, protected IUIEventCallback {
protected:
    FieldsOfLayouts()
    {
        // Accept calls the handler below that fits the kind of event, so whatever a field fires
        // ends in Note.
        controller.onEvent = [this](CUIEventBase& event) { return event.Accept(*this); };
        controller.window->resize(600, 400);
    }

    // Puts the given fields on page 7 and shows it, so that they can take keys and focus like
    // those of a real page.
    void Build(const _bstr_t& fields)
    {
        ReadLayoutDescription(u"<UILayoutDescription><ApplicationArea enableIconTooltip='1'><GenericView viewId='7' "
                              u"layoutManager='SingleColumnLayout'>"
                + fields + u"</GenericView></ApplicationArea></UILayoutDescription>",
            controller);
        controller.GetView(7)->resize(600, 400);
        controller.window->show();
        // Focus events reach widgets of the active window only, and many fields send their value
        // when they lose focus.
        QApplication::setActiveWindow(controller.window.get());
        QApplication::processEvents();
    }
    void Update(const _bstr_t& data) { controller.UpdateView(7, u"<ViewData>" + data + u"</ViewData>"); }

    // Tests each widget with dynamic_cast, which tells classes apart even if they have no Q_OBJECT
    // of their own. The result follows the order of the child widgets, so tests can pick the
    // fields by their place in the layout.
    template <class Widget> QList<Widget*> FindAll() const
    {
        QList<Widget*> found;
        for (QWidget* widget : controller.GetView(7)->GetPage().findChildren<QWidget*>()) {
            if (auto* match = dynamic_cast<Widget*>(widget))
                found.append(match);
        }
        return found;
    }
    template <class Widget> Widget& Find() const
    {
        const auto found = FindAll<Widget>();
        // An exception fails the test with a message, where front of an empty list would be
        // undefined.
        if (found.isEmpty())
            throw std::logic_error("There is no such widget.");
        return *found.front();
    }
    // Reads the state from the first icon of the page, so it speaks for the first field. The view
    // is brought up to date before; an icon without a case here counts as Normal.
    EDataState GetState() const
    {
        controller.GetView(7)->UpdateViewState();
        switch (Find<CSharedIcon>().GetIcon()) {
        case CSharedIcons::Changed:
            return EDataState::Modified;
        case CSharedIcons::Exchanging:
            return EDataState::Refreshing;
        case CSharedIcons::NotAvailable:
            return EDataState::NotAvailable;
        case CSharedIcons::Rejected:
            return EDataState::Error;
        default:
            return EDataState::Normal;
        }
    }
    // Does not update the view itself, so GetState has to be called before it.
    std::string GetTip() const { return Find<CSharedIcon>().toolTip().toStdString(); }

    // Returns true even for a refusal: the event was handled, and the failure travels back to the
    // field inside it.
    bool Note(const std::string& what, CUIEventBase& event)
    {
        told.push_back(what);
        if (!refusal.isEmpty())
            event.SetFailed(refusal);
        return true;
    }
    // Gives the start of a note, "5=" for tag 5.
    static std::string Name(const SEventSource& source) { return source.tag.toStdString() + "="; }
    bool OnActionEvent(CActionEvent& event) override
    {
        return Note(std::to_string(event.actionId) + " " + event.tag.toStdString(), event);
    }
    bool OnBitEnumSetEvent(CBitEnumSetEvent& event) override
    {
        return Note(Name(event.source) + std::to_string(event.value), event);
    }
    bool OnComboBoxSetEvent(CComboBoxSetEvent& event) override
    {
        return Note(Name(event.source) + event.choice.tag.toStdString(), event);
    }
    bool OnOptionSetEvent(COptionSetEvent& event) override
    {
        return Note(Name(event.source) + event.choice.tag.toStdString(), event);
    }
    bool OnTextDataSetEvent(CTextDataSetEvent& event) override
    {
        // Text that breaks the rules of its field is sent all the same, marked as not valid.
        return Note(Name(event.source) + event.text.toStdString() + (event.isValid ? "" : " (faulty)"), event);
    }
    bool OnGenericSetEvent(CGenericSetEvent& event) override
    {
        return Note(Name(event.source) + event.text.toStdString(), event);
    }

    CFakeController controller;
    std::vector<std::string> told;
    // As long as it is empty every event is accepted.
    QString refusal;
};

const _bstr_t Travel = u"<ControlData tag='5' value='12' valueType='EFloat' min='5' max='157'>"
                       u"<Validator type='numericRange_double' min='5' max='157'/></ControlData>";

TEST_F(FieldsOfLayouts, SendsWhatWasTypedOnce)
{
    Build(u"<FdtNumericControl tag='5'/>");
    Update(Travel);
    auto& entry = Find<CEntryBox>();
    EXPECT_EQ(QStringLiteral("12"), entry.text());
    // Return alone is no input: the field still holds the value it was given.
    QTest::keyClick(&entry, Qt::Key_Return);
    EXPECT_TRUE(told.empty()) << "nothing was typed";

    entry.setFocus(Qt::TabFocusReason);
    entry.selectAll();
    QTest::keyClicks(&entry, QStringLiteral("120"));
    QTest::keyClick(&entry, Qt::Key_Return);
    // Return has sent the 120 already, so losing the focus must not send it again.
    entry.clearFocus();
    EXPECT_THAT(told, ElementsAre("5=120"));

    refusal = QStringLiteral("The valve is closed.");
    entry.setFocus(Qt::TabFocusReason);
    // Turns 120 into 12 and leaves the field without Return: this sends too, and this time the
    // value is refused. The reason given becomes the tip.
    QTest::keyClick(&entry, Qt::Key_End);
    QTest::keyClick(&entry, Qt::Key_Backspace);
    entry.clearFocus();
    EXPECT_THAT(told, ElementsAre("5=120", "5=12"));
    EXPECT_EQ(EDataState::Error, GetState());
    EXPECT_EQ("The valve is closed.", GetTip());
    entry.setFocus(Qt::TabFocusReason);
    QTest::keyClicks(&entry, QStringLiteral("9"));
    EXPECT_EQ(EDataState::Normal, GetState()) << "another value may do";
}

// An exception from the receiver must not escape into the event loop. The field takes it for a
// failure and shows a text of its own, not the message of the exception.
TEST_F(FieldsOfLayouts, MarksAValueThatTheDtmFailedToTake)
{
    Build(u"<FdtNumericControl tag='5'/>");
    Update(Travel);
    controller.onEvent = [](CUIEventBase&) -> bool { throw std::runtime_error("The DTM is gone."); };
    auto& entry = Find<CEntryBox>();
    entry.setFocus(Qt::TabFocusReason);
    entry.selectAll();
    QTest::keyClicks(&entry, QStringLiteral("120"));
    QTest::keyClick(&entry, Qt::Key_Return);
    EXPECT_EQ(EDataState::Error, GetState());
    EXPECT_EQ("text 19", GetTip());
}

// New data may arrive at any moment, in the middle of typing too. The field then keeps what the
// user has typed, and shows new data again once that has been sent.
TEST_F(FieldsOfLayouts, KeepsHalfTypedTextWhenNewDataComes)
{
    Build(u"<FdtNumericControl tag='5'/>");
    Update(Travel);
    auto& entry = Find<CEntryBox>();
    entry.setFocus(Qt::TabFocusReason);
    entry.selectAll();
    QTest::keyClicks(&entry, QStringLiteral("5"));
    Update(u"<ControlData tag='5' value='7.25' valueType='EFloat'/>");
    // The 5 stays although 7.25 has come; it is sent when the focus goes, and only the next update
    // is shown.
    EXPECT_EQ(QStringLiteral("5"), entry.text());
    entry.clearFocus();
    EXPECT_THAT(told, ElementsAre("5=5"));
    Update(u"<ControlData tag='5' value='7.25' valueType='EFloat'/>");
    EXPECT_EQ(QStringLiteral("7.25"), entry.text());

    Build(u"<FdtTextControl tag='6'/><FdtDatePickerControl tag='7'/>");
    const _bstr_t data
        = u"<ControlData tag='6' value='FV 7' stringLength='16'/><ControlData tag='7' value='2024-02-29'/>";
    Update(data);
    auto& name = Find<CEntryBox>();
    name.setFocus(Qt::TabFocusReason);
    QTest::keyClicks(&name, QStringLiteral("1"));
    Update(data);
    auto& date = Find<QDateEdit>();
    // Taking the focus from the text field sends its text, so the 6 is noted before the 7.
    date.setFocus(Qt::TabFocusReason);
    // Changes the year alone. 2025 has no 29 February, so the date moves to the 28th, and the
    // update that follows must not bring 2024 back.
    QTest::keyClicks(&date, QStringLiteral("2025"));
    Update(data);
    QTest::keyClick(&date, Qt::Key_Return);
    EXPECT_THAT(told, ElementsAre("5=5", "6=1", "7=2025-02-28"));
}

// Nothing may pass for written that is not: a wrong entry into an old value too.
TEST_F(FieldsOfLayouts, TellsTheStateOfTheValue)
{
    Build(u"<FdtTextControl tag='5'/>");
    // Several marks can apply at once, but only one is shown. Not available goes before every
    // error, refreshing and an error each go before modified, and a value out of range is an error
    // even without a semanticError.
    const struct {
        const char16_t* attributes;
        EDataState state;
        const char* tip;
    } cases[] = {
        { u"value='7'", EDataState::Normal, "" },
        { u"value='7' modified='1'", EDataState::Modified, "text 30" },
        { u"value='7' refreshing='1' modified='1'", EDataState::Refreshing, "text 29" },
        { u"value='7' available='0' semanticError='Odd'", EDataState::NotAvailable, "text 28" },
        { u"value='7' semanticError='Odd' modified='1'", EDataState::Error, "Odd" },
        { u"value='11'", EDataState::Error, "text 20" },
        { u"value='11' available='0'", EDataState::NotAvailable, "text 28" },
    };
    // Begins with the bracket that closes the tag opened in the loop. With these limits 7 is fine
    // and 11 is not.
    const _bstr_t validator = u"><Validator type='numericRange' min='0' max='10'/></ControlData>";
    for (const auto& [attributes, state, tip] : cases) {
        Update(_bstr_t(u"<ControlData tag='5' ") + attributes + validator);
        EXPECT_EQ(state, GetState()) << _bstr_t(attributes);
        EXPECT_EQ(tip, GetTip()) << _bstr_t(attributes);
    }
    EXPECT_EQ(1, controller.GetView(7)->GetState());

    auto& entry = Find<CEntryBox>();
    entry.setFocus(Qt::TabFocusReason);
    // The 9 goes behind the 11 that is still there. The 119 is out of range as the 11 was, but now
    // it is the user's own entry: it is sent as faulty, and the field has to show that it did not
    // get through.
    QTest::keyClicks(&entry, QStringLiteral("9"));
    QTest::keyClick(&entry, Qt::Key_Return);
    EXPECT_THAT(told, ElementsAre("5=119 (faulty)"));
    EXPECT_EQ(EDataState::Error, GetState());
    EXPECT_TRUE(entry.IsRejected());
}

// The rules judge text while it is being typed, so they may refuse only what no further key can
// mend. With limits of 5 and 157, 4 is allowed since it may become 42, but 158 and a minus sign
// lead nowhere.
TEST_F(FieldsOfLayouts, RefusesOnlyCharactersThatNoNumberCanHold)
{
    // The format limits the digits: %.2f refuses the third decimal of 3.145, %2.1f a third digit
    // before the point, %5d a sixth digit. With %X the text is hexadecimal, so FF is 255 and fits,
    // while 100 is 256 and does not.
    const struct {
        const char* type;
        const char* format;
        double minimum;
        double maximum;
        const char* accepted;
        const char* refused;
    } cases[] = {
        { "EFloat", "", 5, 157, "1 12 120 4 157 1. 1.5e-1 0", "158 -5 a 1,5 1.5.1 1e5" },
        { "EFloat", "%.2f", -10, 10, "- -1 -10 3.14 123e-2", "3.145 -11 11" },
        { "EFloat", "%2.1f", 0, 1e9, "12.3", "123" },
        { "EUInt8", "", 0, 255, "2 25 255", "256 2555 - 1.5 +1" },
        { "EInt8", "", -128, 127, "- -128 127", "-129 128 1- --1" },
        { "EUInt32", "%5d", 0, 1e9, "12345", "123456" },
        { "EUInt8", "%X", 0, 255, "FF f", "100 G" },
        { "", "", 0, 9, "", "1" },
    };
    for (const auto& [type, format, minimum, maximum, accepted, refused] : cases) {
        SNumberRules rules;
        rules.SetValueType(QString::fromLatin1(type));
        rules.SetEditFormat(QString::fromLatin1(format));
        rules.minimum = minimum;
        rules.maximum = maximum;
        for (const QString& text : QString::fromLatin1(accepted).split(u' '))
            EXPECT_TRUE(rules.CanBecomeNumber(text)) << type << format << ": " << text.toStdString();
        for (const QString& text : QString::fromLatin1(refused).split(u' '))
            EXPECT_FALSE(rules.CanBecomeNumber(text)) << type << format << ": " << text.toStdString();
    }
}

TEST_F(FieldsOfLayouts, LetsTextsIntoTheFieldAsItsKindAllows)
{
    Build(u"<FdtPackedAsciiControl tag='5' stringLength='4'/><FdtNumericControl tag='6' editFormat='%X'/>"
          u"<FdtIPAddressControl tag='7' value='010.001.000.009'/>");
    Update(u"<ControlData tag='6' value='7' valueType='EUInt8'/>");
    const auto entries = FindAll<CEntryBox>();
    // Letters become capitals, the characters { and ~ are left out, and after four characters the
    // field is full.
    QTest::keyClicks(entries[0], QStringLiteral("a{b~_cde"));
    EXPECT_EQ(QStringLiteral("AB_C"), entries[0]->text());

    entries[1]->selectAll();
    // The g is no hexadecimal digit and is dropped, which leaves FF.
    QTest::keyClicks(entries[1], QStringLiteral("fgf"));
    QTest::keyClick(entries[1], Qt::Key_Return);
    EXPECT_EQ("6=255", told.back()) << "sent in decimal";

    // Leading zeros are removed from each part of the address.
    EXPECT_EQ(QStringLiteral("10.1.0.9"), entries[2]->text());
    entries[2]->selectAll();
    // No part may exceed 255, so the address is sent as faulty.
    QTest::keyClicks(entries[2], QStringLiteral("10.1.0.300"));
    QTest::keyClick(entries[2], Qt::Key_Return);
    EXPECT_EQ("7=10.1.0.300 (faulty)", told.back());
    // Two parts make no address, and the field falls back to zeros.
    Update(u"<ControlData tag='7' value='10.1'/>");
    EXPECT_EQ(QStringLiteral("0.0.0.0"), entries[2]->text());
}

// All boxes share one number. A click changes the bits of its own box in the value last known and
// sends the whole, so that value must be known, or the other bits would be overwritten with
// guesses.
TEST_F(FieldsOfLayouts, ChangesOneBitAndKeepsTheOthers)
{
    Build(u"<FdtBitEnumeratedControl tag='5'><BitEnumeratorList><BitEnumerator value='1' label='A'/>"
          u"<BitEnumerator value='2' label='B'/><BitEnumerator value='6' label='B and C'/></BitEnumeratorList>"
          u"</FdtBitEnumeratedControl>");
    Update(u"<ControlData tag='5' value='6'/>");
    const auto boxes = FindAll<CCheckBox>();
    // 6 is 4 + 2. The box for 1 is off, and the box for 6 is on because both of its bits are set.
    EXPECT_TRUE(!boxes[0]->isChecked() && boxes[1]->isChecked() && boxes[2]->isChecked());
    boxes[0]->click();
    EXPECT_EQ(EDataState::Modified, GetState());
    // The first click made 7 of 6. Taking 2 away leaves 5, so the box for 6 has lost one of its
    // bits and goes off too. No update came in between: the field goes on from what it sent.
    boxes[1]->click();
    EXPECT_FALSE(boxes[2]->isChecked());
    EXPECT_THAT(told, ElementsAre("5=7", "5=5"));

    Update(u"<ControlData tag='5' value='6' available='0'/>");
    boxes[0]->click();
    EXPECT_EQ(2U, told.size()) << "the other bits are not known";
    EXPECT_FALSE(boxes[0]->isChecked() || boxes[1]->isChecked());
    Update(u"<ControlData tag='5' value='6'/>");
    Update(u"<ControlData tag='5' value=''/>");
    boxes[0]->click();
    EXPECT_EQ(2U, told.size()) << "nor are they now";
}

// 3 sets the first two bits and not the third. The status in the data replaces that of the layout,
// so the first lamp turns from ok to alarm.
TEST_F(FieldsOfLayouts, ShowsBitsAsLamps)
{
    Build(u"<FdtLEDControl tag='5'><BitEnumerator value='1' label='Hot' status='ok'/><BitEnumerator value='2' "
          u"label='Ready' status='ok'/><BitEnumerator value='4' label='Worn'/></FdtLEDControl>");
    Update(u"<ControlData tag='5' value='3'><BitEnumerator value='1' status='error'/></ControlData>");
    std::vector<ELamp> states;
    for (const CLamp* lamp : FindAll<CLamp>())
        states.push_back(lamp->GetState());
    EXPECT_THAT(states, ElementsAre(ELamp::Alarm, ELamp::On, ELamp::Off));
}

// Choices that come with the data replace those of the layout, and the tag, not the place in the
// list, links them to the value.
TEST_F(FieldsOfLayouts, ChoosesFromTheListOfNow)
{
    Build(u"<FdtComboBoxControl tag='5'><Choice caption='Off' tag='0'/><Choice caption='On' tag='1'/>"
          u"</FdtComboBoxControl><FdtOptionControl tag='6'><Choice caption='Left' tag='l'/>"
          u"<Choice caption='Right' tag='r'/></FdtOptionControl>");
    auto& box = Find<CChoiceBox>();
    Update(u"<ControlData tag='5' value='1'><ChoiceCollection><Choice caption='Auto' tag='1'/><Choice caption='Manual' "
           u"tag='2'/></ChoiceCollection></ControlData><ControlData tag='6' value='r'/>");
    EXPECT_EQ(QStringLiteral("Auto"), box.currentText());
    // Moves on from Auto to Manual, whose tag 2 is sent.
    QTest::keyClick(&box, Qt::Key_Down);
    EXPECT_EQ(EDataState::Modified, GetState());
    // No choice has this tag, so none is selected; keeping the old one would show a value that the
    // device does not have.
    Update(u"<ControlData tag='5' value='9'/>");
    EXPECT_EQ(-1, box.GetSelected());

    const auto options = FindAll<COptionButton>();
    EXPECT_TRUE(options[1]->isChecked());
    // A click on the option that is already chosen sends nothing.
    options[1]->click();
    options[0]->click();
    EXPECT_THAT(told, ElementsAre("5=2", "6=l"));
}

TEST_F(FieldsOfLayouts, SendsADateWhenItChanged)
{
    Build(u"<FdtDatePickerControl tag='5'/>");
    auto& edit = Find<QDateEdit>();
    Update(u"<ControlData tag='5' value='2024-02-29'/>");
    EXPECT_EQ(QDate(2024, 2, 29), edit.date());
    // The date is still the one received, so Return sends nothing.
    QTest::keyClick(&edit, Qt::Key_Return);
    // Setting the date does not send it either; that takes the Return after it.
    edit.setDate(QDate(2024, 3, 1));
    QTest::keyClick(&edit, Qt::Key_Return);
    EXPECT_THAT(told, ElementsAre("5=2024-03-01"));
    Update(u"<ControlData tag='5' value='soon'/>");
    EXPECT_EQ(EDataState::NotAvailable, GetState()) << "today is not the value";
}

// The bar shows the place of the value between its limits in percent: 50 of 0 to 200 is 25. A
// value beyond a limit stops at that end, and the state tells that the bar is not to be believed.
TEST_F(FieldsOfLayouts, ShowsANumberAsABar)
{
    Build(u"<FdtFloatBarControl tag='5'/>");
    const struct {
        const char16_t* value;
        int position;
        EDataState state;
    } cases[] = { { u"50", 25, EDataState::Normal }, { u"250", 100, EDataState::Error },
        { u"-1", 0, EDataState::Error }, { u"", 0, EDataState::Error } };
    for (const auto& [value, position, state] : cases) {
        Update(_bstr_t(u"<ControlData tag='5' min='0' max='200' unit='mm' value='") + value + u"'/>");
        EXPECT_EQ(position, Find<QProgressBar>().value()) << _bstr_t(value);
        EXPECT_EQ(state, GetState()) << _bstr_t(value);
    }
    // Without limits there is no percentage, but the number must still be readable.
    Update(u"<ControlData tag='5' value='42'/>");
    EXPECT_TRUE(std::ranges::any_of(FindAll<CLabel>(), [](const CLabel* label) { return label->text() == u"42"; }))
        << "without limits too";
}

// A field can be edited if both its layout and the controller allow it. Losing the right makes
// entries read-only and disables buttons and clickable pictures, all but the one that cancels.
TEST_F(FieldsOfLayouts, FollowTheRightToEdit)
{
    Build(u"<FdtTextControl tag='5'/><FdtTextControl tag='6' enabled='0'/><FdtButtonControl tag='ok' label='OK' "
          u"actionId='0'/><FdtButtonControl tag='cancel' label='Cancel' actionId='0'/>"
          u"<FdtLabelButtonControl tag='calibrate' buttonText='Start' actionId='20019'/>"
          u"<FdtImageControl tag='picture' resourceId='1' actionId='7'/>");
    const auto entries = FindAll<CEntryBox>();
    const auto buttons = FindAll<CButton>();
    EXPECT_TRUE(!entries[0]->isReadOnly() && entries[1]->isReadOnly());
    // Fills in the label beside the button; the click then sends the actionId with the tag.
    Update(u"<ControlData tag='calibrate' label='Calibrate'/>");
    buttons[2]->click();
    EXPECT_THAT(told, ElementsAre("20019 calibrate"));

    controller.isEditAllowed = false;
    // The fields learn of the changed right only when they are refreshed.
    controller.RefreshAllViews();
    EXPECT_TRUE(entries[0]->isReadOnly());
    EXPECT_TRUE(!buttons[0]->isEnabled() && !buttons[2]->isEnabled());
    // The picture has an action of its own, which must not be fired any more.
    QTest::mouseClick(&Find<CPicture>(), Qt::LeftButton);
    EXPECT_EQ(1U, told.size());
    // OK has the same actionId and is disabled, yet cancel still works.
    buttons[1]->click();
    EXPECT_EQ("0 cancel", told.back()) << "a waiting method can always be given up";
}

}
