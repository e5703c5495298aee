#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <memory>

class CCommandAssembler;
class CCommandIdentifier;
class CCommandSelector;
class CCommunicationOptimizer;
class CProfibusPAUtilities;
class IOperations;

enum class ECommunicationRequest : std::int32_t { Read = 0, Write = 1 };

struct CommunicationRequest {
    ECommunicationRequest kind = ECommunicationRequest::Read;
    std::uint32_t parameterId = 0;
};

// Reads and writes single parameters of the device, in the selected store. A failure is reported to the frame, the log
// and the controls, then thrown. On the command worker's thread.
class ICommunication {
public:
    virtual ~ICommunication() = default;

    virtual void ReadParameter(std::uint32_t parameterId) = 0;
    // Reads back what depends on the parameter if asked to.
    virtual void WriteParameter(std::uint32_t parameterId, bool refreshDependents) = 0;
    virtual void HandleCommunicationRequest(const CommunicationRequest& request) = 0;
    // Null when every request is carried out at once.
    virtual CCommunicationOptimizer* GetOptimizer() const = 0;
    virtual void SetOptimizer(std::unique_ptr<CCommunicationOptimizer> optimizer) = 0;
    virtual void AddDeviceCommunication(CProfibusPAUtilities* deviceCommunication) = 0;
    // Runs the actions of the parameters; not owned. Without one, every action counts as done.
    virtual void SetActionExecutor(IOperations* executor) = 0;
};

// Moves whole commands between the device and the selected store. Whatever keeps a transfer from happening is thrown,
// but for reads of an unknown command or of one that writes: they are logged and passed over.
class ICommandBasedCommunication {
public:
    virtual ~ICommandBasedCommunication() = default;

    virtual CCommandAssembler& GetCommandAssembler() const = 0;
    virtual CCommandSelector& GetCommandSelector() const = 0;
    virtual void ExecuteReadCommand(const CCommandIdentifier& command) = 0;
    virtual void ExecuteWriteCommand(const CCommandIdentifier& command) = 0;
    // Throw when no command carries the parameter.
    virtual CCommandIdentifier GetReadCommandIdentifier(std::uint32_t parameterId) const = 0;
    virtual CCommandIdentifier GetWriteCommandIdentifier(std::uint32_t parameterId) const = 0;
};
