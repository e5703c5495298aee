/*
 * Fixes the bytes that CStreamWrapper and CRepository put into a stream, and what they do with
 * streams that are absent, cut short or damaged. Streams are made from hexadecimal text and
 * compared as such, which keeps the expected layout readable in the test. Failures are compared by
 * their code. Reading and writing share the stream's one seek pointer, so the position left by one
 * step matters to the next.
 */
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Streams/Repository.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "Tests/CapturedLog.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

std::uint16_t CodeOf(const std::function<void()>& body) { return CaptureFailure(u"", body).GetErrorCode(); }

ComPtr<IStream> MakeStream(const _bstr_t& hexadecimal)
{
    const auto bytes = CConversions::to_byte_array(hexadecimal, true);
    return Platform::CreateMemoryStream(bytes.data(), bytes.size());
}

// The whole content; the stream then stands at its start.
std::string Content(const ComPtr<IStream>& stream)
{
    std::vector<std::uint8_t> bytes(GetStreamSize(stream));
    stream->Seek(0, EStreamSeek::Set, nullptr);
    stream->Read(bytes.data(), static_cast<ULONG>(bytes.size()), nullptr);
    stream->Seek(0, EStreamSeek::Set, nullptr);
    return CConversions::ToHexString(bytes.empty() ? nullptr : bytes.data(), bytes.size()).ToUtf8();
}

}

TEST(StreamWrapper, StoresValuesByTheirType)
{
    _variant_t object;
    object.vt = VT_DISPATCH;
    // The type comes first in two bytes, low byte first, then the value. A text has its byte count
    // before it, closing zero included: AB takes 6 bytes. An empty variant is stored like an empty
    // text, only with type 0.
    const std::pair<_variant_t, const char*> cases[] = {
        { _variant_t(true), "0B00FFFF" },
        { _variant_t(1), "030001000000" },
        { _variant_t(-1, VT_I1), "1000FF" },
        { _variant_t(1.0), "0500000000000000F03F" },
        { _variant_t(u"AB"), "080006000000410042000000" },
        { _variant_t(u""), "0800020000000000" },
        { _variant_t(), "0000020000000000" },
        { object, "090000000000000000000000000000000000" },
    };
    for (const auto& [value, bytes] : cases) {
        SCOPED_TRACE(bytes);
        const ComPtr<IStream> stream = CStreamWrapper::CreateMemoryStream();
        CStreamWrapper(stream).WriteVariant(value);
        // Content also sets the pointer back to the start, which the ReadVariant below depends on.
        EXPECT_EQ(Content(stream), bytes);
        const _variant_t read = CStreamWrapper(stream).ReadVariant();
        EXPECT_EQ(read.vt, value.vt);
        // An object has no text to compare, so its type must do.
        EXPECT_TRUE(value.vt == VT_DISPATCH || read.ToText() == value.ToText());
        // Cut anywhere, it is refused.
        for (std::size_t length = 0; length < std::string(bytes).length(); length += 2)
            EXPECT_EQ(
                CodeOf([&] { CStreamWrapper(MakeStream(std::string(bytes, length).c_str())).ReadVariant(); }), 522);
    }
    EXPECT_EQ(CodeOf([] { CStreamWrapper(MakeStream(u"0800 FFFFFFFF 0000")).ReadVariant(); }), 522);
    // Apart from its type this record has the form of a stored empty variant; the type alone makes
    // it fail.
    EXPECT_EQ(CodeOf([] { CStreamWrapper(MakeStream(u"0C00 02000000 0000")).ReadVariant(); }), 522);
    const ComPtr<IStream> living = CStreamWrapper::CreateMemoryStream();
    // An object variant can be stored only while it holds no object, as in the table above; a
    // living one is refused.
    EXPECT_EQ(CodeOf([&] { CStreamWrapper(living).WriteVariant(_variant_t(living.Get())); }), 522);
}

