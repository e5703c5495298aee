/*
 * Grows trees of menu items while the device model is set up, and turns them into layout
 * descriptions in XML. Building works on one current item: a new item is hung below it and takes
 * its place, EndSubMenu steps back to the parent, and controls go to whichever item is current.
 * ShareMenus ends the building by dropping the writable pointer to the trees, while lookups and
 * layouts go on reading through m_menus. One GetLayoutDescription writes the navigation entries
 * that a user may see, the other the view of a single item.
 */
#include "DeviceModel/UIDescription/MenuBuilder.h"

#include "DTM/Documents/FdtElements.h"
#include "DTM/Documents/Translator.h"
#include "DTM/Documents/UserInfo.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/UIDescription/MenuViewWriter.h"

#include <algorithm>
#include <array>

namespace {

// The identifier of every root, by which WriteEntries recognises the first level below it.
// Submenus are numbered from 1000001 on and so stay clear of it.
constexpr std::int32_t RootItemId = 999999;

// Every layout begins with a view 0 that is empty.
constexpr const OLECHAR* Template = u"<UILayoutDescription><NavigationArea/><ApplicationArea enableIconTooltip='1'>\t"
                                    u"<GenericView viewId='0' layoutManager='SingleColumnLayout'/></ApplicationArea>"
                                    u"</UILayoutDescription>";
// An item with this identifier opens only the empty view of the template, so its entry is worth
// writing only for the entries below it.
constexpr std::int32_t EmptyViewId = 0;

// The level picks one bit and the two roles add theirs: a level of 2 for an administrator gives
// 0x04 | 0x20 = 0x24. A level outside the table gives no bit, and a mask of 0 opens no item.
std::uint32_t GetUserMask(const CUserInfo& userInfo)
{
    constexpr std::array<std::uint32_t, 4> Levels
        = { UserObserver, UserOperator, UserMaintenance, UserPlanningEngineer };
    const auto level = static_cast<std::size_t>(userInfo.GetUserLevel());
    std::uint32_t mask = level < Levels.size() ? Levels[level] : 0;
    // The frame may have said nothing of these.
    IgnoreFailureOf([&] {
        // The mask lives outside the lambda, so a failure here loses neither the bit of the level
        // nor one set before it, but it does skip the question that follows.
        if (userInfo.IsAdministrator())
            mask |= UserAdministrator;
        if (userInfo.IsOEMService())
            mask |= UserOEMService;
    });
    return mask;
}

// Goes depth first. An item that is hidden or closed to the user takes everything below it along,
// even children that are open themselves.
void WriteEntries(const IXMLDOMElementPtr& parent, const CMenuItemBase& item, std::uint32_t userMask)
{
    for (const auto& child : item.GetChildren()) {
        if (!child->IsVisible() || !child->IsOpenTo(userMask))
            continue;
        const IXMLDOMElementPtr entry = parent->ownerDocument()->createElement(u"Entry");
        SetAttributes(entry,
            { { u"label", child->GetLabel() },
                { u"assignedApplicationViewId", CConversions::ToString(static_cast<std::uint32_t>(child->GetId())) } });
        if (item.GetId() == RootItemId)
            SetAttributes(entry, { { u"tag", u"RootItem" } });
        // The children come first, because the test below needs to know whether any of them was
        // written. An entry for view 0 without children is dropped; one with a view of its own
        // stays.
        WriteEntries(entry, *child, userMask);
        if (entry->hasChildNodes() || child->GetId() != EmptyViewId)
            parent->appendChild(entry);
    }
}

}

// Throws before the first root, after a root has itself been closed, and once the menus are
// shared. The Add functions rely on this instead of testing m_own.
CMenuItemBase& CMenuBuilder::Current() const
{
    if (m_current == nullptr)
        throw CBaseException(HERE, ErrorCode::NotInitialized, u"No menu has been begun.");
    return *m_current;
}

// Makes the new root current whether or not the tree before it was closed. The item is held by
// pointer, so m_current stays valid when the vector of roots grows.
void CMenuBuilder::CreateRootItem(const _bstr_t& progId, bool hide)
{
    if (m_own == nullptr)
        throw CBaseException(HERE, ErrorCode::NotSupported, u"The menus are complete.");
    auto item = std::make_unique<CMenuItemBase>(RootItemId, nullptr, _bstr_t(), true);
    // Items that name no users get this mask from the root when their branch is closed.
    item->AddUserLevels(EveryUser);
    m_current = m_own->rootItems.emplace_back(progId, hide, std::move(item)).item.get();
}

