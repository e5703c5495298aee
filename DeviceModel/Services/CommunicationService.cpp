#include "DeviceModel/Services/CommunicationService.h"

#include "DTM/Communication/Profibus/BusTrouble.h"
#include "DTM/Foundation/AtScopeEnd.h"
#include "DTM/Foundation/AutoFlag.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Common/Method.h"
#include "DeviceModel/Parameters/AccessCodes.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "Platform/Text/Format.h"

#include <algorithm>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <utility>

constexpr const OLECHAR* WriteFailedLogText = u"Error writing parameter";
constexpr std::int64_t FreshUnitSeconds = 60;
constexpr std::int64_t FreshRecordSeconds = 5;
constexpr const OLECHAR* WriteFailedKey = u"ERROR_WRITING_PARAM";
constexpr const OLECHAR* ReadFailedKey = u"COMMUNICATION_SERVICE_ERROR_READING_PARAM";

class CCommunicationService::CWriteRequest final : public IWriteRequest {
public:
    CWriteRequest(CCommunicationService& service, std::uint32_t parameterId)
        : m_service(service)
        , m_online(service.m_parameters.GetVirtualMemory(OnlineStoreId))
        , m_parameterId(parameterId)
    {
        IgnoreFailureOf([&] { KeepRecord(); }); // Send will meet and report it
    }
    ~CWriteRequest() override
    {
        if (!m_kept)
            return;
        Release(false);
        if (IsReplaced())
            return;
        LogFailureOf({}, HERE, [&] { m_service.ReportFailure(m_parameterId, WriteFailedLogText, WriteFailedKey); });
        TellEnd(EWriteEnd::Refused);
    }

    void Send() override
    {
        if (m_isWithdrawn)
            return;
        IParameters& parameters = m_service.m_parameters;
        // An urgent write comes in the middle of a transfer, which has selected another store.
        const CAtScopeEnd select([&, selected = parameters.GetSelectedVirtualMemoryId()] {
            if (selected != OnlineStoreId)
                parameters.SelectVirtualMemory(selected);
        });
        parameters.SelectVirtualMemory(OnlineStoreId);
        bool isTold = false;
        const CAtScopeEnd tellFailure([&] {
            if (!isTold)
                TellEnd(m_isDoubtful ? EWriteEnd::Doubtful : EWriteEnd::Refused);
        });
        if (m_number == 0) { // there is nothing to write, or the reason why not has to be told
            isTold = m_service.WriteParameter(parameters, m_parameterId, true);
            if (isTold)
                TellEnd(EWriteEnd::Written);
            return;
        }
        if (!m_isWritable && !m_service.IsWritable(m_online, m_parameterId))
            return Release(false); // passed over without a failure, but the controls hear that it was not written
        const auto send = [&] {
            {
                bool isWritten = false;
                const CAtScopeEnd release([&] { Release(isWritten); });
                if (!IsTakenAlong()) {
                    const ETransfer transfer = Transfer();
                    isTold = m_isWithdrawn;
                    if (isTold)
                        return;
                    if (transfer != ETransfer::Done)
                        throw CBaseException(HERE, ErrorCode::RequestDenied, {});
                    m_service.m_lastWrite = { m_command, m_parameterId, m_service.m_requestCount, m_values };
                }
                isWritten = true;
            }
            isTold = true;
            TellEnd(EWriteEnd::Written);
            if (m_service.m_writtenHandler)
                LogFailureOf({}, HERE, [&] { m_service.m_writtenHandler(m_written); });
            m_service.RefreshDependentParameters(m_parameterId);
        };
        m_service.ReportFailureOf(m_parameterId, HERE, WriteFailedLogText, WriteFailedKey, send, GetHash());
    }

    void Withdraw() override
    {
        const CAutoLock lock(*m_service.m_parameters.GetLock());
        if (!m_kept || m_isSent)
            return;
        m_isWithdrawn = true;
        EndNewest(EWriteEnd::Withdrawn); // whoever has withdrawn it need not be told, but may ask
        Release(false);
    }

