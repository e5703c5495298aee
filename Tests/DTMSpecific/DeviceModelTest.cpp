/*
 * Tests the whole device model inside a DTM that talks to the simulated positioner: transfers,
 * single commands, page descriptions and memory. Transfers are requested from the DTM and awaited,
 * after which the calls recorded by the frame tell the outcome. What really arrived is checked in
 * the positioner itself, byte by byte, either against the offline data or against an earlier
 * snapshot of its records. Such comparisons need a device whose measured values stand still, which
 * the fixture provides before it opens and connects the DTM.
 */
#include "DTMSpecific/Y6DeviceModel.h"

#include "DTM/Documents/UserInfo.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTMSpecific/Menus/MenuTables.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DTMSpecific/Transfers/TransferList.h"
#include "DeviceModel/Commands/CommandSelector.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"
#include "DeviceModel/Profibus/ProfibusCommandBlock.h"
#include "DeviceModel/Profibus/ProfibusCommunicationService.h"
#include "DeviceModel/UIDescription/UIService.h"
#include "Frame/HostedDtm.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Frame/SampleModel/SampleDtm.h"
#include "Tests/Apartment.h"

#include <gmock/gmock.h>

#include <malloc.h>

#include <map>

using namespace ParameterId;
using testing::Contains;
using testing::HasSubstr;
using testing::Not;

namespace {

// Block ids of the commands count from here; what remains after subtracting it is the
// EDeviceBlock.
constexpr std::uint32_t FirstBlockId = 40000;

// The factory that the DTM calls for its model. The second menu table, the offline one, comes
// first in the call and the online one second.
std::unique_ptr<CDeviceModelBase> CreateModel(CDTMBase& owner, CProfibusPAUtilities& device)
{
    auto model = std::make_unique<CProfibusY6DeviceModel>(owner, device);
    model->InitializeModel(GetMenuTables()[1].progId, GetMenuTables()[0].progId);
    return model;
}

// The device model of the Y6 PA in a DTM, with the simulated positioner at the other end.
class Y6DeviceModelThreads : public testing::Test {
protected:
    void SetUp() override
    {
        UseNewDevice();
        ASSERT_TRUE(dtm->Open(frame, u"FV 7"));
        ASSERT_TRUE(dtm->Connect(positioner.GetCommunication()));
    }
    // The DTM is released explicitly because members go only after this body, and the texts would
    // then be cleared while it still exists.
    ~Y6DeviceModelThreads() override
    {
        dtm.reset();
        GetLanguageSupport().Clear();
    }

    // One that measures nothing new while its records are compared.
    void UseNewDevice() const
    {
        // Exchanges the device alone. The channel stays, so a test can do this in the middle of a
        // connection.
        positioner.Run([](CPositionerChannel& channel) {
            channel.device = CPositioner();
            channel.device.speed = 0;
        });
    }
    IVirtualMemory& GetOffline() const { return dtm->GetModel().GetParameters().GetVirtualMemory(OfflineStoreId); }
    // Enters the value through the UI service, as a user would. An empty text means that it was
    // accepted, and CommitEdit then ends the edit.
    void EditOffline(EParameterId parameterId, const _bstr_t& value) const
    {
        EXPECT_EQ(u"", dtm->GetModel().GetUIService()->SetEngineeringValue(OfflineStoreId, parameterId, value));
        GetOffline().GetBufferAdministration().CommitEdit();
    }
    // What the frame was told meanwhile.
    std::vector<std::string> Await(bool isQueued)
    {
        // The request is already made when this runs, since it is the argument. If it was refused,
        // there is nothing to wait for and Finish is skipped.
        EXPECT_TRUE(isQueued && dtm->Finish());
        return frame->TakeCalls();
    }
    // The parameters of the data set whose bytes in the device are others than here.
    std::vector<std::uint32_t> FindDifferences(ETransferDirection direction)
    {
        auto& communication = dynamic_cast<CProfibusCommunicationService&>(*dtm->GetModel().GetCommunicationService());
        std::vector<std::uint32_t> differences;
        // Finds the write command of each parameter, assembles its bytes from the offline data and
        // compares them with the record at the address of that command.
        for (const std::uint32_t parameterId : ListDataSet(GetOffline(), direction)) {
            const CCommandIdentifier identifier
                = communication.GetCommandSelector().GetCommandIdentifierForParameter(parameterId, true);
            const auto& command = dynamic_cast<const CProfibusCommandBlock&>(
                *communication.GetCommandAssembler().GetCommandStore().FindCommand(identifier.commandId));
            const CDeviceMemory::Address address = CDeviceMemory::Locate(
                static_cast<EDeviceBlock>(command.GetBlockId() - FirstBlockId), command.GetRelativeIndex());
            Bytes record;
            positioner.Run([&](CPositionerChannel& channel) {
                // The record of the table shows just the selected point, so points are fetched by
                // number. The ids of X lie two apart: 14 after the first is point 7.
                if (parameterId >= GetTableX(0) && parameterId <= GetTableX(TablePointCount - 1))
                    record = channel.device.GetTablePoint((parameterId - GetTableX(0)) / 2);
                else
                    channel.device.Read(address.first, address.second, record);
            });
            if (communication.GetCommandAssembler().AssembleWriteData(identifier, GetOffline()) != ToHexText(record))
                differences.push_back(parameterId);
        }
        return differences;
    }

