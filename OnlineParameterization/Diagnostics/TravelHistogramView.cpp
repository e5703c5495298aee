/*
 * Fetches sixteen bands from the device in a single frame, draws them as bars, and lets the user
 * save, load or clear them. The chart is the only store of the bars: OnFrame and Load put them
 * there, Save and EnableButtons read them back. An upload starts in OnUpload, and each branch of
 * OnFrame finishes it through End, which stops the upload and the progress bar, shows the outcome
 * and sets the buttons again.
 */
#include "OnlineParameterization/Diagnostics/TravelHistogramView.h"

#include "UIFramework/Display/BarChart.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Focus.h"

#include <algorithm>
#include <cmath>

using namespace std::chrono_literals;

namespace {

enum EField { UploadButton = 691, SaveButton, ClearButton, LoadButton, Status = 325, Progress = 326, Chart = 942 };

// The code reaches the fields by the numbers given here, which have to agree with EField. Load
// stands before Clear on the page although its number is the higher one, 694 against 693.
constexpr char Table[] = R"(
page 447 308
group      -   6  48 440 222  "TRAVEL HISTOGRAM"
bars     942  12  62 428 202
group      -   6 272 440  34  "Actions"
button   691  16 284  56  15  "Upload" TT_THIV_BN_UPLOAD
button   692  78 284  56  15  "Save" TT_THIV_BN_SAVE
button   694 140 284  56  15  "Load"
button   693 202 284  56  15  "Clear"
label    325 268 288 172  17  wrapped
progress 326 268 279 172   4  hidden
)";

// Sets the least size of a frame, the number of bars and the number of words read from a file.
constexpr std::size_t BandCount = 16;

}

CTravelHistogramView::CTravelHistogramView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, Table)
    , m_chart(GetFields().Get<CBarChart>(Chart))
    , m_upload(*this, { .untilFrame = 100ms, .untilNext = 0ms })
    , m_files(*this,
          { .extension = "thg", .saveTitle = "Save Histogram As", .openTitle = "Open Histogram", .isBrief = true })
    , m_status(*this, Status, Progress)
{
    GetFields().Get<CButton>(UploadButton).onClick = [this] { OnUpload(); };
    GetFields().Get<CButton>(ClearButton).onClick = [this] { OnClear(); };
    GetFields().Get<CButton>(SaveButton).onClick
        = [this] { m_files.Save([this](const QString& path) { return Save(path); }); };
    GetFields().Get<CButton>(LoadButton).onClick
        = [this] { m_files.Open([this](const QString& path) { return Load(path); }); };
    m_files.onMessage = [this](const QString& text) { m_status.Show(text); };
    m_upload.onFrame = [this](const auto& frame) { OnFrame(frame); };
    // Fills in the axis titles, which the table does not hold.
    CTravelHistogramView::ApplyTexts();
}

void CTravelHistogramView::Deactivate()
{
    // Ended before the base class leaves the page, so that the status tells of the failure when
    // the page is shown again.
    if (m_upload.IsRunning())
        End("Histogram upload failed");
    CDeviceView::Deactivate();
}

void CTravelHistogramView::OnUpload()
{
    if (!m_upload.Start({ .command = DeviceCommand::AskTravelHistogram, .hasIndex = false, .mayBeNameless = true }))
        return End("Histogram upload failed");
    // Only once the upload has started: if the start fails, the former bars and their unsaved mark
    // stay.
    m_chart.Reset();
    m_files.SetUnsaved(false);
    m_status.StartBar(100ms);
    m_status.Show("Histogram upload in progress");
    EnableButtons();
}

void CTravelHistogramView::OnFrame(const CFrameUpload::SFrame& frame)
{
    // A longer frame is accepted, and the words after the sixteenth are ignored.
    if (frame.data.size() < BandCount)
        return End("Histogram upload failed");
    std::vector<double> bars(BandCount);
    // The words are tenths of a percent without sign: 253 becomes 25.3. The cast keeps a word of
    // -1 from becoming a small negative bar; it gives 6553.5, which the check below refuses.
    std::ranges::transform(frame.data.begin(), frame.data.begin() + BandCount, bars.begin(),
        [](std::int16_t word) { return std::uint16_t(word) / 10.0; });
    if (std::ranges::max(bars) > 100)
        return End("Received data is invalid");
    // Bars that are all zero are not worth saving, and EnableButtons keeps Save grey for them too.
    // This has to come before the bars are moved into the chart.
    m_files.SetUnsaved(std::ranges::max(bars) > 0);
    m_chart.SetBars(std::move(bars));
    End("Histogram upload completed");
}

void CTravelHistogramView::End(const char* status)
{
    // EnableButtons asks whether the upload is running, so the upload is stopped first.
    m_upload.Stop();
    m_status.StopBar();
    m_status.Show(status);
    EnableButtons();
}

void CTravelHistogramView::OnClear()
{
    if (!m_files.IsAllowed())
        return;
    m_chart.Reset();
    m_files.SetUnsaved(false);
    m_status.Show("");
    EnableButtons();
}

// One line a band, in whole percent.
bool CTravelHistogramView::Save(const QString& path) const
{
    QByteArray content;
    // The cast cuts off the tenths instead of rounding: 25.7 is written as 25.
    for (const double bar : m_chart.GetBars())
        content += QByteArray::number(int(bar)) + "\r\n";
    return CResultFiles::Write(path, content);
}

bool CTravelHistogramView::Load(const QString& path)
{
    const std::optional<QByteArray> content = CResultFiles::Read(path);
    if (!content)
        return false;
    // Each run of white space counts as one separator, so the line ends of the file do not matter.
    // An empty file gives a single empty word and is refused for being too short.
    const QList<QByteArray> words = content->simplified().split(' ');
    if (words.size() < qsizetype(BandCount))
        return false;
    // Collected apart from the chart, so that a word such as "25.5", which is no whole number,
    // leaves the shown bars as they were.
    std::vector<double> bars;
    for (const QByteArray& word : words.first(BandCount)) {
        bool isNumber = false;
        bars.push_back(word.toInt(&isNumber));
        if (!isNumber)
            return false;
    }
    m_chart.SetBars(std::move(bars));
    EnableButtons();
    return true;
}

void CTravelHistogramView::EnableButtons()
{
    const bool isFree = !m_upload.IsRunning() && !GetController().IsObserver();
    // Also true when the chart has no bars at all.
    const bool isEmpty = std::ranges::all_of(m_chart.GetBars(), [](double bar) { return bar == 0; });
    const auto enable
        = [this](EField button, bool isEnabled) { GetFields().Get<CButton>(button).setEnabled(isEnabled); };
    enable(SaveButton, isFree && !isEmpty);
    enable(LoadButton, isFree);
    enable(ClearButton, isFree);
    auto& upload = GetFields().Get<CButton>(UploadButton);
    SetEnabled(upload, isFree && GetController().IsEditAllowed(), m_chart); // which does nothing with it
    // Gives the keyboard back to the button as soon as it can be used again.
    if (upload.isEnabled() && m_chart.hasFocus())
        upload.setFocus();
}

void CTravelHistogramView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    m_chart.SetTitles(TranslateCaption(GetTexts(), QStringLiteral("Position (%)")),
        TranslateCaption(GetTexts(), QStringLiteral("Occurrences (%)")));
}

void CTravelHistogramView::RefreshControls()
{
    CDeviceView::RefreshControls();
    EnableButtons();
}
