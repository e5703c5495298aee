/*
 * Tests the component object layer on which the program runs outside Windows: pointers, objects,
 * errors, streams, channels, the registry, class creation and identifiers. Most tests compare
 * result codes, because callers decide by the exact code and not just by success or failure. The
 * registry is a text file whose path comes from an environment variable, and a fixture points it
 * to a temporary folder so that each test starts without keys. The server tests build on that
 * fixture and register a real shared library, which creation by class identifier then has to find.
 */
#include "Platform/Com/Channels.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/ComError.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Com/Registry.h"
#include "Platform/Com/Stream.h"

#include "Tests/ComponentServer.h"
#include "Tests/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <system_error>
#include <thread>

namespace {

// Turns the exception back into its result code for comparison. S_OK means that nothing was
// thrown, and exceptions of other types pass through.
HRESULT ErrorOf(const std::function<void()>& function)
{
    try {
        function();
    } catch (const _com_error& error) {
        return error.Error();
    }
    return S_OK;
}

// Refuses every interface but its own in the way that it is told.
class Refusing final : public ComObject<IPersist> {
public:
    explicit Refusing(HRESULT answer)
        : m_answer(answer)
    {
    }
    HRESULT QueryInterface(REFIID, void** object) override
    {
        *object = nullptr;
        // Every request gets the same answer, so the test decides whether the object merely lacks
        // an interface or cannot be reached at all.
        return m_answer;
    }
    HRESULT GetClassID(CLSID*) override { return S_OK; }

private:
    const HRESULT m_answer;
};

TEST(ComPtr, ThrowsWhatCallersCatch)
{
    const ComPtr<IPersist> null;
    // Using an empty pointer throws instead of crashing.
    EXPECT_EQ(ErrorOf([&] { null->AddRef(); }), E_POINTER);
    EXPECT_EQ(ComPtr<IStream>(null), nullptr);
    // A missing interface is an ordinary answer and gives an empty pointer. Any other failure, as
    // in the last check of this test, must throw, or a lost object would look like one without the
    // interface.
    EXPECT_EQ(ComPtr<IStream>(MakeObject<Refusing>(E_NOINTERFACE)), nullptr);
    const auto dead = MakeObject<Refusing>(RPC_E_DISCONNECTED);
    EXPECT_EQ(ErrorOf([&] { ComPtr<IStream> { dead }; }), RPC_E_DISCONNECTED);
}

class TwoSided final : public ComObject<IPersist, IFdtChannelCollection, IChannelDictionary> {
public:
    explicit TwoSided(int& finalReleases)
        : m_finalReleases(finalReleases)
    {
    }
    HRESULT GetClassID(CLSID*) override { return S_OK; }
    HRESULT get_Count(LONG*) override { return S_OK; }
    HRESULT get_Item(VARIANT, IDispatch**) override { return S_OK; }
    HRESULT Add(BSTR, IUnknown*) override { return S_OK; }
    HRESULT RemoveAll() override { return S_OK; }

private:
    // Takes and drops a reference while the object is going: the count rises from 0 to 1 and falls
    // to 0 again. That must not start a second final release, which the counter would show as 2.
    void FinalRelease() override
    {
        ++m_finalReleases;
        const ComPtr<IPersist> again(this);
    }

