/*
 * Builds pages from text tables and checks the fields that come out: their look, their faults of
 * layout, their clicks, their texts and their lookup by number. The fixture turns one large table
 * into a page inside a view, and most of its tests then fetch fields by number and type. Two tests
 * stand apart from the fixture, one with a page that is wrong on purpose and one with tables that
 * cannot be read.
 */
#include "UIFramework/Pages/PageFields.h"
#include "Tests/UIFramework/Control/FakeController.h"
#include "Tests/UIFramework/PageFlaws.h"
#include "Tests/UIFramework/Picture.h"
#include "UIFramework/Display/Dial.h"
#include "UIFramework/Display/HealthBar.h"
#include "UIFramework/Display/Lamp.h"
#include "UIFramework/Display/Thermometer.h"
#include "UIFramework/Display/TravelBar.h"
#include "UIFramework/Display/ValueBox.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/OptionButton.h"

#include <QProgressBar>
#include <QTest>

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

// The first entry gives the size of the page and must come before any field. After it a line holds
// the kind, the number or a dash for a field that is not looked up, then x, y, width and height,
// then a caption in quotes and words for look and state. A group stands before the fields that lie
// in it.
constexpr char Overview[] = R"(
page 447 308
lamp    213   6   4  14  13
label     -  26   4  48  14  "Active Alarms:" soft
label   216  75   4  24  14  "2" chipStrong centre
label     - 114   4  22  14  "Alarm:" soft
label   219 137   4 140  14  "Cycle counter limit exceeded" chip
label   466 361   4  25  14  "F M" chipAlarm centre
label   465 387   4  25  14  "OOS" chipWarning centre
label   464 413   4  25  14  "DTM" chipStrong centre
label     -  10  29 120  10  "DASHBOARD" title
button  710 265  26  50  15  "Back" icon:233
button  715 327  26  50  15  "Configuration"
button  711 389  26  50  15  "Sound OFF"

group     -   6  48  48 220  "Setpoint"
value   101  10  58  40  12
travel  102  11  72  38 192
group     -  53  48  48 220  "Position"
value   103  57  58  40  13
travel  104  59  72  38 192
group     -   6 269  95  36  "Deviation"
value   105  27 279  52  22

group     - 103  48 116  53  "Setpoint Mode"
option  111 109  61  56  10  "DTM Mode" first
option  112 109  73  81  10  "Local Override Mode"
option  113 109  85  68  10  "Automatic Mode"
check   114 197  61  14  10
group     - 221  48 225  53  "Service Status"
label     - 228  60  95  12  "Put device Out of Service?" centre
button  121 229  78  40  15  "Yes"
button  122 284  78  40  15  "No" disabled
label     - 325  62  45  10  "Target Mode:" soft
entry   123 371  59  72  12  "AUTO" readonly
choice  124 371  79  72  30  state

group     - 103 101 284 105  "Health Status"
label     - 108 123  38  10  "Valve:" soft
health  131 147 121  45  12
health  132 198 121 101  12
health  133 306 121  47  12
label     - 108 144  38  10  "Actuator:" soft
entry   134 165 142  60  13  "12.50" right state
entry   135 250 142  60  13  "240.0" right state
entry   136 315 142  60  13  "50.0" right disabled
progress 137 108 165 200  10
lamp    138 108 180  10  10
label     - 122 180  60  10  "Test in progress"
group     - 389 101  57 105  "Temperature"
thermometer 141 394 112  43  75
value   142 397 191  38  12
group     - 103 207 343  99  "Pressures"
dial    151 106 226  83  73
dial    152 190 226  83  73
dial    153 274 226  83  73
)";

struct PageFields : testing::Test {
    CFakeController controller;
    CApplicationViewBase view { 1100, controller };
    // Built last, since it fills the page of the view and takes its captions through the
    // controller's texts.
    CPageFields fields { view.GetPage(), ReadPageTable(Overview), controller.texts };

