/*
 * Drives a small page of entry fields with real key presses and checks how they stay in step with
 * a data set. The page table places the fields, the parameter table binds them to parameters, and
 * the fake data set plays the device. A typical test types or chooses something, changes the
 * device's values, calls ShowAll to read them again and looks at texts, state icons and at what
 * Write hands out. Units, limits, dependent fields and refusals each have their own tests.
 */
#include "DevicePages/ParameterFields.h"
#include "Tests/UIFramework/Control/FakeController.h"
#include "Tests/UIFramework/ShownWindow.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Label.h"

#include <QtTest/QTest>

#include <gtest/gtest.h>

namespace {

// Each line has the kind of the field, its number, its place and size. Fields marked "state" have
// an icon that tells whether the entry is in step, changed or rejected.
constexpr char Page[] = R"(
page 200 300
entry  1 20  10 60 13 state
entry  2 20  30 60 13 state
choice 3 90  10 60 13
choice 4 90  30 60 13 disabled
entry  5 20  50 60 13 state
choice 6 20  70 60 13 state
entry  7 20  90 60 13 state
choice 8 20 110 60 13 state
entry  9 20 130 60 13 state
check 10 20 150 60 13 state
label 11 20 170 60 13
entry 12 20 190 60 13 readonly
entry 13 20 210 60 13 state
)";

// Field numbers refer to the page, parameter numbers to the data set. Fields 1 and 2 are converted
// with the unit in field 3, and their limits are given in bar. Fields 11 and 12 show parameters
// that 3 and 1 already edit, field 13 has no parameter, and the last row has no field.
constexpr SParameterField Fields[] = {
    { .field = 1,
        .parameter = 10,
        .kind = SParameterField::Number,
        .standard = "0.00",
        .check = SParameterField::Range,
        .unitField = 3,
        .limitUnit = u"bar" },
    { .field = 2,
        .parameter = 11,
        .kind = SParameterField::Number,
        .standard = "0.00",
        .check = SParameterField::Range,
        .unitField = 3,
        .limitUnit = u"bar",
        .partner = 1 },
    { .field = 3,
        .parameter = 12,
        .kind = SParameterField::Choice,
        .standard = "2",
        .units = UnitsByValue::Pressure,
        .mirror = 4 },
    { .field = 5, .parameter = 13, .check = SParameterField::Name },
    { .field = 6,
        .parameter = 14,
        .kind = SParameterField::Position,
        .standard = "1",
        .makeItems =
            [](const auto&) {
                return QStringList { QStringLiteral("small"), QStringLiteral("large") };
            } },
    { .field = 7, .parameter = 15, .kind = SParameterField::Number, .isFixed = true },
    { .field = 8, .parameter = 16, .kind = SParameterField::Position, .standard = "1", .items = "Off|On" },
    { .field = 9,
        .parameter = 17,
        .kind = SParameterField::Number,
        .standard = "2",
        .check = SParameterField::Whole,
        .usedWhile = { 16, 1 },
        .factor = 0.1 },
    { .field = 10, .parameter = 18, .kind = SParameterField::Check, .applyButton = 500 },
    { .field = 11, .parameter = 12 },
    { .field = 12, .parameter = 10 },
    { .field = 13, .kind = SParameterField::Number, .standard = nullptr },
    { .parameter = 19 },
};
// The expected texts of Write depend on this order. Parameters that are missing here, such as 16
// and 17, come after these.
constexpr std::uint32_t WriteOrder[] = { 13, 10, 12, 11, 14, 15 }; // and the rest
// Parameter 10 may not be greater than 11; equal numbers are allowed.
constexpr SParameterPair Pairs[] = { { 10, 11, true } };
constexpr SParameterTable Table { Fields, WriteOrder, Pairs };

// A data set of a few values.
class CFakeDataSet final : public IDirectParameterAccess {
public:
    // The blanks behind "Maker" are deliberate: a device may fill up its texts, and an entry
    // without them counts as the same. The 40 of parameter 17 shows as 4 because of its factor of
    // 0.1.
    std::map<std::int32_t, _bstr_t> values = { { 10, u"1.00" }, { 11, u"2.00" }, { 12, u"2" }, { 13, u"Maker   " },
        { 14, u"0" }, { 15, u"50" }, { 16, u"0" }, { 17, u"40" }, { 18, u"1" } };
    // Left empty for most tests, in which case the shown value is all there is.
    std::map<std::int32_t, _bstr_t> exactValues;
    // The caption of unit 2. A test changes it to show that units go by their value and not by
    // their text.
    _bstr_t bar = u"Bar";

