#pragma once

#include "Platform/Fdt/Controls.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

class CCommandQueue;
class CDTMBase;
class CDeviceIdentity;
class CModuleConfiguration;
class CProfibusDeviceModel;
class IWriteRequest;
struct SWrittenValue;

// The edit sessions of the DTM's user interfaces: decides on the caller's thread whether a request is taken, and does
// what is left of it on the device's.
class CEditSessions {
public:
    // None is owned.
    CEditSessions(CDTMBase& dtm, CProfibusDeviceModel& model, CDeviceIdentity& identity, CCommandQueue& requests,
        CModuleConfiguration& modules)
        : m_dtm(dtm)
        , m_model(model)
        , m_identity(identity)
        , m_requests(requests)
        , m_modules(modules)
    {
    }

    // Whether the request is taken, or not needed. A text that is no number where one is due is thrown.
    bool Manage(std::int32_t dataSource, EEditRequest request, const _bstr_t& data);
    // No more reads are taken above while so many requests wait.
    void SetLimit(std::uint32_t limit) { m_limit = limit; }

    // Reads and writes of one context can be cancelled together.
    void RequestRead(std::int32_t dataSource, std::uint32_t parameterId, const _bstr_t& context, bool isUrgent);
    // An urgent one goes before everything else, and replaces those of its parameter that wait.
    void RequestWrite(std::int32_t dataSource, std::uint32_t parameterId, const _bstr_t& context, bool isUrgent);
    // Those of one context, or all.
    void CancelReads(const std::optional<_bstr_t>& context);
    void CancelWrites(const std::optional<_bstr_t>& context);
    // Whether they only ask the device for something, as an open page does again and again.
    static bool IsQuestion(const std::vector<SWrittenValue>& values);
    // Records in the frame's audit trail what the device has taken.
    void LogWrites(const std::vector<SWrittenValue>& values);

private:
    struct SWrite {
        _bstr_t context;
        std::uint32_t parameterId = 0;
        std::weak_ptr<IWriteRequest> request; // none once it has ended
    };

    bool ManageDevice(std::int32_t dataSource, EEditRequest request, const _bstr_t& data);
    bool ManageStore(std::int32_t dataSource, EEditRequest request, const _bstr_t& data);
    bool QueueRead(std::uint32_t parameterId, const _bstr_t& context, bool isUrgent);
    // Each goes out when the device has taken those before it.
    bool QueueWrites(const std::vector<std::uint32_t>& parameterIds, const _bstr_t& context, bool isUrgent);
    template <class Condition> void Withdraw(Condition condition);
    void TakeBackWrites(const std::optional<_bstr_t>& context);
    // Both false when there is nothing to do around the edit.
    bool BeginEdit(std::int32_t dataSource, const _bstr_t& controlList);
    bool EndEdit(std::int32_t dataSource, std::uint32_t parameterId);
    template <class Action> bool QueueEditAction(std::int32_t dataSource, const OLECHAR* failureKey, Action action);

    void ForgetReads();
    void AcceptEdits(std::int32_t dataSource);
    void DiscardEdits(std::int32_t dataSource);
    void StoreDocumentation(const _bstr_t& document);
    void LogEvent(const _bstr_t& text);

    CDTMBase& m_dtm;
    CProfibusDeviceModel& m_model;
    CDeviceIdentity& m_identity;
    CCommandQueue& m_requests;
    CModuleConfiguration& m_modules;
    std::atomic<std::uint32_t> m_limit = 100;
    std::atomic<std::uint32_t> m_failures = 0; // to make the device usable
    Platform::CriticalSection m_lock; // guards the next one
    std::vector<SWrite> m_writes; // that wait or are under way
};
