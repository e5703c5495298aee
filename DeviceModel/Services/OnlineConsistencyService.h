#pragma once

#include "DTM/Interfaces/DtmInterfaces.h"

#include <atomic>
#include <cstdint>

class ICommunication;
class IVirtualMemory;

// Which parameters a run reads.
enum class EConsistencyMode : std::int32_t { WithUpdaters = 0, AllReadable = 1 };

// Brings the online store in line with the connected device, and knows whether it is. The run blocks its thread, the
// other operations may come from any thread meanwhile.
class IOnlineConsistencyService {
public:
    virtual ~IOnlineConsistencyService() = default;

    // True when every parameter was read, or refused by the device, of which the user is told. Reports its progress to
    // the frame and to the controls; never throws.
    virtual bool CreateConsistentOnlineDataSet() = 0;
    virtual bool IsConsistent() const = 0;
    virtual void Invalidate() = 0; // for a new connection: an earlier cancel is over too
    virtual void SetConsistent() = 0;
    // Ends the run before its next parameter; without a run, the next one.
    virtual void Cancel() = 0;
    virtual EConsistencyMode GetMode() const = 0;
    virtual void SetMode(EConsistencyMode mode) = 0;
};

class COnlineConsistencyService final : public IOnlineConsistencyService {
public:
    // None is owned.
    COnlineConsistencyService(ICommunication& communication, IVirtualMemory& onlineStore,
        IDTMNotification& notification, IUINotification& controls)
        : m_communication(communication)
        , m_store(onlineStore)
        , m_notification(notification)
        , m_controls(controls)
    {
    }

    bool CreateConsistentOnlineDataSet() override;
    bool IsConsistent() const override { return m_isConsistent; }
    void Invalidate() override;
    void SetConsistent() override { m_isConsistent = true; }
    void Cancel() override;
    EConsistencyMode GetMode() const override { return m_mode; }
    void SetMode(EConsistencyMode mode) override { m_mode = mode; }

private:
    // False when it was cancelled.
    bool ReadParameters();

    ICommunication& m_communication;
    IVirtualMemory& m_store;
    IDTMNotification& m_notification;
    IUINotification& m_controls;
    std::atomic<bool> m_isConsistent = false;
    std::atomic<bool> m_isCanceled = false;
    std::atomic<EConsistencyMode> m_mode = EConsistencyMode::WithUpdaters;
};
