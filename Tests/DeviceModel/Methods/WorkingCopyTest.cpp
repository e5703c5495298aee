#include "Tests/CapturedLog.h"
#include "Tests/DeviceModel/Methods/MethodFixture.h"
#include "Tests/DeviceModel/Services/ServiceFixture.h"

namespace {

// Methods that work on a copy of the device's parameters, with a device behind them.
class WorkingCopy : public CServiceTest {
protected:
    WorkingCopy()
    {
        struct CInitializer final : IInitializer {
            explicit CInitializer(std::function<void()> initialization)
                : initialize(std::move(initialization))
            {
            }
            void Initialize() override { initialize(); }
            std::function<void()> initialize;
        };
        environment.createParameterInitializer = [this](IVirtualMemory& store, ICommonServices*, IOperations*) {
            return std::make_unique<CInitializer>([&] { CreateParameters(static_cast<CVirtualMemory&>(store)); });
        };
    }

    // True when the method came to its end.
    bool Run(EMethodEnd end, const std::function<void(CTestMethod& method)>& body)
    {
        CTestMethod method(
            environment, 1, u"method",
            [&](CTestMethod& self, const _bstr_t&) {
                body(self);
                return _bstr_t();
            },
            true);
        method.BuiltIns().SetMethodEnd(end);
        method.Execute({}, {}, nullptr);
        return method.HasFinished();
    }

    CUser user;
    CMethodEnvironment environment { user, parameters, &communication, services, nullptr };
    COperations operations { environment };
};

TEST_F(WorkingCopy, IsDiscardedSavedOrSent)
{
    const auto change = [](CTestMethod& method) {
        EXPECT_TRUE(method.BuiltIns().AssignValue(Value, 0.001953125)); // shown as "0.00"
    };
    Run(EMethodEnd::Discard, change);
    Run(EMethodEnd::Send, [](CTestMethod&) {});
    EXPECT_THAT(communication.transfers, IsEmpty());
    Run(EMethodEnd::Send, change);
    EXPECT_THAT(communication.transfers, ElementsAre("write 15"));
    EXPECT_EQ(u"3B00000000", communication.records[14]);
    const CValueWrapper& value = online.GetPrimitiveParameter(Value).GetValueWrapper();
    EXPECT_EQ(0, value.GetFloat());
    EXPECT_FALSE(online.IsModified());
    EXPECT_TRUE(Run(EMethodEnd::Save, change));
    EXPECT_EQ(0.001953125F, value.GetFloat());
    EXPECT_TRUE(online.IsModified());
}

TEST_F(WorkingCopy, MovesCommands)
{
    Run(EMethodEnd::Send, [&](CTestMethod& method) {
        method.BuiltIns().ReadCommand({ 10, 0 });
        EXPECT_EQ("258", Show(method.GetStore(), Level));
    });
    EXPECT_THAT(communication.TakeTransfers(), ElementsAre("read 12", "read 10")) << "nothing was changed";
    Run(EMethodEnd::Discard, [](CTestMethod& method) {
        method.BuiltIns().AssignInteger(Level, 3);
        method.BuiltIns().WriteCommand({ 11, 0 });
    });
    EXPECT_EQ(u"0003", communication.records[10]);
    EXPECT_EQ("258", Show(online, Level));
}

TEST_F(WorkingCopy, LeavesAloneWhatTheUserHasNotApplied)
{
    parameters.SelectVirtualMemory(OfflineStoreId);
    SetValue(offline, Level, u"7");
    for (const EMethodEnd end : { EMethodEnd::Save, EMethodEnd::Send })
        Run(end, [](CTestMethod& method) { method.BuiltIns().AssignInteger(Quality, 9); });
    EXPECT_THAT(communication.transfers, IsEmpty()) << "has been saved before";
    EXPECT_EQ("7", Show(offline, Level));
    EXPECT_TRUE(offline.HasChanges());
    EXPECT_EQ(0, offline.GetPrimitiveParameter(Level).GetRawData()[0]);
}

TEST_F(WorkingCopy, IsSentUpToTheFirstFailure)
{
    const auto countWrites = [&] {
        return std::ranges::count_if(
            communication.transfers, [](const std::string& transfer) { return transfer.starts_with("write"); });
    };
    communication.onTransfer = [&] {
        if (countWrites() == 2)
            throw std::runtime_error("refused");
    };
    try {
        Run(EMethodEnd::Send, [](CTestMethod& method) {
            for (const std::uint32_t parameterId : { Unit, Quality, Level })
                method.BuiltIns().AssignInteger(parameterId, 1);
        });
        FAIL();
    } catch (const CBuiltInAbortException& error) {
        EXPECT_EQ(5, error.GetCode());
    }
    EXPECT_EQ(2, countWrites());
}

TEST_F(WorkingCopy, TellsTheLogWhatCouldNotBeSaved)
{
    const CapturedLog log;
    EXPECT_FALSE(Run(EMethodEnd::Save, [&](CTestMethod& method) {
        method.BuiltIns().AssignInteger(Level, 1);
        online.GetBuffer(false).Clear();
    }));
    EXPECT_NE(std::string::npos, log.Text().find("Not all values of a method could be saved."));
}

}
