#pragma once

#include "UIFramework/Fields/Controls/DataControlBase.h"
#include "UIFramework/Widgets/EntryBox.h"

// A value that is typed. It is sent when the user presses Enter or leaves the field.
class CFdtTextControl : public CDataControlBase {
public:
    explicit CFdtTextControl(const SFieldContext& context);

    CEntryBox& GetEntry() const { return *m_entry; }

protected:
    // The user's own text stays while he is typing.
    void ShowValue(const QString& value);
    virtual QString GetTextToSend() const { return m_entry->text(); }
    virtual std::unique_ptr<IValidator> MakeValidator(const IXMLDOMNodePtr& field) const;

    void ReadValue(const IXMLDOMNodePtr& controlData) override;
    void AllowEntry(bool isAllowed) override;
    QString FindFault() override;
    bool IsTyped() const override { return m_isTyped; }
    void ShowRejected(bool isRejected) override { m_entry->SetRejected(isRejected); }

private:
    void SetMaximumLength(std::int32_t length);
    void Commit();

    CEntryBox* m_entry;
    std::unique_ptr<IValidator> m_validator;
    bool m_isTyped = false; // until the next value of the device is shown
};

// Of capitals, digits and signs alone.
class CFdtPackedAsciiControl final : public CFdtTextControl {
public:
    explicit CFdtPackedAsciiControl(const SFieldContext& context);
};

// An address such as 10.1.0.9.
class CFdtIPAddressControl final : public CFdtTextControl {
public:
    explicit CFdtIPAddressControl(const SFieldContext& context);

private:
    std::unique_ptr<IValidator> MakeValidator(const IXMLDOMNodePtr& field) const override;
    void ReadValue(const IXMLDOMNodePtr& controlData) override;
    QString GetTextToSend() const override;
};
