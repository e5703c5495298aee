#pragma once

#include "UIFramework/Control/FieldInterfaces.h"

// Builds the field that an element of a layout describes, on the page. Null for what is no field, and for a picture
// that cannot be read.
std::unique_ptr<IFdtControl> CreateFdtControl(
    const IXMLDOMNodePtr& description, CApplicationViewBase& view, IUIController& controller);
