#pragma once

class ICommunication;
class IVirtualMemory;

// What a method does at its end with the values that it has changed in its working copy.

// Takes them over into the device's store. False after a failure, which is logged; the values before it stay.
bool SaveValues(IVirtualMemory& workingCopy, IVirtualMemory& deviceStore);

// Writes them to the device one by one. The device's store keeps its own values until it is read again. Throws
// CBuiltInAbortException at the first value that cannot be written.
void SendAllValues(IVirtualMemory& workingCopy, IVirtualMemory& deviceStore, ICommunication& communication);
