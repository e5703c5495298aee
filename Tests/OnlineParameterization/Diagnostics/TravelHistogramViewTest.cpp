/*
 * Checks the travel histogram page from the upload through saving to loading, with a temporary
 * file in place of the user's choice. The page shows sixteen bars, and a file holds them as whole
 * numbers. A file that does not fit must leave the bars as they are, and a failed upload must
 * allow another one.
 */
#include "OnlineParameterization/Pages/ResultFiles.h"
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "Tests/TemporaryFolder.h"
#include "UIFramework/Display/BarChart.h"

#include <numeric>

namespace {

// The file function is shared by the whole program and refers to the fixture, so the destructor
// takes it away. The folder is declared before the path, which is built from it.
struct HistogramThreads : OpenedPages {
    ~HistogramThreads() override { CResultFiles::choose = {}; }

    bool Shows(const QWidget& page, const char* text)
    {
        // Each poll moves the controller's clock on by 20 ms, so timed steps of the page proceed
        // while the test waits.
        return Waits([&] {
            control->GetController().GetClock().Advance(std::chrono::milliseconds(20));
            return HasLabel(page, text);
        });
    }
    void WriteFile(const char* content) const { ASSERT_TRUE(CResultFiles::Write(path, content)); }

    const TemporaryFolder folder;
    const QString path = QString::fromStdString((folder.Path() / "valve.thg").string());
};

TEST_F(HistogramThreads, ShowsSavesAndLoadsWhatTheDeviceCounts)
{
    CResultFiles::choose = [this](const QString&) { return path; };
    const QWidget& page = Open(1301).GetPage();
    const auto& chart = *FindFields<CBarChart>(page).front();
    EXPECT_FALSE(control->Click(QStringLiteral("Save"))) << "nothing has been counted yet";
    CButton& upload = *FindFields<CButton>(page).front();
    upload.setFocus();
    QTest::keyClick(&upload, Qt::Key_Return);
    // The second key goes to whatever has the focus during the upload and must not disturb it.
    QTest::keyClick(page.window()->focusWidget(), Qt::Key_Return); // once too often
    ASSERT_TRUE(Shows(page, "Histogram upload completed"));
    EXPECT_TRUE(upload.hasFocus());
    const std::vector<double> bars = chart.GetBars();
    // The bars are shares of 100, and the tolerance of 1 leaves room for rounding.
    EXPECT_NEAR(100, std::accumulate(bars.begin(), bars.end(), 0.0), 1);
    control->SavePicture("histogram");

    ASSERT_TRUE(StaysForResultsOf("Histogram"));
    control->Click(QStringLiteral("Save"));
    const auto saved = CResultFiles::Read(path);
    ASSERT_TRUE(saved);
    EXPECT_EQ(16, saved->count("\r\n"));
    // Line ends and spaces separate the numbers alike, negative values are taken, and the
    // seventeenth number is ignored.
    WriteFile("1\r\n2\r\n3 4 5 6 7 8 9 10 11 12 13 14 15 -16\n17");
    control->Click(QStringLiteral("Load"));
    EXPECT_TRUE(HasLabel(page, "valve.thg has been opened."));
    EXPECT_EQ(1, chart.GetBars().front());
    EXPECT_EQ(-16, chart.GetBars().back());

    const std::vector<double> shown = chart.GetBars();
    // Nothing at all, too few numbers, a fraction among sixteen, and text without numbers.
    for (const char* damaged : { "", "1 2 3", "1 2 3.5 4 5 6 7 8 9 10 11 12 13 14 15 16", "GIF89a" }) {
        WriteFile(damaged);
        control->Click(QStringLiteral("Load"));
        EXPECT_TRUE(HasLabel(page, "valve.thg cannot be read or holds something else.")) << damaged;
        EXPECT_EQ(shown, chart.GetBars()) << damaged;
    }

    positioner.Run([](CPositionerChannel& channel) { channel.device.foreignFrames = 3; });
    control->Click(QStringLiteral("Upload"));
    EXPECT_TRUE(Shows(page, "Histogram upload failed"));
    EXPECT_TRUE(control->Click(QStringLiteral("Upload"))) << "it can be tried again";
}

}
