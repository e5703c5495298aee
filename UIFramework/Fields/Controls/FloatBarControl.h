#pragma once

#include "UIFramework/Fields/Controls/DataControlBase.h"

class CLabel;
class QProgressBar;

// A number as a bar between its limits; read only.
class CFdtFloatBarControl final : public CDataControlBase {
public:
    explicit CFdtFloatBarControl(const SFieldContext& context);

private:
    void ReadValue(const IXMLDOMNodePtr& controlData) override;
    void AllowEntry(bool) override { }
    QString FindFault() override;

    QProgressBar* m_bar;
    CLabel* m_value;
    CLabel* m_minimum;
    CLabel* m_maximum;
    std::optional<double> m_position; // a share of the bar, beyond 0 to 1 when it is out of range
};
