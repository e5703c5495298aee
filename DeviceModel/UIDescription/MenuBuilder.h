#pragma once

#include "DeviceModel/UIDescription/MenuItem.h"
#include "DeviceModel/UIDescription/UIServiceBase.h"

#include <map>
#include <memory>
#include <utility>
#include <vector>

class CPrimitiveParameter;

// The menu trees of all controls.
struct CMenuTrees {
    struct SRootItem {
        _bstr_t progId;
        bool hide;
        std::unique_ptr<CMenuItemBase> item;
    };

    std::vector<SRootItem> rootItems;
    std::map<std::int32_t, CMenuItemBase*> items; // those that were added with an identifier
    std::vector<std::pair<std::uint32_t, _bstr_t>> names;
};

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
    virtual const CMenuItemBase* FindMenuItem(std::int32_t identifier) const = 0;
    virtual const CMenuItemBase* FindMenuItemByName(
        std::uint32_t userMask, const _bstr_t& progId, const _bstr_t& name) const = 0;
    virtual CPrimitiveParameter* GetPrimitiveParameter(std::uint32_t dataSource, std::uint32_t parameterId) const = 0;
    virtual void AddImage(const _bstr_t& path) = 0;
    virtual void AddNewColumn() = 0;
    virtual void AddNewRow() = 0;
    virtual void SetVerticalDivider(bool hasDivider) = 0;
    // Device models of one type have the same menus: the first builds them and hands them out, the others take them
    // over in place of their own. They are complete then, for the first as well.
    virtual std::shared_ptr<const CMenuTrees> ShareMenus() = 0;
    virtual void UseMenus(std::shared_ptr<const CMenuTrees> menus) = 0;
};

// Takes its layouts from the menu trees that were built with it.
class CMenuBuilder final : public CUIServiceBase, public IMenuBuilder {
public:
    using CUIServiceBase::CUIServiceBase;

    void CreateRootItem(const _bstr_t& progId, bool hide) override;
    void AddParameterControl(
        std::uint32_t parameterId, bool isVisible, bool isReadOnly, bool autoSize, std::int32_t helpContextId) override;
    void AddCustomDialogControl(std::uint32_t dialogId) override;
    void AddFloatBarControl(std::uint32_t parameterId, bool isHorizontal, bool isVisible) override;
    void AddLabelButtonControl(const _bstr_t& methodName, bool isVisible) override;
    void AddCaptionControl(const _bstr_t& text, bool isVisible) override;
    void AddStaticTextControl(const _bstr_t& text, bool isVisible) override;
    void AddCollectionMemberControl(
        std::uint32_t collectionId, const std::vector<IndexReference>& path, bool isVisible, bool isReadOnly) override;
    void AddUserLevels(std::uint32_t mask) override { Current().AddUserLevels(mask); }
    void AddMenuItem(std::int32_t identifier, const _bstr_t& name, const _bstr_t& label, bool isVisible,
        std::int32_t helpContextId) override;
    void BeginSubMenu(const _bstr_t& label, const _bstr_t& name, bool isVisible) override;
    void EndSubMenu() override;
    const CMenuItemBase* FindMenuItem(std::int32_t identifier) const override;
    const CMenuItemBase* FindMenuItemByName(
        std::uint32_t userMask, const _bstr_t& progId, const _bstr_t& name) const override;
    CPrimitiveParameter* GetPrimitiveParameter(std::uint32_t dataSource, std::uint32_t parameterId) const override;
    void AddImage(const _bstr_t& path) override;
    void AddNewColumn() override;
    void AddNewRow() override;
    void SetVerticalDivider(bool hasDivider) override;
    std::shared_ptr<const CMenuTrees> ShareMenus() override;
    void UseMenus(std::shared_ptr<const CMenuTrees> menus) override;

    _bstr_t GetLayoutDescription(const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource) override;
    _bstr_t GetLayoutDescription(
        const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource, std::int32_t viewId) override;

private:
    class Layout;

    CMenuItemBase& Current() const;
    void BeginItem(std::int32_t identifier, const _bstr_t& name, const _bstr_t& label, bool isVisible);
    void AddName(std::uint32_t identifier, const _bstr_t& name);
    const CMenuTrees::SRootItem* FindRootItem(const _bstr_t& progId) const;

    std::shared_ptr<CMenuTrees> m_own = std::make_shared<CMenuTrees>(); // null once others may hold it
    std::shared_ptr<const CMenuTrees> m_menus = m_own;
    CMenuItemBase* m_current = nullptr;
    std::int32_t m_latestSubMenuId = 1000000;
};
