/*
 * Exercises the DTM's core object through its COM interfaces, with a recording frame as its host.
 * The fixture's Open takes an object through the required sequence of creation, loading or
 * initialising, environment and configuration, and Release ends its life in an orderly way. Tests
 * of identity and aggregation use a shorter sequence without a frame and compare the module's lock
 * count to see that no object stays behind. The last test goes through the registry and the built
 * library instead of the linked class.
 */
#include "DTM/Core/DTMCore.h"
#include "DTM/Foundation/LanguageSupport.h"
#include "DTM/Foundation/MessagePump.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/Registry.h"
#include "Platform/Files/Files.h"
#include "Tests/Framework/RecordingFrame.h"

#include <gmock/gmock.h>

using testing::HasSubstr;

namespace {

constexpr const OLECHAR* Planner
    = u"<FDT xmlns='x-schema:FDTUserInformationSchema.xml'><User userLevel='planningEngineer'/></FDT>";

// Both texts are pasted in unescaped, so they must be fit for XML. With an empty second one the
// document has no bus address.
_bstr_t Parameters(const _bstr_t& tag, const OLECHAR* busInformation)
{
    return u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
           u"<DtmDevice fdt:tag='"
        + tag + u"'>" + busInformation + u"</DtmDevice></FDT>";
}

// What the call puts into its out text.
template <class Call> _bstr_t Read(const Call& call)
{
    _bstr_t text;
    EXPECT_EQ(S_OK, call(text.GetAddress()));
    return text;
}

// An object that has a DTM as a part of itself.
class COuterObject final : public ComObject<IUpdateUI> {
public:
    // The inner object's own IUnknown, which does not pass its calls on to the outer one. It has
    // to be reset for the DTM to go.
    ComPtr<IUnknown> inner;

    HRESULT UpdateUI(LONG, VARIANT) override { return S_OK; }
    HRESULT QueryInterface(REFIID iid, void** object) override
    {
        // The outer object answers first, so IUnknown is its own and the whole keeps a single
        // identity. What it does not know is left to the inner object.
        const HRESULT result = ComObject::QueryInterface(iid, object);
        return result == E_NOINTERFACE && inner ? inner->QueryInterface(iid, object) : result;
    }
};

class DTMCoreTest : public testing::Test {
protected:
    DTMCoreTest() { CoInitialize(); }
    ~DTMCoreTest() override
    {
        // Members are destroyed after this body has run, so the frame must be dropped by hand to
        // go before CoUninitialize.
        frame.Reset();
        CoUninitialize();
    }

    static ComPtr<IDtm> Create()
    {
        ComPtr<IDtm> dtm;
        EXPECT_EQ(S_OK, CDTMCore::Create(nullptr, IDtm::Iid, reinterpret_cast<void**>(dtm.GetAddress())));
        return dtm;
    }
    void Release(ComPtr<IDtm>& dtm)
    {
        VARIANT_BOOL result = VARIANT_FALSE;
        dtm->PrepareToRelease(&result);
        EXPECT_EQ(VARIANT_TRUE, result);
        // Messages that the DTM has posted to itself are served while it still exists; after that
        // the caller's pointer is emptied.
        PumpMessagesExceptInput();
        dtm.Reset();
    }
    // As stored when there is a stream, else new.
    ComPtr<IDtm> Open(const ComPtr<IStream>& stream)
    {
        const ComPtr<IDtm> dtm = Create();
        const ComPtr<IPersistStreamInit> dataSet = dtm;
        // An object is either loaded or initialised as new, never both, and this comes before the
        // environment.
        EXPECT_EQ(S_OK, stream ? dataSet->Load(stream.Get()) : dataSet->InitNew());
        VARIANT_BOOL result = VARIANT_FALSE;
        dtm->Environment(_bstr_t(u"SYS").GetBSTR(), frame.Get(), &result);
        EXPECT_EQ(VARIANT_TRUE, result);
        // A new data set must be told which device it is for, and gets the DTM's own information
        // document. A loaded one skips this step.
        if (!stream) {
            const _bstr_t information
                = Read([&](BSTR* text) { return ComPtr<IDtmInformation>(dtm)->GetInformation(text); });
            dtm->InitNew(information.GetBSTR(), &result);
            EXPECT_EQ(VARIANT_TRUE, result) << information.ToUtf8();
        }
        dtm->Config(_bstr_t(Planner).GetBSTR(), &result);
        EXPECT_EQ(VARIANT_TRUE, result);
        return dtm;
    }
    static bool SetParameters(const ComPtr<IDtmParameter>& dtm, const _bstr_t& document)
    {
        VARIANT_BOOL result = VARIANT_FALSE;
        // A refused document is no failed call: the HRESULT stays S_OK and the out value says no.
        EXPECT_EQ(S_OK, dtm->SetParameters(nullptr, document.GetBSTR(), &result));
        return result == VARIANT_TRUE;
    }
    static std::string GetParameters(const ComPtr<IDtmParameter>& dtm)
    {
        return Read([&](BSTR* text) { return dtm->GetParameters(nullptr, text); }).ToUtf8();
    }

