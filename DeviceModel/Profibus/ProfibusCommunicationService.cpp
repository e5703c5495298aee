/*
 * Carries out read and write commands on a PA device. Each transfer finds its command, notes which
 * connection it needs, runs the actions that come before, and passes a body to UseDevice, which
 * takes the device, connects, works out slot and index, and calls the body to move the record.
 * Results are reported to the trouble object of the device, which tells a silent bus from a device
 * that answered with an error. The needed connection must be noted before the actions run, as they
 * may open or replace it.
 */
#include "DeviceModel/Profibus/ProfibusCommunicationService.h"

#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/LanguageSupport.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "DeviceModel/Commands/CommandStore.h"
#include "DeviceModel/Profibus/ProfibusCommandBlock.h"
#include "DeviceModel/Profibus/ProfibusPAIdentificationService.h"
#include "Platform/Text/Format.h"

#include <algorithm>
#include <iterator>
#include <optional>

constexpr std::int32_t HighestIndex = 254; // of a slot

// None when the device has answered, but not with what was asked for.
static std::optional<CBusTrouble::EKind> FindTrouble(
    const CProfibusPAUtilities& device, bool hadConnection, const CBaseException& failure)
{
    using enum CBusTrouble::EKind;
    // The state of the connection comes first, since without one the error code tells nothing
    // about the device.
    if (!device.IsConnected())
        return hadConnection ? ConnectionLost : NoConnection;
    // These codes count as no answer. Every other code means that the device has replied, and so
    // gives no trouble.
    constexpr std::uint16_t Silence[]
        = { ErrorCode::NoResponse, ErrorCode::FdtCommunicationError, ErrorCode::RequestDenied, ErrorCode::ComError };
    const bool isSilent = std::ranges::find(Silence, failure.GetErrorCode()) != std::end(Silence);
    return isSilent ? std::optional(NoAnswer) : std::nullopt;
}

CProfibusCommunicationService::CProfibusCommunicationService(IParameters& parameters, ICommonServices& commonServices,
    IDTMNotification& notification, IDTMStatus& status, IUINotification* controls)
    : CCommunicationService(parameters, commonServices, notification, controls)
    , m_status(status)
{
}

void CProfibusCommunicationService::AddDeviceCommunication(CProfibusPAUtilities* deviceCommunication)
{
    // A null pointer is stored as well; UseDevice then ends each transfer with NothingMoved.
    m_device = deviceCommunication;
    if (m_device != nullptr)
        return;
    LogError(u"Wrong interfaces were passed into AddDeviceCommunication.");
    m_notification.SignalError(GetLanguageText(u"COMMUNICATION_SERVICE_CORRUPTED_COMMUNICATION_NOT_WORKING"));
}

CBusTrouble* CProfibusCommunicationService::GetBusTrouble() const
{
    return m_device != nullptr ? &m_device->GetTrouble() : nullptr;
}

const CProfibusCommandBlock* CProfibusCommunicationService::FindCommand(
    const CCommandIdentifier& identifier, bool isWrite)
{
    // The cast gives null both for an unknown id and for a command of another kind.
    const auto* command = dynamic_cast<const CProfibusCommandBlock*>(
        GetCommandAssembler().GetCommandStore().FindCommand(identifier.commandId));
    // Callers dereference the transaction without a test of their own, so a missing one has to be
    // refused here.
    if (command == nullptr || command->GetTransaction(identifier.transaction) == nullptr)
        LogError(u"Command to execute is NULL.");
    else if (command->IsWriteCommand() == isWrite)
        return command;
    else
        LogError(isWrite ? u"ExecuteWriteCommand is called even though it is not a write command."
                         : u"ExecuteReadCommand is called even though it is not a read command.");
    // Reached by every refusal, be it a missing command, a missing transaction or the wrong
    // direction.
    ClearOptimizer();
    return nullptr;
}

CCommunicationService::ETransfer CProfibusCommunicationService::TransferReadCommand(
    const CCommandIdentifier& identifier)
{
    const CProfibusCommandBlock* command = FindCommand(identifier, false);
    if (command == nullptr)
        return ETransfer::NoSuchCommand;
    const CTransaction& transaction = *command->GetTransaction(identifier.transaction);
    // Must stay ahead of the actions: asked afterwards, it would name the connection that they
    // left behind, and a restart in between would go unnoticed.
    const auto connection = FindNeededConnection(transaction.replyItems, EParameterAction::PreRead);
    ExecutePreReadActions(transaction);
    return UseDevice(*command, connection, [&](SProfibusAddress address) {
        const _bstr_t response = m_device->ReadFromDevice(address.slot, address.index);
        // An empty response stores nothing and skips the actions after the read, yet UseDevice
        // still counts it as an answer.
        if (response.empty())
            return ETransfer::NothingMoved;
        GetCommandAssembler().DisassembleReadData(identifier, response);
        // Comes after the response is taken apart, so that the actions run on the values just
        // read.
        ExecuteActions(transaction.replyItems, EParameterAction::PostRead);
        return ETransfer::Done;
    });
}

