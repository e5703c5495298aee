#include "DTM/Framework/DataSet/PersistenceManager.h"

#include "DTM/Documents/DeviceType.h"
#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Threads/Turn.h"
#include "DTM/Framework/DataSet/StorageHeader.h"

#include <algorithm>
#include <optional>

struct CPersistenceManager::StoredData {
    CStorageHeader header;
    CDeviceType deviceType;
    std::optional<std::int32_t> dataSetState;
    std::optional<bool> isModifiedInDevice;
    ComPtr<IStream> repository; // a copy of its part of the stream
    std::vector<_bstr_t> objects;
};

CPersistenceManager::~CPersistenceManager()
{
    if (m_lockCount != 0)
        GetLogger().Log(LOG_LEVEL_ERROR, {}, HERE, u"Missing UnlockDataSet!", {});
}

void CPersistenceManager::Initialize(IDTMStatus* status, IDTMNotification* notification,
    IContainerServices* containerServices, IDTMBaseCallback* callback, CDeviceType* deviceType)
{
    m_status = status;
    m_notification = notification;
    m_containerServices = containerServices;
    m_callback = callback;
    m_deviceType = deviceType;
}

bool CPersistenceManager::LockDataSet()
{
    if (m_isReadOnly || m_containerServices == nullptr)
        return false;
    if (ShareLock(false))
        return true;
    const CTurn turn(m_lockTurn);
    return ShareLock(false) || ShareLock(m_containerServices->LockDataSet());
}

bool CPersistenceManager::ShareLock(bool isGranted)
{
    const CAutoLock lock(m_lock);
    if (!isGranted && m_lockCount == 0)
        return false;
    ++m_lockCount;
    return true;
}

bool CPersistenceManager::UnlockDataSet()
{
    if (m_isReadOnly || m_containerServices == nullptr)
        return false;
    for (bool isSaveRequested = false;; isSaveRequested = true) {
        {
            const CTurn turn(m_lockTurn);
            CAutoLock lock(m_lock);
            if (m_lockCount == 0)
                return false;
            if (m_lockCount > 1 || isSaveRequested) {
                const bool isLast = --m_lockCount == 0;
                lock.Unlock();
                // Whoever locks from here on must ask the frame, which may already have let others in.
                return !isLast || m_containerServices->UnlockDataSet() || !ShareLock(true);
            }
        }
        // The frame may lock and unlock while it saves, so this is nobody's turn.
        RequestSaveIfDirty();
    }
}

void CPersistenceManager::GiveLockBack()
{
    if (m_lockCount.exchange(0) != 0 && m_containerServices != nullptr)
        m_containerServices->UnlockDataSet();
}

bool CPersistenceManager::IsDirty() const
{
    return m_isDirty || m_deviceType->IsDirty() || m_repository.IsDirty()
        || std::any_of(
            m_objects.begin(), m_objects.end(), [](const IPersistence* object) { return object->IsDirty(); });
}

void CPersistenceManager::RequestSaveIfDirty()
{
    if (m_notification == nullptr || !IsDirty())
        return;
    const bool hasLocked = !IsLocked() && LockDataSet();
    if (IsLocked())
        m_notification->SignalSaveRequest();
    if (hasLocked)
        UnlockDataSet();
}

void CPersistenceManager::RegisterPersistence(IPersistence* object)
{
    if (object != nullptr)
        m_objects.push_back(object);
}

void CPersistenceManager::WriteToStream(const ComPtr<IStream>& stream, bool clearDirty)
{
    SignalStatus(SaveBegins, HERE);
    CBaseException failure = CaptureFailure(HERE, [&] { Write(stream, clearDirty); });
    if (failure.HasError() && clearDirty)
        m_isDirty = true;
    SignalStatus(SaveEnds, HERE);
    if (failure.HasError())
        failure.Throw(HERE);
}

std::uint32_t CPersistenceManager::CalculatePersistSize()
{
    return RethrowFrom(HERE, [&] {
        // As for a save, which may bring the data set up to date first.
        SignalStatus(SaveBegins, HERE);
        const CAtScopeEnd end([&] { SignalStatus(SaveEnds, HERE); });
        const ComPtr<IStream> stream = CStreamWrapper::CreateMemoryStream();
        Write(stream, false);
        return GetStreamSize(stream);
    });
}

