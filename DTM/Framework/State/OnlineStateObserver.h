#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Framework/State/StateTracker.h"
#include "DTM/Interfaces/DtmInterfaces.h"

#include <cstdint>
#include <vector>

class CUIManager;

// Tells the frame, in the form of its FDT version, and the DTM's controls how the communication comes and goes. Called
// on whatever thread changes the state.
class COnlineStateObserver final : public IStateObserver {
public:
    // None is owned.
    void Initialize(
        CStateTracker* stateTracker, IContainerServices* containerServices, IDTMStatus* status, CUIManager* uiManager);
    // Harmless without Initialize.
    void Terminate();

    void OnStateChanged(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText) override;

private:
    void UseIDtmEvents(EDtmState previous, EDtmState current);
    void UseIDtmEvents2(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText);
    // A frame without the interface counts as a failed call.
    template <class Events, class Call> void SendToFrame(const SourceLocation& here, const Call& call);
    _bstr_t MakeTransitionDocument(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText);

    CStateTracker* m_stateTracker = nullptr;
    IContainerServices* m_containerServices = nullptr;
    IDTMStatus* m_status = nullptr;
    CUIManager* m_uiManager = nullptr;
    std::vector<std::uint32_t> m_registrations;
};
