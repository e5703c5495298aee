/*
 * Turns class identifiers into objects and back into text. CoCreateInstance gets a factory for the
 * class first, from the table in this process or else from a library whose path the registry
 * holds, and then lets that factory make the object. The ProgID functions read the same registry
 * keys, and the GUID functions supply the text that those key paths and values consist of.
 * Registration and revocation change the factory table under its mutex, which every lookup takes
 * too. Failures in finding a class or loading its library come back as HRESULT codes.
 */
#include "Platform/Com/ClassObjects.h"

#include "Platform/Com/ComError.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Com/Registry.h"
#include "Platform/Files/Files.h"
#include "Platform/Text/Format.h"

#include <dlfcn.h>

#include <map>
#include <mutex>
#include <new>
#include <optional>
#include <random>
#include <system_error>
#include <utility>
#include <vector>

namespace {

// The classes that the process itself supplies. Other sources of this library register while it is being loaded, and
// objects are still created while the process ends: so made on first use and never destroyed.
struct ClassTable {
    std::mutex mutex; // guards the factories
    // Each vector is a stack with the latest registration at its back. None stays empty in the
    // map: RevokeClassObject erases the entry with its last factory, and FindFactory calls back()
    // without a test because of that.
    std::map<CLSID, std::vector<ComPtr<IClassFactory>>> factories;
};

ClassTable& GetClassTable()
{
    static ClassTable& table = *new ClassTable;
    return table;
}

ComPtr<IClassFactory> FindFactory(REFCLSID classId)
{
    ClassTable& table = GetClassTable();
    const std::lock_guard lock(table.mutex);
    const auto found = table.factories.find(classId);
    // The returned pointer is a copy with its own reference, taken while the lock is held. The
    // factory therefore outlives a revocation that follows at once.
    return found != table.factories.end() ? found->second.back() : nullptr;
}

class ClassFactory final : public ComObject<IClassFactory> {
public:
    explicit ClassFactory(Platform::CreateFunction create)
        : m_create(std::move(create))
    {
    }

    HRESULT CreateInstance(IUnknown* outer, REFIID iid, void** object) override
    {
        if (object == nullptr)
            return E_POINTER;
        *object = nullptr;
        // Callers of a component expect a result code, so no exception may cross this boundary. A
        // _com_error keeps its own code, and only what is neither that nor a lack of memory
        // becomes E_FAIL.
        try {
            return m_create(outer, iid, object);
        } catch (const _com_error& error) {
            return error.Error();
        } catch (const std::bad_alloc&) {
            return E_OUTOFMEMORY;
        } catch (...) {
            return E_FAIL;
        }
    }
    HRESULT LockServer(LONG lock) override
    {
        // Any value but zero adds one lock to the module's count and zero takes one away, so the
        // calls must be paired.
        lock != 0 ? LockModule() : UnlockModule();
        return S_OK;
    }

private:
    const Platform::CreateFunction m_create;
};

// A function that a component server exports. Its library is never unloaded: threads may still run its code.
template <class Function> HRESULT LoadFunction(const _bstr_t& libraryPath, const char* name, Function*& function)
{
    const std::filesystem::path path = Platform::ToFileSystemPath(libraryPath);
    // dlopen searches the library folders for a name without a slash; demanding an absolute path
    // rules that search out.
    if (!path.is_absolute())
        return CO_E_DLLNOTFOUND;
    // RTLD_NOW resolves the library's functions here, so a missing one fails the load and not some
    // later call. RTLD_LOCAL keeps its symbols out of the lookup for other libraries, since
    // servers export functions of the same names.
    void* library = dlopen(path.c_str(), RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE);
    if (library == nullptr)
        return CO_E_DLLNOTFOUND;
    function = reinterpret_cast<Function*>(dlsym(library, name));
    return function != nullptr ? S_OK : CO_E_ERRORINDLL;
}

HRESULT CallRegistration(const _bstr_t& libraryPath, const char* name)
{
    HRESULT (*registration)() = nullptr;
    const HRESULT result = LoadFunction(libraryPath, name, registration);
    return SUCCEEDED(result) ? registration() : result;
}

// The default value of a key; a registry that cannot be read names no classes.
std::optional<_bstr_t> LookUp(const _bstr_t& keyPath)
{
    try {
        return Platform::Registry::GetValue(keyPath, u"");
    } catch (const std::system_error&) {
        return std::nullopt;
    }
}

std::optional<_bstr_t> LookUpClass(REFCLSID classId, const OLECHAR* subkey)
{
    return LookUp(u"CLSID\\" + StringFromGUID(classId) + u"\\" + subkey);
}

HRESULT GetFactory(REFCLSID classId, ComPtr<IClassFactory>& factory)
{
    // The process's own classes come first, so a registered factory takes precedence over a
    // library that the registry names for the same class.
    factory = FindFactory(classId);
    if (factory)
        return S_OK;
    const auto libraryPath = LookUpClass(classId, u"InprocServer32");
    if (!libraryPath)
        return REGDB_E_CLASSNOTREG;
    HRESULT (*getClassObject)(REFCLSID, REFIID, void**) = nullptr;
    const HRESULT result = LoadFunction(*libraryPath, "DllGetClassObject", getClassObject);
    // GetAddress gives the library the empty pointer's own slot; the reference written there
    // belongs to factory and is released with it.
    return SUCCEEDED(result)
        ? getClassObject(classId, IClassFactory::Iid, reinterpret_cast<void**>(factory.GetAddress()))
        : result;
}

}

