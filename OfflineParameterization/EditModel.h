#pragma once

#include "DevicePages/DataAccess.h"
#include "DevicePages/MethodProxy.h"
#include "OfflineParameterization/ViewFactory.h"
#include "UIFramework/Control/EditModelBase.h"

#include <optional>

namespace Offline {

// The logic of the control for the stored data set. What the user enters stays in the pages until he stores it, which
// is done when the action returns. The device is never touched.
class CEditModel final : public CEditModelBase {
public:
    void Start() override;
    void Stop() override;
    void UpdateUI(std::int32_t kind, const _bstr_t& data) override;
    bool HandleEvent(CUIEventBase& event) override;
    bool CanClose() override;
    void OnViewStateChanged(std::int32_t viewId) override;

    bool OnActionEvent(CActionEvent& event) override;
    bool OnViewActivatedEvent(CViewActivatedEvent& event) override;
    bool OnViewRequestEvent(CViewRequestEvent& event) override;

private:
    // From the start on, and as long as the pages.
    struct SParts {
        SParts(CEditModel& model, const ComPtr<IParameterAccess>& access);

        const CDataAccess data;
        const SPageContext context;
        CWindowFace face;
        CMethodProxy methods;
    };

    void ReadInformation(const _bstr_t& information);
    void ChangeLanguage();
    void ShowNotice() const;
    void OnTransfer();
    void LookForTransfer(); // the DTM knows of one before its notification is here
    // The data set holds something else now. What the user has entered stays, and nothing else is left to store.
    void TakeNewData();
    void RefreshPages() const;
    // Of a page that the DTM describes.
    void RefreshFields(std::int32_t viewId) const;
    void RebuildShownView() const;

    void EnableButtons() const;
    bool MayStore() const { return !m_isTransferring && IsEditAllowed(); }
    // Tells the user so when a method of the device still runs.
    bool IsMethodRunning(const char* messageKey) const;
    // False when something was not stored; the user has been told.
    bool StoreEntries();
    void Cancel();
    void RequestClose() const;
    bool SetValue(CUIEventBase& event, const QString& tag, const QString& value) override;

    std::optional<SParts> m_parts;
    bool m_isTransferring = false; // the whole data set, or is about to
    bool m_isModified = false; // the DTM keeps values that are not stored yet
    bool m_canStore = true; // the user has changed something since the last time, or just begun
};

}
