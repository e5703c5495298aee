// A component server like the DTM's, with one class, for the tests of registration and loading.
#include "Tests/ComponentServer.h"

#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Com/Registry.h"
#include "Platform/Com/Stream.h"
#include "Platform/Files/Files.h"

namespace {

class Component final : public ComObject<IPersist> {
public:
    HRESULT GetClassID(CLSID* classId) override
    {
        *classId = CLSID_TestComponent;
        return S_OK;
    }
};

// Registering and unregistering share this key, so that one removes what the other has written.
const _bstr_t ClassKey = u"CLSID\\" + StringFromGUID(CLSID_TestComponent);

}

extern "C" {

Y6_EXPORT HRESULT DllGetClassObject(REFCLSID classId, REFIID iid, void** object)
{
    if (classId != CLSID_TestComponent)
        return CLASS_E_CLASSNOTAVAILABLE;
    const auto factory = Platform::MakeClassFactory([](IUnknown*, REFIID wanted, void** created) {
        // The temporary pointer holds the new object until the query is done. On success the
        // caller has its own reference; on failure the object goes away with the temporary.
        return MakeObject<Component>()->QueryInterface(wanted, created);
    });
    return factory->QueryInterface(iid, object);
}

Y6_EXPORT HRESULT DllRegisterServer()
{
    // The address of a function in this library leads to the library's own path, not to that of
    // the program that has loaded it.
    const _bstr_t path = Platform::GetModuleFileName(reinterpret_cast<const void*>(&DllRegisterServer));
    Platform::Registry::SetValue(ClassKey + u"\\InprocServer32", u"", path);
    Platform::Registry::SetValue(ClassKey + u"\\ProgID", u"", u"Test.Component.1");
    // CLSIDFromProgID needs this entry to get from the name to the class.
    Platform::Registry::SetValue(u"Test.Component.1\\CLSID", u"", StringFromGUID(CLSID_TestComponent));
    return S_OK;
}

Y6_EXPORT HRESULT DllUnregisterServer()
{
    Platform::Registry::DeleteKey(ClassKey);
    Platform::Registry::DeleteKey(u"Test.Component.1");
    return S_OK;
}
}