    ComPtr<CFrameContainer> frame = MakeObject<CFrameContainer>();
};

}

TEST_F(DTMCoreTest, AnswersForItsInterfaces)
{
    const ULONG livingObjects = ModuleLocks;
    ComPtr<IDtm> dtm = Create();
    // Gives an address for comparison only. The reference is returned at once, as dtm keeps the
    // object alive.
    const auto find = [&](REFIID iid) {
        void* object = nullptr;
        if (dtm->QueryInterface(iid, &object) == S_OK)
            dtm->Release();
        return object;
    };
    EXPECT_EQ(find(IDtm::Iid), find(IDispatch::Iid));
    // COM compares objects by their IUnknown pointer; here it is the same as that of IDTMCore.
    EXPECT_EQ(find(IDTMCore::Iid), find(IUnknown::Iid));
    // IPersistStreamInit derives from IPersist, yet the base is not answered for.
    EXPECT_EQ(nullptr, find(IPersist::Iid));
    EXPECT_EQ(nullptr, find(IUpdateUI::Iid));
    for (const GUID& iid :
        { IPersistStreamInit::Iid, IDTMBaseServices::Iid, IObserveUIAccess::Iid, IDtmInformation2::Iid })
        EXPECT_NE(nullptr, find(iid));
    VARIANT_BOOL result = VARIANT_FALSE;
    ComPtr<IPersistStreamInit>(dtm)->InitNew();
    dtm->Environment(nullptr, nullptr, &result);
    Release(dtm);
    EXPECT_EQ(livingObjects, ModuleLocks);
}

TEST_F(DTMCoreTest, MayBeAPartOfAnotherObject)
{
    const ComPtr<COuterObject> outer = MakeObject<COuterObject>();
    // Counted after the outer object is made, since that one is still alive at the end.
    const ULONG livingObjects = ModuleLocks;
    void* refused = nullptr;
    const ComPtr<IUnknown> identity = ComPtr<IUpdateUI>(outer);
    // With an outer object, COM allows a new object to be asked for IUnknown alone.
    EXPECT_EQ(CLASS_E_NOAGGREGATION, CDTMCore::Create(identity.Get(), IDtm::Iid, &refused));
    ASSERT_EQ(
        S_OK, CDTMCore::Create(identity.Get(), IUnknown::Iid, reinterpret_cast<void**>(outer->inner.GetAddress())));
    // The query goes to the outer object and on to the inner one. The DTM's interface then hands
    // queries back to the outer object, which is why IUpdateUI is found here though a DTM by
    // itself lacks it.
    ComPtr<IDtm> dtm = identity;
    ASSERT_TRUE(dtm);
    EXPECT_EQ(identity, ComPtr<IUnknown>(dtm));
    EXPECT_TRUE(ComPtr<IUpdateUI>(dtm));

    VARIANT_BOOL result = VARIANT_FALSE;
    ComPtr<IPersistStreamInit>(dtm)->InitNew();
    dtm->Environment(nullptr, nullptr, &result);
    Release(dtm);
    outer->inner.Reset();
    EXPECT_EQ(livingObjects, ModuleLocks);
}

TEST_F(DTMCoreTest, KeepsTagAndAddressInItsDataSet)
{
    ComPtr<IDtm> dtm = Open(nullptr);
    EXPECT_THAT(GetParameters(dtm), testing::AllOf(HasSubstr("tag=\"Y6 PA\""), HasSubstr("busAddress=\"1\"")));
    EXPECT_TRUE(SetParameters(dtm,
        Parameters(u"FV-7",
            u"<BusInformation><MasterSlaveBus busAddress='42' busMasterConfigurationPart=''/></BusInformation>")));
    // A document without an address leaves it, one with a wrong address is refused whole.
    EXPECT_TRUE(SetParameters(dtm, Parameters(u"FV-8", u"")));
    // PROFIBUS addresses end at 126, so 420 is refused, and the new tag FV-9 with it. The reloaded
    // data set below therefore shows FV-8 and the earlier address 42.
    EXPECT_FALSE(SetParameters(dtm,
        Parameters(u"FV-9",
            u"<BusInformation><MasterSlaveBus busAddress='420' busMasterConfigurationPart=''/></BusInformation>")));

    const ComPtr<IStream> stream = Platform::CreateMemoryStream();
    const ComPtr<IPersistStreamInit> dataSet = dtm;
    EXPECT_EQ(S_OK, dataSet->IsDirty());
    // The 1 asks for the dirty flag to be cleared, which the next line checks.
    EXPECT_EQ(S_OK, dataSet->Save(stream.Get(), 1));
    EXPECT_EQ(S_FALSE, dataSet->IsDirty());
    Release(dtm);

    // Saving leaves the position behind the data, so loading has to start from the beginning
    // again.
    stream->Seek(0, EStreamSeek::Set, nullptr);
    dtm = Open(stream);
    EXPECT_THAT(GetParameters(dtm), testing::AllOf(HasSubstr("tag=\"FV-8\""), HasSubstr("busAddress=\"42\"")));
    Release(dtm);
}

