#include "DeviceModel/Services/TransferServices.h"

#include "DTM/Documents/DeviceType.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DeviceModel/Services/AuditService.h"
#include "DeviceModel/Services/IdentificationService.h"
#include "DeviceModel/Services/OnlineConsistencyService.h"
#include "DeviceModel/Services/PersistenceService.h"
#include "Tests/DeviceModel/Services/ServiceFixture.h"

#include <optional>
#include <regex>

namespace {

class CTestIdentification final : public IIdentificationService {
public:
    bool isRight = true;
    bool ReadIdentificationData() override { return isRight; }
};

// Transfers the first values that the commands know.
template <class Service> class CListedService final : public Service {
public:
    using Service::Service;
    std::vector<std::uint32_t> list = { Unit, Value, Name, Fixed };

private:
    void BuildParameterList() override
    {
        this->ClearParameterList();
        for (const std::uint32_t parameterId : list)
            this->AddParameter(parameterId);
    }
};

class TransferServices : public CServiceTest {
protected:
    void SetUp() override
    {
        CServiceTest::SetUp();
        Enter(EDtmState::Online);
        audit.Start();
        persistenceManager.Initialize(dtm.get(), dtm.get(), dtm.get(), dtm.get(), &deviceType);
        const CUpDownLoadEnvironment environment { &communication, &parameters, &services, dtm.get(), &identification,
            dtm.get(), &persistenceManager, &audit, dtm.get() };
        upload.emplace(environment);
        download.emplace(environment);
        frame->calls.clear();
    }
    // What the user sees: percentages, errors and the audit trail.
    std::vector<std::string> TakeReports()
    {
        std::vector<std::string> reports;
        for (const std::string& call : frame->TakeCalls()) {
            std::smatch match;
            if (std::regex_search(
                    call, match, std::regex("OnProgress.*\\|(\\d+)\\||fdt:display=\"(.*?)\"|(OnError.*)")))
                reports.push_back(match[1].str() + match[2].str() + match[3].str());
        }
        return reports;
    }
    std::string GetOfflineBytes()
    {
        return offline.GetBuffer(false).ToText().ToUtf8() + offline.GetBuffer(true).ToText().ToUtf8();
    }

