#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>
#include <map>

// The texts of the language that the frame asked for, by key. Any thread.
class CLanguageSupport {
public:
    virtual ~CLanguageSupport() = default;

    virtual bool HasText(const _bstr_t& key) const = 0;
    // All three throw CBaseException and then leave the texts as they were. The language is a decimal LCID. The texts
    // already there stay when keep is set; new ones replace those of the same key.
    virtual void SetLanguageFromFile(const _bstr_t& path, const _bstr_t& language, bool keep) = 0;
    virtual void SetLanguageFromBinaryFile(const _bstr_t& path, bool keep) = 0;
    virtual void SetLanguageFromString(const _bstr_t& xml, const _bstr_t& language, bool keep) = 0;
    // A key without a text gives the missing-text prefix and the key.
    virtual _bstr_t GetText(const _bstr_t& key) const = 0;
    virtual _bstr_t GetErrorTextKey(std::uint16_t errorCode) const = 0;
    virtual _bstr_t GetLanguage() const = 0;
    virtual void Clear() = 0;
    virtual void SetMissingTextPrefix(const _bstr_t& prefix) = 0;
    virtual void AddText(const _bstr_t& key, const _bstr_t& text) = 0;
};

class CLanguageSupportImpl final : public CLanguageSupport {
public:
    bool HasText(const _bstr_t& key) const override;
    void SetLanguageFromFile(const _bstr_t& path, const _bstr_t& language, bool keep) override;
    void SetLanguageFromBinaryFile(const _bstr_t& path, bool keep) override;
    void SetLanguageFromString(const _bstr_t& xml, const _bstr_t& language, bool keep) override;
    _bstr_t GetText(const _bstr_t& key) const override;
    _bstr_t GetErrorTextKey(std::uint16_t errorCode) const override;
    _bstr_t GetLanguage() const override;
    void Clear() override;
    void SetMissingTextPrefix(const _bstr_t& prefix) override;
    void AddText(const _bstr_t& key, const _bstr_t& text) override;

private:
    using Texts = std::map<_bstr_t, _bstr_t>;

    void Take(Texts texts, const _bstr_t& path, const _bstr_t& language, bool keep);

    _bstr_t m_loadedFile;
    _bstr_t m_language;
    Texts m_texts;
    mutable Platform::CriticalSection m_lock; // guards all members
    _bstr_t m_missingTextPrefix = u"##";
};

// The process has one.
CLanguageSupport& GetLanguageSupport();
_bstr_t GetLanguageText(const _bstr_t& key);
