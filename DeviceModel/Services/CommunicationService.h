#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "DeviceModel/Commands/CommandAssembler.h"
#include "DeviceModel/Commands/CommandSelector.h"
#include "DeviceModel/Commands/CommunicationOptimizer.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"

#include <atomic>
#include <map>
#include <set>
#include <utility>
#include <vector>

class CBusTrouble;
class IDTMNotification;
class IParameters;
class IUINotification;
class IVirtualMemory;

// Finds the command that carries a parameter, runs the actions of the parameters around it and reports failures. How a
// command reaches the device is up to the derived class.
class CCommunicationService : public ICommunication, public ICommandBasedCommunication {
public:
    ~CCommunicationService() override;

    void ReadParameter(std::uint32_t parameterId) override { Read(parameterId, ESkippedRead::Fails); }
    void WriteParameter(std::uint32_t parameterId, bool refreshDependents) override;
    void WriteParameterFrom(const IVirtualMemory& values, std::uint32_t parameterId) override;
    std::unique_ptr<IWriteRequest> RequestWrite(std::uint32_t parameterId) override;
    EWriteEnd GetWriteEnd(std::uint32_t parameterId) const override;
    void SetWrittenHandler(std::function<void(const std::vector<SWrittenValue>&)> handler) override
    {
        m_writtenHandler = std::move(handler);
    }
    bool IsFromDevice(std::uint32_t parameterId) const override { return m_selector->HasReadCommand(parameterId); }
    bool IsUnread(std::uint32_t parameterId) const override;
    void ForgetReadValues() override { m_readValues.clear(); }
    void HandleCommunicationRequest(const CommunicationRequest& request) override;
    CCommunicationOptimizer* GetOptimizer() const override { return m_optimizer.get(); }
    void SetOptimizer(std::unique_ptr<CCommunicationOptimizer> optimizer) override;
    void SetActionExecutor(IOperations* executor) override { m_actionExecutor = executor; }
    void SetUrgentWork(std::function<void()> work) override { m_urgentWork = std::move(work); }
    void DoUrgentWork() override;

    CCommandAssembler& GetCommandAssembler() const override { return *m_assembler; }
    CCommandSelector& GetCommandSelector() const override { return *m_selector; }
    void ExecuteReadCommand(const CCommandIdentifier& command) override;
    void ExecuteWriteCommand(const CCommandIdentifier& command, const IVirtualMemory& values) override;
    CCommandIdentifier GetReadCommandIdentifier(std::uint32_t parameterId) const override;
    CCommandIdentifier GetWriteCommandIdentifier(std::uint32_t parameterId) const override;

protected:
    // What became of a command that did not fail.
    enum class ETransfer {
        Done,
        NoSuchCommand,
        NothingMoved // nobody could use the device in time, or its answer held no data
    };

    // None is owned. Without controls, no one hears that the DTM communicates.
    CCommunicationService(IParameters& parameters, ICommonServices& commonServices, IDTMNotification& notification,
        IUINotification* controls);

    virtual ETransfer TransferReadCommand(const CCommandIdentifier& command) = 0;
    // Hexadecimal text, asked for when the device is ready to take it: it may be another one than before, or nothing
    // when it shall not be sent any more.
    using RecordSource = std::function<_bstr_t()>;
    virtual ETransfer TransferWriteCommand(const CCommandIdentifier& command, const RecordSource& getRecord) = 0;

    // For the derived class: the actions around a command. A failing action throws.
    void ExecutePreReadActions(const CTransaction& transaction);
    void ExecuteActions(const std::vector<CTransactionItem>& items, EParameterAction action);
    bool HasActions(const std::vector<CTransactionItem>& items, EParameterAction action) const;
    // Tells the controls of a change.
    void SetIsCommunicating(bool isCommunicating);
    // Reports a failure of the bus or of an answer, unless the frame knows of it, then throws.
    [[noreturn]] void SignalSyncronizerCommunicationError(const CBaseException& failure, bool isKnown);
    // Null: nobody keeps it.
    virtual CBusTrouble* GetBusTrouble() const { return nullptr; }
    void ClearOptimizer();
    void LogError(const _bstr_t& text, const _bstr_t& details = {}) const;

