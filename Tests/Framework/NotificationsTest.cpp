/*
 * Exercises the calls by which a DTM reports events to its frame and asks it for services. A table
 * pairs such calls with the text that the frame records, and two tests walk through it: one with
 * success, failure and missing interfaces, one from a worker thread. The other tests cover how
 * answers are converted, what a finished transfer changes, and how scan responses, printing and
 * forbidden states are treated. The steps of a test share the frame's list of calls, so it is
 * emptied between them.
 */
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Functions/FunctionManagerImpl.h"
#include "Tests/Framework/FrameFixture.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using Calls = std::vector<std::string>;

class NotificationsTest : public FrameFixture {
protected:
    void SetUp() override
    {
        FrameFixture::SetUp();
        Enter(EDtmState::Configured);
        // Entering the state may leave calls of its own, which would spoil the exact comparisons
        // below.
        frame->calls.clear();
    }
};

struct Notification {
    std::function<void(CDTMBase&)> send;
    // The method of the frame and its arguments, joined by bars. A true flag appears as -1, the
    // value of VARIANT_TRUE, and a false one as 0.
    const char* expected;
};

// The order counts, because the thread test expects the calls in the order of the table.
const Notification Notifications[] = {
    { [](CDTMBase& dtm) { dtm.SignalParameterChanged(); }, "OnParameterChanged SYS|" },
    { [](CDTMBase& dtm) { dtm.SignalSaveRequest(); }, "SaveRequest SYS" },
    { [](CDTMBase& dtm) { dtm.SignalFunctionChanged(); }, "OnFunctionChanged SYS" },
    { [](CDTMBase& dtm) { dtm.SignalFunctionFinished(u"id", true); }, "OnInvokedFunctionFinished id|-1" },
    { [](CDTMBase& dtm) { dtm.SingalApplicationClosed(u"id"); }, "OnApplicationClosed id" },
    { [](CDTMBase& dtm) { dtm.SignalPreparedToRelease(); }, "OnPreparedToRelease SYS" },
    { [](CDTMBase& dtm) { dtm.SignalError(u"Oh"); }, "OnErrorMessage SYS|Oh" },
    { [](CDTMBase& dtm) { dtm.SignalOnlineStateChanged(false); }, "OnOnlineStateChanged SYS|0" },
    { [](CDTMBase& dtm) { dtm.SignalPreparedToReleaseCommunication(); }, "OnPreparedToReleaseCommunication SYS" },
    { [](CDTMBase& dtm) { dtm.SignalProgress(u"Upload", 50, true); }, "OnProgress SYS|Upload|50|-1" },
    { [](CDTMBase& dtm) { dtm.SignalUploadFinished(u"id", false); }, "OnUploadFinished id|0" },
    { [](CDTMBase& dtm) { dtm.SignalDownloadFinished(u"id", true); }, "OnDownloadFinished id|-1" },
    { [](CDTMBase& dtm) { dtm.SignalAuditTrailTransaction(true); }, "OnStartTransaction SYS" },
    { [](CDTMBase& dtm) { dtm.SignalAuditTrailTransaction(false); }, "OnEndTransaction SYS" },
    { [](CDTMBase& dtm) { dtm.SignalAuditTrailEvent(u"<FDT/>"); }, "OnAuditTrailEvent SYS|<FDT/>" },
    { [](CDTMBase& dtm) { dtm.SignalExplorerCall1(u"a", u"b"); }, "ExplorerCall1 a|b" },
    { [](CDTMBase& dtm) { dtm.SignalExplorerCall3(u"a", u"b"); }, "ExplorerCall3 a|b" },
    { [](CDTMBase& dtm) { dtm.SignalExplorerCall4(u"a", u"b"); }, "ExplorerCall4 a|b" },
    { [](CDTMBase& dtm) { dtm.OpenActiveXRequest(u"call"); }, "OpenActiveXControlRequest SYS|call" },
    { [](CDTMBase& dtm) { dtm.CloseActiveXRequest(u"id", false); }, "CloseActiveXControlRequest id" },
};

TEST_F(NotificationsTest, ReachTheFrameAndSurviveItsFailures)
{
    for (const Notification& notification : Notifications) {
        frame->result = S_OK;
        notification.send(*dtm);
        frame->result = E_FAIL;
        notification.send(*dtm);
        // Two equal entries mean that the failing call was made once, was not repeated and threw
        // nothing out of send.
        EXPECT_EQ(frame->TakeCalls(), Calls(2, notification.expected));
    }
    // SaveRequest goes through none of these four interfaces, so it is the one call that still
    // arrives. The others must be dropped without an exception.
    frame->missing = { IDtmEvents::Iid, IDtmAuditTrailEvents::Iid, IFdtExplorer::Iid, IFdtActiveX::Iid };
    for (const Notification& notification : Notifications)
        notification.send(*dtm);
    EXPECT_EQ(frame->TakeCalls(), Calls { "SaveRequest SYS" });
}

using NotificationsThreadsTest = NotificationsTest;

