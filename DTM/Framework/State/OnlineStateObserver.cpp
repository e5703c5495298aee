/*
 * Passes changes of the communication states on to the frame and to the DTM's controls. Initialize
 * registers the object with the state tracker, which then calls OnStateChanged. Depending on the
 * FDT version, the frame gets either a plain online flag through IDtmEvents or a transition
 * document through IDtmEvents2; the controls get a broadcast in both cases. Terminate gives the
 * registrations back, and the objects handed to Initialize are not owned and have to live until
 * then.
 */
#include "DTM/Framework/State/OnlineStateObserver.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/State/DTMStateMachine.h"

#include <optional>

namespace {

constexpr EDtmState ObservedStates[] = { EDtmState::Online, EDtmState::CommunicationSet, EDtmState::GoingOffline,
    EDtmState::GoingOnline, EDtmState::Configured };

// Both dtmStateMachine attributes are empty here and are filled by MakeTransitionDocument.
constexpr const OLECHAR* StateTransition
    = u"<FDT xmlns='x-schema:DTMStateSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
      u">\t<DtmStateTransition>\t\t"
      u"<PreviousState fdt:dtmStateMachine='' />\t\t<CurrentState fdt:dtmStateMachine='' /></DtmStateTransition></FDT>";

// The names of FDT; the other states have none.
const OLECHAR* GetStateMachineText(EDtmState state)
{
    switch (state) {
    case EDtmState::GoingOffline:
        return u"goingOffline";
    case EDtmState::Online:
        return u"online";
    case EDtmState::GoingOnline:
        return u"goingOnline";
    case EDtmState::CommunicationSet:
        return u"communicationSet";
    default:
        return u"";
    }
}

// What a frame of FDT 1.2 is told of a change; nothing for most of them.
std::optional<bool> GetOnlineFlag(EDtmState previous, EDtmState current)
{
    if (previous == EDtmState::GoingOnline && current == EDtmState::Online)
        return true;
    // Online to CommunicationSet counts as well, since a connection can end without passing
    // GoingOffline. GoingOnline to CommunicationSet gives nothing: the frame was not yet told that
    // the DTM is online.
    if ((previous == EDtmState::GoingOffline || previous == EDtmState::Online)
        && current == EDtmState::CommunicationSet)
        return false;
    return {};
}

}

void COnlineStateObserver::Initialize(
    CStateTracker* stateTracker, IContainerServices* containerServices, IDTMStatus* status, CUIManager* uiManager)
{
    m_stateTracker = stateTracker;
    m_containerServices = containerServices;
    m_status = status;
    m_uiManager = uiManager;
    for (const EDtmState state : ObservedStates)
        m_registrations.push_back(stateTracker->RegisterState(state, this));
}

void COnlineStateObserver::Terminate()
{
    for (const std::uint32_t registration : m_registrations)
        m_stateTracker->Unregister(registration);
    // Emptied so that a second Terminate finds nothing to unregister.
    m_registrations.clear();
}

void COnlineStateObserver::OnStateChanged(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText)
{
    // The frame is not told of steps into or out of Configured, such as Configured to
    // CommunicationSet; the controls hear of them through the broadcast below.
    if (previous != EDtmState::Configured && current != EDtmState::Configured) {
        if (m_status->GetFdtVersion() == EFdtVersion::Fdt_1_2)
            UseIDtmEvents(previous, current);
        else
            UseIDtmEvents2(previous, current, accompanyingText);
    }
    // Only an abort comes with a text.
    const bool isAborted = current == EDtmState::CommunicationSet && !accompanyingText.empty();
    // "Aborted" is no state of the machine: it replaces CommunicationSet to let the controls tell
    // an abort from an orderly disconnect. Other changes carry the name from StateTable.
    m_uiManager->BroadcastNotification(ControlUpdate::StatusChanged,
        u"<DTMInfo state='" + (isAborted ? _bstr_t(u"Aborted") : StateName(current)) + u"' />");
}

void COnlineStateObserver::UseIDtmEvents(EDtmState previous, EDtmState current)
{
    const std::optional<bool> isOnline = GetOnlineFlag(previous, current);
    // No value means that this change has no counterpart in FDT 1.2, which is different from the
    // value false.
    if (!isOnline)
        return;
    SendToFrame<IDtmEvents>(HERE, [&](IDtmEvents& events) {
        return events.OnOnlineStateChanged(m_status->GetSystemTag().GetBSTR(), ToVariantBool(*isOnline));
    });
}

void COnlineStateObserver::UseIDtmEvents2(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText)
{
    SendToFrame<IDtmEvents2>(HERE, [&](IDtmEvents2& events) {
        return events.OnStateChanged(
            m_status->GetSystemTag().GetBSTR(), MakeTransitionDocument(previous, current, accompanyingText).GetBSTR());
    });
}

template <class Events, class Call> void COnlineStateObserver::SendToFrame(const SourceLocation& here, const Call& call)
{
    LogFailureOf(m_status->GetTag(), here.NamedInLog(), [&] {
        const ComPtr<Events> events = m_containerServices->GetFrameInterface();
        // A frame that lacks the interface is treated like one that refuses the call: the result
        // is E_FAIL and goes to the log.
        const HRESULT result = events ? call(*events) : E_FAIL;
        // Logging is all that follows a failure, since the state has already changed and is not
        // taken back.
        if (FAILED(result))
            GetLogger().Log(LOG_LEVEL_ERROR, m_status->GetTag(), here, u"Failed!", CConversions::ToString(result));
    });
}

_bstr_t COnlineStateObserver::MakeTransitionDocument(
    EDtmState previous, EDtmState current, const _bstr_t& accompanyingText)
{
    IXMLDOMNodePtr error;
    if (!accompanyingText.empty()) {
        // Has a failure frame of its own, so a text that is not readable XML leaves the error null
        // and the transition is still reported, just without a CommunicationError.
        LogFailureOf(m_status->GetTag(), HERE.NamedInLog(), [&] {
            error = GetXMLLoader()
                        .LoadFromString(accompanyingText, false, GetFdtNamespaceManager())
                        ->selectSingleNode(u"//fdt:CommunicationError");
        });
    }
    const IXMLDOMDocument2Ptr document
        = GetXMLLoader().LoadFromString(StateTransition, false, GetNullNamespaceManager());
    // Null without a text, and also when the text holds no CommunicationError.
    if (error)
        CXMLUtilities::InsertChildByXPath(document, u"//DtmStateTransition", error, true, false);
    // States that FDT has no name for come out as an empty attribute.
    CXMLUtilities::SetNodeValue(document, u"//PreviousState/@fdt:dtmStateMachine", GetStateMachineText(previous));
    CXMLUtilities::SetNodeValue(document, u"//CurrentState/@fdt:dtmStateMachine", GetStateMachineText(current));
    const _bstr_t xml = document->xml();
    GetLogger().Log(LOG_LEVEL_LIBRARY_TRACE, m_status->GetTag(), HERE, xml, {});
    return xml;
}
