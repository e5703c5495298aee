/*
 * Answers the framework's callbacks for a DTM: language, device types, data set, functions,
 * parameters and items. Callback_InitNew builds the device object for the chosen type and, on the
 * first call, enters the stored objects, the functions and the state transitions with the
 * framework. Before that GetDevice throws, so callbacks that must work earlier test m_device
 * themselves. Requests that talk to the device go through m_requests and run later on its thread,
 * while settings, branding and documents are handled directly in the call.
 */
#include "DTMCore/DTMCoreImpl.h"

#include "DTM/Documents/DTMInformationDocumentImpl.h"
#include "DTM/Documents/DeviceType.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Controls/UIManager.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Functions/FunctionManagerImpl.h"
#include "DTM/Framework/Object/DTMParameterDocumentImpl.h"
#include "DTM/Framework/State/DTMStateMachine.h"
#include "DTMCore/CoreDevice.h"
#include "DTMSpecific/Controls.h"
#include "DeviceModel/Services/ExportService.h"
#include "DeviceModel/Services/PersistenceService.h"
#include "Platform/Text/Format.h"

#include <utility>

namespace {

// Passes IsLanguageSupported without a look at the information document, and is what
// Callback_SetLanguage falls back to.
constexpr const OLECHAR* DefaultLanguage = u"1033";

// RegisterFunctions loads this first and then adds the offline and online functions. Identify has
// no user interface (hasGUI='0'), so its call arrives in Callback_InvokeFunctionRequest.
constexpr const OLECHAR* FunctionsTemplate
    = u"<?xml version='1.0' ?><FDT xmlns='x-schema:DTMFunctionsSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
      u"xmlns:appId='x-schema:FDTApplicationIdSchema.xml'><Functions label='Test Functions' fdt:name='TestFunctions' "
      u"help=''><Function label='Identify' fdt:name='IdentificationRequest' help='Requests Identity' hasGUI='0' "
      u"printable='0' functionId='12'><Status toggle='0' checked='0' enabled='1' hidden='0' separator='0'/></Function>"
      u"</Functions></FDT>";

}

// The data set's entry for the device model, which a DTM that begins anew replaces.
class CDTMCoreImpl::CDevicePersistence final : public IPersistence {
public:
    // The reference cannot dangle, as the DTM owns this object through m_devicePersistence.
    explicit CDevicePersistence(const CDTMCoreImpl& dtm)
        : m_dtm(dtm)
    {
    }

    void ReadFromXML(const _bstr_t& text) override { Get().ReadFromXML(text); }
    _bstr_t WriteToXML() override { return Get().WriteToXML(); }
    bool IsDirty() const override { return Get().IsDirty(); }
    void ResetDirty() override { Get().ResetDirty(); }

private:
    // Looked up anew at each call, because Callback_InitNew replaces m_device while this object
    // stays registered. Without a device each of the four calls above throws NotInitialized,
    // IsDirty included.
    IPersistence& Get() const { return *m_dtm.GetDevice().model.GetPersistenceService()->GetPersistence(); }

    const CDTMCoreImpl& m_dtm;
};

CDTMCoreImpl::CDTMCoreImpl() = default;
CDTMCoreImpl::~CDTMCoreImpl() = default;

// Constant for the DTM, yet it hands out a device that may be changed, so that constant methods
// such as those of CDevicePersistence can reach it.
SCoreDevice& CDTMCoreImpl::GetDevice() const
{
    if (m_device == nullptr)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});
    return *m_device;
}

bool CDTMCoreImpl::Initialize(const void* module, const ComPtr<IUnknown>& outerObject)
{
    // Settings and branding are filled before the base class gets control, since its callbacks
    // read both.
    m_settings.Load();
    m_branding.Initialize(u".\\XML\\DTMInfo.xml");
    return CDTMBase::Initialize(module, outerObject);
}

// Without an information document there is no list to check against, and each language passes.
// Otherwise the ids are compared as text: with 1033 and 1031 listed, "1031" is found at the second
// node and "1036" is refused.
bool CDTMCoreImpl::IsLanguageSupported(const _bstr_t& language) const
{
    const IXMLDOMNodePtr information = m_branding.GetDTMInformation();
    if (!information || language == DefaultLanguage)
        return true;
    const IXMLDOMNodeListPtr languages
        = information->selectNodes(u".//fdt:SupportedLanguages/fdt:LanguageId/@languageId");
    while (const IXMLDOMNodePtr supported = languages->nextNode()) {
        if (supported->nodeValue().ToText() == language)
            return true;
    }
    return false;
}

