/*
 * Drives a DTM through the methods that its frame and its controls call, from initialisation to
 * release. CTestDevice gives the answers of the device, the frame records what comes back, and Ask
 * and Read turn COM results into comparable values. One fixture covers start, communication,
 * locks, parameters and documents. A second puts the DTM into an outer object whose lifetime shows
 * when the DTM lets go, and the last tests create DTMs without a fixture. The state machine
 * permits calls only in certain states, so the order of the calls within a test matters.
 */
#include "DTM/Documents/DeviceType.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Foundation/Threads/MessagePump.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Object/DTMBaseImpl.h"
#include "DTM/Framework/Object/DTMParameterDocumentImpl.h"
#include "DTM/Framework/State/DTMStateMachine.h"
#include "Frame/HostedControl.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Fdt/Controls.h"
#include "Tests/CapturedLog.h"
#include "Tests/Framework/FrameFixture.h"

#include <gmock/gmock.h>

#include <fstream>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// Initialises the device in most set-ups. The name returns as the device type name, and BUS is the
// one protocol that this type supports.
constexpr const OLECHAR* DeviceType
    = u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:VersionInformation name='Y6 PA'/>"
      u"<fdt:BusCategories><fdt:BusCategory busCategory='BUS'/></fdt:BusCategories></fdt:DtmDeviceType>";
// This user level may set parameters, whereas the observer used further down may not.
constexpr const OLECHAR* Planner
    = u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><User userLevel='planningEngineer'/></FDT>";
constexpr const OLECHAR* Parameters
    = u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmDevice/></FDT>";

// A device that answers as told.
class CTestDevice final : public CTestDtm {
public:
    bool isTypeSupported = true;
    // Shared by the callbacks for communication, deletion, release, parameters and items, so one
    // assignment changes them all. A function that throws shows how the DTM treats an exception
    // from the device.
    std::function<bool()> consent = [] { return true; };
    // True means that the device will report the end of its preparation later, so the DTM must not
    // report it on return.
    bool completesAsynchronously = false;
    // Tells whether accepted parameters changed anything. False is no refusal: the DTM still
    // answers VARIANT_TRUE but asks for no saving.
    bool parametersChange = false;
    _bstr_t information;

    bool Callback_IsDeviceTypeSupported(const CDeviceType&) override { return isTypeSupported; }
    bool Callback_SetCommunication() override { return consent(); }
    bool Callback_PrepareToReleaseCommunication(bool& isAsynchronous) override
    {
        // Set before consent is asked, so the flag is valid even if consent throws.
        isAsynchronous = completesAsynchronously;
        return consent();
    }
    bool Callback_ReleaseCommunication() override { return consent(); }
    bool Callback_PrepareToDelete() override { return consent(); }
    bool Callback_PrepareToRelease() override { return consent(); }
    bool Callback_SetParameters(CDTMParameterDocumentImpl&) override { return consent() && parametersChange; }
    _bstr_t Callback_GetInformation() override { return information; }
    void Callback_GetItem(const _bstr_t&, _variant_t& value) override
    {
        // Without consent the value stays as the caller passed it.
        if (consent())
            value = _variant_t(u"item");
    }
    bool Callback_SetItem(const _bstr_t&, const _variant_t&) override { return consent(); }
    _bstr_t Callback_GetDeviceIdentificationInformation(const CDeviceType&, const _bstr_t&) override
    {
        return u"<Identification/>";
    }
    // Throws a plain text and not an exception class, so the DTM has to cope with a failure that
    // carries no error code of its own.
    _bstr_t Callback_GetTag() const override { return isTagBroken ? throw _bstr_t(u"No tag") : u"Valve 7"; }

    bool isTagBroken = false;
};

