#pragma once

class CParameterFactory;
class IOperations;
class IVirtualMemory;

// What joins the parameters of a store once all of them are there.
namespace Relations {

void Link(const IVirtualMemory& store);
void CreateCollections(CParameterFactory& factory);
void SetActions(const IVirtualMemory& store, IOperations* operations);

}
