#pragma once

#include <chrono>
#include <cstdint>
#include <set>

// Keeps the frame from hearing the same again and again: of a bus that fails it is told once, until the device has
// answered and something else begins, or the same after it was over for a while.
class CBusTrouble {
public:
    using Clock = std::chrono::steady_clock;
    enum class EKind {
        NoConnection, // could be made
        ConnectionLost,
        NoAnswer
    };

    // Whether the frame has to hear of it, here and below.
    bool OnFailure(EKind kind, Clock::time_point now = Clock::now());
    void OnAnswer() { m_isPresent = false; }
    bool IsPresent() const { return m_isPresent; }
    // Pages write in cycles too, to ask the device for something.
    bool OnUnwritten(std::uint32_t parameterId) { return m_unwritten.insert(parameterId).second; }

private:
    bool m_isPresent = false;
    EKind m_kind = EKind::NoConnection; // of the latest one
    Clock::time_point m_end; // until which it counts as the same
    std::set<std::uint32_t> m_unwritten; // because of it
};