    bool IsEntered(std::uint32_t parameterId) const override
    {
        return std::ranges::any_of(m_values, [&](const auto& value) { return value.first == parameterId; });
    }

private:
    void KeepRecord()
    {
        const CAutoLock lock(*m_service.m_parameters.GetLock());
        if (!m_online.HasParameter(m_parameterId) || !m_service.m_selector->HasWriteCommand(m_parameterId))
            return;
        m_isWritable = m_service.IsWritable(m_online, m_parameterId);
        m_command = m_service.GetWriteCommandIdentifier(m_parameterId);
        const CTransaction* transaction = m_service.m_assembler->FindTransaction(m_command);
        if (transaction == nullptr)
            return;
        std::vector<std::uint32_t> identifiers;
        for (const CTransactionItem& item : transaction->requestItems) {
            if (item.parameterId != m_parameterId && !m_online.IsKept(item.parameterId)) {
                m_online.GiveUpValue(item.parameterId, false); // entered once, and never to be written
                continue;
            }
            const auto value = m_online.GetPrimitiveParameter(item.parameterId).GetRawData();
            m_values.emplace_back(item.parameterId, Bytes(value.begin(), value.end()));
            identifiers.push_back(item.parameterId);
        }
        m_service.ForgetAccessCodes(m_command, true);
        m_kept.emplace(m_online, std::move(identifiers));
        SWrites& writes = m_service.m_writes[m_parameterId];
        m_number = ++writes.count;
        writes.end = EWriteEnd::None;
        m_requestNumber = ++m_service.m_requestCount;
    }

    // The write of another value of the record, which went out after this request, held the same values. Whatever is
    // requested twice for one parameter is written twice: it may be a command.
    bool IsTakenAlong()
    {
        const CAutoLock lock(*m_service.m_parameters.GetLock());
        const SSentRecord& last = m_service.m_lastWrite;
        m_isSent = !m_isWithdrawn && last.command == m_command && last.parameterId != m_parameterId
            && last.requestCount >= m_requestNumber && std::ranges::all_of(m_values, [&](const auto& value) {
                   return std::ranges::find(last.values, value) != last.values.end();
               });
        return m_isSent;
    }

    ETransfer Transfer()
    {
        try {
            return m_service.WriteRecord(m_command, [this] { return AssembleRecord(); });
        } catch (const CBaseException& failure) {
            if (m_isWithdrawn)
                return ETransfer::NothingMoved; // nobody waits for it any more
            m_isDoubtful = m_isSent && failure.GetErrorCode() != ErrorCode::Dpv1Error; // the device's own refusal
            throw;
        }
    }

    // Another write of the parameter may have been requested since: then it is that one whose end counts.
    bool EndNewest(EWriteEnd end) const
    {
        const CAutoLock lock(*m_service.m_parameters.GetLock());
        if (IsReplaced())
            return false;
        m_service.m_writes[m_parameterId].end = end;
        return true;
    }

    void TellEnd(EWriteEnd end) const
    {
        if (!EndNewest(end) || m_service.m_controls == nullptr)
            return;
        LogFailureOf({}, HERE, [&] {
            m_service.m_controls->BroadcastNotification(
                end == EWriteEnd::Written ? ControlUpdate::ParameterWritten : ControlUpdate::ParameterWriteFailed,
                CConversions::ToString(m_parameterId));
        });
    }

    // By a newer value, which tells itself what becomes of it.
    bool IsReplaced() const
    {
        const CAutoLock lock(*m_service.m_parameters.GetLock());
        return m_number != m_service.m_writes[m_parameterId].count;
    }

    std::size_t GetHash() const
    {
        std::string all;
        for (const auto& [parameterId, bytes] : m_values)
            all.append(bytes.begin(), bytes.end());
        // Pages ask for one thing after another: all of their questions count as the same.
        const CCommand* const command = m_service.m_assembler->GetCommandStore().FindCommand(m_command.commandId);
        const auto* const record = reinterpret_cast<const std::uint8_t*>(all.data());
        if (command->leavesData != nullptr && command->leavesData(CConversions::ToHexString(record, all.size())))
            return 0;
        return std::hash<std::string>()(all);
    }