    CTestIdentification identification;
    CDeviceType deviceType { u"<FDT xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><fdt:DtmDeviceType/></FDT>", nullptr };
    CPersistenceManager persistenceManager;
    CAuditService audit { services, *dtm };
    std::optional<CListedService<CUploadService>> upload;
    std::optional<CListedService<CDownloadService>> download;
    bool isCanceled = false;
};

TEST_F(TransferServices, UploadFillsTheOfflineStore)
{
    EXPECT_TRUE(upload->PerformUploadFromDevice(isCanceled));
    EXPECT_FALSE(isCanceled);
    EXPECT_EQ("1", Show(offline, Unit));
    EXPECT_EQ("7", Show(offline, Fixed));
    EXPECT_EQ("0", Show(online, Fixed));
    EXPECT_EQ(OnlineStoreId, parameters.GetSelectedVirtualMemoryId());
    EXPECT_EQ(FdtDataSetAllDataLoaded, dtm->GetDataSetState());
    EXPECT_THAT(frame->calls, testing::Contains("SaveRequest SYS"));
    EXPECT_THAT(TakeReports(), ElementsAre("0", "Upload started.", "0", "25", "50", "75", "100", "Upload finished."));
}

TEST_F(TransferServices, DownloadWritesTheOfflineStore)
{
    SetValue(offline, Name, u"XYZ");
    offline.CommitEdit();
    EXPECT_TRUE(download->PerformDownloadToDevice(isCanceled));
    EXPECT_THAT(communication.transfers, ElementsAre("write 13", "write 15", "write 17"));
    EXPECT_EQ(u"58595A", communication.records[16]);
    EXPECT_EQ(OnlineStoreId, parameters.GetSelectedVirtualMemoryId());
    EXPECT_THAT(TakeReports(), testing::Contains("Download finished."));
}

// Whatever ends a transfer in its middle: it is told as what it is, nothing stays behind, and the next one works.
TEST_F(TransferServices, EndsInTheMiddle)
{
    SetValue(offline, Name, u"OLD");
    offline.CommitEdit();
    const std::string before = GetOfflineBytes();
    CPersistenceService stored(services, parameters, *dtm);
    const _bstr_t saved = stored.WriteToXML();
    const struct {
        std::function<void()> onSecondTransfer;
        bool isCanceled;
        const char* uploadText;
        const char* downloadText;
    } cases[] = {
        { [&] { upload->Cancel(u"id"), download->Cancel(u"id"); }, true, "Upload aborted. Before image was applied.",
            "Download aborted." },
        { [] { throw std::runtime_error("bus"); }, false, "Error during Upload. Before image was applied.",
            "Download finished with error." },
        { [&] { communication.hasAccess = false; }, false, "Error during Upload. Before image was applied.",
            "Download finished with error." },
    };
    for (const auto& entry : cases) {
        const auto prepare = [&] {
            communication.hasAccess = true;
            communication.transfers.clear();
            upload->SetInvokeId(u"id");
            download->SetInvokeId(u"id");
            communication.onTransfer = [&] {
                if (communication.transfers.size() != 2)
                    return;
                persistenceManager.WriteToStream(CStreamWrapper::CreateMemoryStream(), true);
                EXPECT_EQ(saved, stored.WriteToXML()) << "half of another data set";
                entry.onSecondTransfer();
            };
        };
        prepare();
        EXPECT_FALSE(upload->PerformUploadFromDevice(isCanceled));
        EXPECT_EQ(entry.isCanceled, isCanceled);
        EXPECT_TRUE(persistenceManager.IsDirty()) << "was saved half way";
        EXPECT_THAT(TakeReports(), testing::IsSupersetOf({ std::string("100"), std::string(entry.uploadText) }));
        EXPECT_EQ(before, GetOfflineBytes());

        prepare();
        EXPECT_FALSE(download->PerformDownloadToDevice(isCanceled));
        EXPECT_EQ(entry.isCanceled, isCanceled);
        EXPECT_THAT(communication.transfers, ElementsAre("write 13", "write 15"));
        EXPECT_THAT(TakeReports(),
            testing::IsSupersetOf(
                { testing::HasSubstr("DOWNLOAD_SERVICE_INCOMPLETE"), testing::HasSubstr(entry.downloadText) }));
        EXPECT_EQ(OnlineStoreId, parameters.GetSelectedVirtualMemoryId());
    }
    communication.hasAccess = true;
    communication.onTransfer = nullptr;
    EXPECT_TRUE(download->PerformDownloadToDevice(isCanceled));
}

// The device reads back other values than the project has while these are still to be written.
TEST_F(TransferServices, DownloadKeepsTheDataSet)
{
    SetValue(offline, Name, u"XYZ");
    offline.CommitEdit();
    communication.onTransfer = [&] {
        if (communication.transfers.size() == 1)
            communication.ReadParameter(Name);
    };
    EXPECT_TRUE(download->PerformDownloadToDevice(isCanceled));
    EXPECT_EQ(u"58595A", communication.records[16]);
    communication.onTransfer = nullptr;
    communication.records[16] = u"414200";
    EXPECT_TRUE(upload->PerformUploadFromDevice(isCanceled));
    EXPECT_EQ(std::string("AB\0", 3), Show(offline, Name));
}

TEST_F(TransferServices, TouchesNoOtherDevice)
{
    identification.isRight = false;
    EXPECT_FALSE(upload->PerformUploadFromDevice(isCanceled));
    EXPECT_FALSE(download->PerformDownloadToDevice(isCanceled));
    EXPECT_THAT(communication.transfers, IsEmpty());
    EXPECT_THAT(TakeReports(), testing::Contains("OnErrorMessage SYS|##ERROR_CONNECTED_DEVICE").Times(2));
}

TEST_F(TransferServices, CancelConcernsOneTransfer)
{
    download->SetInvokeId(u"1");
    download->Cancel(u"1"); // while it is queued
    EXPECT_FALSE(download->PerformDownloadToDevice(isCanceled));
    EXPECT_TRUE(isCanceled);
    EXPECT_THAT(communication.transfers, IsEmpty());
    download->Cancel(u"1"); // too late
    download->SetInvokeId(u"2");
    EXPECT_TRUE(download->PerformDownloadToDevice(isCanceled));
    download->list = {};
    frame->calls.clear();
    EXPECT_TRUE(download->PerformDownloadToDevice(isCanceled));
    EXPECT_THAT(TakeReports(), testing::Contains("50"));
}

TEST_F(TransferServices, AsksBeforeADownloadDiscardsEdits)
{
    EXPECT_TRUE(download->CheckUnappliedData());
    EXPECT_THAT(frame->calls, IsEmpty());
    SetValue(offline, Local, u"5");
    for (const auto& [answer, mayStart] : { std::pair(u"buttonCancel", false), std::pair(u"buttonOk", true) }) {
        frame->text = u"<FDT><FDTUserMessageResponse resultMessage='" + _bstr_t(answer) + u"'/></FDT>";
        EXPECT_EQ(mayStart, download->CheckUnappliedData());
        EXPECT_EQ(mayStart ? "0" : "5", Show(offline, Local));
    }
    SetValue(offline, Local, u"5");
    frame->calls.clear();
    EXPECT_TRUE(upload->CheckUnappliedData());
    EXPECT_EQ("0", Show(offline, Local));
    EXPECT_THAT(frame->calls, IsEmpty());
}

class OnlineConsistency : public CServiceTest {
protected:
    OnlineConsistency() { service.SetMode(EConsistencyMode::AllReadable); }
    std::vector<std::string> TakeNotifications()
    {
        std::vector<std::string> all;
        for (const std::string& notification : services.TakeNotifications()) {
            if (notification.starts_with("all 14"))
                all.push_back(notification.substr(4));
        }
        return all;
    }

