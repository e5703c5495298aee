/*
 * Runs a complete DTM against a simulated positioner and checks the result from three sides: the
 * parameter values in the DTM's stores, the records in the device's own memory, and the calls the
 * frame received. A test queues work with one of the Request functions, lets Finish wait until the
 * queue is empty, and then compares. The fixture opens the DTM, registers a control and connects
 * before a test begins. Faults and changes to the device go through positioner.Run, so they take
 * effect between requests and not from the DTM's side.
 */
#include "DTM/Documents/UserInfo.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DeviceModel/Methods/Operations.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"
#include "DeviceModel/UIDescription/UIService.h"
#include "Frame/HostedControl.h"
#include "Frame/HostedDtm.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Frame/SampleModel/SampleDtm.h"
#include "Tests/Apartment.h"

#include <gmock/gmock.h>

using namespace Sample;
using testing::AllOf;
using testing::Contains;
using testing::Each;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

namespace {

// The whole way: a frame, a DTM with its controls and its worker, and the simulated positioner on its own thread.
class RoadThreads : public testing::Test {
protected:
    static constexpr std::int32_t LongWait = 60000; // for whatever is sure to come

    void SetUp() override
    {
        ASSERT_TRUE(dtm->Open(frame, u"FV 7"));
        VARIANT_BOOL hasLock = VARIANT_FALSE;
        dtm->_RegisterActiveXControl(OnlineControl, u"UI", ComPtr<IUpdateUI>(control), VARIANT_FALSE, &hasLock);
        ASSERT_TRUE(dtm->Connect(positioner.GetCommunication()));
    }
    ~RoadThreads() override
    {
        // A test's handler captures locals of its body, and those are gone when this destructor
        // runs. It is removed first, so that no update sent while the DTM shuts down can call it.
        control->onUpdate = {};
        // Destroyed by hand instead of with the other members, because the language support may be
        // cleared after the DTM has gone, not before.
        dtm.reset();
        GetLanguageSupport().Clear();
    }

    std::string Show(std::uint32_t storeId, Sample::EParameter parameter) const
    {
        return dtm->GetModel()
            .GetParameters()
            .GetVirtualMemory(storeId)
            .GetParameter(parameter)
            ->GetDisplayValue()
            .ToUtf8();
    }
    // Empty when the parameter has taken it.
    _bstr_t Edit(std::uint32_t storeId, Sample::EParameter parameter, const _bstr_t& value) const
    {
        return dtm->GetModel().GetUIService()->SetEngineeringValue(storeId, parameter, value);
    }
    // Enters a value as a user would, where an empty text means it was accepted, and commits it.
    // Tests that download or compare the offline store rely on starting from a committed value.
    void EditOffline(Sample::EParameter parameter, const _bstr_t& value) const
    {
        EXPECT_EQ(u"", Edit(OfflineStoreId, parameter, value));
        dtm->GetModel().GetParameters().GetVirtualMemory(OfflineStoreId).GetBufferAdministration().CommitEdit();
    }
    // Looks straight into the device's memory, past the DTM and its stores, so that a write which
    // the DTM merely believes to have made is noticed. The record is a local filled by reference;
    // Run must have finished the lambda before it returns.
    Bytes GetRecord(std::uint8_t slot, std::uint8_t index) const
    {
        Bytes record;
        positioner.Run([&](CPositionerChannel& channel) { channel.device.Read(slot, index, record); });
        return record;
    }
    // The request text selects what fails: "WriteRequest" stands for writes to whatever record,
    // "WriteRequest 2/38" for one record. A fault stays set, so a test that goes on afterwards
    // clears it with an empty text and EBusFault::None.
    void SetFault(const std::string& request, EBusFault fault) const
    {
        positioner.Run([&](CPositionerChannel& channel) {
            channel.faultyRequest = request;
            channel.fault = fault;
        });
    }
    // What the frame was told meanwhile.
    std::vector<std::string> Await(bool isQueued)
    {
        // Finish is skipped if the request was not even queued, and the expectation fails in both
        // cases. TakeCalls also empties the list, so the next Await sees nothing of this one.
        EXPECT_TRUE(isQueued && dtm->Finish());
        return frame->TakeCalls();
    }
    // The text given here comes back in the frame's call: "OnUploadFinished U|-1" reports success,
    // since VARIANT_TRUE is -1, and "U|0" reports failure.
    std::vector<std::string> Upload() { return Await(dtm->RequestUpload(u"U")); }
    std::vector<std::string> Download() { return Await(dtm->RequestDownload(u"D")); }
    // The controls hear later, from a thread of its own.
    bool HasHeard(const std::string& update) const
    {
        return ServeUntil([&] { return std::ranges::find(control->updates, update) != control->updates.end(); });
    }