    // Somebody else may have changed it since.
    bool IsOld(std::uint32_t parameterId) const
    {
        const std::int64_t age
            = CParameterBase::GetCurrentTimeStamp() - m_online.GetPrimitiveParameter(parameterId).GetTimeStamp();
        return m_service.m_selector->HasReadCommand(parameterId) && (age < 0 || age > FreshRecordSeconds);
    }

    // What nobody has entered is the device's own of now, and not that of a default or of an earlier device.
    void ReadRest()
    {
        for (const CTransactionItem& item : m_service.m_assembler->FindTransaction(m_command)->requestItems) {
            if (!IsEntered(item.parameterId) && (m_service.IsUnread(item.parameterId) || IsOld(item.parameterId))
                && m_service.ReadRecord(m_service.GetReadCommandIdentifier(item.parameterId)) != ETransfer::Done)
                throw CBaseException(HERE, ErrorCode::RequestDenied, {});
        }
    }

    // The store may hold newer entries already, which wait for a write of their own. Nothing once it is withdrawn.
    _bstr_t AssembleRecord()
    {
        ReadRest();
        const CAutoLock lock(*m_service.m_parameters.GetLock());
        if (m_isWithdrawn)
            return {};
        ExchangeValues();
        const CAtScopeEnd restore([&] { ExchangeValues(); });
        const _bstr_t record = m_service.m_assembler->AssembleWriteData(m_command, m_online);
        m_isSent = true;
        return record;
    }

    void Release(bool isWritten)
    {
        const CAutoLock lock(*m_service.m_parameters.GetLock());
        if (!m_kept)
            return;
        LogFailureOf({}, HERE, [&] {
            if (isWritten)
                m_written = GetChanges();
            for (const auto& [parameterId, bytes] : m_values) {
                if (IsAccessCode(parameterId))
                    continue; // only the device may know it
                if (isWritten)
                    m_online.SetRawValue(parameterId, bytes);
                else
                    m_online.GiveUpValue(parameterId, parameterId == m_parameterId);
            }
        });
        m_kept.reset();
    }

    std::vector<SWrittenValue> GetChanges()
    {
        std::vector<SWrittenValue> changes;
        std::set<std::uint32_t>& told = m_service.m_toldValues;
        for (const auto& [parameterId, after] : m_values) {
            const Bytes known = m_online.GetDeviceValue(parameterId);
            const Bytes& before = known.empty() ? after : known;
            const bool isOwn = parameterId == m_parameterId;
            if (before != after || (isOwn && !told.contains(parameterId)))
                changes.push_back({ parameterId, Show(parameterId, before), Show(parameterId, after) });
            if (isOwn)
                told.erase(parameterId);
            else if (before != after)
                told.insert(parameterId);
            m_service.m_readValues.insert(parameterId);
        }
        return changes;
    }

    _bstr_t Show(std::uint32_t parameterId, const Bytes& bytes) const
    {
        CPrimitiveParameter& parameter = m_online.GetPrimitiveParameter(parameterId);
        const Bytes present(parameter.GetRawData().begin(), parameter.GetRawData().end());
        const CAtScopeEnd restore([&] { parameter.GetValueWrapper().SetRawData(present); });
        parameter.GetValueWrapper().SetRawData(bytes);
        return parameter.GetDisplayValue();
    }

    void ExchangeValues()
    {
        for (auto& [parameterId, bytes] : m_values) {
            CValueWrapper& value = m_online.GetPrimitiveParameter(parameterId).GetValueWrapper();
            const Bytes present(value.GetRawData().begin(), value.GetRawData().end());
            value.SetRawData(std::exchange(bytes, present));
        }
    }

