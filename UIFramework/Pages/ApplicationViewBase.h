#pragma once

#include "UIFramework/Control/FieldInterfaces.h"
#include "UIFramework/Control/UserInterface.h"

#include <QScrollArea>

#include <cstdint>
#include <map>
#include <memory>

// A page of the application area. Its content keeps its size and scrolls in a smaller window. The controller owns it,
// makes it active and hands it the notifications of the DTM; a page overrides what concerns it.
class CApplicationViewBase : public QScrollArea {
public:
    CApplicationViewBase(std::int32_t viewId, IUIController& controller);

    std::int32_t GetViewId() const { return m_viewId; }
    IUIController& GetController() const { return m_controller; }
    // The parent of the fields.
    QWidget& GetPage() const { return *widget(); }

    bool IsActive() const { return m_isActive; }
    // Overrides call these as well.
    virtual void Activate() { m_isActive = true; }
    virtual void Deactivate() { m_isActive = false; }
    virtual void OnUpdateUI(std::int32_t kind, const _bstr_t& data);
    // What the buttons of the action area ask of the active page.
    virtual void OnRead() { }
    virtual void OnDefault() { }
    virtual void OnApply() { }
    // What the page shows of the device is old: there is no answer.
    void SetOld(bool isOld);
    bool IsOld() const { return m_isOld; }
    // Shows each value as old that has become it, and the others no longer.
    virtual void ShowAges() { }
    // Some are old although the device answers.
    virtual bool HasOverdueValues() const { return false; }
    // The DTM speaks another language now.
    virtual void ApplyTexts() { }

    // Takes a field that a layout describes, unless there is one with its id: then it answers false and the caller
    // keeps it.
    bool AddControl(std::unique_ptr<IFdtControl>&& control);
    bool HasControls() const { return !m_controls.empty(); }
    // Each field gets the element with its tag; what fails in one is logged and stays there.
    void UpdateControlData(const _bstr_t& document);
    virtual void RefreshControls();
    // Called when data came in: fields grow with their texts, and some hide.
    virtual void ArrangeControls() { }
    // The document in which the DTM is told which fields the page shows.
    _bstr_t GetListOfControls() const;
    // How wide the labels of the fields are that are built next.
    void SetLabelWidth(std::int32_t width) { m_labelWidth = width; }
    std::int32_t GetLabelWidth() const { return m_labelWidth; }

    // As the navigation tree shows it, from 0 to 4; the highest of its fields' data states or what the page sets.
    std::int32_t GetState() const { return m_state; }
    // What the user has entered and neither applied nor taken back, or what was refused.
    bool HasEntries() const;
    // The page is not removed to save memory.
    virtual bool IsNeeded() const { return HasEntries(); }
    void UpdateViewState();
    void SetState(EDataState state);

protected:
    // What the page shows has become old, or is up to date again.
    virtual void OnAgeChanged() { }

    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent* event) override; // F1

private:
    const std::int32_t m_viewId;
    IUIController& m_controller;
    std::map<std::int32_t, std::unique_ptr<IFdtControl>> m_controls;
    std::int32_t m_labelWidth = 160;
    std::int32_t m_state = 0;
    bool m_isActive = false;
    bool m_isOld = false;
};
