#pragma once

#include "OnlineParameterization/Pages/DeviceView.h"

// Writes what has to come now or never, such as what moves the valve: what still waits in the DTM after a while, behind
// a transfer for example, is withdrawn, since nobody would expect it any more. Also when the page is left meanwhile.
// The newest value takes the place of one that waits.
class CTimelyWrite final : public CPagePart {
public:
    enum class EEnd {
        Written,
        Failed, // the device may have it all the same
        Withdrawn
    };
    using EndFunction = std::function<void(EEnd)>;

    explicit CTimelyWrite(CDeviceView& page);
    ~CTimelyWrite() { Withdraw(); }

    // The values of one record. Answers why not, or nothing: then the end is told, and if need be once the page is
    // back.
    QString Write(const std::vector<CDeviceAccess::SEntry>& entries, EndFunction onEnd);
    // Nothing is told then. What is on its way already still reaches the device.
    void Withdraw();
    bool IsRunning() const { return m_parameter != 0; }

    void OnActivate() override;
    void OnWritten(std::uint32_t parameter) override { OnNews(parameter); }
    void OnWriteFailed(std::uint32_t parameter) override { OnNews(parameter); }

private:
    void OnNews(std::uint32_t parameter);
    void OnLate();
    void End(EEnd end);

    const _bstr_t m_context; // of its writes
    CTimer m_patience; // also while the page is away
    CPageTimer m_news; // from that time
    std::uint32_t m_parameter = 0; // that stands for its record; 0: none is on its way
    EndFunction m_onEnd;
    std::optional<EEnd> m_unseenEnd;
};