    CCommunicationService& m_service;
    IVirtualMemory& m_online;
    const std::uint32_t m_parameterId;
    CCommandIdentifier m_command;
    RecordValues m_values; // that were entered
    std::vector<SWrittenValue> m_written;
    std::optional<CKeptValues> m_kept; // until it is sent; none without a command for it
    bool m_isWritable = false; // when it was requested
    std::uint32_t m_number = 0; // among the writes of its parameter
    std::uint32_t m_requestNumber = 0; // among all
    std::atomic<bool> m_isWithdrawn = false; // never once it is sent; both change under the stores' lock
    bool m_isSent = false; // or taken along by another write: too late to withdraw it
    bool m_isDoubtful = false; // it was sent, and nobody knows what became of it
};

CCommunicationService::CCommunicationService(
    IParameters& parameters, ICommonServices& commonServices, IDTMNotification& notification, IUINotification* controls)
    : m_notification(notification)
    , m_commonServices(commonServices)
    , m_parameters(parameters)
    , m_controls(controls)
    , m_selector(std::make_unique<CCommandSelector>(commonServices))
    , m_assembler(std::make_unique<CCommandAssembler>(*this, commonServices, parameters))
    , m_optimizer(std::make_unique<CCommunicationOptimizer>(*m_selector, *m_assembler))
{
}

CCommunicationService::~CCommunicationService() = default;

void CCommunicationService::HandleCommunicationRequest(const CommunicationRequest& request)
{
    // Requests of the controls come again in cycles: a read that has to wait for the next one is no failure.
    if (request.kind == ECommunicationRequest::Read) {
        const CAutoFlag flag(m_isReadingForControls);
        Read(request.parameterId, ESkippedRead::Passes);
    } else if (request.kind == ECommunicationRequest::Write)
        WriteParameter(request.parameterId, true);
    else
        LogError(u"Unknown request", HERE);
}

std::unique_ptr<IWriteRequest> CCommunicationService::RequestWrite(std::uint32_t parameterId)
{
    if (m_optimizer != nullptr)
        m_optimizer->InvalidateCommand(parameterId);
    return std::make_unique<CWriteRequest>(*this, parameterId);
}

EWriteEnd CCommunicationService::GetWriteEnd(std::uint32_t parameterId) const
{
    const CAutoLock lock(*m_parameters.GetLock());
    const auto found = m_writes.find(parameterId);
    return found != m_writes.end() ? found->second.end : EWriteEnd::None;
}

void CCommunicationService::SetOptimizer(std::unique_ptr<CCommunicationOptimizer> optimizer)
{
    m_optimizer = std::move(optimizer);
}

void CCommunicationService::DoUrgentWork()
{
    if (m_urgentWork)
        m_urgentWork();
}

void CCommunicationService::ClearOptimizer()
{
    if (m_optimizer != nullptr)
        m_optimizer->Clear();
}

void CCommunicationService::LogError(const _bstr_t& text, const _bstr_t& details) const
{
    m_commonServices.GetLogger().Log(EDeviceModelLogLevel::Error, text, details);
}

CCommandIdentifier CCommunicationService::GetReadCommandIdentifier(std::uint32_t parameterId) const
{
    return m_selector->GetCommandIdentifierForParameter(parameterId, false);
}

CCommandIdentifier CCommunicationService::GetWriteCommandIdentifier(std::uint32_t parameterId) const
{
    return m_selector->GetCommandIdentifierForParameter(parameterId, true);
}

void CCommunicationService::ExecuteReadCommand(const CCommandIdentifier& command)
{
    if (ReadRecord(command) == ETransfer::NothingMoved)
        RefuseCommand();
}

void CCommunicationService::ExecuteWriteCommand(const CCommandIdentifier& command, const IVirtualMemory& values)
{
    const _bstr_t record = m_assembler->AssembleWriteData(command, values);
    if (WriteRecord(command, [&] { return record; }) != ETransfer::Done)
        RefuseCommand();
    if (!m_isExecutingAction && m_writtenHandler)
        LogFailureOf({}, HERE, [&] { TellWritten(command, values); });
}

// The store held them before, so that nobody knows what they replace.
void CCommunicationService::TellWritten(const CCommandIdentifier& command, const IVirtualMemory& values) const
{
    std::vector<SWrittenValue> written;
    for (const CTransactionItem& item : m_assembler->FindTransaction(command)->requestItems)
        written.push_back({ item.parameterId, {}, values.GetPrimitiveParameter(item.parameterId).GetDisplayValue() });
    m_writtenHandler(written);
}

