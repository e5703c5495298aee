/*
 * Exercises the widgets that display values: scales, travel bar, value box, grid, plot and bar
 * chart. The widgets with input get real mouse and key events, and callbacks collect what they
 * report, to show that they speak up for the user's actions and not for changes made by the
 * program. Plots are rendered into images whose pixels are checked, are saved and loaded again,
 * and get values that no axis can show. Some pictures go to SavePicture, for looks that no
 * expectation describes.
 */
#include "Tests/FullDisk.h"
#include "Tests/TemporaryFolder.h"
#include "Tests/UIFramework/Picture.h"
#include "Tests/UIFramework/ShownWindow.h"
#include "UIFramework/Display/BarChart.h"
#include "UIFramework/Display/Grid.h"
#include "UIFramework/Display/Plot.h"
#include "UIFramework/Display/Scale.h"
#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Display/TravelBar.h"
#include "UIFramework/Display/ValueBox.h"

#include <QFile>
#include <QTest>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace {

using Marks = std::vector<double>;

TEST(Scale, ChoosesRoundMarks)
{
    // Marks are multiples of a round step that lie within the limits and are not too close. Here
    // 120 units share 280 pixels: a step of 20 puts the marks about 47 pixels apart, while 10
    // would put them 23 apart, less than the 28 asked for.
    EXPECT_EQ((Marks { 0, 20, 40, 60, 80, 100 }), ChooseScale(-10, 110, 280, 28).marks);
    EXPECT_EQ((Marks { -0.5, 0, 0.5 }), ChooseScale(-0.6, 0.7, 100, 30).marks);
    EXPECT_EQ(QStringLiteral("0.5"), ChooseScale(-0.6, 0.7, 100, 30).Format(0.5));
    EXPECT_EQ(QStringLiteral("2000"), ChooseScale(0, 10000, 100, 20).Format(2000));
    const double infinite = std::numeric_limits<double>::infinity();
    // None of these is a range: it is empty, reversed or not finite. The pair at 1e300 is empty
    // too, since adding 1 to so large a double changes nothing.
    for (const auto& [minimum, maximum] :
        { std::pair(5.0, 5.0), { 10.0, 0.0 }, { 0.0, infinite }, { 1e300, 1e300 + 1 }, { std::nan(""), 1.0 } })
        EXPECT_TRUE(ChooseScale(minimum, maximum, 100, 20).marks.empty()) << minimum;
    // Near 1e17 neighbouring doubles lie 16 apart, so adding a small step may give the same number
    // again, and a loop that waits to pass the maximum would never end.
    EXPECT_GE(100U, ChooseScale(1e17, 1e17 + 100, 100, 20).marks.size()) << "it comes to an end";
}

TEST(Scale, ShowsNoSignOfZero)
{
    // The sign depends on the rounded text, not on the value: -0.04 becomes 0.0 with one decimal,
    // while -0.06 rounds to -0.1 and keeps its sign.
    for (const auto& [value, decimals, text] : { std::tuple(-0.04, 1, "0.0"), { -0.06, 1, "-0.1" }, { -0.4, 0, "0" },
             { -0.0, 2, "0.00" }, { 0.004, 2, "0.00" } })
        EXPECT_EQ(text, FormatFixed(value, decimals).toStdString()) << value;
}

