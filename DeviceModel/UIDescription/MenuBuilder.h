#pragma once

#include "DeviceModel/Parameters/Types/ParameterReference.h"
#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <vector>

class CPrimitiveParameter;
class IMenuItem;

// Builds the menu trees of the user-interface controls: a tree begins with CreateRootItem, every item that is begun
// needs its EndSubMenu, and what is added goes to the item begun last. While the device model is set up, on one thread.
class IMenuBuilder {
public:
    virtual ~IMenuBuilder() = default;

    virtual void CreateRootItem(const _bstr_t& progId, bool hide) = 0;
    virtual void AddParameterControl(
        std::uint32_t parameterId, bool isVisible, bool isReadOnly, bool autoSize, std::int32_t helpContextId)
        = 0;
    virtual void AddCustomDialogControl(std::uint32_t dialogId) = 0;
    virtual void AddFloatBarControl(std::uint32_t parameterId, bool isHorizontal, bool isVisible) = 0;
    virtual void AddLabelButtonControl(const _bstr_t& methodName, bool isVisible) = 0;
    virtual void AddCaptionControl(const _bstr_t& text, bool isVisible) = 0;
    virtual void AddStaticTextControl(const _bstr_t& text, bool isVisible) = 0;
    virtual void AddCollectionMemberControl(
        std::uint32_t collectionId, const std::vector<IndexReference>& path, bool isVisible, bool isReadOnly)
        = 0;
    virtual void AddUserLevels(std::uint32_t mask) = 0;
    // A help context of -1 is none.
    virtual void AddMenuItem(
        std::int32_t identifier, const _bstr_t& name, const _bstr_t& label, bool isVisible, std::int32_t helpContextId)
        = 0;
    virtual void BeginSubMenu(const _bstr_t& label, const _bstr_t& name, bool isVisible) = 0;
    virtual void EndSubMenu() = 0;
    // These three give null when there is none.
    virtual IMenuItem* FindMenuItem(std::int32_t identifier) const = 0;
    virtual IMenuItem* FindMenuItemByName(std::uint32_t userMask, const _bstr_t& progId, const _bstr_t& name) const = 0;
    virtual CPrimitiveParameter* GetPrimitiveParameter(std::int32_t storeId, std::uint32_t parameterId) const = 0;
    virtual void AddImage(const _bstr_t& path) = 0;
    virtual void AddNewColumn() = 0;
    virtual void AddNewRow() = 0;
    virtual void SetVerticalDivider(bool hasDivider) = 0;
};
