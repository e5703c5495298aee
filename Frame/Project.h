#pragma once

#include "Platform/Com/Stream.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <filesystem>
#include <optional>
#include <vector>

// The devices of the frame's project, each with its DTM's name and data set, in one file.
class CProject {
public:
    // A missing file is an empty project; throws std::runtime_error when it cannot be read or is no project.
    explicit CProject(const _bstr_t& path);

    std::vector<_bstr_t> GetSystemTags() const;
    // Empty, or null, for a device that the project does not have; the name also where the file lacks it. A damaged
    // data set is one that every DTM refuses.
    _bstr_t GetProgId(const _bstr_t& systemTag) const;
    ComPtr<IStream> GetDataSet(const _bstr_t& systemTag) const;
    // Returns when the file is written; throws std::runtime_error, and the old file stays, when it cannot be, or when
    // somebody else has changed it.
    void Store(const _bstr_t& systemTag, const _bstr_t& progId, const ComPtr<IStream>& dataSet);
    // When somebody else has changed the file, if so. Once the user has given that change up, Store writes over it.
    std::optional<std::filesystem::file_time_type> FindOtherChange() const;
    void GiveUpOtherChange(std::filesystem::file_time_type time) { m_fileTime = time; }
    // The same two steps: only the second one needs the disk, and may write a copy elsewhere.
    void Put(const _bstr_t& systemTag, const _bstr_t& progId, const ComPtr<IStream>& dataSet);
    void WriteTo(const std::filesystem::path& path);

private:
    IXMLDOMElementPtr Find(const _bstr_t& systemTag) const;

    const _bstr_t m_path;
    const IXMLDOMDocument2Ptr m_document;
    std::filesystem::file_time_type m_fileTime; // when it was read or written here
};
