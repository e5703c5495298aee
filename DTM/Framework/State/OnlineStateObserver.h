#pragma once

#include "DTM/Framework/DtmInterfaces.h"
#include "DTM/Framework/State/StateTracker.h"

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
    HRESULT UseIDtmEvents(EDtmState previous, EDtmState current);
    HRESULT UseIDtmEvents2(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText);
    _bstr_t MakeTransitionDocument(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText);

    CStateTracker* m_stateTracker = nullptr;
    IContainerServices* m_containerServices = nullptr;
    IDTMStatus* m_status = nullptr;
    CUIManager* m_uiManager = nullptr;
    std::vector<std::uint32_t> m_registrations;
};
