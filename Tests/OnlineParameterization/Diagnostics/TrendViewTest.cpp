/*
 * Checks the trend file format by itself and then the trend page that fetches, saves and loads
 * such tables. A trend has one variable and four spans of 24, 31, 12 and 25 points, each with its
 * own plot. The curves shown keep the variable they were fetched for, whatever is chosen
 * afterwards. A span that is lost stays empty and blocks saving, while the others are still shown.
 */
#include "OnlineParameterization/Diagnostics/TrendFile.h"
#include "OnlineParameterization/Pages/ResultFiles.h"
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "Tests/TemporaryFolder.h"
#include "UIFramework/Display/Plot.h"
#include "UIFramework/Widgets/ChoiceBox.h"

namespace {

TEST(TrendFile, KeepsItsTable)
{
    STrends trends { .variable = STrends::Deviation, .values = {} };
    for (std::size_t span = 0; span < STrends::Counts.size(); ++span)
        trends.values[span].assign(STrends::Counts[span], 12.5F + float(span));
    // A negative fraction and a number with more digits than the file keeps.
    trends.values[0][0] = -0.25F;
    trends.values[1][0] = 1234567;
    const QByteArray text = WriteTrendFile(trends);
    const QList<QByteArray> lines = text.split('\n');
    // A title, a heading, 31 rows for the longest span, and the empty piece after the last line
    // end: 1 + 1 + 31 + 1 = 34.
    ASSERT_EQ(34, lines.size());
    EXPECT_EQ("Deviation Trend [%]\r", lines[0]);
    EXPECT_EQ("0\t-0.25\t0\t1.23457e+06\t0\t14.5\t0\t15.5\r", lines[2]);
    EXPECT_EQ("\t\t24\t13.5\t\t\t24\t15.5\r", lines[26]);
    EXPECT_EQ("\t\t30\t13.5\t\t\t\t\t\r", lines[32]);
    const auto read = ReadTrendFile(text);
    ASSERT_TRUE(read);
    // The texts are compared and not the values, because 1234567 is written with six digits and
    // comes back rounded.
    EXPECT_EQ(text, WriteTrendFile(*read));
    EXPECT_TRUE(ReadTrendFile(text.mid(text.indexOf('\n') + 1))) << "without a title";
    // Nothing, half a table, a word in place of a number, a number beyond the range of float, and
    // a changed heading.
    for (const QByteArray& damaged : { QByteArray(), text.left(text.size() / 2), QByteArray(text).replace("14.5", "x"),
             QByteArray(text).replace("14.5", "1e300"), QByteArray(text).replace("Year", "Tear") })
        EXPECT_FALSE(ReadTrendFile(damaged));
}

struct TrendThreads : OpenedPages {
    ~TrendThreads() override { CResultFiles::choose = {}; }

    bool Shows(const QWidget& page, const char* text)
    {
        return Waits([&] {
            control->GetController().GetClock().Advance(std::chrono::milliseconds(50));
            return HasLabel(page, text);
        });
    }
    // Selecting the item and telling the page are two steps here, which together stand for a
    // choice by the user.
    static void Choose(CChoiceBox& box, int item)
    {
        box.Select(item);
        box.onSelect();
    }
    // Counts the points in the first channel of each plot, in the order of the spans.
    static std::vector<std::size_t> CountPoints(const QWidget& page)
    {
        std::vector<std::size_t> counts;
        for (const CPlot* plot : FindFields<CPlot>(page))
            counts.push_back(plot->GetChannels().front()->points.size());
        return counts;
    }
};

TEST_F(TrendThreads, FetchAllSpansOfAValue)
{
    const TemporaryFolder folder;
    CResultFiles::choose
        = [&](const QString&) { return QString::fromStdString((folder.Path() / "valve.tnd").string()); };
    QWidget& page = Open(1302).GetPage();
    EXPECT_FALSE(control->Click(QStringLiteral("Upload"))) << "of what?";
    auto& variable = *FindFields<CChoiceBox>(page).front();
    Choose(variable, STrends::Position);
    variable.setFocus();
    EXPECT_TRUE(control->Click(QStringLiteral("Upload")));
    ASSERT_TRUE(Shows(page, "Trend upload completed."));
    EXPECT_TRUE(variable.hasFocus()) << "and not Back";
    EXPECT_EQ((std::vector<std::size_t> { 24, 31, 12, 25 }), CountPoints(page));
    ::SavePicture(page, QStringLiteral("page1302-curves"));

    // Another choice alone costs nothing of it.
    Choose(variable, STrends::Friction);
    // The old curves and their title stay until the next upload, and Save below still writes them
    // as positions although friction is chosen.
    EXPECT_EQ((std::vector<std::size_t> { 24, 31, 12, 25 }), CountPoints(page));
    EXPECT_TRUE(HasLabel(page, "POSITION TREND [%]"));
    ASSERT_TRUE(StaysForResultsOf("Trends"));
    EXPECT_TRUE(control->Click(QStringLiteral("Save")));
    EXPECT_TRUE(CResultFiles::Read(CResultFiles::choose({}))->startsWith("Position Trend [%]"));

    positioner.Run([](CPositionerChannel& channel) { channel.device.foreignFrames = 3; });
    EXPECT_TRUE(control->Click(QStringLiteral("Upload")));
    EXPECT_TRUE(HasLabel(page, "FRICTION TREND [kPa]"));
    ASSERT_TRUE(Shows(page, "Trend upload failed."));
    // The disturbed answer costs only the first span.
    EXPECT_EQ((std::vector<std::size_t> { 0, 31, 12, 25 }), CountPoints(page));
    for (const CPlot* plot : FindFields<CPlot>(page)) {
        // The axes have to fit the new values, as a point outside them would not be seen.
        const SPlotAxis& axis = plot->vertical.front();
        for (const QPointF& point : plot->GetChannels().front()->points)
            EXPECT_TRUE(axis.minimum <= point.y() && point.y() <= axis.minimum + axis.span) << point.y();
    }
    ::SavePicture(page, QStringLiteral("page1302-lost"));
    EXPECT_FALSE(control->Click(QStringLiteral("Save"))) << "a part is missing";

    EXPECT_TRUE(control->Click(QStringLiteral("Load")));
    // The title now comes from the file, and the loaded table fills the span that was missing.
    EXPECT_TRUE(HasLabel(page, "Position Trend [%]"));
    EXPECT_EQ((std::vector<std::size_t> { 24, 31, 12, 25 }), CountPoints(page));
    frame->text = CUserMessage::MakeAnswer(u"buttonNo");
    EXPECT_TRUE(control->Close()) << "all is in a file";
}

}
