#pragma once

#include "DTM/Foundation/Threads/WorkerQueue.h"
#include "DTM/Interfaces/DtmInterfaces.h"

#include <cstdint>
#include <optional>
#include <vector>

// Knows the DTM's open user-interface controls and is the only way to them. Notifications may come from any thread and
// reach the controls in their order, one at a time, from a thread of the manager.
class CUIManager final : public IUINotification {
public:
    // Neither is owned.
    void Initialize(IContainerServices* containerServices, IDTMNotification* notification);
    // Closes all controls and ends the notifications, once. On the frame's thread, which serves calls meanwhile.
    void Shutdown();
    // Takes controls again after a shutdown.
    void Reopen();
    // Lets go of the controls that have not unregistered.
    void RevokeControls();

    // Throws 548 when the control cannot be called from other threads.
    void RegisterControl(const _bstr_t& progId, const _bstr_t& invokeId, const ComPtr<IUnknown>& control);
    // No notification reaches the control afterwards. Letter case does not count; an unknown id is no error.
    void UnregisterControl(const _bstr_t& invokeId);
    // A control may be registered for a single function, under "<ProgID>.<function id>=FunctionId".
    bool IsControlRegistered(const _bstr_t& progId, std::int32_t functionId = -1) const;
    bool HasControls() const;

    void NotifyControl(const _bstr_t& progId, std::int32_t kind, const _bstr_t& data) override;
    void BroadcastNotification(std::int32_t kind, const _bstr_t& data) override;
    bool IsControlOpen(const _bstr_t& progId) const override;
    Platform::Waitable* GetControlClosed() override { return &m_controlClosed; }

    // Has the frame close a control once the frame's thread is back in its message loop. False when that cannot be
    // arranged.
    bool RequestClose(const _bstr_t& invokeId);
    // Asks the frame to open the control of a function.
    bool OpenControl(std::int32_t functionId);

private:
    struct RegisteredControl {
        std::uint32_t cookie = 0; // of its IDtmActiveXControl, in the global interface table
        _bstr_t invokeId;
        _bstr_t progId;
    };
    struct Notification {
        std::uint32_t cookie = 0;
        std::int32_t kind = 0;
        _bstr_t data;
    };

    static void Deliver(const Notification& notification);
    const RegisteredControl* FindControl(const _bstr_t& progId, std::int32_t functionId) const;
    void CloseAll();

    IContainerServices* m_containerServices = nullptr;
    IDTMNotification* m_notification = nullptr;
    mutable Platform::CriticalSection m_lock; // guards the two below; no call leaves the DTM under it
    std::vector<RegisteredControl> m_controls; // in the order of registration
    bool m_isClosing = false;
    Platform::Event m_noControls { Platform::EReset::Manual, true };
    Platform::Event m_controlClosed { Platform::EReset::Automatic };
    Threading::CWorkerQueue<Notification> m_notifications; // runs from the first registration on
};
