#pragma once

class IOperations;
class IVirtualMemory;

// Lets parameters open, close, show and limit others when their values change. The parameters must be there.
void AttachUpdaters(IVirtualMemory& store, IOperations* operations);
