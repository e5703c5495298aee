#pragma once

#include "UIFramework/Window/FdtActiveXImpl.h"

namespace Offline {

constexpr CLSID CLSID_UICtrl = "b34dff6f-86a4-4b36-bd49-25ea0f827634"_guid;

// The user interface that a frame opens for the stored data set.
class CUICtrl final : public CFdtActiveXImpl {
public:
    CUICtrl();

    static HRESULT Create(IUnknown* outer, REFIID iid, void** object);
};

}