// Sends a move with the left button held, as in the middle of a drag. The event is delivered
// directly, so the widget has handled it on return.
void MoveMouse(QWidget& widget, const QPoint& place)
{
    QMouseEvent event(QEvent::MouseMove, place, widget.mapToGlobal(place), Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(&widget, &event);
}

TEST(TravelBar, TellsTheValueUnderTheMouseWhileEntryIsAllowed)
{
    CTravelBar bar;
    bar.resize(57, 300);
    std::vector<double> dragged;
    std::vector<double> released;
    bar.onDrag = [&](double value) { dragged.push_back(value); };
    bar.onRelease = [&](double value) { released.push_back(value); };
    // The press reports nothing by itself; each move is a drag and the end is a release. On the
    // 300 pixels the middle, 150, stands for 50, and both edges give the ends of the scale, 110
    // above and -10 below.
    const auto drag = [&] {
        QTest::mousePress(&bar, Qt::LeftButton, {}, { 30, 100 });
        MoveMouse(bar, { 30, 0 });
        MoveMouse(bar, { 30, 150 });
        QTest::mouseRelease(&bar, Qt::LeftButton, {}, { 30, 299 });
    };
    drag();
    // Entry is barred until AllowEntry(true), so the first drag must leave no trace.
    EXPECT_TRUE(dragged.empty() && released.empty());
    bar.AllowEntry(true);
    drag();
    EXPECT_EQ((std::vector<double> { 110, 50 }), dragged);
    EXPECT_EQ(std::vector<double> { -10 }, released);
    QTest::mousePress(&bar, Qt::LeftButton, {}, { 30, 100 });
    bar.AllowEntry(false);
    QTest::mouseRelease(&bar, Qt::LeftButton, {}, { 30, 8 });
    EXPECT_EQ(1u, released.size()) << "a setpoint was sent after entry had been barred";
}

// A value leaves the box on Return and in no other way: SetValue, leaving the box and text that is
// no number send nothing.
TEST(ValueBox, SendsWhatIsConfirmedAlone)
{
    CShownWindow window;
    CValueBox box(&window);
    CEntryBox other(&window);
    box.resize(60, 20);
    other.move(100, 0);
    std::vector<double> entered;
    box.onEnter = [&](double value) { entered.push_back(value); };
    box.SetValue(50);
    box.AllowEntry(true);
    window.Show();
    const auto type = [&](const char* text) {
        // Focus goes elsewhere first, so each entry begins anew. The keys then go to whichever
        // widget has taken the focus, which need not be the box itself.
        other.setFocus();
        box.setFocus(Qt::MouseFocusReason);
        QTest::keyClicks(QApplication::focusWidget(), QLatin1String(text));
    };
    type("-0.04");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    // Types nothing; it opens the entry so that its text can be read. The value sent was the exact
    // -0.04, but it is shown rounded and without a sign.
    type("");
    EXPECT_EQ(QStringLiteral("0.0"), dynamic_cast<QLineEdit&>(*QApplication::focusWidget()).text());
    // A comma is taken for a decimal point, so 42.5 is sent.
    type("42,5");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_EQ((std::vector { -0.04, 42.5 }), entered);
    type("7");
    // Leaving without Return drops the 7, and the box goes back to the last value that was
    // confirmed.
    other.setFocus();
    EXPECT_EQ(42.5, box.GetValue());
    type("4x");
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    EXPECT_EQ(2u, entered.size());
    box.AllowEntry(false);
    EXPECT_EQ(42.5, box.GetValue());
}

// Callbacks are for clicks of the user. Rows, colours, icons and checks set by the program must
// not trigger them, or a page that fills its grid would take its own data for input.
TEST(Grid, TellsWhatTheUserDoesAlone)
{
    CShownWindow window;
    CGrid grid(&window);
    grid.resize(640, 230);
    window.resize(660, 250);
    grid.SetColumns({ { .heading = QStringLiteral("Category"), .width = 148 },
        { .heading = QStringLiteral("Alarm"), .isStretched = true },
        { .heading = QStringLiteral("Received Order"), .width = 60, .kind = SGridColumn::Number },
        { .heading = QStringLiteral("Enabled"), .width = 60, .kind = SGridColumn::Check } });
    int selections = 0;
    int checks = 0;
    grid.onSelect = [&](int) { ++selections; };
    grid.onCheck = [&](int, int) { ++checks; };
    // Each row has three texts for four columns; the last column holds a check box instead. The
    // many rows make the grid far higher than its window.
    for (int row = 0; row < 10000; ++row)
        grid.AddRow({ QStringLiteral("Failure"), QStringLiteral("Supply pressure low"), QString::number(row + 1) });
    grid.SetColours(0, 0, Colours::AlarmPale);
    grid.SetIcon(0, 0, CSharedIcons::Failure);
    grid.SetColours(1, 1, Colours::WarningPale, true);
    grid.SetChecked(1, 3, true);
    window.Show();
    // SetChecked above has already changed a box, yet nothing was reported.
    EXPECT_EQ(0, selections + checks);
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, grid.visualItemRect(grid.item(2, 0)).center());
    EXPECT_EQ(1, selections);
    SavePicture(window, QStringLiteral("grid"));
    const QRect cell = grid.visualItemRect(grid.item(1, 3));
    // The check box sits at the left edge of its cell, so the click goes 9 pixels in from there
    // and not to the centre. It clears the check that the program had set.
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, QPoint(cell.left() + 9, cell.center().y()));
    EXPECT_EQ(1, checks);
    EXPECT_FALSE(grid.IsChecked(1, 3));
    grid.AllowEntry(false);
    QTest::mouseClick(grid.viewport(), Qt::LeftButton, {}, QPoint(cell.left() + 9, cell.center().y()));
    EXPECT_EQ(1, checks);
    // A row added while entry is barred must be barred as well, not only those that were there
    // when AllowEntry was called.
    EXPECT_FALSE(grid.item(grid.AddRow({}), 3)->flags().testFlag(Qt::ItemIsUserCheckable));
}

