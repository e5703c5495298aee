#pragma once

#include "Platform/Com/ClassObjects.h"

// The library of one user interface, as a frame finds, loads and registers it. Its exported functions hand over to
// this.
struct SControlModule {
    const OLECHAR* name = nullptr; // of the library, such as "Y6OnlineParameterization"; its class is "UICtrl"
    CLSID classId {};
    GUID appId {};
    GUID typeLibrary {};
    HRESULT (*create)(IUnknown* outer, REFIID iid, void** object) = nullptr;

    HRESULT GetClassObject(REFCLSID wanted, REFIID iid, void** object) const;
    // Both answer the failure of the first step.
    HRESULT Register(const void* addressInModule) const;
    HRESULT Unregister() const;
};
