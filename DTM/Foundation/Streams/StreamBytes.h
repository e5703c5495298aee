#pragma once

#include "Platform/Com/Stream.h"

#include <cstdint>
#include <string>

// Bytes of the data-set stream, little-endian whatever the machine. S_OK means that all of them were read or written;
// a stream that ends too early answers S_FALSE.
namespace StreamBytes {

HRESULT Read(IStream& stream, void* bytes, std::uint32_t size);
HRESULT Write(IStream& stream, const void* bytes, std::uint32_t size);
// One number of 1, 2, 4 or 8 bytes.
HRESULT ReadNumber(IStream& stream, void* number, std::uint32_t size);
HRESULT WriteNumber(IStream& stream, const void* number, std::uint32_t size);
// Reads no further ahead than the stream delivers, so that a wrong count costs no memory.
HRESULT ReadCharacters(IStream& stream, std::size_t count, std::u16string& text);
HRESULT WriteCharacters(IStream& stream, std::u16string_view text);

// Turns 16-bit units from little-endian into the machine's order, or back.
void ConvertByteOrder(std::u16string& text);

}
