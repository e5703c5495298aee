#pragma once

#include "OnlineParameterization/ConsistencyUploaderProxy.h"
#include "OnlineParameterization/DeviceSession.h"
#include "OnlineParameterization/ViewDataRefresh.h"
#include "UIFramework/Control/EditModelBase.h"

#include <deque>
#include <optional>

// The logic of the control for the connected device: starts with the device's check, makes the pages, keeps what they
// share and turns what the user enters into writes.
class CEditModel final : public CEditModelBase {
public:
    void Start() override;
    void Stop() override;
    void UpdateUI(std::int32_t kind, const _bstr_t& data) override;
    bool HandleEvent(CUIEventBase& event) override;
    // Also while the connection is lost, since an abort has to get through.
    bool IsEditAllowed() const override { return m_isReachable && CEditModelBase::IsEditAllowed(); }
    bool CanClose() override;
    void OnViewStateChanged(std::int32_t viewId) override;

    bool OnActionEvent(CActionEvent& event) override;
    bool OnViewActivatedEvent(CViewActivatedEvent& event) override;
    bool OnViewRequestEvent(CViewRequestEvent& event) override;

private:
    // From the start on, and as long as the pages.
    struct SParts {
        SParts(CEditModel& model, const ComPtr<IParameterAccess>& access);

        SDeviceSession session;
        CControlFace face;
        CMethodProxy methods;
        CConsistencyUploaderProxy consistency;
        CViewDataRefresh viewData;
    };

    CApplicationViewBase* GetShownView() const;
    void SetDeviceReady(bool isReady);
    void StoreOption(std::uint32_t parameterId);
    void ReadInformation(const _bstr_t& information);
    void SetState(const _bstr_t& state);
    void ChangeLanguage();
    CDeviceAnswers::EQuestion AskForAnswer();
    void ShowSilence();
    void ShowAges() const;
    QString GetLastAnswerText() const;
    void RebuildShownView();
    void RefreshViewData();
    bool TellShownView(std::int32_t action);
    void TrimViewCache();
    void RequestClose();
    bool MayLoseResults() const; // as the user says, if there are any in no file
    bool SetValue(CUIEventBase& event, const QString& tag, const QString& value) override;

    std::optional<SParts> m_parts;
    std::deque<std::int32_t> m_activations; // of pages, the latest first
    bool m_isReachable = false;
    bool m_isOnline = false;
};
