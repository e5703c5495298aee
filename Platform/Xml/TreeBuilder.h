#pragma once

#include "Platform/Xml/Tree.h"
#include "Platform/Xml/Validator.h"

#include <array>
#include <cstring>
#include <exception>
#include <optional>
#include <string>
#include <string_view>

namespace Platform::Xml {

// Documents repeat their names and short values, so the last ones are kept at hand by a simple key.
template <class Value> class RecentTexts {
public:
    template <class Make> const Value& Get(std::string_view text, Make make)
    {
        const std::size_t key = GetKey(text);
        Entry* entry = nullptr;
        for (std::size_t i = 0; i < 4; ++i) {
            entry = &m_entries[(key + i) % m_entries.size()];
            if (!entry->isSet)
                break;
            if (entry->text == text)
                return entry->value;
        }
        entry->value = make(text);
        entry->text = text;
        entry->isSet = true;
        return entry->value;
    }

private:
    struct Entry {
        std::string text;
        Value value {};
        bool isSet = false;
    };

    static std::size_t GetKey(std::string_view text)
    {
        std::uint64_t start = 0;
        std::uint64_t end = 0;
        if (text.size() >= sizeof(start)) {
            std::memcpy(&start, text.data(), sizeof(start));
            std::memcpy(&end, text.data() + text.size() - sizeof(end), sizeof(end));
        } else {
            for (const char character : text)
                start = start << 8 | static_cast<unsigned char>(character);
        }
        return ((start * 31 + end + text.size()) * 0x9E3779B97F4A7C15) >> (64 - KeyBits);
    }

    static constexpr int KeyBits = 7;
    std::array<Entry, std::size_t(1) << KeyBits> m_entries;
};

// Makes a document's tree of what a parser reports, in UTF-8, and checks it as the document's settings ask.
class TreeBuilder {
public:
    explicit TreeBuilder(Document& document);

    // For parsers written in C: an exception waits in here until the parser has returned. False when it must stop.
    template <class Action> bool Run(Action action) noexcept
    {
        try {
            action(*this);
        } catch (...) {
            m_exception = std::current_exception();
        }
        return !IsStopped();
    }
    bool IsStopped() const { return m_exception != nullptr || !m_refusal.empty(); }
    void RethrowException() const;
    const _bstr_t& GetRefusal() const { return m_refusal; }
    bool HasAsciiNames() const { return m_hasAsciiNames; }

    // Names and values take turns, with null at the end.
    void StartElement(const char* name, const char* const* attributes);
    void EndElement();
    void AddText(std::string_view text) { m_text += text; }
    void AddComment(std::string_view text);
    void AddInstruction(const char* target, std::string_view text);
    // Below 0 when it doesn't say whether the document stands alone.
    void SetDeclaration(std::string_view version, int standalone);
    void RefuseDocumentType();

private:
    // Goes on when there is no problem.
    void Check(const _bstr_t& problem);
    void AddLeaf(EXmlNodeType type, const Name* name, std::string_view text);
    void FinishText();
    const Name* GetName(const char* name);
    _bstr_t GetValue(std::string_view text);

    Document& m_document;
    Node* m_parent;
    int m_depth = 0;
    bool m_hasAsciiNames = true;
    std::string m_text;
    _bstr_t m_refusal;
    std::exception_ptr m_exception;
    std::optional<Validator> m_validator;
    RecentTexts<const Name*> m_names;
    RecentTexts<_bstr_t> m_values;
};

}
