#pragma once

#include "Platform/Com/Unknown.h"

constexpr CLSID CLSID_StdGlobalInterfaceTable = "00000323-0000-0000-c000-000000000046"_guid;

// Carries interface pointers between apartments; the process has one. What a thread gets calls the object on the thread
// that registered it; on that thread itself it is the object. Only the interfaces that cross threads can be got
// elsewhere (E_NOINTERFACE). Any thread may get and revoke; to register an object of its own it must be in an
// apartment.
struct Y6_EXPORT IGlobalInterfaceTable : IUnknown {
    static constexpr GUID Iid = "00000146-0000-0000-c000-000000000046"_guid;

    virtual HRESULT RegisterInterfaceInGlobal(IUnknown* object, REFIID iid, DWORD* cookie) = 0;
    virtual HRESULT RevokeInterfaceFromGlobal(DWORD cookie) = 0;
    virtual HRESULT GetInterfaceFromGlobal(DWORD cookie, REFIID iid, void** object) = 0;

protected:
    ~IGlobalInterfaceTable() = default;
};