    void Show()
    {
        // At 6 pixels for 4 units across and 13 for 8 down, the page of 447 by 308 needs 670.5 by
        // 500.5 pixels, so it just fits.
        view.resize(672, 502);
        controller.window->resize(672, 502);
        controller.window->show();
        // A field can take the focus only in the active window.
        QApplication::setActiveWindow(controller.window.get());
        QApplication::processEvents();
    }
};

TEST_F(PageFields, ShowsEveryKind)
{
    fields.Get<CLamp>(213).SetState(ELamp::Alarm);
    fields.Get<CLamp>(138).SetState(ELamp::Busy);
    for (const int number : { 101, 103, 105, 142 })
        fields.Get<CValueBox>(number).SetUnit(QStringLiteral("%"));
    fields.Get<CValueBox>(101).SetValue(62);
    fields.Get<CValueBox>(101).AllowEntry(true);
    fields.Get<CValueBox>(103).SetValue(61.7);
    fields.Get<CValueBox>(105).SetValue(0.3);
    fields.Get<CValueBox>(105).SetFontSize(16);
    fields.Get<CValueBox>(142).SetValue(31.4);
    fields.Get<CTravelBar>(102).Set({ .value = 62, .isSetpoint = true });
    fields.Get<CTravelBar>(102).AllowEntry(true);
    fields.Get<CTravelBar>(104).Set({ .value = 61.7 });
    fields.Get<COptionButton>(111).setChecked(true);
    fields.Get<CCheckBox>(114).setChecked(true);
    fields.Get<CChoiceBox>(124).SetItems({ QStringLiteral("Stainless steel") });
    fields.Get<CChoiceBox>(124).Select(0);
    fields.GetStateIcon(124).SetIcon(CSharedIcons::Changed);
    fields.GetStateIcon(135).SetIcon(CSharedIcons::Rejected);
    fields.Get<CEntryBox>(135).SetRejected(true);
    fields.Get<CHealthBar>(131).SetPercent(100);
    fields.Get<CThermometer>(141).Set({ .value = 31.4 });
    fields.Get<QProgressBar>(137).setValue(60);
    fields.Get<CDial>(151).Set({ .value = 5.62, .valueText = QStringLiteral("5.62"), .unit = QStringLiteral("bar") });
    // The boundaries rise from the minimum to the maximum, and 154 lies between the inner two.
    // Dial 153 gets no value, so the picture also holds a dial as it was built.
    fields.Get<CDial>(152).Set({ .minimum = -1000,
        .maximum = 1000,
        .boundaries = { -800, -700, 700, 800 },
        .value = 154,
        .valueText = QStringLiteral("154"),
        .unit = QStringLiteral("kPa") });
    Show();
    // Comes after Show(), which makes the window active, so that the picture has an entry with the
    // focus.
    fields.Get<CEntryBox>(134).setFocus();
    SavePicture(view, QStringLiteral("overview"));
    // No flaws join to an empty text. If there are some, the message lists them one below the
    // other.
    EXPECT_EQ(QString(), FindPageFlaws(view.GetPage()).join(u'\n'))
        << FindPageFlaws(view.GetPage()).join(u'\n').toStdString();
}

TEST(PageFlaws, AreFound)
{
    CFakeController controller;
    CApplicationViewBase view(1, controller);
    const CPageFields fields(view.GetPage(), ReadPageTable(R"(
page 200 100
group   - 0 0 200 100 "Frame"
label   - 10 10  10 8 "Manufacturer:"
label   - 10 30  60 8 "Size:"
entry   1 60 28  60 13
button  2 10 60  50 15 "Diagnostic Alarms"
)"),
        controller.texts);
    view.resize(400, 300);
    // Flaws are measured against the page's present size, so it gets that of its table: 200 * 6 /
    // 4 = 300 and 100 * 13 / 8 = 162.5, rounded up.
    view.GetPage().resize(300, 163);
    // The first label has 15 pixels for its long word, the entry starts at 60 while the label
    // beside it reaches to 70, and the button has 71 pixels for its two words. The frame behind
    // them adds nothing.
    EXPECT_EQ(3, FindPageFlaws(view.GetPage()).size());
}