    // The order of these members matters, as they are destroyed from the bottom up: the DTM goes
    // before the positioner, the control and the frame it works with, and the COM apartment
    // outlives the interface pointers.
    const CApartment apartment;
    const ComPtr<CFrameContainer> frame = MakeObject<CFrameContainer>();
    const ComPtr<CHostedControl> control = MakeObject<CHostedControl>();
    const CSimulatedPositioner positioner;
    std::unique_ptr<CSampleDtm> dtm = std::make_unique<CSampleDtm>();
};

TEST_F(RoadThreads, ReadsAndWritesWhatItsControlsAskFor)
{
    // One read brings both.
    Platform::Event mayBegin(Platform::EReset::Manual);
    // Holds the worker back until both reads are in the queue. Without it the first could be
    // finished before the second is asked for, and the record would rightly be read twice.
    EXPECT_TRUE(dtm->Request([&] { Platform::WaitForOne(mayBegin, LongWait); }));
    EXPECT_TRUE(dtm->RequestRead(Position) && dtm->RequestRead(PositionLimits));
    mayBegin.Set();
    EXPECT_TRUE(dtm->Finish());
    EXPECT_EQ("50.00", Show(OnlineStoreId, Position));
    EXPECT_EQ("32", Show(OnlineStoreId, PositionQuality));
    EXPECT_EQ("50.00", Show(OnlineStoreId, Deviation)); // worked out from the feedback, which is not there yet
    EXPECT_TRUE(HasHeard("100 8"));
    // Both parameters lie in the record 2/73, so two queued requests must lead to a single read on
    // the bus.
    positioner.Run([](const CPositionerChannel& channel) {
        EXPECT_THAT(channel.requests, Contains("ReadRequest 2/73").Times(1));
    });

    EXPECT_EQ(u"The value must lie between 0 and 10", Edit(OnlineStoreId, DeadBand, u"11"));
    EXPECT_EQ(u"", Edit(OnlineStoreId, DeadBand, u"2"));
    Await(dtm->RequestWrite(DeadBand));
    // The accepted 2 arrives as a big-endian float: 2.0 is 0x40000000. The refused 11 has left no
    // trace.
    EXPECT_EQ((Bytes { 0x40, 0, 0, 0 }), GetRecord(2, 38));
    EXPECT_TRUE(dtm->GetIsModifiedInDevice());
}

TEST_F(RoadThreads, RunsAMethodWithTheUser)
{
    Await(dtm->RequestRead(DeadBand));
    std::vector<_bstr_t> answers;
    // Plays the user for the method's pages. An update "5000 <page>" is answered with the page
    // that follows the five characters of the prefix. A page with a numeric control gets the
    // button and the number from answers, another page a plain "ok". The list is captured by
    // reference, so assigning to it before the next method changes the replies.
    control->onUpdate = [&] {
        const std::string& update = control->updates.back();
        if (!update.starts_with("5000 "))
            return;
        const bool asksForValue = update.find("FdtNumericControl") != std::string::npos;
        dtm->GetModel().GetOperations()->SetMethodResponse(AnswerPage(_bstr_t::FromUtf8(update.substr(5)),
            asksForValue ? answers[0] : _bstr_t(u"ok"), asksForValue ? answers[1] : _bstr_t()));
    };
    answers = { u"cancel", u"3" };
    Await(dtm->RequestMethod(AdjustDeadBand));
    // Cancelling must not write the 3 that was entered along with it: the record still holds 0.5,
    // which is 0x3F000000.
    EXPECT_EQ((Bytes { 0x3F, 0, 0, 0 }), GetRecord(2, 38));

    answers = { u"ok", u"3" };
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_THAT(Await(dtm->RequestMethod(AdjustDeadBand)),
        Contains("OnErrorMessage FV 7|\"Dead band\" could not be written to the device"));
    // A failed write must not leave the entered 3 behind as if the device had it.
    EXPECT_EQ("0.50", Show(OnlineStoreId, DeadBand));

    SetFault({}, EBusFault::None);
    // The same answers as before, now without the fault: 3.0 arrives as 0x40400000. The failed run
    // must not have blocked this one.
    Await(dtm->RequestMethod(AdjustDeadBand));
    EXPECT_EQ((Bytes { 0x40, 0x40, 0, 0 }), GetRecord(2, 38));
    EXPECT_TRUE(HasHeard("5001 "));
}

TEST_F(RoadThreads, TransfersAndKeepsTheDataSet)
{
    // An upload changes the data set, so the frame is also asked to save it.
    EXPECT_THAT(Upload(), AllOf(Contains("OnUploadFinished U|-1"), Contains("SaveRequest FV 7")));
    EXPECT_EQ("0.50", Show(OfflineStoreId, DeadBand));
    EditOffline(DeadBand, u"4");
    EditOffline(Mode, u"16");
    EXPECT_THAT(Download(), Contains("OnDownloadFinished D|-1"));
    // The offline 4 has reached the device as the float 0x40800000, and Mode as the single byte
    // 16.
    EXPECT_EQ((Bytes { 0x40, 0x80, 0, 0 }), GetRecord(2, 38));
    EXPECT_EQ(Bytes { 16 }, GetRecord(4, 21));

    bool isConsistent = false;
    IOnlineConsistencyService& consistency = *dtm->GetModel().GetOnlineConsistencyService();
    // The lambda runs on the DTM's worker. The plain bool may be read afterwards because Finish
    // has waited for that request.
    EXPECT_TRUE(dtm->Request([&] { isConsistent = consistency.CreateConsistentOnlineDataSet(); }) && dtm->Finish());
    EXPECT_TRUE(isConsistent);
    // Now that the feedback has been read as well, the deviation is worked out from both values.
    // With the position alone it would show 50.00.
    EXPECT_EQ("0.00", Show(OnlineStoreId, Deviation));

    const ComPtr<IStream> dataSet = dtm->Save();
    ASSERT_TRUE(dtm->Disconnect());
    positioner.Run([](const CPositionerChannel& channel) { EXPECT_EQ("DisconnectRequest", channel.requests.back()); });
    // Without a connection a read is turned down when it is asked for, not queued to fail later.
    EXPECT_FALSE(dtm->RequestRead(DeadBand));

    CSampleDtm restored;
    // This DTM is never connected, so what it holds comes from the saved stream. Both stores are
    // compared as bytes, which also covers parameters that no line here names.
    ASSERT_TRUE(restored.Open(frame, u"FV 7", dataSet));
    for (const std::uint32_t storeId : { OfflineStoreId, OnlineStoreId }) {
        const auto getBytes = [&](const CSampleDtm& owner) {
            return owner.GetModel().GetParameters().GetVirtualMemory(storeId).GetBuffer(false).ToText();
        };
        EXPECT_EQ(getBytes(*dtm), getBytes(restored)) << storeId;
    }
    _bstr_t document;
    restored._GetParameters({}, document.GetAddress());
    EXPECT_THAT(document.ToUtf8(), AllOf(HasSubstr("busAddress=\"1\""), HasSubstr("DeadBand")));
}

TEST_F(RoadThreads, AnswersTheFrameWhileItTransfers)
{
    const CUserInfo& user = dtm->GetUserInfo();
    // Makes every request take a while, so that the calls below really fall into the running
    // transfer.
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(1); });
    // Set by the worker while this thread polls it, hence atomic. Its request is queued last: once
    // it is true, the read and the upload before it are finished too.
    std::atomic<bool> isDone = false;
    EXPECT_TRUE(dtm->RequestRead(Position) && dtm->RequestUpload(u"U"));
    EXPECT_TRUE(
        dtm->Request([&] { isDone = dtm->GetModel().GetOnlineConsistencyService()->CreateConsistentOnlineDataSet(); }));
    EXPECT_TRUE(ServeUntil([&] {
        _bstr_t document;
        dtm->_GetParameters({}, document.GetAddress());
        EXPECT_THAT(document.ToUtf8(), HasSubstr("DeadBand"));
        EXPECT_NE(nullptr, dtm->Save());
        // Edited anew on each turn and looked up at once in the view. A read that arrives in
        // between must not replace the user's entry with the device's value.
        EXPECT_EQ(u"", Edit(OnlineStoreId, Tag, u"edited"));
        EXPECT_THAT(
            dtm->GetModel().GetUIService()->GetViewData(user, OnlineControl, OnlineStoreId, PositionerView).ToUtf8(),
            HasSubstr("value=\"edited\""));
        return isDone.load();
    }));
    EXPECT_THAT(frame->calls, Contains("OnUploadFinished U|-1"));
    EXPECT_EQ("0.50", Show(OfflineStoreId, DeadBand));
    // The edits went to the online store; the upload must not carry them into the offline one.
    EXPECT_NE("edited", Show(OfflineStoreId, Tag));
}

