/*
 * Makes the class factory of one COM control and keeps its registry entries. Register clears the
 * old entries through Unregister, then writes a table of keys and values in order. Both log a
 * failure and answer it with E_FAIL, so that no exception leaves them.
 */
#include "UIFramework/Window/ControlModule.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "Platform/Com/Registry.h"
#include "Platform/Files/Files.h"

namespace Registry = Platform::Registry;

HRESULT SControlModule::GetClassObject(REFCLSID wanted, REFIID iid, void** object) const
{
    if (object == nullptr)
        return E_POINTER;
    *object = nullptr;
    // One library serves one class, so any other class ID is refused, with the object already set
    // to null.
    if (wanted != classId)
        return CLASS_E_CLASSNOTAVAILABLE;
    // The factory itself decides whether it offers iid; its answer goes to the caller unchanged.
    return Platform::MakeClassFactory(create)->QueryInterface(iid, object);
}

HRESULT SControlModule::Register(const void* addressInModule) const
{
    if (const HRESULT result = Unregister(); FAILED(result))
        return result;
    // A name of "Y6OnlineParameterization" gives "Y6OnlineParameterization.UICtrl", and with ".1"
    // the versioned ID.
    const _bstr_t progId = _bstr_t(name) + u".UICtrl";
    const _bstr_t versionedProgId = progId + u".1";
    const _bstr_t description = progId + u" Class";
    const _bstr_t classText = StringFromGUID(classId);
    const _bstr_t classKey = u"CLSID\\" + classText;
    const _bstr_t appText = StringFromGUID(appId);
    // This path goes into InprocServer32, from which COM loads the control.
    const _bstr_t library = Platform::GetModuleFileName(addressInModule);
    // COM goes from a program ID to the class ID, and from the class key to the library. The
    // threading model "Apartment" has it create the control in a single-threaded apartment, as a
    // window needs.
    const struct {
        _bstr_t key;
        const OLECHAR* valueName;
        _bstr_t value;
    } entries[] = {
        { versionedProgId, u"", description },
        { versionedProgId + u"\\CLSID", u"", classText },
        { progId, u"", description },
        { progId + u"\\CLSID", u"", classText },
        { progId + u"\\CurVer", u"", versionedProgId },
        { classKey, u"", description },
        { classKey, u"AppID", appText },
        { classKey + u"\\ProgID", u"", versionedProgId },
        { classKey + u"\\VersionIndependentProgID", u"", progId },
        { classKey + u"\\Programmable", u"", u"" },
        { classKey + u"\\InprocServer32", u"", library },
        { classKey + u"\\InprocServer32", u"ThreadingModel", u"Apartment" },
        { classKey + u"\\Control", u"", u"" },
        { classKey + u"\\ToolboxBitmap32", u"", library + u", 102" },
        { classKey + u"\\MiscStatus", u"", u"0" },
        { classKey + u"\\MiscStatus\\1", u"", u"131473" },
        { classKey + u"\\TypeLib", u"", StringFromGUID(typeLibrary) },
        { classKey + u"\\Version", u"", u"1.0" },
        { u"AppID\\" + appText, u"", name },
        { u"AppID\\" + _bstr_t(name) + u".DLL", u"AppID", appText },
    };
    // An exception ends the loop at the value that failed. Those written before stay until
    // Unregister removes them, which the next Register calls first.
    const bool isDone = LogFailureOf(u"A user interface cannot be registered.", HERE, [&] {
        for (const auto& [key, valueName, value] : entries)
            Registry::SetValue(key, valueName, value);
    });
    return isDone ? S_OK : E_FAIL;
}

HRESULT SControlModule::Unregister() const
{
    const _bstr_t progId = _bstr_t(name) + u".UICtrl";
    // Each key that Register writes is one of these or lies below one. A new key elsewhere in its
    // table must be added here too, or it outlives the registration.
    const _bstr_t keys[] = { progId, progId + u".1", u"CLSID\\" + StringFromGUID(classId),
        u"AppID\\" + StringFromGUID(appId), u"AppID\\" + _bstr_t(name) + u".DLL" };
    const bool isDone = LogFailureOf(u"A user interface cannot be unregistered.", HERE, [&] {
        for (const _bstr_t& key : keys)
            Registry::DeleteKey(key);
    });
    return isDone ? S_OK : E_FAIL;
}
