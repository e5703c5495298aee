#pragma once

#include "UIFramework/Control/Choices.h"
#include "UIFramework/Fields/Controls/DataControlBase.h"

#include <vector>

class CChoiceBox;
class COptionButton;

// One of a list of values, which the data may replace.
class CFdtComboBoxControl final : public CDataControlBase {
public:
    explicit CFdtComboBoxControl(const SFieldContext& context);

private:
    void SetChoices(CChoiceCollection choices);

    void ReadValue(const IXMLDOMNodePtr& controlData) override;
    void AllowEntry(bool isAllowed) override;
    bool IsChanged() const override;

    CChoiceBox* m_box;
    CChoiceCollection m_choices; // selected there: what the data said last
};

// One of a few values, all of them in sight.
class CFdtOptionControl final : public CDataControlBase {
public:
    explicit CFdtOptionControl(const SFieldContext& context);

private:
    void Select(const QString& tag);
    void OnClick(const QString& tag);

    void ReadValue(const IXMLDOMNodePtr& controlData) override;
    void AllowEntry(bool isAllowed) override;
    bool ShowsRefreshing() const override { return false; }

    CChoiceCollection m_choices;
    std::vector<COptionButton*> m_buttons; // one for each choice
};