// Draws a step test of nine levels, two seconds each, from 0 to 18, which fits the time axis from
// -1 to 19. The references stay in use while further channels are added, so the plot must not move
// its channels in memory.
void FillSteps(CPlot& plot)
{
    plot.title = QStringLiteral("Multi Step Test");
    plot.horizontal = { .title = QStringLiteral("Time [s]"), .minimum = -1, .span = 20 };
    plot.vertical.front().title = QStringLiteral("Position [%]");
    auto& setpoint = plot.AddChannel(QStringLiteral("Input Setpoint"), PlotLines::Setpoint);
    auto& position = plot.AddChannel(QStringLiteral("Output Position"), PlotLines::Position);
    auto& step = plot.AddChannel(QStringLiteral("Step Start"), PlotLines::StepStart);
    const double levels[] = { 50, 60, 50, 40, 50, 70, 50, 30, 50 };
    double value = 50;
    for (int index = 0; index < 9; ++index) {
        // Two points per level make the edges upright: the first level ends at (2, 50) and the
        // second begins at (2, 60).
        setpoint.points.emplace_back(index * 2, levels[index]);
        setpoint.points.emplace_back(index * 2 + 2, levels[index]);
        for (int sample = 0; sample < 20; ++sample) {
            // The position covers a fifth of the remaining way with each sample: towards 60 it
            // goes 50, 52, 53.6 and so on. After 20 samples about one percent of the step is left,
            // and the next level starts from there.
            value += (levels[index] - value) * 0.2;
            position.points.emplace_back(index * 2 + sample / 10.0, value);
        }
        plot.notes.push_back({ { index * 2 + 1.0, 45 }, QString::number(index + 1) });
    }
    // Two points at the same time give an upright line, at the start of the fourth level.
    step.points = { { 6, 0 }, { 6, 100 } };
}

TEST(Plot, LooksAsItShould)
{
    CShownWindow window;
    window.resize(632, 530);
    CPlot steps(&window);
    steps.setGeometry(0, 0, 632, 530);
    FillSteps(steps);
    window.Show();
    SavePicture(steps, QStringLiteral("plot"));

    steps.title = QStringLiteral("Data Logger");
    steps.vertical.push_back({ .title = QStringLiteral("Temperature [\u00B0C]"), .minimum = -20, .span = 100 });
    steps.vertical.push_back({ .title = QStringLiteral("Pressure / Friction [bar]"), .minimum = 0, .span = 10 });
    // The last argument is the index of the vertical axis, so the axes have to be added before.
    // Pressure and friction share axis 2.
    steps.AddChannel(QStringLiteral("Temperature"), PlotLines::Third, 1).points = { { 0, 20 }, { 18, 31 } };
    steps.AddChannel(QStringLiteral("Supply Pressure"), PlotLines::Fifth, 2).points = { { 0, 7 }, { 18, 7.5 } };
    steps.AddChannel(QStringLiteral("Friction"), PlotLines::Eighth, 2).points = { { 0, 5 }, { 18, 6 } };
    SavePicture(steps, QStringLiteral("plot-axes"));

    CBarChart bars;
    // The chart has no parent here, so it is given the look itself.
    ApplyLook(bars);
    bars.resize(600, 300);
    bars.SetTitles(QStringLiteral("Position (%)"), QStringLiteral("Occurrences (%)"));
    bars.SetBars({ 1, 2, 4, 8, 30, 22, 9, 7, 5, 4, 3, 2, 1, 1, 0.5, 0.5 });
    SavePicture(bars, QStringLiteral("bars"));
}

// Load matches channels by name: a channel found in the file gets its points, one that is not
// there is emptied, and axes and notes come from the file too. A load or save that fails must
// leave what was there before.
TEST(Plot, FindsItsChannelsAgainInAFile)
{
    const TemporaryFolder folder;
    const QString path = QString::fromStdString((folder.Path() / "test.mst").string());
    CPlot saved;
    FillSteps(saved);
    ASSERT_TRUE(saved.Save(path));

    CPlot loaded;
    auto& position = loaded.AddChannel(QStringLiteral("Output Position"), PlotLines::Position);
    auto& other = loaded.AddChannel(QStringLiteral("Other"), PlotLines::Position);
    other.points = { { 1, 1 } };
    ASSERT_TRUE(loaded.Load(path));
    EXPECT_EQ(saved.FindChannel(position.name)->points, position.points);
    EXPECT_TRUE(other.points.empty());
    EXPECT_EQ(-1, loaded.horizontal.minimum);
    EXPECT_EQ(9u, loaded.notes.size());

    // One has a foreign format, one lacks its channels, one has an object in place of their list
    // and one breaks off in the middle.
    for (const char* content :
        { R"({"format":"something","kind":"","channels":[]})", R"({"format":"plot 1","kind":""})",
            R"({"format":"plot 1","kind":"","channels":{}})", R"({"format":"plot 1","kind":"","channels":[)" }) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly | QIODevice::Truncate));
        file.write(content);
        file.close();
        EXPECT_FALSE(loaded.Load(path)) << content;
    }
    // The refused contents have not cost the points loaded before.
    EXPECT_FALSE(position.points.empty());
    EXPECT_FALSE(loaded.Load(path + QStringLiteral("x")));
    EXPECT_FALSE(loaded.Load(QStringLiteral("/dev/zero"))) << "it has no end";
    // Saving writes the kind into the file, and Load compares it with its own, so the plot without
    // this kind can no longer read the file.
    loaded.fileKind = QStringLiteral("Ramp Test");
    EXPECT_TRUE(loaded.Save(path));
    EXPECT_FALSE(saved.Load(path)) << "of another kind";
    {
        // The disk is full only within this block. The failed save must not have touched the
        // earlier file, which is read again below.
        const FullDisk disk(100);
        EXPECT_FALSE(saved.Save(path));
    }
    EXPECT_TRUE(loaded.Load(path)) << "it is still there";
    EXPECT_FALSE(loaded.Save(QStringLiteral("/no/such/folder/a.mst")));
}

