#include "DevicePages/MenuButtons.h"

#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Widgets/Button.h"

CMenuButtons::CMenuButtons(const CPageFields& fields, const SPageText& table, const IUIController& controller)
{
    for (const SPageField& field : ReadPageTable(table).fields) {
        if (field.kind != EFieldKind::Button)
            continue;
        auto& button = fields.Get<CButton>(field.number);
        button.onClick = [&controller, viewId = field.number] { controller.GetNavigationArea()->SelectView(viewId); };
        m_buttons.push_back(&button);
    }
}

void CMenuButtons::Enable(bool isEnabled) const
{
    for (CButton* button : m_buttons)
        button->setEnabled(isEnabled);
}
