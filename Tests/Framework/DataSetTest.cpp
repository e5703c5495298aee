/*
 * Loads and saves the data set of a DTM through its persistence manager and checks the bytes, the
 * registered objects, the dirty mark and the calls to the frame. Streams are built by hand, so the
 * reader is checked against a fixed layout and not against the writer. The first load runs the
 * DTM's initialisation callback, which registers tag and bus, so the tests load before they save.
 * The later ones lock and save from a worker while the fixture's thread serves the frame.
 */
#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Documents/DeviceType.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/MessagePump.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/DataSet/StringObject.h"
#include "Tests/Framework/FrameFixture.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

constexpr const OLECHAR* DeviceType
    = u"<FDT xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:DtmDeviceType><fdt:VersionInformation name='Y6 PA'/>"
      u"</fdt:DtmDeviceType></FDT>";

// A data set as it lies in the frame's project.
struct Bytes : std::vector<std::uint8_t> {
    // Lowest byte first: Number(72) adds 48 00 00 00 in hex. The size may be 4 at most, as the
    // shift must stay below the 32 bits of number.
    Bytes& Number(std::uint32_t number, int size = 4)
    {
        for (int i = 0; i < size; ++i)
            push_back(static_cast<std::uint8_t>(number >> 8 * i));
        return *this;
    }
    // The length counts bytes, not characters, and no terminator follows: "LIC 1" is stored as the
    // number 10 and ten bytes.
    Bytes& Text(std::u16string_view text)
    {
        lengths.push_back(size());
        Number(static_cast<std::uint32_t>(2 * text.size()));
        for (const char16_t unit : text)
            Number(unit, 2);
        return *this;
    }
    ComPtr<IStream> Stream(std::size_t length) const { return Platform::CreateMemoryStream(data(), length); }
    ComPtr<IStream> Stream() const { return Stream(size()); }

    std::vector<std::size_t> lengths; // where the texts say how long they are
};

// A write that does not fit fails as a whole and uses up no space.
class CFullDisk final : public ComObject<IStream> {
public:
    explicit CFullDisk(ULONG space)
        : m_space(space)
    {
    }
    HRESULT Read(void*, ULONG, ULONG*) override { return E_FAIL; }
    HRESULT Write(const void*, ULONG size, ULONG* bytesWritten) override
    {
        if (size > m_space)
            return E_FAIL;
        m_space -= size;
        if (bytesWritten != nullptr)
            *bytesWritten = size;
        return S_OK;
    }
    HRESULT Seek(std::int64_t, EStreamSeek, std::uint64_t*) override { return E_FAIL; }

private:
    ULONG m_space;
};

class DataSetTest : public FrameFixture {
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        dtm->onInitNew = [this] {
            // The load after a failed one initialises the DTM again, but the objects are still
            // registered from the first time.
            if (++initialisations > 1)
                return;
            // The order of registration is the order of the texts in the data set: tag first, then
            // bus.
            Manager().RegisterPersistence(&tag);
            Manager().RegisterPersistence(&bus);
        };
    }
    CPersistenceManager& Manager() { return dtm->GetPersistenceManager(); }

    // Version 0 starts with the device type; from 1 on, an identifying text, the version and the
    // number of objects, 2, come before it. Behind the device type, 2 adds the state, 3 the mark
    // for modified in device, and 4 a repository with one item, k, that holds a 7. Higher versions
    // get the layout of 4.
    static Bytes Stored(std::uint32_t version, std::u16string_view tag, std::u16string_view deviceType = DeviceType)
    {
        Bytes bytes;
        if (version > 0)
            bytes.Text(u"786733B6-1A38-4008-8279-35199C31106C").Number(version).Number(2);
        bytes.Text(deviceType);
        if (version >= 2)
            bytes.Number(1);
        if (version >= 3)
            bytes.Number(1);
        if (version >= 4)
            bytes.Number(1).Text(u"k").Number(VT_I4, 2).Number(7);
        return bytes.Text(tag).Text(
            u"<BusInformation xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml' "
            u">\n<MasterSlaveBus busAddress='17' busMasterConfigurationPart='' />\n</BusInformation>");
    }
    Bytes Save(bool clearDirty)
    {
        const ComPtr<IStream> stream = Platform::CreateMemoryStream();
        Manager().WriteToStream(stream, clearDirty);
        Bytes bytes;
        bytes.resize(GetStreamSize(stream));
        stream->Seek(0, EStreamSeek::Set, nullptr);
        stream->Read(bytes.data(), static_cast<ULONG>(bytes.size()), nullptr);
        return bytes;
    }

    CStringObject tag;
    CMasterSlaveBusInfo bus;
    int initialisations = 0;
};