// Measured values can be anything, so painting has to get through infinities, gaps and numbers far
// beyond what a pixel coordinate can hold.
TEST(Plot, PaintsWhateverValuesItGets)
{
    CPlot plot;
    plot.resize(400, 300);
    const double infinite = std::numeric_limits<double>::infinity();
    for (const SPlotLine& line : { PlotLines::Position, PlotLines::StepStart })
        plot.AddChannel({}, line).points = { { 0, 0 }, { 1, 1e300 }, { 2, std::nan("") }, { 3, -infinite },
            { 3.5, -infinite }, { infinite, 5 }, { infinite, 6 }, { 4, -1e30 }, { 1e30, 50 } };
    QImage picture(plot.size(), QImage::Format_RGB32);
    plot.render(&picture);
    plot.ClearData();
    // Both points lie far outside the picture, but the line between them crosses it and has to be
    // seen. ClearData has emptied the channels without removing them.
    plot.GetChannels().front()->points = { { -1e6, 50 }, { 1e6, 50 } };
    plot.render(&picture);
    // The plotting area goes from 50 pixels below the top to 38 above the bottom, so 50, halfway
    // up the axis, lies at 156.
    const int middle = (50 + 300 - 38) / 2;
    EXPECT_EQ(PlotLines::Position.colour, picture.pixelColor(200, middle));
    // So small a span makes a division by it overflow; the zero and infinite spans below are no
    // better for computing a scale.
    plot.horizontal.span = 1e-320;
    plot.render(&picture);
    plot.horizontal.span = 0;
    plot.vertical.front().span = infinite;
    plot.render(&picture);
}

// A point without a value interrupts the line. The gap has to survive saving and loading, and
// neither the painting nor FindValue may bridge it.
TEST(Plot, LeavesGapsOpen)
{
    const TemporaryFolder folder;
    const QString path = QString::fromStdString((folder.Path() / "test.mst").string());
    CPlot plot;
    plot.resize(400, 300);
    const double none = std::nan("");
    plot.AddChannel({}, PlotLines::Position).points = { { 0, 50 }, { 40, 50 }, { 41, none }, { 60, 50 }, { 100, 50 } };
    ASSERT_TRUE(plot.Save(path));
    plot.ClearData();
    ASSERT_TRUE(plot.Load(path));
    const SPlotChannel& channel = *plot.GetChannels().front();
    // 50 lies between the empty point at 41 and the next value at 60, so there is nothing to
    // interpolate; 80 lies between two real points.
    EXPECT_EQ(std::nullopt, channel.FindValue(50));
    EXPECT_EQ(50, channel.FindValue(80));
    QImage picture(plot.size(), QImage::Format_RGB32);
    plot.render(&picture);
    const int middle = (50 + 300 - 38) / 2;
    // The area begins 48 pixels from the left and ends 14 from the right, 338 wide: 20 falls on
    // pixel 115, 50 on 217 and 80 on 318.
    const auto isDrawn = [&](double x) {
        return picture.pixelColor(48 + int(x / 100 * (400 - 48 - 14)), middle) == PlotLines::Position.colour;
    };
    EXPECT_TRUE(isDrawn(20));
    EXPECT_FALSE(isDrawn(50));
    EXPECT_TRUE(isDrawn(80));
}

TEST(Plot, FindsValuesBetweenPoints)
{
    const SPlotChannel channel { .name = {}, .title = {}, .line = {}, .points = { { 1, 10 }, { 3, 20 } } };
    // Halfway between 1 and 3 gives halfway between 10 and 20. The last point itself still counts,
    // but nothing is continued beyond the ends.
    EXPECT_EQ(15, channel.FindValue(2));
    EXPECT_EQ(20, channel.FindValue(3));
    EXPECT_EQ(std::nullopt, channel.FindValue(0));
    EXPECT_EQ(std::nullopt, channel.FindValue(4));
}

}
