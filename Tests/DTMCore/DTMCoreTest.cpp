/*
 * Tests the DTM as a COM object and as the keeper of its data set, without a device: its
 * interfaces, aggregation, storing and loading, a second life after a refused or an early load,
 * languages, and what it offers while offline. The tests open the DTM themselves and take it
 * through its life by the same calls as a frame. Where IsUnused ends a test, it checks that the
 * object is really gone.
 */
#include "DTMCore/DTMCore.h"
#include "Frame/Bytes.h"
#include "Platform/Xml/Dom.h"
#include "Tests/DTMCore/DtmInFrame.h"

#include <gmock/gmock.h>

#include <algorithm>

using testing::AllOf;
using testing::HasSubstr;

namespace {

// An object that has a DTM as a part of itself.
class COuterObject final : public ComObject<IUpdateUI> {
public:
    // The DTM's own IUnknown, which alone keeps the part alive. The other interfaces of the part
    // count their references on this outer object, as COM demands of aggregation.
    ComPtr<IUnknown> inner;

    HRESULT UpdateUI(LONG, VARIANT) override { return S_OK; }
    HRESULT QueryInterface(REFIID iid, void** object) override
    {
        const HRESULT result = ComObject::QueryInterface(iid, object);
        // Only what this object lacks is looked for in the part, so its own IUnknown and IUpdateUI
        // come first.
        return result == E_NOINTERFACE && inner ? inner->QueryInterface(iid, object) : result;
    }
};

}

using DTMCoreTest = DtmInFrame;

TEST_F(DTMCoreTest, AnswersForItsInterfaces)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    // Gives the reference back at once; the pointer serves for comparison only, while dtm keeps
    // the object alive. It stays null if the interface is refused.
    const auto find = [&](REFIID iid) {
        void* object = nullptr;
        if (dtm->QueryInterface(iid, &object) == S_OK)
            dtm->Release();
        return object;
    };
    // These two share one pointer because IDtm is reached as the object's dispatch interface.
    EXPECT_EQ(find(IDtm::Iid), find(IDispatch::Iid));
    EXPECT_EQ(find(IDTMCore::Iid), find(IUnknown::Iid));
    EXPECT_EQ(nullptr, find(IPersist::Iid));
    EXPECT_EQ(nullptr, find(IUpdateUI::Iid));
    for (const GUID& iid :
        { IPersistStreamInit::Iid, IDTMBaseServices::Iid, IObserveUIAccess::Iid, IDtmInformation2::Iid })
        EXPECT_NE(nullptr, find(iid));
    EXPECT_TRUE(dtm.Release());
    EXPECT_TRUE(IsUnused());
}

TEST_F(DTMCoreTest, MayBeAPartOfAnotherObject)
{
    const ComPtr<COuterObject> outer = MakeObject<COuterObject>();
    const ComPtr<IUnknown> identity = ComPtr<IUpdateUI>(outer);
    void* refused = nullptr;
    // With an outer object, COM lets a caller ask for IUnknown alone at creation; any other
    // interface has to be refused.
    EXPECT_EQ(CLASS_E_NOAGGREGATION, CoCreateInstance(CLSID_DTMCore, identity.Get(), IDtm::Iid, &refused));
    ASSERT_EQ(S_OK,
        CoCreateInstance(
            CLSID_DTMCore, identity.Get(), IUnknown::Iid, reinterpret_cast<void**>(outer->inner.GetAddress())));
    // The outer object does not know IDtm, so the query goes on to the part.
    ComPtr<IDtm> part = identity;
    ASSERT_TRUE(part);
    // Asked for IUnknown or IUpdateUI, the part must lead back to the outer object, or one object
    // would have two identities.
    EXPECT_EQ(identity, ComPtr<IUnknown>(part));
    EXPECT_TRUE(ComPtr<IUpdateUI>(part));

    EXPECT_EQ(S_OK, ComPtr<IPersistStreamInit>(part)->InitNew());
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return part->Environment(nullptr, nullptr, answer); }));
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return part->PrepareToRelease(answer); }));
    part.Reset();
    // Lets the messages that PrepareToRelease has left behind arrive while the object still
    // exists.
    Platform::DispatchWaiting();
    // The part lives on until inner is dropped, although its last other interface has been given
    // back.
    EXPECT_FALSE(IsUnused());
    outer->inner.Reset();
    EXPECT_TRUE(IsUnused());
}

