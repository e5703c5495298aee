#pragma once

#include "DeviceModel/Parameters/Types/ParameterReference.h"
#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <memory>
#include <vector>

// What an entry of a view shows, or where the next ones go.
enum class EViewElement : std::int32_t {
    Parameter = 1,
    MethodButton,
    Caption,
    StaticText,
    CollectionMember,
    Image,
    FloatBar,
    NewColumn,
    NewRow,
    CustomDialog
};

struct CViewElement {
    EViewElement kind = EViewElement::Parameter;
    std::uint32_t identifier = 0; // of the parameter, the collection or the dialog
    _bstr_t text = {}; // method name, caption, text or path of an image
    std::vector<IndexReference> path = {}; // from the collection to its member
    bool isVisible = true;
    bool isReadOnly = false;
    bool isHorizontal = true;
    bool autoSize = false;
    std::int32_t helpContextId = -1; // -1 is none
};

// Who may see an item; combined in a mask.
enum EUserLevel : std::uint32_t {
    UserObserver = 0x01,
    UserOperator = 0x02,
    UserMaintenance = 0x04,
    UserPlanningEngineer = 0x08,
    UserOEMService = 0x10,
    UserAdministrator = 0x20,
    EveryUser = 0x3F
};

// A node of a navigation tree, with the view that it opens. Owns its children.
class CMenuItemBase {
public:
    CMenuItemBase(std::int32_t identifier, CMenuItemBase* parent, const _bstr_t& label, bool isVisible)
        : m_identifier(identifier)
        , m_parent(parent)
        , m_label(label)
        , m_isVisible(isVisible)
    {
    }

    std::int32_t GetId() const { return m_identifier; }
    CMenuItemBase* GetParent() const { return m_parent; } // null at the root
    const _bstr_t& GetLabel() const { return m_label; } // "{key}" is translated
    void SetLabel(const _bstr_t& label) { m_label = label; }
    bool IsVisible() const { return m_isVisible; }
    void SetVisible(bool isVisible) { m_isVisible = isVisible; }
    // An EUserLevel mask.
    std::uint32_t GetUserLevels() const { return m_userLevels; }
    void AddUserLevels(std::uint32_t mask) { m_userLevels |= mask; }
    bool IsOpenTo(std::uint32_t userMask) const { return (m_userLevels & userMask) != 0; }

    CMenuItemBase& AddChild(std::int32_t identifier, const _bstr_t& label, bool isVisible);
    const std::vector<std::unique_ptr<CMenuItemBase>>& GetChildren() const { return m_children; }
    // This item or the first below it with the identifier that is itself open to the user; null without one.
    const CMenuItemBase* Find(std::uint32_t userMask, std::int32_t identifier) const;
    // Opens it, and all below, to these users unless it names its own.
    void InheritUserLevels(std::uint32_t mask);

    void AddElement(CViewElement element) { m_elements.push_back(std::move(element)); }
    const std::vector<CViewElement>& GetElements() const { return m_elements; }
    const CViewElement* FindElement(std::uint32_t identifier) const; // the first one; null without one
    bool IsTwoColumn() const { return m_isTwoColumn; }
    void SetTwoColumn(bool isTwoColumn) { m_isTwoColumn = isTwoColumn; }
    bool HasVerticalDivider() const { return m_hasVerticalDivider; }
    void SetVerticalDivider(bool hasDivider) { m_hasVerticalDivider = hasDivider; }
    std::int32_t GetHelpContextId() const { return m_helpContextId; } // -1 is none
    void SetHelpContextId(std::int32_t helpContextId) { m_helpContextId = helpContextId; }

private:
    std::int32_t m_identifier;
    CMenuItemBase* m_parent;
    _bstr_t m_label;
    std::vector<std::unique_ptr<CMenuItemBase>> m_children;
    std::vector<CViewElement> m_elements;
    std::uint32_t m_userLevels = 0;
    std::int32_t m_helpContextId = -1;
    bool m_isVisible;
    bool m_isTwoColumn = false;
    bool m_hasVerticalDivider = true;
};