    // Parameter 12, the unit, is the one list; every other parameter is described as a number,
    // whatever its field does with it.
    IParameterDescription* GetParameter(std::int32_t, std::int32_t parameter) override
    {
        if (parameter == 12)
            return Make<CEnumParameterDescriptor>(
                u"<ChoiceCollection><Choice caption='Kilopascal' tag='0'/><Choice caption='PSI' tag='1'/>"
                u"<Choice caption='"
                    + bar + u"' tag='2'/></ChoiceCollection>",
                parameter);
        return Make<CNumericParameterDescriptor>(u"", parameter);
    }

private:
    template <class Descriptor> IParameterDescription* Make(const _bstr_t& details, std::int32_t parameter)
    {
        auto descriptor = std::make_unique<Descriptor>(nullptr, parameter);
        // The upper limit is 10, or 100 for parameter 17. The subscripts add an empty text for a
        // parameter that has no value yet, so a row without data causes no error.
        descriptor->Read(CParameterDescriptor::FindControlData(u"<ControlData min='0' max='"
            + _bstr_t(parameter == 17 ? u"100" : u"10") + u"' value='" + values[parameter] + u"' exactValue='"
            + exactValues[parameter] + u"'>" + details + u"</ControlData>"));
        m_last = std::move(descriptor);
        return m_last.get();
    }

    // Owns the description handed out last. The next call of GetParameter destroys it, so a caller
    // may not keep two at a time.
    std::unique_ptr<IParameterDescription> m_last;
};

class ParameterFields : public testing::Test {
protected:
    void SetUp() override
    {
        window.Show();
        // The lists come first, since showing a value selects one of their items.
        parameters.FillLists();
        parameters.ShowAll();
        parameters.Enable(true);
    }
    void Type(int field, const char* text)
    {
        auto& entry = Get(field);
        // The selection lets the typed text replace the old one. Key presses are used because an
        // entry counts as the user's own only when it arrives this way.
        entry.selectAll();
        QTest::keyClicks(&entry, QString::fromLatin1(text));
    }
    void Choose(int field, int position)
    {
        auto& choice = fields.Get<CChoiceBox>(field);
        choice.setFocus();
        // A single key press moves by one item, so the wanted position has to be next to the
        // present one. The assertion below catches a longer way.
        QTest::keyClick(&choice, position > choice.GetSelected() ? Qt::Key_Down : Qt::Key_Up);
        ASSERT_EQ(position, choice.GetSelected());
    }
    CEntryBox& Get(int field) { return fields.Get<CEntryBox>(field); }
    int GetSign(int field) { return fields.GetStateIcon(field).GetIcon(); }
    // Gives everything that is written as "parameter=value " in its order. An empty answer means
    // that the device accepts the value; the refusal is given to parameter 13 alone.
    std::string Write(const QString& refusal = {}, int applyButton = 0)
    {
        std::string written;
        parameters.Write(
            [&](std::uint32_t parameter, const QString& value) {
                written += std::to_string(parameter) + "=" + value.toStdString() + " ";
                return parameter == 13 ? refusal : QString();
            },
            applyButton);
        return written;
    }

    // The members are declared in the order in which they need each other: the page fields use the
    // window and the texts, the parameter fields use all of them.
    CFakeController::CTexts texts;
    CFakeDataSet data;
    CShownWindow window;
    CPageFields fields { window, ReadPageTable(Page), texts };
    // A copy, because a test switches writesUsedAlone on and off while the fields are in use.
    SParameterTable table = Table;
    CParameterFields parameters { fields, table, data, 2, texts };
};

