#pragma once

#include "UIFramework/Control/Texts.h"

#include <QStringList>

// The sizes of the maker's actuators. The device keeps the position in this list: "Not defined" is 0, "Other" 97.
QStringList GetActuatorSizes(const ITextResource& texts);
