#pragma once

#include "UIFramework/Control/Events.h"
#include "UIFramework/Fields/Controls/FdtControlBase.h"

#include <utility>

class CLabel;
class CSharedIcon;

// A row that shows a value of the device: a label, an icon that tells its state, the entry and its unit. The entry is
// the field's own.
class CDataControlBase : public CFdtControlBase {
public:
    void SetLabel(const QString& label) override;
    void UpdateFromControlData(const IXMLDOMNodePtr& controlData) override;
    EDataState GetDataState() const override { return m_dataState; }
    void ApplyEditability() override { AllowEntry(IsEditable()); }

protected:
    static constexpr int RowHeight = 21;
    static constexpr int EntryWidth = 150;

    explicit CDataControlBase(const SFieldContext& context);

    // Once, from the constructor. An entry may be higher than a row: the label then stands at its first one.
    void SetEntry(QWidget& entry, const QSize& size);
    // Its children stand below each other.
    void SetColumn(QWidget& column);
    void AddUnit();

    // Also takes what the entry needs besides the value, such as its choices.
    virtual void ReadValue(const IXMLDOMNodePtr& controlData) = 0;
    virtual void AllowEntry(bool isAllowed) = 0;
    virtual QString FindFault() { return {}; } // why the entry cannot be accepted; empty: it can
    virtual bool IsTyped() const { return false; } // what stands there is the user's
    virtual bool IsChanged() const { return false; } // and shall be shown as modified
    virtual bool ShowsRefreshing() const { return true; }
    virtual void ShowRejected(bool) { }

    bool IsAvailable() const { return m_isAvailable; }
    void SetAvailable(bool isAvailable) { m_isAvailable = isAvailable; }
    bool IsReceiving() const { return m_isReceiving; }
    void UpdateState();
    // What was wrong with a value says nothing of the next one.
    void ForgetRefusal() { m_semanticError.reset(); }

    // Tells the edit model what the user entered. A refusal or a failure becomes the state of the field; then the
    // answer is false.
    template <class Event, class... Arguments> bool Send(Arguments&&... arguments)
    {
        if (m_isReceiving)
            return true;
        Event event(GetSource(), std::forward<Arguments>(arguments)...);
        return Fire(event);
    }

private:
    struct SState {
        EDataState state = EDataState::Normal;
        QString message = {};
    };

    SEventSource GetSource() const;
    bool Fire(CUIEventBase& event);
    SState FindState();
    void Arrange();

    CLabel* m_label;
    CSharedIcon* m_icon;
    QWidget* m_entry = nullptr;
    CLabel* m_unit = nullptr;
    const int m_labelWidth;
    int m_labelHeight = 0; // at least
    const bool m_hasIconTips;
    bool m_isReceiving = false;
    bool m_isAvailable = true;
    bool m_isRefreshing = false;
    bool m_isModified = false;
    std::optional<QString> m_semanticError;
    EDataState m_dataState = EDataState::Normal;
};
