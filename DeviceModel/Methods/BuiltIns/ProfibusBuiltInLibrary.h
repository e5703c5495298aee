#pragma once

#include "DeviceModel/Commands/Command.h"
#include "DeviceModel/Methods/BuiltIns/BuiltInLibraryBase.h"

// What becomes of the values that a run has changed in its working copy.
enum class EMethodEnd : std::int32_t { Discard = 0, Save = 1, Send = 2 };

// Adds what talks to the device. A transfer that did not happen throws CBuiltInAbortException.
class CPROFIBUSBuiltInLibrary final : public CBuiltInLibraryBase {
public:
    using CBuiltInLibraryBase::CBuiltInLibraryBase;

    void SetMethodEnd(EMethodEnd end) { m_methodEnd = end; }
    bool OnMethodEnd() override;

    // Both work on the values that the method works on.
    void ReadCommand(const CCommandIdentifier& command);
    void WriteCommand(const CCommandIdentifier& command);

private:
    // The operation takes the device's communication.
    template <class Operation> void Transfer(const Operation& operation);

    EMethodEnd m_methodEnd = EMethodEnd::Discard;
};
