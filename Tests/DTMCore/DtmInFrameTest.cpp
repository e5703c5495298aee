/*
 * Runs the registered library of the DTM against a simulated frame and checks what passes between
 * them: saved data sets, requests to save, releases at awkward moments, idle load and registry
 * entries. The frame logs what the DTM calls and hands each call to onCall, so a test can act from
 * inside a call that is still under way. TakeCalls empties that log, which is why it stands before
 * the step whose calls are to be compared. Where a DTM was released at a bad moment, ServeUntil
 * dispatches messages until IsUnused finds that the library could be unloaded, so a reference that
 * stays behind fails the test.
 */
#include "Tests/DTMCore/DtmInFrame.h"
#include "DTM/Foundation/Streams/Repository.h"
#include "DTM/Foundation/Streams/StreamWrapper.h"
#include "Frame/Bytes.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Frame/Project.h"

#include <gmock/gmock.h>

#include <cstring>
#include <deque>
#include <fstream>
#include <iterator>
#include <optional>
#include <sstream>
#include <sys/resource.h>

using testing::ElementsAre;
using testing::HasSubstr;

using DtmInFrameThreads = DtmInFrame;

// Stores the data set from inside the DTM's own request to save, then opens a second DTM from the
// project file alone. The second one can know the tag only from what Store has written.
TEST_F(DtmInFrame, KeepsItsDataInTheProject)
{
    const TemporaryFolder folder;
    const _bstr_t path = folder / u"Project.xml";
    // Runs while SetTag has not returned yet, so the DTM must bear being stored and read in the
    // middle of its own call.
    frame->onCall = [&](const std::string& call) {
        if (call != "SaveRequest FV 7")
            return;
        // The frame saves at once, and looks at the parameters too.
        EXPECT_TRUE(dtm.Store(
            [&](const ComPtr<IStream>& dataSet) { CProject(path).Store(Tag, CRegisteredDtm::ProgId, dataSet); }));
        // The new tag must already be visible here, before the frame has answered. It went in as
        // "&lt;1>" and comes out as "&lt;1&gt;", so the text was parsed and escaped anew, not
        // passed through.
        EXPECT_THAT(GetParameters(dtm.As<IDtmParameter>()), HasSubstr("\"Steam &lt;1&gt;\""));
    };
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    frame->TakeCalls();
    EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), u"Steam &lt;1>"));
    // The log is compared in its order: the lock comes before the request to save and is given
    // back after the notification.
    EXPECT_THAT(frame->TakeCalls(),
        ElementsAre("LockDataSet FV 7", "SaveRequest FV 7", "OnParameterChanged FV 7|", "UnlockDataSet FV 7"));
    EXPECT_TRUE(dtm.Release());
    EXPECT_THAT(frame->TakeCalls(), ElementsAre("OnPreparedToRelease FV 7"));

    // A fresh object on the same path, so what follows comes from the file and not from the memory
    // of the object that stored it.
    const CProject project(path);
    ASSERT_TRUE(dtm.Open(project.GetProgId(Tag), project.GetDataSet(Tag)));
    EXPECT_THAT(GetParameters(dtm.As<IDtmParameter>()), HasSubstr("\"Steam &lt;1&gt;\""));
    EXPECT_TRUE(dtm.Release());
    EXPECT_THAT(frame->TakeCalls(), ElementsAre("OnPreparedToRelease FV 7"));
}