// An unsupported language is no failure here: the body returns early, the texts stay as they are
// and the user interfaces get no notification.
void CDTMCoreImpl::Callback_SetLanguage(const _bstr_t& language)
{
    CLanguageSupport& texts = GetLanguageSupport();
    const _bstr_t file = MakeAbsolutePath(u".\\NLS\\Language.xml");
    bool isChanged = false;
    // The failure is held back rather than thrown at once, so that the texts can be put in order
    // first.
    CBaseException failure = CaptureFailure(HERE, [&] {
        if (!IsLanguageSupported(language))
            return;
        // All DTMs of the process share the texts, but each has user interfaces of its own.
        if (texts.GetLanguage() != language)
            texts.SetLanguageFromFile(file, language, true);
        isChanged = true;
    });
    if (failure.HasError()) {
        // The texts go back to the default language, so that the process is not left without
        // usable ones. The caller still gets the failure, since it is thrown on below.
        if (failure.GetErrorCode() == ErrorCode::LanguageNotSupported) {
            texts.SetLanguageFromFile(file, DefaultLanguage, true);
            LogFailure(failure);
        }
        failure.Throw(HERE);
    }
    // Signalled for a refused language too; the broadcast below needs isChanged.
    SignalFunctionChanged();
    if (isChanged)
        GetUIManager().BroadcastNotification(ControlUpdate::StatusChanged, u"<DTMInfo languageChanged='1'/>");
}

// Compares by name alone. Without an information document no type is supported, whereas
// IsLanguageSupported accepts everything in that case.
bool CDTMCoreImpl::Callback_IsDeviceTypeSupported(const CDeviceType& deviceType)
{
    const IXMLDOMNodePtr information = m_branding.GetDTMInformation();
    if (!information)
        return false;
    CDTMInformationDocumentImpl document;
    document.LoadTemplate(information->xml());
    const _bstr_t name = deviceType.GetVerInfo_Name();
    CDeviceType served;
    // GetDeviceType fills served and answers false past the last entry, which ends the loop
    // without a count.
    for (std::int32_t i = 0; document.GetDeviceType(i, served); ++i) {
        if (served.GetVerInfo_Name() == name)
            return true;
    }
    return false;
}

// Without an information document the caller's document stays untouched.
void CDTMCoreImpl::Callback_FillInformation(CDTMInformationDocument& document)
{
    const IXMLDOMNodePtr information = m_branding.GetDTMInformation();
    if (!information)
        return;
    document.LoadTemplate(information->xml());
    CDeviceType deviceType;
    for (std::int32_t i = 0; document.GetDeviceType(i, deviceType); ++i)
        CompleteDeviceType(deviceType);
}

// From the GSD file, and with its icon.
void CDTMCoreImpl::CompleteDeviceType(CDeviceType& deviceType) const
{
    // Read before the type is changed below: it is the key for the branding look-ups, the icon's
    // included, and the name to keep if the GSD file has none.
    const _bstr_t name = deviceType.GetVerInfo_Name();
    if (const _bstr_t path = m_branding.GetGSDFilePath(name); !path.empty()) {
        deviceType.SetDeviceTypeInformationFromFile(path);
        CGsdExtractor gsd;
        // The version texts are replaced only if the file can be read and the branding's flag is
        // exactly "1"; otherwise those set from the file path above remain.
        if (gsd.Load(path) && m_branding.GetOverwriteFromGSDFlag(name) == u"1") {
            // An empty GSD value keeps the present one. With a Model_Name but no Revision in the
            // file, the name changes and the version stays. The date is passed through unchanged.
            const auto choose = [&](const OLECHAR* key, const _bstr_t& otherwise) {
                const _bstr_t value = gsd.GetStringValue(key);
                return value.empty() ? otherwise : value;
            };
            deviceType.SetVersionInfo(choose(u"Model_Name", name),
                choose(u"Vendor_Name", deviceType.GetVerInfo_Vendor()),
                choose(u"Revision", deviceType.GetVerInfo_Version()), deviceType.GetVerInfo_Date(false));
        }
    }
    if (const _bstr_t icon = m_branding.GetDeviceIconPath(name); !icon.empty())
        deviceType.AddDeviceIcon(EFdtDeviceGraphicState::None, icon);
}

// A failure is logged and not thrown; the caller then gets an empty text, because result is
// assigned last.
_bstr_t CDTMCoreImpl::Callback_GetDeviceIdentificationInformation(
    const CDeviceType& deviceType, const _bstr_t& protocolId)
{
    _bstr_t result;
    LogFailureOf(GetLogTag(), HERE, [&] {
        const _bstr_t name = deviceType.GetVerInfo_Name();
        const IXMLDOMNodePtr information = m_branding.GetDeviceIdentInformation(name, protocolId);
        CGsdExtractor gsd;
        gsd.Load(m_branding.GetGSDFilePath(name));
        // The number is written in hexadecimal with capitals, without prefix or leading zeros:
        // 2058 becomes "80A".
        CXMLUtilities::SetAttributeValue(information, u".//DevId:IdTypeID", u"profibusident:identNumber",
            FormatText(u"%X", gsd.GetNumericValue(u"Ident_Number")));
        result = information->xml();
    });
    return result;
}