    // Every record of the device but the selection of a table point; all points follow under slot 0.
    using Records = std::map<CDeviceMemory::Address, Bytes>;
    Records GetRecords() const
    {
        Records records;
        positioner.Run([&](CPositionerChannel& channel) {
            // The high byte is the slot, 1 to 4, and the low byte the index: 0x232 is slot 2,
            // index 50. Addresses that the device does not know give an error and are left out.
            for (std::uint32_t place = 0x100; place < 0x500; ++place) {
                const CDeviceMemory::Address address { std::uint8_t(place >> 8), std::uint8_t(place) };
                Bytes record;
                if (channel.device.Read(address.first, address.second, record) == EDpv1Error::None)
                    records[address] = record;
            }
            for (std::uint8_t point = 0; point < TablePointCount; ++point)
                records[{ 0, point }] = channel.device.GetTablePoint(point);
        });
        // These hold the selected point and its values. They depend on which point was used last
        // and would differ after a transfer that changed nothing.
        for (const std::uint8_t index : { 90, 91 })
            records.erase(CDeviceMemory::Locate(EDeviceBlock::Positioner, index));
        return records;
    }
    // The first set decides what is compared. A record missing from the second makes at() throw,
    // and so fails the test.
    static std::vector<std::string> Compare(const Records& first, const Records& second)
    {
        std::vector<std::string> differences;
        for (const auto& [address, record] : first) {
            if (second.at(address) != record)
                differences.push_back(std::to_string(address.first) + "/" + std::to_string(address.second));
        }
        return differences;
    }

