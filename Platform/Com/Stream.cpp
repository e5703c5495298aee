/*
 * Keeps a stream's bytes in a vector beside a single position and hands them out as an IStream.
 * Read, Write and Seek all work from that position, so whoever wants to read back what was just
 * written has to seek first. Write grows the vector through EnsureSize up to MaximumSize, and Seek
 * holds the position within the same limit. No lock guards this state, so calls from several
 * threads need their order from outside.
 */
#include "Platform/Com/Stream.h"

#include "Platform/Com/ComObject.h"

#include <algorithm>
#include <cstring>
#include <new>
#include <vector>

namespace {

constexpr std::uint64_t MaximumSize = 0x7FFFFFFF;

class MemoryStream final : public ComObject<IStream> {
public:
    MemoryStream(const void* bytes, std::size_t size)
        : m_bytes(static_cast<const std::uint8_t*>(bytes), static_cast<const std::uint8_t*>(bytes) + size)
    {
    }

    HRESULT Read(void* buffer, ULONG size, ULONG* bytesRead) override
    {
        if (bytesRead != nullptr)
            *bytesRead = 0;
        if (buffer == nullptr)
            return E_POINTER;
        // Seek may leave the position beyond the end, so it is capped before the subtraction,
        // which would wrap otherwise. With 10 bytes and position 12, left is 0 and a read of 4
        // answers S_FALSE.
        const std::uint64_t left = m_bytes.size() - std::min<std::uint64_t>(m_position, m_bytes.size());
        const auto count = static_cast<ULONG>(std::min<std::uint64_t>(size, left));
        if (count > 0)
            std::memcpy(buffer, m_bytes.data() + m_position, count);
        m_position += count;
        if (bytesRead != nullptr)
            *bytesRead = count;
        return count == size ? S_OK : S_FALSE;
    }

    HRESULT Write(const void* buffer, ULONG size, ULONG* bytesWritten) override
    {
        if (bytesWritten != nullptr)
            *bytesWritten = 0;
        if (buffer == nullptr)
            return E_POINTER;
        if (size > 0) {
            // The resize fills a gap left by a seek with zeros: 4 bytes written at position 10 of
            // a 6-byte stream make 14, of which 6 to 9 are zero. On failure neither bytes nor
            // position change.
            const HRESULT result = EnsureSize(m_position + size);
            if (FAILED(result))
                return result;
            std::memcpy(m_bytes.data() + m_position, buffer, size);
            m_position += size;
        }
        if (bytesWritten != nullptr)
            *bytesWritten = size;
        return S_OK;
    }

    HRESULT Seek(std::int64_t move, EStreamSeek origin, std::uint64_t* newPosition) override
    {
        std::int64_t start = 0;
        if (origin == EStreamSeek::Current)
            start = static_cast<std::int64_t>(m_position);
        else if (origin == EStreamSeek::End)
            start = static_cast<std::int64_t>(m_bytes.size());
        else if (origin != EStreamSeek::Set)
            return E_INVALIDARG;
        // Both ends keep the sums here and in Write far from an overflow.
        if (move < -start || move > static_cast<std::int64_t>(MaximumSize) - start)
            return E_INVALIDARG;
        m_position = static_cast<std::uint64_t>(start + move);
        if (newPosition != nullptr)
            *newPosition = m_position;
        return S_OK;
    }

private:
    HRESULT EnsureSize(std::uint64_t size)
    {
        if (size > MaximumSize)
            return E_OUTOFMEMORY;
        try {
            if (size > m_bytes.size())
                m_bytes.resize(size);
        } catch (const std::bad_alloc&) {
            return E_OUTOFMEMORY;
        }
        return S_OK;
    }

    std::vector<std::uint8_t> m_bytes;
    std::uint64_t m_position = 0;
};

}

ComPtr<IStream> Platform::CreateMemoryStream(const void* bytes, std::size_t size)
{
    return MakeObject<MemoryStream>(bytes, size);
}
