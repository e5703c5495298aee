/*
 * Sends one record to the device and tells its end, or takes it back when it waits too long. Write
 * starts a repeating timer; news from the page or the timer leads to End. An end other than
 * success that comes while the page is inactive is kept and told after the next activation.
 */
#include "OnlineParameterization/Pages/TimelyWrite.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/TimeLimits.h"
#include "Platform/Text/Format.h"

#include <utility>

using namespace std::chrono_literals;

CTimelyWrite::CTimelyWrite(CDeviceView& page)
    : CPagePart(page)
    , m_context(FormatText(u"TimelyWrite %llx", std::uint64_t(reinterpret_cast<std::uintptr_t>(this))))
    , m_patience(page.GetController().GetClock())
    , m_news(page)
{
}

QString CTimelyWrite::Write(const std::vector<CDeviceAccess::SEntry>& entries, EndFunction onEnd)
{
    const CDeviceAccess& device = GetContext().device;
    Withdraw(); // first: it takes its value back with it
    QString refusal = device.EnterRecord(entries);
    if (!refusal.isEmpty())
        return refusal;
    // The first entry's number stands for the whole record, so entries must not be empty.
    device.RequestWrite(entries.front().parameterId, m_context, false);
    m_parameter = entries.front().parameterId;
    m_onEnd = std::move(onEnd);
    m_patience.CallEach(TimeLimit::Order, [this] { OnLate(); });
    return {};
}

void CTimelyWrite::Withdraw()
{
    m_unseenEnd.reset();
    m_patience.Stop();
    // Cleared before the cancelling, so that a failure there still leaves nothing running.
    if (std::exchange(m_parameter, 0) != 0)
        LogFailureOf({}, HERE, [this] { GetContext().device.CancelWrites(m_context); });
}

void CTimelyWrite::OnNews(std::uint32_t parameter)
{
    if (parameter != m_parameter || parameter == 0)
        return;
    // They may be of an earlier write.
    if (const std::optional<bool> isWritten = GetContext().device.IsWritten(parameter))
        End(*isWritten ? EEnd::Written : EEnd::Failed);
}

void CTimelyWrite::OnLate()
{
    OnNews(m_parameter); // nobody tells them to a page that is away
    // When the device does not give it back, the write goes on and the timer's next call tries
    // again.
    if (IsRunning() && GetContext().device.Withdraw(m_parameter, m_context))
        End(EEnd::Withdrawn);
}

void CTimelyWrite::End(EEnd end)
{
    m_patience.Stop();
    m_parameter = 0;
    // Emptied before it is called, so the function may start the next Write.
    if (GetPage().IsActive())
        std::exchange(m_onEnd, {})(end);
    else if (end != EEnd::Written) // as the page will show by itself
        m_unseenEnd = end;
}

void CTimelyWrite::OnActivate()
{
    m_news.CallOnce(0ms, [this] { // once the page stands
        OnNews(m_parameter);
        if (m_unseenEnd)
            End(*std::exchange(m_unseenEnd, {}));
    });
}