TEST_F(DTMCoreTest, KeepsTagAndAddressInItsDataSet)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    const auto parameters = [&] { return GetParameters(dtm.As<IDtmParameter>()); };
    // The values of a new data set.
    EXPECT_THAT(parameters(), AllOf(HasSubstr("tag=\"Y6 PA\""), HasSubstr("busAddress=\"1\"")));
    EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), u"FV-7",
        u"<BusInformation><MasterSlaveBus busAddress='42' busMasterConfigurationPart=''/></BusInformation>"));
    // What a document lacks stays, and one with a wrong address is refused whole.
    EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), u"FV-8"));
    // Names neither a tag nor an address, and is accepted without changing either.
    const _bstr_t empty = u"<FDT xmlns='x-schema:DTMParameterSchema.xml'><DtmDevice/></FDT>";
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) {
        return dtm.As<IDtmParameter>()->SetParameters(nullptr, empty.GetBSTR(), answer);
    }));
    EXPECT_FALSE(SetTag(dtm.As<IDtmParameter>(), u"FV-9",
        u"<BusInformation><MasterSlaveBus busAddress='420' busMasterConfigurationPart=''/></BusInformation>"));

    EXPECT_EQ(S_OK, dtm.As<IPersistStreamInit>()->IsDirty());
    std::uint64_t size = 0;
    EXPECT_EQ(S_OK, dtm.As<IPersistStreamInit>()->GetSizeMax(&size));
    const ComPtr<IStream> dataSet = dtm.Save();
    // The size announced has to be the size written, to the byte.
    EXPECT_EQ(ReadAll(dataSet).size(), size);
    const auto fail = [](const ComPtr<IStream>&) { throw std::runtime_error("The disk is full"); };
    EXPECT_THROW(dtm.Store(fail), std::runtime_error);
    // Neither Save nor a Store that fails may mark the data as stored, or the frame would lose the
    // change without asking.
    EXPECT_EQ(S_OK, dtm.As<IPersistStreamInit>()->IsDirty());
    EXPECT_TRUE(dtm.Store([](const ComPtr<IStream>&) {}));
    EXPECT_EQ(S_FALSE, dtm.As<IPersistStreamInit>()->IsDirty());
    EXPECT_TRUE(dtm.Release());
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId, dataSet));
    // FV-7 came with address 42, FV-8 replaced the tag alone, and FV-9 was refused together with
    // its address 420.
    EXPECT_THAT(parameters(), AllOf(HasSubstr("tag=\"FV-8\""), HasSubstr("busAddress=\"42\"")));
    EXPECT_TRUE(dtm.Release());
}

TEST_F(DTMCoreTest, CanStartAnewAfterARefusedDataSet)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), u"FV-7"));
    Bytes stored = ReadAll(dtm.Save());
    EXPECT_TRUE(dtm.Release());
    // The beginning of the element in UTF-16, where each of these letters is followed by a zero
    // byte. Overwriting the bracket makes the XML unreadable but leaves its length as it was.
    const Bytes element = { '<', 0, 'M', 0, 'a', 0, 's', 0 }; // in the bus information
    const auto damaged = std::ranges::search(stored, element).begin();
    // An unsuccessful search returns the end, which must not be written to.
    ASSERT_NE(damaged, stored.end());
    *damaged = 'x';

    // Takes the first steps singly, as Load is meant to fail and the same object has to go on with
    // InitNew.
    ASSERT_TRUE(dtm.Create(CRegisteredDtm::ProgId));
    EXPECT_FALSE(dtm.Load(Platform::CreateMemoryStream(stored.data(), stored.size())));
    EXPECT_TRUE(dtm.InitNew() && dtm.SetEnvironment() && dtm.SetDeviceType() && dtm.SetUser());
    EXPECT_THAT(
        GetParameters(dtm.As<IDtmParameter>()), AllOf(HasSubstr("tag=\"Y6 PA\""), HasSubstr("busAddress=\"1\"")));
    // "Y6 PA" is one character longer than "FV-7", which makes two bytes in UTF-16. Any other
    // difference would be a remnant of the refused data set.
    EXPECT_EQ(stored.size() + 2, ReadAll(dtm.Save()).size()) << "with another tag alone";
    EXPECT_TRUE(dtm.Release());
}

