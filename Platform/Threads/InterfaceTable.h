#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Threads/Apartment.h"

#include <functional>

constexpr CLSID CLSID_StdGlobalInterfaceTable = "00000323-0000-0000-c000-000000000046"_guid;

// Carries interface pointers between apartments. What a thread gets calls the object on the thread that registered it;
// on that thread itself it is the object.
struct Y6_EXPORT IGlobalInterfaceTable : IUnknown
{
    static constexpr GUID Iid = "00000146-0000-0000-c000-000000000046"_guid;

    virtual HRESULT RegisterInterfaceInGlobal(IUnknown* object, REFIID iid, DWORD* cookie) = 0;
    virtual HRESULT RevokeInterfaceFromGlobal(DWORD cookie) = 0;
    virtual HRESULT GetInterfaceFromGlobal(DWORD cookie, REFIID iid, void** object) = 0;

protected:
    ~IGlobalInterfaceTable() = default;
};
