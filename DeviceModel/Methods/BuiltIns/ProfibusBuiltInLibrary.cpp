#include "DeviceModel/Methods/BuiltIns/ProfibusBuiltInLibrary.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Methods/BuiltIns/WorkingCopy.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/MethodExceptions.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Services/Communication.h"

void CPROFIBUSBuiltInLibrary::OnMethodEnd()
{
    const CMethodRun& run = GetRun();
    if (run.deviceStore == nullptr)
        return;
    if (m_methodEnd == EMethodEnd::Save)
        SaveValues(*run.store, *run.deviceStore);
    else if (m_methodEnd == EMethodEnd::Send)
        SendAllValues(*run.store, *run.deviceStore, *GetEnvironment().communication);
}

void CPROFIBUSBuiltInLibrary::ReadCommand(const CCommandIdentifier& command)
{
    Transfer(command, &ICommandBasedCommunication::ExecuteReadCommand);
}

void CPROFIBUSBuiltInLibrary::WriteCommand(const CCommandIdentifier& command)
{
    Transfer(command, &ICommandBasedCommunication::ExecuteWriteCommand);
}

void CPROFIBUSBuiltInLibrary::Transfer(const CCommandIdentifier& command, Operation operation)
{
    {
        const CAutoLock lock(*GetEnvironment().parameters.GetLock());
        GetRun().store->GetBufferAdministration().CommitEdit();
    }
    const bool isDone = LogFailureOf({}, HERE, [&] {
        auto* device = dynamic_cast<ICommandBasedCommunication*>(GetEnvironment().communication);
        if (device == nullptr)
            throw CBaseException(HERE, u"Wrong communication protocol selected", _bstr_t());
        (device->*operation)(command);
    });
    if (isDone)
        return;
    const CBaseException unknownError(HERE, ErrorCode::UnknownError, _bstr_t());
    throw CBuiltInAbortException(CBuiltInAbortException::CommunicationFailed, unknownError.GetErrorText());
}
