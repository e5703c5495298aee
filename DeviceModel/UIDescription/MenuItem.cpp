/*
 * Extends trees of menu items and searches them by recursion, each item owning its children and
 * pointing back to its parent.
 */
#include "DeviceModel/UIDescription/MenuItem.h"

#include <algorithm>

CMenuItemBase& CMenuItemBase::AddChild(std::int32_t identifier, const _bstr_t& label, bool isVisible)
{
    return *m_children.emplace_back(std::make_unique<CMenuItemBase>(identifier, this, label, isVisible));
}

const CMenuItemBase* CMenuItemBase::Find(std::uint32_t userMask, std::int32_t identifier) const
{
    if (m_identifier == identifier && IsOpenTo(userMask))
        return this;
    // An item closed to the user does not end the search; those below it are still tried.
    for (const auto& child : m_children)
        if (const CMenuItemBase* found = child->Find(userMask, identifier))
            return found;
    return nullptr;
}

void CMenuItemBase::InheritUserLevels(std::uint32_t mask)
{
    // 0 means that the item named no users.
    if (m_userLevels == 0)
        m_userLevels = mask;
    for (const auto& child : m_children)
        child->InheritUserLevels(mask);
}

const CViewElement* CMenuItemBase::FindElement(std::uint32_t identifier) const
{
    const auto found = std::ranges::find(m_elements, identifier, &CViewElement::identifier);
    return found != m_elements.end() ? &*found : nullptr;
}
