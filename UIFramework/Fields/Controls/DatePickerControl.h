#pragma once

#include "UIFramework/Fields/Controls/DataControlBase.h"
#include "UIFramework/Widgets/Field.h"

#include <QDateEdit>

// A date, typed or picked in a calendar. It travels as "2024-02-29".
class CFdtDatePickerControl final : public CDataControlBase {
public:
    explicit CFdtDatePickerControl(const SFieldContext& context);

private:
    QString GetDateText() const;
    void Commit();

    void ReadValue(const IXMLDOMNodePtr& controlData) override;
    void AllowEntry(bool isAllowed) override;
    QString FindFault() override;
    bool IsTyped() const override { return m_edit->date() != m_received; }
    bool ShowsRefreshing() const override { return false; }

    CField<QDateEdit>* m_edit;
    std::unique_ptr<IValidator> m_validator;
    QDate m_received;
    QDate m_sent; // or received: what the DTM knows
};
