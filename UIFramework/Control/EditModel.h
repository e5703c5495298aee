#pragma once

#include "Platform/Com/ComPtr.h"
#include "UIFramework/Control/UserInterface.h"

// The logic of one user interface: what an event means, which pages there are, and what the DTM is asked for. The
// control's frame owns and drives it.
class IUIEditModel : public IInternalUpdateUI {
public:
    virtual void Initialize(
        IUIController& controller, const ComPtr<IUnknown>& dtm, const _bstr_t& invokeId, const _bstr_t& progId)
        = 0;
    virtual void Start() = 0;
    virtual void Stop() = 0;
    virtual bool HandleEvent(CUIEventBase& event) = 0;
    virtual void ShowHelp(std::int32_t source) = 0;
    virtual void SetUserLevel(const QString& userLevel) = 0;
    virtual bool IsEditAllowed() const = 0;
    // False while something runs that must not be cut off.
    virtual bool CanClose() = 0;
    virtual void OnViewStateChanged(std::int32_t viewId) = 0;
};
