#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>

// What people can set for all DTMs of the library: the settings file beside it, read when a DTM is made.
struct SCoreSettings {
    // What cannot be read keeps its default.
    void Load();
    // The log lies below the user's application data.
    void ConfigureLogging() const;

    _bstr_t logFileName;
    _bstr_t logLevel;
    _bstr_t logTruncate;
    std::uint32_t cyclicReadingInterval = 10000; // milliseconds
};
