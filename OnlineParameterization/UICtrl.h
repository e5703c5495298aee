#pragma once

#include "UIFramework/Window/FdtActiveXImpl.h"

constexpr CLSID CLSID_UICtrl = "077ff06e-8dda-4581-ab80-aa57843cbb79"_guid;

// The user interface that a frame opens for the connected device.
class CUICtrl final : public CFdtActiveXImpl {
public:
    CUICtrl();

    static HRESULT Create(IUnknown* outer, REFIID iid, void** object);
};
