/*
 * Ties the buttons of a menu page to the controller and disables them on activation when editing
 * is not allowed.
 */
#include "OfflineParameterization/Pages/StoredMenu.h"

namespace Offline {

CStoredMenu::CStoredMenu(std::int32_t viewId, const SPageContext& context, const char* table)
    : CStoredView(viewId, context, table)
    , m_buttons(GetFields(), table, context.controller)
{
}

void CStoredMenu::Activate()
{
    CStoredView::Activate();
    if (!GetController().IsEditAllowed())
        m_buttons.Enable(false);
}

}