void CPersistenceManager::Write(const ComPtr<IStream>& stream, bool clearDirty)
{
    CStreamWrapper wrapper(stream);
    // Each mark goes before its data is read: what another thread changes from then on stays marked.
    if (clearDirty)
        m_isDirty = false;
    const auto writeObject = [&](IPersistence& object) {
        if (clearDirty)
            object.ResetDirty();
        wrapper.WriteString(object.WriteToXML());
    };

    CStorageHeader header;
    header.SetCount(static_cast<std::int32_t>(m_objects.size()));
    header.WriteToStream(wrapper);
    writeObject(*m_deviceType);
    wrapper.WriteDWORD(static_cast<std::uint32_t>(m_status->GetDataSetState()));
    wrapper.WriteDWORD(m_status->GetIsModifiedInDevice() ? 1 : 0);
    if (clearDirty)
        m_repository.ClearDirty();
    m_repository.Save(wrapper);
    for (IPersistence* object : m_objects)
        writeObject(*object);
    if (clearDirty)
        m_notification->SignalParameterChanged();
}

void CPersistenceManager::ReadFromStream(const ComPtr<IStream>& stream)
{
    CBaseException failure = CaptureFailure(HERE, [&] {
        CStreamWrapper wrapper(stream);
        wrapper.FindInitialReadPosition();
        StoredData data = Read(wrapper);
        Apply(data, wrapper);
    });
    SignalStatus(LoadEnds, HERE);
    if (failure.HasError())
        failure.Throw(HERE);
}

CPersistenceManager::StoredData CPersistenceManager::Read(CStreamWrapper& wrapper) const
{
    StoredData data;
    data.header.ReadFromStream(wrapper);
    const std::int32_t version = data.header.GetVersion();

    data.deviceType = CDeviceType(wrapper.ReadString(), m_status);
    data.deviceType.ResetDirty();
    if (version >= 2)
        data.dataSetState = static_cast<std::int32_t>(wrapper.ReadDWORD());
    if (version >= 3)
        data.isModifiedInDevice = wrapper.ReadDWORD() != 0;
    if (version >= 4) {
        CRepository repository;
        repository.Load(wrapper);
        data.repository = CStreamWrapper::CreateMemoryStream();
        CStreamWrapper copy(data.repository);
        repository.Save(copy);
    }

    for (std::int32_t i = 0; version > 0 && i < data.header.GetCount(); ++i)
        data.objects.push_back(wrapper.ReadString());
    return data;
}

void CPersistenceManager::Apply(StoredData& data, CStreamWrapper& wrapper)
{
    if (!m_callback->Callback_IsDeviceTypeSupported(data.deviceType))
        throw CBaseException(HERE, ErrorCode::DeviceTypeNotSupported, _bstr_t());
    const bool isReload = m_deviceType->GetDocument() != nullptr;
    if (!isReload) {
        if (m_status->GetState() == EDtmState::Zombie)
            throw CBaseException(HERE, ErrorCode::RejectedByStateMachine, u"Reload in state Zombie not allowed!");
        m_callback->Callback_InitNew(data.deviceType);
    }
    SignalStatus(LoadBegins, HERE_AS("CPersistenceManager::ReadFromStream"));

    // Without a count only the DTM knows how many objects are its own; the next DTM's data may follow right behind.
    while (data.header.GetVersion() == 0 && data.objects.size() < m_objects.size())
        data.objects.push_back(wrapper.ReadString());
    ApplyObjects(data.objects);
    // Last of what can fail: a DTM that refused its first data set is as new, and the next one may be of another type.
    if (!isReload)
        *m_deviceType = data.deviceType;
    if (data.dataSetState)
        m_status->SetDataSetState(*data.dataSetState);
    if (data.isModifiedInDevice)
        m_status->SetIsModifiedInDevice(*data.isModifiedInDevice);
    if (data.repository) {
        CStreamWrapper copy(data.repository);
        copy.RestoreSeekPointer(); // to its start
        m_repository.Load(copy);
    }
    m_isDirty = isReload;
}

void CPersistenceManager::ApplyObjects(const std::vector<_bstr_t>& texts)
{
    std::vector<_bstr_t> formerTexts;
    bool wasDirty = false;
    CBaseException failure = CaptureFailure(HERE, [&] {
        for (std::size_t i = 0; i < std::min(texts.size(), m_objects.size()); ++i) {
            formerTexts.push_back(m_objects[i]->WriteToXML());
            wasDirty |= m_objects[i]->IsDirty();
            m_objects[i]->ReadFromXML(texts[i]);
        }
    });
    if (!failure.HasError())
        return;
    for (std::size_t i = 0; i < formerTexts.size(); ++i)
        LogFailureOf(m_status->GetTag(), HERE, [&] { m_objects[i]->ReadFromXML(formerTexts[i]); });
    if (wasDirty)
        m_isDirty = true;
    failure.Throw(HERE);
}

void CPersistenceManager::SignalStatus(EStatusEvent event, const SourceLocation& here)
{
    LogFailureOf(m_status->GetTag(), here, [&] { m_callback->Callback_OnStatusChanged(event); });
}