// Called for a first data set as well as for a further one in the same object. It sets the tag to
// the type's name and the bus address to 1, then builds the device.
void CDTMCoreImpl::Callback_InitNew(const CDeviceType& deviceType)
{
    const _bstr_t name = deviceType.GetVerInfo_Name();
    m_tag.SetValue(name);
    m_busInformation.SetBusAddress(1);
    // The old device goes before the new one is built, as both are given the same connection,
    // queue and bus information. If the construction throws, m_device stays null and GetDevice
    // reports it.
    m_device.reset();
    // Takes back the shutdown that Callback_PrepareToRelease has set; without this the queue would
    // stay shut down for the new device.
    m_requests.SetShutDown(false);
    m_device
        = std::make_unique<SCoreDevice>(SCoreDevice::SEnvironment { *this, m_branding, m_connection, m_requests,
                                            m_busInformation, m_dpv0Configuration, m_settings.cyclicReadingInterval },
            name);
    // A data set that was refused in the end, or a former life, has registered everything already.
    if (m_devicePersistence == nullptr)
        Register();
}

void CDTMCoreImpl::Register()
{
    // The functions come before m_devicePersistence is set, which is the mark by which
    // Callback_InitNew knows that registration has taken place.
    RegisterFunctions();

    // Their order is that of the stored data set.
    m_devicePersistence = std::make_unique<CDevicePersistence>(*this);
    CPersistenceManager& dataSet = GetPersistenceManager();
    for (IPersistence* object : std::initializer_list<IPersistence*> {
             &m_tag, &m_busInformation, &m_dpv0Configuration, m_devicePersistence.get() })
        dataSet.RegisterPersistence(object);

    // OnStateChanged tells these cases apart by the states alone, so a transition added here needs
    // a look at its branches: whatever matches none of the first three ends in
    // SignalFunctionChanged.
    CStateTracker& tracker = GetStateMachine().GetTracker();
    tracker.RegisterTransition(EDtmState::CommunicationSet, EDtmState::Configured, this);
    tracker.RegisterTransition(EDtmState::Configured, EDtmState::CommunicationSet, this);
    tracker.RegisterTransition(EDtmState::Running, EDtmState::Configured, this);
    tracker.RegisterState(EDtmState::Zombie, this);
    tracker.RegisterTransition(EDtmState::Zombie, EDtmState::ExistingCreated, this);
}

void CDTMCoreImpl::RegisterFunctions()
{
    // The template is loaded first, and the standard functions are added to the list it gives.
    CFunctionManagerImpl& functions = GetFunctionManager();
    functions.LoadTemplate(FunctionsTemplate);
    functions.AddStandardFunction(OfflineFunction, 10, OfflineControl, AvailableAlways, true);
    functions.AddStandardFunction(OnlineFunction, 12, OnlineControl, AvailableWithCommunication, true);
}

bool CDTMCoreImpl::Callback_SetChannelParameters(const _bstr_t& channelId, const _bstr_t&, const _bstr_t& document)
{
    // A channel may call while there is no device. There is nothing to tell the modules then, and
    // the answer is true all the same.
    if (m_device != nullptr)
        m_device->modules.OnChannelParametersChanged(channelId, document);
    return true;
}

void CDTMCoreImpl::OnStateChanged(EDtmState previous, EDtmState current, const _bstr_t&)
{
    // The order of the tests counts, as the first match wins. Running to Configured restores the
    // modules, entering Zombie empties the stored configuration, leaving Zombie reopens the queue,
    // and the two changes between Configured and CommunicationSet reach the last branch.
    if (previous == EDtmState::Running)
        GetDevice().modules.Restore();
    else if (current == EDtmState::Zombie)
        m_dpv0Configuration.SetValue({});
    else if (previous == EDtmState::Zombie)
        m_requests.SetShutDown(false); // the frame has loaded another data set in place of the release
    else
        SignalFunctionChanged(); // some functions need communication
}

