#pragma once

#include "DTM/Framework/DtmInterfaces.h"

// A text that is stored in the data set. New ones count as modified.
class CStringObject final : public IPersistence {
public:
    _bstr_t GetValue() const { return m_value; }
    void SetValue(const _bstr_t& value);

    // Takes the text as it is, or the content of a StringObject element in it.
    void ReadFromXML(const _bstr_t& text) override;
    _bstr_t WriteToXML() override { return m_value; }
    bool IsDirty() const override { return m_isModified; }
    void ResetDirty() override { m_isModified = false; }

private:
    _bstr_t m_value;
    bool m_isModified = true;
};
