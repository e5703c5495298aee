#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Fdt/Controls.h"
#include "UIFramework/Control/UserInterface.h"

// What stands around the pages of the control: the tree of all pages, the tool bar, the buttons and what tells which
// device this is.
class CControlFace {
public:
    enum EAction : std::int32_t {
        ToggleTree = 10,
        Print = 11,
        Help = 12,
        Read = 300,
        Default = 400,
        Apply = 500,
        Close = 600
    };
    static constexpr std::int32_t StartView = 1100;

    // The DTM is that of a control that has started.
    CControlFace(IUIController& controller, ComPtr<IDTMBaseServices> dtm)
        : m_controller(controller)
        , m_dtm(std::move(dtm))
    {
    }

    // Everything anew, in the language of now.
    void BuildNavigationLayout();
    void InitToolbar();
    // The user's choice outlasts the pages that need the whole window.
    void ToggleNavigationArea();
    // False: the page has the window for itself.
    void ShowNavigation(bool show);
    // The page and its entry in the tree.
    void ShowView(std::int32_t viewId);

private:
    void InitActionArea();
    void InitIdentificationArea();
    _bstr_t GetItem(const _bstr_t& name) const; // empty when the DTM does not answer
    QString GetText(const char* key) const;

    IUIController& m_controller;
    const ComPtr<IDTMBaseServices> m_dtm;
    bool m_isTreeUnwanted = false;
};

// The buttons that work on the shown page. A page enables them when it is activated and whenever its data changes;
// Default and Apply stay off for whoever may not edit.
void EnablePageButtons(const IUIController& controller, bool read, bool setDefault, bool apply);