// Makes older data sets out of a new one by cutting out what they did not have yet, then loads
// each into a fresh DTM. The tag lies in the objects at the end, so it is found only if the reader
// has skipped exactly the right fields.
TEST_F(DtmInFrame, ReadsDataSetsOfEveryVersion)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), u"Steam 1"));
    const Bytes newest = ReadAll(dtm.Save());
    EXPECT_TRUE(dtm.Release());

    // Magic text, version, object count; device type; state, changed in the device, repository; the objects.
    const std::size_t headerSize = 4 + 72 + 4 + 4;
    // The device type is stored as its size and then its bytes. With a size of 20, for example,
    // typeEnd is 84 + 4 + 20 = 108 and the repository starts at 116, behind two numbers of 4
    // bytes.
    std::uint32_t typeSize = 0;
    std::memcpy(&typeSize, &newest[headerSize], sizeof typeSize);
    const std::size_t typeEnd = headerSize + sizeof typeSize + typeSize;
    const std::size_t repositoryStart = typeEnd + 2 * sizeof(std::uint32_t);
    // The size of the repository is found by loading it and asking the stream how far it has come.
    // The stream begins at the repository, so its position is the size.
    const ComPtr<IStream> rest
        = Platform::CreateMemoryStream(&newest[repositoryStart], newest.size() - repositoryStart);
    CStreamWrapper reader(rest);
    CRepository().Load(reader);
    std::uint64_t repositorySize = 0;
    rest->Seek(0, EStreamSeek::Current, &repositorySize);
    // Where the data ends when 0, 1, 2 or 3 fields are kept behind the device type.
    const std::size_t fieldEnds[] = { typeEnd, typeEnd + 4, repositoryStart, repositoryStart + repositorySize };
    for (const std::size_t version : { 0, 1, 2, 3, 4, 9 }) {
        SCOPED_TRACE(version);
        Bytes stored = newest;
        // Versions 0 and 1 keep 0 fields, 2 keeps 1, 3 keeps 2 and 4 keeps 3. Version 9 gives
        // min(9, 4) - 1 = 3 too: nothing is cut, and the DTM must read a data set whose number is
        // higher than those it is tested with otherwise.
        const std::size_t fieldCount = std::min<std::size_t>(version, 4) - (version > 0); // behind the device type
        // Takes out the fields from the first missing one to the end of the repository; the
        // objects move up behind what is left.
        stored.erase(stored.begin() + fieldEnds[fieldCount], stored.begin() + fieldEnds[3]);
        stored[4 + 72] = static_cast<std::uint8_t>(version);
        // Version 0 begins with the device type. The header goes last, because the offsets used
        // above count from its start.
        if (version == 0)
            stored.erase(stored.begin(), stored.begin() + headerSize);
        // One byte short, so the loss shows only at the very end of reading.
        const ComPtr<IStream> cut = Platform::CreateMemoryStream(stored.data(), stored.size() - 1);

        ASSERT_TRUE(dtm.Create(CRegisteredDtm::ProgId));
        // The failed load and the good one use the same DTM: a broken data set must not spoil it
        // for the next.
        EXPECT_FALSE(dtm.Load(cut));
        EXPECT_TRUE(dtm.Load(Platform::CreateMemoryStream(stored.data(), stored.size())));
        EXPECT_TRUE(dtm.SetEnvironment2({}));
        EXPECT_TRUE(dtm.SetUser());
        EXPECT_THAT(GetParameters(dtm.As<IDtmParameter>()), HasSubstr("\"Steam 1\""));
        EXPECT_TRUE(dtm.Release());
    }
}

// Refuses first the lock and then only the request to save. Without the lock the change must not
// happen; without the save it stands, and the DTM has to ask again before it goes.
TEST_F(DtmInFrame, AsksAgainForWhatTheFrameHasNotSaved)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    frame->answer = VARIANT_FALSE;
    EXPECT_FALSE(SetTag(dtm.As<IDtmParameter>(), u"Steam 1")); // the data set belongs to somebody else
    EXPECT_THAT(GetParameters(dtm.As<IDtmParameter>()), testing::Not(HasSubstr("Steam 1")));

    frame->onCall = [&](const std::string& call) {
        // Chosen anew at each call, so the lock is granted and the request to save alone is
        // refused.
        frame->answer = call.starts_with("SaveRequest") ? VARIANT_FALSE : VARIANT_TRUE;
    };
    EXPECT_TRUE(SetTag(dtm.As<IDtmParameter>(), u"Steam 1"));
    frame->TakeCalls();
    EXPECT_TRUE(dtm.Release());
    EXPECT_THAT(frame->TakeCalls(), testing::Contains("SaveRequest FV 7"));
}

// The user closes the project while the frame still saves for the DTM, which is thus inside a call.
TEST_F(DtmInFrame, MayBeReleasedFromInsideItsOwnCall)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    frame->onCall = [&](const std::string& call) {
        if (!call.starts_with("SaveRequest"))
            return;
        // Cleared before the release, which may ask the frame to save once more and would
        // otherwise get here again.
        frame->onCall = {};
        EXPECT_TRUE(dtm.Release());
    };
    // The result is left unchecked, since the DTM is released before the call returns.
    SetTag(dtm.As<IDtmParameter>(), u"Steam 1");
    EXPECT_FALSE(dtm);
    EXPECT_TRUE(ServeUntil(IsUnused));
}

