#include "DeviceModel/Services/CommunicationService.h"

#include "DTM/Foundation/AutoFlag.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Framework/DtmInterfaces.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "Platform/Text/Format.h"

#include <set>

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
    if (request.kind == ECommunicationRequest::Read)
        Read(request.parameterId, ESkippedRead::Passes);
    else if (request.kind == ECommunicationRequest::Write)
        WriteParameter(request.parameterId, true);
    else
        LogError(u"Unknown request", HERE);
}

void CCommunicationService::SetOptimizer(std::unique_ptr<CCommunicationOptimizer> optimizer)
{
    m_optimizer = std::move(optimizer);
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
    if (TransferReadCommand(command) == ETransfer::NothingMoved)
        throw CBaseException(HERE, ErrorCode::RequestDenied, {});
}

void CCommunicationService::ExecuteWriteCommand(const CCommandIdentifier& command)
{
    if (TransferWriteCommand(command) != ETransfer::Done)
        throw CBaseException(HERE, ErrorCode::RequestDenied, {});
}

template <class Body>
void CCommunicationService::ReportFailureOf(std::uint32_t parameterId, const SourceLocation& here,
    const OLECHAR* logText, const OLECHAR* messageKey, const Body& body)
{
    CBaseException failure = CaptureFailure(here, body);
    if (!failure.HasError())
        return;
    const _bstr_t message = m_parameters.HasParameter(parameterId)
        ? FormatText(GetLanguageText(messageKey), GetLanguageText(m_parameters.GetParameter(parameterId)->GetLabel()))
        : FormatText(GetLanguageText(u"COMMUNICATION_SERVICE_PARAM_NOT_EXIST"), parameterId);
    LogError(logText, message);
    m_notification.SignalError(message);
    ClearOptimizer();
    failure.Throw(here);
}

void CCommunicationService::Read(std::uint32_t parameterId, ESkippedRead skippedRead)
{
    ReportFailureOf(parameterId, HERE, u"Error reading parameter", u"COMMUNICATION_SERVICE_ERROR_READING_PARAM", [&] {
        const bool hasCommand = m_selector->HasReadCommand(parameterId);
        bool isRead = hasCommand;
        if (!hasCommand || m_parameters.HasParameter(parameterId)) {
            const CPrimitiveParameter& parameter = m_parameters.GetPrimitiveParameter(parameterId);
            isRead = hasCommand && parameter.IsVisible() && parameter.IsReadable();
        }
        if (isRead && TransferReadCommand(GetReadCommandIdentifier(parameterId)) != ETransfer::Done
            && skippedRead == ESkippedRead::Fails)
            throw CBaseException(HERE, ErrorCode::RequestDenied, {});
        if (m_optimizer != nullptr)
            m_optimizer->EraseParameter(parameterId);
    });
}

void CCommunicationService::WriteParameter(std::uint32_t parameterId, bool refreshDependents)
{
    ReportFailureOf(parameterId, HERE, u"Error writing parameter", u"ERROR_WRITING_PARAM", [&] {
        const bool isParameter = m_parameters.HasParameter(parameterId) || !m_selector->HasWriteCommand(parameterId);
        if (isParameter) {
            const CPrimitiveParameter& parameter = m_parameters.GetPrimitiveParameter(parameterId);
            if (!parameter.IsVisible() || parameter.GetHandling() == HandlingRead)
                return;
        }
        if (TransferWriteCommand(GetWriteCommandIdentifier(parameterId)) != ETransfer::Done)
            throw CBaseException(HERE, ErrorCode::RequestDenied, {});
        if (isParameter && refreshDependents)
            RefreshDependentParameters(parameterId);
    });
}

void CCommunicationService::RefreshDependentParameters(std::uint32_t parameterId)
{
    const CAutoFlag flag(m_isRefreshingDependents);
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
        if (m_optimizer != nullptr)
            m_optimizer->IsReadNeeded(unitId); // marks what the read is about to bring
        Read(unitId, ESkippedRead::Passes);
    }
}

void CCommunicationService::ExecuteActions(const std::vector<CTransactionItem>& items, EParameterAction action)
{
    for (const CTransactionItem& item : items) {
        if (!ExecuteAction(item.parameterId, action))
            throw CBaseException(HERE, _bstr_t(u"Error executing action"), {});
    }
}

bool CCommunicationService::ExecuteAction(std::uint32_t parameterId, EParameterAction action)
{
    if (m_actionExecutor == nullptr)
        return true;
    bool isDone = true;
    const CBaseException failure = CaptureFailure(HERE, [&] {
        const auto* parameter = dynamic_cast<const CPrimitiveParameter*>(m_parameters.GetParameter(parameterId));
        const std::int32_t methodId = parameter != nullptr ? parameter->GetAction(action) : 0;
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

void CCommunicationService::SignalSyncronizerCommunicationError(const CBaseException& failure)
{
    constexpr const OLECHAR* Text = u"Error during communication with synchronizer!";
    LogError(Text, failure.Format(u"%s %m %d"));
    m_notification.SignalError(GetLanguageText(u"DEVICE_COMMUNICATION_ERROR"));
    ClearOptimizer();
    SetIsCommunicating(false);
    throw CBaseException(HERE, _bstr_t(Text), {});
}