    // Lives in the test, since the object is gone by the time the number is read.
    int& m_finalReleases;
};

TEST(ComObject, IsOneObjectBehindAllItsInterfaces)
{
    int finalReleases = 0;
    {
        // The inner block ends the life of both pointers, so the last release has happened before
        // the count is compared.
        const ComPtr<IPersist> first = MakeObject<TwoSided>(finalReleases);
        const ComPtr<IChannelDictionary> second(first);
        EXPECT_TRUE(IsSameObject(first, second));
        // Both ways of asking must lead to the same address, because callers may compare the
        // pointers.
        EXPECT_EQ(ComPtr<IDispatch>(first).Get(), ComPtr<IFdtChannelCollection>(first).Get());
        EXPECT_EQ(ComPtr<IStream>(first), nullptr);
        // A living object keeps its module from being unloaded.
        EXPECT_TRUE(IsModuleLocked());
    }
    EXPECT_EQ(finalReleases, 1);
}

TEST(ComError, CarriesTheErrorInformationOfItsThread)
{
    ComPtr<ICreateErrorInfo> info;
    ASSERT_EQ(CreateErrorInfo(info.GetAddress()), S_OK);
    info->SetDescription(_bstr_t(u"No such item").GetBSTR());
    info->SetSource(_bstr_t(u"Y6").GetBSTR());
    SetErrorInfo(ComPtr<IErrorInfo>(info).Get());

    // Joined at once, so this thread's error information is still set while the other thread finds
    // none.
    std::jthread([] {
        ComPtr<IErrorInfo> none;
        EXPECT_EQ(GetErrorInfo(none.GetAddress()), S_FALSE);
    }).join();
    // A failure of its own is not described by what an earlier call left.
    try {
        // This error must neither show the stored description nor use it up, since the next
        // failure still expects to find it.
        ComPtr<IPersist>()->AddRef();
    } catch (const _com_error& error) {
        EXPECT_EQ(error.Description(), u"");
    }
    try {
        CheckResult(E_FAIL);
        // Without it the test would pass if CheckResult did not throw.
        FAIL();
    } catch (const _com_error& error) {
        EXPECT_EQ(error.Description(), u"No such item");
        EXPECT_EQ(error.Source(), u"Y6");
        EXPECT_EQ(error.ErrorMessage(), u"Unspecified error");
    }
    // Handed over once.
    try {
        // The code has no known text, so the message gives the number in hexadecimal. The
        // description is empty because the failure before has taken it.
        CheckResult(static_cast<HRESULT>(0x80040227));
    } catch (const _com_error& error) {
        EXPECT_EQ(error.Description(), u"");
        EXPECT_EQ(error.ErrorMessage(), u"Unknown error 0x80040227");
    }
}

TEST(MemoryStream, GrowsAndTellsAShortRead)
{
    const ComPtr<IStream> stream = Platform::CreateMemoryStream("ab", 2);
    char buffer[8] = {};
    ULONG count = 0;
    // Eight bytes are asked for and two are there: the read gives what it has, and S_FALSE tells
    // that it fell short.
    EXPECT_EQ(stream->Read(buffer, 8, &count), S_FALSE);
    EXPECT_EQ(count, 2u);
    // Two bytes beyond the end. The write that follows makes the stream five bytes long, with
    // zeros in places 2 and 3.
    EXPECT_EQ(stream->Seek(4, EStreamSeek::Set, nullptr), S_OK);
    EXPECT_EQ(stream->Write("c", 1, nullptr), S_OK);

    std::uint64_t position = 0;
    EXPECT_EQ(stream->Seek(-5, EStreamSeek::End, &position), S_OK);
    EXPECT_EQ(position, 0u);
    EXPECT_EQ(stream->Read(buffer, 5, &count), S_OK);
    EXPECT_EQ(std::string(buffer, 5), std::string("ab\0\0c", 5));

    // The position is 5 after the read, so this would lead to -1.
    EXPECT_TRUE(FAILED(stream->Seek(-6, EStreamSeek::Current, nullptr)));
    // The length of 5 added to the largest offset would overflow.
    EXPECT_TRUE(FAILED(stream->Seek(std::numeric_limits<std::int64_t>::max(), EStreamSeek::End, nullptr)));
    // Seeking alone needs no memory, so it succeeds. The write of one byte there would need
    // 0x80000000 bytes and is refused.
    EXPECT_EQ(stream->Seek(0x7FFFFFFF, EStreamSeek::Set, nullptr), S_OK);
    EXPECT_EQ(stream->Write("c", 1, &count), E_OUTOFMEMORY);
    EXPECT_EQ(stream->Read(buffer, 1, &count), S_FALSE);
}

class ChannelsTest : public testing::Test {
protected:
    void SetUp() override
    {
        ASSERT_EQ(CreateComponent(CLSID_ChannelDictionary, m_collection), S_OK);
        // The same object seen through its other interface: the tests add through the dictionary
        // and look up through the collection.
        m_dictionary = m_collection;
        ASSERT_TRUE(m_dictionary);
    }

