#pragma once

#include "DeviceModel/Commands/CommandAssembler.h"

class CProfibusBlockStore;

// Tells the device model in which blocks the device keeps its parameters and which commands read and write them.
class CProfibusCommandInitializer final : public CCommandInitializerBase {
public:
    CProfibusCommandInitializer(CCommandAssembler& assembler, CCommandSelector& selector, CProfibusBlockStore& blocks)
        : CCommandInitializerBase(assembler, selector)
        , m_blocks(blocks)
    {
    }

    // A failure is logged and ends here.
    void Initialize() override;

private:
    CProfibusBlockStore& m_blocks;
};