void CCommunicationService::RefuseCommand()
{
    m_notification.SignalError(GetLanguageText(u"DEVICE_COMMUNICATION_ERROR"));
    throw CBaseException(HERE, ErrorCode::RequestDenied, {});
}

bool CCommunicationService::IsUnread(std::uint32_t parameterId) const
{
    return m_selector->HasReadCommand(parameterId) && !m_readValues.contains(parameterId);
}

CCommunicationService::ETransfer CCommunicationService::ReadRecord(const CCommandIdentifier& command)
{
    const ETransfer transfer = TransferReadCommand(command);
    if (transfer == ETransfer::Done && m_parameters.GetSelectedVirtualMemoryId() == OnlineStoreId) {
        for (const CTransactionItem& item : m_assembler->FindTransaction(command)->replyItems)
            m_readValues.insert(item.parameterId);
    }
    return transfer;
}

void CCommunicationService::ForgetAccessCodes(const CCommandIdentifier& command, bool isRequested)
{
    const CTransaction* transaction = m_assembler->FindTransaction(command);
    if (transaction == nullptr)
        return;
    const IVirtualMemory& online = m_parameters.GetVirtualMemory(OnlineStoreId);
    for (const CTransactionItem& item : transaction->requestItems) {
        const CAutoLock lock(*m_parameters.GetLock());
        if (!IsAccessCode(item.parameterId) || (!isRequested && online.IsKept(item.parameterId)))
            continue;
        CPrimitiveParameter& code = online.GetPrimitiveParameter(item.parameterId);
        code.GetValueWrapper().SetRawData(std::vector<std::uint8_t>(code.GetSize()));
    }
}

CCommunicationService::ETransfer CCommunicationService::WriteRecord(
    const CCommandIdentifier& command, const RecordSource& getRecord)
{
    m_lastWrite = {};
    const CAtScopeEnd forget([&] { IgnoreFailureOf([&] { ForgetAccessCodes(command, false); }); });
    return TransferWriteCommand(command, getRecord);
}

void CCommunicationService::Write(const CCommandIdentifier& command, const RecordSource& getRecord)
{
    if (WriteRecord(command, getRecord) != ETransfer::Done)
        throw CBaseException(HERE, ErrorCode::RequestDenied, {});
}

bool CCommunicationService::IsBusInTrouble() const
{
    const CBusTrouble* trouble = GetBusTrouble();
    return trouble != nullptr && trouble->IsPresent();
}

void CCommunicationService::ReportFailure(
    std::uint32_t parameterId, const OLECHAR* logText, const OLECHAR* messageKey, bool isKnown) const
{
    const _bstr_t message = m_parameters.HasParameter(parameterId)
        ? FormatText(GetLanguageText(messageKey), GetLanguageText(m_parameters.GetParameter(parameterId)->GetLabel()))
        : FormatText(GetLanguageText(u"COMMUNICATION_SERVICE_PARAM_NOT_EXIST"), parameterId);
    LogError(logText, message);
    if (!isKnown)
        m_notification.SignalError(message);
}

template <class Body>
void CCommunicationService::ReportFailureOf(std::uint32_t parameterId, const SourceLocation& here,
    const OLECHAR* logText, const OLECHAR* messageKey, const Body& body, std::optional<std::size_t> controlHash)
{
    CBusTrouble* const trouble = GetBusTrouble();
    const bool isWrite = messageKey == WriteFailedKey;
    const CBusTrouble::SRequest request { parameterId, isWrite, controlHash.value_or(0) };
    bool isKnown = controlHash && trouble != nullptr && trouble->IsRefused(request);
    CBaseException failure;
    {
        const CAtScopeEnd restore(
            [this, wasKnown = std::exchange(m_isRefusalKnown, isKnown)] { m_isRefusalKnown = wasKnown; });
        failure = CaptureFailure(here, body);
    }
    if (!failure.HasError()) {
        if (trouble != nullptr)
            trouble->OnDone(request);
        return;
    }
    if (IsBusInTrouble())
        isKnown = !isWrite || !trouble->OnUnwritten(request);
    else if (trouble != nullptr)
        trouble->OnRefused(request);
    ReportFailure(parameterId, logText, messageKey, isKnown);
    ClearOptimizer();
    failure.Throw(here);
}

