/*
 * Fetches four trends of the chosen variable one after another, draws each in its own plot, and
 * saves or loads them together. OnUpload empties the page and asks for the first span; OnFrame
 * stores and draws what came; OnSpanEnd goes on to the next span until the fourth is done, and End
 * then closes the upload. What is shown is held in m_trends, whether it came from the device or
 * from a file, and m_isFromFile chooses the title for it. The four plots share one vertical range,
 * so a change to it goes to all of them.
 */
#include "OnlineParameterization/Diagnostics/TrendView.h"

#include "UIFramework/Display/Plot.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/Focus.h"
#include "UIFramework/Widgets/Label.h"

#include <algorithm>
#include <cmath>

using namespace std::chrono_literals;

namespace {

enum EField {
    Variable = 475,
    UploadButton = 480,
    AbortButton = 479,
    SaveButton = 481,
    LoadButton = 482,
    Status = 582,
    Progress = 326,
    Title = 773
};

constexpr char Table[] = R"(
page 598 447
group      -   6  48 590  36  "Actions"
label      -  16  63  64   9  "Select Variable :" soft
choice   475  82  61  92  13  TT_TREV_CMB_SELVARIA_COMBO
button   480 188  60  56  15  "Upload" TT_TREV_BN_UPLOAD
button   479 250  60  56  15  "Abort" TT_TREV_BN_ABORT
button   481 312  60  56  15  "Save" TT_TREV_BN_SAVE
button   482 374  60  56  15  "Load" TT_TREV_BN_LOAD
label    582 438  64 154  18  wrapped
progress 326 438  55 154   4  hidden
label    773   6  88 590  13  centre name
plot     560   6 104 294 168
plot     561 302 104 294 168
plot     562   6 276 294 168
plot     563 302 276 294 168
)";

// The order is that of STrends::Counts and STrends::values, and also that of the commands in
// RequestSpan: one index serves for all.
constexpr struct SSpan {
    int field;
    const char* title;
    const char* channel;
    const char* axis;
    const char* reading;
    const char* read;
    const char* failed;
} Spans[] = {
    { 560, "24 Hours", "Day Trend", "Time [hours]", "Uploading day trend", "Day trend uploaded",
        "Day trend upload failed" },
    { 561, "31 Days", "Month Trend", "Time [days]", "Uploading month trend", "Month trend uploaded",
        "Month trend upload failed" },
    { 562, "12 Months", "Year Trend", "Time [months]", "Uploading year trend", "Year trend uploaded",
        "Year trend upload failed" },
    { 563, "25 Years", "25Years Trend", "Time [years]", "Uploading 25 years trend", "25 years trend uploaded",
        "25 years trend upload failed" },
};
// In the order of STrends::EVariable, because the index of the selected entry is converted to it.
constexpr const char* Variables[] = { "Select", "Position", "Deviation", "Friction" };
constexpr const char* Titles[] = { "TREND", "POSITION TREND [%]", "DEVIATION TREND [%]", "FRICTION TREND [kPa]" };
// For trends that were loaded, also indexed by the variable; the first entry serves a file without
// a title.
constexpr const char* FileTitles[] = { "TREND", "Position Trend [%]", "Deviation Trend [%]", "Friction Trend [kPa]" };
const QString Channel = QStringLiteral("Channel 1");

}

CTrendView::CTrendView(std::int32_t viewId, const SPageContext& context)
    : CDeviceView(viewId, context, Table)
    , m_upload(*this, { .untilFrame = 1500ms, .untilNext = 0ms })
    , m_files(*this, { .extension = "tnd", .saveTitle = "Save trend as", .openTitle = "Open trend", .isBrief = true })
    , m_status(*this, Status, Progress)
{
    GetFields().Get<CChoiceBox>(Variable).onSelect = [this] { OnVariableSelected(); };
    GetFields().Get<CButton>(UploadButton).onClick = [this] { OnUpload(); };
    GetFields().Get<CButton>(AbortButton).onClick = [this] { End("Aborted by the user"); };
    GetFields().Get<CButton>(SaveButton).onClick = [this] {
        m_files.Save([this](const QString& path) { return CResultFiles::Write(path, WriteTrendFile(m_trends)); });
    };
    GetFields().Get<CButton>(LoadButton).onClick
        = [this] { m_files.Open([this](const QString& path) { return Load(path); }); };
    m_files.onMessage = [this](const QString& text) { m_status.Show(text); };
    m_upload.onFrame = [this](const auto& frame) { OnFrame(frame); };
    m_upload.onEnd = [this] { OnSpanEnd(); };
    for (std::size_t span = 0; span < std::size(Spans); ++span) {
        auto& plot = GetFields().Get<CPlot>(Spans[span].field);
        plot.AddChannel(Channel, PlotLines::Position);
        plot.horizontal.minimum = 1;
        // The points are counted from 1, so 24 hours need a span of 23 to end at 24.
        plot.horizontal.span = double(STrends::Counts[span] - 1);
    }
    CTrendView::ApplyTexts();
    GetFields().Get<CChoiceBox>(Variable).Select(0);
    SetRange(0, 100);
}