TEST_F(PageFields, GroupsTakeNoClicksFromTheirFields)
{
    Show();
    for (const int number : { 102, 111, 121, 134, 151 }) {
        const QWidget* field = fields.Find(number);
        // childAt() returns the topmost child at a point, so a group in front of its fields would
        // show up here in place of the field.
        EXPECT_EQ(field, view.GetPage().childAt(field->geometry().center())) << number;
    }
    // The table says 30 units, which would be about 49 pixels for the closed field.
    EXPECT_EQ(22, fields.Find(124)->height()) << "the height of a choice in a table is that of its list";
}

TEST_F(PageFields, SpeaksTheLanguageOfNow)
{
    struct CGerman final : ITextResource {
        QString GetText(const QString& key) const override
        {
            // Knows a single text. For other keys it answers with the key behind two hash signs,
            // as a mark that there is none.
            return key == QStringLiteral("CAPTION_Yes") ? QStringLiteral("Ja") : QStringLiteral("##") + key;
        }
        QString GetTextById(std::uint32_t) const override { return {}; }
    };
    EXPECT_EQ(QStringLiteral("Yes"), fields.Get<CButton>(121).text());
    fields.ApplyTexts(CGerman());
    EXPECT_EQ(QStringLiteral("Ja"), fields.Get<CButton>(121).text());
    // The marked answer is not shown: the button keeps the caption from its table.
    EXPECT_EQ(QStringLiteral("No"), fields.Get<CButton>(122).text());
}

TEST_F(PageFields, NamesTheFieldThatIsMissing)
{
    EXPECT_THROW(fields.Get<CEntryBox>(999), std::invalid_argument);
    // Field 121 exists but is a button, so asking for it as another type fails like a number that
    // is not there.
    EXPECT_THROW(fields.Get<CEntryBox>(121), std::invalid_argument);
    // Its line in the table lacks the word "state", so it has no icon.
    EXPECT_THROW(fields.GetStateIcon(121), std::invalid_argument);
}

TEST(PageTable, TellsTheLineThatItCannotRead)
{
    // A faulty table and a part of the message that it must cause. In the fourth the width has the
    // letter o for a zero. In the seventh 95 + 10 = 105 goes beyond the width of 100.
    const std::pair<const char*, const char*> cases[] = {
        { "label - 0 0 10 8", "size of the page" },
        { "page 100 50\nlable - 0 0 10 8", "unknown kind" },
        { "page 100 50\nlabel - 0 0 10", "missing" },
        { "page 100 50\nlabel - 0 0 1o 8", "no number" },
        { "page 100 50\nlabel - 0 0 10 8 bright", "unknown word" },
        { "page 100 50\nlabel - 0 0 10 8 \"Size:", "closing quote" },
        { "page 100 50\nlabel - 95 0 10 8", "outside" },
        { "page 100 50\nentry 5 0 0 10 8\nentry 5 20 0 10 8", "twice" },
    };
    for (const auto& [text, complaint] : cases) {
        try {
            ReadPageTable(text);
            // Reached only if the table was accepted. An exception of another type is not caught
            // below and fails the test as well.
            ADD_FAILURE() << text;
        } catch (const std::invalid_argument& failure) {
            EXPECT_NE(std::string::npos, std::string(failure.what()).find(complaint)) << failure.what();
        }
    }
    // A hash sign within quotes belongs to the caption, while the one after them starts a comment.
    // The backslash and the n in the table become a line break. A label that fills the page
    // exactly is not outside.
    EXPECT_EQ(
        QStringLiteral("a # b\nc"), ReadPageTable("page 9 9\nlabel - 0 0 9 9 \"a # b\\nc\" # d").fields[0].caption);
}

}