HRESULT CoCreateInstance(REFCLSID classId, IUnknown* outer, REFIID iid, void** object)
{
    if (object == nullptr)
        return E_POINTER;
    *object = nullptr;
    ComPtr<IClassFactory> factory;
    const HRESULT result = GetFactory(classId, factory);
    return SUCCEEDED(result) ? factory->CreateInstance(outer, iid, object) : result;
}

HRESULT CLSIDFromProgID(const OLECHAR* progId, CLSID* classId)
{
    if (classId == nullptr)
        return E_POINTER;
    *classId = GUID_NULL;
    // The identifier is the default value of the key below the ProgID: for "Some.Device" the key
    // is "Some.Device\CLSID".
    const auto text = LookUp(_bstr_t(progId) + u"\\CLSID");
    return text ? GUIDFromString(*text, classId) : CO_E_CLASSSTRING;
}

HRESULT ProgIDFromCLSID(REFCLSID classId, _bstr_t& progId)
{
    const auto text = LookUpClass(classId, u"ProgID");
    progId = text.value_or(_bstr_t());
    return text ? S_OK : REGDB_E_CLASSNOTREG;
}

_bstr_t StringFromGUID(REFIID guid)
{
    const auto& rest = guid.Data4;
    return FormatText(u"{%08X-%04X-%04X-%02X%02X-%02X%02X%02X%02X%02X%02X}", guid.Data1, guid.Data2, guid.Data3,
        rest[0], rest[1], rest[2], rest[3], rest[4], rest[5], rest[6], rest[7]);
}

HRESULT GUIDFromString(std::u16string_view text, GUID* guid)
{
    if (guid == nullptr)
        return E_POINTER;
    // Braces are removed only as a pair. A text that passes both tests has at least two
    // characters, so the length cannot wrap: "{}" leaves an empty text.
    if (text.starts_with(u'{') && text.ends_with(u'}'))
        text = text.substr(1, text.size() - 2);
    // Reading into a local keeps a half-read identifier from the caller, who gets either the whole
    // one or GUID_NULL.
    GUID read;
    const bool isGuid = ReadGuid(text, read);
    *guid = isGuid ? read : GUID_NULL;
    return isGuid ? S_OK : CO_E_CLASSSTRING;
}

GUID CreateGuid()
{
    thread_local std::random_device random; // its set-up takes longer than all the numbers
    // One 32-bit number fills two fields: 0x12345678 gives 0x5678 for Data2 and 0x1234 for Data3,
    // which the version mark below turns into 0x4234.
    const std::uint32_t middle = random();
    GUID guid { random(), static_cast<std::uint16_t>(middle), static_cast<std::uint16_t>(middle >> 16), {} };
    for (std::uint8_t& byte : guid.Data4)
        byte = static_cast<std::uint8_t>(random());
    // Marked as random, version 4.
    guid.Data3 = static_cast<std::uint16_t>((guid.Data3 & 0x0FFF) | 0x4000);
    // The top two bits become binary 10, the variant mark, and the other six stay random: 0xFF
    // becomes 0xBF and 0x05 becomes 0x85.
    guid.Data4[0] = static_cast<std::uint8_t>((guid.Data4[0] & 0x3F) | 0x80);
    return guid;
}

void Platform::RegisterClassObject(REFCLSID classId, ComPtr<IClassFactory> factory)
{
    ClassTable& table = GetClassTable();
    const std::lock_guard lock(table.mutex);
    // Nothing is compared with earlier entries, so a factory registered twice needs two
    // revocations.
    table.factories[classId].push_back(std::move(factory));
}

void Platform::RevokeClassObject(REFCLSID classId)
{
    // Declared before the lock, it is destroyed after it. The last release may run a destructor
    // that uses this table again, which would deadlock on the mutex.
    ComPtr<IClassFactory> revoked; // let go outside of the lock
    ClassTable& table = GetClassTable();
    const std::lock_guard lock(table.mutex);
    const auto found = table.factories.find(classId);
    if (found == table.factories.end())
        return;
    // The swap leaves null in the vector, so pop_back releases nothing while the lock is held.
    revoked.Swap(found->second.back());
    found->second.pop_back();
    if (found->second.empty())
        table.factories.erase(found);
}

ComPtr<IClassFactory> Platform::MakeClassFactory(CreateFunction create)
{
    return MakeObject<ClassFactory>(std::move(create));
}

HRESULT Platform::RegisterServer(const _bstr_t& libraryPath)
{
    return CallRegistration(libraryPath, "DllRegisterServer");
}

HRESULT Platform::UnregisterServer(const _bstr_t& libraryPath)
{
    return CallRegistration(libraryPath, "DllUnregisterServer");
}
