/*
 * Lets a thread use an object that lives on another one. ExportInterface turns a pointer into the
 * identity of an ObjectProxy, and ImportInterface turns that into what the receiving thread may
 * use. A call of a proxy goes through Forward or its hand-written counterpart, which has the
 * apartment run it on the object's thread and carries interface pointers over. The apartment's map
 * of proxies has no lock here, so Find, Disconnect and DisconnectProxies belong on the object's
 * thread. When the last reference to a proxy goes, Release posts Disconnect to that thread, and
 * only there is the object itself released.
 */
#include "Platform/Threads/Proxies.h"

#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Communication.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Fdt/Frame.h"
#include "Platform/Threads/ApartmentCalls.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <type_traits>
#include <utility>

namespace Platform {

namespace {

// A list of dual interfaces that one object has.
template <class... Interfaces> class ProxyOf : public ComDetail::Part<Interfaces>... {
protected:
    // The order is that of the template's list, so one index serves this array, GetInterface and
    // the proxy's m_objects.
    static constexpr std::array Iids { Interfaces::Iid... };
    // An unknown identifier gives Iids.size(), one past the last valid index; QueryInterface tests
    // for that before it uses the index.
    static std::size_t IndexOf(REFIID iid) { return std::ranges::find(Iids, iid) - Iids.begin(); }

    // Each base of a proxy has an address of its own. The cast to the very interface must come
    // before the pointer becomes a void*, or the caller would get the wrong method table. The
    // index must be below the number of interfaces.
    void* GetInterface(std::size_t index)
    {
        return std::array<void*, sizeof...(Interfaces)> { static_cast<Interfaces*>(this)... }[index];
    }
};

// Two interfaces have a method of the same form, which a proxy must tell apart.
struct DtmEvents : IDtmEvents {
    // Were both bases inherited as they are, one OnScanResponse in the proxy would override the
    // two methods, and it could not know which interface was called. Each base therefore closes
    // its own and passes it on under a different name.
    HRESULT OnScanResponse(BSTR id, BSTR response) final { return OnTopologyScan(id, response); }
    virtual HRESULT OnTopologyScan(BSTR id, BSTR response) = 0;
};
struct ScanEvents : IFdtScanEvents {
    HRESULT OnScanResponse(BSTR id, BSTR response) final { return OnScan(id, response); }
    virtual HRESULT OnScan(BSTR id, BSTR response) = 0;
};

// An argument leaves the calling thread, and arrives on the object's. An interface is carried over; everything else is
// borrowed, for the caller waits.
template <class Argument> Argument Depart(Argument argument, HRESULT&) { return argument; }

// Chosen over the general template for a pointer to anything derived from IUnknown. The result is
// shared by all arguments of a call: after a first failure the later ones are not exported, and
// the failure is kept.
template <std::derived_from<IUnknown> Interface> ComPtr<IUnknown> Depart(Interface* object, HRESULT& result)
{
    ComPtr<IUnknown> exported;
    if (SUCCEEDED(result))
        result = ExportInterface(object, Interface::Iid, exported);
    return exported;
}

// Wraps a parameter for the length of one call. The conversion lets it be passed where the method
// expects the plain type.
template <class Argument> struct Arrived {
    Argument argument;
    operator Argument() const { return argument; }
};

// Built on the object's thread as a temporary of the call expression. The imported reference thus
// lasts until the method has returned, and is given back on the same thread that took it.
template <std::derived_from<IUnknown> Interface> struct Arrived<Interface*> {
    ComPtr<Interface> object;

    explicit Arrived(const ComPtr<IUnknown>& exported)
    {
        ImportInterface(exported.Get(), Interface::Iid, reinterpret_cast<void**>(object.GetAddress()));
    }
    operator Interface*() const { return object.Get(); }
};

}

// The object's references are counted on its own thread alone. It is asked for its interfaces once, when it is first
// handed out.
class ObjectProxy final : public ProxyOf<IFdtContainer, IFdtTopology, IFdtActiveX, IFdtDialog, IFdtExplorer, DtmEvents,
                              ScanEvents, IDtmEvents2, IDtmAuditTrailEvents, IFdtCommunication, IFdtCommunicationEvents,
                              IFdtCommunicationEvents2, IDtmActiveXControl, IUpdateUI> {
public:
    // No object answers it: tells a proxy from an object.
    static constexpr GUID Iid = "e6a5c633-f8cf-4b72-a938-39959c80f10e"_guid;

    // Null when the object is no proxy; otherwise the result holds a reference of its own.
    static ComPtr<ObjectProxy> FromInterface(IUnknown* object);
    // The proxy of an object of the calling thread, made when it has none.
    static ComPtr<ObjectProxy> Find(const std::shared_ptr<Apartment>& apartment, IUnknown* identity);

    // The interface as the calling thread is to have it.
    HRESULT Import(REFIID iid, void** object);
    // On the object's thread: lets go of it.
    void Disconnect();

    HRESULT QueryInterface(REFIID iid, void** object) override;
    ULONG AddRef() override { return ++m_references; }
    ULONG Release() override;

    // clang-format off
    HRESULT SaveRequest(BSTR tag, VARIANT_BOOL* result) override { return Forward(&IFdtContainer::SaveRequest, tag, result); }
    HRESULT LockDataSet(BSTR tag, VARIANT_BOOL* result) override { return Forward(&IFdtContainer::LockDataSet, tag, result); }
    HRESULT UnlockDataSet(BSTR tag, VARIANT_BOOL* result) override { return Forward(&IFdtContainer::UnlockDataSet, tag, result); }
    HRESULT GetXMLSchemaPath(BSTR* path) override { return Forward(&IFdtContainer::GetXMLSchemaPath, path); }

    HRESULT GetParentNodes(BSTR tag, BSTR* parents) override { return Forward(&IFdtTopology::GetParentNodes, tag, parents); }
    HRESULT GetChildNodes(BSTR tag, BSTR path, BSTR* children) override { return Forward(&IFdtTopology::GetChildNodes, tag, path, children); }
    HRESULT CreateChild(BSTR deviceType, BSTR path, BSTR* tag) override { return Forward(&IFdtTopology::CreateChild, deviceType, path, tag); }
    HRESULT DeleteChild(BSTR tag, BSTR path, VARIANT_BOOL* result) override { return Forward(&IFdtTopology::DeleteChild, tag, path, result); }
    // Not forwarded like the rest: Forward treats an IUnknown** as a plain borrowed address, so
    // the object's own pointer would reach the calling thread without a proxy.
    HRESULT GetDtmForSystemTag(BSTR tag, IUnknown** dtm) override;
    HRESULT GetDtmInfoList(BSTR* list) override { return Forward(&IFdtTopology::GetDtmInfoList, list); }
    HRESULT MoveChild(BSTR tag, BSTR from, BSTR to, VARIANT_BOOL* result) override { return Forward(&IFdtTopology::MoveChild, tag, from, to, result); }
    HRESULT ReleaseDtmForSystemTag(BSTR tag, VARIANT_BOOL* result) override { return Forward(&IFdtTopology::ReleaseDtmForSystemTag, tag, result); }

    HRESULT OpenActiveXControlRequest(BSTR tag, BSTR call, VARIANT_BOOL* result) override { return Forward(&IFdtActiveX::OpenActiveXControlRequest, tag, call, result); }
    HRESULT CloseActiveXControlRequest(BSTR id, VARIANT_BOOL* result) override { return Forward(&IFdtActiveX::CloseActiveXControlRequest, id, result); }

    HRESULT UserDialog(BSTR tag, BSTR message, BSTR* answer) override { return Forward(&IFdtDialog::UserDialog, tag, message, answer); }

    HRESULT OnParameterChanged(BSTR tag, BSTR parameter) override { return Forward(&IDtmEvents::OnParameterChanged, tag, parameter); }
    HRESULT OnErrorMessage(BSTR tag, BSTR message) override { return Forward(&IDtmEvents::OnErrorMessage, tag, message); }
    HRESULT OnProgress(BSTR tag, BSTR title, std::int16_t percent, VARIANT_BOOL show) override { return Forward(&IDtmEvents::OnProgress, tag, title, percent, show); }
    HRESULT OnUploadFinished(BSTR id, VARIANT_BOOL success) override { return Forward(&IDtmEvents::OnUploadFinished, id, success); }
    HRESULT OnDownloadFinished(BSTR id, VARIANT_BOOL success) override { return Forward(&IDtmEvents::OnDownloadFinished, id, success); }
    HRESULT OnApplicationClosed(BSTR id) override { return Forward(&IDtmEvents::OnApplicationClosed, id); }
    HRESULT OnFunctionChanged(BSTR tag) override { return Forward(&IDtmEvents::OnFunctionChanged, tag); }
    HRESULT OnChannelFunctionChanged(BSTR tag, BSTR path) override { return Forward(&IDtmEvents::OnChannelFunctionChanged, tag, path); }
    HRESULT OnPrint(BSTR tag, BSTR call) override { return Forward(&IDtmEvents::OnPrint, tag, call); }
    HRESULT OnNavigation(BSTR tag) override { return Forward(&IDtmEvents::OnNavigation, tag); }
    HRESULT OnOnlineStateChanged(BSTR tag, VARIANT_BOOL isOnline) override { return Forward(&IDtmEvents::OnOnlineStateChanged, tag, isOnline); }
    HRESULT OnPreparedToRelease(BSTR tag) override { return Forward(&IDtmEvents::OnPreparedToRelease, tag); }
    HRESULT OnPreparedToReleaseCommunication(BSTR tag) override { return Forward(&IDtmEvents::OnPreparedToReleaseCommunication, tag); }
    HRESULT OnInvokedFunctionFinished(BSTR id, VARIANT_BOOL success) override { return Forward(&IDtmEvents::OnInvokedFunctionFinished, id, success); }
    // Only the proxy knows the method by this name; the object is called through OnScanResponse
    // again.
    HRESULT OnTopologyScan(BSTR id, BSTR response) override { return Forward(&IDtmEvents::OnScanResponse, id, response); }
    HRESULT OnScan(BSTR id, BSTR response) override { return Forward(&IFdtScanEvents::OnScanResponse, id, response); }

    HRESULT ExplorerCall1(BSTR first, BSTR second) override { return Forward(&IFdtExplorer::ExplorerCall1, first, second); }
    HRESULT ExplorerCall2(BSTR first, BSTR second) override { return Forward(&IFdtExplorer::ExplorerCall2, first, second); }
    HRESULT ExplorerCall3(BSTR first, BSTR second) override { return Forward(&IFdtExplorer::ExplorerCall3, first, second); }
    HRESULT ExplorerCall4(BSTR first, BSTR second) override { return Forward(&IFdtExplorer::ExplorerCall4, first, second); }

    HRESULT OnStateChanged(BSTR tag, BSTR transition) override { return Forward(&IDtmEvents2::OnStateChanged, tag, transition); }

    HRESULT OnStartTransaction(BSTR tag, VARIANT_BOOL* result) override { return Forward(&IDtmAuditTrailEvents::OnStartTransaction, tag, result); }
    HRESULT OnAuditTrailEvent(BSTR tag, BSTR event) override { return Forward(&IDtmAuditTrailEvents::OnAuditTrailEvent, tag, event); }
    HRESULT OnEndTransaction(BSTR tag, VARIANT_BOOL* result) override { return Forward(&IDtmAuditTrailEvents::OnEndTransaction, tag, result); }

    HRESULT Abort(BSTR reference) override { return Forward(&IFdtCommunication::Abort, reference); }
    // The events pointer is exported on the calling thread, so the object gets something it can
    // call from its own thread, and its answers run on the caller's.
    HRESULT ConnectRequest(IFdtCommunicationEvents* events, BSTR id, BSTR protocolId, BSTR request, VARIANT_BOOL* result) override { return Forward(&IFdtCommunication::ConnectRequest, events, id, protocolId, request, result); }
    HRESULT DisconnectRequest(BSTR id, BSTR request, VARIANT_BOOL* result) override { return Forward(&IFdtCommunication::DisconnectRequest, id, request, result); }
    HRESULT TransactionRequest(BSTR id, BSTR request, VARIANT_BOOL* result) override { return Forward(&IFdtCommunication::TransactionRequest, id, request, result); }
    HRESULT GetSupportedProtocols(BSTR* protocols) override { return Forward(&IFdtCommunication::GetSupportedProtocols, protocols); }
    HRESULT SequenceBegin(BSTR sequence, VARIANT_BOOL* result) override { return Forward(&IFdtCommunication::SequenceBegin, sequence, result); }
    HRESULT SequenceStart(BSTR reference, VARIANT_BOOL* result) override { return Forward(&IFdtCommunication::SequenceStart, reference, result); }
    HRESULT SequenceEnd(BSTR reference, VARIANT_BOOL* result) override { return Forward(&IFdtCommunication::SequenceEnd, reference, result); }

    HRESULT OnAbort(BSTR reference) override { return Forward(&IFdtCommunicationEvents::OnAbort, reference); }
    HRESULT OnConnectResponse(BSTR id, BSTR response) override { return Forward(&IFdtCommunicationEvents::OnConnectResponse, id, response); }
    HRESULT OnDisconnectResponse(BSTR id, BSTR response) override { return Forward(&IFdtCommunicationEvents::OnDisconnectResponse, id, response); }
    HRESULT OnTransactionResponse(BSTR id, BSTR response) override { return Forward(&IFdtCommunicationEvents::OnTransactionResponse, id, response); }

    HRESULT OnConnectResponse2(BSTR id, BSTR information, BSTR response) override { return Forward(&IFdtCommunicationEvents2::OnConnectResponse2, id, information, response); }

    HRESULT Init(BSTR id, IDispatch* dtm, BSTR call, VARIANT_BOOL* result) override { return Forward(&IDtmActiveXControl::Init, id, dtm, call, result); }
    HRESULT PrepareToRelease(VARIANT_BOOL* result) override { return Forward(&IDtmActiveXControl::PrepareToRelease, result); }

    HRESULT UpdateUI(LONG kind, VARIANT data) override { return Forward(&IUpdateUI::UpdateUI, kind, data); }

    // clang-format on

private:
    ObjectProxy(std::shared_ptr<Apartment> apartment, IUnknown* identity);

    // On the object's thread; null once it has been let go.
    template <class Interface> Interface* GetObject() const
    {
        // Disconnect leaves the pointers in m_objects as they were, so m_identity is what tells
        // whether they may still be used. An interface that the object lacks gives null as well.
        return m_identity != nullptr ? static_cast<Interface*>(m_objects[IndexOf(Interface::Iid)]) : nullptr;
    }
    // Not when the last reference is gone: the object is being let go then.
    bool TryAddRef();

    // The types come from the method pointer alone; type_identity_t keeps the arguments out of the
    // deduction. For ConnectRequest the first parameter is an interface and departs as a
    // ComPtr<IUnknown>, while the three strings and the result's address depart as they are. On
    // the other side each is wrapped in Arrived of its original type.
    template <class Interface, class... Parameters>
    HRESULT Forward(HRESULT (Interface::*method)(Parameters...), std::type_identity_t<Parameters>... arguments)
    {
        HRESULT departure = S_OK;
        // The captures are initialised here, on the calling thread, which is where an export has
        // to happen. They live until Forward returns and so keep the exported proxies alive during
        // the call.
        const auto call = [&, ... departed = Depart(arguments, departure)] {
            Interface* object = GetObject<Interface>();
            return object != nullptr ? (object->*method)(Arrived<Parameters>(departed)...) : RPC_E_DISCONNECTED;
        };
        // The departure is looked at first: with an argument that could not be exported, the
        // object is not called at all.
        return FAILED(departure) ? departure : m_apartment->Call(call);
    }

    // The apartment's map holds the proxy and the proxy holds the apartment. Disconnect breaks
    // this circle by removing the entry.
    const std::shared_ptr<Apartment> m_apartment;
    IUnknown* m_identity; // on the object's thread only
    // Each pointer that is not null owns a reference, which Disconnect gives back. As the array
    // does not change after construction, QueryInterface may test it on any thread.
    std::array<IUnknown*, Iids.size()> m_objects {}; // null: the object lacks the interface; set once
    // The first reference is the one that Find attaches to its result.
    std::atomic<ULONG> m_references { 1 };
    std::shared_ptr<ObjectProxy> m_self; // as long as there are references
};

// Must run on the object's thread, because it calls the object. The references taken here are the
// only ones the proxy ever has on it, however many threads use the proxy.
ObjectProxy::ObjectProxy(std::shared_ptr<Apartment> apartment, IUnknown* identity)
    : m_apartment(std::move(apartment))
    , m_identity(identity)
{
    m_identity->AddRef();
    for (std::size_t i = 0; i < Iids.size(); ++i) {
        void* object = nullptr;
        if (SUCCEEDED(identity->QueryInterface(Iids[i], &object)))
            m_objects[i] = static_cast<IUnknown*>(object);
    }
}

ComPtr<ObjectProxy> ObjectProxy::FromInterface(IUnknown* object)
{
    void* proxy = nullptr;
    return SUCCEEDED(object->QueryInterface(Iid, &proxy))
        ? ComPtr<ObjectProxy>::Attach(static_cast<ObjectProxy*>(proxy))
        : nullptr;
}

// Returns the known proxy with one more reference, or makes a new one. A known proxy can be at
// zero already, with its Disconnect still waiting to run; it must not be revived, so a second one
// takes its place in the map.
ComPtr<ObjectProxy> ObjectProxy::Find(const std::shared_ptr<Apartment>& apartment, IUnknown* identity)
{
    const auto known = apartment->proxies.find(identity);
    if (known != apartment->proxies.end() && known->second->TryAddRef())
        return ComPtr<ObjectProxy>::Attach(known->second.get());
    const std::shared_ptr<ObjectProxy> proxy(new ObjectProxy(apartment, identity));
    // Replacing the entry does not destroy the old proxy: its m_self or the posted errand still
    // holds it. Its Disconnect will find another proxy here and leave the entry alone.
    apartment->proxies.insert_or_assign(identity, proxy);
    // Makes the proxy own itself, so that it lives as long as its COM references even though those
    // are plain numbers.
    proxy->m_self = proxy;
    return ComPtr<ObjectProxy>::Attach(proxy.get());
}

// Adds one only to a count that is not zero. With 2 references the exchange stores 3 and the local
// value stays 2, so the answer is true. If another thread brings the count to 0 in between, the
// exchange fails and loads that 0, which ends the loop with false.
bool ObjectProxy::TryAddRef()
{
    ULONG references = m_references;
    while (references != 0 && !m_references.compare_exchange_weak(references, references + 1)) { }
    return references != 0;
}

ULONG ObjectProxy::Release()
{
    // The count is kept in a local, since the errand may run and destroy the proxy before this
    // method returns.
    const ULONG left = --m_references;
    // Moving m_self into the errand keeps the proxy alive until Disconnect is through, and lets it
    // go afterwards.
    if (left == 0)
        m_apartment->Post([self = std::exchange(m_self, nullptr)] { self->Disconnect(); });
    return left;
}

// Reached from the last Release and from DisconnectProxies, possibly both for one proxy; the
// second finds no identity and does nothing. The caller must hold a shared pointer, because
// erasing the entry may drop the map's, which can be the last one.
void ObjectProxy::Disconnect()
{
    // Cleared before anything is released: a call that comes in while the object cleans up then
    // gets RPC_E_DISCONNECTED.
    IUnknown* identity = std::exchange(m_identity, nullptr);
    if (identity == nullptr)
        return;
    const auto entry = m_apartment->proxies.find(identity);
    // The entry may belong to a newer proxy of the same object, which has to stay.
    if (entry != m_apartment->proxies.end() && entry->second.get() == this)
        m_apartment->proxies.erase(entry);
    for (IUnknown* object : m_objects) {
        if (object != nullptr)
            object->Release();
    }
    identity->Release();
}

// Answered on the calling thread without asking the object, from what the constructor found out.
HRESULT ObjectProxy::QueryInterface(REFIID iid, void** object)
{
    if (object == nullptr)
        return E_POINTER;
    *object = nullptr;
    // IUnknown and IDispatch both lead to the first interface, whatever the object has. One proxy
    // thus gives one address for IUnknown each time, which comparing identities relies on.
    const std::size_t index = IndexOf(iid);
    if (iid == Iid)
        *object = this;
    else if (iid == IUnknown::Iid || iid == IDispatch::Iid) // whatever crosses threads is dual
        *object = GetInterface(0);
    else if (index < Iids.size() && m_objects[index] != nullptr)
        *object = GetInterface(index);
    else
        return E_NOINTERFACE;
    AddRef();
    return S_OK;
}

// On the object's own thread the pointer leads straight to the object, so its calls take no
// detour. The thread is compared first, because m_identity may be read only there.
HRESULT ObjectProxy::Import(REFIID iid, void** object)
{
    if (Apartment::GetCurrent() == m_apartment.get() && m_identity != nullptr)
        return m_identity->QueryInterface(iid, object);
    return m_apartment->HasEnded() ? RPC_E_SERVER_DIED : QueryInterface(iid, object);
}

// The one interface that comes back.
HRESULT ObjectProxy::GetDtmForSystemTag(BSTR tag, IUnknown** dtm)
{
    if (dtm == nullptr)
        return E_POINTER;
    *dtm = nullptr;
    ComPtr<IUnknown> exported;
    // The object's answer is held and exported inside the call, on its own thread. Only the
    // exported pointer crosses, and the plain one is released before the call ends.
    const HRESULT result = m_apartment->Call([&] {
        IFdtTopology* topology = GetObject<IFdtTopology>();
        ComPtr<IUnknown> found;
        const HRESULT answer
            = topology != nullptr ? topology->GetDtmForSystemTag(tag, found.GetAddress()) : RPC_E_DISCONNECTED;
        return FAILED(answer) ? answer : ExportInterface(found.Get(), IUnknown::Iid, exported);
    });
    // A success without an object goes back unchanged, and dtm stays null.
    return FAILED(result) || !exported ? result
                                       : ImportInterface(exported.Get(), IUnknown::Iid, reinterpret_cast<void**>(dtm));
}

HRESULT ExportInterface(IUnknown* object, REFIID iid, ComPtr<IUnknown>& exported)
{
    exported.Reset();
    if (object == nullptr)
        return S_OK;
    // Only a test: an object without the interface is refused here, on the sending side. What is
    // exported is the identity.
    ComPtr<IUnknown> offered;
    HRESULT result = object->QueryInterface(iid, reinterpret_cast<void**>(offered.GetAddress()));
    if (FAILED(result))
        return result;
    ComPtr<IUnknown> identity;
    result = object->QueryInterface(IUnknown::Iid, reinterpret_cast<void**>(identity.GetAddress()));
    // A proxy is passed on as it is. It leads to the object's thread already, and a proxy of a
    // proxy would send each call through this thread too.
    if (FAILED(result) || ObjectProxy::FromInterface(object)) {
        exported = identity;
        return result;
    }
    // A thread without an apartment has nowhere to run the calls that would come back to the
    // object.
    const std::shared_ptr<Apartment> apartment = GetCurrentApartment();
    if (!apartment)
        return CO_E_NOTINITIALIZED;
    // The reference from Find lasts until the end of this statement, by which time the exported
    // one is counted.
    return ObjectProxy::Find(apartment, identity.Get())
        ->QueryInterface(IUnknown::Iid, reinterpret_cast<void**>(exported.GetAddress()));
}

HRESULT ImportInterface(IUnknown* exported, REFIID iid, void** object)
{
    *object = nullptr;
    // Anything but null must come from ExportInterface: FromInterface gives null for an object
    // that is no proxy, and the result is used without a test.
    return exported != nullptr ? ObjectProxy::FromInterface(exported)->Import(iid, object) : S_OK;
}

void DisconnectProxies(Apartment& apartment)
{
    // Starts from the beginning each time, because an object that is released may run code that
    // adds or removes other proxies.
    while (!apartment.proxies.empty()) {
        // Keeps the proxy alive while Disconnect erases the map's entry.
        const std::shared_ptr<ObjectProxy> proxy = apartment.proxies.begin()->second;
        proxy->Disconnect();
    }
}
}
