#pragma once

#include "DeviceModel/Common/Initializers.h"

class IMenuBuilder;

// Gives the two user-interface controls their menus.
class CMenuInitializer final : public IInitializer {
public:
    explicit CMenuInitializer(IMenuBuilder& menus)
        : m_menus(menus)
    {
    }

    // A failure is logged and ends here.
    void Initialize() override;

private:
    IMenuBuilder& m_menus;
};
