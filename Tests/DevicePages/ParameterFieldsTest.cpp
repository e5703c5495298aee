#include "DevicePages/ParameterFields.h"
#include "Tests/UIFramework/Control/FakeController.h"
#include "Tests/UIFramework/ShownWindow.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/EntryBox.h"

#include <QtTest/QTest>

#include <gtest/gtest.h>

namespace {

constexpr char Page[] = R"(
page 200 200
entry  1 20  10 60 13 state
entry  2 20  30 60 13 state
choice 3 90  10 60 13
choice 4 90  30 60 13 disabled
entry  5 20  50 60 13 state
choice 6 20  70 60 13 state
entry  7 20  90 60 13 state
)";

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
        .isAlwaysConverted = true },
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
};
constexpr std::uint32_t WriteOrder[] = { 13, 10, 12, 11, 14, 15 };
constexpr SParameterPair Pairs[] = { { 10, 11, true } };
constexpr SParameterTable Table { Fields, WriteOrder, Pairs };

// A data set of a few values.
class CFakeDataSet final : public IDirectParameterAccess {
public:
    std::map<std::int32_t, _bstr_t> values
        = { { 10, u"1.00" }, { 11, u"2.00" }, { 12, u"2" }, { 13, u"Maker   " }, { 14, u"0" }, { 15, u"50" } };

    IParameterDescription* GetParameter(std::int32_t, std::int32_t parameter) override
    {
        if (parameter == 12)
            return Make<CEnumParameterDescriptor>(
                u"<ChoiceCollection><Choice caption='Kilopascal' tag='0'/><Choice caption='PSI' tag='1'/>"
                u"<Choice caption='Bar' tag='2'/></ChoiceCollection>",
                parameter);
        return Make<CNumericParameterDescriptor>(u"", parameter);
    }

private:
    template <class Descriptor> IParameterDescription* Make(const _bstr_t& details, std::int32_t parameter)
    {
        auto descriptor = std::make_unique<Descriptor>(nullptr, parameter);
        descriptor->Read(CParameterDescriptor::FindControlData(
            u"<ControlData min='0' max='10' value='" + values[parameter] + u"'>" + details + u"</ControlData>"));
        m_last = std::move(descriptor);
        return m_last.get();
    }

    std::unique_ptr<IParameterDescription> m_last;
};

class ParameterFields : public testing::Test {
protected:
    void SetUp() override
    {
        window.Show();
        parameters.FillLists();
        ShowAll();
        parameters.Enable(true);
    }
    void ShowAll()
    {
        for (const SParameterField& row : Fields)
            parameters.Show(row.parameter);
    }
    void Type(int field, const char* text)
    {
        auto& entry = Get(field);
        entry.selectAll();
        QTest::keyClicks(&entry, QString::fromLatin1(text));
    }
    void Choose(int field, int position)
    {
        auto& choice = fields.Get<CChoiceBox>(field);
        choice.setFocus();
        QTest::keyClick(&choice, position > choice.GetSelected() ? Qt::Key_Down : Qt::Key_Up);
        ASSERT_EQ(position, choice.GetSelected());
    }
    CEntryBox& Get(int field) { return fields.Get<CEntryBox>(field); }
    int GetSign(int field) { return fields.GetStateIcon(field).GetIcon(); }
    std::string Write(const QString& refusal = {})
    {
        std::string written;
        parameters.Write([&](std::uint32_t parameter, const QString& value) {
            written += std::to_string(parameter) + "=" + value.toStdString() + " ";
            return parameter == 13 ? refusal : QString();
        });
        return written;
    }

    CFakeController::CTexts texts;
    CFakeDataSet data;
    CShownWindow window;
    CPageFields fields { window, ReadPageTable(Page), texts };
    CParameterFields parameters { fields, Table, data, 2, texts };
};

