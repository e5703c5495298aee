#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Streams/Repository.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "Platform/Com/Stream.h"
#include "Platform/Threads/Waitable.h"

#include <atomic>
#include <cstdint>
#include <vector>

class CStreamWrapper;

// The instance data that the frame keeps in its project: its lock, its changes, and its way into and out of a stream.
// Locks and change marks may be used on any thread.
class CPersistenceManager {
public:
    CPersistenceManager() = default;
    ~CPersistenceManager();
    CPersistenceManager(const CPersistenceManager&) = delete;
    CPersistenceManager& operator=(const CPersistenceManager&) = delete;

    // None is owned.
    void Initialize(IDTMStatus* status, IDTMNotification* notification, IContainerServices* containerServices,
        IDTMBaseCallback* callback, CDeviceType* deviceType);

    // Many may hold the lock at a time; only the first lock and the last unlock reach the frame, which is asked to save
    // changes before the latter. False when the frame refuses, or while it holds the data set itself.
    bool LockDataSet();
    bool UnlockDataSet();
    // For the DTM's end, whoever still holds it.
    void GiveLockBack();
    bool IsLocked() const { return m_lockCount > 0 && !m_isReadOnly; }
    void SetReadOnly(bool isReadOnly) { m_isReadOnly = isReadOnly; }

    void SetDirty() { m_isDirty = true; }
    bool IsDirty() const;
    // Asks the frame to save if anything has changed and the data set can be locked.
    void RequestSaveIfDirty();

    IRepository& GetRepository() { return m_repository; }
    // Stored and restored in the order of registration. Not owned; must live as long as the manager.
    void RegisterPersistence(IPersistence* object);

    // All throw CBaseException. A failed write leaves the data set marked as changed.
    void WriteToStream(const ComPtr<IStream>& stream, bool clearDirty);
    // A stream that is refused leaves the data as it was.
    void ReadFromStream(const ComPtr<IStream>& stream);
    std::uint32_t CalculatePersistSize();

private:
    struct StoredData;

    // Takes one more share of the lock, or the first when the frame has granted it.
    bool ShareLock(bool isGranted);

    enum EStatusEvent : std::int32_t { LoadBegins = 2, LoadEnds = 3, SaveBegins = 4, SaveEnds = 5 };

    void Write(const ComPtr<IStream>& stream, bool clearDirty);
    StoredData Read(CStreamWrapper& wrapper) const;
    void Apply(StoredData& data, CStreamWrapper& wrapper);
    void ApplyObjects(const std::vector<_bstr_t>& texts);
    void SignalStatus(EStatusEvent event, const SourceLocation& here);

    std::atomic<bool> m_isReadOnly = false;
    std::vector<IPersistence*> m_objects;
    Platform::Mutex m_lockTurn; // of the threads that ask the frame
    Platform::CriticalSection m_lock; // guards changes of the count; no call leaves the DTM under it
    std::atomic<std::uint32_t> m_lockCount = 0;
    std::atomic<bool> m_isDirty = true;
    IDTMStatus* m_status = nullptr;
    IDTMNotification* m_notification = nullptr;
    IContainerServices* m_containerServices = nullptr;
    IDTMBaseCallback* m_callback = nullptr;
    CDeviceType* m_deviceType = nullptr;
    CRepository m_repository;
};