    ComPtr<IDispatch> Add(const _bstr_t& id)
    {
        // A new object for each call, so that two channels can be told apart by their pointers.
        ComPtr<IFdtChannelCollection> channel; // any dual object will do
        CreateComponent(CLSID_ChannelDictionary, channel);
        EXPECT_EQ(m_dictionary->Add(id.GetBSTR(), channel.Get()), S_OK);
        return channel;
    }
    ComPtr<IDispatch> Get(const _variant_t& key)
    {
        ComPtr<IDispatch> channel;
        const HRESULT result = m_collection->get_Item(key, channel.GetAddress());
        // Ties the code to the pointer: a channel comes with S_OK, and none comes with
        // E_INVALIDARG, whichever test is asking.
        EXPECT_EQ(result, channel ? S_OK : E_INVALIDARG);
        return channel;
    }

    ComPtr<IFdtChannelCollection> m_collection;
    ComPtr<IChannelDictionary> m_dictionary;
};

TEST_F(ChannelsTest, KeepsTheOrderOfAdding)
{
    Add(u"z");
    const auto second = Add(u"a");
    // The second "z" replaces the channel but keeps place 1, so the count stays 2 and "a" remains
    // at place 2.
    const auto first = Add(u"z"); // in place of the one before
    LONG count = 0;
    EXPECT_EQ(m_collection->get_Count(&count), S_OK);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(Get(1), first);
    EXPECT_EQ(Get(2), second);
    EXPECT_EQ(Get(u"a"), second);
    // Places run from 1 to 2, so 0, 3 and -1 lie outside. The text "1" is a name and not a place,
    // and "A" is not "a".
    for (const _variant_t& missing :
        { _variant_t(0), _variant_t(3), _variant_t(-1), _variant_t(u"1"), _variant_t(u"A") })
        EXPECT_EQ(Get(missing), nullptr) << missing.ToText();
    m_dictionary->RemoveAll();
    EXPECT_EQ(Get(1), nullptr);
}

// A registry of its own for each test.
class RegistryTest : public testing::Test {
protected:
    // The members are ready before this body runs, so the old value has been saved and the folder
    // exists when the variable is changed.
    RegistryTest() { setenv("Y6_REGISTRY", File().c_str(), 1); }
    ~RegistryTest() override
    {
        // An empty value is treated like a variable that was not set.
        if (m_before.empty())
            unsetenv("Y6_REGISTRY");
        else
            setenv("Y6_REGISTRY", m_before.c_str(), 1);
    }
    std::filesystem::path File() const { return m_folder.Path() / "below" / "registry"; }
    // Reads the file itself instead of asking the registry, so the tests see what has really been
    // stored.
    std::vector<std::string> GetKeys() const
    {
        std::vector<std::string> keys;
        std::ifstream file(File());
        for (std::string line; std::getline(file, line);) {
            if (line.starts_with('['))
                keys.push_back(line);
        }
        return keys;
    }

private:
    const std::string m_before = std::getenv("Y6_REGISTRY") != nullptr ? std::getenv("Y6_REGISTRY") : "";
    const TemporaryFolder m_folder;
};
using RegistryThreads = RegistryTest;

namespace Registry = Platform::Registry;

TEST_F(RegistryTest, KeepsKeysAndValues)
{
    EXPECT_EQ(Registry::GetValue(u"CLSID", u""), std::nullopt);
    // Full of characters that have a meaning in the file, such as "=", "%", brackets and line
    // breaks. It serves as both name and value, and both must come back unchanged.
    const _bstr_t strange = u"a=b%41 [x]\r\n=\u20AC\\";
    Registry::SetValue(u"CLSID\\{A}\\InprocServer32", strange, strange);
    Registry::SetValue(u"CLSID\\{A}\\InprocServer32", u"", u"first");
    // Differs from the line before only in case, so it must replace "first" and not add a second
    // key. The file keeps the spelling that came first.
    Registry::SetValue(u"clsid\\{a}\\inprocserver32", u"", u"second");
    // Begins with the same text as the key deleted below without lying under it, so a deletion
    // that compared mere beginnings would take it along.
    Registry::CreateKey(u"CLSID\\{A}-\\x");
    EXPECT_EQ(Registry::GetValue(u"CLSID\\{a}\\InprocServer32", strange), strange);
    EXPECT_EQ(Registry::GetValue(u"CLSID\\{A}\\InprocServer32", u""), u"second");
    // The key exists, as the parent of another, but nobody has given it a value.
    EXPECT_EQ(Registry::GetValue(u"CLSID\\{A}", u""), std::nullopt);
    EXPECT_THAT(GetKeys(),
        testing::UnorderedElementsAre(
            "[CLSID]", "[CLSID\\{A}]", "[CLSID\\{A}\\InprocServer32]", "[CLSID\\{A}-]", "[CLSID\\{A}-\\x]"));

    Registry::DeleteKey(u"clsid\\{a}");
    // Deleting a key that is not there is no error.
    Registry::DeleteKey(u"missing");
    EXPECT_THAT(GetKeys(), testing::UnorderedElementsAre("[CLSID]", "[CLSID\\{A}-]", "[CLSID\\{A}-\\x]"));
    EXPECT_EQ(Registry::GetValue(u"CLSID\\{A}\\InprocServer32", u""), std::nullopt);
}

TEST_F(RegistryTest, SeesWhatOthersWrite)
{
    Registry::SetValue(u"Key", u"Name", u"1");
    // Reads once before the change, so that anything remembered from the old file would show up in
    // the next answer.
    EXPECT_EQ(Registry::GetValue(u"Key", u"Name"), u"1");
    // Another process replaces the file at once by one of the same size.
    const std::filesystem::path fresh = File().string() + ".other";
    std::ofstream(fresh) << "[Key]\nName=2\n";
    std::filesystem::rename(fresh, File());
    EXPECT_EQ(Registry::GetValue(u"Key", u"Name"), u"2");
    std::filesystem::remove(File());
    EXPECT_EQ(Registry::GetValue(u"Key", u"Name"), std::nullopt);
}

TEST_F(RegistryTest, ReportsWhatItCannotWrite)
{
    // A directory in the place of the file cannot be written as one.
    std::filesystem::create_directories(File());
    EXPECT_THROW(Registry::CreateKey(u"Key"), std::system_error);
    ComPtr<IPersist> object;
    // Creation reports a code even now and lets no exception out.
    EXPECT_EQ(CreateComponent(CLSID_TestComponent, object), REGDB_E_CLASSNOTREG);
}

TEST_F(RegistryThreads, LosesNoChange)
{
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 4; ++i) {
            // Thread i makes names of 1 + 5i to 5 + 5i letters, for instance 16 to 20 for the
            // last. All 20 differ, so a change overwritten by another thread leaves fewer keys.
            // The block's end joins the threads before they are counted.
            threads.emplace_back([i] {
                for (int round = 0; round < 5; ++round)
                    Registry::CreateKey(_bstr_t(std::u16string(1 + i * 5 + round, u'k')));
            });
        }
    }
    EXPECT_EQ(GetKeys().size(), 20u);
}