TEST_F(NotificationsThreadsTest, ReachTheFrameWhole)
{
    // Filled on the worker and read here without a lock, which relies on RunOnWorker returning
    // only after its body has ended.
    Calls expected;
    RunOnWorker([&] {
        for (const Notification& notification : Notifications) {
            notification.send(*dtm);
            expected.push_back(notification.expected);
        }
        dtm->SignalScanResponse(u"id", u"<Scan xmlns='x-schema:Other.xml'/>");
    });
    expected.push_back("OnScanResponse id|<Scan xmlns='x-schema:Other.xml'/>");
    EXPECT_EQ(frame->TakeCalls(), expected);
}

TEST_F(NotificationsTest, OnlyTheTrueOfTheInterfacesIsAYes)
{
    // The value 1 is true in C++ but differs from VARIANT_TRUE, which is -1, so it has to count as
    // a no.
    for (const VARIANT_BOOL answer : { VARIANT_TRUE, VARIANT_FALSE, VARIANT_BOOL(1) }) {
        frame->answer = answer;
        const bool expected = answer == VARIANT_TRUE;
        EXPECT_EQ(dtm->SignalSaveRequest(), expected);
        EXPECT_EQ(dtm->SignalAuditTrailTransaction(true), expected);
        // Locking and unlocking stay paired, so that no round leaves a lock for the next one.
        EXPECT_EQ(dtm->LockDataSet(), expected);
        EXPECT_EQ(dtm->UnlockDataSet(), expected);
        EXPECT_EQ(dtm->OpenActiveXRequest(u"call"), expected);
        EXPECT_EQ(dtm->CloseActiveXRequest(u"id", false), expected);
        EXPECT_EQ(dtm->ReleaseDTMForSystemTag(u"other"), expected);
    }
}

TEST_F(NotificationsTest, ASuccessfulTransferLeavesNothingModified)
{
    dtm->SetIsModifiedInDevice(true);
    // A failed upload must keep the mark, otherwise changes in the device would pass unnoticed.
    // Only the successful one clears it and sets the state of the data set.
    dtm->SignalUploadFinished(u"id", false);
    EXPECT_TRUE(dtm->GetIsModifiedInDevice());
    dtm->SignalUploadFinished(u"id", true);
    EXPECT_FALSE(dtm->GetIsModifiedInDevice());
    EXPECT_EQ(dtm->GetDataSetState(), FdtDataSetAllDataLoaded);
}

TEST_F(NotificationsTest, ScanResponsesGoWhereTheirKindIsUnderstood)
{
    constexpr const OLECHAR* Scan = u"<TopologyScan xmlns='x-schema:DTMTopologyScanSchema.xml'/>";
    constexpr const OLECHAR* Other = u"<Scan xmlns='x-schema:Other.xml'/>";
    const auto send = [&](const OLECHAR* response) {
        dtm->SignalScanResponse(u"id", response);
        // The conditional yields a string of its own, so the text outlives the list returned by
        // TakeCalls. Empty text means that the frame was not called.
        return frame->calls.empty() ? "" : frame->TakeCalls().front();
    };
    EXPECT_EQ(send(Scan), "OnScanResponse id|" + _bstr_t(Scan).ToUtf8());
    EXPECT_EQ(send(Other), "OnScanResponse id|" + _bstr_t(Other).ToUtf8());
    // Without the scan interface the response takes another way, on which even text that is no XML
    // arrives as a topology scan document.
    frame->missing = { IFdtScanEvents::Iid };
    EXPECT_THAT(send(u"no XML"), testing::HasSubstr("<TopologyScan xmlns='x-schema:DTMTopologyScanSchema.xml'"));
    // With this version and the interface still missing, a response of another kind is not
    // delivered at all.
    dtm->SetFdtVersion(EFdtVersion::Fdt_1_2_1);
    EXPECT_EQ(send(Other), "");
}

TEST_F(NotificationsTest, OnlyPrintableFunctionsArePrinted)
{
    dtm->GetFunctionManager().AddFunction(1, u"One", AvailableAlways, false);
    // The same function is sent twice with only the second argument changed: true must keep the
    // frame uncalled, false must deliver a document.
    dtm->SignalPrint(1, true);
    EXPECT_TRUE(frame->calls.empty());
    dtm->SignalPrint(1, false);
    EXPECT_THAT(frame->TakeCalls().front(), testing::StartsWith("OnPrint SYS|<"));
}

TEST_F(NotificationsTest, AFrameOf121IsNotCalledInAForbiddenState)
{
    dtm->SetFdtVersion(EFdtVersion::Fdt_1_2_1);
    // Success in the Configured state shows that the version alone does not block the call; the
    // refusals below come from the change to Zombie.
    EXPECT_TRUE(dtm->LockDataSet());
    Enter(EDtmState::Zombie);
    frame->calls.clear();
    // Each refusal is an empty answer of the fitting type, false, null or empty text, so callers
    // need no exception handling for it.
    EXPECT_FALSE(dtm->LockDataSet());
    EXPECT_FALSE(dtm->OpenActiveXRequest(u"call"));
    EXPECT_FALSE(dtm->GetDTMForSystemTag(u"other"));
    EXPECT_EQ(dtm->UserDialog(u"message"), u"");
    EXPECT_TRUE(frame->calls.empty());
}

}
