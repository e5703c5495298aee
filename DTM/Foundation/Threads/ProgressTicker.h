#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <functional>
#include <memory>

enum class EProgressState : std::int32_t { TimedRun = 0, CyclicRun = 1, NotInitialized = 2, Ready = 3 };

// Reports the progress of an operation that cannot be measured, from a thread of its own, at a steady pace.
class CProgressTicker {
public:
    // Receives the text, the percentage and whether the progress is to be shown.
    using Report = std::function<void(const _bstr_t& text, std::int16_t percent, bool show)>;

    // Null when memory runs out.
    static std::unique_ptr<CProgressTicker> Create() noexcept;
    virtual ~CProgressTicker() = default;

    // onCompleted, if any, is called when a timed run has lasted its total time.
    virtual bool Initialize(Report report, std::function<void()> onCompleted, bool show) = 0;
    // Ends the thread; dispatches the caller's messages meanwhile.
    virtual void Terminate() = 0;
    // Climbs by the step, at most 100, and starts again after 100. False while a run is going.
    virtual bool RunProgress(std::uint32_t interval, std::int16_t percentStep, const _bstr_t& text) = 0;
    // Follows the part of the total time that has passed. False while a run is going, whose times and text it replaces
    // all the same.
    virtual bool RunProgress(std::uint32_t interval, std::uint32_t totalTime, const _bstr_t& text) = 0;
    // Waits for the end of the run; without a run, the next one ends at once.
    virtual EProgressState StopProgress(bool pumpMessages) = 0;
    virtual EProgressState GetState() const = 0;
};