TEST_F(DataSetTest, IsStoredToTheByte)
{
    Manager().ReadFromStream(Stored(4, u"LIC 1").Stream());
    const Bytes saved = Save(false);
    // The device type is written anew from its document, while tag and bus have to come back
    // character by character.
    EXPECT_EQ(saved, Stored(4, u"LIC 1", dtm->GetDeviceType().WriteToXML()));
    EXPECT_EQ(saved.size(), Manager().CalculatePersistSize());
    // Written out by hand to check Bytes as well: 0x48 is 72, twice the 36 characters of the
    // identifying text, which starts with 7 and 8.
    const std::vector<std::uint8_t> start = { 0x48, 0, 0, 0, 0x37, 0, 0x38, 0 };
    EXPECT_TRUE(std::equal(start.begin(), start.end(), saved.begin()));
}

class DataSetVersionTest : public DataSetTest, public testing::WithParamInterface<std::uint32_t> { };

TEST_P(DataSetVersionTest, IsReadWithTheFieldsThatItHas)
{
    const std::uint32_t version = GetParam();
    Manager().ReadFromStream(Stored(version, u"LIC 1").Stream());
    EXPECT_EQ(tag.GetValue(), u"LIC 1");
    EXPECT_EQ(bus.GetBusAddress(), 17);
    EXPECT_EQ(dtm->GetDeviceType().GetVerInfo_Name(), u"Y6 PA");
    EXPECT_EQ(dtm->GetDataSetState(), version >= 2 ? 1 : 0);
    EXPECT_EQ(dtm->GetIsModifiedInDevice(), version >= 3);
    if (version >= 4) {
        EXPECT_EQ(Manager().GetRepository().GetItem(u"k").ToInt32(), 7);
    }
    // The repository of an older one has never been stored.
    EXPECT_EQ(Manager().IsDirty(), version < 4);
    EXPECT_EQ(dtm->events, (std::vector<std::int32_t> { 2, 3 }));

    // A reload into a DTM that is set up neither initialises it again nor leaves it clean, even
    // when the stored version is 4 or higher.
    Manager().ReadFromStream(Stored(version, u"LIC 2").Stream());
    EXPECT_EQ(tag.GetValue(), u"LIC 2");
    EXPECT_EQ(initialisations, 1);
    EXPECT_TRUE(Manager().IsDirty()) << "after a reload";
}

// For 9, Stored uses the layout of 4, and it has to be read in the same way.
INSTANTIATE_TEST_SUITE_P(All, DataSetVersionTest, testing::Values(0, 1, 2, 3, 4, 9));

TEST_F(DataSetTest, MayHoldMoreOrFewerObjectsThanTheDtm)
{
    CStringObject third;
    third.SetValue(u"kept");
    Manager().ReadFromStream(Stored(4, u"LIC 1").Stream());
    Manager().RegisterPersistence(&third);
    Manager().ReadFromStream(Stored(4, u"LIC 2").Stream());
    EXPECT_EQ(third.GetValue(), u"kept");

    Bytes longer = Stored(4, u"LIC 3").Text(u"new").Text(u"unknown");
    // Low byte of the number of objects, at 4 + 72 + 4 = 80, behind the identifying text and the
    // version. With 4 texts for 3 objects, the last one is passed over.
    longer[80] = 4;
    Manager().ReadFromStream(longer.Stream());
    EXPECT_EQ(third.GetValue(), u"new");
}

TEST_F(DataSetTest, OfTheOldestFormEndsWhereTheNextOneBegins)
{
    // Version 0 has no count, so the reader takes one text for each registered object and must
    // stop right behind them for the next load.
    Bytes project = Stored(0, u"LIC 1");
    const std::size_t next = project.size();
    const Bytes other = Stored(0, u"LIC 2");
    project.insert(project.end(), other.begin(), other.end());
    const ComPtr<IStream> stream = project.Stream();
    Manager().ReadFromStream(stream);
    std::uint64_t position = 0;
    stream->Seek(0, EStreamSeek::Current, &position);
    EXPECT_EQ(position, next);
    Manager().ReadFromStream(stream);
    EXPECT_EQ(tag.GetValue(), u"LIC 2");
}

