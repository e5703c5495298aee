/*
 * Checks the command tables that CProfibusCommandInitializer fills: a store of commands found by
 * id, a selector that leads from a parameter and a direction to a command id, and a store of
 * device blocks. The fixture fills them anew for each test. The tests then go through them both
 * ways, from commands to the parameters they carry and from parameters back to commands, and
 * compare the results with known ids, blocks and indexes. The last test fills a second set to see
 * that the commands themselves are shared.
 */
#include "DTMSpecific/Commands/CommandInitializer.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Profibus/ProfibusBlock.h"
#include "DeviceModel/Profibus/ProfibusCommandBlock.h"
#include "Tests/DeviceModel/Services/ServiceFixture.h"

using namespace ParameterId;

namespace {

class CCommandTablesTest : public CServiceTest {
protected:
    CCommandTablesTest()
    {
        // The members declared below are already set up here, as they are initialized before the
        // constructor's body runs.
        CProfibusCommandInitializer(communication.GetCommandAssembler(), selector, blocks).Initialize();
    }

    const CProfibusCommandBlock& GetCommand(std::int32_t commandId)
    {
        // The id must exist, since the result is dereferenced right away. A command of another
        // class ends the test with std::bad_cast.
        return dynamic_cast<const CProfibusCommandBlock&>(
            *communication.GetCommandAssembler().GetCommandStore().FindCommand(commandId));
    }
    const CProfibusCommandBlock& GetCommand(std::uint32_t parameterId, bool writes)
    {
        return GetCommand(selector.GetCommandIdentifierForParameter(parameterId, writes).commandId);
    }
    // A write command carries its parameters in the request, a read command gets them in the
    // reply. Only the first transaction is looked at.
    static const std::vector<CTransactionItem>& GetItems(const CProfibusCommandBlock& command)
    {
        const CTransaction& transaction = *command.GetTransaction(0);
        return command.IsWriteCommand() ? transaction.requestItems : transaction.replyItems;
    }

