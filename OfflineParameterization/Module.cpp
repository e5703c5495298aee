/*
 * Exports the four functions through which COM gets the class factory, asks whether the library
 * may be unloaded, and registers or unregisters the control; the constant module description
 * supplies the class id and the function that creates it.
 */
#include "OfflineParameterization/UICtrl.h"
#include "UIFramework/Window/ControlModule.h"

namespace {

constexpr SControlModule Module { u"Y6OfflineParameterization", Offline::CLSID_UICtrl,
    "975b8358-cc32-43b0-bb63-27985585210c"_guid, "5b0c7e8e-2f5b-4d0c-9a55-0d5d0f3f6a71"_guid,
    &Offline::CUICtrl::Create };

}

extern "C" Y6_EXPORT HRESULT DllGetClassObject(REFCLSID classId, REFIID iid, void** object)
{
    return Module.GetClassObject(classId, iid, object);
}
extern "C" Y6_EXPORT HRESULT DllCanUnloadNow() { return IsModuleLocked() ? S_FALSE : S_OK; }
extern "C" Y6_EXPORT HRESULT DllRegisterServer() { return Module.Register(&Module); }
extern "C" Y6_EXPORT HRESULT DllUnregisterServer() { return Module.Unregister(); }
