#pragma once

#include "DeviceModel/Commands/CommandData.h"
#include "DeviceModel/Commands/CommandStore.h"
#include "DeviceModel/Common/Initializers.h"

class CCommandSelector;

// Owns the bus commands and turns parameters into the bytes of a request, and those of a reply into parameters. Bytes
// travel as hexadecimal text.
class CCommandAssembler {
public:
    CCommandAssembler(ICommunication& communication, ICommonServices& commonServices, IParameters& parameters)
        : m_store(commonServices)
        , m_assembler(parameters)
        , m_disassembler(parameters, communication)
    {
    }

    const CCommandStore& GetCommandStore() const { return m_store; }
    void ForwardToCommandStore(std::shared_ptr<const CCommand> command, std::int32_t commandId)
    {
        m_store.AddCommand(std::move(command), commandId);
    }
    void ShareCommands(const CCommands& commands) { m_store.ShareCommands(commands); }
    // Null when the command or the transaction is unknown.
    const CTransaction* FindTransaction(const CCommandIdentifier& command) const;

    // Empty for a command or transaction that is unknown or sends nothing.
    _bstr_t AssembleWriteData(const CCommandIdentifier& command, const IVirtualMemory& values) const;
    // Does nothing for a command or transaction that is unknown or receives nothing.
    void DisassembleReadData(const CCommandIdentifier& command, const _bstr_t& response) const;

private:
    CCommandStore m_store;
    CCommandDataAssembler m_assembler;
    CCommandDataDisassembler m_disassembler;
};

// Base of the device's own initializer that fills both.
class CCommandInitializerBase : public IInitializer {
public:
    CCommandInitializerBase(CCommandAssembler& assembler, CCommandSelector& selector)
        : m_assembler(assembler)
        , m_selector(selector)
    {
    }

protected:
    CCommandAssembler& m_assembler;
    CCommandSelector& m_selector;
};
