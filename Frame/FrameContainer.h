/*
 * Records what DTMs ask of their frame and replies with what its public fields hold. Most
 * interface methods pass their arguments to Note, or to Answer, which also fills an out value.
 * Both turn the call into text, append it to calls, run onCall, and read result, answer or text
 * after that, so a handler can still change the reply to the call it runs in. The fields have no
 * lock and belong to the thread that made the object.
 */
#pragma once

#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Frame.h"

#include <functional>
#include <set>
#include <string>
#include <utility>
#include <vector>

// What the frame shows its DTMs of itself. It writes down their calls in their order, as "OnProgress SYS|Upload|50|-1",
// and answers them as it is told. Calls from other threads arrive on the thread that made it.
class CFrameContainer final : public ComObject<IFdtContainer, IDtmEvents, IDtmEvents2, IFdtScanEvents,
                                  IDtmAuditTrailEvents, IFdtActiveX, IFdtDialog, IFdtTopology, IFdtExplorer> {
public:
    // Grows until TakeCalls empties it. CHostedDtm searches it for the events that it waits for.
    std::vector<std::string> calls;
    // What noted calls return. A failure code here does not keep answer or text from being filled
    // in.
    HRESULT result = S_OK;
    VARIANT_BOOL answer = VARIANT_TRUE;
    _bstr_t text; // the answer of calls for one
    _bstr_t schemaPath;
    ComPtr<IUnknown> dtm; // the only other one in the project
    // COM expects an object to offer the same interfaces all its life, so fill this before a DTM
    // gets the frame.
    std::set<GUID> missing; // interfaces that this frame lacks
    // Runs inside each call, before it is answered: may choose the answer, take its time, or call the DTM.
    std::function<void(const std::string& call)> onCall;

    // Must not run while CHostedDtm waits for an event, for instance from onCall during a release:
    // the wait remembers a position in calls, which would then lie beyond the end of the emptied
    // list.
    std::vector<std::string> TakeCalls() { return std::exchange(calls, {}); }

    // clang-format off
    HRESULT SaveRequest(BSTR tag, VARIANT_BOOL* out) override { return Answer(out, "SaveRequest", tag); }
    // No lock is kept here: with the default answer, two requests in a row for the same tag are
    // both granted.
    HRESULT LockDataSet(BSTR tag, VARIANT_BOOL* out) override { return Answer(out, "LockDataSet", tag); }
    HRESULT UnlockDataSet(BSTR tag, VARIANT_BOOL* out) override { return Answer(out, "UnlockDataSet", tag); }
    // Neither noted nor shown to onCall, and result has no say in it.
    HRESULT GetXMLSchemaPath(BSTR* path) override { *path = schemaPath.Copy(); return S_OK; }

    HRESULT OnParameterChanged(BSTR tag, BSTR parameter) override { return Note("OnParameterChanged", tag, parameter); }
    HRESULT OnErrorMessage(BSTR tag, BSTR message) override { return Note("OnErrorMessage", tag, message); }
    // A VARIANT_BOOL is a 16-bit integer, so percent and show go through the same ToText: 50 and
    // VARIANT_TRUE give "50|-1".
    HRESULT OnProgress(BSTR tag, BSTR title, std::int16_t percent, VARIANT_BOOL show) override { return Note("OnProgress", tag, title, percent, show); }
    HRESULT OnUploadFinished(BSTR id, VARIANT_BOOL success) override { return Note("OnUploadFinished", id, success); }
    HRESULT OnDownloadFinished(BSTR id, VARIANT_BOOL success) override { return Note("OnDownloadFinished", id, success); }
    HRESULT OnApplicationClosed(BSTR id) override { return Note("OnApplicationClosed", id); }
    HRESULT OnFunctionChanged(BSTR tag) override { return Note("OnFunctionChanged", tag); }
    HRESULT OnChannelFunctionChanged(BSTR tag, BSTR path) override { return Note("OnChannelFunctionChanged", tag, path); }
    HRESULT OnPrint(BSTR tag, BSTR functionCall) override { return Note("OnPrint", tag, functionCall); }
    HRESULT OnNavigation(BSTR tag) override { return Note("OnNavigation", tag); }
    HRESULT OnOnlineStateChanged(BSTR tag, VARIANT_BOOL isOnline) override { return Note("OnOnlineStateChanged", tag, isOnline); }
    HRESULT OnPreparedToRelease(BSTR tag) override { return Note("OnPreparedToRelease", tag); }
    HRESULT OnPreparedToReleaseCommunication(BSTR tag) override { return Note("OnPreparedToReleaseCommunication", tag); }
    HRESULT OnInvokedFunctionFinished(BSTR id, VARIANT_BOOL success) override { return Note("OnInvokedFunctionFinished", id, success); }
    HRESULT OnScanResponse(BSTR id, BSTR response) override { return Note("OnScanResponse", id, response); }
    HRESULT OnStateChanged(BSTR tag, BSTR transition) override { return Note("OnStateChanged", tag, transition); }

    HRESULT OnStartTransaction(BSTR tag, VARIANT_BOOL* out) override { return Answer(out, "OnStartTransaction", tag); }
    HRESULT OnAuditTrailEvent(BSTR tag, BSTR event) override { return Note("OnAuditTrailEvent", tag, event); }
    HRESULT OnEndTransaction(BSTR tag, VARIANT_BOOL* out) override { return Answer(out, "OnEndTransaction", tag); }

    HRESULT OpenActiveXControlRequest(BSTR tag, BSTR functionCall, VARIANT_BOOL* out) override { return Answer(out, "OpenActiveXControlRequest", tag, functionCall); }
    HRESULT CloseActiveXControlRequest(BSTR id, VARIANT_BOOL* out) override { return Answer(out, "CloseActiveXControlRequest", id); }
    // Nobody is asked: the message is noted, and the reply is what text holds at that moment.
    HRESULT UserDialog(BSTR tag, BSTR message, BSTR* out) override { return Answer(out, "UserDialog", tag, message); }

    HRESULT GetParentNodes(BSTR tag, BSTR* out) override { return Answer(out, "GetParentNodes", tag); }
    HRESULT GetChildNodes(BSTR tag, BSTR path, BSTR* out) override { return Answer(out, "GetChildNodes", tag, path); }
    HRESULT CreateChild(BSTR deviceType, BSTR path, BSTR* out) override { return Answer(out, "CreateChild", deviceType, path); }
    HRESULT DeleteChild(BSTR tag, BSTR path, VARIANT_BOOL* out) override { return Answer(out, "DeleteChild", tag, path); }
    // The tag is noted but chooses nothing: dtm is the reply for any tag. Detaching a copy gives
    // the caller a reference of its own while dtm keeps the frame's. As the out value is filled
    // before Note, a dtm that onCall sets counts from the next call on.
    HRESULT GetDtmForSystemTag(BSTR tag, IUnknown** out) override { *out = ComPtr<IUnknown>(dtm).Detach(); return Note("GetDtmForSystemTag", tag); }
    // Without arguments the entry is the bare name, with no space behind it.
    HRESULT GetDtmInfoList(BSTR* out) override { return Answer(out, "GetDtmInfoList"); }
    HRESULT MoveChild(BSTR tag, BSTR source, BSTR target, VARIANT_BOOL* out) override { return Answer(out, "MoveChild", tag, source, target); }
    HRESULT ReleaseDtmForSystemTag(BSTR tag, VARIANT_BOOL* out) override { return Answer(out, "ReleaseDtmForSystemTag", tag); }

    HRESULT ExplorerCall1(BSTR first, BSTR second) override { return Note("ExplorerCall1", first, second); }
    HRESULT ExplorerCall2(BSTR first, BSTR second) override { return Note("ExplorerCall2", first, second); }
    HRESULT ExplorerCall3(BSTR first, BSTR second) override { return Note("ExplorerCall3", first, second); }
    HRESULT ExplorerCall4(BSTR first, BSTR second) override { return Note("ExplorerCall4", first, second); }
    // clang-format on

private:
    static std::string ToText(BSTR text) { return _bstr_t::FromBstr(text).ToUtf8(); }
    static std::string ToText(std::int16_t number) { return std::to_string(number); }

    // Appends the arguments in their order, the first after a space and the others after a bar:
    // the tag SYS and the path P make "GetChildNodes SYS|P".
    template <class... Arguments> HRESULT Note(std::string call, Arguments... arguments)
    {
        // Stays unused when there are no arguments, because the fold below is then empty.
        [[maybe_unused]] char separator = ' ';
        ((call += separator + ToText(arguments), separator = '|'), ...);
        // Comes before onCall, so that the handler finds its own call in the list and calls made
        // from inside it follow behind. The handler gets the local string, not the element, and
        // may therefore empty or extend the list.
        calls.push_back(call);
        if (onCall)
            onCall(call);
        // Read after onCall, which may have changed it.
        return result;
    }
    // The type of out selects the overload: yes-or-no calls get answer, calls for a text get text.
    template <class... Arguments> HRESULT Answer(VARIANT_BOOL* out, const char* call, Arguments... arguments)
    {
        // Note has to return before answer is read, since onCall may set it.
        const HRESULT noted = Note(call, arguments...);
        *out = answer;
        return noted;
    }
    template <class... Arguments> HRESULT Answer(BSTR* out, const char* call, Arguments... arguments)
    {
        // The same order as for a yes or no: onCall may still set text.
        const HRESULT noted = Note(call, arguments...);
        *out = text.Copy();
        return noted;
    }
    // An interface in missing is hidden although the class implements it.
    void* Find(REFIID iid) override { return missing.contains(iid) ? nullptr : ComObject::Find(iid); }
};
