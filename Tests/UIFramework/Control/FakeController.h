/*
 * Gives pages and fields a controller that needs no real frame: it owns the registered views by
 * id, passes data and refreshes on to them and hands their events to a function the test sets.
 * Changed views and help requests are collected in vectors that a test can read afterwards. The
 * areas of a frame do not exist here, so their getters return null, and the calls that would lay
 * them out do nothing. Views are shown inside a plain window that the controller owns as well,
 * together with the clock and the texts.
 */
#pragma once

#include "UIFramework/Control/UserInterface.h"
#include "UIFramework/Pages/ApplicationViewBase.h"
#include "UIFramework/Widgets/Look.h"

#include <QWidget>

#include <functional>
#include <map>
#include <memory>
#include <vector>

// Stands in for the hub of a user interface where a test needs a page or a field alone: keeps what it is told.
class CFakeController : public IUIController {
public:
    // Builds each text from what was asked for, so a test can tell which one a field shows without
    // real resources: id 19 gives "text 19".
    struct CTexts final : ITextResource {
        QString GetText(const QString& key) const override { return QStringLiteral("##") + key; }
        QString GetTextById(std::uint32_t id) const override { return QStringLiteral("text %1").arg(id); }
    };

    CFakeController() { ApplyLook(*window); }
    // The views go first, while the window, the clock and the texts they were given access to
    // still live.
    ~CFakeController() override { CFakeController::RemoveAllViews(); }

    std::unique_ptr<QWidget> window = std::make_unique<QWidget>();
    // As long as it is empty FireEvent returns false, as if nobody had handled the event.
    std::function<bool(CUIEventBase&)> onEvent;
    std::vector<std::int32_t> changedViews;
    std::vector<std::int32_t> helpRequests;
    bool isEditAllowed = true;
    bool isPrivateDialogEnabled = true;
    CTexts texts;
    CClock clock;

    bool FireEvent(CUIEventBase& event) override { return onEvent && onEvent(event); }
    bool RegisterView(std::unique_ptr<CApplicationViewBase>&& view) override
    {
        // On a second view with the same id try_emplace moves nothing: the caller keeps its view,
        // the first one stays and the result is false.
        return m_views.try_emplace(view->GetViewId(), std::move(view)).second;
    }
    CApplicationViewBase* GetView(std::int32_t viewId) const override
    {
        const auto found = m_views.find(viewId);
        return found != m_views.end() ? found->second.get() : nullptr;
    }
    void ActivateView(std::int32_t viewId) override
    {
        // The id is kept even if no view is registered under it; then nothing is activated.
        m_activeView = viewId;
        if (auto* view = GetView(viewId))
            view->Activate();
    }
    std::int32_t GetActiveViewId() const override { return m_activeView; }
    // Destroys the view, so pointers from GetView are dangling afterwards. An unknown id changes
    // nothing.
    void RemoveView(std::int32_t viewId) override { m_views.erase(viewId); }
    void RemoveAllViews() override { m_views.clear(); }
    void UpdateView(std::int32_t viewId, const _bstr_t& controlData) override
    {
        if (auto* view = GetView(viewId))
            view->UpdateControlData(controlData);
    }
    void RefreshAllViews() override
    {
        // No view may be removed from within RefreshControls: erasing the current entry would
        // break the loop.
        for (const auto& [id, view] : m_views)
            view->RefreshControls();
    }
    void OnViewStateChanged(std::int32_t viewId) override { changedViews.push_back(viewId); }
    void SetUpdateAllViews(bool) override { }
    QWidget* GetFrameWindow() const override { return window.get(); }
    void ParseLayoutDescription(const _bstr_t&) override { }

    IIdentificationArea* GetIdentificationArea() const override { return nullptr; }
    IActionArea* GetActionArea() const override { return nullptr; }
    IStatusArea* GetStatusArea() const override { return nullptr; }
    IToolbarArea* GetToolbarArea() const override { return nullptr; }
    INavigationArea* GetNavigationArea() const override { return nullptr; }
    void HideActionArea(bool) override { }
    void HideToolbar(bool) override { }
    void HideNavigationArea(bool hide) override { m_isNavigationHidden = hide; }
    bool IsNavigationAreaHidden() const override { return m_isNavigationHidden; }
    void ShowNotice(const QString&) override { }
    void SetSplitterPosition(std::int32_t) override { }
    void SetSplitterProportion(double) override { }

    bool HasWaitingNotifications() const override { return false; }
    bool IsDataSetLocked() const override { return true; }
    bool IsPrivateDialogEnabled() const override { return isPrivateDialogEnabled; }
    QString GetUserLevel() const override { return m_userLevel; }
    void SetUserLevel(const QString& userLevel) override { m_userLevel = userLevel; }
    bool IsEditAllowed() const override { return isEditAllowed; }
    QString GetProgId() const override { return QStringLiteral("Test.UICtrl"); }
    void ShowHelp(std::int32_t source) override { helpRequests.push_back(source); }

    const ITextResource& GetTextResource() const override { return texts; }
    CClock& GetClock() override { return clock; }
    // Counts up from 20000, so no two controls of one controller share an id.
    std::int32_t TakeControlId() override { return m_nextControlId++; }

private:
    std::map<std::int32_t, std::unique_ptr<CApplicationViewBase>> m_views;
    std::int32_t m_activeView = -1;
    QString m_userLevel = QStringLiteral("maintenance");
    bool m_isNavigationHidden = false;
    std::int32_t m_nextControlId = 20000;
};
