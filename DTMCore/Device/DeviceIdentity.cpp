#include "DTMCore/Device/DeviceIdentity.h"

#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/Controls/UserDialog.h"
#include "DTM/Framework/Object/DTMBase.h"
#include "DTMCore/Controls.h"
#include "DTMCore/Device/DeviceConnection.h"
#include "DTMCore/Requests/CommandQueue.h"
#include "DeviceModel/DeviceModelBase.h"
#include "DeviceModel/Services/IdentificationService.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"

void CDeviceIdentity::ShowMessage(std::int32_t messageType, const OLECHAR* textKey)
{
    CUserDialog(&m_dtm).ShowDialog(
        messageType, GetLanguageText(u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_TITLE"), GetLanguageText(textKey));
}

template <class Tell> void CDeviceIdentity::Refuse(const Tell& tellControl)
{
    if (IOnlineConsistencyService* consistency = m_model.GetOnlineConsistencyService())
        consistency->Invalidate(); // a cancel meant this attempt and not the next one
    tellControl();
    m_identity = EDeviceIdentity::Refused;
    // Who is just leaving the device need not answer for it.
    if (!m_requests.IsStopping())
        ShowMessage(FdtMessageStop, u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_ERROR_MSG");
    m_connection.Close();
}

bool CDeviceIdentity::Check(bool tellsSuccess)
{
    CUIManager& controls = m_dtm.GetUIManager();
    controls.NotifyControl(OnlineControl, ControlUpdate::IdentityCheckStarted, {});
    IIdentificationService* service = m_model.GetIdentificationService();
    if (service != nullptr && service->ReadIdentificationData()) {
        if (tellsSuccess)
            ShowMessage(FdtMessageInformation, u"DTMCOREIMPL_DEVICE_IDENTITY_DLG_OK_MSG");
        m_identity = EDeviceIdentity::Confirmed;
        controls.NotifyControl(OnlineControl, ControlUpdate::IdentityCheckEnded, u"1");
        return true;
    }
    Refuse([&] { controls.NotifyControl(OnlineControl, ControlUpdate::IdentityCheckEnded, u"2"); });
    return false;
}

void CDeviceIdentity::OnWrongDevice()
{
    if (m_identity == EDeviceIdentity::Refused)
        return m_connection.Close();
    const auto tell = [&controls = m_dtm.GetUIManager()] {
        controls.NotifyControl(OnlineControl, ControlUpdate::IdentityCheckStarted, {});
        controls.NotifyControl(OnlineControl, ControlUpdate::IdentityCheckEnded, u"2");
    };
    Refuse([&] {
        // It would take the user out of a method that still has something to say.
        if (!m_requests.IsAskingUser() || !m_requests.Push({ .run = tell, .isUrgent = true, .isLocal = true }))
            tell();
    });
}

bool CDeviceIdentity::HasDevice() const { return m_connection.IsAttached(); }

bool CDeviceIdentity::Ensure()
{
    if (!HasDevice())
        return false;
    if (m_identity == EDeviceIdentity::Unknown)
        Check(false);
    IOnlineConsistencyService* consistency = m_model.GetOnlineConsistencyService();
    if (consistency != nullptr && m_identity == EDeviceIdentity::Confirmed && !consistency->IsConsistent()
        && !consistency->CreateConsistentOnlineDataSet()) {
        EDeviceIdentity confirmed = EDeviceIdentity::Confirmed; // unless another device has turned up meanwhile
        m_identity.compare_exchange_strong(confirmed, EDeviceIdentity::Unknown);
    }
    return m_identity == EDeviceIdentity::Confirmed;
}

bool CDeviceIdentity::IsCheckNeeded()
{
    EDeviceIdentity refused = EDeviceIdentity::Refused;
    return m_identity.compare_exchange_strong(refused, EDeviceIdentity::Unknown) || refused == EDeviceIdentity::Unknown;
}
