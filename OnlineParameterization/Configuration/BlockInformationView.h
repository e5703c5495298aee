#pragma once

#include "OnlineParameterization/Pages/ParameterView.h"

// The blocks of the device with their modes, and some of their values, for reading alone.
class CBlockInformationView final : public CParameterView {
public:
    CBlockInformationView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void ApplyTexts() override;

private:
    void ShowHeadings();

    CPageTimer m_failureMode;
};
