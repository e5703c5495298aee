#pragma once

#include "DTM/Interfaces/DtmInterfaces.h"
#include "Platform/Threads/Waitable.h"

// A text that is stored in the data set. New ones count as modified. Any thread.
class CStringObject final : public IPersistence {
public:
    _bstr_t GetValue() const;
    void SetValue(const _bstr_t& value);

    // Takes the text as it is, or the content of a StringObject element in it.
    void ReadFromXML(const _bstr_t& text) override;
    _bstr_t WriteToXML() override { return GetValue(); }
    bool IsDirty() const override;
    void ResetDirty() override;

private:
    mutable Platform::CriticalSection m_lock; // guards both
    _bstr_t m_value;
    bool m_isModified = true;
};