// The tests need only its identity, to see whether the DTM keeps the pointer or drops it, so its
// methods do nothing.
class CCommunication final : public ComObject<IFdtCommunication> {
    HRESULT Abort(BSTR) override { return E_NOTIMPL; }
    HRESULT ConnectRequest(IFdtCommunicationEvents*, BSTR, BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT DisconnectRequest(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT TransactionRequest(BSTR, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetSupportedProtocols(BSTR*) override { return E_NOTIMPL; }
    HRESULT SequenceBegin(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceStart(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT SequenceEnd(BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
};

// The object that a DTM is part of; tells when it goes.
class COuterObject final : public ComObject<IUnknown> {
public:
    // The flag is held by reference and written again by the destructor, so it has to outlive the
    // last reference to this object.
    explicit COuterObject(bool& isAlive)
        : m_isAlive(isAlive)
    {
        m_isAlive = true;
    }
    ~COuterObject() override { m_isAlive = false; }

private:
    bool& m_isAlive;
};

// The answer of a call with a result at its end; -2 when it does not answer S_OK.
template <class... Parameters, class... Arguments>
int Ask(CDTMBase& dtm, HRESULT (CDTMBase::*call)(Parameters...), const Arguments&... arguments)
{
    // 5 is neither VARIANT_TRUE (-1) nor VARIANT_FALSE (0), so a method that returns S_OK without
    // writing its result is noticed.
    VARIANT_BOOL result = 5;
    return (dtm.*call)(arguments..., &result) == S_OK ? result : -2;
}

// For methods that end in an out BSTR. It demands S_OK and a non-null text even where a call is
// refused, so a refusal shows as an empty string.
template <class... Parameters, class... Arguments>
std::string Read(CDTMBase& dtm, HRESULT (CDTMBase::*call)(Parameters...), const Arguments&... arguments)
{
    _bstr_t text;
    EXPECT_EQ(S_OK, (dtm.*call)(arguments..., text.GetAddress()));
    EXPECT_NE(nullptr, text.GetBSTR()); // also after a failure
    return text.ToUtf8();
}

class ObjectTest : public FrameFixture {
protected:
    // Replaces the DTM of the fixture before SetUp runs. device points into the object that dtm
    // owns and is valid only as long as dtm holds it.
    ObjectTest()
    {
        auto made = std::make_unique<CTestDevice>();
        device = made.get();
        dtm = std::move(made);
    }
    int InitNew()
    {
        // _InitNew is overloaded, so the cast has to pick the form with a device type before the
        // template arguments can be deduced.
        return Ask(
            *dtm, static_cast<HRESULT (CDTMBase::*)(const _bstr_t&, VARIANT_BOOL*)>(&CDTMBase::_InitNew), DeviceType);
    }
    // Leads from a state that allows _InitNew to Configured and empties the list of calls. A
    // failed ASSERT leaves only this helper; the calling test goes on.
    void Configure()
    {
        ASSERT_EQ(VARIANT_TRUE, InitNew());
        ASSERT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_Config, Planner));
        frame->TakeCalls();
    }

    CTestDevice* device;
    // The way through IUpdateUI settles from which interface of the control IUnknown is taken.
    const ComPtr<IUnknown> control = ComPtr<IUpdateUI>(MakeObject<CHostedControl>());
};

}

TEST_F(ObjectTest, StartsANewLifeStepByStep)
{
    EXPECT_EQ(EDtmState::NewEnabled, dtm->GetState());
    // Neither call is due in NewEnabled. A refusal is S_OK with VARIANT_FALSE; a failing HRESULT
    // would make Ask return -2.
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_Environment, u"SYS", frame));
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_Config, Planner));

    // A refused device type is reported to the frame and leaves the state alone, so the same call
    // can succeed afterwards.
    device->isTypeSupported = false;
    EXPECT_EQ(VARIANT_FALSE, InitNew());
    EXPECT_THAT(frame->TakeCalls(), ElementsAre("OnErrorMessage SYS|Device type not supported"));
    EXPECT_EQ(EDtmState::NewEnabled, dtm->GetState());

    device->isTypeSupported = true;
    EXPECT_EQ(VARIANT_TRUE, InitNew());
    EXPECT_EQ(u"Y6 PA", dtm->GetDeviceType().GetVerInfo_Name());
    // A document without a user is refused and the state stays Running, from which a proper one
    // still leads to Configured.
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_Config, u"<Nobody/>"));
    EXPECT_EQ(EDtmState::Running, dtm->GetState());
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_Config, Planner));
    EXPECT_EQ(EDtmState::Configured, dtm->GetState());
    EXPECT_EQ(E_POINTER, dtm->_Config(Planner, nullptr));
}

TEST_F(ObjectTest, LogsARefusedCallUnderTheTag)
{
    // Has to exist before the refused call, whose entry it collects.
    const CapturedLog log;
    Enter(EDtmState::Online);
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_Config, Planner));
    const std::string text = log.Text();
    // The text between the parentheses is left out of both comparisons and may therefore vary.
    EXPECT_THAT(text, HasSubstr("Level: 1, Valve 7\r\nCDTMBaseImpl::VerifyCondition ("));
    EXPECT_THAT(text, HasSubstr(")\r\nOperation rejected by the state machine\r\nIDtm::Config [State:Online]\r\n"));
}

