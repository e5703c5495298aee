#pragma once

#include "DeviceModel/Commands/Command.h"

#include <vector>

class CBinaryBuffer;
class ICommunication;
class IVirtualMemory;

// The copy of a device's store that a method works on. What differs from the former values is what the method changed.
struct CWorkingCopy {
    IVirtualMemory& store;
    CBinaryBuffer& formerValues;
    IVirtualMemory& deviceStore;
};

// Takes over what a read has just brought into the device's store.
void ReceiveValues(const CWorkingCopy& copy, const std::vector<CTransactionItem>& items);

// At the end of a method, these two do something with the values that it has changed.

// Takes them over into the device's store. False after a failure, which is logged; the values before it stay.
bool SaveValues(const CWorkingCopy& copy);

// Writes them to the device one by one. The device's store keeps its own values until it is read again. Throws
// CBuiltInAbortException at the first value that cannot be written.
void SendAllValues(const CWorkingCopy& copy, ICommunication& communication);
