#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <set>

// Keeps the frame from hearing the same again and again: of a bus that fails it is told once, until the device has
// answered and something else begins, or the same after it was over for a while. And of what the device itself refuses
// it is told once, until the device has done it.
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

    struct SRequest {
        std::uint32_t parameterId = 0;
        bool isWrite = false;
        // The hash of what is written: other values are another request, and an access code is kept nowhere.
        std::size_t values = 0;

        auto operator<=>(const SRequest&) const = default;
    };
    // Pages write in cycles too, to ask the device for something.
    bool OnUnwritten(const SRequest& request) { return m_unwritten.insert(request).second; }
    bool IsRefused(const SRequest& request) const { return m_refused.contains(request); }
    void OnRefused(const SRequest& request) { m_refused.insert(request); }
    void OnDone(const SRequest& request);

private:
    bool m_isPresent = false;
    EKind m_kind = EKind::NoConnection; // of the latest one
    Clock::time_point m_end; // until which it counts as the same
    std::set<SRequest> m_unwritten; // because of it
    std::set<SRequest> m_refused;
};
