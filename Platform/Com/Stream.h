#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Com/Unknown.h"

enum class EStreamSeek : std::uint32_t { Set = 0, Current = 1, End = 2 };

struct Y6_EXPORT IStream : IUnknown {
    static constexpr GUID Iid = "0000000c-0000-0000-c000-000000000046"_guid;

    // May answer S_OK with fewer bytes than asked: check the count.
    virtual HRESULT Read(void* buffer, ULONG size, ULONG* bytesRead) = 0;
    virtual HRESULT Write(const void* buffer, ULONG size, ULONG* bytesWritten) = 0;
    virtual HRESULT Seek(std::int64_t move, EStreamSeek origin, std::uint64_t* newPosition) = 0;

protected:
    ~IStream() = default;
};

struct Y6_EXPORT IPersist : IUnknown {
    static constexpr GUID Iid = "0000010c-0000-0000-c000-000000000046"_guid;

    virtual HRESULT GetClassID(CLSID* classId) = 0;

protected:
    ~IPersist() = default;
};

struct Y6_EXPORT IPersistStreamInit : IPersist {
    static constexpr GUID Iid = "7fd52380-4e07-101b-ae2d-08002b2ec713"_guid;

    virtual HRESULT IsDirty() = 0;
    virtual HRESULT Load(IStream* stream) = 0;
    virtual HRESULT Save(IStream* stream, LONG clearDirty) = 0;
    virtual HRESULT GetSizeMax(std::uint64_t* size) = 0;
    virtual HRESULT InitNew() = 0;

protected:
    ~IPersistStreamInit() = default;
};

namespace Platform {

// A growing stream in memory, at position 0, filled with a copy of the bytes given. Answers a short read with S_FALSE.
Y6_EXPORT ComPtr<IStream> CreateMemoryStream(const void* bytes = nullptr, std::size_t size = 0);

}
