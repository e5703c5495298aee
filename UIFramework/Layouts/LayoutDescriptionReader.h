#pragma once

#include "Platform/Text/Bstr.h"

class IUIController;

// Builds the navigation tree and the pages of a "UILayoutDescription" document in a user interface. The tree keeps its
// entries when the document has none, and the page that was selected stays so. Throws on values that it cannot read;
// the pages before them stay.
void ReadLayoutDescription(const _bstr_t& layout, IUIController& controller);
