#pragma once

#include "Platform/Text/Bstr.h"
#include "UIFramework/Control/Clock.h"
#include "UIFramework/Control/Events.h"
#include "UIFramework/Control/Texts.h"

#include <QString>

#include <cstdint>
#include <memory>

// How the parts of one user interface reach each other: pages, fields, areas and the edit model. Everything runs on the
// window thread, and nothing is shared between two of them. Texts that the user reads are QString; XML documents and
// what else goes to the DTM are _bstr_t.

class CApplicationViewBase;
class IActionArea;
class IIdentificationArea;
class INavigationArea;
class IStatusArea;
class IToolbarArea;
class QWidget;

// Hears the notifications of the DTM.
class IInternalUpdateUI {
public:
    virtual ~IInternalUpdateUI() = default;

    // The numbers are in ControlUpdate and in the parts that react to them.
    virtual void UpdateUI(std::int32_t kind, const _bstr_t& data) = 0;
};

enum class EHelpSource : std::int32_t { ActionArea = -1, NavigationArea = -2 }; // else the id of a page

// The hub. It owns the pages.
class IUIController {
public:
    virtual ~IUIController() = default;

    // To the edit model, whose answer it gives. Notifications of the DTM wait until the outermost event is handled.
    virtual bool FireEvent(CUIEventBase& event) = 0;

    // Takes the page over, unless one with its id is registered already: then it answers false and the caller keeps it.
    virtual bool RegisterView(std::unique_ptr<CApplicationViewBase>&& view) = 0;
    virtual CApplicationViewBase* GetView(std::int32_t viewId) const = 0; // null: not registered
    // Shows the page in place of the one before; asks the edit model for it first when nobody has registered it.
    virtual void ActivateView(std::int32_t viewId) = 0;
    virtual std::int32_t GetActiveViewId() const = 0; // -1: none yet
    // Pages may remove themselves: they go when the running event is over.
    virtual void RemoveView(std::int32_t viewId) = 0;
    virtual void RemoveAllViews() = 0;
    // Hands a ControlData document to the fields of the page.
    virtual void UpdateView(std::int32_t viewId, const _bstr_t& controlData) = 0;
    // Lets all fields look again whether they may be edited.
    virtual void RefreshAllViews() = 0;
    virtual void OnViewStateChanged(std::int32_t viewId) = 0;
    // Notifications go to the active page alone, or to all.
    virtual void SetUpdateAllViews(bool updateAll) = 0;
    // The parent of the pages.
    virtual QWidget* GetFrameWindow() const = 0;
    // Builds the navigation tree and the pages that the document describes.
    virtual void ParseLayoutDescription(const _bstr_t& layout) = 0;

    // Null where a control has none.
    virtual IIdentificationArea* GetIdentificationArea() const = 0;
    virtual IActionArea* GetActionArea() const = 0;
    virtual IStatusArea* GetStatusArea() const = 0;
    virtual IToolbarArea* GetToolbarArea() const = 0;
    virtual INavigationArea* GetNavigationArea() const = 0;
    virtual void HideActionArea(bool hide) = 0;
    virtual void HideToolbar(bool hide) = 0;
    virtual void HideNavigationArea(bool hide) = 0;
    virtual bool IsNavigationAreaHidden() const = 0;
    // A line above all pages, for what concerns each of them. Empty: none.
    virtual void ShowNotice(const QString& text) = 0;
    // How wide the navigation tree starts: in pixels, or as a part of the width, which goes first unless it is 0.
    virtual void SetSplitterPosition(std::int32_t pixels) = 0;
    virtual void SetSplitterProportion(double proportion) = 0;

    // Notifications of the DTM have come that wait, such as while the user is asked something.
    virtual bool HasWaitingNotifications() const = 0;
    virtual bool IsDataSetLocked() const = 0;
    virtual bool IsPrivateDialogEnabled() const = 0; // the frame allows dialogs of our own, such as for files
    virtual QString GetUserLevel() const = 0;
    virtual void SetUserLevel(const QString& userLevel) = 0;
    // May only look, as whoever is not known.
    bool IsObserver() const { return GetUserLevel().isEmpty() || GetUserLevel() == QStringLiteral("observer"); }
    virtual bool IsEditAllowed() const = 0; // the edit model decides; without one nothing is allowed
    virtual QString GetProgId() const = 0;
    virtual void ShowHelp(std::int32_t source) = 0; // EHelpSource or the id of a page

    virtual const ITextResource& GetTextResource() const = 0;
    virtual CClock& GetClock() = 0;
    // For a field whose description has no number: 20000 and up.
    virtual std::int32_t TakeControlId() = 0;
};
