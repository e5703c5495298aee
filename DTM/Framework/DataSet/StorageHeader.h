#pragma once

#include "DTM/Foundation/Streams/StreamWrapper.h"

#include <cstdint>

// How a data set begins. One of version 0 has no header.
class CStorageHeader {
public:
    static constexpr std::int32_t CurrentVersion = 4;

    void WriteToStream(CStreamWrapper& stream);
    // Leaves the stream where it was when no header stands there.
    void ReadFromStream(CStreamWrapper& stream);

    std::int32_t GetVersion() const { return m_version; }
    // Of the registered objects that the data set holds; means nothing in version 0.
    std::int32_t GetCount() const { return m_count; }
    void SetCount(std::int32_t count) { m_count = count; }

private:
    std::int32_t m_version = CurrentVersion;
    std::int32_t m_count = 0;
};