// Takes the identify function only; for others the false answer leaves isHandled as it was. The
// work is queued, and its end is reported later under invokeId.
bool CDTMCoreImpl::Callback_InvokeFunctionRequest(
    std::int32_t functionId, const _bstr_t& invokeId, const _bstr_t&, bool& isHandled)
{
    if (functionId != IdentifyFunction)
        return false;
    if (!GetStateMachine().IsCommunicationSet()) {
        SignalError(GetLanguageText(u"ONLINE_NOT_CONNECTED"));
        return false;
    }
    // The queue has to be running before something is pushed.
    m_requests.Start();
    // The user sees whom the device has turned out to be: the function has done its work either way.
    const auto isChecked = std::make_shared<bool>(false);
    // Nothing calls end by name: run holds it, and it reports when the last copy is gone. A
    // request that is dropped before it runs is thus reported too, with isChecked still false. The
    // flag is shared because this method has returned by then.
    const auto end = MakeRequestEnd([this, invokeId, isChecked] { SignalFunctionFinished(invokeId, *isChecked); });
    isHandled = true;
    return m_requests.Push({ .run =
                                 [this, isChecked, end] {
                                     // Runs on the queue's thread. If Check throws, isChecked
                                     // stays false and the function is reported as failed.
                                     CDeviceIdentity& identity = GetDevice().identity;
                                     // A user interface that had no device to read waits for the rest.
                                     if (identity.Check(true) && GetUIManager().IsControlOpen(OnlineControl))
                                         m_requests.Push(
                                             { .run = [&identity] { identity.Ensure(); }, .isUrgent = true });
                                     *isChecked = true;
                                 },
        .isUrgent = true });
}

void CDTMCoreImpl::Callback_FillParameters(CDTMParameterDocumentImpl& document)
{
    // A failure in the modules is logged and held here, so that the document still gets the
    // variables and the bus information.
    LogFailureOf(GetLogTag(), HERE, [&] { GetDevice().modules.FillParameters(document.GetDocument()); });
    GetDevice().model.GetExportService()->ExportVariables(document);
    document.SetBusInformation(m_busInformation);
}

// Answers whether something was changed. Bus information and tag are optional, and what the
// document lacks stays as it is. What can refuse the bus part is asked before the address is
// stored.
bool CDTMCoreImpl::Callback_SetParameters(CDTMParameterDocumentImpl& document)
{
    bool isChanged = false;
    if (document.GetDocument()->selectSingleNode(u"//BusInformation")) {
        // Read whole, with an address that is one, before anything is taken over.
        CMasterSlaveBusInfo received;
        document.WriteToTarget(received);
        const std::uint8_t address = received.GetBusAddress();
        const bool hasOtherAddress = address != m_busInformation.GetBusAddress();
        if (hasOtherAddress)
            VerifyMayLeaveDevice();
        // Copied before SetBusMasterPart, so that the comparison below shows whether that call has
        // changed the stored configuration.
        const _bstr_t formerModules = m_busInformation.GetModuleConfiguration();
        const _bstr_t modules = received.GetModuleConfiguration();
        // An empty or equal configuration is not passed on. A refusal throws while the old address
        // still stands.
        if (!modules.empty() && modules != formerModules && !GetDevice().modules.SetBusMasterPart(modules))
            throw CBaseException(HERE, ErrorCode::NotSpecified, {});
        // With address 3 stored, 7 received and equal modules, hasOtherAddress alone makes this
        // true.
        isChanged = hasOtherAddress || formerModules != m_busInformation.GetModuleConfiguration();
        // Stored before FollowBusAddress, whose request reads the address from m_busInformation.
        m_busInformation.SetBusAddress(address);
        if (hasOtherAddress)
            FollowBusAddress();
    }
    // The attribute is looked for separately, because GetTag cannot show whether an empty tag was
    // sent or none. An empty one that was sent clears the tag.
    const bool hasTag = document.GetDocument()->selectSingleNode(u"//FDT/DtmDevice/@fdt:tag") != nullptr;
    if (const _bstr_t tag = document.GetTag(); hasTag && tag != m_tag.GetValue()) {
        m_tag.SetValue(tag);
        isChanged = true;
    }
    return isChanged;
}

void CDTMCoreImpl::Callback_OnStatusChanged(std::int32_t event)
{
    // The framework reports other events as well; this one comes early enough for the modules to
    // store their state before the data set is written.
    constexpr std::int32_t SaveBegins = 4;
    if (event == SaveBegins)
        GetDevice().modules.Store();
}

void CDTMCoreImpl::Callback_GetItem(const _bstr_t& name, _variant_t& value)
{
    // Without a device the value stays as the caller passed it, whereas Callback_SetItem throws.
    if (m_device != nullptr)
        value = m_device->items.Get(name);
}

bool CDTMCoreImpl::Callback_SetItem(const _bstr_t& name, const _variant_t& value)
{
    return GetDevice().items.Set(name, value);
}