void CTrendView::Activate()
{
    CDeviceView::Activate();
    EnableButtons();
}

void CTrendView::Deactivate()
{
    // Otherwise OnSpanEnd could go on asking for spans while the page is left.
    if (m_upload.IsRunning())
        End("Trend upload failed.");
    CDeviceView::Deactivate();
}

// What was fetched stays until another upload: it may not have been saved yet.
void CTrendView::OnVariableSelected()
{
    // The title and the range follow the choice only while nothing is held.
    if (m_trends.IsEmpty())
        ShowNone();
    m_status.Show("");
    EnableButtons();
}

void CTrendView::ShowNone()
{
    // A negative index, for no selection, is taken as None.
    const auto variable = STrends::EVariable(std::max(GetFields().Get<CChoiceBox>(Variable).GetSelected(), 0));
    m_isFromFile = false;
    m_files.SetUnsaved(false);
    SetTrends({ .variable = variable, .values = {} });
    // Friction is in kPa and gets a range of its own, the other two are in percent. Without a
    // variable the axes keep the range they have.
    if (variable == STrends::Friction)
        SetRange(0, 5);
    else if (variable != STrends::None)
        SetRange(-10, 110);
}

// Uploading

void CTrendView::OnUpload()
{
    // Also copies the choice into m_trends.variable, from which RequestSpan makes its commands,
    // and drops what was held before.
    ShowNone();
    m_span = 0;
    m_status.StartBar(100ms);
    RequestSpan();
    EnableButtons();
}

void CTrendView::RequestSpan()
{
    // Each variable has four commands in a row, one for each span. Deviation is 2, so its 12
    // months, span 2, are at AskFirstTrend + 4 * 1 + 2, the seventh command. None has no commands,
    // which is why EnableButtons offers Upload only with a variable selected.
    const auto command
        = std::uint32_t(DeviceCommand::AskFirstTrend + 4 * (std::size_t(m_trends.variable) - 1) + m_span);
    if (!m_upload.Start({ .command = command, .hasIndex = false }))
        return End("Trend upload failed.");
    m_status.Show(Spans[m_span].reading);
}

void CTrendView::OnFrame(const CFrameUpload::SFrame& frame)
{
    const std::size_t count = STrends::Counts[m_span];
    // A frame that is too short leaves its span empty. The other spans are still fetched, but
    // IsWhole then fails at the end. The values come in hundredths: 5025 is stored as 50.25.
    const bool isRead = frame.data.size() >= count;
    for (std::size_t index = 0; isRead && index < count; ++index)
        m_trends.values[m_span].push_back(float(frame.data[index]) / 100);
    Plot(m_span);
    m_status.Show(isRead ? Spans[m_span].read : Spans[m_span].failed);
}

void CTrendView::OnSpanEnd()
{
    // Goes on whether or not the last span could be read. After the fourth, m_span is 4 and the
    // upload is closed below.
    if (++m_span < std::size(Spans))
        return RequestSpan();
    m_files.SetUnsaved(m_trends.IsWhole()); // others can't be saved
    End(m_trends.IsWhole() ? "Trend upload completed." : "Trend upload failed.");
}

void CTrendView::End(const char* status)
{
    // Stopped first, because EnableButtons asks whether the upload is running. The Abort button
    // comes here directly, and what was fetched up to then stays on the page.
    m_upload.Stop();
    m_status.StopBar();
    m_status.Show(status);
    EnableButtons();
}

// Files

