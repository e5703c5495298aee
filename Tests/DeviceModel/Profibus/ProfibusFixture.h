/*
 * Connects the communication service to a simulated positioner and gives it a small set of blocks
 * and commands to work with. A request goes from the service through the device and the
 * synchronous access to the communication provider, which reaches the positioner through the DTM.
 * SetUp builds this chain from the far end, but leaves the last link, handing the device to the
 * service, to the derived tests.
 */
#pragma once

#include "DTM/Communication/Profibus/DPV1AccessSynchron.h"
#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"
#include "DTM/Communication/Provider/CommunicationProvider.h"
#include "DeviceModel/Profibus/ProfibusCommandBlock.h"
#include "DeviceModel/Profibus/ProfibusCommunicationService.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Tests/DeviceModel/Services/ServiceFixture.h"

// The small device model on a simulated positioner: the frame is here, the positioner on a second thread, and the
// device model is used on a third one.
class CProfibusTest : public CServiceTest {
protected:
    enum EBlock : std::uint32_t { Positioner = 40001, SecondInput = 40006 };

    void SetUp() override
    {
        CServiceTest::SetUp();
        Enter(EDtmState::Configured);
        VARIANT_BOOL result = VARIANT_FALSE;
        dtm->_SetCommunication(positioner.GetCommunication(), &result);
        ASSERT_EQ(VARIANT_TRUE, result);
        provider.Initialize(dtm.get());
        access.SetCommunicationProvider(&provider);
        device.SetDPV1Access(&access);
        device.SetBusAddress(1);
        service.GetBlockStore().AddBlock({ EPABlockType::TransducerBlock, 1 }, Positioner);
        service.GetBlockStore().AddBlock({ EPABlockType::FunctionBlock, 3 }, SecondInput);
        AddCommands(10, Positioner, 22, { { Value } });
        // The masks 0xFC and 0x03 do not overlap and together fill one byte: Quality has the upper
        // six bits, Limits the lower two.
        AddCommands(12, Positioner, 57, { { Local }, { Quality, 0xFC, 1 }, { Limits, 0x03, 1 } });
        AddCommands(14, SecondInput, 5, { { Unit } });
    }
    void TearDown() override { provider.Terminate(); }

    void AddCommands(std::int32_t readCommandId, std::uint32_t blockId, std::uint8_t relativeIndex,
        const std::vector<CTransactionItem>& items)
    {
        for (const bool writes : { false, true }) {
            // The flag counts as 0 or 1, so a call with 10 makes the read command 10 and the write
            // command 11. The id after the one passed must therefore be free.
            const std::int32_t commandId = readCommandId + writes;
            auto command
                = std::make_unique<CProfibusCommandBlock>(commandId, u"command", blockId, relativeIndex, writes);
            for (const CTransactionItem& item : items) {
                writes ? command->AddWriteItem(item) : command->AddReadItem(item);
                service.GetCommandSelector().AddParameterCommand(item.parameterId, commandId, writes);
            }
            // Gives the command away, so its items have to be added before.
            service.GetCommandAssembler().ForwardToCommandStore(std::move(command), commandId);
        }
    }

    // Members are destroyed from the last to the first: the service goes before the device, the
    // device before the access it points to, and the access before its provider.
    CSimulatedPositioner positioner;
    CCommunicationProvider provider;
    CDPV1AccessSynchron access;
    CProfibusPAUtilities device;
    CProfibusCommunicationService service { parameters, services, *dtm, *dtm, &services };
};
