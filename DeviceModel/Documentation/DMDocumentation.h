#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <vector>

// A list of parameters to print, under a name.
struct CDocumentSection {
    std::int32_t sectionId = 0;
    _bstr_t name;
    std::vector<std::uint32_t> parameterIds; // one may be listed more than once
};

// What the printed documentation of one function holds, section by section.
class CDMDocumentation {
public:
    static constexpr std::int32_t RootSectionId = 0;

    // With an empty root section.
    CDMDocumentation(const _bstr_t& title, const _bstr_t& rootSectionName);

    const _bstr_t& GetTitle() const { return m_title; }
    // In the order of their adding.
    std::vector<CDocumentSection>& GetSections() { return m_sections; }
    CDocumentSection* FindSection(std::int32_t sectionId);
    // False when the identifier is taken.
    bool AddSection(std::int32_t sectionId, const _bstr_t& name);
    bool RemoveSection(std::int32_t sectionId);
    // Does nothing once the root section was removed.
    void SetRootSectionName(const _bstr_t& name);

private:
    _bstr_t m_title;
    std::vector<CDocumentSection> m_sections;
};
