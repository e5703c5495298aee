/*
 * Fills in the device's side of the framework's callbacks: settings and logging, language, served
 * device types, the stored data set, the function list and the exchange of parameters. Settings
 * and branding are read before the base class starts, since later callbacks draw on them. The
 * first initialization for a device type registers functions, stored objects and state observers;
 * later ones only set values. Tag, bus information and DPV0 configuration are the members that go
 * into the data set.
 */
#include "DTM/Core/DTMCoreImpl.h"

#include "DTM/Documents/DTMInformationDocumentImpl.h"
#include "DTM/Documents/DTMParameterDocumentImpl.h"
#include "DTM/Documents/DeviceType.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Functions/FunctionManagerImpl.h"
#include "DTM/Framework/State/DTMStateMachine.h"
#include "Platform/Files/Files.h"

#include <string_view>
#include <utility>

namespace {

// Kept as text because languages are compared as text. It is accepted without a look at the
// supported list and is also the fallback when a language file fails.
constexpr const OLECHAR* DefaultLanguage = u"1033";
// Has to equal the functionId in the template below, or a request for Identify would no longer be
// recognized.
constexpr std::int32_t IdentifyFunction = 12;

// The pieces are joined without anything in between, so the blank at the end of a piece is what
// separates two attributes.
constexpr const OLECHAR* FunctionsTemplate
    = u"<?xml version='1.0' ?><FDT xmlns='x-schema:DTMFunctionsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
      u"xmlns:appId='x-schema:FDTApplicationIdSchema.xml'><Functions label='Test Functions' fdt:name='TestFunctions' "
      u"help=''><Function label='Identify' fdt:name='IdentificationRequest' help='Requests Identity' hasGUI='0' "
      u"printable='0' functionId='12'><Status toggle='0' checked='0' enabled='1' hidden='0' separator='0'/></Function>"
      u"</Functions></FDT>";

}

// The order matters: a callback made from within the base's Initialize already finds the log
// settings and the branding in place.
bool CDTMCoreImpl::Initialize(const void* module, const ComPtr<IUnknown>& outerObject)
{
    ReadSettings();
    m_branding.Initialize(u".\\XML\\DTMInfo.xml");
    return CDTMBase::Initialize(module, outerObject);
}

void CDTMCoreImpl::ReadSettings()
{
    // What cannot be read keeps its default; nothing can be logged yet.
    IgnoreFailureOf([&] {
        const IXMLDOMDocument2Ptr settings = GetXMLLoader().LoadFromFile(
            MakeAbsolutePath(u".\\XML\\DTMSettings.xml"), false, GetNullNamespaceManager());
        // Without a Logger entry the three values stay empty. They are assigned one by one, so a
        // failure at the second still leaves the first one set.
        if (const IXMLDOMNodePtr logger = settings->selectSingleNode(u"//add[@key='Logger']")) {
            m_logLevel = CXMLUtilities::GetAttributeValue(logger, {}, u"LogLevel", true);
            m_logFileName = CXMLUtilities::GetAttributeValue(logger, {}, u"LogFilename", true);
            m_logTruncate = CXMLUtilities::GetAttributeValue(logger, {}, u"Truncate", true);
        }
    });
}

void CDTMCoreImpl::Callback_ConfigureLogging()
{
    // A failure to set up the log is swallowed, so a folder that cannot be created does not keep
    // the DTM from starting.
    IgnoreFailureOf([&] {
        std::u16string_view fileName = m_logFileName;
        // Cuts up to and including the first backslash: "Logs\Y6.log" becomes "Y6.log", while
        // "Y6.log" stays as it is. The view only points into m_logFileName, which must not change
        // meanwhile.
        if (const auto backslash = fileName.find(u'\\'); backslash != fileName.npos)
            fileName.remove_prefix(backslash + 1);
        const _bstr_t folder = CombinePath(Platform::GetApplicationDataFolder(), u"Vantrosoft\\DTMlogging");
        Platform::CreateFolders(folder);

        CXMLDocumentBuilder configuration;
        configuration.AddElement(u"Configuration");
        configuration.SetAttribute(u"outFile", CombinePath(folder, fileName));
        configuration.SetAttribute(u"truncate", m_logTruncate);
        configuration.SetAttribute(u"logLevel", m_logLevel);
        GetLogger().Configure(configuration.GetXML());
    });
}

bool CDTMCoreImpl::IsLanguageSupported(const _bstr_t& language) const
{
    const IXMLDOMNodePtr information = m_branding.GetDTMInformation();
    // Without branding information there is no list to check against, so every language passes.
    if (!information || language == DefaultLanguage)
        return true;
    const IXMLDOMNodeListPtr languages
        = information->selectNodes(u".//fdt:SupportedLanguages/fdt:LanguageId/@languageId");
    while (const IXMLDOMNodePtr supported = languages->nextNode()) {
        // An exact comparison of text: "1031" matches "1031" but not "01031".
        if (supported->nodeValue().ToText() == language)
            return true;
    }
    return false;
}

void CDTMCoreImpl::Callback_SetLanguage(const _bstr_t& language)
{
    CLanguageSupport& texts = GetLanguageSupport();
    const _bstr_t file = MakeAbsolutePath(u".\\NLS\\Language.xml");
    bool isChanged = false;
    CBaseException failure = CaptureFailure(HERE, [&] {
        // Leaves only the lambda. An unsupported or already active language thus counts as no
        // failure and no change, and the functions are still signalled below.
        if (!IsLanguageSupported(language) || texts.GetLanguage() == language)
            return;
        texts.SetLanguageFromFile(file, language, true);
        // Reached only when the load did not throw, so controls are told of a new language only if
        // there is one.
        isChanged = true;
    });
    if (failure.HasError()) {
        // Only this error brings the default texts in. The failure is thrown on even then, so the
        // caller learns that the language it asked for is not in use.
        if (failure.GetErrorCode() == ErrorCode::LanguageNotSupported) {
            texts.SetLanguageFromFile(file, DefaultLanguage, true);
            LogFailure(failure);
        }
        failure.Throw(HERE);
    }
    SignalFunctionChanged();
    if (isChanged)
        GetUIManager().BroadcastNotification(ControlUpdate::StatusChanged, u"<DTMInfo languageChanged='1'/>");
}

