#pragma once

#include "DeviceModel/Profibus/Gsd/GsdFile.h"

// Answers questions about the device's GSD file. Keys are compared exactly.
class CGsdExtractor {
public:
    // False when the file cannot be read whole; the values up to there are kept.
    bool Load(const _bstr_t& path);
    bool IsLoaded() const { return m_file != nullptr && m_file->isComplete; }

    // Empty or 0 for a key that the file lacks.
    _bstr_t GetStringValue(const _bstr_t& key) const;
    std::int32_t GetNumericValue(const _bstr_t& key) const;
    _bstr_t GetUserPrmDataValue(const _bstr_t& key) const;
    bool HasStringValue(const _bstr_t& key) const { return GetFile().texts.contains(key); }
    // Also true for the common keywords, which have defaults after a load.
    bool HasNumericValue(const _bstr_t& key) const { return GetFile().numbers.contains(key); }
    bool HasUserPrmDataValue(const _bstr_t& key) const { return GetFile().userParameterData.contains(key); }

    const CProfibusModules& GetModules() const { return GetFile().modules; }
    const CProfibusModuleSlots& GetSlots() const { return GetFile().slots; }

private:
    const CGsdFile& GetFile() const;

    std::shared_ptr<const CGsdFile> m_file;
};
