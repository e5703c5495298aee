#pragma once

#include "UIFramework/Control/Choices.h"

#include <QString>

#include <cstdint>
#include <utility>

struct CActionEvent;
struct CViewActivatedEvent;
struct CViewRequestEvent;
struct CBitEnumSetEvent;
struct CComboBoxSetEvent;
struct COptionSetEvent;
struct CTextDataSetEvent;
struct CGenericSetEvent;

// Receives the events. The answer goes back to the source; what nobody handles answers false.
class IUIEventCallback {
public:
    virtual ~IUIEventCallback() = default;

    virtual bool OnActionEvent(CActionEvent&) { return false; }
    virtual bool OnViewActivatedEvent(CViewActivatedEvent&) { return false; }
    virtual bool OnViewRequestEvent(CViewRequestEvent&) { return false; }
    virtual bool OnBitEnumSetEvent(CBitEnumSetEvent&) { return false; }
    virtual bool OnComboBoxSetEvent(CComboBoxSetEvent&) { return false; }
    virtual bool OnTextDataSetEvent(CTextDataSetEvent&) { return false; }
    virtual bool OnGenericSetEvent(CGenericSetEvent&) { return false; }
    virtual bool OnOptionSetEvent(COptionSetEvent&) { return false; }
};

// What the user did, on its way from its source through IUIController::FireEvent to the edit model. The source builds
// it on its stack; the receiver does not keep it. A receiver that refuses an input says so in it.
class CUIEventBase {
public:
    virtual ~CUIEventBase() = default;

    // Calls the receiver's operation for this event and answers its answer.
    virtual bool Accept(IUIEventCallback& receiver) = 0;

    void SetFailed(const QString& errorText)
    {
        m_isFailed = true;
        m_errorText = errorText;
    }
    bool IsFailed() const { return m_isFailed; }
    const QString& GetErrorText() const { return m_errorText; }

private:
    bool m_isFailed = false;
    QString m_errorText;
};

// A button, a command of the tool bar or an image was clicked.
struct CActionEvent final : CUIEventBase {
    // Of a button that stays down: what it is after the click.
    enum EState : std::int32_t { Checked = 0, Unchecked = 1, Push = 2 };

    explicit CActionEvent(std::int32_t id, EState newState = Push, QString itsTag = {})
        : actionId(id)
        , state(newState)
        , tag(std::move(itsTag))
    {
    }
    bool Accept(IUIEventCallback& receiver) override { return receiver.OnActionEvent(*this); }

    std::int32_t actionId;
    EState state;
    QString tag;
};

struct CViewEvent : CUIEventBase {
    explicit CViewEvent(std::int32_t id)
        : viewId(id)
    {
    }

    std::int32_t viewId;
};

// A page has become the active one.
struct CViewActivatedEvent final : CViewEvent {
    using CViewEvent::CViewEvent;
    bool Accept(IUIEventCallback& receiver) override { return receiver.OnViewActivatedEvent(*this); }
};

// A page is wanted that nobody has made yet: the edit model makes and registers it.
struct CViewRequestEvent final : CViewEvent {
    using CViewEvent::CViewEvent;
    bool Accept(IUIEventCallback& receiver) override { return receiver.OnViewRequestEvent(*this); }
};

// Which data-bound control the user changed.
struct SEventSource {
    std::int32_t viewId = 0;
    std::int32_t controlId = 0;
    QString tag;
};

struct CBitEnumSetEvent final : CUIEventBase {
    CBitEnumSetEvent(SEventSource origin, std::uint32_t bits, bool valid)
        : source(std::move(origin))
        , value(bits)
        , isValid(valid)
    {
    }
    bool Accept(IUIEventCallback& receiver) override { return receiver.OnBitEnumSetEvent(*this); }

    SEventSource source;
    std::uint32_t value;
    bool isValid; // to the control's own check
};

struct CChoiceEvent : CUIEventBase {
    CChoiceEvent(SEventSource origin, CChoice chosen)
        : source(std::move(origin))
        , choice(std::move(chosen))
    {
    }

    SEventSource source;
    CChoice choice;
};

struct CComboBoxSetEvent final : CChoiceEvent {
    using CChoiceEvent::CChoiceEvent;
    bool Accept(IUIEventCallback& receiver) override { return receiver.OnComboBoxSetEvent(*this); }
};

struct COptionSetEvent final : CChoiceEvent {
    using CChoiceEvent::CChoiceEvent;
    bool Accept(IUIEventCallback& receiver) override { return receiver.OnOptionSetEvent(*this); }
};

struct CEntryEvent : CUIEventBase {
    CEntryEvent(SEventSource origin, QString entered, bool valid)
        : source(std::move(origin))
        , text(std::move(entered))
        , isValid(valid)
    {
    }

    SEventSource source;
    QString text;
    bool isValid; // to the control's own check
};

struct CTextDataSetEvent final : CEntryEvent {
    using CEntryEvent::CEntryEvent;
    bool Accept(IUIEventCallback& receiver) override { return receiver.OnTextDataSetEvent(*this); }
};

// Of a control that enters something else than plain text, such as a date.
struct CGenericSetEvent final : CEntryEvent {
    using CEntryEvent::CEntryEvent;
    bool Accept(IUIEventCallback& receiver) override { return receiver.OnGenericSetEvent(*this); }
};
