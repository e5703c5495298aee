#include "DeviceModel/Services/OnlineConsistencyService.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Commands/CommunicationOptimizer.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"

#include <utility>

void COnlineConsistencyService::Invalidate()
{
    m_isCanceled = false;
    m_isConsistent = false;
}

void COnlineConsistencyService::Cancel()
{
    m_isCanceled = true;
    m_isConsistent = false;
}

bool COnlineConsistencyService::CreateConsistentOnlineDataSet()
{
    m_notification.SignalProgress({}, 0, true);
    m_controls.BroadcastNotification(ControlUpdate::ConsistencyStarted, {});
    m_controls.BroadcastNotification(ControlUpdate::ConsistencyProgress, u"0");

    bool isStopped = false;
    // Whoever failed to read has reported it.
    const bool isRead = !CaptureFailure({}, [&] { isStopped = !ReadParameters(); }).HasError() && !isStopped;
    m_isConsistent = isRead;

    m_controls.BroadcastNotification(ControlUpdate::ConsistencyProgress, u"100");
    m_notification.SignalProgress({}, 100, true);
    const OLECHAR* const outcome = isRead ? u"success" : isStopped ? u"canceled" : u"error";
    m_controls.BroadcastNotification(ControlUpdate::ConsistencyEnded, outcome);
    m_notification.SignalProgress({}, 100, false);
    m_isCanceled = false;
    return isRead;
}

bool COnlineConsistencyService::ReadParameters()
{
    std::vector<std::uint32_t> parameterIds = m_mode == EConsistencyMode::WithUpdaters
        ? m_store.GetParameterIdsWithUpdaters()
        : m_store.GetReadableParameterIds();
    const std::size_t total = parameterIds.size();
    // A parameter that is never read cannot stand for the others of its command.
    std::erase_if(parameterIds, [&](std::uint32_t parameterId) {
        const CPrimitiveParameter& parameter = m_store.GetPrimitiveParameter(parameterId);
        return !parameter.IsVisible() || !parameter.IsReadable();
    });
    if (const CCommunicationOptimizer* optimizer = m_communication.GetOptimizer())
        parameterIds = optimizer->SelectReads(parameterIds);

    std::size_t count = 0;
    bool isSilent = false; // perhaps
    for (const std::uint32_t parameterId : parameterIds) {
        m_communication.DoUrgentWork();
        if (m_isCanceled)
            return false;
        try {
            m_communication.ReadParameter(parameterId);
            isSilent = false;
        } catch (const CBaseException& failure) {
            // The user was told which one. One record that the device refuses, or has no proper answer for, must not
            // keep all others from being used.
            if (failure.GetErrorCode() != ErrorCode::Dpv1Error && std::exchange(isSilent, true))
                throw;
        }
        const auto percent = static_cast<std::int16_t>(++count * 100 / total);
        m_notification.SignalProgress({}, percent, true);
        m_controls.BroadcastNotification(
            ControlUpdate::ConsistencyProgress, CConversions::ToString(std::int32_t { percent }));
    }
    const CAutoLock lock(*m_store.GetLock());
    m_store.RunUpdaters();
    m_store.GetBufferAdministration().CommitEdit();
    return true;
}