class ServerTest : public RegistryTest {
protected:
    static _bstr_t GetLibraryPath()
    {
        // Found beside the test program, so the working directory does not matter.
        return Platform::FromFileSystemPath(
            std::filesystem::read_symlink("/proc/self/exe").parent_path() / "ComponentServer.so");
    }
};

TEST_F(ServerTest, CreatesObjectsOfARegisteredLibrary)
{
    ComPtr<IPersist> object;
    EXPECT_EQ(CreateComponent(CLSID_TestComponent, object), REGDB_E_CLASSNOTREG);
    ASSERT_EQ(Platform::RegisterServer(GetLibraryPath()), S_OK);

    CLSID classId;
    // Written in small letters on purpose: the lookup ignores case, while the way back returns the
    // registered spelling.
    ASSERT_EQ(CLSIDFromProgID(u"test.component.1", &classId), S_OK);
    ASSERT_EQ(CreateComponent(classId, object), S_OK);
    EXPECT_EQ(object->GetClassID(&classId), S_OK);
    EXPECT_EQ(classId, CLSID_TestComponent);
    _bstr_t progId;
    EXPECT_EQ(ProgIDFromCLSID(classId, progId), S_OK);
    EXPECT_EQ(progId, u"Test.Component.1");
    ComPtr<IStream> stream;
    // The class is found but lacks this interface, which must not be reported as a class that is
    // not registered.
    EXPECT_EQ(CreateComponent(classId, stream), E_NOINTERFACE);

    ASSERT_EQ(Platform::UnregisterServer(GetLibraryPath()), S_OK);
    EXPECT_EQ(CLSIDFromProgID(u"Test.Component.1", &classId), CO_E_CLASSSTRING);
    EXPECT_EQ(CreateComponent(CLSID_TestComponent, object), REGDB_E_CLASSNOTREG);
    // Only the library's own keys go; the root that other classes share stays.
    EXPECT_THAT(GetKeys(), testing::Contains("[CLSID]"));
}

