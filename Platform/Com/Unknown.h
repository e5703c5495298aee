/*
 * Supplies the COM basics that the interfaces build on: result codes, the GUID with a reader for
 * its text form, and the root interfaces. The _guid literal runs ReadGuid while compiling, which
 * is how each interface gets its Iid as a constant. Callers reach methods by their place in the
 * virtual table, so the order of bases and methods is part of the contract.
 */
#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Text/Types.h"
#include "Platform/Text/Variant.h"

#include <array>
#include <compare>
#include <cstddef>
#include <string_view>

constexpr HRESULT S_OK = 0;
// Not negative, so SUCCEEDED takes it for a success; a caller who must tell it from S_OK has to
// compare the value.
constexpr HRESULT S_FALSE = 1;
// The failure codes have their top bit set and turn negative by the cast. That sign is all that
// SUCCEEDED and FAILED look at.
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
constexpr HRESULT CO_E_DLLNOTFOUND = static_cast<HRESULT>(0x800401F8);
constexpr HRESULT CO_E_ERRORINDLL = static_cast<HRESULT>(0x800401F9);
// The thread that owns the called object has ended.
constexpr HRESULT RPC_E_SERVER_DIED = static_cast<HRESULT>(0x80010007);
constexpr HRESULT RPC_E_DISCONNECTED = static_cast<HRESULT>(0x80010108);

constexpr bool SUCCEEDED(HRESULT result) { return result >= 0; }
constexpr bool FAILED(HRESULT result) { return result < 0; }

struct GUID {
    std::uint32_t Data1 = 0;
    std::uint16_t Data2 = 0;
    std::uint16_t Data3 = 0;
    std::array<std::uint8_t, 8> Data4 {};

    // Compares the fields in the order of their declaration and brings == along, so a GUID can
    // also be the key of a sorted container.
    constexpr auto operator<=>(const GUID&) const = default;
};
using IID = GUID;
using CLSID = GUID;
using REFIID = const GUID&;
using REFCLSID = const GUID&;

constexpr GUID GUID_NULL {};

// 36 characters without braces, in either letter case; false, and an unfinished guid, for any other text.
template <class Character> constexpr bool ReadGuid(std::basic_string_view<Character> text, GUID& guid)
{
    if (text.size() != 36)
        return false;
    std::array<std::uint8_t, 16> bytes {};
    std::size_t digits = 0;
    for (std::size_t i = 0; i < text.size(); ++i) {
        const auto character = static_cast<std::uint32_t>(text[i]);
        // Setting this bit turns 'A' to 'F' (0x41 to 0x46) into 'a' to 'f', so one range check
        // serves both cases. Dashes and digits are tested on the unchanged character.
        const std::uint32_t lower = character | 0x20;
        if (i == 8 || i == 13 || i == 18 || i == 23) {
            if (character != '-')
                return false;
            continue;
        }
        std::uint32_t digit = 0;
        if (character >= '0' && character <= '9')
            digit = character - '0';
        else if (lower >= 'a' && lower <= 'f')
            digit = lower - 'a' + 10;
        else
            return false;
        // Two digits share a byte, the first moving up to the upper half: "6d" gives 0x06, then
        // 0x6d. The length of 36 less four dashes leaves 32 digits, so the index ends at 15.
        bytes[digits / 2] = static_cast<std::uint8_t>(bytes[digits / 2] << 4 | digit);
        ++digits;
    }
    // The text has the highest byte of each number first. Putting the numbers together by shifts
    // gives the same value on any byte order, where copying the bytes would not: "036d1481"
    // becomes 0x036d1481.
    guid.Data1 = std::uint32_t { bytes[0] } << 24 | bytes[1] << 16 | bytes[2] << 8 | bytes[3];
    guid.Data2 = static_cast<std::uint16_t>(bytes[4] << 8 | bytes[5]);
    guid.Data3 = static_cast<std::uint16_t>(bytes[6] << 8 | bytes[7]);
    for (std::size_t i = 0; i < guid.Data4.size(); ++i)
        guid.Data4[i] = bytes[8 + i];
    return true;
}

// "036d1481-387b-11d4-86e1-00e0987270b9"_guid; a wrong text does not compile.
consteval GUID operator""_guid(const char* text, std::size_t length)
{
    GUID guid;
    if (!ReadGuid(std::string_view(text, length), guid))
        throw "not a GUID";
    return guid;
}

// Every interface names its id in a static member Iid.
struct Y6_EXPORT IUnknown {
    static constexpr GUID Iid = "00000000-0000-0000-c000-000000000046"_guid;

    virtual HRESULT QueryInterface(REFIID iid, void** object) = 0;
    virtual ULONG AddRef() = 0;
    virtual ULONG Release() = 0;

protected:
    // Protected, so that nobody deletes an object through an interface pointer instead of calling
    // Release. It is not virtual either, as a virtual destructor would take slots in the table and
    // move the methods behind it.
    ~IUnknown() = default;
};

// The four slots in front of every dual interface's own methods. Nobody calls through them; they keep the slot order.
struct Y6_EXPORT IDispatch : IUnknown {
    static constexpr GUID Iid = "00020400-0000-0000-c000-000000000046"_guid;

    virtual HRESULT GetTypeInfoCount(ULONG* count) = 0;
    virtual HRESULT GetTypeInfo(ULONG index, ULONG language, void** typeInfo) = 0;
    virtual HRESULT GetIDsOfNames(REFIID reserved, OLECHAR** names, ULONG count, ULONG language, LONG* ids) = 0;
    virtual HRESULT Invoke(LONG id, REFIID reserved, ULONG language, WORD flags, void* arguments, VARIANT* result,
        void* exception, ULONG* badArgument)
        = 0;

protected:
    ~IDispatch() = default;
};
