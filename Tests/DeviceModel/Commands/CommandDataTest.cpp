/*
 * Packs parameter values into the hexadecimal text of a command and unpacks such text into the
 * online store. The fixture wraps the two directions, and the tests run them against each other,
 * feed in answers that are too short, and watch the lock while values are stored. The last test
 * covers how a command store registers the names of its commands.
 */
#include "DeviceModel/Commands/CommandData.h"
#include "Tests/DeviceModel/Services/ServiceFixture.h"

#include <thread>

namespace {

class CommandData : public CServiceTest {
protected:
    std::string Assemble(const std::vector<CTransactionItem>& items)
    {
        CBinaryBuffer buffer;
        CCommandDataAssembler(parameters).AssembleItems(items, parameters, buffer);
        return buffer.ToText().ToUtf8();
    }
    void Disassemble(const std::vector<CTransactionItem>& items, const _bstr_t& response)
    {
        CCommandDataDisassembler(parameters, communication).DisassembleItems(items, response);
    }
};

TEST_F(CommandData, HasOneFormInBothDirections)
{
    SetValue(online, Level, u"4660"); // 0x1234
    SetValue(online, Value, u"1");
    SetValue(online, Name, u"AB");
    SetValue(online, Quality, u"35");
    SetValue(online, Limits, u"2");
    SetValue(online, Fixed, u"9");
    // Level gives 1234, the float 1 gives 3F800000, and AB is filled up with zeros to 41420000
    // less what its field omits, so the text ends in 414200 and 00.
    const struct {
        std::vector<CTransactionItem> items;
        std::string bytes;
    } cases[] = {
        { {}, "" },
        { { { Level }, { Value }, { Name } }, "12343F800000414200" },
        { { { Quality, 0xFC, 1 }, { Limits, 0x03, 1 }, { Level } }, "8E1234" },
        { { { Quality, 0xFC }, { Limits, 0x03 }, { Fixed, 0xFC } }, "8E24" }, // no bits left
        { { { Fixed, 0x0F00 }, { Limits, 0x03 } }, "0902" }, // a field of two bytes
        { { { Limits, 0x03 }, { Fixed, 0x0F00 } }, "020900" }, // too wide for the field before
        { { { Limits, 0x03000000, 4 }, { Level, 0xFFFF } }, "02001234" },
    };
    // Each case is packed, then its parameters are overwritten with zeros, then the text is
    // unpacked. The buffer can equal the earlier one only if unpacking restores what the zeros
    // wiped out.
    for (const auto& entry : cases) {
        EXPECT_EQ(entry.bytes, Assemble(entry.items));
        const std::string before = online.GetBuffer(false).ToText().ToUtf8();
        for (const CTransactionItem& item : entry.items)
            online.SetRawValue(item.parameterId, std::vector<std::uint8_t>(8));
        Disassemble(entry.items, _bstr_t::FromUtf8(entry.bytes));
        EXPECT_EQ(before, online.GetBuffer(false).ToText().ToUtf8()) << entry.bytes;
    }
}

TEST_F(CommandData, StoresNothingThatTheAnswerDoesNotHold)
{
    const std::vector<CTransactionItem> items = { { Level }, { Value }, { Name } };
    // The nine digits end in the middle of a byte. The five bytes below contain Level completely,
    // yet it stays 0: a short answer is refused before its first value is stored.
    EXPECT_ANY_THROW(Disassemble(items, u"12343F800"));
    EXPECT_EQ("0", Show(online, Level)) << "half a byte";
    EXPECT_THROW(Disassemble(items, u"12343F8000"), CBaseException);
    EXPECT_EQ("0", Show(online, Level)) << "the name is missing";
    // The mask 0x0F00 reaches into a second byte, and the answer has just one.
    EXPECT_THROW(Disassemble({ { Quality, 0x0F00 } }, u"12"), CBaseException);
}

// Whoever shows or edits values on another thread holds the stores' lock.
TEST_F(CommandData, StoresValuesUnderTheLockOfTheStores)
{
    struct CLockTester final : IUINotification {
        explicit CLockTester(Platform::CriticalSection& tested)
            : lock(tested)
        {
        }
        void NotifyControl(const _bstr_t&, std::int32_t, const _bstr_t&) override
        {
            // Another thread has to try the lock, since a thread that already owns a recursive
            // lock would get it again and prove nothing. Joining at once keeps the attempt within
            // the notification and makes the counter safe to read without a lock of its own.
            std::thread([this] {
                if (lock.try_lock()) {
                    ++unguardedChanges;
                    lock.unlock();
                }
            }).join();
        }
        void BroadcastNotification(std::int32_t, const _bstr_t&) override { }

        Platform::CriticalSection& lock;
        int unguardedChanges = 0;
    } tester(*parameters.GetLock());
    online.SetNotificationSink(&tester);
    online.AddNotificationTarget(u"UI");
    Disassemble({ { Level }, { Value } }, u"12343F800000");
    EXPECT_EQ("4660", Show(online, Level));
    EXPECT_EQ(0, tester.unguardedChanges);
}

TEST_F(CommandData, RegistersTheNamesOfCommands)
{
    CCommandStore store(services);
    // The second command with number 42 does not replace the first. Names are registered under
    // 30000 plus the number, so 42 becomes 30042, while 30500 stays as it is.
    store.AddCommand(std::make_unique<CCommand>(u"first"), 42);
    store.AddCommand(std::make_unique<CCommand>(u"second"), 42);
    store.AddCommand(std::make_unique<CCommand>(u"third"), 30500);
    EXPECT_EQ(u"first", store.FindCommand(42)->GetName());
    EXPECT_EQ(30042u, services.names.GetIDForName(u"first"));
    EXPECT_EQ(30500u, services.names.GetIDForName(u"third"));
    store.DeleteCommand(42);
    EXPECT_EQ(nullptr, store.FindCommand(42));
}

}