bool CDTMCoreImpl::Callback_IsDeviceTypeSupported(const CDeviceType& deviceType)
{
    const IXMLDOMNodePtr information = m_branding.GetDTMInformation();
    // The opposite of the language check: without branding information no device type is accepted.
    if (!information)
        return false;
    CDTMInformationDocumentImpl document;
    document.LoadTemplate(information->xml());
    const _bstr_t name = deviceType.GetVerInfo_Name();
    CDeviceType served;
    // The index runs until GetDeviceType returns false: with two served types, 0 and 1 are
    // compared and 2 ends the loop.
    for (std::int32_t i = 0; document.GetDeviceType(i, served); ++i) {
        // The name alone decides; other differences between the two device types are not looked
        // at.
        if (served.GetVerInfo_Name() == name)
            return true;
    }
    return false;
}

void CDTMCoreImpl::Callback_FillInformation(CDTMInformationDocument& document)
{
    document.LoadTemplate(m_branding.GetDTMInformation()->xml());
}

void CDTMCoreImpl::Callback_InitNew(const CDeviceType& deviceType)
{
    // A data set that was refused in the end, or a former life, has registered everything already.
    if (!std::exchange(m_isRegistered, true))
        Register();
    // A fresh device is tagged with its type's name and starts at bus address 1 without modules.
    // The DPV0 configuration is not touched here.
    m_tag.SetValue(deviceType.GetVerInfo_Name());
    m_busInformation.SetBusAddress(1);
    m_busInformation.SetModuleConfiguration({});
}

void CDTMCoreImpl::Register()
{
    RegisterFunctions();

    // Their order is that of the stored data set.
    CPersistenceManager& dataSet = GetPersistenceManager();
    // An object added between these would shift what existing data sets are read into.
    dataSet.RegisterPersistence(&m_tag);
    dataSet.RegisterPersistence(&m_busInformation);
    dataSet.RegisterPersistence(&m_dpv0Configuration);

    CStateTracker& tracker = GetStateMachine().GetTracker();
    // Both directions are needed, as functions become available when communication is set and
    // unavailable when it goes.
    tracker.RegisterTransition(EDtmState::CommunicationSet, EDtmState::Configured, this);
    tracker.RegisterTransition(EDtmState::Configured, EDtmState::CommunicationSet, this);
    tracker.RegisterState(EDtmState::Zombie, this);
}

void CDTMCoreImpl::RegisterFunctions()
{
    CFunctionManagerImpl& functions = GetFunctionManager();
    // The template comes first, as the standard functions are added to what it loaded.
    functions.LoadTemplate(FunctionsTemplate);
    functions.AddStandardFunction(2, 10, u"Y6OfflineParameterization.UICtrl", AvailableAlways, true);
    functions.AddStandardFunction(3, 12, u"Y6OnlineParameterization.UICtrl", AvailableWithCommunication, true);
}

void CDTMCoreImpl::OnStateChanged(EDtmState, EDtmState current, const _bstr_t&)
{
    // The Zombie state drops the DPV0 configuration and signals nothing.
    if (current == EDtmState::Zombie)
        m_dpv0Configuration.SetValue({});
    else
        SignalFunctionChanged(); // some functions need communication
}

bool CDTMCoreImpl::Callback_InvokeFunctionRequest(std::int32_t functionId, const _bstr_t&, const _bstr_t&, bool&)
{
    // True for function 12 while no communication is set; false for 12 once it is set, and for any
    // other id.
    return functionId == IdentifyFunction && !GetStateMachine().IsCommunicationSet();
}

void CDTMCoreImpl::Callback_FillParameters(CDTMParameterDocumentImpl& document)
{
    document.SetBusInformation(m_busInformation);
}

bool CDTMCoreImpl::Callback_SetParameters(CDTMParameterDocumentImpl& document)
{
    bool isChanged = false;
    if (document.GetDocument()->selectSingleNode(u"//BusInformation")) {
        // Read whole, with an address that is one, before anything is taken over.
        CMasterSlaveBusInfo received;
        document.WriteToTarget(received);
        // Called only for the failure it raises on an address that is not valid. Thrown here, it
        // leaves both the bus information and the tag untouched.
        static_cast<void>(received.GetBusAddress());
        isChanged = !received.IsEqual(m_busInformation);
        if (isChanged)
            document.WriteToTarget(m_busInformation);
    }
    // Tells a missing tag from an empty one: without the attribute the old tag stays, while
    // fdt:tag='' clears it.
    const bool hasTag = document.GetDocument()->selectSingleNode(u"//FDT/DtmDevice/@fdt:tag") != nullptr;
    if (const _bstr_t tag = document.GetTag(); hasTag && tag != m_tag.GetValue()) {
        m_tag.SetValue(tag);
        isChanged = true;
    }
    // True when either part differed: the same bus information with a new tag gives true, a
    // document that repeats the current values gives false.
    return isChanged;
}

bool CDTMCoreImpl::Callback_SetItem(const _bstr_t&, const _variant_t&)
{
    return false; // no item can be set yet
}
