#include "DeviceModel/Documentation/DMDocumentation.h"

#include <algorithm>

CDMDocumentation::CDMDocumentation(const _bstr_t& title, const _bstr_t& rootSectionName)
    : m_title(title)
{
    AddSection(RootSectionId, rootSectionName);
}

CDocumentSection* CDMDocumentation::FindSection(std::int32_t sectionId)
{
    const auto found = std::ranges::find(m_sections, sectionId, &CDocumentSection::sectionId);
    return found != m_sections.end() ? &*found : nullptr;
}

bool CDMDocumentation::AddSection(std::int32_t sectionId, const _bstr_t& name)
{
    if (FindSection(sectionId) != nullptr)
        return false;
    m_sections.push_back({ sectionId, name, {} });
    return true;
}

bool CDMDocumentation::RemoveSection(std::int32_t sectionId)
{
    return std::erase_if(m_sections, [&](const CDocumentSection& section) { return section.sectionId == sectionId; })
        > 0;
}

void CDMDocumentation::SetRootSectionName(const _bstr_t& name)
{
    if (CDocumentSection* root = FindSection(RootSectionId))
        root->name = name;
}
