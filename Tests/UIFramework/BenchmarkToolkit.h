#pragma once

#include "Tests/Apartment.h"
#include "UIFramework/Widgets/Toolkit.h"

// All benchmarks of windows share it, without a display.
inline void StartToolkit()
{
    static int count = 1;
    static char name[] = "Benchmarks";
    static char* arguments[] = { name, nullptr };
    qputenv("QT_QPA_PLATFORM", "offscreen");
    static const CApartment apartment;
    // Never ends: what it needs for that is gone when the program exits.
    [[maybe_unused]] static const auto* const toolkit = new CToolkit(count, arguments);
}
