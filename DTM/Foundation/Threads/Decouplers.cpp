#include "DTM/Foundation/Threads/Decouplers.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "Platform/Com/ComObject.h"

#include <utility>

namespace {

constexpr std::uint32_t MessageCloseDecoupler = Platform::MessageApplication + 99;
constexpr std::uint32_t MessageText = Platform::MessageApplication + 100;

}

std::shared_ptr<CMessageDecoupler> CMessageDecoupler::Create(IDecoupledMessages& sink)
{
    const auto decoupler = std::make_shared<CMessageDecoupler>(sink);
    // The window holds the decoupler until it is gone.
    decoupler->m_window = Platform::CreateHiddenWindow(
        [decoupler](const Platform::Message& message) { decoupler->ProcessWindowMessage(message); },
        [decoupler] { decoupler->OnFinalMessage(); });
    return decoupler;
}

bool CMessageDecoupler::PostText(const _bstr_t& text)
{
    CAutoLock lock(m_lock);
    m_texts.push_back(text);
    lock.Unlock();
    return Platform::PostWindowMessage(m_window, MessageText, 0, 0);
}

bool CMessageDecoupler::PostClose()
{
    m_isClosing = true;
    return Platform::PostWindowMessage(m_window, MessageCloseDecoupler, 0, 0);
}

void CMessageDecoupler::ProcessWindowMessage(const Platform::Message& message)
{
    if (message.number == MessageCloseDecoupler && m_isClosing) {
        // At once: the window itself stays for as long as a text is still being handled below this call.
        OnFinalMessage();
        Platform::DestroyHiddenWindow(m_window);
    }
    if (message.number != MessageText)
        return;

    CAutoLock lock(m_lock);
    const _bstr_t text = m_texts.front();
    m_texts.pop_front();
    lock.Unlock();
    if (m_sink != nullptr)
        LogFailureOf({}, HERE, [&] { m_sink->OnDecoupledMessage(text); });
}

void CMessageDecoupler::OnFinalMessage()
{
    if (IDecoupledMessages* const sink = std::exchange(m_sink, nullptr))
        LogFailureOf({}, HERE, [&] { sink->AsynchronousReleaseDTM(); });
}

bool CInvokeDecoupler::Invoke(std::unique_ptr<IDecoupledFunctionObject>&& object)
{
    if (!object)
        return false;
    const auto work = std::make_shared<std::unique_ptr<IDecoupledFunctionObject>>(std::move(object));
    const auto thread = Platform::Thread::Start([work] {
        LockModule(); // the references may be the last that keep this library loaded
        CoInitialize();
        LogFailureOf({}, HERE, [&] { (*work)->Invoke(); });
        work->reset(); // with the references it holds, while the apartment still exists
        CoUninitialize();
        UnlockModule();
    });
    if (!thread)
        object = std::move(*work);
    return thread != nullptr;
}