bool CTrendView::Load(const QString& path)
{
    const std::optional<QByteArray> content = CResultFiles::Read(path);
    auto trends = content ? ReadTrendFile(*content) : std::nullopt;
    if (!trends)
        return false;
    // Both begin at 0, so that the zero line is within the range. No trend is empty here, as
    // ReadTrendFile gives only whole ones.
    float minimum = 0;
    float maximum = 0;
    for (const auto& values : trends->values) {
        minimum = std::min(minimum, std::ranges::min(values));
        maximum = std::max(maximum, std::ranges::max(values));
    }
    // With values from -8 to 97.4 the margin is 5 and the axis goes from -13 to 102; with values
    // from 0 to 4.2 it is 1 and the axis goes from -1 to 5.
    const int margin = minimum < -5 ? 5 : 1;
    // The trends no longer belong to a choice in the box. Upload stays grey until a variable is
    // selected again.
    GetFields().Get<CChoiceBox>(Variable).Select(0);
    m_isFromFile = true;
    SetTrends(*std::move(trends));
    // After SetTrends, whose plotting may have stretched the former range, so that this one holds.
    SetRange(std::trunc(double(minimum) - margin), std::trunc(double(maximum) + margin));
    EnableButtons();
    return true;
}

// Showing

void CTrendView::SetTrends(STrends trends)
{
    m_trends = std::move(trends);
    for (std::size_t span = 0; span < std::size(Spans); ++span)
        Plot(span);
    ShowTitle();
}

void CTrendView::Plot(std::size_t span)
{
    auto& plot = GetFields().Get<CPlot>(Spans[span].field);
    plot.ClearData();
    // The first value is drawn at 1, where the horizontal axis begins.
    double x = plot.horizontal.minimum;
    for (const float value : m_trends.values[span]) {
        plot.FindChannel(Channel)->points.emplace_back(x++, value);
        for (const SSpan& other : Spans) // all have the same axis
            GetFields().Get<CPlot>(other.field).vertical.front().Include(value);
    }
    // A value outside the range has changed the axes of the other plots too, so all four are drawn
    // again.
    for (const SSpan& other : Spans)
        GetFields().Get<CPlot>(other.field).update();
}

void CTrendView::SetRange(double minimum, double maximum)
{
    for (const SSpan& span : Spans) {
        auto& plot = GetFields().Get<CPlot>(span.field);
        plot.vertical.front().minimum = minimum;
        // The axis holds its length, not its end: from -10 to 110 is a span of 120.
        plot.vertical.front().span = maximum - minimum;
        plot.update();
    }
}

void CTrendView::ShowTitle()
{
    const char* const title = (m_isFromFile ? FileTitles : Titles)[m_trends.variable];
    GetFields().Get<CLabel>(Title).setText(TranslateCaption(GetTexts(), QString::fromLatin1(title)));
}

void CTrendView::EnableButtons()
{
    const bool isRunning = m_upload.IsRunning();
    const bool isFree = !isRunning && !GetController().IsObserver();
    auto& abort = GetFields().Get<CButton>(AbortButton);
    if (isRunning)
        abort.setEnabled(true); // first: from a button that turns grey, the keyboard goes on to the next one
    auto& variable = GetFields().Get<CChoiceBox>(Variable);
    variable.setEnabled(isFree);
    SetEnabled(abort, isRunning, variable);
    // Beside a free page, an upload needs the right to edit and a variable other than the first
    // entry.
    GetFields()
        .Get<CButton>(UploadButton)
        .setEnabled(isFree && GetController().IsEditAllowed() && variable.GetSelected() > 0);
    // A trend that is incomplete can't be written, as WriteTrendFile reads all the values of each
    // span.
    GetFields().Get<CButton>(SaveButton).setEnabled(isFree && m_trends.IsWhole());
    GetFields().Get<CButton>(LoadButton).setEnabled(isFree);
}

void CTrendView::ApplyTexts()
{
    CDeviceView::ApplyTexts();
    const auto translate = [this](const char* text) { return TranslateCaption(GetTexts(), QString::fromLatin1(text)); };
    auto& variable = GetFields().Get<CChoiceBox>(Variable);
    // Kept over the exchange of the items, so that a change of language does not change the
    // choice.
    const int selected = variable.GetSelected();
    QStringList items;
    for (const char* name : Variables)
        items.append(translate(name));
    variable.SetItems(items);
    variable.Select(selected);
    for (const SSpan& span : Spans) {
        auto& plot = GetFields().Get<CPlot>(span.field);
        plot.title = translate(span.title);
        plot.horizontal.title = translate(span.axis);
        plot.FindChannel(Channel)->title = translate(span.channel);
    }
    ShowTitle();
}

void CTrendView::RefreshControls()
{
    CDeviceView::RefreshControls();
    EnableButtons();
}