// Current() throws before anything is recorded. The name is kept with the trees as well, so that
// UseMenus can repeat it for another device model.
void CMenuBuilder::BeginItem(std::int32_t identifier, const _bstr_t& name, const _bstr_t& label, bool isVisible)
{
    m_current = &Current().AddChild(identifier, label, isVisible);
    m_own->names.emplace_back(identifier, name);
    AddName(static_cast<std::uint32_t>(identifier), name);
}

// The first name of an identifier wins; later ones are ignored.
void CMenuBuilder::AddName(std::uint32_t identifier, const _bstr_t& name)
{
    INameLookup& names = GetEnvironment().commonServices.GetLookupService();
    if (!names.HasID(identifier))
        names.AddNameForID(identifier, name);
}

// With both pointers null, CreateRootItem and everything that needs a current item throw from now
// on. A second call hands out the same trees.
std::shared_ptr<const CMenuTrees> CMenuBuilder::ShareMenus()
{
    m_current = nullptr;
    m_own = nullptr;
    return m_menus;
}

void CMenuBuilder::UseMenus(std::shared_ptr<const CMenuTrees> menus)
{
    // Ends the building here too, so nothing can be added to trees that belong to others. The
    // menus must not be null, as their names are read below.
    ShareMenus();
    m_menus = std::move(menus);
    for (const auto& [identifier, name] : m_menus->names)
        AddName(identifier, name);
}

void CMenuBuilder::AddMenuItem(
    std::int32_t identifier, const _bstr_t& name, const _bstr_t& label, bool isVisible, std::int32_t helpContextId)
{
    BeginItem(identifier, name, label, isVisible);
    m_current->SetHelpContextId(helpContextId);
    // With a repeated identifier the later item replaces the earlier one in this map, while both
    // stay in the tree.
    m_own->items[identifier] = m_current;
}

// The first submenu gets 1000001 and, without a name, is called "MenuItem1000001". Submenus are
// not entered in the map, so FindMenuItem does not know them.
void CMenuBuilder::BeginSubMenu(const _bstr_t& label, const _bstr_t& name, bool isVisible)
{
    ++m_latestSubMenuId;
    BeginItem(m_latestSubMenuId, name.empty() ? u"MenuItem" + CConversions::ToString(m_latestSubMenuId) : name, label,
        isVisible);
}

void CMenuBuilder::EndSubMenu()
{
    CMenuItemBase& closed = Current();
    m_current = closed.GetParent();
    // True only for an item directly below the root. Its whole branch is complete by now, so those
    // items in it that still name no users can take the root's.
    if (m_current != nullptr && m_current->GetParent() == nullptr)
        closed.InheritUserLevels(m_current->GetUserLevels());
}

// The identifier is not checked here. It is looked up when the view is written, and an unknown one
// then gives no control.
void CMenuBuilder::AddParameterControl(
    std::uint32_t parameterId, bool isVisible, bool isReadOnly, bool autoSize, std::int32_t helpContextId)
{
    Current().AddElement({ .kind = EViewElement::Parameter,
        .identifier = parameterId,
        .isVisible = isVisible,
        .isReadOnly = isReadOnly,
        .autoSize = autoSize,
        .helpContextId = helpContextId });
}

void CMenuBuilder::AddCustomDialogControl(std::uint32_t dialogId)
{
    Current().AddElement({ .kind = EViewElement::CustomDialog, .identifier = dialogId });
}

void CMenuBuilder::AddFloatBarControl(std::uint32_t parameterId, bool isHorizontal, bool isVisible)
{
    Current().AddElement({ .kind = EViewElement::FloatBar,
        .identifier = parameterId,
        .isVisible = isVisible,
        .isHorizontal = isHorizontal });
}

// The method is looked up when the view is written; an unknown name throws there and costs the
// whole view, not just the button.
void CMenuBuilder::AddLabelButtonControl(const _bstr_t& methodName, bool isVisible)
{
    Current().AddElement({ .kind = EViewElement::MethodButton, .text = methodName, .isVisible = isVisible });
}

void CMenuBuilder::AddCaptionControl(const _bstr_t& text, bool isVisible)
{
    Current().AddElement({ .kind = EViewElement::Caption, .text = text, .isVisible = isVisible });
}

void CMenuBuilder::AddStaticTextControl(const _bstr_t& text, bool isVisible)
{
    Current().AddElement({ .kind = EViewElement::StaticText, .text = text, .isVisible = isVisible });
}

void CMenuBuilder::AddCollectionMemberControl(
    std::uint32_t collectionId, const std::vector<IndexReference>& path, bool isVisible, bool isReadOnly)
{
    Current().AddElement({ .kind = EViewElement::CollectionMember,
        .identifier = collectionId,
        .path = path,
        .isVisible = isVisible,
        .isReadOnly = isReadOnly });
}

