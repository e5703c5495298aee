#pragma once

class IMenuBuilder;
class IOperations;
class IVirtualMemory;

// Recomputes other parameters of its store when the parameter that owns it has changed.
class CUpdaterBase {
public:
    CUpdaterBase(IVirtualMemory& store, IOperations* operations, IMenuBuilder* menuBuilder = nullptr)
        : m_store(store)
        , m_operations(operations)
        , m_menuBuilder(menuBuilder)
    {
    }
    virtual ~CUpdaterBase() = default;

    virtual void Update() = 0;
    // After the value came from the device.
    virtual void UpdateAfterRead() { Update(); }
    void SetMenuBuilder(IMenuBuilder* menuBuilder) { m_menuBuilder = menuBuilder; }

protected:
    IVirtualMemory& m_store;
    IOperations* m_operations;
    IMenuBuilder* m_menuBuilder; // null until the device model is set up
};