TEST_F(ParameterFields, WriteWhatTheUserHasChangedAlone)
{
    EXPECT_FALSE(parameters.IsChanged());
    EXPECT_EQ("", Write());
    Type(5, "Other");
    EXPECT_EQ(CSharedIcons::Changed, GetSign(5));
    EXPECT_EQ(EDataState::Modified, parameters.GetState());
    Type(5, "No. 7");
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(5));
    EXPECT_FALSE(parameters.IsValid());
    EXPECT_EQ(EDataState::Error, parameters.GetState());
    // Equal to the stored text apart from the blanks at its end, so there is nothing left to
    // write.
    Type(5, "Maker");
    EXPECT_EQ(CSharedIcons::InStep, GetSign(5));
    Type(1, "1.0");
    EXPECT_EQ(CSharedIcons::InStep, GetSign(1)) << "the same number";
    Choose(6, 1);
    Type(2, "3");
    // The order is that of the table and not that of typing: 14 was chosen first. Parameter 10 is
    // missing, as 1.0 is the number it already has.
    EXPECT_EQ("11=3 14=1 ", Write());
    EXPECT_EQ("", Write()) << "once";

    parameters.ShowStandardValues();
    // Parameter 17 has the standard 2, which is 20 when stored with the factor 0.1. The unit is
    // not written, as it is already 2, and 13 has an empty standard.
    EXPECT_EQ("13= 10=0.00 11=0.00 14=1 16=1 17=20 ", Write()) << "none for the fixed one";

    // This name would be rejected if the user typed it. It comes from the device, so it does not
    // block other changes.
    data.values[13] = u"No. 8/2";
    parameters.ShowAll();
    Choose(6, 0);
    EXPECT_TRUE(parameters.IsValid()) << "what nobody has entered keeps nobody from the rest";
}

TEST_F(ParameterFields, KeepEntriesUntilTheyAreWrittenOrTakenBack)
{
    Type(5, "Other");
    data.values[13] = u"New maker";
    data.values[14] = u"1";
    // Field 5 has an unwritten entry and keeps it. Field 6 is untouched and follows the device to
    // item 1.
    parameters.ShowAll();
    parameters.FillLists();
    EXPECT_EQ(QStringLiteral("Other"), Get(5).text());
    EXPECT_EQ(1, fields.Get<CChoiceBox>(6).GetSelected()) << "others follow";

    // The refusal becomes the tooltip of the icon. The entry stays and is still valid, so the next
    // Write offers it again.
    Write(QStringLiteral("Locked"));
    parameters.ShowAll();
    EXPECT_EQ(QStringLiteral("Other"), Get(5).text());
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(5));
    EXPECT_EQ(QStringLiteral("Locked"), fields.GetStateIcon(5).toolTip());
    EXPECT_TRUE(parameters.IsValid()) << "it can be tried again";

    EXPECT_EQ("13=Other ", Write());
    EXPECT_TRUE(parameters.IsConfirmed(13));
    data.values[13] = u"Old maker";
    EXPECT_FALSE(parameters.IsConfirmed(13)) << "a late answer";
    // The device can also refuse after the writing. It returns true as long as the entry is still
    // there to be marked, and false once it has been taken back.
    EXPECT_TRUE(parameters.SetRefused(13, QStringLiteral("No answer")));
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(5));
    parameters.TakeBack();
    // Goes back to the value shown last, not to "Old maker", which the data set has received since
    // without a ShowAll.
    EXPECT_EQ(QStringLiteral("New maker"), Get(5).text());
    EXPECT_EQ(CSharedIcons::InStep, GetSign(5));
    EXPECT_FALSE(parameters.SetRefused(13, QStringLiteral("Late")));
}

