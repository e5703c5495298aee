#include "OnlineParameterization/Diagnostics/TravelHistogramView.h"

#include "UIFramework/Display/BarChart.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Label.h"

#include <QProgressBar>

#include <algorithm>
#include <cmath>

using namespace std::chrono_literals;

namespace {

enum EField { UploadButton = 691, SaveButton, ClearButton, LoadButton, Status = 325, Progress = 326, Chart = 942 };

constexpr char Table[] = R"(
page 447 308
group      -   6  48 440 222  "TRAVEL HISTOGRAM"
bars     942  12  62 428 202
group      -   6 272 440  34  "Actions"
button   691  16 284  56  15  "Upload" TT_THIV_BN_UPLOAD
button   692  78 284  56  15  "Save" TT_THIV_BN_SAVE
button   694 140 284  56  15  "Load"
button   693 202 284  56  15  "Clear"
label    325 268 284 110  15
progress 326 382 288  56   7  hidden
)";

constexpr std::uint32_t UploadCommand = 31;
constexpr std::size_t BandCount = 16;

}

CTravelHistogramView::CTravelHistogramView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, Table)
    , m_chart(GetFields().Get<CBarChart>(Chart))
    , m_upload(*this, { .untilFrame = 100ms, .untilNext = 0ms })
    , m_files(*this, { "thg", "Save Histogram As", "Open Histogram" })
    , m_sweep(*this)
{
    GetFields().Get<CButton>(UploadButton).onClick = [this] { OnUpload(); };
    GetFields().Get<CButton>(ClearButton).onClick = [this] { OnClear(); };
    GetFields().Get<CButton>(SaveButton).onClick
        = [this] { m_files.Save([this](const QString& path) { return Save(path); }); };
    GetFields().Get<CButton>(LoadButton).onClick
        = [this] { m_files.Open([this](const QString& path) { return Load(path); }); };
    m_files.onMessage = [this](const QString& text) { ShowStatus(text); };
    m_upload.onFrame = [this](const auto& frame) { OnFrame(frame); };
    CTravelHistogramView::ApplyTexts();
}

void CTravelHistogramView::Deactivate()
{
    if (m_upload.IsRunning())
        End("Histogram upload failed");
    CDeviceView::Deactivate();
}

void CTravelHistogramView::OnUpload()
{
    if (!m_upload.Start({ .command = UploadCommand, .hasIndex = false, .mayBeNameless = true }))
        return;
    m_chart.Reset();
    m_progress = 0;
    m_sweep.CallEach(100ms, [this] { MoveProgress(); });
    ShowStatus(TranslateCaption(GetTexts(), QStringLiteral("Histogram upload in progress")));
    EnableButtons();
}

void CTravelHistogramView::OnFrame(const CFrameUpload::SFrame& frame)
{
    if (frame.data.size() < BandCount)
        return End("Histogram upload failed");
    std::vector<double> bars(BandCount);
    std::ranges::transform(frame.data.begin(), frame.data.begin() + BandCount, bars.begin(),
        [](std::int16_t word) { return std::uint16_t(word) / 10.0; });
    m_chart.SetBars(std::move(bars));
    End("Histogram upload completed");
}

void CTravelHistogramView::End(const char* status)
{
    m_upload.Stop();
    m_sweep.Stop();
    ShowStatus(TranslateCaption(GetTexts(), QString::fromLatin1(status)));
    EnableButtons();
}

void CTravelHistogramView::OnClear()
{
    if (!GetController().IsPrivateDialogEnabled())
        return ShowStatus(TranslateCaption(GetTexts(), CDeviceUIState::GetPrivateDialogsMessage()));
    m_chart.Reset();
    ShowStatus({});
}

// One line a band, in whole percent.
bool CTravelHistogramView::Save(const QString& path) const
{
    QByteArray content;
    for (const double bar : m_chart.GetBars())
        content += QByteArray::number(int(bar)) + "\r\n";
    return CResultFiles::Write(path, content);
}

bool CTravelHistogramView::Load(const QString& path)
{
    const std::optional<QByteArray> content = CResultFiles::Read(path);
    if (!content)
        return false;
    const QList<QByteArray> words = content->simplified().split(' ');
    if (words.size() < qsizetype(BandCount))
        return false;
    std::vector<double> bars;
    for (const QByteArray& word : words.first(BandCount)) {
        bool isNumber = false;
        bars.push_back(word.toInt(&isNumber));
        if (!isNumber)
            return false;
    }
    m_chart.SetBars(std::move(bars));
    return true;
}

void CTravelHistogramView::ShowStatus(const QString& status) { GetFields().Get<CLabel>(Status).setText(status); }

void CTravelHistogramView::MoveProgress()
{
    m_progress = m_progress < 100 ? m_progress + 5 : 0;
    GetFields().Get<QProgressBar>(Progress).setValue(m_progress);
}

void CTravelHistogramView::EnableButtons()
{
    const bool isFree = !m_upload.IsRunning() && GetController().GetUserLevel() != QStringLiteral("observer");
    for (const EField button : { SaveButton, LoadButton, ClearButton })
        GetFields().Get<CButton>(button).setEnabled(isFree);
    GetFields().Get<CButton>(UploadButton).setEnabled(isFree && GetController().IsEditAllowed());
    GetFields().Get<QProgressBar>(Progress).setVisible(m_upload.IsRunning());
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
