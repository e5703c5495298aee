/*
 * Converts parameters into the bytes of a request, and the hexadecimal text of a reply back into
 * parameters. Both directions walk the items in order and open and close shared bit fields by the
 * same rules in CBitField, so a change to one must be matched in the other. Raw values are held
 * least significant byte first unless the parameter keeps its byte order, hence the reversals.
 * Neither direction passes anything on before all items have been converted.
 */
#include "DeviceModel/Commands/CommandData.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "DeviceModel/Commands/CommunicationOptimizer.h"
#include "DeviceModel/Common/Communication.h"
#include "DeviceModel/Parameters/BinaryBuffer.h"
#include "DeviceModel/Parameters/ParameterStore.h"
#include "DeviceModel/Parameters/PrimitiveParameter.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <span>

namespace {

using Bytes = std::vector<std::uint8_t>;

// Bytes whose bits belong to several neighbouring items, as one number.
struct CBitField {
    std::size_t width = 0; // none
    std::uint32_t usedBits = 0;
    std::uint32_t value = 0;

    bool HasRoomFor(const CTransactionItem& item) const
    {
        // Masks 0x0F and 0xF0 share one byte, while a second 0x0F opens the next field. With no
        // field open the width is 0, so any masked item opens one.
        return (usedBits & item.mask) == 0 && GetWidth(item) <= width;
    }
    static std::size_t GetWidth(const CTransactionItem& item)
    {
        // Mask 0x0100 needs 9 bits, and (9 + 7) / 8 makes 2 bytes; 0xFF makes 1.
        return item.width != 0 ? item.width : (std::bit_width(item.mask) + 7u) / 8;
    }
};

// Fields are wider than a number only in a faulty description.
void CheckWidth(const SourceLocation& here, std::size_t width)
{
    if (width > sizeof(CBitField::value))
        throw CBaseException(here, ErrorCode::InvalidArgument, CConversions::ToString(std::uint32_t(width)));
}

// The bytes 0x12 0x34 give 0x1234. More than four would push the first ones out, so callers check
// the width beforehand.
std::uint32_t ReadBigEndian(std::span<const std::uint8_t> bytes)
{
    std::uint32_t value = 0;
    for (const std::uint8_t byte : bytes)
        value = value << 8 | byte;
    return value;
}

void AppendBigEndian(Bytes& bytes, std::uint32_t value, std::size_t width)
{
    // Width 2 turns 0x1234 into 0x12 and 0x34. Width 0 appends nothing, which lets closeField run
    // when no field is open.
    for (std::size_t remaining = width; remaining > 0; --remaining)
        bytes.push_back(static_cast<std::uint8_t>(value >> 8 * (remaining - 1)));
}

}

void CCommandDataAssembler::AssembleItems(
    const std::vector<CTransactionItem>& items, const IVirtualMemory& values, CBinaryBuffer& buffer) const
{
    Bytes request;
    CBitField field;
    const auto closeField = [&] {
        AppendBigEndian(request, field.value, field.width);
        field = {};
    };
    for (const CTransactionItem& item : items) {
        const CAutoLock lock(*m_parameters.GetLock());
        const CPrimitiveParameter& parameter = values.GetPrimitiveParameter(item.parameterId);
        // A copy, since the reversal must not touch the stored value.
        Bytes value(parameter.GetRawData().begin(), parameter.GetRawData().end());
        if (item.mask == 0) {
            // A whole value starts on a new byte, behind the field that is still open.
            closeField();
            if (!parameter.KeepsByteOrder())
                std::ranges::reverse(value);
            request.insert(request.end(), value.begin(), value.end());
            continue;
        }
        CheckWidth(HERE, value.size());
        if (!field.HasRoomFor(item)) {
            closeField();
            field.width = CBitField::GetWidth(item);
            CheckWidth(HERE, field.width);
        }
        std::ranges::reverse(value);
        // With mask 0x30 the value 2 moves up by 4 bits to 0x20. The mask also cuts off what does
        // not fit: 5 becomes 0x50, of which 0x10 remains.
        field.value |= (ReadBigEndian(value) << std::countr_zero(item.mask)) & item.mask;
        field.usedBits |= item.mask;
    }
    // The last field has no successor that would close it.
    closeField();
    // Only now, so that an exception in the loop leaves the caller's buffer as it was.
    buffer.Append(request);
}

void CCommandDataDisassembler::DisassembleItems(
    const std::vector<CTransactionItem>& items, const _bstr_t& response) const
{
    const Bytes bytes = CConversions::to_byte_array(response);
    std::span<const std::uint8_t> rest(bytes); // from the present field on
    const auto peek = [&](std::size_t length) {
        if (length > rest.size()) // the bytes may be an access code, which no log may show
            throw CBaseException(HERE, ErrorCode::InvalidCommunicationData, u"The answer is too short");
        return rest.first(length);
    };
    CBitField field;
    const auto closeField = [&] {
        // The bytes of an open field stay at the front of the rest until this point, because peek
        // does not advance.
        rest = rest.subspan(field.width);
        field = {};
    };
    std::vector<Bytes> values; // all of them, before the first one is stored
    for (const CTransactionItem& item : items) {
        const CAutoLock lock(*m_parameters.GetLock());
        const CPrimitiveParameter& parameter = m_parameters.GetPrimitiveParameter(item.parameterId);
        Bytes& value = values.emplace_back();
        if (item.mask == 0) {
            closeField();
            const auto received = peek(parameter.GetSize());
            value.assign(received.begin(), received.end());
            rest = rest.subspan(value.size());
            if (!parameter.KeepsByteOrder())
                std::ranges::reverse(value);
            continue;
        }
        CheckWidth(HERE, parameter.GetSize());
        if (!field.HasRoomFor(item)) {
            closeField();
            const std::size_t width = CBitField::GetWidth(item);
            CheckWidth(HERE, width);
            field = { .width = width, .value = ReadBigEndian(peek(width)) };
        }
        field.usedBits |= item.mask;
        // The way back: 0x20 under mask 0x30 gives 2, which is then spread over the parameter's
        // full size.
        AppendBigEndian(value, (field.value & item.mask) >> std::countr_zero(item.mask), parameter.GetSize());
        std::ranges::reverse(value);
    }
    // Each item has added exactly one entry to the values, so one index serves both. Bytes behind
    // the last item are ignored.
    for (std::size_t index = 0; index < items.size(); ++index) {
        // First: whoever hears of the value may ask for the next one at once.
        if (CCommunicationOptimizer* optimizer = m_communication.GetOptimizer())
            optimizer->EraseParameter(items[index].parameterId);
        // Taken after the optimizer has released its own lock, so the two are not nested here.
        const CAutoLock lock(*m_parameters.GetLock());
        m_parameters.SetRawValue(items[index].parameterId, values[index]);
    }
}
