#pragma once

#include "OnlineParameterization/Diagnostics/TestView.h"

// Leads the valve evenly from one position to the next and shows how it follows.
class CRampTestView final : public CTestView {
public:
    CRampTestView(std::int32_t viewId, const SPageContext& context);

protected:
    SPlan MakePlan() const override;
    std::uint32_t ChooseCommand() const override;

private:
    bool IsRoundTrip() const;
};
