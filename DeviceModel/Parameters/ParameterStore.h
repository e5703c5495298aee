#pragma once

#include "DeviceModel/Parameters/BinaryBuffer.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

class CParameterBase;
class CPrimitiveParameter;
class IMenuBuilder;
class IParameters;
class IUINotification;

// The edit cycle of a store: a working copy of all its values that is committed or thrown away as a whole.
class IParameterBufferAdministration {
public:
    virtual ~IParameterBufferAdministration() = default;

    // Makes a fresh working copy, also when there is one.
    virtual void BeginEdit() = 0;
    // These two are false without a working copy. CommitEdit is true when it changed a value, which also sets the
    // modified flag; the working copy stays.
    virtual bool ResetEdit() = 0;
    virtual bool CommitEdit() = 0;
    virtual bool HasChanges() const = 0;
    // Both take the working copy when there is one, else the committed values.
    virtual void CopyTo(CBinaryBuffer& buffer) const = 0;
    virtual void CopyFrom(const CBinaryBuffer& buffer) = 0;
    // The committed values, unless others are to be saved in their place; these are not owned, and null ends it.
    virtual const CBinaryBuffer& GetBufferToSave() const = 0;
    virtual void SaveInstead(const CBinaryBuffer* buffer) = 0;
    virtual bool IsModified() const = 0;
    virtual void SetModified() = 0;
    virtual void ClearModified() = 0;
};

// Parameters under their identifiers, with all their values in one buffer. Takes no lock of its own: who reads or
// writes the whole buffer holds GetLock. Lists of identifiers are in ascending order.
class IVirtualMemory {
public:
    virtual ~IVirtualMemory() = default;

    // A parameter that is already there under the identifier is replaced, with a log entry.
    virtual void AddParameter(std::unique_ptr<CParameterBase> parameter, std::uint32_t identifier) = 0;
    virtual bool HasParameter(std::uint32_t identifier) const = 0;
    // Null, with a log entry, for an unknown identifier.
    virtual CParameterBase* GetParameter(std::uint32_t identifier) const = 0;
    // An index counts the additions, but names an identifier: null when it is none, thrown when it is too high.
    virtual CParameterBase* GetParameterAt(std::uint32_t index) const = 0;
    // Throws when there is none, or one of another kind.
    virtual CPrimitiveParameter& GetPrimitiveParameter(std::uint32_t identifier) const = 0;
    // A number or an enumeration; anything else throws.
    virtual CPrimitiveParameter& GetNumericParameter(std::uint32_t identifier) const = 0;

    // The buffer stays the caller's and replaces the store's own. It must hold the values of all parameters.
    virtual void SetBuffer(CBinaryBuffer& buffer) = 0;
    // The working copy if asked for and present, else the committed values.
    virtual CBinaryBuffer& GetBuffer(bool useWorkingCopy) const = 0;
    virtual IParameterBufferAdministration& GetBufferAdministration() = 0;

    // After a value was set: runs the updaters of its parameter and notifies.
    virtual void CommitValueChange(std::uint32_t identifier) = 0;
    // Takes over a value from the device, also into a working copy. A kept value stays; the device's is remembered.
    virtual void SetRawValue(std::uint32_t identifier, std::span<const std::uint8_t> bytes) = 0;
    // Keeps what the user has just entered until its write is requested; for two seconds at most, should none come.
    // With the value from before.
    virtual void KeepEntry(std::uint32_t identifier, std::span<const std::uint8_t> formerValue) = 0;
    virtual bool IsKept(std::uint32_t identifier) const = 0;
    // What the device holds in place of a kept value; empty when that is unknown.
    virtual std::vector<std::uint8_t> GetDeviceValue(std::uint32_t identifier) const = 0;
    // The device did not get a kept value. After a write of its own, or when none was requested in time, the device's
    // value comes back, so that no other write takes the entry along; otherwise its own write may still be requested.
    // What another write waits for, or was entered anew, stays.
    virtual void GiveUpValue(std::uint32_t identifier, bool hadOwnWrite) = 0;
    // See CKeptValues.
    virtual void KeepValue(std::uint32_t identifier) = 0;
    virtual void ReleaseValue(std::uint32_t identifier) = 0;