TEST_F(ObjectTest, SpeaksTheFdtVersionOfItsFrame)
{
    // Only a complete 1.2.0 selects 1.2, and the build plays no part. Empty text, broken XML or a
    // missing major or release all lead to 1.2.1, and the version is also found below another
    // root. Major 2 is refused.
    const struct {
        const OLECHAR* document;
        int result;
        EFdtVersion version;
    } cases[] = {
        { u"", VARIANT_TRUE, EFdtVersion::Fdt_1_2_1 },
        { u"<V major='1' minor='2' release='0' build='9'/>", VARIANT_TRUE, EFdtVersion::Fdt_1_2 },
        { u"<A><V major='1' minor='2' release='1'/></A>", VARIANT_TRUE, EFdtVersion::Fdt_1_2_1 },
        { u"<V major='1' minor='2'/>", VARIANT_TRUE, EFdtVersion::Fdt_1_2_1 },
        { u"<V minor='2' release='0'/>", VARIANT_TRUE, EFdtVersion::Fdt_1_2_1 },
        { u"<V major='1'", VARIANT_TRUE, EFdtVersion::Fdt_1_2_1 },
        { u"<V major='2' minor='0' release='0'/>", VARIANT_FALSE, EFdtVersion::Fdt_1_2 },
    };
    for (const auto& [document, result, version] : cases) {
        // Each case starts again from the same state and from version 1.2. So an expected 1.2.1
        // proves a change, and the refused 2.0 proves that the version is left alone.
        Enter(EDtmState::ExistingCreated);
        dtm->SetFdtVersion(EFdtVersion::Fdt_1_2);
        EXPECT_EQ(result, Ask(*dtm, &CDTMBase::_Environment2, u"NEW", frame, document)) << _bstr_t(document).ToUtf8();
        EXPECT_EQ(version, dtm->GetFdtVersion()) << _bstr_t(document).ToUtf8();
    }
}

TEST_F(ObjectTest, ChangesItsLanguageOnce)
{
    EXPECT_EQ(u"1033", dtm->GetLanguage());
    // 1033 is already in force, so the call succeeds without telling the frame. The change to 1031
    // makes the DTM report changed functions once.
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_SetLanguage, 1033));
    EXPECT_THAT(frame->TakeCalls(), IsEmpty());
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_SetLanguage, 1031));
    EXPECT_THAT(frame->TakeCalls(), ElementsAre("OnFunctionChanged SYS"));
    EXPECT_EQ(u"1031", dtm->GetLanguage());
}

TEST_F(ObjectTest, KeepsCommunicationOnlyWithTheDevicesConsent)
{
    Configure();
    const ComPtr<IFdtCommunication> communication = MakeObject<CCommunication>();
    // A refusal and an exception must end alike: VARIANT_FALSE, unchanged state and no pointer
    // kept. The second lambda needs its return type, since a body that only throws would be void
    // and not fit the function type.
    for (const std::function<bool()>& refusal : std::initializer_list<std::function<bool()>> {
             [] { return false; }, []() -> bool { throw std::runtime_error("Broken"); } }) {
        device->consent = refusal;
        EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_SetCommunication, communication));
        EXPECT_EQ(EDtmState::Configured, dtm->GetState());
        EXPECT_FALSE(dtm->GetCommunication());
    }
    device->consent = [] { return true; };
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_SetCommunication, communication));
    EXPECT_EQ(EDtmState::CommunicationSet, dtm->GetState());
    EXPECT_EQ(communication, dtm->GetCommunication());
    // Release is refused while communication is set; the DTM has to go back to Configured first.
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_PrepareToRelease));
    frame->TakeCalls();

    // A busy DTM refuses before anything is reported, and the same request works once it is idle.
    dtm->SetBusy(true);
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_PrepareToReleaseCommunication));
    dtm->SetBusy(false);
    device->completesAsynchronously = true;
    // The request is accepted, but the frame hears nothing yet because the device finishes later.
    // The DTM can be asked again, and the second time it reports completion itself before the call
    // returns.
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrepareToReleaseCommunication));
    EXPECT_THAT(frame->TakeCalls(), IsEmpty());
    device->completesAsynchronously = false;
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrepareToReleaseCommunication));
    EXPECT_THAT(frame->TakeCalls(), ElementsAre("OnPreparedToReleaseCommunication SYS"));

    // The pointer is dropped only in this second step; the preparation alone does not end the
    // communication.
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_ReleaseCommunication));
    EXPECT_EQ(EDtmState::Configured, dtm->GetState());
    EXPECT_FALSE(dtm->GetCommunication());
}

TEST_F(ObjectTest, IsDeletedOnlyWithoutOpenControls)
{
    Configure();
    ASSERT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_RegisterActiveXControl, u"A.B", u"id-1", control, VARIANT_BOOL(1)));
    // An open control blocks deletion. It is registered as id-1 and removed as ID-1, so the ids
    // have to match without regard to case.
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_PrepareToDelete));
    ASSERT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_UnregisterActiveXControl, u"ID-1", VARIANT_FALSE));
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrepareToDelete));
    EXPECT_EQ(EDtmState::Destroyed, dtm->GetState());
}

