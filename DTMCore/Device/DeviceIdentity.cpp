/*
 * Finds out whether the connected device is the right one and keeps the answer in m_identity,
 * which other threads may reset. Ensure and EnsureDevice call Check when an answer is due; it
 * passes through Checking to Confirmed or Refused, while OnWrongDevice refuses outside a check. A
 * refusal closes the connection and notes the time, by which IsRefusalOver tells older requests
 * from later ones.
 */
#include "DTMCore/Device/DeviceIdentity.h"

#include "DTM/Foundation/AutoFlag.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/Controls/UserDialog.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTMCore/Device/CommandQueue.h"
#include "DTMCore/Device/DeviceConnection.h"
#include "DTMSpecific/Controls.h"
#include "DeviceModel/Profibus/ProfibusDeviceModel.h"
#include "DeviceModel/Profibus/ProfibusPAIdentificationService.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"

void CDeviceIdentity::ShowMessage(std::int32_t messageType, const OLECHAR* textKey)
{
    CUserDialog(&m_dtm).ShowDialog(
        messageType, GetLanguageText(u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_TITLE"), GetLanguageText(textKey));
}

template <class Tell> void CDeviceIdentity::Refuse(bool hasAnswered, bool isReported, const Tell& tellControl)
{
    m_hasAnswered = hasAnswered;
    if (IOnlineConsistencyService* consistency = m_model.GetOnlineConsistencyService())
        consistency->Invalidate(); // a cancel meant this attempt and not the next one
    tellControl();
    // Who is just leaving the device need not answer for it.
    if (!isReported && !m_requests.IsStopping())
        ShowMessage(FdtMessageStop,
            hasAnswered ? u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_ERROR_MSG" : u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_SILENT_MSG");
    // Comes last because it takes the refusal time: requests made up to here, even while the
    // message was shown, still fall under this refusal.
    Close();
}

bool CDeviceIdentity::ReadIdentification(IIdentificationService& service)
{
    const CAutoFlag checking(m_isChecking);
    return service.ReadIdentificationData();
}

bool CDeviceIdentity::Check(bool tellsSuccess)
{
    if (tellsSuccess)
        GiveWay(); // a request of its own
    CUIManager& controls = m_dtm.GetUIManager();
    const bool wasRefused = m_identity.exchange(EDeviceIdentity::Checking) == EDeviceIdentity::Refused;
    // After a refusal the check is repeated quietly, and only a different result is told. If the
    // device was silent and is silent again, only Close follows; if a wrong one answers now,
    // Refuse reports it with "2".
    const bool isKnown = wasRefused && !tellsSuccess;
    if (!isKnown)
        controls.NotifyControl(OnlineControl, ControlUpdate::IdentityCheckStarted, {});
    CProfibusPAIdentificationService* service = m_model.GetProfibusIdentificationService();
    if (service != nullptr && ReadIdentification(*service)) {
        if (tellsSuccess)
            ShowMessage(FdtMessageInformation, u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_OK_MSG");
        m_identity = EDeviceIdentity::Confirmed;
        controls.NotifyControl(OnlineControl, ControlUpdate::IdentityCheckEnded, u"1");
        return true;
    }
    // Whoever has asked for the identity meanwhile gets a check of his own.
    EDeviceIdentity checking = EDeviceIdentity::Checking;
    // Fails when Forget or IsCheckNeeded has replaced Checking by Unknown, which then stays.
    m_identity.compare_exchange_strong(checking, EDeviceIdentity::Refused);
    // Without a service the device counts as silent, which gives "3".
    const bool hasAnswered = service != nullptr && service->HasOtherAnswered();
    if (isKnown && hasAnswered == m_hasAnswered)
        Close();
    else
        Refuse(hasAnswered, false, [&] {
            controls.NotifyControl(OnlineControl, ControlUpdate::IdentityCheckEnded, hasAnswered ? u"2" : u"3");
        });
    return false;
}

void CDeviceIdentity::OnWrongDevice(bool isReported)
{
    if (m_isChecking)
        return; // the check tells it
    // A repeated refusal is not told again, but closing renews the refusal time.
    if (m_identity.exchange(EDeviceIdentity::Refused) == EDeviceIdentity::Refused)
        return Close();
    // Refers to the UI manager and to no local variable, because a copy may run from the queue
    // after this method has returned.
    const auto tell = [&controls = m_dtm.GetUIManager()] {
        controls.NotifyControl(OnlineControl, ControlUpdate::IdentityCheckStarted, {});
        controls.NotifyControl(OnlineControl, ControlUpdate::IdentityCheckEnded, u"2");
    };
    // While the user is being asked, the control hears of it through a local request, which a Stop
    // does not drop. If the queue does not take it, it is told here.
    Refuse(true, isReported, [&] {
        // It would take the user out of a method that still has something to say.
        if (!m_requests.IsAskingUser() || !m_requests.Push({ .run = tell, .isUrgent = true, .isLocal = true }))
            tell();
    });
}

void CDeviceIdentity::Close()
{
    m_connection.Close();
    m_refusalTime = std::chrono::steady_clock::now();
}

bool CDeviceIdentity::HasDevice() const { return m_connection.IsAttached(); }

bool CDeviceIdentity::IsRefusalOver() const
{
    // With a refusal at second 5, a request made at second 3 stays refused, and one made at second
    // 8 sees Unknown and has the device checked again.
    return m_identity == EDeviceIdentity::Refused && m_requests.GetRequestTime() > m_refusalTime;
}

bool CDeviceIdentity::MayConnect() const { return m_connection.GetDevice().MayConnect(); }

void CDeviceIdentity::GiveWay()
{
    // What passes may need the device, so the wait for the bus comes before RunFirst. Without a
    // channel there is nothing to wait for.
    if (HasDevice() && !MayConnect())
        m_connection.GetDevice().WaitToConnect();
    m_requests.RunFirst();
}

bool CDeviceIdentity::EnsureDevice()
{
    // Reads the member and not Get(), so that a refusal leads to a check however old the request
    // is. During a check no second one begins, and the answer is false.
    const EDeviceIdentity identity = m_identity;
    return EnsureDevice(identity == EDeviceIdentity::Unknown || identity == EDeviceIdentity::Refused);
}

bool CDeviceIdentity::EnsureDevice(bool isCheckDue)
{
    if (!HasDevice())
        return false;
    if (isCheckDue)
        Check(false);
    return m_identity == EDeviceIdentity::Confirmed;
}

bool CDeviceIdentity::Ensure()
{
    GiveWay();
    // Asked after GiveWay, which may have taken long enough for a stop to begin. Get() turns an
    // outdated refusal into Unknown, so the check is due; one that still holds gives false without
    // asking the device.
    if (m_requests.IsStopping() || !EnsureDevice(Get() == EDeviceIdentity::Unknown))
        return false;
    // If the data set cannot be completed, the identity falls back to Unknown: this call gives
    // false, and the next one checks the device again.
    IOnlineConsistencyService* consistency = m_model.GetOnlineConsistencyService();
    if (consistency != nullptr && !consistency->IsConsistent() && !consistency->CreateConsistentOnlineDataSet()) {
        EDeviceIdentity confirmed = EDeviceIdentity::Confirmed; // unless another device has turned up meanwhile
        m_identity.compare_exchange_strong(confirmed, EDeviceIdentity::Unknown);
    }
    return m_identity == EDeviceIdentity::Confirmed;
}

bool CDeviceIdentity::IsCheckNeeded()
{
    // A failed exchange loads the current value, so a check that confirms in between ends the loop
    // and gives false. A successful one leaves the old value here: Refused becomes Unknown in the
    // member, and the result is true.
    EDeviceIdentity identity = m_identity;
    while (identity != EDeviceIdentity::Confirmed
        && !m_identity.compare_exchange_weak(identity, EDeviceIdentity::Unknown)) { }
    return identity != EDeviceIdentity::Confirmed;
}