TEST_F(ServerTest, SearchesForNoLibrary)
{
    // The system's loader would find this name in its search path. Registration must not, since it
    // takes only the path it is given.
    EXPECT_EQ(Platform::RegisterServer(u"libm.so.6"), CO_E_DLLNOTFOUND);
    EXPECT_EQ(Platform::RegisterServer(u"\\missing\\server.so"), CO_E_DLLNOTFOUND);
    // A module that exists but is no component server, which gives a different code from a missing
    // file.
    const _bstr_t noServer = Platform::GetModuleFileName(reinterpret_cast<const void*>(&Platform::PathExists));
    EXPECT_EQ(Platform::RegisterServer(noServer), CO_E_ERRORINDLL);
}

TEST(ClassObjects, TakesTheLatestRegistration)
{
    // The exception must not leave the factory's caller: it becomes E_OUTOFMEMORY.
    const auto failing
        = Platform::MakeClassFactory([](IUnknown*, REFIID, void**) -> HRESULT { throw std::bad_alloc(); });
    Platform::RegisterClassObject(CLSID_ChannelDictionary, failing);
    ComPtr<IFdtChannelCollection> channels;
    EXPECT_EQ(CreateComponent(CLSID_ChannelDictionary, channels), E_OUTOFMEMORY);
    // Takes back only the latest registration, and the earlier one works again. The channel tests
    // create the same class and depend on that.
    Platform::RevokeClassObject(CLSID_ChannelDictionary);
    EXPECT_EQ(CreateComponent(CLSID_ChannelDictionary, channels), S_OK);
}

TEST(Guid, ReadsWhatItWrites)
{
    const GUID guid = CreateGuid();
    GUID read;
    EXPECT_NE(guid, CreateGuid());
    EXPECT_EQ(GUIDFromString(StringFromGUID(guid), &read), S_OK);
    EXPECT_EQ(read, guid);
    EXPECT_EQ(StringFromGUID("036d1481-387b-11d4-86e1-00e0987270b9"_guid), u"{036D1481-387B-11D4-86E1-00E0987270B9}");
    // Braces may be left out and the case may be mixed, while writing always gives braces and
    // capitals.
    EXPECT_EQ(GUIDFromString(u"036d1481-387B-11d4-86e1-00e0987270b9", &read), S_OK);
    // Besides empty texts these are a missing closing brace, a letter that is no hexadecimal
    // digit, and a dash one place too late in a text of the right length.
    for (const OLECHAR* broken : { u"", u"{}", u"{036D1481-387B-11D4-86E1-00E0987270B9",
             u"036D1481-387B-11D4-86E1-00E0987270BG", u"036D1481-387B-11D4-86E10-0E0987270B9" })
        EXPECT_EQ(GUIDFromString(broken, &read), CO_E_CLASSSTRING) << _bstr_t(broken);
}

}
