/*
 * Leads a DTM through its life by COM calls and turns each reply into a bool. Open runs the steps
 * up to the user and stops at the first refusal; communication comes after that and is released
 * before the DTM itself. Where the DTM reports readiness by an event, Hears makes the request and
 * then serves the thread's messages until the frame container has noted the event. Save and Store
 * take the data set out through a memory stream.
 */
#include "Frame/HostedDtm.h"

#include "Frame/Bytes.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Threads/Apartment.h"
#include "Platform/Threads/Waitable.h"
#include "Platform/Xml/Dom.h"

#include <algorithm>

// The condition is tested before the clock, so one that already holds succeeds even with a limit
// of 0. Messages are dispatched in here, so calls from the DTM can run before it returns.
bool ServeUntil(const std::function<bool()>& condition, std::uint32_t milliseconds)
{
    const std::uint32_t start = Platform::GetTickCount();
    while (!condition()) {
        // Unsigned subtraction stays right when the tick count wraps: from 0xFFFFFFF0 to 0x10 it
        // gives 32.
        const std::uint32_t passed = Platform::GetTickCount() - start;
        if (passed >= milliseconds)
            return false;
        // What the condition reads may change on another thread, without a message to this one.
        Platform::WaitForAnyOrMessage({}, std::min(milliseconds - passed, 10U));
        Platform::DispatchWaiting();
    }
    return true;
}

_bstr_t MakeFunctionCall(const _bstr_t& functionId)
{
    return u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml' xmlns:func='x-schema:DTMFunctionsSchema.xml'>"
           u"<FDTFunctionCall func:functionId='"
        + functionId + u"'/></FDT>";
}

CHostedDtm::CHostedDtm(ComPtr<CFrameContainer> frame, const _bstr_t& systemTag)
    : m_frame(std::move(frame))
    , m_systemTag(systemTag)
{
}

bool CHostedDtm::Create(const _bstr_t& progId)
{
    CLSID classId;
    return SUCCEEDED(CLSIDFromProgID(progId.c_str(), &classId)) && SUCCEEDED(CreateComponent(classId, m_dtm));
}

bool CHostedDtm::InitNew() { return SUCCEEDED(As<IPersistStreamInit>()->InitNew()); }
bool CHostedDtm::Load(const ComPtr<IStream>& dataSet)
{
    return SUCCEEDED(As<IPersistStreamInit>()->Load(dataSet.Get()));
}

bool CHostedDtm::SetEnvironment()
{
    return IsAccepted(
        [&](VARIANT_BOOL* answer) { return m_dtm->Environment(m_systemTag.GetBSTR(), m_frame.Get(), answer); });
}

bool CHostedDtm::SetEnvironment2(const _bstr_t& frameVersion)
{
    return IsAccepted([&](VARIANT_BOOL* answer) {
        return As<IDtm2>()->Environment2(m_systemTag.GetBSTR(), m_frame.Get(), frameVersion.GetBSTR(), answer);
    });
}

// Passes the DTM's own description of the type back to it. If the information cannot be read, no
// node is found and the answer is false.
bool CHostedDtm::SetDeviceType()
{
    const IXMLDOMDocument2Ptr information = CreateDomDocument();
    // XPath finds elements of a default namespace only through a prefix, which is bound here.
    information->setProperty(u"SelectionNamespaces", u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'");
    information->loadXML(ReadText([&](BSTR* text) { return As<IDtmInformation>()->GetInformation(text); }));
    const IXMLDOMNodePtr type = information->selectSingleNode(u"//fdt:DtmDeviceType");
    return type && IsAccepted([&](VARIANT_BOOL* answer) { return m_dtm->InitNew(type->xml().GetBSTR(), answer); });
}

bool CHostedDtm::SetUser(const _bstr_t& userLevel)
{
    const _bstr_t user = u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><User userLevel='" + userLevel
        + u"' administrator='0'/></FDT>";
    return IsAccepted([&](VARIANT_BOOL* answer) { return m_dtm->Config(user.GetBSTR(), answer); });
}

bool CHostedDtm::SetCommunication(const ComPtr<IFdtCommunication>& communication)
{
    return IsAccepted([&](VARIANT_BOOL* answer) { return m_dtm->SetCommunication(communication.Get(), answer); });
}

// Two steps: the channel is taken away only after the DTM has accepted the request and reported
// that it needs it no longer.
bool CHostedDtm::ReleaseCommunication()
{
    return Hears(
               [&] {
                   return IsAccepted(
                       [&](VARIANT_BOOL* answer) { return m_dtm->PrepareToReleaseCommunication(answer); });
               },
               "OnPreparedToReleaseCommunication")
        && IsAccepted([&](VARIANT_BOOL* answer) { return m_dtm->ReleaseCommunication(answer); });
}

bool CHostedDtm::Release()
{
    // On a refusal or a timeout m_dtm stays set, so the caller still has the DTM and can try
    // again.
    if (!Hears([&] { return IsAccepted([&](VARIANT_BOOL* answer) { return m_dtm->PrepareToRelease(answer); }); },
            "OnPreparedToRelease"))
        return false;
    m_dtm.Reset();
    return true;
}

bool CHostedDtm::Open(const _bstr_t& progId, const ComPtr<IStream>& dataSet, const _bstr_t& userLevel)
{
    return Create(progId) && (dataSet ? Load(dataSet) : InitNew()) && SetEnvironment() && (dataSet || SetDeviceType())
        && SetUser(userLevel);
}

ComPtr<IStream> CHostedDtm::Save(bool isStored) const
{
    const ComPtr<IStream> dataSet = Platform::CreateMemoryStream();
    // The flag tells the DTM whether to regard its changes as saved.
    if (FAILED(As<IPersistStreamInit>()->Save(dataSet.Get(), isStored)))
        return nullptr;
    // Writing has left the position at the end; a reader needs the start.
    dataSet->Seek(0, EStreamSeek::Set, nullptr);
    return dataSet;
}

// Saves again after storing, this time clearing the mark for changes, and ends when the bytes
// equal those stored last. If A was stored and the second save gives B, B is stored too, and a
// third save giving B ends the loop. A failed save gives false, even if store has run before.
bool CHostedDtm::Store(const std::function<void(const ComPtr<IStream>& dataSet)>& store) const
{
    Bytes stored;
    for (ComPtr<IStream> dataSet = Save(false); dataSet; dataSet = Save(true)) {
        // Another thread may have changed it meanwhile.
        Bytes latest = ReadAll(dataSet);
        if (latest == stored)
            return true;
        // ReadAll has moved the position, and store expects the stream from its start.
        dataSet->Seek(0, EStreamSeek::Set, nullptr);
        store(dataSet);
        stored = std::move(latest);
    }
    return false;
}

bool CHostedDtm::Hears(const std::function<bool()>& request, const std::string& event)
{
    // Compared with the whole entry, so "OnPreparedToRelease SYS" is not mistaken for
    // "OnPreparedToReleaseCommunication SYS".
    const std::string call = event + " " + m_systemTag.ToUtf8();
    // Taken before the request, since the event may arrive while that still runs; older events of
    // the same text do not count. An index outlasts the growth of the vector, an iterator would
    // not.
    const auto heardBefore = static_cast<std::ptrdiff_t>(m_frame->calls.size());
    return request() && ServeUntil([&] {
        return std::find(m_frame->calls.begin() + heardBefore, m_frame->calls.end(), call) != m_frame->calls.end();
    });
}
