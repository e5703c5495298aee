/*
 * Shows pages to the user from the thread of a running method and blocks it until an answer, an
 * abort or the closing of the control. Each dialogue function builds a page on its own stack, and
 * CShownPage publishes its address in m_page before Send, so that even an immediate answer finds
 * it. SetResponse, on another thread, writes the answer into that page under m_lock and then
 * signals m_response. Parameter values are touched under the stores' lock, which these functions
 * do not hold while a page waits.
 */
#include "DeviceModel/Methods/BuiltIns/BuiltInLibraryBase.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Methods/BuiltIns/MessageExpansion.h"
#include "DeviceModel/Methods/BuiltIns/MethodPage.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/MethodExceptions.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"

#include <algorithm>
#include <stdexcept>

namespace {

// What ends the waiting for a page, in the order of the signals.
enum ESignal : std::uint32_t { Aborted, Answered, ControlClosed };

}

// While it exists, the user may answer the page; afterwards the answer no longer changes.
class CBuiltInLibraryBase::CShownPage {
public:
    CShownPage(CBuiltInLibraryBase& library, CMethodPage& page)
        : m_library(library)
    {
        const CAutoLock lock(m_library.m_lock);
        m_library.m_page = &page;
    }
    ~CShownPage()
    {
        // Taking the lock here waits for a SetResponse that is still writing, so the page cannot
        // go out of scope under it.
        const CAutoLock lock(m_library.m_lock);
        m_library.m_page = nullptr;
        // An answer may have been signalled without anyone waiting for it any more, as at the end
        // of a countdown. Left set, it would answer the next page at once.
        m_library.m_response.Reset();
    }
    CShownPage(const CShownPage&) = delete;
    CShownPage& operator=(const CShownPage&) = delete;

private:
    CBuiltInLibraryBase& m_library;
};

CBuiltInLibraryBase::CBuiltInLibraryBase(const _bstr_t& title, CMethodEnvironment& environment)
    : m_title(title)
    , m_environment(environment)
{
}

bool CBuiltInLibraryBase::SetResponse(const _bstr_t& response)
{
    const CAutoLock lock(m_lock);
    if (m_page == nullptr)
        return false;
    // The answer is stored before the signal, because the woken thread reads it straight away. If
    // parsing throws, nothing is signalled.
    m_page->SetAnswer(response);
    m_response.Set();
    return true;
}

_bstr_t CBuiltInLibraryBase::Expand(const _bstr_t& message, const ParameterIds& parameterIds) const
{
    const _bstr_t text = ExpandMessage(message, m_environment.parameters, parameterIds, m_run.localVariables);
    // Only one leading line break goes: "\n\nReady" becomes "\nReady".
    return text.View().starts_with(u'\n') ? _bstr_t(text.View().substr(1)) : text;
}

void CBuiltInLibraryBase::Send(const CMethodPage& page) const
{
    IUINotification& controls = m_environment.controls;
    if (m_run.notificationTarget.empty())
        controls.BroadcastNotification(ControlUpdate::MethodPage, page.GetXML());
    else
        controls.NotifyControl(m_run.notificationTarget, ControlUpdate::MethodPage, page.GetXML());
}

void CBuiltInLibraryBase::Ask(CMethodPage& page)
{
    // After Show the page is no longer published, so its answer can be read without the lock.
    if (!Show(page) || !page.IsConfirmed())
        throw cancel_exception();
}

bool CBuiltInLibraryBase::Show(CMethodPage& page)
{
    const CShownPage shown(*this, page);
    Send(page);
    return WaitForAnswer();
}

bool CBuiltInLibraryBase::WaitForAnswer()
{
    IUINotification& controls = m_environment.controls;
    // The positions have to match ESignal, since the result of the wait is compared with it. The
    // closing of a control is therefore appended last.
    std::vector<Platform::Waitable*> signals = { &m_abort, &m_response };
    if (Platform::Waitable* controlClosed = controls.GetControlClosed())
        signals.push_back(controlClosed);
    // Nobody can answer a page that no control shows any more.
    while (controls.IsControlOpen(m_run.notificationTarget)) {
        const std::uint32_t signal = Platform::WaitForAny(signals, Platform::Infinite);
        // The closing of a control is only a reason to look again: while the run's target still
        // counts as open, the wait goes on.
        if (signal != ControlClosed)
            return signal == Answered;
    }
    return false;
}

void CBuiltInLibraryBase::CheckControl() const
{
    // A run without a target shows its pages in every control and does not depend on a single one.
    if (!m_run.notificationTarget.empty() && !m_environment.controls.IsControlOpen(m_run.notificationTarget))
        throw cancel_exception();
}

void CBuiltInLibraryBase::Acknowledge(const _bstr_t& message, const ParameterIds& parameterIds)
{
    CMethodPage page(m_title);
    page.AddText(Expand(message, parameterIds));
    Ask(page);
}