TEST_F(RoadThreads, DescribesItsViews)
{
    IUIService& views = *dtm->GetModel().GetUIService();
    CUserInfo& user = dtm->GetUserInfo();
    EXPECT_THAT(views.GetLayoutDescription(user, OnlineControl, OnlineStoreId).ToUtf8(), HasSubstr("Positioner"));
    EXPECT_THAT(views.GetLayoutDescription(user, OnlineControl, OnlineStoreId, PositionerView).ToUtf8(),
        AllOf(HasSubstr("FdtNumericControl"), HasSubstr("actionId=\"500\"")));
    // The layout can be described without data from the device, but the view data shows 0.50 for
    // the dead band only after this read.
    Await(dtm->RequestRead(DeadBand));
    EXPECT_THAT(views.GetViewData(user, OnlineControl, OnlineStoreId, PositionerView).ToUtf8(),
        AllOf(HasSubstr("label=\"Dead band\" value=\"0.50\""), HasSubstr("caption=\"Out of service\"")));
}

// Whatever the bus does in the middle of a transfer: it ends, tells the truth, leaves the offline data whole and the
// device free, and the next one works.
TEST_F(RoadThreads, SurvivesEveryFaultOfTheBus)
{
    // The flags tell which direction has to fail. An answer without data or with too little of it
    // spoils a read, which needs the record, but not a write. An answer that comes twice or at
    // once must do no harm in either direction.
    const struct {
        const char* name;
        EBusFault fault;
        bool failsUpload;
        bool failsDownload;
    } cases[] = {
        { "refuses", EBusFault::Refuses, true, true },
        { "fails", EBusFault::Fails, true, true },
        { "silent", EBusFault::Silent, true, true },
        { "busy", EBusFault::DeviceError, true, true },
        { "bus error", EBusFault::CommunicationError, true, true },
        { "no data", EBusFault::NoData, true, false },
        { "short", EBusFault::Short, true, false },
        { "malformed", EBusFault::Malformed, true, true },
        { "late", EBusFault::Late, true, true },
        { "twice", EBusFault::Twice, false, false },
        { "at once", EBusFault::AtOnce, false, false },
        { "aborts", EBusFault::Aborts, true, true },
    };
    // Joins both buffers of the store, so that a transfer which leaves something behind in just
    // one of them is noticed as well.
    const auto getOfflineBytes = [this] {
        const IVirtualMemory& store = dtm->GetModel().GetParameters().GetVirtualMemory(OfflineStoreId);
        return store.GetBuffer(false).ToText() + store.GetBuffer(true).ToText();
    };
    const auto expectAllIsWell = [&] {
        // With a wait of 0 this succeeds only if the transfer has already given the device back.
        // It is released at once, or the read below could not have it.
        EXPECT_TRUE(dtm->GetDevice().ObtainOwnership(0));
        dtm->GetDevice().ReleaseOwnership();
        SetFault({}, EBusFault::None);
        dtm->GetAccess().SetTimeouts(LongWait, LongWait, LongWait);
        // Answers held back by the "late" case arrive now, ahead of the next read, which must not
        // take them for its own.
        positioner.Run([](CPositionerChannel& channel) { channel.SendLateAnswers(); });
        EXPECT_THAT(Await(dtm->RequestRead(Mode)), Each(Not(StartsWith("OnErrorMessage"))));
        // Proves that the value was fetched over the bus and not taken from the store.
        positioner.Run(
            [](const CPositionerChannel& channel) { EXPECT_EQ("ReadRequest 4/21", channel.requests.back()); });
    };
    // The connection is made with the first request, so this one gets it up before faults and
    // short timeouts come into play.
    Await(dtm->RequestRead(Mode));
    for (const auto& entry : cases) {
        SCOPED_TRACE(entry.name);
        const bool isSilent = entry.fault == EBusFault::Silent || entry.fault == EBusFault::Late;
        // Only a missing answer has to run into the timeout, so only those cases get 50. The
        // others keep the long one: their end must come from the fault itself.
        const std::int32_t wait = isSilent ? 50 : LongWait;

        EditOffline(Tag, u"planned");
        EditOffline(DeadBand, u"4");
        const _bstr_t before = getOfflineBytes();
        SetFault("ReadRequest 2/38", entry.fault);
        dtm->GetAccess().SetTimeouts(wait, wait, wait);
        EXPECT_THAT(Upload(), Contains(entry.failsUpload ? "OnUploadFinished U|0" : "OnUploadFinished U|-1"));
        // Offline holds the Tag "planned" and 4. A successful upload replaces them with the
        // device's values, such as 0.50, so the bytes differ; a failed one must leave them exactly
        // as they were, not half replaced.
        EXPECT_EQ(entry.failsUpload, before == getOfflineBytes());
        expectAllIsWell();

        // Entered again because a successful upload, as in the case "twice", has just put 0.50
        // there.
        EditOffline(DeadBand, u"4");
        const _bstr_t planned = getOfflineBytes();
        SetFault("WriteRequest 2/38", entry.fault);
        dtm->GetAccess().SetTimeouts(wait, wait, wait);
        EXPECT_THAT(Download(), Contains(entry.failsDownload ? "OnDownloadFinished D|0" : "OnDownloadFinished D|-1"));
        // A download reads the offline data and must not change it, whether it succeeds or not.
        EXPECT_EQ(planned, getOfflineBytes());
        if (!entry.failsDownload) {
            EXPECT_EQ((Bytes { 0x40, 0x80, 0, 0 }), GetRecord(2, 38));
        }
        // A fresh memory for the next case. Otherwise the 4 from this download would stay in the
        // device, and the next upload would bring back what is already offline.
        positioner.Run([](CPositionerChannel& channel) { channel.device = CDeviceMemory(); });
        expectAllIsWell();
    }
}

