/*
 * Keeps track of the ActiveX controls that are open for the DTM and passes notifications to them.
 * RegisterControl puts a control into the Global Interface Table and lists its cookie;
 * NotifyControl and BroadcastNotification queue messages by cookie, and Deliver turns the cookie
 * back into an interface. The list and the closing flag are shared under m_lock, which is released
 * before calls to the container, the frame or the table. Shutdown refuses new messages, asks for
 * the controls to be closed and stops the queue; Reopen must follow before messages are accepted
 * again.
 */
#include "DTM/Framework/Controls/UIManager.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Threads/GIT.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Text/Format.h"

#include <algorithm>
#include <utility>

constexpr const OLECHAR* FunctionIdSuffix = u"=FunctionId";
constexpr std::uint32_t LongestWait = 100; // for the controls to finish, in milliseconds

// Either may be null: the methods that use them check first, and then skip the signal or answer
// false.
void CUIManager::Initialize(IContainerServices* containerServices, IDTMNotification* notification)
{
    m_containerServices = containerServices;
    m_notification = notification;
}

void CUIManager::Shutdown()
{
    {
        // The flag is set before the queue is emptied, so that NotifyControl and
        // BroadcastNotification cannot fill it again. It also makes a second Shutdown return at
        // once. The lock ends with this block because closing controls need it to unregister.
        CAutoLock lock(m_lock);
        if (m_isClosing)
            return;
        m_isClosing = true;
    }
    m_controlClosed.Set();
    m_notifications.RemoveIf([](const Notification&) { return true; });
    CloseAll();
    // The notification under way may be what this call comes from: a control that shows a message, and a user who
    // closes the project meanwhile.
    m_notifications.Stop(false, LongestWait);
}

void CUIManager::Reopen()
{
    // Only the flag changes here. The queue, which Shutdown stopped, is started by the next
    // RegisterControl.
    CAutoLock lock(m_lock);
    m_isClosing = false;
}

void CUIManager::CloseAll()
{
    // The ids are copied because a close request can lead to UnregisterControl, which takes the
    // lock and erases from m_controls. Looping over the list itself would then use an invalid
    // iterator.
    std::vector<_bstr_t> invokeIds;
    {
        CAutoLock lock(m_lock);
        for (const RegisteredControl& control : m_controls)
            invokeIds.push_back(control.invokeId);
    }
    if (invokeIds.empty()) {
        GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, HERE, u"No ActiveX control is left open!", {});
        return;
    }
    // Nobody can be asked to close the controls, so waiting for them would be pointless.
    if (m_containerServices == nullptr)
        return;
    for (const _bstr_t& invokeId : invokeIds)
        m_containerServices->CloseActiveXRequest(invokeId, false);
    // A control may need this thread's messages to close; one that takes longer unregisters later.
    WaitForSingleObjectWithMessageLoop(m_noControls, LongestWait);
}

void CUIManager::RevokeControls()
{
    CAutoLock lock(m_lock);
    // Empties the list in one step under the lock, so no lookup finds a cookie that is about to be
    // revoked. An UnregisterControl that comes later for one of these controls finds nothing and
    // does not revoke it twice.
    const std::vector<RegisteredControl> controls = std::exchange(m_controls, {});
    lock.Unlock();
    for (const RegisteredControl& control : controls)
        GetGIT().RevokeInterface(control.cookie);
}

void CUIManager::RegisterControl(const _bstr_t& progId, const _bstr_t& invokeId, const ComPtr<IUnknown>& control)
{
    RethrowFrom(HERE, [&] {
        // A null control gets cookie 0 and is listed all the same, so it counts as open. The table
        // is called before the lock is taken, and a failure there leaves the list as it was.
        const std::uint32_t cookie = control ? GetGIT().RegisterInterface(ComPtr<IDtmActiveXControl>(control)) : 0;
        CAutoLock lock(m_lock);
        m_controls.push_back({ cookie, invokeId, progId });
        // Reset under the same lock as the insertion, so that the event and the list agree for the
        // wait in CloseAll.
        m_noControls.Reset();
        // A control that registers during Shutdown is listed but must not start the queue that is
        // being stopped.
        if (!m_isClosing)
            m_notifications.Start([](const Notification& notification) { Deliver(notification); });
    });
    if (m_notification != nullptr)
        m_notification->SignalFunctionChanged();
}

