/*
 * Exports the entry points that COM expects of an in-process server and hands the work to one
 * constant Module, which ties the class id to CUICtrl::Create; while IsModuleLocked holds,
 * unloading is declined with S_FALSE.
 */
#include "OnlineParameterization/UICtrl.h"
#include "UIFramework/Window/ControlModule.h"

namespace {

constexpr SControlModule Module { u"Y6OnlineParameterization", CLSID_UICtrl,
    "ee081154-87c9-496f-99e5-547b291ee121"_guid, "e30e9252-788d-4854-a5bd-af33242a33af"_guid, &CUICtrl::Create };

}

extern "C" Y6_EXPORT HRESULT DllGetClassObject(REFCLSID classId, REFIID iid, void** object)
{
    return Module.GetClassObject(classId, iid, object);
}
extern "C" Y6_EXPORT HRESULT DllCanUnloadNow() { return IsModuleLocked() ? S_FALSE : S_OK; }
extern "C" Y6_EXPORT HRESULT DllRegisterServer() { return Module.Register(&Module); }
extern "C" Y6_EXPORT HRESULT DllUnregisterServer() { return Module.Unregister(); }
