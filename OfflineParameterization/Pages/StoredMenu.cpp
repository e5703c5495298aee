#include "OfflineParameterization/Pages/StoredMenu.h"

#include "UIFramework/Areas/AreaInterfaces.h"
#include "UIFramework/Widgets/Button.h"

CStoredMenu::CStoredMenu(std::int32_t viewId, const SPageContext& context, const char* table)
    : CStoredView(viewId, context, table)
{
    for (const SPageField& field : ReadPageTable(table).fields) {
        if (field.kind != EFieldKind::Button)
            continue;
        auto& button = GetFields().Get<CButton>(field.number);
        button.onClick = [this, target = field.number] { GetController().GetNavigationArea()->SelectView(target); };
        m_buttons.push_back(&button);
    }
}

void CStoredMenu::Activate()
{
    CStoredView::Activate();
    if (GetController().IsEditAllowed())
        return;
    for (CButton* button : m_buttons)
        button->setEnabled(false);
}