// The order matters: off the list first, so nothing new is queued for the cookie; then the waiting
// messages go; only then is the cookie revoked. Revoking earlier would leave messages in the queue
// whose cookie leads nowhere.
void CUIManager::UnregisterControl(const _bstr_t& invokeId)
{
    RegisteredControl control;
    {
        CAutoLock lock(m_lock);
        // Ids are compared without regard to letter case. An unknown id is ignored, so a second
        // call for the same control does no harm.
        const auto found = std::find_if(m_controls.begin(), m_controls.end(),
            [&](const RegisteredControl& each) { return CStringUtilities::IsEqual(each.invokeId, invokeId, true); });
        if (found == m_controls.end())
            return;
        // A copy, as erasing makes the iterator invalid and the cookie and id are needed to the
        // end.
        control = *found;
        m_controls.erase(found);
    }
    m_controlClosed.Set();
    // Lets a notification under way reach the control while it still exists.
    m_notifications.Pause(true);
    // Done while the queue is paused, so none of these messages can be taken out for delivery
    // meanwhile.
    m_notifications.RemoveIf([&](const Notification& each) { return each.cookie == control.cookie; });
    m_notifications.Resume();
    GetGIT().RevokeInterface(control.cookie);

    // Another control may have registered while the lock was free, so the list is looked at again.
    // Setting the event with a control still listed would end the wait in CloseAll too soon.
    CAutoLock lock(m_lock);
    if (m_controls.empty())
        m_noControls.Set();
    // Copied under the lock for use after it. During a shutdown the frame still hears that the
    // application closed, but not that the functions changed.
    const bool isClosing = m_isClosing;
    lock.Unlock();
    if (m_notification != nullptr)
        m_notification->SingalApplicationClosed(control.invokeId);
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, {}, HERE, u"ActiveX is released", {});
    if (m_notification != nullptr && !isClosing)
        m_notification->SignalFunctionChanged();
}

bool CUIManager::IsControlRegistered(const _bstr_t& progId, std::int32_t functionId) const
{
    CAutoLock lock(m_lock);
    return FindControl(progId, functionId) != nullptr;
}

// The caller must hold m_lock, and the pointer is good only until it is released or the list
// changes. Null if nothing matches.
const CUIManager::RegisteredControl* CUIManager::FindControl(const _bstr_t& progId, std::int32_t functionId) const
{
    // For progId "Lib.Edit" and function 7 this gives "Lib.Edit.7=FunctionId". A control
    // registered under such a name is found only with its own function, while one registered as
    // plain "Lib.Edit" is found with any function id.
    const _bstr_t progIdOfFunction = progId + u"." + CConversions::ToString(functionId) + FunctionIdSuffix;
    const auto found = std::find_if(m_controls.begin(), m_controls.end(), [&](const RegisteredControl& control) {
        const bool isForOneFunction = CStringUtilities::EndsWith(control.progId, FunctionIdSuffix);
        return control.progId == (isForOneFunction ? progIdOfFunction : progId);
    });
    return found != m_controls.end() ? &*found : nullptr;
}

bool CUIManager::HasControls() const
{
    CAutoLock lock(m_lock);
    return !m_controls.empty();
}

bool CUIManager::IsControlOpen(const _bstr_t& progId) const
{
    CAutoLock lock(m_lock);
    // An empty progId asks for any control at all. While closing the answer is false even if
    // controls are still listed, unlike that of HasControls. The -1 finds controls registered
    // under the plain progId.
    return !m_isClosing && (progId.empty() ? !m_controls.empty() : FindControl(progId, -1) != nullptr);
}

void CUIManager::NotifyControl(const _bstr_t& progId, std::int32_t kind, const _bstr_t& data)
{
    CAutoLock lock(m_lock);
    if (m_isClosing)
        return;
    // Only the first match gets the message, and without one it is dropped. The entry holds the
    // cookie and not the pointer, which would not outlast the lock.
    if (const RegisteredControl* control = FindControl(progId, -1))
        m_notifications.PushBack({ control->cookie, kind, data });
}

void CUIManager::BroadcastNotification(std::int32_t kind, const _bstr_t& data)
{
    CAutoLock lock(m_lock);
    if (m_isClosing)
        return;
    // One entry for each control, so that UnregisterControl can take out those of a single
    // control.
    for (const RegisteredControl& control : m_controls)
        m_notifications.PushBack({ control.cookie, kind, data });
}

void CUIManager::Deliver(const Notification& notification)
{
    LogFailureOf({}, HERE, [&] {
        // The cookie was registered for IDtmActiveXControl, so that is the interface to ask for;
        // IUpdateUI is obtained from it. A failure is logged here and does not reach the queue
        // that calls this.
        const ComPtr<IUpdateUI> control = GetGIT().GetInterface<IDtmActiveXControl>(notification.cookie);
        if (control)
            control->UpdateUI(notification.kind, _variant_t(notification.data));
    });
}

bool CUIManager::RequestClose(const _bstr_t& invokeId)
{
    // False without container services, and otherwise the container's answer to the request. The
    // control leaves the list only through UnregisterControl.
    return m_containerServices != nullptr && m_containerServices->CloseActiveXRequest(invokeId, true);
}

bool CUIManager::OpenControl(std::int32_t functionId)
{
    // Function 7 is asked for with func:functionId='7'. Nothing is listed yet: the control appears
    // in m_controls once RegisterControl is called for it.
    return m_containerServices != nullptr
        && m_containerServices->OpenActiveXRequest(FormatText(
            u"<?xml version='1.0'?><FDT xmlns='x-schema:DTMFunctionCallSchema.xml' "
            u"xmlns:func='x-schema:DTMFunctionsSchema.xml' xmlns:appId='x-schema:FDTApplicationIdSchema.xml' "
            u"xmlns:ops='x-schema:FDTOperationPhaseSchema.xml' >"
            u"<FDTFunctionCall func:functionId='%d' /></FDT>",
            functionId));
}