CCommunicationService::ETransfer CProfibusCommunicationService::TransferWriteCommand(
    const CCommandIdentifier& identifier, const RecordSource& getRecord)
{
    const CProfibusCommandBlock* command = FindCommand(identifier, true);
    if (command == nullptr)
        return ETransfer::NoSuchCommand;
    const CTransaction& transaction = *command->GetTransaction(identifier.transaction);
    const auto connection = FindNeededConnection(transaction.requestItems, EParameterAction::PreWrite);
    ExecuteActions(transaction.requestItems, EParameterAction::PreWrite);
    return UseDevice(*command, connection, [&](SProfibusAddress address) {
        // The record is fetched only now, after the actions before the write and with the device
        // connected, so it can contain what those actions changed.
        const _bstr_t record = getRecord();
        if (record.empty())
            return ETransfer::NothingMoved;
        m_device->WriteToDevice(address.slot, address.index, record);
        // Reached only when the write has not thrown. The device counts as modified unless the
        // command has a leavesData test and that test says yes for this record.
        if (command->leavesData == nullptr || !command->leavesData(record))
            m_status.SetIsModifiedInDevice(true);
        ExecuteActions(transaction.requestItems, EParameterAction::PostWrite);
        return ETransfer::Done;
    });
}

std::optional<std::uint32_t> CProfibusCommunicationService::FindNeededConnection(
    const std::vector<CTransactionItem>& items, EParameterAction action) const
{
    if (m_device == nullptr || !HasActions(items, action))
        return {};
    const std::uint32_t latest = m_device->GetConnectionNumber();
    // Counts on each new connection raising the number by one. With 4 as the latest, a connected
    // device needs 4 and a disconnected one 5. If UseDevice then meets 6, the selections made by
    // the actions are gone and the command fails.
    return m_device->IsConnected() ? latest : latest + 1;
}

template <class Body>
CCommunicationService::ETransfer CProfibusCommunicationService::UseDevice(
    const CProfibusCommandBlock& command, std::optional<std::uint32_t> neededConnection, const Body& body)
{
    const bool isWrite = command.IsWriteCommand();
    // Only a write tells the user; a read leaves a log entry.
    if (m_device == nullptr) {
        ClearOptimizer();
        LogError(u"DeviceAccess is NULL.");
        if (isWrite)
            m_notification.SignalError(GetLanguageText(u"COMMUNICATION_SERVICE_CORRUPTED_COMMUNICATION_NOT_WORKING"));
        return ETransfer::NothingMoved;
    }
    // Lives until the method ends, so the error handling below also runs while the device is
    // owned.
    const CAutoProfibusAccessRelease ownership(*m_device);
    if (!ownership.IsOwner())
        return ETransfer::NothingMoved;
    // Whoever fails to ask the device has reported it. Should the connection be lost after that, the command fails.
    const bool isRightDevice = m_identification != nullptr && m_identification->EnsureRightDevice();
    // Declared outside the try because the log entry of a failed read names slot and index.
    SProfibusAddress address;
    const bool wasConnected = isRightDevice || m_device->IsConnected();
    // Taken before QuickConnect, so that the handler can tell from a changed number that a
    // connection came about, even if it is gone again.
    const std::uint32_t formerConnection = m_device->GetConnectionNumber();
    try {
        // A successful identification has connected already. Without one, or after it failed, the
        // connection is made here if needed.
        if (!isRightDevice && !m_device->IsConnected())
            m_device->QuickConnect();
        SetIsCommunicating(true);
        address = ResolveAddress(command);
        // Checked after connecting and resolving the address, right before the body, so that
        // nothing is moved over a connection that lacks the earlier selections.
        if (neededConnection && m_device->GetConnectionNumber() != *neededConnection)
            throw CBaseException(HERE, ErrorCode::NoConnection, {});
        const ETransfer result = body(address);
        m_device->GetTrouble().OnAnswer();
        SetIsCommunicating(false);
        return result;
    } catch (const CBaseException& failure) {
        constexpr const OLECHAR* ReadFailed = u"Error during execution of read command %s (ID %d); slot %u index %u \n";
        constexpr const OLECHAR* WriteFailed = u"Error during execution of write command %s (ID %d)\n";
        LogError(isWrite ? u"Error writing to device." : u"Error reading from device.",
            FormatText(isWrite ? WriteFailed : ReadFailed, command.GetName(), command.GetCommandId(), address.slot,
                address.index));
        // The bus may have ended a new connection before anybody could use it.
        const bool hadConnection = wasConnected || m_device->GetConnectionNumber() != formerConnection;
        const auto trouble = FindTrouble(*m_device, hadConnection, failure);
        // No trouble means that the device did reply, though with an error, so the bus itself
        // counts as working.
        if (!trouble)
            m_device->GetTrouble().OnAnswer();
        // OnFailure is asked only when there is trouble; the flag is true when it returns false.
        SignalSyncronizerCommunicationError(failure, trouble && !m_device->GetTrouble().OnFailure(*trouble));
    } catch (...) {
        // Exceptions of other types pass through unchanged; only the communicating state is reset
        // for them.
        SetIsCommunicating(false);
        throw;
    }
}

SProfibusAddress CProfibusCommunicationService::ResolveAddress(const CProfibusCommandBlock& command)
{
    const CProfibusBlock* block = m_blocks.FindBlock(command.GetBlockId());
    if (block == nullptr)
        throw CBaseException(HERE, ErrorCode::ItemNotFound, FormatText(u"block %u", command.GetBlockId()));
    // Asked anew for each command, so no block position is kept here that a device exchange could
    // make wrong.
    const SProfibusAddress start = m_device->GetBlockAddressFromBlockTypeAndNumber(block->type, block->number);
    // Added up in 32 bits, so that the limit can be tested: 16 + 10 gives index 26, while 250 + 10
    // gives 260 and is refused. In a single byte, 260 would turn into 4 and pass.
    const std::int32_t index = start.index + command.GetRelativeIndex();
    if (index > HighestIndex)
        throw CBaseException(HERE, ErrorCode::InvalidIndex, FormatText(u"%d", index));
    return { start.slot, static_cast<std::uint8_t>(index) };
}