TEST_F(ParameterFields, TellWhatDiffersFromTheDataSet)
{
    EXPECT_FALSE(parameters.IsChanged());
    Type(5, "Other");
    EXPECT_EQ(CSharedIcons::Changed, GetSign(5));
    Type(5, "No. 7");
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(5));
    EXPECT_FALSE(parameters.IsValid());
    Type(5, "Maker");
    EXPECT_EQ(CSharedIcons::InStep, GetSign(5));
    Choose(6, 1);
    EXPECT_EQ("13=Maker 10=1.00 12=2 11=2.00 14=1 15=50 ", Write());
    EXPECT_EQ(CSharedIcons::Changed, GetSign(6)) << "written is what comes back";

    parameters.ShowStandardValues();
    EXPECT_TRUE(parameters.IsChanged());
    EXPECT_EQ("13= 10=0.00 12=2 11=0.00 14=1 15= ", Write());
}

TEST_F(ParameterFields, KeepAndMarkWhatWasRefused)
{
    Type(5, "Other");
    Write(QStringLiteral("Locked"));
    ShowAll();
    EXPECT_EQ(QStringLiteral("Other"), Get(5).text());
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(5));
    EXPECT_EQ(QStringLiteral("Locked"), fields.GetStateIcon(5).toolTip());
    EXPECT_TRUE(parameters.IsValid()) << "it can be tried again";
    parameters.ForgetRefusals();
    ShowAll();
    EXPECT_EQ(QStringLiteral("Maker"), Get(5).text());
}

TEST_F(ParameterFields, ConvertNumbersWithTheirUnitWhateverItsCaption)
{
    Choose(3, 1);
    EXPECT_EQ(1, fields.Get<CChoiceBox>(4).GetSelected());
    EXPECT_EQ(QStringLiteral("14.5038"), Get(1).text());
    EXPECT_EQ(QStringLiteral("29.0075"), Get(2).text());
    EXPECT_TRUE(parameters.IsValid()) << "the limits follow";
    Type(1, "28");
    Choose(3, 2);
    EXPECT_EQ(QStringLiteral("28"), Get(1).text()) << "typed for the next unit";
    EXPECT_EQ(QStringLiteral("2"), Get(2).text());
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(1));
    Choose(3, 1);
    EXPECT_EQ(QStringLiteral("29.0075"), Get(2).text()) << "whatever is wrong with another number";
    EXPECT_EQ(QStringLiteral("28"), Get(1).text());
    Choose(3, 0);
    EXPECT_EQ(QStringLiteral("193.053"), Get(1).text()) << "it has found its unit";

    data.values[10] = u"12.00";
    data.values[11] = u"10.00";
    ShowAll();
    Choose(3, 1);
    EXPECT_EQ(QStringLiteral("174.045"), Get(1).text()) << "nor may a wrong one of the device become right";
    EXPECT_EQ(QStringLiteral("145.038"), Get(2).text());
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(1));
    EXPECT_EQ(CSharedIcons::Changed, GetSign(2)) << "the highest value stays one";
}

TEST_F(ParameterFields, NeverShowAnOldValueAsTheOneOfNow)
{
    parameters.ShowAsUnknown(12, QStringLiteral("Lost"));
    parameters.ShowAsUnknown(13, QStringLiteral("Lost"));
    parameters.Show(14);
    EXPECT_EQ(CSharedIcons::NotAvailable, GetSign(5));
    EXPECT_EQ(CSharedIcons::NotAvailable, GetSign(1)) << "its unit is not known";
    parameters.Show(12);
    EXPECT_EQ(CSharedIcons::InStep, GetSign(1));
}

TEST_F(ParameterFields, CompareTwoLimits)
{
    Type(1, "2.0");
    EXPECT_TRUE(parameters.IsValid());
    Type(1, "2.5");
    EXPECT_FALSE(parameters.IsValid());
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(1));
    EXPECT_EQ(CSharedIcons::Rejected, GetSign(2));
    Type(2, "3");
    EXPECT_TRUE(parameters.IsValid());
    EXPECT_EQ(CSharedIcons::Changed, GetSign(1));
}

TEST_F(ParameterFields, NeverWriteAListWithoutAChoice)
{
    data.values[12] = u"9";
    data.values[14] = u"255";
    ShowAll();
    EXPECT_EQ("13=Maker 10=1.00 11=2.00 15=50 ", Write());
    EXPECT_FALSE(parameters.IsChanged());
}

}