TEST(StreamWrapper, TellsOfMissingAndEndedStreams)
{
    EXPECT_EQ(CodeOf([] { CStreamWrapper(nullptr).ReadDWORD(); }), 528);
    EXPECT_EQ(CodeOf([] { CStreamWrapper(nullptr).WriteString(u""); }), 528);
    // ReadVariant reports its own code where the simpler methods pass on 528 for the absent
    // stream.
    EXPECT_EQ(CodeOf([] { CStreamWrapper(nullptr).ReadVariant(); }), 522);
    const CBaseException ended = CaptureFailure(u"", [] { CStreamWrapper(MakeStream(u"0100")).ReadDWORD(); });
    EXPECT_EQ(ended.GetErrorCode(), 522);
    EXPECT_EQ(ended.GetDescription(), u"1");
    // The low byte comes first: 01 02 00 00 is 0x201.
    EXPECT_EQ(CStreamWrapper(MakeStream(u"01020000")).ReadDWORD(), 0x201u);
}

TEST(StreamWrapper, FindsWhereAStreamIsToBeRead)
{
    const CapturedLog log;
    // Counts log lines by their brackets. Each line opens with two bracketed fields, time and
    // thread, so two brackets make one line.
    const auto countWarnings = [&] {
        const std::string text = log.Text();
        return std::ranges::count(text, '[') / 2;
    };
    const ComPtr<IStream> stream = MakeStream(u"01000000 02000000");
    CStreamWrapper wrapper(stream);
    wrapper.FindInitialReadPosition();
    EXPECT_EQ(countWarnings(), 0);
    EXPECT_EQ(wrapper.ReadDWORD(), 1u);
    // One of two values is read, so the pointer stands at byte 4 of 8. It stays there, at the
    // price of a warning.
    wrapper.FindInitialReadPosition(); // in the middle: stays
    EXPECT_EQ(countWarnings(), 1);
    EXPECT_EQ(wrapper.ReadDWORD(), 2u);
    // Goes back to where the last FindInitialReadPosition left the pointer, byte 4, so the second
    // value is read again.
    wrapper.RestoreSeekPointer();
    EXPECT_EQ(wrapper.ReadDWORD(), 2u);
    wrapper.FindInitialReadPosition(); // at the end: from the start
    EXPECT_EQ(countWarnings(), 3);
    EXPECT_EQ(wrapper.ReadDWORD(), 1u);
}

TEST(Repository, TravelsWithTheStreamInTheOrderOfItsKeys)
{
    CRepository repository;
    // Set in the order b, a, but stored as a, b.
    repository.SetItem(u"b", _variant_t(2));
    repository.SetItem(u"a", _variant_t(true));
    const ComPtr<IStream> stream = CStreamWrapper::CreateMemoryStream();
    CStreamWrapper wrapper(stream);
    repository.Save(wrapper);
    // Saving does not clear the flag; loading does, as seen below.
    EXPECT_TRUE(repository.IsDirty());
    // The number of items leads, then each key and its variant. The byte count of a key leaves out
    // a closing zero, unlike that of a text inside a variant: the key a counts 2.
    EXPECT_EQ(Content(stream),
        "0200000002000000"
        "61000B00FFFF"
        "02000000"
        "6200030002000000");

    CRepository loaded;
    loaded.SetItem(u"b", _variant_t(u"old"));
    loaded.SetItem(u"kept", _variant_t(3));
    // Loading replaces items of the same key and keeps the others. It reads from the start because
    // Content has put the pointer there.
    loaded.Load(wrapper);
    EXPECT_FALSE(loaded.IsDirty());
    EXPECT_EQ(loaded.GetItem(u"b").ToInt32(), 2);
    EXPECT_EQ(loaded.GetItem(u"kept").ToInt32(), 3);
    // Keys are compared with their case, and asking for an unknown one throws.
    EXPECT_THROW(loaded.GetItem(u"A"), std::runtime_error);
}

TEST(Repository, IsUnchangedByADamagedStream)
{
    CRepository repository;
    repository.SetItem(u"a", _variant_t(1));
    // The count announces far more items than the one that follows, which would set a to 2. That
    // item is whole, yet it must not reach the repository when the load fails after it.
    CStreamWrapper damaged(MakeStream(u"FFFFFFFF 02000000 6100 0300 02000000"));
    EXPECT_NE(CodeOf([&] { repository.Load(damaged); }), 512);
    EXPECT_EQ(repository.GetItem(u"a").ToInt32(), 1);
    EXPECT_TRUE(repository.IsDirty());
}
