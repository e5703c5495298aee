#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Text/Types.h"
#include "Platform/Text/Variant.h"

#include <array>
#include <compare>
#include <cstddef>

constexpr HRESULT S_OK = 0;
constexpr HRESULT S_FALSE = 1;
constexpr HRESULT E_NOTIMPL = static_cast<HRESULT>(0x80004001);
constexpr HRESULT E_NOINTERFACE = static_cast<HRESULT>(0x80004002);
constexpr HRESULT E_POINTER = static_cast<HRESULT>(0x80004003);
constexpr HRESULT E_FAIL = static_cast<HRESULT>(0x80004005);
constexpr HRESULT E_UNEXPECTED = static_cast<HRESULT>(0x8000FFFF);
constexpr HRESULT E_OUTOFMEMORY = static_cast<HRESULT>(0x8007000E);
constexpr HRESULT E_INVALIDARG = static_cast<HRESULT>(0x80070057);
constexpr HRESULT DISP_E_TYPEMISMATCH = static_cast<HRESULT>(0x80020005);
constexpr HRESULT DISP_E_BADVARTYPE = static_cast<HRESULT>(0x80020008);
constexpr HRESULT DISP_E_OVERFLOW = static_cast<HRESULT>(0x8002000A);
constexpr HRESULT CLASS_E_NOAGGREGATION = static_cast<HRESULT>(0x80040110);
constexpr HRESULT CLASS_E_CLASSNOTAVAILABLE = static_cast<HRESULT>(0x80040111);
constexpr HRESULT REGDB_E_CLASSNOTREG = static_cast<HRESULT>(0x80040154);
constexpr HRESULT CO_E_CLASSSTRING = static_cast<HRESULT>(0x800401F3);
// The thread that owns the called object has ended.
constexpr HRESULT RPC_E_SERVER_DIED = static_cast<HRESULT>(0x80010007);
constexpr HRESULT RPC_E_DISCONNECTED = static_cast<HRESULT>(0x80010108);

constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
constexpr bool FAILED(HRESULT result) { return result < 0; }

struct GUID
{
    std::uint32_t Data1 = 0;
    std::uint16_t Data2 = 0;
    std::uint16_t Data3 = 0;
    std::array<std::uint8_t, 8> Data4{};

    constexpr auto operator<=>(const GUID&) const = default;
};
using IID = GUID;
using CLSID = GUID;
using REFIID = const GUID&;
using REFCLSID = const GUID&;

constexpr GUID GUID_NULL{};

// "036d1481-387b-11d4-86e1-00e0987270b9"_guid, in either letter case; a wrong text does not compile.
consteval GUID operator""_guid(const char* text, std::size_t length)
{
    auto digit = [](char c) -> unsigned {
        if (c >= '0' && c <= '9')
            return static_cast<unsigned>(c - '0');
        if (c >= 'a' && c <= 'f')
            return static_cast<unsigned>(c - 'a' + 10);
        if (c >= 'A' && c <= 'F')
            return static_cast<unsigned>(c - 'A' + 10);
        throw "not a hexadecimal digit";
    };
    if (length != 36 || text[8] != '-' || text[13] != '-' || text[18] != '-' || text[23] != '-')
        throw "not a GUID";
    auto number = [&](std::size_t from, std::size_t count) {
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < count; ++i)
            value = value * 16 + digit(text[from + i]);
        return value;
    };
    GUID guid{ number(0, 8), static_cast<std::uint16_t>(number(9, 4)), static_cast<std::uint16_t>(number(14, 4)), {} };
    for (std::size_t i = 0; i < 8; ++i)
        guid.Data4[i] = static_cast<std::uint8_t>(number(i < 2 ? 19 + 2 * i : 20 + 2 * i, 2));
    return guid;
}

// Every interface names its id in a static member Iid.
struct Y6_EXPORT IUnknown
{
    static constexpr GUID Iid = "00000000-0000-0000-c000-000000000046"_guid;

    virtual HRESULT QueryInterface(REFIID iid, void** object) = 0;
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;

protected:
    ~IUnknown() = default;
};

// The four slots in front of every dual interface's own methods. Nobody calls through them; they keep the slot order.
struct Y6_EXPORT IDispatch : IUnknown
{
    static constexpr GUID Iid = "00020400-0000-0000-c000-000000000046"_guid;

    virtual HRESULT GetTypeInfoCount(ULONG* count) = 0;
    virtual HRESULT GetTypeInfo(ULONG index, ULONG language, void** typeInfo) = 0;
    virtual HRESULT GetIDsOfNames(REFIID reserved, OLECHAR** names, ULONG count, ULONG language, LONG* ids) = 0;
    virtual HRESULT Invoke(LONG id, REFIID reserved, ULONG language, WORD flags, void* arguments, VARIANT* result,
        void* exception, ULONG* badArgument) = 0;

protected:
    ~IDispatch() = default;
};