// The DTM goes with that thread, also while another one is about to tell the frame that the channel is free.
TEST_F(DtmInFrameThreads, MayBeReleasedByAThreadThatEnds)
{
    // Eight threads run this a hundred times each, which makes 800 short lives and many chances
    // for the two threads to meet.
    const auto live = [] {
        CSimulatedPositioner positioner;
        for (int i = 0; i < 100; ++i) {
            // Declared before the DTM and so destroyed after it: the apartment must outlast the
            // objects that live in it.
            const CApartment own;
            CHostedDtm shortLived(MakeObject<CFrameContainer>(), Tag);
            ASSERT_TRUE(shortLived.Open(CRegisteredDtm::ProgId));
            ASSERT_TRUE(shortLived.SetCommunication(positioner.GetCommunication()));
            // Both calls follow at once, without waiting for the frame to hear that the channel is
            // free. That message may thus still be on its way when the DTM is released.
            for (const auto call : { &IDtm::PrepareToReleaseCommunication, &IDtm::ReleaseCommunication })
                EXPECT_TRUE(
                    IsAccepted([&](VARIANT_BOOL* answer) { return ((*shortLived.operator->()).*call)(answer); }));
            EXPECT_TRUE(shortLived.Release());
            // The positioner outlives every round, and with it would live whatever its channel
            // still refers to.
            positioner.Run([](CPositionerChannel& channel) { channel.events.Reset(); });
        }
    };
    std::vector<std::unique_ptr<Platform::Thread>> threads(8);
    std::ranges::generate(threads, [&] { return Platform::Thread::Start(live); });
    // Waits for the threads first, as a running one still has objects of the library.
    for (const auto& thread : threads)
        Platform::WaitForOne(*thread, Platform::Infinite);
    EXPECT_TRUE(ServeUntil(IsUnused));
}

// What a frame and a control may do late, in any order: the control closes, the frame's messages are dispatched, the
// frame calls, the frame lets go.
TEST_F(DtmInFrameThreads, EndsWhateverComesLate)
{
    for (const std::string order : { "control messages call frame", "messages call control frame",
             "messages frame control", "frame control messages", "call frame messages control" }) {
        SCOPED_TRACE(order);
        // Optional, so that the step "frame" can destroy it in the middle of an order. In the
        // orders that have a "call", it comes before "frame", so the DTM is still there to be
        // called.
        std::optional<CHostedDtm> late(std::in_place, frame, Tag);
        ASSERT_TRUE(late->Open(CRegisteredDtm::ProgId));
        ComPtr<CHostedControl> control = Show(*late, u"control 1");
        ASSERT_TRUE(control);
        frame->TakeCalls();
        EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return (*late)->PrepareToRelease(answer); }));
        EXPECT_THAT(frame->TakeCalls(), testing::Contains("CloseActiveXControlRequest control 1"));

        std::istringstream steps(order);
        for (std::string step; steps >> step;) {
            if (step == "control") {
                VARIANT_BOOL answer = VARIANT_FALSE;
                EXPECT_EQ(S_OK, control->PrepareToRelease(&answer));
            } else if (step == "messages") {
                EXPECT_TRUE(ServeUntil(
                    [&] { return !frame->calls.empty() && frame->calls.back() == "OnPreparedToRelease FV 7"; }));
            } else if (step == "call") {
                // Once the release has been prepared, a late call gets an empty text or a refusal,
                // but must not crash.
                EXPECT_EQ("", GetParameters(late->As<IDtmParameter>()));
                EXPECT_FALSE(SetTag(late->As<IDtmParameter>(), u"Steam 1"));
            } else {
                late.reset();
            }
        }
        EXPECT_TRUE(ServeUntil(IsUnused));
        // Whatever the order, the lock is given back once: neither forgotten nor released a second
        // time.
        EXPECT_EQ(1, std::ranges::count(frame->calls, "UnlockDataSet FV 7"));
    }
}

// A control that hears of a change may show a message; the user closes the project meanwhile.
TEST_F(DtmInFrameThreads, MayBeReleasedFromInsideANotification)
{
    ASSERT_TRUE(dtm.Open(CRegisteredDtm::ProgId));
    const ComPtr<CHostedControl> control = Show(dtm, u"control 1");
    control->onUpdate = [&] {
        control->onUpdate = {};
        EXPECT_TRUE(dtm.Release());
    };
    EXPECT_TRUE(IsAccepted([&](VARIANT_BOOL* answer) { return dtm->PrivateDialogEnabled(VARIANT_TRUE, answer); }));
    // The control may hear of the change only when messages are dispatched, so the release is
    // waited for.
    EXPECT_TRUE(ServeUntil([&] { return !dtm; }));
    VARIANT_BOOL answer = VARIANT_FALSE;
    // The control closes after its DTM has gone, and only then can the library become unused.
    control->PrepareToRelease(&answer);
    EXPECT_TRUE(ServeUntil(IsUnused));
}