TEST_F(ParameterFields, ConvertNumbersWithTheirUnitWhateverItsCaption)
{
    Choose(3, 1);
    // Field 4 mirrors the unit and follows at once.
    EXPECT_EQ(1, fields.Get<CChoiceBox>(4).GetSelected());
    // 1 bar is 14.5038 psi and 2 bar are 29.0075. The upper limit of 10 bar grows to about 145
    // psi, so both stay valid.
    EXPECT_EQ(QStringLiteral("14.5038"), Get(1).text());
    EXPECT_EQ(QStringLiteral("29.0075"), Get(2).text());
    EXPECT_TRUE(parameters.IsValid()) << "the limits follow";
    // A number typed by the user is kept at his next change of the unit, as he may have typed it
    // for that one. In bar 28 is too much and rejected; back in psi it fits again, and from there
    // on it is converted: 28 psi are 193.053 kPa.
    Type(1, "28");
    Choose(3, 2);
    EXPECT_EQ(QStringLiteral("28"), Get(1).text()) << "typed for the next unit";
    EXPECT_EQ(QStringLiteral("2.00"), Get(2).text());
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(1));
    Choose(3, 1);
    EXPECT_EQ(QStringLiteral("29.0075"), Get(2).text()) << "whatever is wrong with another number";
    EXPECT_EQ(QStringLiteral("28"), Get(1).text());
    Choose(3, 0);
    EXPECT_EQ(QStringLiteral("193.053"), Get(1).text()) << "it has found its unit";
    Type(1, "1");
    Type(2, "5");
    Choose(3, 1);
    // Both were typed, so both stay. Converting just one of them could put the lower limit above
    // the upper one.
    EXPECT_EQ("1 5", (Get(1).text() + u' ' + Get(2).text()).toStdString()) << "a range stays one";

    // The device itself breaks the limit of 10 here. The conversion has to keep 12 bar wrong as
    // 174.045 psi, while 10 bar has to stay just within the limit despite the rounding of 145.038.
    data.values[10] = u"12.00";
    data.values[11] = u"10.00";
    parameters.ShowAll();
    parameters.TakeBack();
    Choose(3, 1);
    EXPECT_EQ(QStringLiteral("174.045"), Get(1).text()) << "nor may a wrong one of the device become right";
    EXPECT_EQ(QStringLiteral("145.038"), Get(2).text());
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(1));
    EXPECT_EQ(CSharedIcons::Changed, GetSign(2)) << "the highest value stays one";
}

TEST_F(ParameterFields, KeepTheExactNumberBehindTheShownOne)
{
    data.values[10] = u"0.00";
    // Two decimals would show 0.00 for this one, so the field shows the exact number instead. For
    // 2.345 the rounded 2.35 is good enough.
    data.exactValues[10] = u"0.004";
    data.values[11] = u"2.35";
    data.exactValues[11] = u"2.345";
    parameters.ShowAll();
    EXPECT_EQ(QStringLiteral("0.004"), Get(1).text()) << "not zero";
    EXPECT_EQ(QStringLiteral("2.35"), Get(2).text());
    Choose(3, 1);
    // Converted from the exact numbers: 2.345 bar are 34.01134 psi, whereas the shown 2.35 would
    // give about 34.08.
    EXPECT_EQ("10=0.05801508 12=1 11=34.01134065 ", Write());
    // The device keeps it as it can.
    data.values[12] = u"1";
    data.values[10] = u"0.06";
    data.exactValues[10] = u"0.05801508";
    data.values[11] = u"34.01";
    data.exactValues[11] = u"34.011341";
    parameters.ShowAll();
    // The device has cut off the last digits of 34.01134065. That counts as the same number and
    // not as a change.
    EXPECT_FALSE(parameters.IsChanged());
    Choose(3, 2);
    // The way back ends at the original 0.004 and 2.345, so changing the unit to and fro does not
    // let a number drift.
    EXPECT_EQ("10=0.004 12=2 11=2.345 ", Write());
}

TEST_F(ParameterFields, NeverConvertANumberAgainThatTheDeviceHasTakenWithoutItsUnit)
{
    Choose(3, 1);
    EXPECT_EQ("10=14.50377 12=1 11=29.00754 ", Write());
    // The numbers were accepted but their unit was not. The device now has 14.50377 and still
    // calls it bar.
    EXPECT_TRUE(parameters.SetRefused(12, QStringLiteral("No answer")));
    data.values[10] = u"14.50377";
    data.values[11] = u"29.00754";
    // Read twice, because a second reading must not convert the numbers either.
    for (int reading = 0; reading < 2; ++reading)
        parameters.ShowAll();
    EXPECT_EQ(QStringLiteral("14.50377"), Get(1).text());
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(1));
    // The numbers are already in the device, so only the unit is still to be written.
    EXPECT_EQ("12=1 ", Write());
    EXPECT_TRUE(parameters.SetRefused(12, QStringLiteral("No answer")));
    data.values[10] = u"210.35"; // somebody else has changed the unit, and it comes last
    data.values[11] = u"420.70";
    data.values[12] = u"1";
    parameters.ShowAll();
    EXPECT_EQ(QStringLiteral("14.50377"), Get(1).text());
    // The device has converted its numbers once more with the new unit, so the user's own are
    // written again. The unit is now the wanted one and is left out.
    EXPECT_EQ("10=14.50377 11=29.00754 ", Write());
}

