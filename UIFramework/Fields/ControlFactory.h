#pragma once

#include "UIFramework/Fields/FieldInterfaces.h"

// Builds the field that an element of a layout describes, on the page. Null for what is no field, and for a picture
// that cannot be read. What the framework does not know is asked of the control's own factory.
std::unique_ptr<IFdtControl> CreateFdtControl(
    const IXMLDOMNodePtr& description, CApplicationViewBase& view, IUIController& controller);
