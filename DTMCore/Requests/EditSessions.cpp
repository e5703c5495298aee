/*
 * Turns what user interfaces ask about edits, reads and writes into requests for the device's
 * thread, or deals with it at once. Manage sends the device source and the online store to
 * ManageDevice, and other stores to ManageStore, which also serves ManageDevice for printing,
 * logging and edit actions. Queued reads and writes make sure of the device through m_identity
 * before they use it. Writes are also noted in m_writes, under m_lock and without being owned, so
 * that one under way can still be withdrawn. Committing or resetting edits takes the parameters'
 * own lock instead.
 */
#include "DTMCore/Requests/EditSessions.h"

#include "DTM/Documents/AuditTrailEvent.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Text/StringUtilities.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTMCore/Device/CommandQueue.h"
#include "DTMCore/Device/DeviceIdentity.h"
#include "DTMCore/Device/ModuleConfiguration.h"
#include "DTMSpecific/Parameters/DeviceCommands.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Commands/CommunicationOptimizer.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Documentation/DocumentationService.h"
#include "DeviceModel/Methods/BuiltIns/MethodPage.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Profibus/ProfibusDeviceModel.h"
#include "DeviceModel/Profibus/ProfibusExportService.h"
#include "DeviceModel/Services/AuditService.h"
#include "DeviceModel/Services/IdentificationService.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"
#include "DeviceModel/UIDescription/UIServiceBase.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace {

constexpr std::int32_t FirstDeviceSource = 0; // the other one is the online store

// Order and duplicates are kept: "12 47 12" gives 12, 47 and 12, and QueueWrites sends them in
// that order.
std::vector<std::uint32_t> ReadIdentifiers(const _bstr_t& text)
{
    std::vector<_bstr_t> parts;
    CStringUtilities::Split(text, parts, u" ");
    std::vector<std::uint32_t> identifiers;
    for (const _bstr_t& part : parts)
        identifiers.push_back(CConversions::ToUInt(part, 10));
    return identifiers;
}

bool IsOnlineDataSource(std::int32_t dataSource)
{
    return dataSource == FirstDeviceSource || dataSource == std::int32_t { OnlineStoreId };
}

}

// The order of the checks matters. A queue that is shut down refuses everything, offline edits are
// accepted or discarded at once on the caller's thread, and only then does the limit count. It
// holds back reads alone: with a limit of 5 and a count of 5, a read is refused while a write goes
// on.
bool CEditSessions::Manage(std::int32_t dataSource, EEditRequest request, const _bstr_t& data)
{
    // Has no effect once the queue is shut down, which the next check finds out.
    m_requests.Start();
    if (m_requests.IsShutDown()) {
        GetLogger().Log(
            LOG_LEVEL_LIBRARY_TRACE, m_dtm.GetTag(), u"CDTMCoreImpl::_ManageEditSession - shutting down!!!", {}, {});
        return false;
    }
    // Both the request and its text have to match. With another text it goes on, and ManageDevice
    // answers true without doing anything.
    if (request == EEditRequest::CancelConsistencyUpload && data == u"CancelConsistencyUpload") {
        m_model.GetOnlineConsistencyService()->Cancel();
        m_identity.Forget();
        return false;
    }
    // Neither needs the device, and whoever asked may close the project next.
    if (dataSource == std::int32_t { OfflineStoreId } && request == EEditRequest::AcceptEdits) {
        AcceptEdits(dataSource);
        return true;
    }
    if (dataSource == std::int32_t { OfflineStoreId } && request == EEditRequest::DiscardEdits) {
        DiscardEdits(dataSource);
        return true;
    }
    // Reads come again in cycles; whatever else a user asks for would be lost.
    if (request == EEditRequest::Read && m_requests.GetCount() >= m_limit)
        return false;
    return IsOnlineDataSource(dataSource) ? ManageDevice(dataSource, request, data)
                                          : ManageStore(dataSource, request, data);
}