TEST_F(ParameterFields, ConvertAnEntryWhenItsUnitIsChangedElsewhere)
{
    // Typed as 3 bar. Unlike a change of the unit in the field itself, one made elsewhere converts
    // the entry, to 43.5113 psi; field 1 just shows the device's new value.
    Type(2, "3");
    data.values[12] = u"1";
    data.values[10] = u"14.50";
    data.values[11] = u"29.01";
    parameters.ShowAll();
    EXPECT_EQ(QStringLiteral("14.50"), Get(1).text());
    EXPECT_EQ(QStringLiteral("43.5113"), Get(2).text());
}

TEST_F(ParameterFields, UseSomeOnlyWhileAnotherHasItsValue)
{
    EXPECT_EQ(QStringLiteral("4"), Get(9).text()) << "a tenth of what is stored";
    // Field 9 is in use only while parameter 16 is 1, and it starts as 0.
    EXPECT_FALSE(Get(9).isEnabled());
    Choose(8, 1);
    EXPECT_TRUE(Get(9).isEnabled());
    Type(9, "2.5");
    EXPECT_FALSE(parameters.IsValid()) << "no fractions";
    // Field 9 is off again. Its wrong entry no longer counts, or the user would be stuck with an
    // error that he cannot reach.
    Choose(8, 0);
    EXPECT_TRUE(parameters.IsValid()) << "nobody could correct it";
    EXPECT_EQ("", Write());
    // From here on a field that is out of use is not written.
    table.writesUsedAlone = true;
    parameters.ShowAll();
    EXPECT_TRUE(parameters.IsValid());
    EXPECT_EQ("", Write());
    Choose(8, 1);
    Type(9, "7");
    // 7 on the page is 70 in the device because of the factor of 0.1.
    EXPECT_EQ("16=1 17=70 ", Write());

    data.values[16] = u"1";
    data.values[17] = u"70";
    parameters.ShowAll();
    table.writesUsedAlone = false;
    Type(9, "8");
    Choose(8, 0);
    EXPECT_EQ(CSharedIcons::Changed, GetSign(9));
    // With the switch off a valid entry is written even though its field is disabled, 8 as 80.
    EXPECT_EQ("16=0 17=80 ", Write()) << "what the user has entered is not lost";
}

TEST_F(ParameterFields, TakeBackWhatIsWrongOnceItsFieldIsOff)
{
    using enum SParameterField::EKind;
    // The lower limit and its unit depend on field 8, while the upper limit in field 2 is always
    // in use and has no unit here.
    constexpr SParameterField::SUse IsOn { 16, 1 };
    constexpr SParameterField rows[] = {
        { .field = 8, .parameter = 16, .kind = Position, .items = "Off|On" },
        { .field = 1,
            .parameter = 10,
            .kind = Number,
            .check = SParameterField::Range,
            .usedWhile = IsOn,
            .unitField = 3,
            .limitUnit = u"bar" },
        { .field = 3, .parameter = 12, .kind = Choice, .usedWhile = IsOn, .units = UnitsByValue::Pressure },
        { .field = 2, .parameter = 11, .kind = Number },
    };
    const SParameterTable usedTogether { .fields = rows, .pairs = Pairs };
    // Works on the same page fields as the fixture's own object, but with a table of its own.
    CParameterFields own { fields, usedTogether, data, 2, texts };
    own.FillLists();
    own.ShowAll();
    own.Enable(true);
    // Too much by itself, and twice more than the upper one.
    const std::function<void()> mistakes[] = {
        [&] { Type(1, "11"); },
        [&] { Type(1, "5"); },
        [&] { Choose(3, 1); },
    };
    for (const auto& mistake : mistakes) {
        Choose(8, 1);
        mistake();
        EXPECT_FALSE(own.IsValid());
        // Switching off takes back the mistake, and field 8 has its stored value again, so nothing
        // counts as changed and the next round starts from 1.00.
        Choose(8, 0);
        EXPECT_TRUE(own.IsValid());
        EXPECT_FALSE(own.IsChanged());
        EXPECT_EQ(QStringLiteral("1.00"), Get(1).text());
    }
    Choose(8, 1);
    Type(1, "1.5");
    // 1.5 is valid at this moment and is therefore kept although its field is off.
    Choose(8, 0);
    // Now the pair is wrong, but through a field that is still in use. The first digit may be the
    // beginning of a 10, so 1.5 is not taken back.
    Type(2, "1");
    EXPECT_EQ(QStringLiteral("1.5"), Get(1).text()) << "he may go on to 10";
    EXPECT_FALSE(own.IsValid());
}

