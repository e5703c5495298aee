#include "DeviceModel/Services/PersistenceService.h"

#include "Tests/DeviceModel/Services/ServiceFixture.h"

namespace {

class CStoredText final : public IPersistence {
public:
    _bstr_t text;
    bool fails = false;

    void ReadFromXML(const _bstr_t& stored) override { text = stored; }
    _bstr_t WriteToXML() override
    {
        if (fails)
            throw std::runtime_error("full");
        return text;
    }
    bool IsDirty() const override { return false; }
    void ResetDirty() override { }
};

class PersistenceService : public CServiceTest {
protected:
    std::vector<std::string> TakeErrors() { return frame->TakeCalls(); }

    CPersistenceService service { services, parameters, *dtm };
};

TEST_F(PersistenceService, RestoresBothStores)
{
    CStoredText further;
    further.text = u"<a b=\"'\"/>";
    service.AddAdditionalData(u"Further", &further);
    service.AddAdditionalData(u"Further", nullptr);
    SetValue(online, Level, u"17");
    SetValue(offline, Name, u"ABC");
    EXPECT_FALSE(service.IsDirty());
    offline.CommitEdit();
    EXPECT_TRUE(service.IsDirty());
    const _bstr_t stored = service.GetPersistence()->WriteToXML();

    SetValue(online, Level, u"0");
    SetValue(offline, Name, u"XYZ");
    further.text = {};
    service.ReadFromXML(stored);
    EXPECT_EQ("17", Show(online, Level));
    EXPECT_EQ("ABC", Show(offline, Name));
    EXPECT_EQ(u"<a b=\"'\"/>", further.text);
    EXPECT_FALSE(service.IsDirty());
    EXPECT_FALSE(offline.HasChanges());
    EXPECT_EQ(stored, service.WriteToXML());
    EXPECT_THAT(TakeErrors(), testing::Not(testing::Contains(testing::HasSubstr("OnErrorMessage"))));
}

TEST_F(PersistenceService, StoresNoAccessCode)
{
    SetValue(online, AccessCode, u"48879"); // BEEF
    SetValue(offline, AccessCode, u"48879");
    offline.CommitEdit();
    const std::string stored = service.WriteToXML().ToUtf8();
    EXPECT_EQ(stored.npos, stored.find("EFBE"));
    EXPECT_EQ("48879", Show(online, AccessCode));
}

TEST_F(PersistenceService, LeavesTheStoresAloneWhenATextIsNone)
{
    const auto getBytes
        = [&] { return online.GetBuffer(false).ToText().ToUtf8() + offline.GetBuffer(false).ToText().ToUtf8(); };
    const std::string before = getBytes();
    const struct {
        const OLECHAR* text;
        const char* error;
    } cases[] = {
        { u"", "LOADING_DATA" },
        { u"<DeviceModel><OnlineData>00</OnlineData><OfflineData/></DeviceModel>", "LOADING_DATA" },
        { u"<DeviceModel version='x'><OnlineData>00</OnlineData><OfflineData/></DeviceModel>", "LOADING_DATA" },
        { u"<DeviceModel version='2'><OnlineData>00</OnlineData><OfflineData/></DeviceModel>",
            "DATA_VERSION_MISMATCH" },
        { u"<DeviceModel version='1'><OfflineData/></DeviceModel>", "LOADING_DATA" },
        { u"<DeviceModel version='1'><OnlineData>000</OnlineData><OfflineData/></DeviceModel>", "LOADING_DATA" },
        { u"<DeviceModel version='1'><OnlineData>11</OnlineData><OfflineData>1G</OfflineData></DeviceModel>",
            "LOADING_DATA" },
    };
    for (const auto& entry : cases) {
        frame->calls.clear();
        EXPECT_THROW(service.ReadFromXML(entry.text), CBaseException);
        EXPECT_EQ(before, getBytes());
        EXPECT_THAT(
            TakeErrors(), ElementsAre("OnErrorMessage SYS|##PERSISTENCE_SERVICE_ERROR_" + std::string(entry.error)));
    }
}

TEST_F(PersistenceService, FailsToSaveRatherThanSavingNothing)
{
    CStoredText further;
    further.fails = true;
    service.AddAdditionalData(u"Further", &further);
    frame->calls.clear();
    EXPECT_THROW(service.WriteToXML(), CBaseException);
    EXPECT_THAT(TakeErrors(), ElementsAre("OnErrorMessage SYS|##PERSISTENCE_SERVICE_ERROR_SAVING_DATA"));
}

// A project from before the latest parameters were added.
TEST_F(PersistenceService, CompletesAShortStore)
{
    SetValue(online, Name, u"ABC");
    service.ReadFromXML(
        u"<DeviceModel version='1'><OnlineData>1100</OnlineData><OfflineData>2200</OfflineData></DeviceModel>");
    EXPECT_EQ("17", Show(online, Level));
    EXPECT_EQ("ABC", Show(online, Name));
    parameters.SelectVirtualMemory(OfflineStoreId);
    communication.ReadParameter(Fixed);
    EXPECT_EQ("34 7", Show(offline, Level) + " " + Show(offline, Fixed));
}

}
