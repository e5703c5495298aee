#pragma once

#include "UIFramework/Fields/Controls/DataControlBase.h"

class CButton;
class CPicture;

// A push button. What its action does is up to the edit model, which also hears the tag.
class CFdtButtonControl final : public CFdtControlBase {
public:
    explicit CFdtButtonControl(const SFieldContext& context);

    void SetLabel(const QString& label) override;
    void UpdateFromControlData(const IXMLDOMNodePtr& controlData) override;
    void ApplyEditability() override;

private:
    CButton* m_button;
};

// A row whose button starts the method of the device that its tag names.
class CFdtLabelButtonControl final : public CDataControlBase {
public:
    explicit CFdtLabelButtonControl(const SFieldContext& context);

private:
    void ReadValue(const IXMLDOMNodePtr&) override { }
    void AllowEntry(bool isAllowed) override;

    CButton* m_button;
};

// A picture from a file, or one of the shared icons. With an action it works as a button.
class CFdtImageControl final : public CFdtControlBase {
public:
    explicit CFdtImageControl(const SFieldContext& context);

    bool HasImage() const { return m_hasImage; }
    void UpdateFromControlData(const IXMLDOMNodePtr& controlData) override;

private:
    CPicture* m_picture;
    bool m_hasImage = false;
};
