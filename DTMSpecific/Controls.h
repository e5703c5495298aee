#pragma once

#include "Platform/Text/Types.h"

#include <cstdint>

// The user interfaces of the DTM by name, and the functions that open them.

constexpr const OLECHAR* OfflineControl = u"Y6OfflineParameterization.UICtrl";
constexpr const OLECHAR* OnlineControl = u"Y6OnlineParameterization.UICtrl";
constexpr const OLECHAR* ModuleControl = u"Y6DPV0.UICtrl"; // chooses the modules; not part of this system

constexpr std::int32_t OfflineFunction = 2;
constexpr std::int32_t OnlineFunction = 3;
constexpr std::int32_t DiagnosisFunction = 4;
constexpr std::int32_t IdentifyFunction = 12;
constexpr std::int32_t ObserveFunction = 55;