void CCommunicationService::Read(std::uint32_t parameterId, ESkippedRead skippedRead)
{
    const auto read = [&] {
        const bool hasCommand = m_selector->HasReadCommand(parameterId);
        bool isRead = hasCommand;
        if (!hasCommand || m_parameters.HasParameter(parameterId)) {
            const CPrimitiveParameter& parameter = m_parameters.GetPrimitiveParameter(parameterId);
            isRead = hasCommand && parameter.IsVisible() && parameter.IsReadable();
        }
        if (isRead && ReadRecord(GetReadCommandIdentifier(parameterId)) != ETransfer::Done
            && skippedRead == ESkippedRead::Fails)
            throw CBaseException(HERE, ErrorCode::RequestDenied, {});
        if (m_optimizer != nullptr)
            m_optimizer->EraseParameter(parameterId);
    };
    const bool isForControls = m_isReadingForControls || m_isRefreshingDependents;
    ReportFailureOf(parameterId, HERE, u"Error reading parameter", ReadFailedKey, read,
        isForControls ? std::optional<std::size_t>(0) : std::nullopt);
}

bool CCommunicationService::IsWritable(const IVirtualMemory& store, std::uint32_t parameterId) const
{
    const CPrimitiveParameter& parameter = store.GetPrimitiveParameter(parameterId);
    return parameter.IsVisible() && parameter.GetHandling() != HandlingRead;
}

void CCommunicationService::WriteParameter(std::uint32_t parameterId, bool refreshDependents)
{
    WriteParameter(m_parameters, parameterId, refreshDependents);
}

void CCommunicationService::WriteParameterFrom(const IVirtualMemory& values, std::uint32_t parameterId)
{
    WriteParameter(values, parameterId, true);
}

bool CCommunicationService::WriteParameter(
    const IVirtualMemory& values, std::uint32_t parameterId, bool refreshDependents)
{
    bool isWritten = false;
    ReportFailureOf(parameterId, HERE, WriteFailedLogText, WriteFailedKey, [&] {
        const bool isParameter = m_parameters.HasParameter(parameterId) || !m_selector->HasWriteCommand(parameterId);
        if (isParameter && !IsWritable(m_parameters, parameterId))
            return;
        const CCommandIdentifier command = GetWriteCommandIdentifier(parameterId);
        const _bstr_t record = m_assembler->AssembleWriteData(command, values);
        Write(command, [&] { return record; });
        isWritten = true;
        if (isParameter && refreshDependents)
            RefreshDependentParameters(parameterId);
    });
    return isWritten;
}

void CCommunicationService::RefreshDependentParameters(std::uint32_t parameterId)
{
    const CAutoFlag flag(m_isRefreshingDependents);
    // A failed read tells itself; the value is written all the same.
    IgnoreFailureOf([&] { ReadDependentParameters(parameterId); });
}

void CCommunicationService::ReadDependentParameters(std::uint32_t parameterId)
{
    std::set<std::uint32_t> toRead;
    for (const CPrimitiveParameter* dependent :
        m_parameters.GetPrimitiveParameter(parameterId).GetDependentParameters()) {
        const std::uint32_t dependentId = dependent->GetIdentifier();
        if (m_optimizer == nullptr)
            Read(dependentId, ESkippedRead::Passes);
        else if (m_optimizer->IsReadNeeded(dependentId))
            toRead.insert(dependentId);
    }
    for (const std::uint32_t dependentId : toRead)
        Read(dependentId, ESkippedRead::Passes);
}

void CCommunicationService::ExecutePreReadActions(const CTransaction& transaction)
{
    ExecuteActions(transaction.replyItems, EParameterAction::PreRead);
    if (!m_isRefreshingDependents)
        ReadUnitParameters(transaction.replyItems);
}

