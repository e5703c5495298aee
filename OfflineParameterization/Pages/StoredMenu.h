#pragma once

#include "OfflineParameterization/Pages/StoredView.h"

#include <vector>

class CButton;

// A page of buttons, each of which shows the page with its number.
class CStoredMenu final : public CStoredView {
public:
    CStoredMenu(std::int32_t viewId, const SPageContext& context, const char* table);

    // Once it was shown to somebody who may not edit, he finds the other pages in the tree alone.
    void Activate() override;

private:
    std::vector<CButton*> m_buttons;
};