bool CEditSessions::ManageDevice(std::int32_t dataSource, EEditRequest request, const _bstr_t& data)
{
    switch (request) {
    case EEditRequest::CancelConsistencyUpload:
        return true;
    case EEditRequest::Read:
        return QueueRead(CConversions::ToUInt(data, 10), {}, false);
    case EEditRequest::Write:
        return QueueWrites(ReadIdentifiers(data), {}, false);
    case EEditRequest::CancelReads:
        // The text is taken as the context, so reads queued under another one stay.
        CancelReads(data);
        return true;
    case EEditRequest::CancelWrites:
        // Unlike CancelWrites, this leaves the optimizer's record as it is.
        TakeBackWrites(data);
        return true;
    case EEditRequest::Print:
    case EEditRequest::LogEvent:
    case EEditRequest::BeginEdit:
    case EEditRequest::EndEdit:
        return ManageStore(dataSource, request, data);
    case EEditRequest::ForgetReads:
        // Goes on to the check of the device below, which is urgent in this case and so passes the
        // waiting reads that are not.
        ForgetReads();
        break;
    // AcceptEdits, DiscardEdits and StoreDocumentation have no case here: for an online source
    // they only have the device checked.
    default:
        break;
    }
    // Whatever else is asked of the device begins with making sure of it.
    const auto makeSure = [this] { m_identity.Ensure(); };
    return m_requests.Push({ .run = makeSure, .isUrgent = request == EEditRequest::ForgetReads });
}

bool CEditSessions::ManageStore(std::int32_t dataSource, EEditRequest request, const _bstr_t& data)
{
    switch (request) {
    case EEditRequest::ForgetReads:
        ForgetReads();
        return true;
    case EEditRequest::AcceptEdits:
        // Local requests are neither refused nor dropped by CCommandQueue::Stop, so edits that
        // were accepted before it are still committed while the queue comes to its end.
        return m_requests.Push({ .run = [this, dataSource] { AcceptEdits(dataSource); }, .isLocal = true });
    case EEditRequest::DiscardEdits:
        return m_requests.Push({ .run = [this, dataSource] { DiscardEdits(dataSource); }, .isLocal = true });
    case EEditRequest::Print:
        // The name is the one under which CNamedItems finds RequestPrinting; the text holds the
        // function's number.
        return m_dtm.Callback_SetItem(u"PrintRequest", data);
    case EEditRequest::StoreDocumentation:
        return m_requests.Push({ .run = [this, data] { StoreDocumentation(data); }, .isLocal = true });
    case EEditRequest::LogEvent:
        return m_requests.Push({ .run = [this, data] { LogEvent(data); }, .isLocal = true });
    case EEditRequest::BeginEdit:
        return BeginEdit(dataSource, data);
    case EEditRequest::EndEdit:
        return EndEdit(dataSource, CConversions::ToUInt(data, 10));
    default:
        return true; // means nothing for a stored data set
    }
}

// Without an optimizer QueueRead skips no read, so there is nothing to forget.
void CEditSessions::ForgetReads()
{
    if (CCommunicationOptimizer* optimizer = m_model.GetCommunicationService()->GetOptimizer())
        optimizer->Clear();
}

void CEditSessions::RequestRead(
    std::int32_t dataSource, std::uint32_t parameterId, const _bstr_t& context, bool isUrgent)
{
    // Another store has no device to read from, so nothing is queued for it.
    if (IsOnlineDataSource(dataSource))
        QueueRead(parameterId, context, isUrgent);
}

void CEditSessions::RequestWrite(
    std::int32_t dataSource, std::uint32_t parameterId, const _bstr_t& context, bool isUrgent)
{
    if (IsOnlineDataSource(dataSource))
        QueueWrites({ parameterId }, context, isUrgent);
}