TEST_F(ObjectTest, SharesOneLockOfTheDataSetAmongItsControls)
{
    Configure();
    // The first control makes the DTM lock the data set at the frame. The second shares that lock,
    // so the frame is asked once for two registrations.
    for (const OLECHAR* id : { u"1", u"2" })
        EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_RegisterActiveXControl, u"A.B", id, control, VARIANT_TRUE));
    EXPECT_THAT(frame->TakeCalls(), testing::Contains("LockDataSet SYS").Times(1));
    // One control is left and still needs the lock, so the frame must not get an unlock before the
    // second one goes.
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_UnregisterActiveXControl, u"1", VARIANT_TRUE));
    EXPECT_THAT(frame->TakeCalls(), testing::Not(testing::Contains("UnlockDataSet SYS")));
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_UnregisterActiveXControl, u"2", VARIANT_TRUE));
    EXPECT_THAT(frame->TakeCalls(), testing::Contains("UnlockDataSet SYS").Times(1));
    // The last control has given the lock back, so there is nothing left to unlock.
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_UnlockDataSet));

    // While the frame holds the data set itself.
    EXPECT_EQ(S_OK, dtm->_OnLockDataSet(u"SYS", u"Somebody"));
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_LockDataSet));
    // Although the answer is VARIANT_FALSE, the hold of the frame is over, as the successful lock
    // in the next step shows.
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_OnUnlockDataSet, u"SYS", u"Somebody"));
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_LockDataSet));
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_UnlockDataSet));
}

