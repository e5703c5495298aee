#pragma once

#include "UIFramework/Control/Texts.h"

#include <QStringList>

// What the maker sells, each list from "Not defined" to "Other". Of sizes and models the device keeps the position.
QStringList GetActuatorSizes(const ITextResource& texts); // 98
QStringList GetValveModels(const ITextResource& texts); // 14
QStringList GetValveBrands(const ITextResource& texts); // 7
