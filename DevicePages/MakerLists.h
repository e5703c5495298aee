#pragma once

#include "UIFramework/Control/Texts.h"

#include <QStringList>

// What the maker sells, each list from "Not defined" to "Other". Of sizes and models the device keeps the position,
// of brands the text, which therefore is the same in all languages.
QStringList GetActuatorSizes(const ITextResource& texts); // 98
QStringList GetValveModels(const ITextResource& texts); // 14
QStringList GetValveBrands(const ITextResource& texts); // 7
