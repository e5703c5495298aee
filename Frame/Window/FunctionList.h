#pragma once

#include "Platform/Text/Bstr.h"

#include <QString>

#include <vector>

// A function that a DTM offers its frame.
struct SDtmFunction {
    _bstr_t id;
    QString label;
    bool hasWindow = false; // a user interface, which the frame opens
    bool isEnabled = false;
    bool isForConnectedDevice = false; // the standard user interface of a connected device
};

// Those that are to be shown, in their order, from the DTM's document of its functions.
std::vector<SDtmFunction> ReadFunctions(const _bstr_t& document);
