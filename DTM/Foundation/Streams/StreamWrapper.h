#pragma once

#include "Platform/Com/Stream.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Text/Variant.h"

#include <cstdint>

// Values on the data-set stream, little-endian. A failing stream, or one that ends too early, throws 522; no stream at
// all 528.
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
    // Objects are not stored: the data set must not choose which class runs. Both throw 522 without a stream too.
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