TEST_F(ObjectTest, TakesParametersOnlyFromThoseWhoMay)
{
    Configure();
    const auto set = [&](const OLECHAR* document) { return Ask(*dtm, &CDTMBase::_SetParameters, u"", document); };
    const std::string notAccepted = "OnErrorMessage SYS|The parameter document was not accepted";

    // The device accepts the document but reports no change, so the state of the data set stays 0.
    EXPECT_EQ(VARIANT_TRUE, set(Parameters));
    EXPECT_EQ(0, dtm->GetDataSetState());
    EXPECT_EQ(VARIANT_FALSE, set(u"<broken"));
    EXPECT_EQ(VARIANT_FALSE, set(u"<FDT xmlns='x-schema:Other.xml'/>"));
    // The comma sets the flag before the call is made. The change it reports moves the state from
    // 0 to 1 and leads to a request to save.
    EXPECT_EQ(VARIANT_TRUE, (device->parametersChange = true, set(Parameters)));
    EXPECT_EQ(1, dtm->GetDataSetState());
    // Covers all four documents sent so far. Two were refused, which gives two pairs of error
    // texts. The one with the foreign schema still takes the lock, so three of the four lock and
    // unlock.
    const std::vector<std::string> calls = frame->TakeCalls();
    EXPECT_THAT(calls, testing::Contains("OnErrorMessage SYS|Invalid XML format").Times(2));
    EXPECT_THAT(calls, testing::Contains(notAccepted).Times(2));
    EXPECT_THAT(calls, testing::Contains("SaveRequest SYS"));
    EXPECT_EQ(3, std::count(calls.begin(), calls.end(), "LockDataSet SYS")); // not for the broken one
    EXPECT_EQ(3, std::count(calls.begin(), calls.end(), "UnlockDataSet SYS"));

    // When the frame refuses the lock, the DTM stops there: no unlock for a lock it never had, and
    // no error message.
    frame->answer = VARIANT_FALSE;
    EXPECT_EQ(VARIANT_FALSE, set(Parameters));
    EXPECT_THAT(frame->TakeCalls(), ElementsAre("LockDataSet SYS"));
    frame->answer = VARIANT_TRUE;

    // Back to Running, because a user can be set there; in Configured the DTM would keep the
    // planning engineer.
    Enter(EDtmState::Running);
    Ask(*dtm, &CDTMBase::_Config,
        u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><User userLevel='observer'/></FDT>");
    // The user level is checked before the lock, so the list holds two messages and no call for
    // the data set.
    EXPECT_EQ(VARIANT_FALSE, set(Parameters));
    EXPECT_THAT(
        frame->TakeCalls(), ElementsAre("OnErrorMessage SYS|Permission not granted due to user level", notAccepted));
}

// Each frame brings schemas of its own FDT version.
TEST_F(ObjectTest, PutsADocumentThatTheFramesSchemasRefuseIntoItsForm)
{
    const TemporaryFolder folder;
    // The closed content model knows major and minor only, so a release attribute makes a document
    // invalid. The stream is a temporary and closes at the end of this statement, before the
    // folder is loaded.
    std::ofstream(folder.Path() / "DTMInformationSchema.xml")
        << "<Schema xmlns='urn:schemas-microsoft-com:xml-data' xmlns:dt='urn:schemas-microsoft-com:datatypes'>"
           "<AttributeType name='major'/><AttributeType name='minor'/>"
           "<ElementType name='FDTVersion' content='empty' model='closed'><attribute type='major'/><attribute "
           "type='minor'/></ElementType>"
           "<ElementType name='FDT' content='eltOnly' model='closed'><element "
           "type='FDTVersion'/></ElementType></Schema>";
    ASSERT_TRUE(GetXMLLoader().LoadSchemaFolder(Platform::FromFileSystemPath(folder.Path()), true));

    // Valid under the schema, so it must come back character for character; the double quotes
    // would reveal a rewritten document.
    device->information = u"<FDT xmlns=\"x-schema:DTMInformationSchema.xml\"><FDTVersion major=\"1\"/></FDT>";
    EXPECT_EQ(device->information.ToUtf8(), Read(*dtm, &CDTMBase::_GetInformation));
    // The release attribute violates the schema, so the DTM has to deliver the document without
    // it.
    device->information
        = u"<FDT xmlns='x-schema:DTMInformationSchema.xml'><FDTVersion major='1' minor='2' release='1'/></FDT>";
    EXPECT_THAT(Read(*dtm, &CDTMBase::_GetInformation), testing::Not(HasSubstr("release")));
    // From this version on the document is passed on unchanged, although the loaded schema still
    // refuses it.
    dtm->SetFdtVersion(EFdtVersion::Fdt_1_2_1);
    EXPECT_EQ(device->information.ToUtf8(), Read(*dtm, &CDTMBase::_GetInformation));
    // The loader is shared by the process, so the small schema has to go before other tests load
    // documents.
    GetXMLLoader().ResetSchemaCache();
}

TEST_F(ObjectTest, IdentifiesADeviceTypeOnItsProtocols)
{
    const TemporaryFolder folder;
    // A protocol counts as known to the frame when its schema path has a folder of that name.
    std::filesystem::create_directories(folder.Path() / "Schemas" / "BUS");
    // Set before _Environment, by which the DTM gets to know this frame.
    frame->schemaPath = folder / u"Schemas";
    // The fixture has already left this state, and _Environment is refused later on.
    Enter(EDtmState::ExistingCreated);
    ASSERT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_Environment, u"SYS", frame));
    const auto identify = [&](const _bstr_t& deviceType, const OLECHAR* protocol) {
        return Read(*dtm, &CDTMBase::_GetDeviceIdentificationInformation, deviceType, protocol);
    };

    // Asked in lower case while the device type says BUS, so the case of a protocol name must not
    // matter.
    EXPECT_EQ("<Identification/>", identify(DeviceType, u"bus"));
    EXPECT_THAT(frame->TakeCalls(), IsEmpty());
    // A protocol that the device type does not list gives empty text, and the frame is told why.
    EXPECT_EQ("", identify(DeviceType, u"OTHER"));
    EXPECT_THAT(frame->TakeCalls(), ElementsAre("OnErrorMessage SYS|Protocol is not supported"));
    // A name that leads out of the folder is no protocol, even when something is there.
    const _bstr_t outside = u"<fdt:DtmDeviceType xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:BusCategories>"
                            u"<fdt:BusCategory busCategory='..\\Schemas'/></fdt:BusCategories></fdt:DtmDeviceType>";
    // Here the device type does list the name, so the identification is still delivered and only
    // the missing schema is reported.
    EXPECT_EQ("<Identification/>", identify(outside, u"..\\Schemas"));
    EXPECT_THAT(frame->TakeCalls(), ElementsAre("OnErrorMessage SYS|Protocol specific schema not found"));
}

TEST_F(ObjectTest, DescribesItselfToItsControls)
{
    Configure();
    dtm->SetIsModifiedInDevice(true);
    // The second call changes nothing, so one notification is expected for both.
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrivateDialogEnabled, VARIANT_TRUE));
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrivateDialogEnabled, VARIANT_TRUE));
    EXPECT_THAT(frame->TakeCalls(), ElementsAre("OnFunctionChanged SYS"));
    // The fragment fixes the order of the attributes as well as their values. Name and user level
    // come from the two documents that Configure passed.
    EXPECT_THAT(Read(*dtm, &CDTMBase::_GetDTMInfo),
        HasSubstr("<DTMInfo state=\"Configured\" dataSetState=\"default\" tag=\"Valve 7\" name=\"Y6 PA\" "
                  "userLevel=\"planningEngineer\" isPrivateDialogEnabled=\"1\" modifiedInDevice=\"1\"/>"));
    // 1 is not VARIANT_TRUE and therefore switches the private dialog off, although it was on and
    // the call succeeds.
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrivateDialogEnabled, VARIANT_BOOL(1)));
    EXPECT_FALSE(dtm->IsPrivateDialogEnabled());
}