    CCommandSelector& selector = communication.GetCommandSelector();
    CProfibusBlockStore blocks;
};

TEST_F(CCommandTablesTest, HoldEveryCommandOfTheDeviceOnce)
{
    std::size_t counts[2] = {};
    const CCommandStore& commands = communication.GetCommandAssembler().GetCommandStore();
    // Command ids run on without gaps from 30000, and the loop stops at the first one not found. A
    // gap would therefore cut the walk short and show up in the totals at the end.
    for (std::int32_t commandId = 30000; commands.FindCommand(commandId) != nullptr; ++commandId) {
        const CProfibusCommandBlock& command = GetCommand(commandId);
        EXPECT_EQ(command.GetCommandId(), commandId);
        EXPECT_EQ(services.names.GetIDForName(command.GetName()), std::uint32_t(commandId)) << command.GetName();
        EXPECT_NE(blocks.FindBlock(command.GetBlockId()), nullptr) << commandId;
        EXPECT_FALSE(GetItems(command).empty()) << commandId;
        // The bool serves as index: 0 counts the items read, 1 those written.
        counts[command.IsWriteCommand()] += GetItems(command).size();
        // A parameter that two commands carry would lead back to the first of them only.
        for (const CTransactionItem& item : GetItems(command))
            EXPECT_EQ(&GetCommand(item.parameterId, command.IsWriteCommand()), &command) << item.parameterId;
    }
    // These are parameters within commands, not commands; one command may carry several.
    EXPECT_EQ(counts[false], 758u);
    EXPECT_EQ(counts[true], 446u);
}

TEST_F(CCommandTablesTest, ReadAndWriteTheSameBytesAtTheSamePlace)
{
    std::vector<std::uint32_t> writeOnly;
    std::vector<std::uint32_t> withoutCommand;
    // Sorts the parameters by the commands they have. Those with both directions are compared, the
    // others are collected for the checks after the loop.
    for (std::uint32_t parameterId = PhysBlkReserve; parameterId <= AlarmEnables64_86; ++parameterId) {
        const bool isRead = selector.HasReadCommand(parameterId);
        const bool isWritten = selector.HasWriteCommand(parameterId);
        if (!isRead && !isWritten)
            withoutCommand.push_back(parameterId);
        else if (!isRead)
            writeOnly.push_back(parameterId);
        if (!isRead || !isWritten)
            continue;
        const CProfibusCommandBlock& read = GetCommand(parameterId, false);
        const CProfibusCommandBlock& write = GetCommand(parameterId, true);
        EXPECT_EQ(read.GetBlockId(), write.GetBlockId()) << parameterId;
        EXPECT_EQ(read.GetRelativeIndex(), write.GetRelativeIndex()) << parameterId;
        // Order counts as well as content: the same parameters with the same masks and widths must
        // follow each other in both telegrams, or a value would be written to other bytes than it
        // was read from.
        const auto isSame = [](const CTransactionItem& left, const CTransactionItem& right) {
            return left.parameterId == right.parameterId && left.mask == right.mask && left.width == right.width;
        };
        EXPECT_TRUE(std::ranges::equal(GetItems(read), GetItems(write), isSame)) << parameterId;
    }
    // The ids were walked upwards, so this list has to be in ascending order too.
    EXPECT_THAT(writeOnly,
        ElementsAre(WriteProtectPw, ResetPw, AdvancedMPw, ExpertMPw, ToggleEnable, Trans3CalPointHi, Trans3CalPointLo));
    EXPECT_EQ(withoutCommand.size(), 47u + 3u); // the three PROFIBUS user parameters lie among them
}

TEST_F(CCommandTablesTest, AddressThePartsOfTheDevice)
{
    // Samples from several blocks. Read and write ids need not be neighbours: the first table
    // point has 30247 and 30250. Different commands may also share an address, as the three table
    // rows do with index 91 of block 40001.
    const struct {
        std::uint32_t parameterId;
        std::int32_t read;
        std::int32_t write;
        std::uint32_t blockId;
        int index;
    } cases[] = {
        { PhysTagDesc, 30202, 30203, 40000, 2 },
        { SetpointModeCode, 30001, 30000, 40001, 80 },
        { GetTableX(0), 30247, 30250, 40001, 91 },
        { GetTableY(1), 30251, 30252, 40001, 91 },
        { GetTableX(32), 30313, 30314, 40001, 91 },
        { Func1OutChannel, 30436, 30437, 40004, 22 },
        { Func3SimulateValue, 30531, 30532, 40006, 34 },
    };
    for (const auto& [parameterId, read, write, blockId, index] : cases) {
        EXPECT_EQ(GetCommand(parameterId, false).GetCommandId(), read);
        EXPECT_EQ(GetCommand(parameterId, true).GetCommandId(), write);
        EXPECT_EQ(GetCommand(read).GetBlockId(), blockId) << parameterId;
        EXPECT_EQ(GetCommand(read).GetRelativeIndex(), index) << parameterId;
    }
    // Fixed ids with their names show a shift in the numbering that the checks by parameter might
    // miss.
    EXPECT_EQ(GetCommand(30021).GetName(), u"advanced_password");
    EXPECT_EQ(GetCommand(30027).GetName(), u"set_dev_alarm_time");
    EXPECT_EQ(blocks.FindBlock(40003)->type, EPABlockType::TransducerBlock);
    EXPECT_EQ(blocks.FindBlock(40003)->number, 3);
}

// 540 commands for each of hundreds of DTMs would fill the memory.
TEST_F(CCommandTablesTest, AreKeptOnceForAllDeviceModels)
{
    // A second device model on the same services, with a selector and block store of its own.
    CTestCommunication other(parameters, services, *dtm, &services);
    CProfibusBlockStore otherBlocks;
    CProfibusCommandInitializer(other.GetCommandAssembler(), other.GetCommandSelector(), otherBlocks).Initialize();
    // Compares addresses, not contents: an equal copy would fail here.
    EXPECT_EQ(other.GetCommandAssembler().GetCommandStore().FindCommand(30100), &GetCommand(30100));
}

}