TEST_F(DTMCoreTest, OffersWhatItCanDoWithoutTheDevice)
{
    ComPtr<IDtm> dtm = Open(nullptr);
    const _bstr_t phase = u"<FDT xmlns='x-schema:FDTOperationPhaseSchema.xml' operationPhase='runtime'/>";
    const std::string functions = Read([&](BSTR* text) { return dtm->GetFunctions(phase.GetBSTR(), text); }).ToUtf8();
    EXPECT_THAT(functions, testing::AllOf(HasSubstr("fdtOfflineParameterize"), HasSubstr("fdtOnlineParameterize")));

    // Nothing may look as if the device had been reached.
    VARIANT_BOOL result = VARIANT_TRUE;
    // The result starts as true, so the DTM has to write the refusal itself.
    EXPECT_EQ(S_OK, dtm->SetCommunication(nullptr, &result));
    EXPECT_EQ(VARIANT_FALSE, result);
    EXPECT_TRUE(FAILED(ComPtr<IDtmOnlineParameter>(dtm)->UploadRequest(nullptr, nullptr, &result)));
    EXPECT_EQ(S_OK, ComPtr<IDTMBaseServices>(dtm)->SetItem(nullptr, VARIANT {}, &result));
    EXPECT_EQ(VARIANT_FALSE, result);

    EXPECT_EQ(u"1033", GetLanguageSupport().GetLanguage());
    EXPECT_EQ(u"DTM is busy", GetLanguageText(u"ERROR_TEXT_538"));
    // 1036 is French; the language stays at 1033, US English.
    dtm->SetLanguage(1036, &result);
    EXPECT_EQ(u"1033", GetLanguageSupport().GetLanguage());
    Release(dtm);
}

TEST_F(DTMCoreTest, IsFoundByItsNameOnceRegistered)
{
    static const char AddressInProgram = 0;
    const _bstr_t program = Platform::GetModuleFileName(&AddressInProgram);
    // Keeps the directory with its last backslash: "C:\bin\test" gives "C:\bin\". Without a
    // backslash, npos + 1 is 0 and the bare file name remains.
    const _bstr_t library = program.View().substr(0, program.View().rfind(u'\\') + 1) + _bstr_t(u"Y6Profibus.so");
    ASSERT_EQ(S_OK, Platform::RegisterServer(library));
    // The name with a version and the one without must both lead to a class that can be created.
    for (const OLECHAR* progId : { u"Y6Profibus.DTMCore.1", u"Y6Profibus.DTMCore" }) {
        CLSID classId;
        ASSERT_EQ(S_OK, CLSIDFromProgID(progId, &classId));
        ComPtr<IDtm> dtm;
        ASSERT_EQ(S_OK, CreateComponent(classId, dtm));
        VARIANT_BOOL result = VARIANT_FALSE;
        ComPtr<IPersistStreamInit>(dtm)->InitNew();
        dtm->Environment(nullptr, nullptr, &result);
        Release(dtm);
    }
    const _bstr_t classKey = u"CLSID\\" + StringFromGUID(CLSID_DTMCore);
    EXPECT_EQ(2u, Platform::Registry::GetSubkeys(classKey + u"\\Implemented Categories").size());
    EXPECT_EQ(u"Apartment", Platform::Registry::GetValue(classKey + u"\\InprocServer32", u"ThreadingModel"));

    EXPECT_EQ(S_OK, Platform::UnregisterServer(library));
    for (const _bstr_t& key : { _bstr_t(u"Y6Profibus.DTMCore.1"), _bstr_t(u"Y6Profibus.DTMCore"), classKey })
        EXPECT_FALSE(Platform::Registry::HasKey(key));
    // Unregistering must remove the DTM's own keys but not the parent key that other classes
    // share.
    EXPECT_TRUE(Platform::Registry::HasKey(u"CLSID"));
}
