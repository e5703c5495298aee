/*
 * Declares the device's own DTM as a set of overrides that the framework base calls at its chosen
 * moments, and as an observer of the DTM's state. The members hold what those callbacks share: log
 * settings read at the start, branding that answers for languages and device types, and the values
 * kept in the data set.
 */
#pragma once

#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Documents/BrandingManager.h"
#include "DTM/Framework/DataSet/StringObject.h"
#include "DTM/Framework/Object/DTMBase.h"

#include <cstdint>

constexpr CLSID CLSID_DTMCore = "e06f1fc6-bca9-47f3-ae54-16d7a9e53848"_guid;

// The DTM of this device: what the framework leaves open. It has no way to the device yet and refuses communication.
class CDTMCoreImpl final : public CDTMBase, public IStateObserver {
public:
    bool Initialize(const void* module, const ComPtr<IUnknown>& outerObject) override;

    void Callback_SetLanguage(const _bstr_t& language) override;
    bool Callback_IsDeviceTypeSupported(const CDeviceType& deviceType) override;
    void Callback_FillInformation(CDTMInformationDocument& document) override;
    CLSID Callback_GetClassID() const override { return CLSID_DTMCore; }
    void Callback_ConfigureLogging() override;
    void Callback_InitNew(const CDeviceType& deviceType) override;
    _bstr_t Callback_GetTag() const override { return m_tag.GetValue(); }
    // A fixed refusal, whatever parent the frame offers.
    bool Callback_SetCommunication() override { return false; }
    bool Callback_InvokeFunctionRequest(
        std::int32_t functionId, const _bstr_t& invokeId, const _bstr_t& unused, bool& isHandled) override;
    void Callback_FillParameters(CDTMParameterDocumentImpl& document) override;
    bool Callback_SetParameters(CDTMParameterDocumentImpl& document) override;
    bool Callback_SetItem(const _bstr_t& name, const _variant_t& value) override;

    void OnStateChanged(EDtmState previous, EDtmState current, const _bstr_t& accompanyingText) override;

private:
    void ReadSettings();
    bool IsLanguageSupported(const _bstr_t& language) const;
    void Register(); // with the framework, once
    void RegisterFunctions();

    CStringObject m_tag; // stored in the data set, like the two below
    // These three stay text, as they go unchanged in meaning from the settings file into the
    // logger's configuration, apart from the folder part cut off the file name.
    _bstr_t m_logFileName;
    _bstr_t m_logLevel;
    _bstr_t m_logTruncate;
    CBrandingManager m_branding;
    CMasterSlaveBusInfo m_busInformation;
    CStringObject m_dpv0Configuration;
    // Never goes back to false, so one object registers with the framework once however often it
    // is initialized.
    bool m_isRegistered = false;
};
