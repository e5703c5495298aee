#pragma once

#include "UIFramework/Control/FieldInterfaces.h"
#include "UIFramework/Control/GlobalUtilities.h"
#include "UIFramework/Control/UserInterface.h"

#include <memory>
#include <optional>

class QWidget;

// Where a field is built, and from what.
struct SFieldContext {
    IXMLDOMNodePtr description; // its element in the layout
    CApplicationViewBase& view;
    IUIController& controller;
};

// What all fields of layouts have in common: their name, their place and whether they may be used. All widgets of a
// field lie in one, which moves as a whole.
class CFdtControlBase : public IFdtControl {
public:
    QSize GetSize() const override; // empty while it is hidden
    QPoint GetPosition() const override;
    void MoveTo(const QPoint& corner) override;

    std::int32_t GetControlId() const override { return m_controlId; }
    const QString& GetTag() const override { return m_tag; }
    void SetLabel(const QString&) override { }
    void UpdateFromControlData(const IXMLDOMNodePtr&) override { }
    EDataState GetDataState() const override { return EDataState::Normal; }
    void ApplyEditability() override { }

protected:
    explicit CFdtControlBase(const SFieldContext& context);
    ~CFdtControlBase() override;

    QWidget& GetRoot() const { return *m_root; }
    CApplicationViewBase& GetView() const { return m_view; }
    IUIController& GetController() const { return m_controller; }
    // Neither the layout nor the data nor the user's level forbids it.
    bool IsEditable() const;
    bool IsEnabledByData() const { return !m_isReadOnly && m_isEnabled; }
    // What a layout asks for, or the usual size.
    static QSize ReadSize(const IXMLDOMNodePtr& description, const QSize& usual);

    static std::optional<QString> ReadText(const IXMLDOMNodePtr& node, const OLECHAR* attribute);
    static bool ReadFlag(const IXMLDOMNodePtr& node, const OLECHAR* attribute, bool otherwise);
    void ReadEnabled(const IXMLDOMNodePtr& controlData) { m_isEnabled = ReadFlag(controlData, u"./@enabled", true); }
    void ReadVisible(const IXMLDOMNodePtr& controlData);

private:
    CApplicationViewBase& m_view;
    IUIController& m_controller;
    const QString m_tag;
    const bool m_isReadOnly;
    const std::int32_t m_controlId;
    bool m_isEnabled = true;
    std::unique_ptr<QWidget> m_root;
};