void CMenuBuilder::AddImage(const _bstr_t& path)
{
    Current().AddElement({ .kind = EViewElement::Image, .text = path });
}

// The marker only moves the place of what follows, but the flag turns the whole view, including
// controls added earlier, into one of two columns.
void CMenuBuilder::AddNewColumn()
{
    Current().AddElement({ .kind = EViewElement::NewColumn });
    Current().SetTwoColumn(true);
}

void CMenuBuilder::AddNewRow()
{
    Current().AddElement({ .kind = EViewElement::NewRow });
    Current().SetTwoColumn(true);
}

// Even without a divider the view becomes one of two columns, since the setting is written for
// those only.
void CMenuBuilder::SetVerticalDivider(bool hasDivider)
{
    Current().SetVerticalDivider(hasDivider);
    Current().SetTwoColumn(true);
}

const CMenuItemBase* CMenuBuilder::FindMenuItem(std::int32_t identifier) const
{
    const auto found = m_menus->items.find(identifier);
    return found != m_menus->items.end() ? found->second : nullptr;
}

// The result points into the vector of roots and does not outlast another CreateRootItem.
const CMenuTrees::SRootItem* CMenuBuilder::FindRootItem(const _bstr_t& progId) const
{
    const auto found = std::ranges::find(m_menus->rootItems, progId, &CMenuTrees::SRootItem::progId);
    return found != m_menus->rootItems.end() ? &*found : nullptr;
}

const CMenuItemBase* CMenuBuilder::FindMenuItemByName(
    std::uint32_t userMask, const _bstr_t& progId, const _bstr_t& name) const
{
    const CMenuTrees::SRootItem* root = FindRootItem(progId);
    const INameLookup& names = GetEnvironment().commonServices.GetLookupService();
    if (root == nullptr || !names.HasName(name))
        return nullptr;
    return root->item->Find(userMask, static_cast<std::int32_t>(names.GetIDForName(name)));
}

CPrimitiveParameter* CMenuBuilder::GetPrimitiveParameter(std::uint32_t dataSource, std::uint32_t parameterId) const
{
    return FindPrimitiveParameter(dataSource, parameterId);
}

// One answer in the making, begun from the template. Finish comes last, because it translates the
// labels that are in the document at that moment.
class CMenuBuilder::Layout {
public:
    explicit Layout(const CMenuTrees::SRootItem& root)
        : m_document(GetXMLLoader().LoadFromString(Template, false, GetNullNamespaceManager()))
    {
        SetAttributes(m_document->documentElement(), { { u"progId", root.progId } });
        SetAttributes(GetArea(u"NavigationArea"), { { u"hide", CConversions::ToString(root.hide) } });
    }

    IXMLDOMElementPtr GetArea(const OLECHAR* name) const { return m_document->selectSingleNode(_bstr_t(u"//") + name); }
    _bstr_t Finish() const
    {
        CTranslator::TranslateAttributeValues(m_document);
        return m_document->xml();
    }

private:
    IXMLDOMDocument2Ptr m_document;
};

_bstr_t CMenuBuilder::GetLayoutDescription(const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource)
{
    GetEnvironment().parameters.GetVirtualMemory(dataSource); // one that does not exist is thrown
    const CMenuTrees::SRootItem* root = FindRootItem(progId);
    if (root == nullptr)
        return Template;
    const Layout layout(*root);
    WriteEntries(layout.GetArea(u"NavigationArea"), *root->item, GetUserMask(userInfo));
    return layout.Finish();
}

// The view is that of the item with this identifier. Find asks for the user's levels but not for
// visibility, so a hidden item can still be opened.
_bstr_t CMenuBuilder::GetLayoutDescription(
    const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource, std::int32_t viewId)
{
    const IVirtualMemory& store = GetEnvironment().parameters.GetVirtualMemory(dataSource);
    const CMenuTrees::SRootItem* root = FindRootItem(progId);
    const CMenuItemBase* item = root != nullptr ? root->item->Find(GetUserMask(userInfo), viewId) : nullptr;
    // Replaced only after Finish, so a failure on the way returns the template and not a
    // half-written view.
    _bstr_t result = Template;
    if (item == nullptr)
        return result;
    LogFailureOf(u"Error in GetLayoutDescription()", HERE, [&] {
        const Layout layout(*root);
        CMenuViewWriter(GetEnvironment(), store, GetBrandingManager()).Write(layout.GetArea(u"ApplicationArea"), *item);
        result = layout.Finish();
    });
    return result;
}