TEST_F(DataSetTest, IsRefusedWhenDamagedAndChangesNothing)
{
    const Bytes good = Stored(4, u"Good 1");
    const auto isRefused = [&](const ComPtr<IStream>& stream) {
        try {
            Manager().ReadFromStream(stream);
        } catch (const CBaseException&) {
            return true;
        }
        return false;
    };
    EXPECT_TRUE(isRefused(nullptr));
    // No shorter piece may pass, and the refusal comes before the DTM is initialised.
    for (std::size_t length = 0; length < good.size(); ++length)
        EXPECT_TRUE(isRefused(good.Stream(length))) << "cut after " << length << " of a first load";
    EXPECT_EQ(initialisations, 0);

    Manager().ReadFromStream(Stored(4, u"Mine").Stream());
    const Bytes mine = Save(true);
    for (std::size_t length = 0; length < good.size(); ++length)
        EXPECT_TRUE(isRefused(good.Stream(length))) << "cut after " << length;
    for (const std::size_t position : good.lengths) {
        // Odd changes split a character, and the large ones point past the end. Negative ones can
        // wrap: for the text k, 2 - 256 becomes 0xFFFFFF02.
        for (const int change : { -256, -2, -1, 1, 2, 256, 0x10000, 0x7F000000 }) {
            Bytes bad = good;
            std::uint32_t length = 0;
            std::memcpy(&length, &good[position], 4);
            length += static_cast<std::uint32_t>(change);
            std::memcpy(&bad[position], &length, 4);
            EXPECT_TRUE(isRefused(bad.Stream())) << "length at " << position << " changed by " << change;
        }
    }
    EXPECT_FALSE(Manager().IsDirty());
    EXPECT_EQ(Save(false), mine);
}

TEST_F(DataSetTest, IsRefusedByADtmThatCannotTakeIt)
{
    const Bytes good = Stored(4, u"LIC 1");
    const auto load = [&](const Bytes& bytes) -> int {
        dtm->events.clear();
        try {
            Manager().ReadFromStream(bytes.Stream());
        } catch (const CBaseException& failure) {
            return failure.GetErrorCode();
        }
        return 0;
    };
    dtm->supportsDeviceType = false;
    EXPECT_EQ(load(good), ErrorCode::DeviceTypeNotSupported);
    EXPECT_EQ(dtm->events, std::vector<std::int32_t> { 3 });
    dtm->supportsDeviceType = true;
    Enter(EDtmState::Zombie);
    EXPECT_EQ(load(good), ErrorCode::RejectedByStateMachine);
    EXPECT_EQ(initialisations, 0);

    // What only an object finds wrong comes after the DTM is set up; the next data set is a first one all the same.
    Enter(EDtmState::Up);
    Bytes bad = good;
    // Low byte of the last character, the closing bracket of BusInformation. The bus finds its XML
    // broken, and tag must keep its value although its own text is sound.
    bad[bad.size() - 2] = 'x';
    tag.SetValue(u"mine");
    EXPECT_EQ(load(bad), ErrorCode::InvalidXmlFormat);
    EXPECT_EQ(tag.GetValue(), u"mine");
    // The device type is dropped again, so the next load counts as a first one: it initialises a
    // second time and, unlike a reload, leaves the data set clean.
    EXPECT_EQ(dtm->GetDeviceType().GetDocument(), nullptr);
    EXPECT_EQ(load(good), 0);
    EXPECT_EQ(initialisations, 2);
    EXPECT_FALSE(Manager().IsDirty());
}

TEST_F(DataSetTest, StaysChangedUntilAllOfItIsSaved)
{
    Manager().ReadFromStream(Stored(4, u"LIC 1").Stream());
    const Bytes saved = Save(false);
    // The space ends at once, just behind the header of 84 bytes, or near the end. The tag grows
    // in each round, so it stays too small.
    for (const std::size_t space : { std::size_t(0), std::size_t(90), saved.size() - 400, saved.size() - 1 }) {
        Save(true);
        tag.SetValue(tag.GetValue() + u"'");
        dtm->events.clear();
        frame->calls.clear();
        EXPECT_THROW(Manager().WriteToStream(MakeObject<CFullDisk>(static_cast<ULONG>(space)), true), CBaseException);
        EXPECT_TRUE(Manager().IsDirty()) << space;
        EXPECT_EQ(dtm->events, (std::vector<std::int32_t> { 4, 5 }));
        EXPECT_TRUE(frame->calls.empty());
    }
    Save(false);
    EXPECT_TRUE(Manager().IsDirty());
    EXPECT_TRUE(frame->calls.empty());
    Save(true);
    EXPECT_FALSE(Manager().IsDirty());
    EXPECT_EQ(frame->calls, std::vector<std::string> { "OnParameterChanged SYS|" });
}

