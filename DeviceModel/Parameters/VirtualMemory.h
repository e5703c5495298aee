/*
 * Keeps parameters by numeric identifier together with the bytes that hold their values. Parameter
 * access, buffer administration and change notification share one object, so
 * GetBufferAdministration hands out the store itself. CopyTo and CopyFrom ask GetBuffer for the
 * working copy, whereas GetBufferToSave takes the main buffer or the substitute named by
 * SaveInstead. Values that are to be kept are recorded by identifier in m_kept, apart from the
 * buffers.
 */
#pragma once

#include "DeviceModel/Common/DeviceModelLogger.h"
#include "DeviceModel/Parameters/ParameterStore.h"

#include <map>

class ICommonServices;

// A parameter store. Owns its parameters, and the buffer when it made it itself.
class CVirtualMemory : public IVirtualMemory, public IParameterBufferAdministration {
public:
    // Without a buffer the store makes its own. The services must outlive every use, but not the destructor.
    CVirtualMemory(CBinaryBuffer* buffer, ICommonServices& commonServices, const _bstr_t& name, bool isOnline);
    ~CVirtualMemory() override;
    // A copied m_mainBuffer would still point to the buffer of the other store, which may own it
    // and free it.
    CVirtualMemory(const CVirtualMemory&) = delete;
    CVirtualMemory& operator=(const CVirtualMemory&) = delete;

    void AddParameter(std::unique_ptr<CParameterBase> parameter, std::uint32_t identifier) override;
    bool HasParameter(std::uint32_t identifier) const override { return FindParameter(identifier) != nullptr; }
    CParameterBase* GetParameter(std::uint32_t identifier) const override;
    CParameterBase* GetParameterAt(std::uint32_t index) const override;
    CPrimitiveParameter& GetPrimitiveParameter(std::uint32_t identifier) const override;
    CPrimitiveParameter& GetNumericParameter(std::uint32_t identifier) const override;

    void SetBuffer(CBinaryBuffer& buffer) override;
    CBinaryBuffer& GetBuffer(bool useWorkingCopy) const override;
    IParameterBufferAdministration& GetBufferAdministration() override { return *this; }

    void CommitValueChange(std::uint32_t identifier) override;
    void SetRawValue(std::uint32_t identifier, std::span<const std::uint8_t> bytes) override;
    void KeepEntry(std::uint32_t identifier, std::span<const std::uint8_t> formerValue) override;
    bool IsKept(std::uint32_t identifier) const override;
    std::vector<std::uint8_t> GetDeviceValue(std::uint32_t identifier) const override;
    void GiveUpValue(std::uint32_t identifier, bool hadOwnWrite) override;
    void KeepValue(std::uint32_t identifier) override;
    void ReleaseValue(std::uint32_t identifier) override;

    // Stores the bare pointer and takes no reference. The caller must keep the sink alive, or pass
    // null before it goes away.
    void SetNotificationSink(IUINotification* sink) override { m_notificationSink = sink; }
    IUINotification* GetNotificationSink() const override { return m_notificationSink; }
    const _bstr_t& GetName() const override { return m_name; }
    Platform::CriticalSection* GetLock() const override;
    void SetRepository(IParameters* repository) override { m_repository = repository; }
    bool IsOnline() const override { return m_isOnline; }

    std::vector<std::uint32_t> GetDifferingParameterIds(const CBinaryBuffer& formerValues) const override;
    std::vector<std::uint32_t> GetChangedParameterIds() const override;
    void RunUpdatersWith(IMenuBuilder* menuBuilder) override;
    void RunUpdaters() override;
    std::vector<std::uint32_t> GetParameterIdsWithUpdaters() const override;
    std::vector<std::uint32_t> GetReadableParameterIds() const override;