TEST_F(RoadThreads, ConnectsWhenTheDeviceIsReadyForIt)
{
    for (const EBusFault fault : { EBusFault::Refuses, EBusFault::Fails, EBusFault::DeviceError,
             EBusFault::CommunicationError, EBusFault::NoReference, EBusFault::Malformed, EBusFault::Aborts }) {
        SCOPED_TRACE(static_cast<int>(fault));
        // The fault shows with the first read and not in dtm->Connect, because the connection to
        // the device is made only when a request needs it.
        SetFault("ConnectRequest", fault);
        EXPECT_THAT(Await(dtm->RequestRead(Mode)),
            Contains("OnErrorMessage FV 7|The communication with the device has failed"));
        SetFault({}, EBusFault::None);
        // The same DTM simply tries again; a failed attempt must not need a Disconnect first.
        Await(dtm->RequestRead(Mode));
        EXPECT_EQ("8", Show(OnlineStoreId, Mode));
        // Drops the connection just made, so that the next fault meets a ConnectRequest again.
        ASSERT_TRUE(dtm->Disconnect() && dtm->Connect(positioner.GetCommunication()));
    }
}

TEST_F(RoadThreads, WritesNothingIntoAnotherDevice)
{
    EXPECT_THAT(Upload(), Contains("OnUploadFinished U|-1"));
    positioner.Run([](CPositionerChannel& channel) {
        // The break forces the download to connect anew and so to meet the exchanged device. The
        // requests are cleared last, which leaves just those of the download to be checked.
        channel.AbortConnection();
        channel.device = CDeviceMemory("Y7 PA");
        channel.requests.clear();
    });
    EXPECT_THAT(Download(),
        AllOf(Contains("OnDownloadFinished D|0"),
            Contains("OnErrorMessage FV 7|The connected device does not answer or is another one")));
    positioner.Run([](CPositionerChannel& channel) {
        EXPECT_THAT(channel.requests, Each(Not(StartsWith("WriteRequest"))));
        channel.device = CDeviceMemory();
    });
    // With the right device back, the same offline data can be downloaded without another upload.
    EXPECT_THAT(Download(), Contains("OnDownloadFinished D|-1"));
}

}
