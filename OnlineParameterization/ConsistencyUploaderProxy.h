#pragma once

#include "OnlineParameterization/ControlFace.h"
#include "OnlineParameterization/DeviceAccess.h"

#include <functional>

class CConsistencyView;

// Shows what the DTM does before the device is used: it makes sure of the device and brings the online data set in line
// with it. Meanwhile one page has the whole control; afterwards the user is where he was before. What keeps the device
// from being used is told on that page.
class CConsistencyUploaderProxy {
public:
    // The function hears whether the device is ready, and then requests what all pages need to know of it.
    CConsistencyUploaderProxy(IUIController& controller, CControlFace& face, const CDeviceAccess& device,
        std::function<void(bool isReady)> onReady)
        : m_controller(controller)
        , m_face(face)
        , m_device(device)
        , m_dtm(device.GetInterface())
        , m_onReady(std::move(onReady))
    {
    }
    ~CConsistencyUploaderProxy() { StopWaiting(); }
    CConsistencyUploaderProxy(const CConsistencyUploaderProxy&) = delete;
    CConsistencyUploaderProxy& operator=(const CConsistencyUploaderProxy&) = delete;

    // Has the DTM do it, unless nothing is to do.
    void Begin();
    // What the ready function has requested is there: the pages can open.
    void Complete();
    // A page that the user opens after a failure has the DTM try again.
    void OnViewActivated(std::int32_t viewId);
    // The page of a running method stays, with the way to cancel it; what is to do waits for its end.
    void OnMethodChanged(bool isRunning);
    // For a control that closes.
    void Stop();
    void ApplyTexts(); // in the language of now
    // The whole data set goes to the device or comes from it, and nothing else meanwhile.
    bool IsTransferring() const { return m_isTransferring; }
    // The state of the DTM, such as "Online".
    void OnStateChanged(const _bstr_t& state);
    // True: nobody else needs the notification.
    bool OnUpdateUI(std::int32_t kind, const _bstr_t& data);

private:
    enum class EState {
        Idle,
        PageShown, // the DTM has not begun, or goes on soon
        InProgress,
        Canceling,
        Completing, // what the pages share is being read
        Failed // the page tells why
    };

    void ShowPage();
    void OnStarted(const char* textKey);
    void RestoreNavigation();
    void Finish(const char* textKey);
    void Fail(const char* textKey, const char* adviceKey);
    void OnIdentityChecked(const _bstr_t& outcome);
    void OnUploadEnded(const _bstr_t& outcome);
    void OnButton();
    void Cancel();
    void WaitForDtm();
    void WaitForAnswers();
    void StartTimeout(std::chrono::milliseconds period, void (CConsistencyUploaderProxy::*onTimeout)());
    void OnSilence() { Fail("ONLINE_NO_ANSWER", "ONLINE_NO_ANSWER_ADVICE"); }
    void FailWithoutConnection() { Fail("ONLINE_NOT_CONNECTED", "ONLINE_NOT_CONNECTED_ADVICE"); }
    void OnCanceled() { Fail("ONLINE_CONSISTENCY_CANCELED", "ONLINE_CONSISTENCY_CANCELED_ADVICE"); }
    void OnTransfer(bool isRunning);
    void OnAnswer();
    void BeginAgain();
    void StopWaiting();
    bool IsTrue(const _bstr_t& item) const;
    void Show(const char* textKey, int percent);
    QString GetText(const char* key) const;
    CConsistencyView& GetPage() const;

    IUIController& m_controller;
    CControlFace& m_face;
    const CDeviceAccess& m_device;
    const ComPtr<IDTMBaseServices> m_dtm;
    const std::function<void(bool isReady)> m_onReady;
    EState m_state = EState::Idle;
    bool m_hasBegun = false;
    bool m_isTransferring = false;
    bool m_isMethodRunning = false;
    bool m_waitsForMethod = false; // there is something to do after it
    bool m_hasCommunication = false; // also when it is lost: the next request opens it again
    bool m_isOnline = false;
    bool m_isLost = false; // until the device has answered again
    CClock::TimerId m_timeout = 0;
    // What the page shows.
    const char* m_textKey = nullptr;
    const char* m_adviceKey = nullptr;
    const char* m_buttonKey = nullptr;
};
