/*
 * Tests uploads from the device and downloads to it, which are requested under an id and wait
 * their turn. An end is told twice: under that id, with -1 for success and 0 for failure, and as a
 * numbered message, 502 for a download and 503 for an upload. The tests provoke success, device
 * faults, a refused lock and cancellation, then compare both kinds of message with the telegrams
 * that the positioner got. The last two look at the data instead: what a download does to a device
 * mode, and where access codes may show up.
 */
#include "Frame/Bytes.h"
#include "Platform/Files/Files.h"
#include "Tests/DTMCore/ConnectedDtm.h"

#include <gmock/gmock.h>

#include <fstream>
#include <iterator>

using namespace ParameterId;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

using TransfersThreads = ConnectedDtm;

TEST_F(TransfersThreads, TellEachEndUnderItsOwnId)
{
    EXPECT_TRUE(Cancel({})) << "of nothing";
    EXPECT_TRUE(Upload(u"A"));
    EXPECT_TRUE(Upload(u"B"));
    EXPECT_TRUE(Download(u"C"));
    // The download was requested last, so its end means that the uploads are over too and the
    // counts below are final.
    EXPECT_TRUE(Hears("502 Success"));
    EXPECT_EQ(1, Count("OnUploadFinished A|-1"));
    EXPECT_EQ(1, Count("OnUploadFinished B|-1"));
    EXPECT_EQ(1, Count("OnDownloadFinished C|-1"));
    EXPECT_EQ(2, Count("503 Success"));
    EXPECT_EQ(2, Count("501 "));
    EXPECT_EQ(1, Count("500 "));
}

TEST_F(TransfersThreads, TellWhatWentWrong)
{
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_TRUE(Download(u"A"));
    EXPECT_TRUE(Hears("502 Error"));
    EXPECT_EQ(1, Count("OnDownloadFinished A|0"));

    SetFault({}, EBusFault::None);
    VARIANT_BOOL isUnlocked = VARIANT_FALSE;
    dtm.As<IDTMBaseServices>()->UnlockDataSet(&isUnlocked); // the user interface has locked it
    // Denies just the lock on the data set and says yes to the rest.
    frame->onCall = [this](const std::string& call) {
        frame->answer = call.starts_with("LockDataSet") ? VARIANT_FALSE : VARIANT_TRUE;
    };
    // Drops the telegrams so far, so that the empty list below proves that the upload stopped at
    // the lock and asked the device nothing.
    TakeRequests();
    EXPECT_TRUE(Upload(u"B"));
    EXPECT_TRUE(Hears("503 Error"));
    EXPECT_EQ(1, Count("OnUploadFinished B|0"));
    EXPECT_TRUE(TakeRequests().empty());
}

TEST_F(TransfersThreads, ObeyACancelWhetherTheyRunOrWait)
{
    VARIANT_BOOL isUnlocked = VARIANT_FALSE;
    dtm.As<IDTMBaseServices>()->UnlockDataSet(&isUnlocked); // the user interface has locked it
    frame->TakeCalls();
    // Keeps A running long enough for B to be cancelled while it still waits; that no "502
    // Success" has come by then shows it.
    positioner.Run([](CPositionerChannel& channel) { channel.busTime = std::chrono::milliseconds(5); });
    EXPECT_TRUE(Download(u"A"));
    EXPECT_TRUE(Upload(u"B"));
    EXPECT_TRUE(Cancel(u"B"));
    EXPECT_TRUE(Hears("503 Canceled")) << "at once";
    EXPECT_EQ(0, Count("502 Success"));
    // The lock tells that A has begun. The fault is set before the cancel, so A may end either
    // way, and "Canceled" has to win over "Error".
    EXPECT_TRUE(Hears("LockDataSet FV 7"));
    SetFault("WriteRequest", EBusFault::DeviceError);
    EXPECT_TRUE(Cancel(u"A"));
    EXPECT_TRUE(Hears("502 Canceled")) << "also when it fails then";
    EXPECT_EQ(1, Count("UnlockDataSet FV 7"));
    SetFault({}, EBusFault::None);
    EXPECT_THAT(frame->calls, Not(Contains(HasSubstr("loadFinished"))));
    EXPECT_TRUE(Cancel(u"A")) << "too late";
    EXPECT_TRUE(Download(u"C"));
    EXPECT_TRUE(Hears("OnDownloadFinished C|-1"));
}

TEST_F(TransfersThreads, LeaveTheDeviceItsModes)
{
    EXPECT_EQ("", Enter(Online, Func1TargetMode, u"16"));
    EXPECT_TRUE(Write(Func1TargetMode));
    EXPECT_TRUE(Download(u"A"));
    EXPECT_TRUE(Hears("OnDownloadFinished A|-1"));
    // The mode has gone from the device into the offline data; the download has not overwritten it
    // with the offline value.
    EXPECT_EQ("16", GetValue(Offline, Func1TargetMode));
}

// The four codes that lock the device's menus.
TEST_F(TransfersThreads, KeepTheAccessCodesSecret)
{
    constexpr const char* Code = "7391";
    for (std::uint32_t parameterId = 99; parameterId <= 102; ++parameterId) {
        for (const LONG store : { Online, Offline })
            EXPECT_EQ("", Enter(store, parameterId, _bstr_t::FromUtf8(Code)));
        EXPECT_TRUE(Write(parameterId));
    }
    EXPECT_TRUE(Manage(Offline, 2, {}));
    EXPECT_TRUE(Finish());
    // The codes must really have gone out, or their absence below would prove nothing.
    EXPECT_THAT(TakeRequests(), Contains(StartsWith("WriteRequest")));

    // Gathers what leaves the DTM in readable form: calls to the frame, two printouts, the
    // parameter document and the log.
    std::string told;
    for (const std::string& call : frame->calls)
        told += call + "\n";
    for (const OLECHAR* function : { u"2", u"3" })
        told += Print(function);
    told += GetParameters(dtm.As<IDtmParameter>());
    std::ifstream log(
        Platform::ToFileSystemPath(Platform::GetApplicationDataFolder() + u"\\Vantrosoft\\DTMlogging\\Y6Profibus.log"));
    told.append(std::istreambuf_iterator<char>(log), {});
    EXPECT_THAT(told, Not(HasSubstr(Code)));
    // As text, and as the number that the device gets.
    const Bytes stored = ReadAll(dtm.Save());
    // Takes one byte of each two-byte character, so that the stored text can be searched as plain
    // characters. "1CDF" is the code in hexadecimal, and "DF1C" has its two bytes swapped.
    std::string dataSet;
    for (std::size_t i = 0; i < stored.size(); i += 2)
        dataSet += static_cast<char>(stored[i]);
    EXPECT_THAT(dataSet, Not(HasSubstr("1CDF")));
    EXPECT_THAT(dataSet, Not(HasSubstr("DF1C")));
}
