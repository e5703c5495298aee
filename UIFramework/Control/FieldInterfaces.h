#pragma once

#include "Platform/Xml/Dom.h"
#include "UIFramework/Control/LayoutItem.h"

#include <QString>

#include <cstdint>
#include <memory>

class CApplicationViewBase;
class IUIController;

// The highest of its fields is the state of a page.
enum class EDataState : std::int32_t { Normal = 0, Modified = 1, Refreshing = 2, NotAvailable = 3, Error = 4 };

// A field of a page that a layout of the DTM describes, bound to its data by a tag. Its widgets stand on the page; it
// owns them.
class IFdtControl : public ILayoutItem {
public:
    virtual std::int32_t GetControlId() const = 0;
    virtual const QString& GetTag() const = 0;
    virtual void SetLabel(const QString& label) = 0;
    // Its ControlData element. The attributes that are absent have their defaults.
    virtual void UpdateFromControlData(const IXMLDOMNodePtr& controlData) = 0;
    virtual EDataState GetDataState() const = 0;
    // Looks again whether it may be edited.
    virtual void ApplyEditability() = 0;
};

// Checks what the user entered.
class IValidator {
public:
    virtual ~IValidator() = default;

    virtual bool Validate(const QString& text) = 0;
    virtual const QString& GetErrorText() const = 0; // of the last check; empty after a success
};
