#pragma once

#include "Platform/Com/Stream.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Text/Variant.h"

#include <cstdint>

// Values on the data-set stream, little-endian. Without a stream everything throws 528; a failing stream, or one that
// ends too early, 522.
class CStreamWrapper {
public:
    explicit CStreamWrapper(const ComPtr<IStream>& stream);
    virtual ~CStreamWrapper() = default;

    void StoreSeekPointer();
    void RestoreSeekPointer();
    std::uint32_t ReadDWORD();
    void WriteDWORD(std::uint32_t value);
    // Both throw the standard exceptions of CStringUtilities.
    _bstr_t ReadString();
    void WriteString(const _bstr_t& text);
    // No object is ever made from what a stream says: an object in it reads as an empty one.
    _variant_t ReadVariant();
    void WriteVariant(const VARIANT& value);
    // A stream that stands at its end is read from its start.
    void FindInitialReadPosition();

    static ComPtr<IStream> CreateMemoryStream();

private:
    ComPtr<IStream> m_stream;
    std::uint64_t m_storedPosition = 0;
};

// Leaves the stream at its end.
std::uint32_t GetStreamSize(const ComPtr<IStream>& stream);