TEST_F(ParameterFields, WriteGroupsWithTheirOwnButton)
{
    Type(5, "Other");
    fields.Get<CCheckBox>(10).click();
    // Button 500 writes its own group alone. The name waits for a Write without a button, which in
    // turn leaves such groups out.
    EXPECT_EQ("18=0 ", Write({}, 500));
    EXPECT_EQ("13=Other ", Write());
}

TEST_F(ParameterFields, ShowWhatCannotBeChanged)
{
    EXPECT_EQ(QStringLiteral("Bar"), fields.Get<CLabel>(11).text());
    data.bar = u"bar, in another language";
    // The label shows the caption of the selected unit, so it has to follow when the list is
    // filled again in another language.
    parameters.FillLists();
    EXPECT_EQ(QStringLiteral("bar, in another language"), fields.Get<CLabel>(11).text());
    EXPECT_EQ(QStringLiteral("1.00"), Get(12).text());
    parameters.ShowAsUnknown(12, QStringLiteral("Lost"));
    EXPECT_EQ(QStringLiteral("–"), fields.Get<CLabel>(11).text());
    parameters.ShowValue(13, QStringLiteral("5"));
    Type(13, "6");
    // 13 is a field here and not the parameter of field 5. It has no parameter, so it can be
    // changed but Write passes it over.
    EXPECT_TRUE(parameters.IsChanged(13));
    EXPECT_EQ("", Write()) << "the page does that";
    // Showing the entry as the value makes it the new starting point, which is how the page marks
    // it as done.
    parameters.ShowValue(13, parameters.GetValue(13));
    EXPECT_EQ(QStringLiteral("6"), Get(13).text());
    EXPECT_FALSE(parameters.IsChanged());
}

TEST_F(ParameterFields, NeverShowAnOldValueAsTheOneOfNow)
{
    parameters.ShowAsUnknown(12, QStringLiteral("Lost"));
    parameters.ShowAsUnknown(13, QStringLiteral("Lost"));
    // Reads one parameter alone; the others stay unknown.
    parameters.Show(14);
    EXPECT_EQ(CSharedIcons::NotAvailable, GetSign(5));
    EXPECT_EQ(CSharedIcons::NotAvailable, GetSign(1)) << "its unit is not known";
    // Field 1 recovers although its own parameter was not read again, since just its unit was
    // missing.
    parameters.Show(12);
    EXPECT_EQ(CSharedIcons::InStep, GetSign(1));
}

TEST_F(ParameterFields, CompareTwoLimits)
{
    // The same number as the upper limit, which is allowed.
    Type(1, "2.0");
    EXPECT_TRUE(parameters.IsValid());
    Type(1, "2.5");
    EXPECT_FALSE(parameters.IsValid());
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(1));
    // The pair is wrong as a whole, so both fields are marked although just one was touched.
    // Correcting either of them clears both.
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(2));
    Type(2, "3");
    EXPECT_TRUE(parameters.IsValid());
    EXPECT_EQ(CSharedIcons::Changed, GetSign(1));
}

TEST_F(ParameterFields, NeverWriteAListWithoutAChoice)
{
    // Neither 9 nor 255 belongs to an item of its list. The list shows no selection, and this gap
    // must not be mistaken for a change and written to the device.
    data.values[12] = u"9";
    data.values[14] = u"255";
    parameters.ShowAll();
    EXPECT_EQ(-1, fields.Get<CChoiceBox>(6).GetSelected());
    EXPECT_FALSE(parameters.IsChanged());
    EXPECT_EQ("", Write());
}

}