TEST_F(DataSetTest, KeepsTheMarkOfWhatChangesDuringASave)
{
    struct CChangingObject final : IPersistence {
        void ReadFromXML(const _bstr_t&) override { }
        // The mark comes up while the text is being taken. A manager that reset the marks after
        // that would lose it, and the change would not be saved.
        _bstr_t WriteToXML() override
        {
            isDirty = true; // as another thread would
            return u"old value";
        }
        bool IsDirty() const override { return isDirty; }
        void ResetDirty() override { isDirty = false; }
        bool isDirty = false;
    } object;
    Manager().ReadFromStream(Stored(4, u"LIC 1").Stream());
    Manager().RegisterPersistence(&object);
    Save(true);
    EXPECT_TRUE(Manager().IsDirty());
}

TEST_F(DataSetTest, IsLockedAtTheFrameOnceForAll)
{
    using Calls = std::vector<std::string>;
    Manager().ReadFromStream(Stored(4, u"LIC 1").Stream());
    frame->calls.clear();
    EXPECT_FALSE(Manager().UnlockDataSet());
    // Locks are counted: the frame is asked for the first one only, and two unlocks are needed
    // below.
    EXPECT_TRUE(Manager().LockDataSet());
    EXPECT_TRUE(Manager().LockDataSet());
    EXPECT_EQ(frame->TakeCalls(), Calls { "LockDataSet SYS" });

    // While read-only, a lock held earlier is neither reported nor given back, but its count of 2
    // survives until the mode ends.
    Manager().SetReadOnly(true);
    EXPECT_FALSE(Manager().LockDataSet());
    EXPECT_FALSE(Manager().UnlockDataSet());
    EXPECT_FALSE(Manager().IsLocked());
    Manager().SetDirty();
    Manager().RequestSaveIfDirty();
    EXPECT_EQ(frame->TakeCalls(), Calls {});
    Manager().SetReadOnly(false);

    EXPECT_TRUE(Manager().UnlockDataSet());
    EXPECT_EQ(frame->TakeCalls(), Calls {});
    // A refused unlock leaves the lock held, and since nothing has been saved, the next attempt
    // asks for the save again before it unlocks.
    frame->answer = VARIANT_FALSE;
    EXPECT_FALSE(Manager().UnlockDataSet());
    EXPECT_TRUE(Manager().IsLocked());
    frame->answer = VARIANT_TRUE;
    EXPECT_TRUE(Manager().UnlockDataSet());
    EXPECT_EQ(
        frame->TakeCalls(), (Calls { "SaveRequest SYS", "UnlockDataSet SYS", "SaveRequest SYS", "UnlockDataSet SYS" }));

    // A frame that saves at once is asked once.
    frame->onCall = [&](const std::string& call) {
        if (call == "SaveRequest SYS")
            Save(true);
    };
    // Takes the lock for itself, asks for the save and unlocks. The save within the request clears
    // the mark, so unlocking has no reason to ask again.
    Manager().RequestSaveIfDirty();
    EXPECT_EQ(frame->TakeCalls(),
        (Calls { "LockDataSet SYS", "SaveRequest SYS", "OnParameterChanged SYS|", "UnlockDataSet SYS" }));
    EXPECT_FALSE(Manager().IsLocked());
    Manager().RequestSaveIfDirty();
    EXPECT_EQ(frame->TakeCalls(), Calls {});
}

using DataSetThreadsTest = DataSetTest;