// The frame opens another project, and uses the object again before it has heard that it may let go of it.
TEST_F(DTMCoreTest, LivesOnWithADataSetThatIsLoadedBeforeItsEnd)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), u"FV-7"));
    const ComPtr<IStream> dataSet = dtm.Save();
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrepareToRelease(answer); }));
    // Has to come before DispatchWaiting, which delivers what the former life still had to say;
    // that must not end the new one.
    EXPECT_TRUE(dtm.Load(dataSet));
    Platform::DispatchWaiting();
    ASSERT_TRUE(dtm.SetEnvironment() && dtm.SetUser());
    EXPECT_THAT(GetParameters(dtm.As<IDtmParameter>()), HasSubstr("tag=\"FV-7\""));

    const ComPtr<CHostedControl> control = Show(dtm, u"UI");
    ASSERT_TRUE(control);
    VARIANT_BOOL isTaken = VARIANT_FALSE; // by the thread that ended with the former life
    // Needs a running worker thread, so it shows that loading has brought one back.
    EXPECT_EQ(S_OK, dtm.As<IParameterAccess>()->ManageEditSession(1, 2, nullptr, &isTaken));
    EXPECT_EQ(VARIANT_TRUE, isTaken);
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return control->PrepareToRelease(answer); }));
    EXPECT_TRUE(dtm.Release());
    EXPECT_TRUE(ServeUntil(IsUnused));
}

TEST_F(DTMCoreTest, TellsTheUserInterfacesOfEachDeviceOfAnotherLanguage)
{
    // Has a frame of its own, so that the two devices share no log.
    CHostedDtm other(MakeObject<CFrameContainer>(), u"FV 8");
    std::vector<std::pair<CHostedDtm*, ComPtr<CHostedControl>>> devices;
    for (CHostedDtm* each : { &dtm, &other }) {
        ASSERT_TRUE(each->Open(CRegisteredDtm::ProgId));
        devices.emplace_back(each, Show(*each, u"UI"));
    }
    for (const LONG language : { 1031, 1033 }) {
        for (const auto& [each, control] : devices) {
            // Leaves only the update that this call causes, so that exactly one can be expected.
            control->updates.clear();
            // The second device sets the language that the first has just set, and must still tell
            // its own window.
            EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return (*each)->SetLanguage(language, answer); }));
            EXPECT_TRUE(ServeUntil([&] { return !control->updates.empty(); }));
            EXPECT_THAT(control->updates, testing::ElementsAre("1 <DTMInfo languageChanged='1'/>"));
        }
    }
    for (const auto& [each, control] : devices) {
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return control->PrepareToRelease(answer); }));
        EXPECT_TRUE(each->Release());
    }
}

TEST_F(DTMCoreTest, OffersWhatItCanDoWithoutTheDevice)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    const _bstr_t phase = u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml' operationPhase='runtime'/>";
    // Online functions are offered as well, although no channel has been lent.
    EXPECT_THAT(ReadText([&](BSTR* text) { return dtm->GetFunctions(phase.GetBSTR(), text); }).ToUtf8(),
        AllOf(HasSubstr("fdtOfflineParameterize"), HasSubstr("fdtOnlineParameterize")));

    const IXMLDOMDocument2Ptr information = CreateDomDocument();
    // MSXML finds a prefix in a query only if it is declared here, whatever the document itself
    // declares.
    information->setProperty(u"SelectionNamespaces", u"xmlns:fdt='x-schema:FDTDataTypesSchema.xml'");
    information->loadXML(ReadText([&](BSTR* text) { return dtm.As<IDtmInformation>()->GetInformation(text); }));
    // The DTM's own description of the device type, handed back to it as the question.
    const _bstr_t type = information->selectSingleNode(u"//fdt:DtmDeviceType")->xml();
    const _bstr_t protocol = u"036D1499-387B-11D4-86E1-00E0987270B9";
    EXPECT_THAT(ReadText([&](BSTR* text) {
        return dtm.As<IDtmInformation2>()->GetDeviceIdentificationInformation(type.GetBSTR(), protocol.GetBSTR(), text);
    }).ToUtf8(),
        HasSubstr("profibusident:identNumber=\"9710\""));

    // Nothing may look as if the device could be reached.
    EXPECT_FALSE(dtm.SetCommunication(nullptr));
    EXPECT_FALSE(IsAccepted(
        [&](VARIANT_BOOL* answer) { return dtm.As<IDtmOnlineParameter>()->UploadRequest(nullptr, nullptr, answer); }));
    const ComPtr<IDTMBaseServices> services = dtm.As<IDTMBaseServices>();
    EXPECT_FALSE(IsAccepted([&](VARIANT_BOOL* answer) { return services->SetItem(nullptr, VARIANT {}, answer); }));

    // A language that the DTM lacks leaves the one it has.
    const _bstr_t key = u"ERROR_TEXT_538";
    // The answer is left aside, as it is the text below that has to stay.
    IsAccepted([&](VARIANT_BOOL* answer) { return dtm->SetLanguage(9999, answer); });
    EXPECT_EQ(u"DTM is busy", ReadText([&](BSTR* text) { return services->GetText(key.GetBSTR(), text); }));
    EXPECT_TRUE(dtm.Release());
}
