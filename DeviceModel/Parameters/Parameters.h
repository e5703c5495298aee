#pragma once

#include "DeviceModel/Parameters/ParameterStore.h"

#include <atomic>
#include <map>

// The repository of a device model's stores; see IParameters. Its lock is the one of all its stores. Selecting, adding
// and forwarding take no lock.
class CParameters final : public IParameters {
public:
    bool AddVirtualMemory(IVirtualMemory& store, std::uint32_t storeId) override;
    void SelectVirtualMemory(std::uint32_t storeId) override { m_selected = &GetVirtualMemory(storeId); }
    void SelectMatchingVirtualMemory(const IVirtualMemory& store) override;
    IVirtualMemory& GetVirtualMemory(std::uint32_t storeId) const override;
    std::uint32_t GetSelectedVirtualMemoryId() const override { return FindByName(Selected().GetName()).first; }
    bool IsModified(std::uint32_t storeId) const override;
    IVirtualMemory* GetSelectedVirtualMemory() const override { return m_selected; }

    Platform::CriticalSection* GetLock() const override { return &m_lock; }
    void SetRepository(IParameters*) override { }

    // The selected store's; all of these throw before the first selection.
    void AddParameter(std::unique_ptr<CParameterBase> parameter, std::uint32_t identifier) override;
    bool HasParameter(std::uint32_t identifier) const override { return Selected().HasParameter(identifier); }
    CParameterBase* GetParameter(std::uint32_t identifier) const override
    {
        return Selected().GetParameter(identifier);
    }
    // Takes an identifier, not an index.
    CParameterBase* GetParameterAt(std::uint32_t identifier) const override { return GetParameter(identifier); }
    CPrimitiveParameter& GetPrimitiveParameter(std::uint32_t identifier) const override;
    CPrimitiveParameter& GetNumericParameter(std::uint32_t identifier) const override;
    void SetBuffer(CBinaryBuffer& buffer) override { Selected().SetBuffer(buffer); }
    CBinaryBuffer& GetBuffer(bool useWorkingCopy) const override { return Selected().GetBuffer(useWorkingCopy); }
    IParameterBufferAdministration& GetBufferAdministration() override { return Selected().GetBufferAdministration(); }
    void CommitValueChange(std::uint32_t identifier) override { Selected().CommitValueChange(identifier); }
    void SetRawValue(std::uint32_t identifier, std::span<const std::uint8_t> bytes) override;
    void KeepEntry(std::uint32_t identifier, std::span<const std::uint8_t> formerValue) override
    {
        Selected().KeepEntry(identifier, formerValue);
    }
    std::vector<std::uint8_t> GetDeviceValue(std::uint32_t identifier) const override
    {
        return Selected().GetDeviceValue(identifier);
    }
    bool IsKept(std::uint32_t identifier) const override { return Selected().IsKept(identifier); }
    void GiveUpValue(std::uint32_t identifier, bool hadOwnWrite) override
    {
        Selected().GiveUpValue(identifier, hadOwnWrite);
    }
    void KeepValue(std::uint32_t identifier) override { Selected().KeepValue(identifier); }
    void ReleaseValue(std::uint32_t identifier) override { Selected().ReleaseValue(identifier); }
    void SetNotificationSink(IUINotification* sink) override { Selected().SetNotificationSink(sink); }
    IUINotification* GetNotificationSink() const override { return Selected().GetNotificationSink(); }
    const _bstr_t& GetName() const override { return Selected().GetName(); }
    bool IsOnline() const override { return Selected().IsOnline(); }
    std::vector<std::uint32_t> GetDifferingParameterIds(const CBinaryBuffer& formerValues) const override;
    std::vector<std::uint32_t> GetChangedParameterIds() const override { return Selected().GetChangedParameterIds(); }
    void RunUpdatersWith(IMenuBuilder* menuBuilder) override { Selected().RunUpdatersWith(menuBuilder); }
    void RunUpdaters() override { Selected().RunUpdaters(); }
    std::vector<std::uint32_t> GetParameterIdsWithUpdaters() const override;
    std::vector<std::uint32_t> GetReadableParameterIds() const override { return Selected().GetReadableParameterIds(); }
    void NotifyParameterChanged(std::int32_t notification, std::uint32_t identifier) override;
    void NotifyParameterChangedByText(std::int32_t notification, const _bstr_t& text) override;
    void SetStoreId(std::uint32_t storeId) override { Selected().SetStoreId(storeId); }
    std::uint32_t GetStoreId() const override { return Selected().GetStoreId(); }
    void AddNotificationTarget(const _bstr_t& progId) override { Selected().AddNotificationTarget(progId); }
    const std::vector<_bstr_t>& GetNotificationTargets() const override { return Selected().GetNotificationTargets(); }
    void SetNotificationFilter(NotificationFilter filter) override;

private:
    IVirtualMemory& Selected() const;
    std::pair<std::uint32_t, IVirtualMemory*> FindByName(const _bstr_t& name) const;

    std::map<std::uint32_t, IVirtualMemory*> m_stores;
    std::atomic<IVirtualMemory*> m_selected = nullptr; // transfers change it while others ask
    mutable Platform::CriticalSection m_lock; // guards the stores' buffers as wholes
};
