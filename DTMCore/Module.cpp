/*
 * Gives COM its four entry points into the library: one to get the class factory for CDTMCore, one
 * to ask whether the library may be unloaded, and two that write or delete its registry entries.
 * Register runs Unregister first, and both find the class key through ClassKey. DllRegisterServer
 * and DllUnregisterServer call them through Guarded, which turns a thrown failure into an HRESULT.
 */
#include "DTMCore/DTMCore.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/Registry.h"
#include "Platform/Files/Files.h"

// How a frame finds, loads and registers this library.

namespace {

constexpr const OLECHAR* ProgId = u"Y6Profibus.DTMCore.1";
constexpr const OLECHAR* VersionIndependentProgId = u"Y6Profibus.DTMCore";
constexpr const OLECHAR* ClassDescription = u"DTMCore Class";
constexpr const OLECHAR* TypeLibrary = u"{8d315b8f-32b4-4d61-9035-e7a3d0fb6f95}";
constexpr const OLECHAR* AppId = u"{[APPID_RESOURCEID_UUID]}";
constexpr const OLECHAR* Categories[]
    = { u"{036d1490-387b-11d4-86e1-00e0987270b9}", u"{036d1491-387b-11d4-86e1-00e0987270b9}" };

_bstr_t ClassKey() { return u"CLSID\\" + StringFromGUID(CLSID_DTMCore); }

void Unregister()
{
    for (const _bstr_t& key : { _bstr_t(ProgId), _bstr_t(VersionIndependentProgId), ClassKey() })
        Platform::Registry::DeleteKey(key);
}

void Register()
{
    // The old keys go first, so that registering again starts anew instead of writing over them.
    Unregister();
    const _bstr_t classId = StringFromGUID(CLSID_DTMCore);
    const _bstr_t classKey = ClassKey();
    // Only its address is used: it lies inside this library, and the InprocServer32 path is looked
    // up from it.
    static const char AddressInModule = 0;
    const struct {
        _bstr_t key;
        const OLECHAR* valueName;
        _bstr_t value;
    } entries[] = {
        { ProgId, u"", ClassDescription },
        { ProgId + _bstr_t(u"\\CLSID"), u"", classId },
        { VersionIndependentProgId, u"", ClassDescription },
        { VersionIndependentProgId + _bstr_t(u"\\CLSID"), u"", classId },
        { VersionIndependentProgId + _bstr_t(u"\\CurVer"), u"", ProgId },
        { classKey, u"", ClassDescription },
        { classKey, u"AppID", AppId },
        { classKey + u"\\ProgID", u"", ProgId },
        { classKey + u"\\VersionIndependentProgID", u"", VersionIndependentProgId },
        { classKey + u"\\InprocServer32", u"", Platform::GetModuleFileName(&AddressInModule) },
        { classKey + u"\\InprocServer32", u"ThreadingModel", u"Apartment" },
        { classKey + u"\\TypeLib", u"", TypeLibrary },
        { u"AppID\\" + _bstr_t(AppId), u"", u"Y6Profibus" },
        { u"AppID\\Y6Profibus.DLL", u"AppID", AppId },
    };
    for (const auto& [key, valueName, value] : entries)
        Platform::Registry::SetValue(key, valueName, value);
    Platform::Registry::CreateKey(classKey + u"\\Programmable");
    for (const OLECHAR* category : Categories)
        Platform::Registry::CreateKey(classKey + u"\\Implemented Categories\\" + category);
}

// An exception must not cross the COM boundary, so whatever is thrown becomes E_FAIL, and the
// caller learns no more than that.
HRESULT Guarded(void (*function)())
{
    try {
        function();
        return S_OK;
    } catch (...) {
        return E_FAIL;
    }
}

}

extern "C" Y6_EXPORT HRESULT DllGetClassObject(REFCLSID classId, REFIID iid, void** object)
{
    if (object == nullptr)
        return E_POINTER;
    *object = nullptr;
    if (classId != CLSID_DTMCore)
        return CLASS_E_CLASSNOTAVAILABLE;
    // The factory answers for iid itself: an interface it lacks comes back as its failure code.
    return Platform::MakeClassFactory(&CDTMCore::Create)->QueryInterface(iid, object);
}

// S_FALSE makes COM keep the library loaded while it is locked.
extern "C" Y6_EXPORT HRESULT DllCanUnloadNow() { return IsModuleLocked() ? S_FALSE : S_OK; }
extern "C" Y6_EXPORT HRESULT DllRegisterServer() { return Guarded(Register); }
extern "C" Y6_EXPORT HRESULT DllUnregisterServer() { return Guarded(Unregister); }
