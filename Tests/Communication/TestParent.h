/*
 * Plays the parent side of FDT communication for tests: a channel with its own thread and
 * apartment that records the requests made to it and answers them through the events sink from the
 * connect request. Connect, disconnect and transaction calls share one routine, which picks the
 * fault, builds the response XML and delivers it within the call, on demand or by a message to a
 * hidden window. A second class starts the thread, publishes the channel through the GIT and
 * serves messages until told to quit. Apart from the atomic fault, the channel's fields have no
 * lock, so a test should touch them on the parent's thread.
 */
#pragma once

#include "DTM/Foundation/Conversions.h"
#include "DTM/Foundation/GIT.h"
#include "DTM/Foundation/StringUtilities.h"
#include "DTM/Foundation/XMLLoader.h"
#include "DTM/Foundation/XMLUtilities.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Communication.h"
#include "Platform/Threads/Apartment.h"

#include <gtest/gtest.h>

#include <atomic>
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <vector>

enum class EFault {
    None,
    Silent,
    Refuses,
    Fails,
    DeviceError,
    CommunicationError,
    NoReference,
    NoData, // the answer lacks what was asked for
    Malformed,
    Late, // when told to
    Twice,
    AtOnce, // while the request is still being made
    Aborts // the connection, in place of an answer
};

// A parent channel with one device, which answers on the parent's own thread. A fault concerns one kind of request.
class CTestParent final : public ComObject<IFdtCommunication> {
public:
    std::atomic<EFault> fault = EFault::None;
    std::string faultyRequest; // such as "ReadRequest"; the ones below too are set while no request is under way
    // Keys are plain decimal, such as "1/16", and the value goes into the byteArray attribute as
    // it stands. A write request does not change this map.
    std::map<std::string, _bstr_t> memory; // by "slot/index"; everything else reads as its own slot and index
    std::vector<std::string> requests;
    _bstr_t version; // empty: the parent knows FDT 1.2 only
    ComPtr<IFdtCommunicationEvents> events;
    // The angle brackets make the client unescape the reference when it connects and escape it
    // again in its requests.
    _bstr_t reference = u"connection <1>";

    CTestParent()
        : m_window(Platform::CreateHiddenWindow([this](const Platform::Message&) {
            // Post adds one entry for each message, so there is one to take here. It leaves the
            // queue before it runs, since the work may lead to further requests that queue answers
            // of their own.
            const auto work = std::move(m_work.front());
            m_work.pop_front();
            work();
            return 0;
        }))
    {
    }
    ~CTestParent() override { Platform::DestroyHiddenWindow(m_window); }

    void SendLateAnswers()
    {
        // The list is emptied first: a new late answer that arises during the loop waits for the
        // next call instead of changing the vector being walked.
        for (const auto& answer : std::exchange(m_late, {}))
            answer();
    }

