#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

#include <set>

// The parameters, such as a unit, on which it depends what a number means to the device. What the pages share of them
// may be older than the latest change: a page may send such a number only once the device itself has told them all
// since the page was opened.
class CNumberMeaning final : public CPagePart {
public:
    CNumberMeaning(CDeviceView& page, std::set<std::uint32_t> parameters)
        : CPagePart(page)
        , m_parameters(std::move(parameters))
        , m_untold(m_parameters)
    {
    }

    std::function<void()> onChange = [] {}; // of IsKnown

    bool IsKnown() const { return m_untold.empty(); }

    void OnActivate() override { m_untold = m_parameters; }
    void OnDownload() override { Forget(m_parameters); }
    void OnParameter(std::uint32_t parameter) override;
    // Of a failed write, too, the device may hold the new value.
    void OnWritten(std::uint32_t parameter) override { Forget({ parameter }); }
    void OnWriteFailed(std::uint32_t parameter) override { Forget({ parameter }); }
    void Refresh() override;

private:
    void Forget(const std::set<std::uint32_t>& parameters);

    const std::set<std::uint32_t> m_parameters;
    std::set<std::uint32_t> m_untold;
};