// Opens 300 DTMs with a control each and measures the processor time of the process while nothing
// is asked of them. A timer or a thread that polls would add up here.
TEST_F(DtmInFrameThreads, CostsNothingWhileIdle)
{
    constexpr std::size_t Count = 300;
    std::deque<CHostedDtm> project;
    std::vector<ComPtr<CHostedControl>> controls;
    for (std::size_t i = 0; i < Count; ++i) {
        project.emplace_back(frame, _bstr_t::FromUtf8("FV " + std::to_string(i)));
        ASSERT_TRUE(project.back().Open(CRegisteredDtm::ProgId));
        controls.push_back(Show(project.back(), u"control"));
    }
    const auto getProcessorTime = [] {
        rusage usage {};
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_utime.tv_sec * 1000000 + usage.ru_utime.tv_usec + usage.ru_stime.tv_sec * 1000000
            + usage.ru_stime.tv_usec;
    };
    // What opening them has begun may still be under way, the more so on a loaded machine.
    constexpr auto Limit = 15000; // microseconds
    // Starts with the time used since the process began. If even that is below the limit there is
    // nothing to measure; otherwise the loop runs.
    auto used = getProcessorTime();
    for (int attempt = 0; attempt < 10 && used >= Limit; ++attempt) {
        const auto start = getProcessorTime();
        // The condition is never met, so messages are served for the full 300 ms. The limit of
        // 15000 of 300000 microseconds is 5 % of one processor, and one quiet span out of ten is
        // enough.
        ServeUntil([] { return false; }, 300);
        used = getProcessorTime() - start;
    }
    EXPECT_LT(used, Limit);

    for (std::size_t i = 0; i < Count; ++i) {
        VARIANT_BOOL answer = VARIANT_FALSE;
        controls[i]->PrepareToRelease(&answer);
        EXPECT_TRUE(project[i].Release());
    }
    EXPECT_TRUE(ServeUntil(IsUnused));
}

TEST_F(DtmInFrame, IsRegisteredUnderItsNames)
{
    // A registration of its own, in a file of its own, so that unregistering below leaves alone
    // the one that the other tests share.
    const CRegisteredDtm library;
    const auto readEntries = [&] {
        std::ifstream file(library.RegistryPath());
        return std::string { std::istreambuf_iterator<char>(file), {} };
    };
    const std::string classKey = "CLSID\\{E06F1FC6-BCA9-47F3-AE54-16D7A9E53848}";
    const std::string classId = "={E06F1FC6-BCA9-47F3-AE54-16D7A9E53848}\n";
    const std::string appIds = "[AppID]\n"
                               "[AppID\\Y6Profibus.DLL]\nAppID={[APPID_RESOURCEID_UUID]}\n"
                               "[AppID\\{[APPID_RESOURCEID_UUID]}]\n=Y6Profibus\n"
                               "[CLSID]\n";
    // Compared as one text, so the order counts as well. "DTMCore.1" stands before "DTMCore\CLSID"
    // because a dot sorts before a backslash.
    EXPECT_EQ(readEntries(),
        appIds + "[" + classKey + "]\n=DTMCore Class\nAppID={[APPID_RESOURCEID_UUID]}\n" + "[" + classKey
            + "\\Implemented Categories]\n" + "[" + classKey
            + "\\Implemented Categories\\{036d1490-387b-11d4-86e1-00e0987270b9}]\n" + "[" + classKey
            + "\\Implemented Categories\\{036d1491-387b-11d4-86e1-00e0987270b9}]\n" + "[" + classKey
            + "\\InprocServer32]\n=" + CRegisteredDtm::LibraryPath().ToUtf8() + "\nThreadingModel=Apartment\n" + "["
            + classKey + "\\ProgID]\n=Y6Profibus.DTMCore.1\n" + "[" + classKey + "\\Programmable]\n" + "[" + classKey
            + "\\TypeLib]\n={8d315b8f-32b4-4d61-9035-e7a3d0fb6f95}\n" + "[" + classKey
            + "\\VersionIndependentProgID]\n=Y6Profibus.DTMCore\n"
            + "[Y6Profibus.DTMCore]\n=DTMCore Class\n[Y6Profibus.DTMCore.1]\n=DTMCore Class\n"
            + "[Y6Profibus.DTMCore.1\\CLSID]\n" + classId + "[Y6Profibus.DTMCore\\CLSID]\n" + classId
            + "[Y6Profibus.DTMCore\\CurVer]\n=Y6Profibus.DTMCore.1\n");
    for (const OLECHAR* progId : { u"Y6Profibus.DTMCore", u"Y6Profibus.DTMCore.1" }) {
        ASSERT_TRUE(dtm.Open(progId));
        EXPECT_TRUE(dtm.Release());
    }
    EXPECT_EQ(S_OK, Platform::UnregisterServer(CRegisteredDtm::LibraryPath()));
    // Unregistering takes away the class and both names, but the AppID entries and the empty CLSID
    // key stay.
    EXPECT_EQ(readEntries(), appIds);
}