bool CEditSessions::QueueRead(std::uint32_t parameterId, const _bstr_t& context, bool isUrgent)
{
    CCommunicationOptimizer* optimizer = m_model.GetCommunicationService()->GetOptimizer();
    // A read that is not needed counts as accepted: the caller gets true although nothing is
    // queued.
    if (optimizer != nullptr && !optimizer->IsReadNeeded(parameterId))
        return true;
    // Nothing waits for a read that never took place.
    const auto end = MakeRequestEnd([optimizer, parameterId] {
        if (optimizer != nullptr)
            optimizer->InvalidateCommand(parameterId);
    });
    // The number of failures is copied when the read is queued. Ten reads queued at 3 all hold 3:
    // if the first finds the device unusable, the number becomes 4 and the other nine return at
    // once, while a read queued after that holds 4 and tries again. The captured end goes with the
    // request, whether that has run, was refused or was removed.
    const auto read = [this, parameterId, end, failures = m_failures.load()] {
        // One that has waited while the device could not be used would only begin the whole check anew.
        if (failures != m_failures)
            return;
        // Stays false when Ensure throws, so that such a failure is counted too. The counting
        // waits for the end of the scope, because MayConnect is to be asked after the read.
        bool isUsable = false;
        const CAtScopeEnd count([&] {
            if (!isUsable || !m_identity.MayConnect()) // the bus has ended the new connection at once
                ++m_failures;
        });
        isUsable = m_identity.Ensure();
        if (isUsable)
            m_model.GetCommunicationService()->HandleCommunicationRequest({ ECommunicationRequest::Read, parameterId });
    };
    return m_requests.Push({ .run = read, .kind = ECommand::Read, .context = context, .isUrgent = isUrgent });
}

bool CEditSessions::QueueWrites(const std::vector<std::uint32_t>& parameterIds, const _bstr_t& context, bool isUrgent)
{
    // The queued request will own these; when it goes, the entries in m_writes expire.
    std::vector<std::shared_ptr<IWriteRequest>> requests;
    for (const std::uint32_t parameterId : parameterIds)
        requests.push_back(m_model.GetCommunicationService()->RequestWrite(parameterId));
    if (isUrgent) { // an older command must not follow the one that ends it, nor go along with the rest of its record
        std::vector<std::shared_ptr<IWriteRequest>> older; // end outside of the lock
        Withdraw([&](const SWrite& write) {
            // Each pointer is kept in the list, matching or not: if the last reference ended
            // within the condition, the write would end while m_lock is held. An expired entry
            // gives null and does not match.
            const auto& request = older.emplace_back(write.request.lock());
            return request && request->IsEntered(parameterIds.front());
        });
        // One identifier is enough here: RequestWrite is what asks for urgent writes, and it
        // passes a single parameter.
        m_requests.RemoveWrites(parameterIds.front());
    }
    {
        const CAutoLock lock(m_lock);
        // Entries of writes that have ended are cleared out with each new write, which keeps the
        // list from growing without end.
        std::erase_if(m_writes, [](const SWrite& write) { return write.request.expired(); });
        for (std::size_t index = 0; index < requests.size(); ++index)
            m_writes.push_back({ context, parameterIds[index], requests[index] });
    }
    const auto write = [this, requests, isUrgent] {
        // What the online data set lacks can wait, an abort cannot.
        if (!(isUrgent ? m_identity.EnsureDevice() : m_identity.Ensure()))
            return;
        for (std::size_t index = 0; index < requests.size(); ++index) {
            if (index > 0)
                m_identity.GiveWay();
            requests[index]->Send(); // or throws: the others are dropped, which is told
        }
    };
    // A write goes before waiting reads that are not urgent, and an urgent write before other
    // writes too. With W1, R1 and R2 waiting, a plain W2 gives W1, W2, R1, R2; an urgent A then
    // gives A, W1, W2, R1, R2.
    return m_requests.Push({ .run = write,
        .kind = ECommand::Write,
        .context = context,
        .parameterId = parameterIds.front(),
        .isUrgent = true,
        .isFirst = isUrgent });
}

// Whoever takes a write back, such as for a newer value, knows of it. The one under way may still wait for the device.
template <class Condition> void CEditSessions::Withdraw(Condition condition)
{
    // Filled under the lock but used after it, so that neither withdrawing a write nor letting go
    // of its last reference happens while m_lock is held.
    std::vector<std::shared_ptr<IWriteRequest>> requests;
    {
        const CAutoLock lock(m_lock);
        for (const SWrite& write : m_writes) {
            if (condition(write))
                requests.push_back(write.request.lock());
        }
    }
    for (const auto& request : requests) {
        if (request)
            request->Withdraw();
    }
}

void CEditSessions::TakeBackWrites(const std::optional<_bstr_t>& context)
{
    // Has to come before the removal, while the queued requests still own their writes and the
    // weak pointers find them. The removal alone would also miss the write under way, which has
    // left the queue.
    Withdraw([&](const SWrite& write) { return !context || write.context == *context; });
    m_requests.Remove(ECommand::Write, context);
}

