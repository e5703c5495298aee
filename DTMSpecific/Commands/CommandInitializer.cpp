/*
 * Builds the command objects from the rows of the block table and the points of the characteristic
 * table, and hands them to a device model. Initialize first adds the blocks to the store it was
 * given, then shares the commands that a static CDeviceCommands makes on first use. Each command
 * is registered twice: by its id for the assembler, and under its parameters for the selector.
 */
#include "DTMSpecific/Commands/CommandInitializer.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTMSpecific/Commands/CommandTables.h"
#include "DTMSpecific/Parameters/DeviceCommands.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Commands/CommandSelector.h"
#include "DeviceModel/Profibus/ProfibusBlock.h"
#include "DeviceModel/Profibus/ProfibusCommandBlock.h"

namespace {

constexpr std::int32_t WriteAlarmRequest = 30102;
constexpr std::int32_t WriteHostTime = 30164; // which pages do by themselves
constexpr std::int32_t WriteDeviceCommand = 30113; // whose number is its first byte

// The device type's commands, made once for all device models.
struct CDeviceCommands {
    CDeviceCommands();

    CCommands commands;
    CSharedUntilChanged<CParameterCommands> parameterCommands;

private:
    using Items = std::initializer_list<SCommandItem>;

    void AddPlace(std::uint32_t blockId, const SPlace& place);
    void AddTablePoint(std::uint32_t point);
    void AddCommand(std::int32_t commandId, const _bstr_t& name, std::uint32_t blockId, std::uint8_t index, bool writes,
        Items items);
};

CDeviceCommands::CDeviceCommands()
{
    for (const SBlockRow& block : GetBlockTable())
        for (const SPlace& place : block.places)
            AddPlace(block.blockId, place);
    for (std::uint32_t point = 0; point < ParameterId::TablePointCount; ++point)
        AddTablePoint(point);
}

// The read, write and set commands of a place carry the same items. An id of 0 gives no command,
// and writeName replaces the whole name, prefix included.
void CDeviceCommands::AddPlace(std::uint32_t blockId, const SPlace& place)
{
    const auto add = [&](std::int32_t commandId, const _bstr_t& name, bool writes) {
        if (commandId != 0)
            AddCommand(commandId, name, blockId, place.index, writes, place.items);
    };
    add(place.read, _bstr_t(u"read_") + place.name, false);
    add(place.write, place.writeName != nullptr ? place.writeName : _bstr_t(u"write_") + place.name, true);
    add(place.set, _bstr_t(u"set_") + place.name, true);
}

// The device shows one point of its characteristic table at a time, all at the same place.
void CDeviceCommands::AddTablePoint(std::uint32_t point)
{
    constexpr std::uint8_t Index = 91;
    // Point 0 reads with 30247 and writes with 30250; point 1 reads with 30251 and writes with
    // 30252, and so on in steps of two.
    const auto pairId = static_cast<std::int32_t>(30249 + 2 * point);
    const _bstr_t name = u"_trans1_tab_value_" + CConversions::ToString(point);
    const Items items { ParameterId::GetTableX(point), ParameterId::GetTableY(point) };
    AddCommand(point == 0 ? 30247 : pairId, u"read" + name, FirstTransducerBlockId, Index, false, items);
    AddCommand(pairId + 1, u"write" + name, FirstTransducerBlockId, Index, true, items);
}

void CDeviceCommands::AddCommand(
    std::int32_t commandId, const _bstr_t& name, std::uint32_t blockId, std::uint8_t index, bool writes, Items items)
{
    const auto command = std::make_shared<CProfibusCommandBlock>(commandId, name, blockId, index, writes);
    for (const SCommandItem& item : items) {
        writes ? command->AddWriteItem(item) : command->AddReadItem(item);
        // A place with both a write and a set command registers its parameters for both, write
        // first.
        parameterCommands.Change().Add(item.parameterId, commandId, writes);
    }
    if (commandId == WriteAlarmRequest || commandId == WriteHostTime)
        command->leavesData = [](const _bstr_t&) { return true; };
    else if (commandId == WriteDeviceCommand)
        command->leavesData = [](const _bstr_t& record) {
            // The record is text with two hexadecimal digits to a byte: from "1F03" the first two
            // characters are "1F", so IsQuestion gets 31.
            return DeviceCommand::IsQuestion(CConversions::ToUInt(record.View().substr(0, 2), 16));
        };
    commands.Change().emplace(commandId, command);
}

}

void CProfibusCommandInitializer::Initialize()
{
    LogFailureOf({}, HERE, [&] {
        for (const SBlockRow& block : GetBlockTable())
            m_blocks.AddBlock({ block.type, block.number }, block.blockId);
        // If the constructor throws, the static stays unmade and the next Initialize tries again;
        // this model then has its blocks but none of these commands.
        static const CDeviceCommands deviceCommands;
        m_assembler.ShareCommands(deviceCommands.commands);
        m_selector.ShareCommands(deviceCommands.parameterCommands);
    });
}
