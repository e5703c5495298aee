#pragma once

#include "UIFramework/Control/UserInterface.h"
#include "UIFramework/Pages/PageFields.h"

#include <vector>

class CButton;

// The buttons of a menu page, each of which shows the page with its number.
class CMenuButtons {
public:
    // The fields are made from the table.
    CMenuButtons(const CPageFields& fields, const SPageText& table, const IUIController& controller);

    void Enable(bool isEnabled) const;

private:
    std::vector<CButton*> m_buttons;
};