    IDTMNotification& m_notification;
    ICommonServices& m_commonServices;

private:
    class CWriteRequest;

    // Whether a read counts as failed that could not take place.
    enum class ESkippedRead { Fails, Passes };

    using Bytes = std::vector<std::uint8_t>;
    using RecordValues = std::vector<std::pair<std::uint32_t, Bytes>>; // by parameter
    struct SSentRecord {
        CCommandIdentifier command {};
        std::uint32_t parameterId = 0; // whose write it was
        std::uint32_t requestCount = 0; // until then
        RecordValues values {};
    };

    struct SWrites {
        std::uint32_t count = 0; // requested so far
        EWriteEnd end = EWriteEnd::None; // of the newest one
    };

    void Read(std::uint32_t parameterId, ESkippedRead skippedRead);
    ETransfer ReadRecord(const CCommandIdentifier& command);
    // Of the online store, which must not show them. One that is entered stays until its write is requested.
    void ForgetAccessCodes(const CCommandIdentifier& command, bool isRequested);
    bool IsWritable(const IVirtualMemory& store, std::uint32_t parameterId) const;
    // False when there was nothing to write.
    bool WriteParameter(const IVirtualMemory& values, std::uint32_t parameterId, bool refreshDependents);
    ETransfer WriteRecord(const CCommandIdentifier& command, const RecordSource& getRecord);
    void Write(const CCommandIdentifier& command, const RecordSource& getRecord);
    void TellWritten(const CCommandIdentifier& command, const IVirtualMemory& values) const;
    // For a command that moved nothing: nobody else would report it.
    [[noreturn]] void RefuseCommand();
    void RefreshDependentParameters(std::uint32_t parameterId);
    void ReadDependentParameters(std::uint32_t parameterId);
    void ReadUnitParameters(const std::vector<CTransactionItem>& items);
    bool ExecuteAction(std::uint32_t parameterId, EParameterAction action);
    std::int32_t GetActionMethod(std::uint32_t parameterId, EParameterAction action) const; // 0 without any
    bool IsBusInTrouble() const;
    void ReportFailure(
        std::uint32_t parameterId, const OLECHAR* logText, const OLECHAR* messageKey, bool isKnown = false) const;
    // A user interface makes its requests again and again, with the hash of the values that it writes.
    template <class Body>
    void ReportFailureOf(std::uint32_t parameterId, const SourceLocation& here, const OLECHAR* logText,
        const OLECHAR* messageKey, const Body& body, std::optional<std::size_t> controlHash = {});

    IParameters& m_parameters;
    IUINotification* m_controls;
    const std::unique_ptr<CCommandSelector> m_selector;
    const std::unique_ptr<CCommandAssembler> m_assembler;
    std::unique_ptr<CCommunicationOptimizer> m_optimizer;
    std::map<std::uint32_t, SWrites> m_writes; // by parameter; under the stores' lock
    std::set<std::uint32_t> m_readValues; // of the online store, over this connection; on the worker's thread
    std::set<std::uint32_t> m_toldValues; // that another write has taken along and told
    std::function<void(const std::vector<SWrittenValue>&)> m_writtenHandler;
    std::atomic<std::uint32_t> m_requestCount = 0; // of all parameters
    SSentRecord m_lastWrite; // of the thread that uses the device
    IOperations* m_actionExecutor = nullptr;
    std::function<void()> m_urgentWork;
    bool m_isCommunicating = false; // as the controls know it
    bool m_isRefreshingDependents = false;
    bool m_isReadingForControls = false;
    bool m_isRefusalKnown = false; // the frame knows that the device refuses what is under way
    bool m_isExecutingAction = false;
    std::set<std::uint32_t> m_readUnits; // at least once
};
