#pragma once

#include "Platform/Xml/Dom.h"
#include "UIFramework/Control/EditModel.h"
#include "UIFramework/Widgets/HandlingScope.h"
#include "UIFramework/Window/ControlWindow.h"
#include "UIFramework/Window/NotificationQueue.h"
#include "UIFramework/Window/TextProvider.h"

#include <QPointer>

#include <map>

class CUIController final : public IUIController {
public:
    explicit CUIController(const _bstr_t& progId);

    // Not owned. A window that is gone leaves a controller without areas and pages.
    void SetWindow(CControlWindow* window);
    void SetEditModel(IUIEditModel* model) { m_model = model; }
    void SetDataSetLocked(bool isLocked) { m_isDataSetLocked = isLocked; }
    CTextProvider& GetTextProvider() { return m_texts; }
    // Takes what a DTMInfo element says of the user and the frame.
    void ReadInformation(const IXMLDOMNodePtr& information);
    void PlaceSplitter();

    // A notification of the DTM on its way to the edit model, the status area and the pages. It may wait; false when
    // one of them failed at once.
    bool OnUpdateUI(std::int32_t kind, const _bstr_t& data) { return m_notifications.Add(kind, data); }
    // Nothing is delivered while the answer lives.
    [[nodiscard]] CNotificationQueue::CHold HoldNotifications() { return CNotificationQueue::CHold(m_notifications); }
    // This user interface handles an event, a timer or a notification. Others in the process do not count.
    bool IsBusy() const { return m_notifications.IsHeld() || m_notifications.IsDelivering() || IsHandling(); }

    bool FireEvent(CUIEventBase& event) override;
    bool RegisterView(std::unique_ptr<CApplicationViewBase>&& view) override;
    CApplicationViewBase* GetView(std::int32_t viewId) const override;
    void ActivateView(std::int32_t viewId) override;
    std::int32_t GetActiveViewId() const override { return m_activeViewId; }
    void RemoveView(std::int32_t viewId) override;
    void RemoveAllViews() override;
    void UpdateView(std::int32_t viewId, const _bstr_t& controlData) override;
    void RefreshAllViews() override;
    void OnViewStateChanged(std::int32_t viewId) override;
    void SetUpdateAllViews(bool updateAll) override { m_updateAllViews = updateAll; }
    QWidget* GetFrameWindow() const override;
    void ParseLayoutDescription(const _bstr_t& layout) override;

    IIdentificationArea* GetIdentificationArea() const override;
    IActionArea* GetActionArea() const override;
    IStatusArea* GetStatusArea() const override;
    IToolbarArea* GetToolbarArea() const override;
    INavigationArea* GetNavigationArea() const override;
    void HideActionArea(bool hide) override;
    void HideToolbar(bool hide) override;
    void HideNavigationArea(bool hide) override;
    bool IsNavigationAreaHidden() const override;
    void ShowNotice(const QString& text) override;
    void SetSplitterPosition(std::int32_t pixels) override { m_splitterPosition = pixels; }
    void SetSplitterProportion(double proportion) override { m_splitterProportion = proportion; }

    bool HasWaitingNotifications() const override { return m_notifications.HasWaiting(); }
    bool IsDataSetLocked() const override { return m_isDataSetLocked; }
    bool IsPrivateDialogEnabled() const override { return m_isPrivateDialogEnabled; }
    QString GetUserLevel() const override { return m_userLevel; }
    void SetUserLevel(const QString& userLevel) override;
    bool IsEditAllowed() const override { return m_model != nullptr && m_model->IsEditAllowed(); }
    QString GetProgId() const override { return ToQString(m_progId); }
    void ShowHelp(std::int32_t source) override;

    const ITextResource& GetTextResource() const override { return m_texts; }
    CClock& GetClock() override { return m_clock; }
    std::int32_t TakeControlId() override { return m_nextControlId++; }

private:
    bool IsHandling() const { return m_clock.IsCalling() || CHandlingScope::IsOpenIn(m_window); }
    bool Deliver(std::int32_t kind, const _bstr_t& data);
    void DeactivateShownView();
    std::vector<CApplicationViewBase*> GetViews() const;

    const _bstr_t m_progId;
    CClock m_clock;
    CTextProvider m_texts;
    CNotificationQueue m_notifications;
    QPointer<CControlWindow> m_window;
    IUIEditModel* m_model = nullptr;
    // The window owns them, as it does all of its widgets; here they are registered.
    std::map<std::int32_t, QPointer<CApplicationViewBase>> m_views;
    std::int32_t m_activeViewId = -1;
    bool m_updateAllViews = false;
    std::int32_t m_splitterPosition = -1; // the middle
    double m_splitterProportion = 0;
    QString m_userLevel;
    bool m_isDataSetLocked = false;
    bool m_isPrivateDialogEnabled = false;
    std::int32_t m_nextControlId = 20000;
};
