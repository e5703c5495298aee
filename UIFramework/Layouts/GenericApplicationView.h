#pragma once

#include "UIFramework/Layouts/LayoutManagers.h"
#include "UIFramework/Pages/ApplicationViewBase.h"

class QGroupBox;

// A page whose whole content a layout of the DTM describes.
class CGenericApplicationView final : public CApplicationViewBase {
public:
    // Without a manager its fields stay where they are.
    CGenericApplicationView(std::int32_t viewId, IUIController& controller, LayoutManager manager, bool hasDivider);

    // One with the number of an earlier one is dropped.
    void Add(std::unique_ptr<IFdtControl> control);
    void ArrangeControls() override;

private:
    const LayoutManager m_manager;
    std::vector<ILayoutItem*> m_items;
    QGroupBox* m_card;
    QWidget* m_divider = nullptr;
};
