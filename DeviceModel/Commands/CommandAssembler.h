#pragma once

#include "DeviceModel/Commands/Command.h"
#include "DeviceModel/Parameters/Initializers.h"

#include <memory>

class CCommandDataAssembler;
class CCommandDataDisassembler;
class CCommandSelector;
class CCommandStore;
class ICommonServices;
class ICommunication;
class IParameters;

// Owns the bus commands and turns parameters into the bytes of a request, and those of a reply into parameters. Bytes
// travel as hexadecimal text.
class CCommandAssembler {
public:
    CCommandAssembler(ICommunication& communication, ICommonServices& commonServices, IParameters& parameters);
    ~CCommandAssembler();

    CCommandStore& GetCommandStore() const { return *m_store; }
    // Null when the command or the transaction is unknown.
    const CTransaction* FindTransaction(const CCommandIdentifier& command) const;
    // The first command of an id stays.
    void ForwardToCommandStore(std::unique_ptr<CCommand> command, std::int32_t commandId);

    // Empty for a command or transaction that is unknown or sends nothing.
    _bstr_t AssembleWriteData(const CCommandIdentifier& command) const;
    // Does nothing for a command or transaction that is unknown or receives nothing.
    void DisassembleReadData(const CCommandIdentifier& command, const _bstr_t& response) const;

private:
    std::unique_ptr<CCommandStore> m_store;
    std::unique_ptr<CCommandDataAssembler> m_assembler;
    std::unique_ptr<CCommandDataDisassembler> m_disassembler;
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
