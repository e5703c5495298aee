#pragma once

#include "DeviceModel/Profibus/ProfibusBlock.h"
#include "DeviceModel/Services/CommunicationService.h"

#include <optional>

class CProfibusCommandBlock;
class CProfibusPAIdentificationService;
class IDTMStatus;

// Carries out the commands of a PROFIBUS PA device with DPV1 requests. Each command owns the device from the connection
// on until its values are stored and the actions behind it have run.
class CProfibusCommunicationService final : public CCommunicationService {
public:
    // None is owned. Has no way to the device until AddDeviceCommunication.
    CProfibusCommunicationService(IParameters& parameters, ICommonServices& commonServices,
        IDTMNotification& notification, IDTMStatus& status, IUINotification* controls);

    void AddDeviceCommunication(CProfibusPAUtilities* deviceCommunication) override;
    CProfibusPAUtilities* GetDeviceCommunication() const { return m_device; }
    // Not owned. Without one, every device is used.
    void SetIdentification(CProfibusPAIdentificationService* identification) { m_identification = identification; }
    CProfibusBlockStore& GetBlockStore() { return m_blocks; }

private:
    ETransfer TransferReadCommand(const CCommandIdentifier& identifier) override;
    ETransfer TransferWriteCommand(const CCommandIdentifier& identifier, const RecordSource& getRecord) override;
    CBusTrouble* GetBusTrouble() const override;
    // Null, with a log entry, when there is none or one of the other direction.
    const CProfibusCommandBlock* FindCommand(const CCommandIdentifier& identifier, bool isWrite);
    // Owns the device, connects and makes sure of it, then gives the command's address to the body, whose answer is
    // passed on. Fails on any other connection than the one that the command needs, if it does.
    template <class Body>
    ETransfer UseDevice(
        const CProfibusCommandBlock& command, std::optional<std::uint32_t> neededConnection, const Body& body);
    // The one that the actions before a command are about to use: a device that has restarted since has forgotten what
    // they have selected there. None without actions.
    std::optional<std::uint32_t> FindNeededConnection(
        const std::vector<CTransactionItem>& items, EParameterAction action) const;
    SProfibusAddress ResolveAddress(const CProfibusCommandBlock& command);

    IDTMStatus& m_status;
    CProfibusPAUtilities* m_device = nullptr;
    CProfibusPAIdentificationService* m_identification = nullptr;
    CProfibusBlockStore m_blocks;
};