    HRESULT Abort(BSTR) override
    {
        requests.push_back("Abort");
        return S_OK;
    }
    HRESULT ConnectRequest(IFdtCommunicationEvents* sink, BSTR id, BSTR, BSTR request, VARIANT_BOOL* result) override
    {
        // The sink has to be in place before Take, which with AtOnce already answers through it.
        events = sink;
        return Take("ConnectRequest", id, request, result);
    }
    HRESULT DisconnectRequest(BSTR id, BSTR request, VARIANT_BOOL* result) override
    {
        return Take("DisconnectRequest", id, request, result);
    }
    HRESULT TransactionRequest(BSTR id, BSTR request, VARIANT_BOOL* result) override
    {
        const bool isRead = CStringUtilities::Contains(_bstr_t::FromBstr(request), u"<ReadRequest");
        return Take(isRead ? "ReadRequest" : "WriteRequest", id, request, result);
    }
    HRESULT GetSupportedProtocols(BSTR* protocols) override
    {
        *protocols = _bstr_t(u"<FDT/>").Copy();
        return S_OK;
    }
    HRESULT SequenceBegin(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceStart(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceEnd(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }

private:
    // Records the request, then decides between no answer and an answer by one of several routes.
    // The HRESULT and the out value tell the caller whether the request was accepted; the answer
    // itself comes through the sink.
    HRESULT Take(const std::string& kind, BSTR id, BSTR request, VARIANT_BOOL* result)
    {
        requests.push_back(kind);
        // The fault hits one kind of request: with faultyRequest "ReadRequest", connecting and
        // writing still work as usual.
        const EFault now = kind == faultyRequest ? fault.load() : EFault::None;
        *result = now == EFault::Refuses ? 1 : VARIANT_TRUE; // not even 1 is a yes
        // The out value is already VARIANT_TRUE here, so a caller must look at the HRESULT first.
        if (now == EFault::Fails)
            return E_FAIL;
        // Both end without an answer. Silent has accepted the request, so the caller is left
        // waiting.
        if (now == EFault::Refuses || now == EFault::Silent)
            return S_OK;
        // The letter case of an identifier does not matter.
        const _bstr_t invokeId = CStringUtilities::ToUpper(_bstr_t::FromBstr(id));
        // The response is built now and captured as a copy, because the caller's strings need not
        // outlive the call. The sink, by contrast, is looked up when the answer is sent.
        const auto answer = [this, kind, invokeId, response = MakeResponse(kind, request, now)] {
            if (kind == "DisconnectRequest")
                events->OnDisconnectResponse(invokeId.GetBSTR(), response.GetBSTR());
            else if (kind != "ConnectRequest")
                events->OnTransactionResponse(invokeId.GetBSTR(), response.GetBSTR());
            else if (version.empty())
                events->OnConnectResponse(invokeId.GetBSTR(), response.GetBSTR());
            else
                ComPtr<IFdtCommunicationEvents2>(events)->OnConnectResponse2(
                    invokeId.GetBSTR(), version.GetBSTR(), response.GetBSTR());
        };
        if (now == EFault::AtOnce)
            answer();
        else if (now == EFault::Late)
            m_late.push_back(answer);
        else if (now == EFault::Aborts)
            Post([this] { events->OnAbort(reference.GetBSTR()); });
        else
            Post(answer);
        // The last branch above has posted the first copy; this one carries the same identifier.
        if (now == EFault::Twice)
            Post(answer);
        return S_OK;
    }

    _bstr_t MakeResponse(const std::string& kind, BSTR request, EFault now)
    {
        if (now == EFault::Malformed)
            return u"<FDT";
        // A device error shows in the errorCode attribute, while a communication error leaves that
        // at 00 and adds an element before the Response.
        const OLECHAR* const errorCode = now == EFault::DeviceError ? u"0A" : u"00";
        const _bstr_t error = now == EFault::CommunicationError
            ? u"<f:CommunicationError xmlns:f='x-schema:FDTDataTypesSchema.xml' communicationError='timeout'/>"
            : u"";
        _bstr_t answer;
        // A bare < is not allowed in an attribute value, so "connection <1>" is sent as
        // "connection &lt;1>". Nothing else is escaped, so a test's reference must not contain &
        // or an apostrophe.
        if (kind == "ConnectRequest" && now != EFault::NoReference)
            answer = u"communicationReference='" + CStringUtilities::Replace(reference, u"<", u"&lt;") + u"'";
        else if (kind == "ConnectRequest")
            answer = u"communicationReference='00000000-0000-0000-0000-000000000000'";
        else if (kind == "ReadRequest" && now != EFault::NoData)
            answer = u"byteArray='" + Read(request) + u"'";
        return u"<FDT>" + error + u"<Response errorCode='" + errorCode + u"' " + answer + u"/></FDT>";
    }

    _bstr_t Read(BSTR request)
    {
        const IXMLDOMDocument2Ptr document
            = GetXMLLoader().LoadFromString(_bstr_t::FromBstr(request), false, GetNullNamespaceManager());
        // Fails the running test if the client does not bring back the very reference it was
        // given, after XML unescaping.
        EXPECT_EQ(reference, CXMLUtilities::GetNodeValue(document, u"//@communicationReference"));
        const std::uint8_t address[] = { CConversions::ToByte(CXMLUtilities::GetNodeValue(document, u"//@slot")),
            CConversions::ToByte(CXMLUtilities::GetNodeValue(document, u"//@index")) };
        // Slot 1 and index 16 look for "1/16"; without an entry the answer is those two bytes in
        // hex, so a test can tell which address was read.
        const auto found = memory.find(std::to_string(address[0]) + "/" + std::to_string(address[1]));
        return found != memory.end() ? found->second : CConversions::ToHexString(address, 2);
    }

    void Post(std::function<void()> work)
    {
        // The work must be queued before the message is posted, as the window's handler takes the
        // front entry without checking for an empty queue.
        m_work.push_back(std::move(work));
        Platform::PostWindowMessage(m_window, Platform::MessageApplication, 0, 0);
    }

    const Platform::WindowId m_window;
    std::deque<std::function<void()>> m_work;
    std::vector<std::function<void()>> m_late;
};

// The parent's thread. It lets go of the events sink at the end.
class CParentThread {
public:
    CParentThread()
    {
        // The constructor returns once the interface is registered, so GetInterface can be used
        // straight away. The wait also keeps this local event alive until the thread has set it.
        Platform::Event isReady(Platform::EReset::Manual);
        m_thread = Platform::Thread::Start([this, &isReady]() -> std::uint32_t {
            CoInitialize();
            // Created on this thread so that the hidden window belongs to it and its messages
            // arrive in the loop below.
            m_parent = MakeObject<CTestParent>();
            m_apartment = Platform::GetCurrentApartment();
            m_cookie = GetGIT().RegisterInterface(ComPtr<IFdtCommunication>(m_parent));
            isReady.Set();
            Platform::Message message;
            while (Platform::GetMessage(message))
                Platform::DispatchMessage(message);
            // The registration and the last reference go before CoUninitialize, because the parent
            // still holds the sink, a COM pointer.
            GetGIT().RevokeInterface(m_cookie);
            m_parent.Reset();
            CoUninitialize();
            return 0;
        });
        Platform::WaitForOne(isReady, Platform::Infinite);
    }
    ~CParentThread()
    {
        Platform::PostThreadMessage(m_thread->GetId(), Platform::MessageQuit, 0, 0);
        Platform::Waitable* const threads[] = { m_thread.get() };
        // Calls are served during the wait, since the parent may release a sink that lives in this
        // thread's apartment; a plain wait could then block both threads.
        Platform::WaitAndServeCalls(threads, Platform::Infinite);
    }

    ComPtr<IFdtCommunication> GetInterface() const { return GetGIT().GetInterface<IFdtCommunication>(m_cookie); }
    // On the parent's thread.
    void Run(const std::function<void(CTestParent&)>& work)
    {
        // The work runs where the parent lives, so it may use the fields that have no lock.
        Platform::CallInApartment(m_apartment, [&] {
            work(*m_parent);
            return S_OK;
        });
    }

private:
    ComPtr<CTestParent> m_parent;
    std::shared_ptr<Platform::Apartment> m_apartment;
    std::uint32_t m_cookie = 0;
    std::unique_ptr<Platform::Thread> m_thread;
};
