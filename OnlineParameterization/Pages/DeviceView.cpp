#include "OnlineParameterization/Pages/DeviceView.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "OnlineParameterization/ControlFace.h"
#include "UIFramework/Widgets/Notice.h"

#include <algorithm>

using namespace std::chrono_literals;

CPagePart::CPagePart(CDeviceView& page)
    : m_page(page)
{
    page.m_parts.push_back(this);
}

CPageFields& CPagePart::GetFields() const { return m_page.m_fields; }
const SPageContext& CPagePart::GetContext() const { return m_page.m_context; }

CPageTimer::CPageTimer(CDeviceView& page)
    : CPagePart(page)
    , CTimer(page.GetController().GetClock())
{
}

void CPageTimer::CallEachWhileVisible(CClock::Duration period, std::function<void()> function)
{
    CallEach(period, [this, function = std::move(function)] {
        if (GetPage().isVisible())
            function();
    });
}

CDeviceView::CDeviceView(std::int32_t viewId, const SPageContext& context, const SPageText& table)
    : CDeviceView(viewId, context, ReadPageTable(table))
{
}

CDeviceView::CDeviceView(std::int32_t viewId, const SPageContext& context, const SPageTable& table)
    : CApplicationViewBase(viewId, context.controller)
    , m_context(context)
    , m_fields(GetPage(), table, GetTexts())
    , m_header(viewId, GetPage(), table.size, context)
    , m_headerRefresh(*this)
    , m_beep(*this)
{
}

void CDeviceView::Activate()
{
    CApplicationViewBase::Activate();
    EnablePageButtons(GetController(), false, false, false);
    m_header.Activate();
    m_headerRefresh.CallEach(2s, [this] {
        // While the frame shows something else, only who wants to hear of alarms needs the state.
        if (isVisible() || m_context.state.m_soundOn)
            m_header.RequestState();
    });
    m_beep.CallEach(1s, [this] { m_header.Beep(); });
    for (auto* part : m_parts)
        part->OnActivate();
}

void CDeviceView::Deactivate()
{
    for (auto* part : m_parts)
        part->OnLeave();
    CApplicationViewBase::Deactivate();
    m_context.device.CancelReads(); // the next page would wait for them
}

void CDeviceView::OnUpdateUI(std::int32_t kind, const _bstr_t& text)
{
    const auto tell = [&](auto function) {
        const std::uint32_t parameter = CConversions::ToUInt(text);
        for (auto* part : m_parts)
            (part->*function)(parameter);
        return parameter;
    };
    switch (kind) {
    case ControlUpdate::ParameterWritten:
        tell(&CPagePart::OnWritten);
        break;
    case ControlUpdate::ParameterWriteFailed:
        OnWriteFailed(tell(&CPagePart::OnWriteFailed));
        break;
    case ControlUpdate::ParameterReceived:
        m_header.OnParameter(CConversions::ToUInt(text));
        OnParameter(tell(&CPagePart::OnParameter));
        break;
    case ControlUpdate::DownloadStarted:
    case ControlUpdate::DownloadEnded:
        for (auto* part : m_parts)
            part->OnDownload();
        break;
    default:
        break;
    }
}

void CDeviceView::OnAgeChanged()
{
    ShowAges();
    for (auto* part : m_parts)
        part->Refresh();
}

void CDeviceView::ShowAges()
{
    const auto isOld = [this](std::uint32_t parameter) { return m_context.answers.IsOld(parameter); };
    m_fields.ShowAges(isOld);
    m_header.GetFields().ShowAges(isOld);
    m_header.Refresh();
}

bool CDeviceView::HasOverdueValues() const
{
    const auto isOverdue = [this](std::uint32_t parameter) { return m_context.answers.IsOverdue(parameter); };
    return m_fields.HasSource(isOverdue) || m_header.GetFields().HasSource(isOverdue);
}

void CDeviceView::showEvent(QShowEvent* event)
{
    CApplicationViewBase::showEvent(event);
    RunHandler(this, [this] {
        m_context.answers.OnPageShown();
        if (IsActive())
            m_header.RequestState();
    });
}

void CDeviceView::ApplyTexts()
{
    m_header.ApplyTexts();
    m_fields.ApplyTexts(GetTexts());
    for (auto* part : m_parts)
        part->Refresh();
}

bool CDeviceView::IsNeeded() const
{
    return CApplicationViewBase::IsNeeded()
        || std::ranges::any_of(m_parts, [](const CPagePart* part) { return part->IsNeeded(); });
}

void CDeviceView::RefreshControls()
{
    CApplicationViewBase::RefreshControls();
    for (auto* part : m_parts)
        part->Refresh();
}