    COnlineConsistencyService service { communication, online, *dtm, services };
};

TEST_F(OnlineConsistency, ReadsEveryCommandOnce)
{
    communication.GetOptimizer()->IsReadNeeded(Fixed); // a view has asked for it, which may still fail
    online.GetPrimitiveParameter(Value).SetVisible(false); // its neighbours are not
    EXPECT_TRUE(service.CreateConsistentOnlineDataSet());
    EXPECT_TRUE(service.IsConsistent());
    EXPECT_THAT(communication.transfers, ElementsAre("read 12", "read 10", "read 12", "read 14", "read 16", "read 20"));
    EXPECT_EQ("7", Show(online, Fixed));
    EXPECT_THAT(TakeNotifications(),
        ElementsAre("141 ", "140 0", "140 10", "140 20", "140 30", "140 40", "140 50", "140 100", "142 success"));
    service.SetMode(EConsistencyMode::WithUpdaters); // there are none
    service.Invalidate();
    EXPECT_TRUE(service.CreateConsistentOnlineDataSet());
    EXPECT_THAT(TakeNotifications(), ElementsAre("141 ", "140 0", "140 100", "142 success"));
}

TEST_F(OnlineConsistency, KnowsWhenItIsNot)
{
    const struct {
        std::function<void()> onTransfer;
        const char* end;
    } cases[] = {
        { [&] { service.Cancel(); }, "142 canceled" },
        { [] { throw std::runtime_error("bus"); }, "142 error" },
        { [&] { communication.hasAccess = false; }, "142 error" },
    };
    for (const auto& entry : cases) {
        communication.hasAccess = true;
        communication.onTransfer = entry.onTransfer;
        service.SetConsistent();
        EXPECT_FALSE(service.CreateConsistentOnlineDataSet());
        EXPECT_FALSE(service.IsConsistent());
        EXPECT_EQ(entry.end, TakeNotifications().back());
        EXPECT_TRUE(communication.GetOptimizer()->IsReadNeeded(Fixed)) << "was never reached";
    }
    communication.hasAccess = true;
    communication.onTransfer = nullptr;
    EXPECT_TRUE(service.CreateConsistentOnlineDataSet());
}

}