    virtual void SetNotificationSink(IUINotification* sink) = 0; // not owned
    virtual IUINotification* GetNotificationSink() const = 0;
    virtual const _bstr_t& GetName() const = 0;
    // The repository's lock; null for a store outside of one.
    virtual Platform::CriticalSection* GetLock() const = 0;
    virtual void SetRepository(IParameters* repository) = 0;
    virtual bool IsOnline() const = 0;

    // Single values that differ from an earlier copy of the store's buffer.
    virtual std::vector<std::uint32_t> GetDifferingParameterIds(const CBinaryBuffer& formerValues) const = 0;
    // Single values that differ between working copy and committed values.
    virtual std::vector<std::uint32_t> GetChangedParameterIds() const = 0;
    virtual void RunUpdatersWith(IMenuBuilder* menuBuilder) = 0;
    virtual void RunUpdaters() = 0;
    virtual std::vector<std::uint32_t> GetParameterIdsWithUpdaters() const = 0;
    virtual std::vector<std::uint32_t> GetReadableParameterIds() const = 0;

    // Tells the controls that the store names, with a kind of ControlUpdate.
    virtual void NotifyParameterChanged(std::int32_t notification, std::uint32_t identifier) = 0;
    // A text that is no number is passed on as it stands.
    virtual void NotifyParameterChangedByText(std::int32_t notification, const _bstr_t& text) = 0;
    virtual void SetStoreId(std::uint32_t storeId) = 0;
    virtual std::uint32_t GetStoreId() const = 0;
    // The ProgID of a control that is told of changes, once for each time it was added.
    virtual void AddNotificationTarget(const _bstr_t& progId) = 0;
    virtual const std::vector<_bstr_t>& GetNotificationTargets() const = 0;
    // Decides whether a target hears of a parameter.
    using NotificationFilter = std::function<bool(std::uint32_t identifier, const _bstr_t& target)>;
    virtual void SetNotificationFilter(NotificationFilter filter) = 0;
};

// While it exists, no answer of the device replaces these values of a store.
class CKeptValues {
public:
    CKeptValues(IVirtualMemory& store, std::vector<std::uint32_t> identifiers);
    ~CKeptValues();
    CKeptValues(const CKeptValues&) = delete;
    CKeptValues& operator=(const CKeptValues&) = delete;

private:
    IVirtualMemory& m_store;
    const std::vector<std::uint32_t> m_identifiers;
};

// Against the other threads that read and write values of the store or what its updaters change.
inline std::unique_lock<Platform::CriticalSection> LockValues(const IVirtualMemory& store)
{
    Platform::CriticalSection* lock = store.GetLock();
    return lock != nullptr ? std::unique_lock(*lock) : std::unique_lock<Platform::CriticalSection>();
}

constexpr std::uint32_t OfflineStoreId = 1;
constexpr std::uint32_t OnlineStoreId = 2;

// The stores of a device model by their numbers. As a store it stands for the selected one.
class IParameters : public IVirtualMemory {
public:
    // False when the number is taken. The store stays the caller's.
    virtual bool AddVirtualMemory(IVirtualMemory& store, std::uint32_t storeId) = 0;
    // An unknown store is thrown by all of these; the selection then stays.
    virtual void SelectVirtualMemory(std::uint32_t storeId) = 0;
    // By the store's name.
    virtual void SelectMatchingVirtualMemory(const IVirtualMemory& store) = 0;
    virtual IVirtualMemory& GetVirtualMemory(std::uint32_t storeId) const = 0;
    virtual std::uint32_t GetSelectedVirtualMemoryId() const = 0;
    virtual bool IsModified(std::uint32_t storeId) const = 0;
    // Null before the first selection.
    virtual IVirtualMemory* GetSelectedVirtualMemory() const = 0;
};
