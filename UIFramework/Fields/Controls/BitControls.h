#pragma once

#include "UIFramework/Control/Choices.h"
#include "UIFramework/Fields/Controls/DataControlBase.h"

#include <vector>

class CCheckBox;
class CLamp;

// A value whose bits have meanings of their own, one box for each.
class CFdtBitEnumeratedControl final : public CDataControlBase {
public:
    explicit CFdtBitEnumeratedControl(const SFieldContext& context);

private:
    void ShowValue();
    void OnClick(std::size_t index);

    void ReadValue(const IXMLDOMNodePtr& controlData) override;
    void AllowEntry(bool isAllowed) override;
    QString FindFault() override;
    bool IsTyped() const override { return IsChanged(); }
    bool IsChanged() const override { return m_value != m_received; }

    const std::vector<CBitEnumerator> m_bits;
    std::vector<CCheckBox*> m_boxes; // one for each bit
    std::unique_ptr<IValidator> m_validator;
    std::uint32_t m_value = 0;
    std::uint32_t m_received = 0;
};

// The same to read only, with a lamp for each bit. What a bit means decides on its colour.
class CFdtLEDControl final : public CDataControlBase {
public:
    explicit CFdtLEDControl(const SFieldContext& context);

private:
    void ReadValue(const IXMLDOMNodePtr& controlData) override;
    void AllowEntry(bool) override { }

    std::vector<CBitEnumerator> m_bits;
    std::vector<CLamp*> m_lamps; // one for each bit
};
