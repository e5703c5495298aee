#pragma once

#include "UIFramework/Fields/Controls/FdtControlBase.h"

class CLabel;

// Text to read: the label of the description, or of the data.
class CFdtLabelBase : public CFdtControlBase {
public:
    void SetLabel(const QString& label) override;
    void UpdateFromControlData(const IXMLDOMNodePtr& controlData) override;

protected:
    CFdtLabelBase(const SFieldContext& context, const char* look, const QSize& size);

    CLabel& GetLabel() const { return *m_label; }
    virtual void Arrange() { }

private:
    CLabel* m_label;
};

// A paragraph. It grows with its text.
class CFdtStaticTextControl final : public CFdtLabelBase {
public:
    explicit CFdtStaticTextControl(const SFieldContext& context);

private:
    void Arrange() override;

    const QSize m_size;
};

// A heading, with a line from its end to the edge.
class CFdtCaptionControl final : public CFdtLabelBase {
public:
    explicit CFdtCaptionControl(const SFieldContext& context);

private:
    void Arrange() override;

    QWidget* m_line;
};

// A heading on a band of its own. No data changes it.
class CFdtStaticControl final : public CFdtLabelBase {
public:
    explicit CFdtStaticControl(const SFieldContext& context);

    void UpdateFromControlData(const IXMLDOMNodePtr&) override { }
};