void CEditSessions::CancelReads(const std::optional<_bstr_t>& context)
{
    m_requests.Remove(ECommand::Read, context);
    // Takes no context: the optimizer forgets the reads of other contexts as well.
    ForgetReads();
}

void CEditSessions::CancelWrites(const std::optional<_bstr_t>& context)
{
    TakeBackWrites(context);
    ForgetReads();
}

bool CEditSessions::BeginEdit(std::int32_t dataSource, const _bstr_t& controlList)
{
    const auto store = static_cast<std::uint32_t>(dataSource);
    const IXMLDOMDocument2Ptr viewData = GetXMLLoader().LoadFromString(
        m_model.GetUIService()->GetViewData(store, controlList), false, GetNullNamespaceManager());
    // Without the flag the result is false, no action is queued, and no EditActionStarted goes
    // out.
    return CXMLUtilities::GetAttributeValue(viewData, u"/ViewData", u"preEditActionFlag") == u"1"
        && QueueEditAction(dataSource, u"PREEDIT_ACTION_DEVICE_DISCONNECT",
            [this, store, controlList] { m_model.GetUIService()->ExecutePreEditActions(store, controlList); });
}

bool CEditSessions::EndEdit(std::int32_t dataSource, std::uint32_t parameterId)
{
    const auto store = static_cast<std::uint32_t>(dataSource);
    // A parameter of another type gives null, as a missing one does, and is answered with false.
    const auto* parameter = dynamic_cast<const CPrimitiveParameter*>(
        m_model.GetParameters().GetVirtualMemory(store).GetParameter(parameterId));
    return parameter != nullptr && parameter->GetPostEditAction() != 0
        && QueueEditAction(dataSource, u"POSTEDIT_ACTION_DEVICE_DISCONNECT",
            [this, store, parameterId] { m_model.GetUIService()->ExecutePostEditAction(store, parameterId); });
}

template <class Action>
bool CEditSessions::QueueEditAction(std::int32_t dataSource, const OLECHAR* failureKey, Action action)
{
    m_dtm.GetUIManager().BroadcastNotification(
        ControlUpdate::EditActionStarted, CMethodPage(u"DTMCOREIMPL_EDITACTION_RUN").GetXML());
    // Held by the request, so that EditActionEnded follows EditActionStarted even when the queue
    // refuses the request, or when the action returns early or throws.
    const auto end
        = MakeRequestEnd([this] { m_dtm.GetUIManager().BroadcastNotification(ControlUpdate::EditActionEnded, {}); });
    // While this runs, the queue's m_isAskingUser is set. CDocumentationRequests::Get then stops
    // waiting for its document and throws DtmBusy, since the user could not answer meanwhile.
    return m_requests.Push({ .run =
                                 [this, dataSource, failureKey, action, end] {
                                     if (!IsOnlineDataSource(dataSource) || !m_identity.HasDevice())
                                         return;
                                     // Reading the identification shows whether the device still
                                     // answers just before the action needs it; if not, the user
                                     // gets the message for this kind of action.
                                     if (m_model.GetIdentificationService()->ReadIdentificationData())
                                         action();
                                     else
                                         m_dtm.SignalError(GetLanguageText(failureKey));
                                 },
        .asksUser = true });
}

void CEditSessions::AcceptEdits(std::int32_t dataSource)
{
    const bool isOffline = dataSource == std::int32_t { OfflineStoreId };
    const bool isUserParameters = dataSource == std::int32_t { UserParameterStoreId };
    // Only these two stores have edits to commit here; for another one the request ends without
    // effect.
    if (!isOffline && !isUserParameters)
        return;
    IParameterBufferAdministration& edits
        = m_model.GetParameters().GetVirtualMemory(static_cast<std::uint32_t>(dataSource)).GetBufferAdministration();
    bool hasChanges = false;
    {
        const CAutoLock lock(*m_model.GetParameters().GetLock());
        // Asked before the commit, after which the edits are no longer pending, and under the same
        // lock, so that no edit comes in between.
        hasChanges = edits.HasChanges();
        edits.CommitEdit();
    }
    IAuditService& audit = *m_model.GetAuditService();
    // The cached events go with the edits: they are logged here and dropped in DiscardEdits. The
    // edits are in force by now, whether or not a transaction starts.
    if (audit.StartTransaction()) {
        audit.CommitCachedEvents();
        audit.StopTransaction();
    }
    // Before the save, which stores it.
    if (isUserParameters)
        m_modules.UpdateBusMasterPart();
    // The steps above are taken even without changes; marking the data set and saving it are not.
    if (!hasChanges)
        return;
    if (isOffline) {
        m_dtm.SetDataSetState(FdtDataSetValidModified);
        // Another user interface may show the former values.
        m_dtm.GetUIManager().BroadcastNotification(ControlUpdate::ParameterUpdatersRan, {});
    }
    // Has to come before the request to save, which is made only for a data set that is dirty.
    m_dtm.GetPersistenceManager().SetDirty();
    m_dtm.GetPersistenceManager().RequestSaveIfDirty();
}