TEST_F(ObjectTest, TellsItsControlsOfFailures)
{
    Configure();
    _variant_t value;
    EXPECT_EQ(S_OK, dtm->_GetItem(u"Any", &value));
    EXPECT_EQ(u"item", value.ToText());

    device->consent = []() -> bool { throw CBaseException(u"here", 524, u"Any"); };
    // Codes of the DTM are added to 0x80040000; 524 is 0x20C, which gives 0x8004020C.
    constexpr HRESULT NotFound = static_cast<HRESULT>(0x80040000 + 524);
    // Starts as VARIANT_TRUE, so the later comparison shows that the failing method wrote its
    // answer.
    VARIANT_BOOL isAccepted = VARIANT_TRUE;
    EXPECT_EQ(NotFound, dtm->_SetItem(u"Any", value, &isAccepted));
    EXPECT_EQ(VARIANT_FALSE, isAccepted);
    EXPECT_EQ(NotFound, dtm->_GetItem(u"Any", &value));
    // A failed read leaves the value of the earlier successful one in place.
    EXPECT_EQ(u"item", value.ToText());
    ComPtr<IErrorInfo> errorInfo;
    // COM keeps the error object for each thread and hands it out once, so it has to be fetched
    // here before another call replaces it.
    ASSERT_EQ(S_OK, GetErrorInfo(errorInfo.GetAddress()));
    _bstr_t description;
    errorInfo->GetDescription(description.GetAddress());
    // The description is the text that belongs to code 524, not one of the two strings passed to
    // the exception.
    EXPECT_EQ(u"Item was not found in the collection", description);

    device->isTagBroken = true;
    _bstr_t document;
    // The text thrown for the tag has no code, so the general 512 is used, giving 0x80040200. The
    // caller still gets an element that can be parsed.
    EXPECT_EQ(static_cast<HRESULT>(0x80040000 + 512), dtm->_GetDTMInfo(document.GetAddress()));
    EXPECT_EQ(u"<DTMInfo/>", document);
}

namespace {

// A DTM inside an outer object, as a frame holds one.
class ObjectReleaseTest : public ObjectTest {
protected:
    // Replaces the inherited set-up and does not call it, because the DTM has to be initialised
    // with an outer object here.
    void SetUp() override
    {
        ComPtr<IUnknown> outer = MakeObject<COuterObject>(isAlive);
        ASSERT_TRUE(dtm->Initialize(nullptr, outer));
        // Gives up the reference of the test. From here on the DTM holds the outer object, and
        // isAlive tells when it lets go.
        outer.Reset();
        ASSERT_TRUE(isAlive);
        // The persistence call without a device type comes before the environment; Configure then
        // makes the one with a device type.
        ASSERT_EQ(S_OK, dtm->_InitNew());
        ASSERT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_Environment, u"SYS", frame));
        Configure();
    }

    bool isAlive = false;
};

}

TEST_F(ObjectReleaseTest, SavesFirstAndGoesOnceTheCallHasReturned)
{
    // The frame saves while the DTM waits inside its request, so _Save must be allowed in the
    // middle of _PrepareToRelease.
    frame->onCall = [&](const std::string& call) {
        if (call == "SaveRequest SYS") {
            EXPECT_EQ(S_OK, dtm->_Save(Platform::CreateMemoryStream(), true));
        }
    };
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrepareToRelease));
    EXPECT_EQ(EDtmState::Zombie, dtm->GetState());
    // Saving lies between lock and unlock, and the changed parameters are reported before the data
    // set is given back.
    EXPECT_THAT(frame->TakeCalls(),
        ElementsAre("LockDataSet SYS", "SaveRequest SYS", "OnParameterChanged SYS|", "UnlockDataSet SYS"));
    // The end waits for a message, so the object survives the return of the call that released it.
    EXPECT_TRUE(isAlive);
    // The DTM is already a Zombie, so a second release is refused even before the messages are
    // handled.
    EXPECT_EQ(VARIANT_FALSE, Ask(*dtm, &CDTMBase::_PrepareToRelease));

    // Handles the waiting message: the frame is told first, then the outer object goes.
    PumpMessagesExceptInput();
    EXPECT_THAT(frame->TakeCalls(), ElementsAre("OnPreparedToRelease SYS"));
    EXPECT_FALSE(isAlive);
}

// A frame that asks the user whether to save dispatches messages, and the user closes the project once more.
TEST_F(ObjectReleaseTest, MayEndInsideTheCallThatReleasesIt)
{
    frame->onCall = [&](const std::string& call) {
        if (call != "SaveRequest SYS")
            return;
        // The nested release asks for saving as well; without this the hook would call itself
        // again and again.
        frame->onCall = {};
        EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrepareToRelease));
        // Ends the DTM for its outer object while the first _PrepareToRelease is still waiting for
        // the frame to return.
        PumpMessagesExceptInput();
        EXPECT_FALSE(isAlive);
    };
    // The first call must finish with a yes although the release was completed inside it, and the
    // frame may be told of the end only once.
    EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrepareToRelease));
    PumpMessagesExceptInput();
    EXPECT_THAT(frame->TakeCalls(), testing::Contains("OnPreparedToRelease SYS").Times(1));
}

