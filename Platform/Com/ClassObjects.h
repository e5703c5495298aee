#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Com/Unknown.h"

#include <functional>

struct Y6_EXPORT IClassFactory : IUnknown {
    static constexpr GUID Iid = "00000001-0000-0000-c000-000000000046"_guid;

    virtual HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** object) = 0;
    virtual HRESULT LockServer(LONG lock) = 0;

protected:
    ~IClassFactory() = default;
};

// Creates an object of a class: of one that this process supplies, else of the library that the registration names. The
// library is loaded by its full path and stays loaded. Classes of this platform layer (global interface table, channel
// dictionary) need no registration.
Y6_EXPORT HRESULT CoCreateInstance(REFCLSID classId, IUnknown* outer, REFIID iid, void** object);

Y6_EXPORT HRESULT CLSIDFromProgID(const OLECHAR* progId, CLSID* classId);
// REGDB_E_CLASSNOTREG when the class is unknown or has no ProgID.
Y6_EXPORT HRESULT ProgIDFromCLSID(REFCLSID classId, _bstr_t& progId);
// "{...}" in upper case.
Y6_EXPORT _bstr_t StringFromGUID(REFIID guid);
// Reads either letter case, with or without braces.
Y6_EXPORT HRESULT GUIDFromString(std::u16string_view text, GUID* guid);
// A new random identifier.
Y6_EXPORT GUID CreateGuid();

template <class Interface> HRESULT CreateComponent(REFCLSID classId, ComPtr<Interface>& object)
{
    return CoCreateInstance(classId, nullptr, Interface::Iid, reinterpret_cast<void**>(object.GetAddress()));
}

namespace Platform {

// Registers a class that this process itself supplies, without a library. The tests use it for outside classes. The
// latest registration of a class counts; revoking it brings back the one before.
Y6_EXPORT void RegisterClassObject(REFCLSID classId, ComPtr<IClassFactory> factory);
Y6_EXPORT void RevokeClassObject(REFCLSID classId);

// A factory over a function; the function makes one object and answers the interface asked for. An exception that
// leaves it makes the creation fail.
using CreateFunction = std::function<HRESULT(IUnknown* outer, REFIID iid, void** object)>;
Y6_EXPORT ComPtr<IClassFactory> MakeClassFactory(CreateFunction create);

// Loads a component server by its full path and runs its registration; the library is not searched for.
Y6_EXPORT HRESULT RegisterServer(const _bstr_t& libraryPath);
Y6_EXPORT HRESULT UnregisterServer(const _bstr_t& libraryPath);

}
