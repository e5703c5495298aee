#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

class CCommandAssembler;
class CCommandIdentifier;
class CCommandSelector;
class CCommunicationOptimizer;
class CProfibusPAUtilities;
class IOperations;
class IVirtualMemory;

enum class ECommunicationRequest : std::int32_t { Read = 0, Write = 1 };

struct CommunicationRequest {
    ECommunicationRequest kind = ECommunicationRequest::Read;
    std::uint32_t parameterId = 0;
};

// What the device has taken, as users see it.
struct SWrittenValue {
    std::uint32_t parameterId = 0;
    _bstr_t before;
    _bstr_t after;
};

// What became of a write.
enum class EWriteEnd {
    None, // yet
    Written,
    Refused, // the device does not have it
    Doubtful, // sent, but not confirmed: the device may have it all the same
    Withdrawn
};

// A write that waits for its turn, with what the user had entered in its record when it was requested; the rest of the
// record is sent as the device told it last, and is read first when it was not told over this connection. Until the
// write ends, no answer of the device replaces the entered values in the online store. Destroyed unsent, it was
// dropped, and the user is told unless it was withdrawn or has a newer one for its parameter behind it. The controls
// hear of its end, good or bad, under the same conditions. Ends before its communication service does.
class IWriteRequest {
public:
    virtual ~IWriteRequest() = default;

    // Once, on the command worker's thread. Reads back what depends on the parameter. A failure is reported and thrown;
    // after it, and after a drop, the next read brings the device's value back.
    virtual void Send() = 0;
    // It will not be sent, as its user wishes, unless it is on its way to the device already. On any thread, also while
    // it is being sent and still waits for the device.
    virtual void Withdraw() = 0;
    // The parameter goes out with it, as it was entered. On any thread.
    virtual bool IsEntered(std::uint32_t parameterId) const = 0;
};

// Reads and writes single parameters of the device, in the selected store. A failure is reported to the frame, the log
// and the controls, then thrown. A parameter that is hidden, or not for this direction, is passed over without one. On
// the command worker's thread.
class ICommunication {
public:
    virtual ~ICommunication() = default;

    virtual void ReadParameter(std::uint32_t parameterId) = 0;
    // Reads back what depends on the parameter if asked to.
    virtual void WriteParameter(std::uint32_t parameterId, bool refreshDependents) = 0;
    // With the values of another store, which has the same parameters. Reads back what depends on the parameter.
    virtual void WriteParameterFrom(const IVirtualMemory& values, std::uint32_t parameterId) = 0;
    // For every write that a user asks for. On any thread, right after the value was set in the online store; never
    // fails. The caller queues it behind the writes that wait already and ahead of the reads.
    virtual std::unique_ptr<IWriteRequest> RequestWrite(std::uint32_t parameterId) = 0;
    // Of the newest such write of the parameter. On any thread.
    virtual EWriteEnd GetWriteEnd(std::uint32_t parameterId) const = 0;
    // Hears of every such write that has succeeded, and of those of a method that the user runs.
    virtual void SetWrittenHandler(std::function<void(const std::vector<SWrittenValue>&)> handler) = 0;
    virtual bool IsFromDevice(std::uint32_t parameterId) const = 0; // whether a command reads it
    // Whether the online value could come from the device, but has not come over this connection.
    virtual bool IsUnread(std::uint32_t parameterId) const = 0;
    // For another connection or none: all values count as unread.
    virtual void ForgetReadValues() = 0;
    virtual void HandleCommunicationRequest(const CommunicationRequest& request) = 0;
    // Null when every request is carried out at once.
    virtual CCommunicationOptimizer* GetOptimizer() const = 0;
    virtual void SetOptimizer(std::unique_ptr<CCommunicationOptimizer> optimizer) = 0;
    virtual void AddDeviceCommunication(CProfibusPAUtilities* deviceCommunication) = 0;
    // Runs the actions of the parameters; not owned. Without one, every action counts as done.
    virtual void SetActionExecutor(IOperations* executor) = 0;
    // What long readings and transfers let pass between two parameters, such as an abort. On their thread.
    virtual void SetUrgentWork(std::function<void()> work) = 0;
    virtual void DoUrgentWork() = 0;
};

// Moves whole commands from a store to the device, and from the device to the selected store. Whatever keeps a transfer
// from happening is thrown, but for reads of an unknown command or of one that writes: they are logged and passed over.
class ICommandBasedCommunication {
public:
    virtual ~ICommandBasedCommunication() = default;

    virtual CCommandAssembler& GetCommandAssembler() const = 0;
    virtual CCommandSelector& GetCommandSelector() const = 0;
    virtual void ExecuteReadCommand(const CCommandIdentifier& command) = 0;
    virtual void ExecuteWriteCommand(const CCommandIdentifier& command, const IVirtualMemory& values) = 0;
    // Throw when no command carries the parameter.
    virtual CCommandIdentifier GetReadCommandIdentifier(std::uint32_t parameterId) const = 0;
    virtual CCommandIdentifier GetWriteCommandIdentifier(std::uint32_t parameterId) const = 0;
};