TEST_F(ObjectReleaseTest, EndsFromEveryStateWithoutCommunication)
{
    // None of these states has communication set, so the release needs no other call before it,
    // even where initialisation was never finished.
    for (const EDtmState state : { EDtmState::Up, EDtmState::NewCreated, EDtmState::NewEnabled,
             EDtmState::ExistingCreated, EDtmState::Running, EDtmState::Destroyed }) {
        bool isOtherAlive = false;
        CTestDevice other;
        // The outer object is handed over as a temporary, so the DTM holds the only lasting
        // reference.
        ASSERT_TRUE(other.Initialize(nullptr, MakeObject<COuterObject>(isOtherAlive)));
        // Sets the state directly, without the calls that would normally lead to it.
        other.SetState(state, true, {});
        EXPECT_EQ(VARIANT_TRUE, Ask(other, &CDTMBase::_PrepareToRelease)) << static_cast<int>(state);
        PumpMessagesExceptInput();
        EXPECT_FALSE(isOtherAlive);
    }
}

TEST_F(ObjectReleaseTest, OutlivesTheCloseRequestFromWhichItIsReleased)
{
    // The release comes from inside the frame's answer to a request of the DTM, so the DTM has to
    // keep itself until that request returns.
    frame->onCall = [&](const std::string& call) {
        if (call != "CloseActiveXControlRequest id")
            return;
        EXPECT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrepareToRelease));
        PumpMessagesExceptInput();
        // The frame may wait here for the end of the release.
        EXPECT_EQ(frame->calls.back(), "OnPreparedToRelease SYS");
        // The frame has been told of the end, yet the outer object must stay, because
        // _CloseRequest is still running on the DTM.
        EXPECT_TRUE(isAlive);
    };
    EXPECT_EQ(S_OK, dtm->_CloseRequest(u"id"));
    // What was held back during the request is finished by now or in this round of messages.
    PumpMessagesExceptInput();
    EXPECT_FALSE(isAlive);
}

TEST_F(ObjectReleaseTest, StaysForAChannelThatTheFrameKeeps)
{
    // A channel keeps the outer object alive through its own reference, independent of the DTM's
    // release.
    ComPtr<IFdtChannel> channel = dtm->CreateChannel(0, dtm.get(), nullptr, nullptr, 0);
    dtm->AddChannel(u"PV", channel);
    ASSERT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrepareToRelease));
    PumpMessagesExceptInput();
    EXPECT_TRUE(isAlive);
    _bstr_t path;
    // The kept channel must stay callable after the release: it succeeds with an empty path
    // instead of reaching into a DTM that has ended.
    EXPECT_EQ(S_OK, channel->GetChannelPath(path.GetAddress()));
    EXPECT_TRUE(path.empty());
    // The channel held the last reference, so the outer object goes at once, without another round
    // of messages.
    channel.Reset();
    EXPECT_FALSE(isAlive);
}

