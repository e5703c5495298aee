#pragma once

#include <QString>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

// One entry of a list to choose from.
struct CChoice {
    QString caption; // what the user reads
    QString tag; // the value that it stands for
    std::int32_t value = 0;
    bool isPlaceholder = false; // stands for "none chosen"
};

// The entries in their order, and which of them is selected.
class CChoiceCollection {
public:
    std::size_t GetCount() const { return m_entries.size(); }
    const std::vector<CChoice>& GetEntries() const { return m_entries; }
    void Append(CChoice entry) { m_entries.push_back(std::move(entry)); }
    void Clear() { m_entries.clear(); }

    // The placeholder for an index outside.
    const CChoice& GetItem(std::int32_t index) const
    {
        static const CChoice placeholder { .caption = {}, .tag = {}, .value = 0, .isPlaceholder = true };
        return index >= 0 && std::size_t(index) < m_entries.size() ? m_entries[std::size_t(index)] : placeholder;
    }

    // Selects the first entry with exactly this tag, or none. Answers its index or -1.
    std::int32_t SelectByTag(const QString& tag)
    {
        m_selected = -1;
        for (std::size_t index = 0; index < m_entries.size() && m_selected < 0; ++index) {
            if (m_entries[index].tag == tag)
                m_selected = std::int32_t(index);
        }
        return m_selected;
    }
    const CChoice& GetSelected() const { return GetItem(m_selected); }

    // Whether the user would see the same list: captions and tags count.
    bool Equals(const CChoiceCollection& other) const
    {
        return std::equal(m_entries.begin(), m_entries.end(), other.m_entries.begin(), other.m_entries.end(),
            [](const CChoice& left, const CChoice& right) {
                return left.tag == right.tag && left.caption == right.caption;
            });
    }

private:
    std::vector<CChoice> m_entries;
    std::int32_t m_selected = -1;
};

// One meaning of a value's bits; usually of a single bit.
struct CBitEnumerator {
    QString label;
    QString tooltip;
    std::uint32_t mask = 0;
    QString status = {}; // what it means when it is set: "ok", "warning" or "error"
};
