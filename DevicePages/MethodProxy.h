#pragma once

#include "DevicePages/WindowFace.h"
#include "Platform/Xml/Dom.h"

#include <functional>

// Lets the user take part in a method that the DTM runs on the device: shows its pages and sends back what he enters.
// Meanwhile the rest of the control is out of reach.
class CMethodProxy final : private IUIEventCallback {
public:
    static constexpr std::int32_t PageId = 999999;

    // An edit action goes with a view or parameter that is edited; a method was started by its name.
    enum class EKind { None, EditAction, Method };

    CMethodProxy(IUIController& controller, CWindowFace& face, const ComPtr<IUnknown>& dtm)
        : m_controller(controller)
        , m_face(face)
        , m_methods(dtm)
    {
    }

    // It has the control, or gives it back.
    std::function<void(bool isRunning)> onChange;

    // For an action that the DTM has begun.
    void BeginMethod(EKind kind);
    // By its name, for a user who may edit. False when the DTM does not take it.
    bool StartMethod(const QString& name);
    bool IsMethodRunning() const { return m_running != EKind::None; }
    // Nobody may change anything until the next page, which says nothing about the user.
    bool IsAnswered() const { return IsMethodRunning() && m_controller.GetUserLevel().isEmpty(); }
    void CancelMethod();
    // Whether what was entered can be sent.
    void EnableOk(bool isEnabled);

    // True: nobody else needs it.
    bool OnUpdateUI(std::int32_t kind, const _bstr_t& data);
    bool HandleEvent(CUIEventBase& event);

private:
    void ShowPage(const _bstr_t& text);
    void EndMethod();
    void SetPageValue(const QString& tag, const QString& value);
    void SetUserLevel(const QString& userLevel);

    bool OnActionEvent(CActionEvent& event) override;
    bool OnComboBoxSetEvent(CComboBoxSetEvent& event) override;
    bool OnOptionSetEvent(COptionSetEvent& event) override;
    bool OnTextDataSetEvent(CTextDataSetEvent& event) override;
    bool OnBitEnumSetEvent(CBitEnumSetEvent& event) override;

    IUIController& m_controller;
    CWindowFace& m_face;
    const ComPtr<IMethodInteraction> m_methods; // null: this DTM runs none
    EKind m_running = EKind::None;
    IXMLDOMDocument2Ptr m_page;
    QString m_previousUserLevel; // before the method
};