    // The order of the members counts: the apartment is entered before the COM objects are made
    // and left after they are gone, and the DTM is built last.
    const CApartment apartment;
    const CSimulatedPositioner positioner;
    const ComPtr<CFrameContainer> frame = MakeObject<CFrameContainer>();
    std::unique_ptr<CSampleDtm> dtm = std::make_unique<CSampleDtm>(CreateModel);
};

TEST_F(Y6DeviceModelThreads, UploadsAndDownloadsTheWholeDataSet)
{
    // U is the id given with the request, and -1 is the TRUE of COM, that is, a success.
    EXPECT_THAT(Await(dtm->RequestUpload(u"U")), Contains("OnUploadFinished U|-1"));
    EXPECT_THAT(FindDifferences(ETransferDirection::Upload), testing::IsEmpty());

    // The edits make sure that the download has something to change. The type comes before the
    // point, because the points belong to a valve that follows the table.
    EditOffline(Trans1LinType, u"1");
    EditOffline(Trans1SetpCutoffInc, u"97");
    EditOffline(ValveTag, u"FV 7");
    EditOffline(static_cast<EParameterId>(GetTableY(7)), u"33");
    EXPECT_THAT(Await(dtm->RequestDownload(u"D")), Contains("OnDownloadFinished D|-1"));
    EXPECT_THAT(FindDifferences(ETransferDirection::Download), testing::IsEmpty());
}

// The device has its own list of what lies where: a place, length or order that is wrong here fails or changes it.
TEST_F(Y6DeviceModelThreads, ReadsAndWritesBackEveryRecord)
{
    auto& communication = dynamic_cast<CProfibusCommunicationService&>(*dtm->GetModel().GetCommunicationService());
    const CCommandStore& commands = communication.GetCommandAssembler().GetCommandStore();
    const IVirtualMemory& online = dtm->GetModel().GetParameters().GetVirtualMemory(OnlineStoreId);
    const Records before = GetRecords();
    std::vector<std::string> failures;
    // All reads run before the writes, so the writes send back what has just been read and the
    // records must stay as they were.
    Await(dtm->Request([&] {
        for (const bool writes : { false, true }) {
            // Command ids run from 30000 without a gap; the first number without a command ends
            // the loop.
            for (std::int32_t commandId = 30000; commands.FindCommand(commandId) != nullptr; ++commandId) {
                const auto& command = dynamic_cast<const CProfibusCommandBlock&>(*commands.FindCommand(commandId));
                const CCommandIdentifier identifier { commandId, 0 };
                // Each failure is caught on its own and noted by name, so one bad command does not
                // hide those after it.
                if (command.IsWriteCommand() == writes && CaptureFailure({}, [&] {
                        writes ? communication.ExecuteWriteCommand(identifier, online)
                               : communication.ExecuteReadCommand(identifier);
                    }).HasError())
                    failures.push_back(command.GetName().ToUtf8());
            }
        }
    }));
    EXPECT_THAT(failures, testing::IsEmpty());
    EXPECT_THAT(Compare(before, GetRecords()), testing::IsEmpty());
}

// Configures one device directly, uploads it, puts a new one in its place and downloads. The
// second must then equal the first.
TEST_F(Y6DeviceModelThreads, BringsTheDataSetFromOneDeviceToAnother)
{
    // Each entry is a record of the positioner block with its fields as text, a letter for the
    // type and then the value. The 9 in record 101 is the number of table points and has to agree
    // with the loop below.
    const struct {
        std::uint8_t index;
        const char* fields;
    } settings[] = {
        { 38, "f1.5" }, // cutoff
        { 46, "f25000" }, // of the accumulated travel; the device then asks for maintenance
        { 60, "s16 Actuators Ltd" },
        { 61, "b0" }, // a linear valve, and its lever
        { 87, "w75" },
        { 89, "b1" }, // follows the table
        { 101, "b9" },
        { 102, "b0" },
        { 168, "b1 b0 b1 b7 b0" },
        { 171, "f123.5" },
        { 176, "b1 b2 b1 b1 b3 b2 b1 b1 b1 b1 b1 b9 b0 b0 b0 b0" },
        { 179, "s32 FV-102" },
    };
    positioner.Run([&](CPositionerChannel& channel) {
        const auto write = [&](std::uint8_t index, const std::string& fields) {
            const CDeviceMemory::Address address = CDeviceMemory::Locate(EDeviceBlock::Positioner, index);
            EXPECT_EQ(EDpv1Error::None, channel.device.Write(address.first, address.second, EncodeRecord(fields)));
        };
        for (const auto& [index, fields] : settings)
            write(index, fields);
        // Selects each point before writing it. Y grows with the square, so X and Y differ: point
        // 4 gets 50 and 20, point 8 gets 100 and 80.
        for (int point = 0; point < 9; ++point) {
            write(90, "b" + std::to_string(point));
            write(91, "f" + std::to_string(12.5 * point) + " f" + std::to_string(1.25 * point * point));
        }
    });
    const Records configured = GetRecords();
    EXPECT_THAT(Await(dtm->RequestUpload(u"U")), Contains("OnUploadFinished U|-1"));
    // An upload must not change anything in the device it reads from.
    EXPECT_THAT(Compare(configured, GetRecords()), testing::IsEmpty());

    // The DTM keeps its data and its connection; just the device behind them is new.
    UseNewDevice();
    EXPECT_THAT(Await(dtm->RequestDownload(u"D")), Contains("OnDownloadFinished D|-1"));
    // The kind of the characteristic stays the device's own.
    EXPECT_THAT(Compare(configured, GetRecords()), testing::ElementsAre("2/105"));
}

TEST_F(Y6DeviceModelThreads, DescribesEveryPageOfBothControls)
{
    // The language identifiers of English and German. The whole check runs once for each, since a
    // text may be missing in one of them alone.
    for (const OLECHAR* language : { u"1033", u"1031" }) {
        GetLanguageSupport().SetLanguageFromFile(GetModuleFolder() + u"NLS\\Language.xml", language, false);
        for (const SMenuTree& tree : GetMenuTables()) {
            // The first table is recognized by its address, so tree has to remain a reference; a
            // copy would never match.
            const std::uint32_t store = &tree == &GetMenuTables()[0] ? OnlineStoreId : OfflineStoreId;
            IUIService& pages = *dtm->GetModel().GetUIService();
            EXPECT_THAT(pages.GetLayoutDescription({}, tree.progId, store).ToUtf8(), Not(HasSubstr("##")));
            for (const SMenuRow& row : tree.rows) {
                const std::string page = pages.GetLayoutDescription({}, tree.progId, store, row.id).ToUtf8();
                EXPECT_THAT(page, HasSubstr("viewId=\"" + std::to_string(row.id))) << row.id;
                EXPECT_THAT(page, Not(HasSubstr("##"))) << row.id;
                EXPECT_THAT(pages.GetViewData({}, tree.progId, store, row.id).ToUtf8(), Not(HasSubstr("##"))) << row.id;
            }
        }
    }
}

// A project holds hundreds of DTMs: what all of them have in common exists once.
TEST_F(Y6DeviceModelThreads, AddsLittleMemoryForEachFurtherDtm)
{
    constexpr int Count = 10;
    std::vector<std::unique_ptr<CSampleDtm>> others;
    // Bytes in use on the heap. The DTM of the fixture is already open, so what is made once for
    // all of them is not counted here.
    const std::size_t before = mallinfo2().uordblks;
    for (int number = 0; number < Count; ++number) {
        others.push_back(std::make_unique<CSampleDtm>(CreateModel));
        ASSERT_TRUE(others.back()->Open(frame, u"FV 8"));
    }
    // The others are still alive here, so the difference is what ten open DTMs hold: less than
    // 400,000 bytes each, or 4 million together.
    EXPECT_LT((mallinfo2().uordblks - before) / Count, 400'000u);
}

}
