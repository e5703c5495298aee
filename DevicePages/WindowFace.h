#pragma once

#include "DevicePages/PageEntry.h"
#include "Platform/Com/ComPtr.h"
#include "Platform/Fdt/Controls.h"
#include "UIFramework/Control/UserInterface.h"

#include <span>
#include <vector>

// What one control has around its pages.
struct SWindowFace {
    struct SButton {
        std::int32_t action;
        const char* textKey;
        bool isUsedFromStart = false;
    };

    std::vector<SPageEntry> pages; // in the order of the tree
    std::span<const SButton> buttons; // from the left
    std::int32_t mainButton;
    std::int32_t startView;
};

// What stands around the pages of a control: the tree of all pages, the tool bar, the buttons and what tells which
// device this is.
class CWindowFace {
public:
    enum ETool : std::int32_t { ToggleTree = 10, Print = 11, Help = 12 };

    // The DTM is that of a control that has started.
    CWindowFace(IUIController& controller, ComPtr<IDTMBaseServices> dtm, SWindowFace face)
        : m_controller(controller)
        , m_dtm(std::move(dtm))
        , m_face(std::move(face))
        , m_userView(m_face.startView)
    {
    }

    // Everything anew, in the language of now.
    void BuildNavigationLayout();
    void InitToolbar();
    // The user's choice outlasts the pages that need the whole window.
    void ToggleNavigationArea();
    // False: the page has the window for itself.
    void ShowNavigation(bool show);
    // The page that the user has opened last, to which he returns from those that have the window for themselves.
    void SetUserView(std::int32_t viewId) { m_userView = viewId; }
    void ShowUserView(); // and its entry in the tree

private:
    void InitActionArea();
    void InitIdentificationArea();
    _bstr_t GetItem(const _bstr_t& name) const; // empty when the DTM does not answer
    QString Translate(const char* caption) const;
    QString GetText(const char* key) const;

    IUIController& m_controller;
    const ComPtr<IDTMBaseServices> m_dtm;
    const SWindowFace m_face;
    std::int32_t m_userView;
    bool m_isTreeUnwanted = false;
};
