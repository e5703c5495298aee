#pragma once

#include "Platform/Com/Unknown.h"

// The class of the library ComponentServer.so, which lies beside the test programs.
constexpr CLSID CLSID_TestComponent = "5b0ad9c4-2c0a-4f7e-9c55-0e1b7d3c8a11"_guid;