void CEditSessions::DiscardEdits(std::int32_t dataSource)
{
    // Held over both steps, so that the edits and their cached events go together. The store is
    // not checked here, unlike in AcceptEdits.
    const CAutoLock lock(*m_model.GetParameters().GetLock());
    m_model.GetParameters()
        .GetVirtualMemory(static_cast<std::uint32_t>(dataSource))
        .GetBufferAdministration()
        .ResetEdit();
    m_model.GetAuditService()->DiscardCachedEvents();
}

void CEditSessions::StoreDocumentation(const _bstr_t& document)
{
    const IXMLDOMDocument2Ptr documentation = GetXMLLoader().LoadFromString(document, true, GetNullNamespaceManager());
    const _bstr_t functionId = CXMLUtilities::GetAttributeValue(documentation, u"//UserDocumentation", u"functionId");
    const IXMLDOMNodePtr data = documentation->selectSingleNode(u"//UserDocumentation/DocumentationData");
    // Checked before anything is unregistered, so that an incomplete document leaves the former
    // one in place.
    if (functionId.empty() || !data)
        return;
    CDocumentationService& documentations = *m_model.GetDocumentationService();
    const auto function = static_cast<std::int32_t>(CConversions::ToUInt(functionId, 10));
    // The former document has to go first, as the new one takes its place under the same function.
    documentations.UnregisterFunctionDocumentation(function);
    documentations.RegisterFunctionDocumentation(function, data->text());
}

bool CEditSessions::IsQuestion(const std::vector<SWrittenValue>& values)
{
    using namespace ParameterId;
    // One such value makes the whole set a question. An AlarmRequest counts whatever its value, a
    // CalibrationCommandRequest only when the value written is a question.
    return std::ranges::any_of(values, [](const SWrittenValue& value) {
        return value.parameterId == AlarmRequest
            || (value.parameterId == CalibrationCommandRequest
                && DeviceCommand::IsQuestion(CConversions::ToUInt(value.after, 10)));
    });
}

void CEditSessions::LogWrites(const std::vector<SWrittenValue>& values)
{
    using namespace ParameterId;
    // These are left out one by one, while a question keeps the whole set out of the log. A
    // CalibrationCommandStatus written along with a setting leaves one event, that of the setting.
    const auto isAnswer = [](std::uint32_t parameterId) {
        return parameterId == CalibrationCommandStatus || parameterId == CalibrationCommandResponse
            || parameterId == CalibrationCommandCompletion;
    };
    if (IsQuestion(values))
        return;
    IAuditService& audit = *m_model.GetAuditService();
    // Begun only after the check for a question, so that the return there leaves no transaction
    // open.
    if (!audit.StartTransaction())
        return;
    const IVirtualMemory& online = m_model.GetParameters().GetVirtualMemory(OnlineStoreId);
    for (const auto& [parameterId, before, after] : values) {
        if (!isAnswer(parameterId))
            audit.LogEvent(MakeVariableEvent(online.GetPrimitiveParameter(parameterId), before, after), false);
    }
    audit.StopTransaction();
}

void CEditSessions::LogEvent(const _bstr_t& text)
{
    // A single event gets a transaction of its own; when none can be started, the text is not
    // logged.
    IAuditService& audit = *m_model.GetAuditService();
    if (!audit.StartTransaction())
        return;
    CAuditTrailEvent event;
    event.InitFunctionEvent(text);
    audit.LogStandardEvent(event.GetXML());
    audit.StopTransaction();
}