// A frame that tells others of a change lets them lock before it has answered the call that changed it.
TEST_F(DataSetThreadsTest, LockInsideAnAnswerOfTheFrameIsTheFramesToGrant)
{
    Manager().ReadFromStream(Stored(4, u"LIC 1").Stream());
    std::vector<bool> grants;
    const auto lockInside = [&](const char* outerCall, VARIANT_BOOL answer) {
        frame->onCall = [=, this, &grants](const std::string& call) {
            if (call != outerCall)
                return;
            // Taken out, so that the inner lock's call to the frame does not land here again; self
            // keeps the lambda and its captures alive while it is running.
            const auto self = std::exchange(frame->onCall, {});
            frame->answer = answer;
            grants.push_back(Manager().LockDataSet());
            frame->answer = VARIANT_TRUE;
        };
    };
    lockInside("LockDataSet SYS", VARIANT_TRUE);
    const std::uint32_t start = Platform::GetTickCount();
    RunOnWorker([&] { EXPECT_TRUE(Manager().LockDataSet()); });
    EXPECT_LT(Platform::GetTickCount() - start, 3000u);
    // Two holds exist by now, the worker's and the inner one. This gives back one, so that the
    // worker's unlock below is the last and calls the frame.
    EXPECT_TRUE(Manager().UnlockDataSet());

    lockInside("UnlockDataSet SYS", VARIANT_FALSE);
    RunOnWorker([&] { EXPECT_TRUE(Manager().UnlockDataSet()); });
    EXPECT_EQ(grants, (std::vector<bool> { true, false }));
    EXPECT_FALSE(Manager().IsLocked());
}

TEST_F(DataSetThreadsTest, LockIsNeverTakenTwiceNorGivenBackUnderAHolder)
{
    Manager().ReadFromStream(Stored(4, u"LIC 1").Stream());
    frame->calls.clear();
    const auto lockAndUnlock = [&] {
        for (int i = 0; i < 50; ++i) {
            EXPECT_TRUE(Manager().LockDataSet());
            EXPECT_TRUE(Manager().IsLocked());
            EXPECT_TRUE(Manager().UnlockDataSet());
        }
    };
    const auto worker = Platform::Thread::Start([&] {
        CoInitialize();
        lockAndUnlock();
        CoUninitialize();
    });
    lockAndUnlock();
    // Serves the worker's calls to the frame while it waits; a plain wait could leave the worker
    // stuck.
    EXPECT_TRUE(WaitForSingleObjectWithMessageLoop(*worker, Platform::Infinite));
    ASSERT_FALSE(frame->calls.empty());
    // Two threads with 50 rounds each make at most 100 pairs; overlapping holds make fewer, but
    // lock and unlock must take turns.
    for (std::size_t i = 0; i < frame->calls.size(); ++i)
        EXPECT_EQ(frame->calls[i], i % 2 == 0 ? "LockDataSet SYS" : "UnlockDataSet SYS");
    EXPECT_EQ(frame->calls.size() % 2, 0u);
}

TEST_F(DataSetThreadsTest, EndsSavedWhileTheFrameSavesToo)
{
    Manager().ReadFromStream(Stored(4, u"LIC 1").Stream());
    Bytes saved;
    frame->onCall = [&](const std::string& call) {
        if (call == "SaveRequest SYS")
            saved = Save(true);
    };
    const auto worker = Platform::Thread::Start([&] {
        CoInitialize();
        for (std::int32_t i = 0; i < 100; ++i) {
            tag.SetValue(CConversions::ToString(i));
            Manager().RequestSaveIfDirty();
        }
        CoUninitialize();
    });
    while (!WaitForSingleObjectWithMessageLoop(*worker, 0))
        saved = Save(true);
    EXPECT_FALSE(Manager().IsDirty());
    // If a save cleared the mark of a value that it had not written, the last saved bytes would
    // lack it.
    EXPECT_EQ(saved, Save(false));
}

TEST(StringObjectTest, ReadsWhatItWroteAndWhatOthersWrapped)
{
    CStringObject object;
    EXPECT_TRUE(object.IsDirty());
    for (const OLECHAR* stored : { u"a < b", u"<Text><StringObject>a &lt; b</StringObject></Text>" }) {
        object.ReadFromXML(stored);
        EXPECT_EQ(object.GetValue(), u"a < b");
        object.SetValue(u"a < b");
        EXPECT_FALSE(object.IsDirty());
    }
    // Holds the name of the wrapping element and a bracket, and still must not be taken for
    // wrapped text when it is read back.
    object.SetValue(u"StringObject <");
    EXPECT_TRUE(object.IsDirty());
    object.ReadFromXML(object.WriteToXML());
    EXPECT_EQ(object.GetValue(), u"StringObject <");
}

}
