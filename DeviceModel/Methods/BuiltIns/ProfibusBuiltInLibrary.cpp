#include "DeviceModel/Methods/BuiltIns/ProfibusBuiltInLibrary.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Commands/CommandAssembler.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Methods/BuiltIns/WorkingCopy.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/MethodExceptions.h"
#include "DeviceModel/Parameters/ParameterStore.h"

bool CPROFIBUSBuiltInLibrary::OnMethodEnd()
{
    const CWorkingCopy* copy = GetRun().workingCopy;
    if (copy == nullptr)
        return true;
    if (m_methodEnd == EMethodEnd::Save)
        return SaveValues(*copy);
    if (m_methodEnd == EMethodEnd::Send)
        SendAllValues(*copy, *GetEnvironment().communication);
    return true;
}

void CPROFIBUSBuiltInLibrary::ReadCommand(const CCommandIdentifier& command)
{
    Transfer([&](ICommandBasedCommunication& device) {
        device.ExecuteReadCommand(command);
        const CWorkingCopy* copy = GetRun().workingCopy;
        const CTransaction* transaction
            = copy != nullptr ? device.GetCommandAssembler().FindTransaction(command) : nullptr;
        if (transaction != nullptr)
            ReceiveValues(*copy, transaction->replyItems);
    });
}

void CPROFIBUSBuiltInLibrary::WriteCommand(const CCommandIdentifier& command)
{
    Transfer([&](ICommandBasedCommunication& device) { device.ExecuteWriteCommand(command, *GetRun().store); });
}

template <class Operation> void CPROFIBUSBuiltInLibrary::Transfer(const Operation& operation)
{
    {
        const CAutoLock lock(*GetEnvironment().parameters.GetLock());
        GetRun().store->GetBufferAdministration().CommitEdit();
    }
    const bool isDone = LogFailureOf({}, HERE, [&] {
        auto* device = dynamic_cast<ICommandBasedCommunication*>(GetEnvironment().communication);
        if (device == nullptr)
            throw CBaseException(HERE, u"Wrong communication protocol selected", _bstr_t());
        operation(*device);
    });
    if (isDone)
        return;
    const CBaseException unknownError(HERE, ErrorCode::UnknownError, _bstr_t());
    throw CBuiltInAbortException(CBuiltInAbortException::CommunicationFailed, unknownError.GetErrorText());
}