bool CBuiltInLibraryBase::Tell(const _bstr_t& message)
{
    CMethodPage page(m_title);
    page.AddText(Expand(message, {}));
    return Show(page);
}

void CBuiltInLibraryBase::Delay(std::uint32_t seconds, const _bstr_t& message, const ParameterIds& parameterIds)
{
    const _bstr_t expanded = Expand(message, parameterIds);
    // The message "Heating" with 3 seconds gives "Heating\nDelay for 3 s"; an empty message gives
    // no line break.
    const _bstr_t text = (expanded.empty() ? expanded : expanded + u"\n") + u"Delay for ";
    const auto formatText = [&](std::uint32_t remaining) { return text + CConversions::ToString(remaining) + u" s"; };

    CMethodPage page(m_title);
    page.AddCountdown(formatText(seconds));
    {
        const CShownPage shown(*this, page);
        Send(page);
        // The deadlines are added up from one start, so the time spent on sending does not
        // accumulate. With a start of 5000 and an interval of 1000 they are 6000, 7000 and 8000.
        std::uint32_t deadline = Platform::GetTickCount();
        for (std::uint32_t remaining = seconds; remaining > 0; --remaining) {
            // The first text went out with the page itself, so only later steps send a new one.
            if (remaining < seconds) {
                page.SetText(formatText(remaining));
                Send(page);
            }
            if (IsCanceledUntil(page, deadline += m_environment.countdownInterval))
                throw cancel_exception();
            // The wait of a countdown does not watch for closing controls, so this is looked up
            // after each step.
            CheckControl();
        }
    }
    // A cancellation may still arrive between the last wait and the end of the scope above; from
    // there on the answer is fixed.
    if (page.IsCanceled())
        throw cancel_exception();
}

bool CBuiltInLibraryBase::IsCanceledUntil(const CMethodPage& page, std::uint32_t deadline)
{
    Platform::Waitable* const signals[] = { &m_abort, &m_response };
    while (true) {
        // The signed difference survives the wrap of the tick count: a deadline of 5 at tick
        // 4294967290 leaves 11. A deadline already past is negative and becomes a wait of 0.
        const auto left = static_cast<std::int32_t>(deadline - Platform::GetTickCount());
        const std::uint32_t signal = Platform::WaitForAny(signals, static_cast<std::uint32_t>(std::max(left, 0)));
        if (signal != Answered)
            return signal == Aborted;
        const CAutoLock lock(m_lock);
        // An answer that does not cancel leaves the countdown running for the time that is left.
        if (page.IsCanceled())
            return true;
    }
}

std::uint32_t CBuiltInLibraryBase::SelectFromList(
    const _bstr_t& prompt, const _bstr_t& options, const ParameterIds& parameterIds)
{
    CMethodPage page(m_title);
    const std::uint32_t optionCount = page.AddList(Expand(prompt, parameterIds), options);
    Ask(page);
    const std::uint32_t option = CConversions::ToUInt32(page.GetAnswerValue());
    // With three options, 0 to 2 pass and 3 is thrown.
    if (option >= optionCount)
        throw std::out_of_range("The answer is none of the options");
    return option;
}

bool CBuiltInLibraryBase::GetDevVarValue(
    const _bstr_t& prompt, std::uint32_t parameterId, const ParameterIds& parameterIds)
{
    Platform::CriticalSection& storesLock = *m_environment.parameters.GetLock();
    CPrimitiveParameter& parameter = m_run.store->GetPrimitiveParameter(parameterId);
    const _bstr_t text = Expand(prompt, parameterIds);
    CMethodPage page(m_title);
    _bstr_t shownValue;
    {
        // One lock for both calls, so that the remembered text is the value that the page shows.
        const CAutoLock lock(storesLock);
        page.AddInput(text, parameter);
        shownValue = parameter.GetDisplayValue();
    }
    Ask(page);
    // What the user has left alone keeps the digits that the page did not show.
    if (page.GetAnswerValue() == shownValue)
        return true;
    // Taken anew, because other threads may use the stores while the user is typing.
    const CAutoLock lock(storesLock);
    _bstr_t errorText;
    return parameter.SetFromEngineeringValue(page.GetAnswerValue(), errorText);
}

bool CBuiltInLibraryBase::AssignValue(std::uint32_t parameterId, double value)
{
    const CAutoLock lock(*m_environment.parameters.GetLock());
    CPrimitiveParameter* parameter = nullptr;
    try {
        // Only the lookup is guarded; an exception from setting the value below reaches the
        // caller.
        parameter = &m_run.store->GetNumericParameter(parameterId);
    } catch (const std::exception&) {
        return false;
    }
    // Bit enumerations cannot be assigned and keep their value.
    if (!IsBitEnumType(parameter->GetDataType()))
        parameter->GetValueWrapper().SetAsDouble(value);
    return true;
}