    void NotifyParameterChanged(std::int32_t notification, std::uint32_t identifier) override;
    void NotifyParameterChangedByText(std::int32_t notification, const _bstr_t& text) override;
    void SetStoreId(std::uint32_t storeId) override { m_storeId = storeId; }
    std::uint32_t GetStoreId() const override { return m_storeId; }
    // Appends without looking for an equal entry, so a program id added twice is listed twice.
    void AddNotificationTarget(const _bstr_t& progId) override { m_notificationTargets.push_back(progId); }
    const std::vector<_bstr_t>& GetNotificationTargets() const override { return m_notificationTargets; }
    void SetNotificationFilter(NotificationFilter filter) override { m_notificationFilter = std::move(filter); }

    void BeginEdit() override;
    bool ResetEdit() override;
    bool CommitEdit() override;
    bool HasChanges() const override;
    void CopyTo(CBinaryBuffer& buffer) const override { buffer = GetBuffer(true); }
    // Replaces the whole buffer, not single values. The assignment does not touch m_isModified, so
    // a caller that wants the change marked must call SetModified as well.
    void CopyFrom(const CBinaryBuffer& buffer) override { GetBuffer(true) = buffer; }
    // The substitute wins as long as it is set. Without one, m_mainBuffer is dereferenced
    // unchecked, so it must not be null here.
    const CBinaryBuffer& GetBufferToSave() const override
    {
        return m_savedInstead != nullptr ? *m_savedInstead : *m_mainBuffer;
    }
    // The buffer is not copied, so it must live until another call replaces it. Null brings the
    // main buffer back.
    void SaveInstead(const CBinaryBuffer* buffer) override { m_savedInstead = buffer; }
    bool IsModified() const override { return m_isModified; }
    void SetModified() override { m_isModified = true; }
    void ClearModified() override { m_isModified = false; }

protected:
    // Keeps a parameter alive that no identifier leads to: others may still point to it.
    void KeepUnlisted(std::unique_ptr<CParameterBase> parameter);

private:
    // The parameter lives on the heap, so a pointer to it stays valid when the vector grows or
    // moves its entries.
    struct Entry {
        std::uint32_t identifier;
        std::unique_ptr<CParameterBase> parameter;
    };

    // Why a value is kept.
    struct SKept {
        std::uint32_t writes = 0; // that wait
        std::uint32_t entryTime = 0; // in ticks
        bool isEntry = false;
        bool isRefused = false; // a write of its own has failed
        std::vector<std::uint8_t> deviceValue; // empty: unknown
    };

    CParameterBase* FindParameter(std::uint32_t identifier) const;
    void LogParameter(
        EDeviceModelLogLevel level, const _bstr_t& text, const _bstr_t& detailsKey, std::uint32_t identifier) const;
    template <class Condition> std::vector<std::uint32_t> CollectPrimitiveIds(Condition condition) const;

    // Members are destroyed in reverse order, so the buffers declared below go before the
    // parameters. A parameter's destructor must not touch its buffer unless the store's destructor
    // has emptied this list first.
    std::vector<Entry> m_parameters; // by identifier
    std::vector<std::unique_ptr<CParameterBase>> m_unlisted;
    std::map<std::uint32_t, SKept> m_kept;
    std::uint32_t m_addedCount = 0; // additions, duplicates included
    std::unique_ptr<CBinaryBuffer> m_ownBuffer;
    // Does not own what it points to: ownership lies with m_ownBuffer or with the caller who
    // supplied the buffer.
    CBinaryBuffer* m_mainBuffer;
    std::unique_ptr<CBinaryBuffer> m_workingBuffer; // as long as the main one, from the first edit on
    const CBinaryBuffer* m_savedInstead = nullptr;
    IUINotification* m_notificationSink = nullptr;
    _bstr_t m_name;
    ICommonServices& m_commonServices;
    IParameters* m_repository = nullptr;
    std::vector<_bstr_t> m_notificationTargets;
    NotificationFilter m_notificationFilter;
    std::uint32_t m_storeId = 0;
    bool m_isOnline;
    bool m_isModified = false;
};
