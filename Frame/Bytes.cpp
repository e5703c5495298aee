/*
 * Converts bytes to hexadecimal text and back and reads whole streams; input that does not fit
 * ends in std::runtime_error.
 */
#include "Frame/Bytes.h"

#include <stdexcept>
#include <string>

_bstr_t ToHexText(const Bytes& bytes)
{
    constexpr std::u16string_view Digits = u"0123456789ABCDEF";
    std::u16string text;
    text.reserve(2 * bytes.size());
    for (const std::uint8_t byte : bytes) {
        // The high half comes first: 0xA7 becomes "A7".
        text += Digits[byte >> 4];
        text += Digits[byte & 15];
    }
    return text;
}

Bytes FromHexText(const _bstr_t& text)
{
    const auto getDigit = [](OLECHAR character) {
        const std::size_t digit = std::u16string_view(u"0123456789ABCDEFabcdef").find(character);
        if (digit == std::u16string_view::npos)
            throw std::runtime_error("Not a hexadecimal digit");
        // Small letters stand six places behind the capitals: 'a' is found at 16 and gives 10,
        // like 'A'.
        return digit < 16 ? digit : digit - 6;
    };
    const std::u16string_view digits = text;
    if (digits.size() % 2 != 0)
        throw std::runtime_error("An odd number of hexadecimal digits");
    Bytes bytes(digits.size() / 2);
    for (std::size_t i = 0; i < bytes.size(); ++i)
        bytes[i] = static_cast<std::uint8_t>(getDigit(digits[2 * i]) << 4 | getDigit(digits[2 * i + 1]));
    return bytes;
}

Bytes ReadAll(const ComPtr<IStream>& stream)
{
    std::uint64_t size = 0;
    // Seeking to the end tells the size. The second seek goes back, as reading would otherwise
    // start behind the last byte.
    stream->Seek(0, EStreamSeek::End, &size);
    stream->Seek(0, EStreamSeek::Set, nullptr);
    Bytes bytes(size);
    ULONG bytesRead = 0;
    if (stream->Read(bytes.data(), static_cast<ULONG>(size), &bytesRead) != S_OK || bytesRead != size)
        throw std::runtime_error("A stream cannot be read");
    return bytes;
}