void CCommunicationService::ReadUnitParameters(const std::vector<CTransactionItem>& items)
{
    std::set<std::uint32_t> unitIds;
    for (const CTransactionItem& item : items) {
        if (!m_parameters.HasParameter(item.parameterId))
            continue;
        if (const auto* unit = m_parameters.GetPrimitiveParameter(item.parameterId).GetUnitParameter())
            unitIds.insert(unit->GetIdentifier());
    }
    for (const CTransactionItem& item : items)
        unitIds.erase(item.parameterId);
    for (const std::uint32_t unitId : unitIds) {
        // Controls read in cycles, and units hardly ever change.
        const std::int64_t age
            = CParameterBase::GetCurrentTimeStamp() - m_parameters.GetPrimitiveParameter(unitId).GetTimeStamp();
        if (m_isReadingForControls && m_readUnits.contains(unitId) && age >= 0 && age < FreshUnitSeconds)
            continue;
        if (m_optimizer != nullptr)
            m_optimizer->IsReadNeeded(unitId); // marks what the read is about to bring
        Read(unitId, ESkippedRead::Passes);
        m_readUnits.insert(unitId);
    }
}

void CCommunicationService::ExecuteActions(const std::vector<CTransactionItem>& items, EParameterAction action)
{
    for (const CTransactionItem& item : items) {
        if (!ExecuteAction(item.parameterId, action))
            throw CBaseException(HERE, _bstr_t(u"Error executing action"), {});
    }
}

bool CCommunicationService::HasActions(const std::vector<CTransactionItem>& items, EParameterAction action) const
{
    const auto hasAction = [&](const CTransactionItem& item) { return GetActionMethod(item.parameterId, action) != 0; };
    return m_actionExecutor != nullptr && std::ranges::any_of(items, hasAction);
}

std::int32_t CCommunicationService::GetActionMethod(std::uint32_t parameterId, EParameterAction action) const
{
    const auto* parameter = dynamic_cast<const CPrimitiveParameter*>(m_parameters.GetParameter(parameterId));
    return parameter != nullptr ? parameter->GetAction(action) : 0;
}

bool CCommunicationService::ExecuteAction(std::uint32_t parameterId, EParameterAction action)
{
    if (m_actionExecutor == nullptr)
        return true;
    const CAtScopeEnd restore(
        [this, wasExecuting = std::exchange(m_isExecutingAction, true)] { m_isExecutingAction = wasExecuting; });
    bool isDone = true;
    const CBaseException failure = CaptureFailure(HERE, [&] {
        const std::int32_t methodId = GetActionMethod(parameterId, action);
        isDone = methodId == 0 || m_actionExecutor->RunMethod(methodId, {});
    });
    if (failure.HasError())
        LogError(u"Error executing action", failure.GetErrorText());
    return isDone && !failure.HasError();
}

void CCommunicationService::SetIsCommunicating(bool isCommunicating)
{
    if (m_controls == nullptr || m_isCommunicating == isCommunicating)
        return;
    m_isCommunicating = isCommunicating;
    LogFailureOf(u"Unknown Error", HERE, [&] {
        m_controls->BroadcastNotification(ControlUpdate::StatusChanged,
            isCommunicating ? u"<DTMInfo isCommunicating='1' />" : u"<DTMInfo isCommunicating='0' />");
    });
}

void CCommunicationService::SignalSyncronizerCommunicationError(const CBaseException& failure, bool isKnown)
{
    LogError(u"Error during communication with synchronizer!", failure.Format(u"%s %m %d"));
    if (!isKnown && (IsBusInTrouble() || !m_isRefusalKnown))
        m_notification.SignalError(GetLanguageText(u"DEVICE_COMMUNICATION_ERROR"));
    ClearOptimizer();
    SetIsCommunicating(false);
    // Whoever reads many records can go on with the next one when the device itself has refused.
    const std::uint16_t code = IsBusInTrouble() ? std::uint16_t { ErrorCode::NoResponse } : failure.GetErrorCode();
    throw CBaseException(HERE, code, failure.GetDescription());
}