TEST_F(ObjectReleaseTest, RefusesEveryCallThatComesTooLate)
{
    ASSERT_EQ(VARIANT_TRUE, Ask(*dtm, &CDTMBase::_PrepareToRelease));
    PumpMessagesExceptInput();
    // Takes away the calls of the release itself, so that the empty list at the end speaks for the
    // late calls alone.
    frame->TakeCalls();

    using InitNewBody = HRESULT (CDTMBase::*)(const _bstr_t&, VARIANT_BOOL*);
    const VARIANT_BOOL yes = VARIANT_TRUE;
    // A typed null pointer, since a bare nullptr would not convert to the reference parameter in
    // the way that the template passes it on.
    const ComPtr<IFdtCommunication> none;
    // The 0 is VARIANT_FALSE together with S_OK: late calls with a result are refused as in any
    // forbidden state and do not fail as COM calls.
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_Environment, u"SYS", frame));
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_Environment2, u"SYS", frame, u""));
    EXPECT_EQ(0, Ask(*dtm, static_cast<InitNewBody>(&CDTMBase::_InitNew), DeviceType));
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_SetCommunication, none));
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_PrepareToRelease));
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_SetParameters, u"", Parameters));
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_InvokeFunctionRequest, u"id", u""));
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_LockDataSet));
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_UnlockDataSet));
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_OnUnlockDataSet, u"", u""));
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_RegisterActiveXControl, u"A", u"id", frame, yes));
    EXPECT_EQ(0, Ask(*dtm, &CDTMBase::_UnregisterActiveXControl, u"id", yes));
    EXPECT_EQ("", Read(*dtm, &CDTMBase::_GetInformation));
    EXPECT_EQ("", Read(*dtm, &CDTMBase::_GetParameters, u""));
    EXPECT_EQ("", Read(*dtm, &CDTMBase::_GetFunctions, u""));
    IFdtChannelCollection* channels = nullptr;
    // A collection that cannot be delivered is a null pointer with S_OK, so callers have to test
    // the pointer and not just the result.
    EXPECT_EQ(S_OK, dtm->_GetChannels(&channels));
    EXPECT_EQ(nullptr, channels);
    _bstr_t document;
    EXPECT_TRUE(FAILED(dtm->_GetDTMInfo(document.GetAddress())));
    std::uint64_t size = 1;
    // The persistence methods have no result argument, so E_FAIL is their only way to refuse.
    EXPECT_EQ(E_FAIL, dtm->_GetSizeMax(&size));
    EXPECT_EQ(E_FAIL, dtm->_InitNew());
    EXPECT_EQ(E_FAIL, dtm->_Load(Platform::CreateMemoryStream()));
    EXPECT_EQ(E_FAIL, dtm->_Save(Platform::CreateMemoryStream(), true));
    // Mere notices to the DTM are accepted and ignored.
    EXPECT_EQ(S_OK, dtm->_CloseRequest(u"id"));
    EXPECT_EQ(S_OK, dtm->_OnLockDataSet(u"", u""));

    // Threads of the device may still report.
    dtm->SignalFunctionChanged();
    // Late reports from the device must neither bring the DTM out of Zombie nor reach the frame.
    dtm->SetDataSetState(1);
    EXPECT_FALSE(dtm->LockDataSet());
    EXPECT_EQ(EDtmState::Zombie, dtm->GetState());
    EXPECT_THAT(frame->TakeCalls(), IsEmpty());
}

// The outside server that supplies the channel dictionary is missing: the likeliest way to fail.
TEST(ObjectCreationTest, LeavesNothingBehindWhenItFails)
{
    CoInitialize();
    // The class object has to be registered before Initialize, which then receives E_FAIL instead
    // of a dictionary.
    Platform::RegisterClassObject(
        CLSID_ChannelDictionary, Platform::MakeClassFactory([](IUnknown*, REFIID, void**) { return E_FAIL; }));
    bool isAlive = false;
    auto dtm = std::make_unique<CTestDtm>();
    {
        const CapturedLog log;
        const ComPtr<IUnknown> outer = MakeObject<COuterObject>(isAlive);
        static const char AddressInModule = 0;
        EXPECT_FALSE(dtm->Initialize(&AddressInModule, outer));
        EXPECT_THAT(log.Text(), HasSubstr("Failed to create a COM object"));
        // Here the reference of the test still holds the outer object. Once the block ends,
        // isAlive turns false only if the failed Initialize kept no reference.
        EXPECT_TRUE(isAlive);
    }
    EXPECT_FALSE(isAlive);
    dtm.reset();
    PumpMessagesExceptInput(); // the closed decoupler must not look for the DTM
    // Has to come before the second attempt, which would otherwise meet the failing factory again.
    Platform::RevokeClassObject(CLSID_ChannelDictionary);

    dtm = std::make_unique<CTestDtm>();
    // Success in the same thread shows that the failed attempt left nothing that blocks a new DTM.
    // An outer object is optional.
    EXPECT_TRUE(dtm->Initialize(nullptr, nullptr));
    dtm->Terminate();
    dtm.reset();
    CoUninitialize();
}

TEST(ObjectCreationTest, TheLastDtmTakesTheTextsWithIt)
{
    CoInitialize();
    CTestDtm first, second;
    ASSERT_TRUE(first.Initialize(nullptr, nullptr));
    ASSERT_TRUE(second.Initialize(nullptr, nullptr));
    // The texts belong to one object shared by both DTMs, not to the one that happens to ask.
    GetLanguageSupport().AddText(u"KEY", u"Text");
    first.Terminate();
    // The repeated call must not count as the end of another DTM; otherwise the text would be lost
    // while second still needs it.
    first.Terminate();
    EXPECT_EQ("Text", Read(second, &CDTMBase::_GetText, u"KEY"));
    second.Terminate();
    // After the last Terminate the text is gone, and a key without text comes back with ## in
    // front. The ended DTM still answers.
    EXPECT_EQ("##KEY", Read(second, &CDTMBase::_GetText, u"KEY"));
    // Both DTMs are destroyed after this line, at the end of the scope, so Terminate has to have
    // given up their COM objects already.
    CoUninitialize();
}
