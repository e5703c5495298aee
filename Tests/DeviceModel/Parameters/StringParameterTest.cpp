#include "DeviceModel/Parameters/UpdaterBase.h"
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

#include <stdexcept>

namespace {

class StringParameter : public CParameterTest { };

TEST_F(StringParameter, StoresEnteredTexts)
{
    using namespace std::string_literals;
    const struct {
        EValueType type;
        std::uint32_t length;
        const OLECHAR* text;
        const char* answer;
        const char* bytes;
        std::string shown;
    } cases[] = {
        { EPackedAscii, 4, u"ABCD", "ok", "0420C4", "ABCD" },
        { EPackedAscii, 8, u"ab", "ok", "042820820820", "AB      " },
        { EPackedAscii, 4, u"A_Z", "ok", "05F6A0", "A_Z " },
        { EPackedAscii, 4, u"A{", "##EDMERROR_INVALID_PACKED_ASCII_STRING", "000000", "????" },
        { EPackedAscii, 4, u"\u4E00", "##EDMERROR_INVALID_PACKED_ASCII_STRING", "000000", "????" },
        { EPackedAscii, 4, u"ABCDE", "longer than 4", "000000", "????" },
        { EAscii, 4, u"AB", "ok", "41420000", "AB\0\0"s },
        { EAscii, 4, u"ABCDE", "longer than 4", "00000000", "\0\0\0\0"s },
        { EAscii, 4, u"\u00D6l", "ok", "D66C0000", "\u00D6l\0\0"s },
        { EAscii, 4, u"5 \u20AC", "unknown: \u20AC", "00000000", "\0\0\0\0"s },
        { EAscii, 4, u"\U0001F600", "unknown: \U0001F600", "00000000", "\0\0\0\0"s },
        { EBitString, 8, u"10000001", "ok", "81", "10000001" },
        { EBitString, 8, u"1000000", "longer than 8", "00", "00000000" },
        { EBitString, 8, u"1000000x", "##EDMERROR_INVALID_BIT_STRING_FORMAT", "00", "00000000" },
        { EBitString, 12, u"100000011111", "ok", "81", "10000001" },
        { EOctetString, 2, u"0aff", "ok", "0AFF", "0AFF" },
        { EOctetString, 2, u"0a", "longer than 2", "0000", "0000" },
        { EOctetString, 2, u"0agg", "##FF_OCTET_PARAMETER_INVALID_FORMAT", "0000", "0000" },
    };
    std::uint32_t identifier = 0;
    for (const auto& row : cases) {
        SCOPED_TRACE(identifier);
        store.GetBuffer(false).Clear();
        CStringParameter* parameter = factory.CreateStringParameter(identifier++, {}, row.type, row.length);
        EXPECT_EQ(Enter(*parameter, row.text), row.answer);
        EXPECT_EQ(GetStoredBytes(), row.bytes);
        EXPECT_EQ(Show(*parameter), row.shown);
    }
}

TEST_F(StringParameter, ReportsAChangeOnce)
{
    const struct {
        EValueType type;
        const OLECHAR* text;
        std::size_t reports;
    } cases[] = {
        { EPackedAscii, u"AB", 1 },
        { EAscii, u"AB", 0 },
        { EBitString, u"10000001", 1 },
        { EOctetString, u"0102030405060708", 1 },
    };
    class CUpdater final : public CUpdaterBase {
    public:
        using CUpdaterBase::CUpdaterBase;
        void Update() override { }
    };
    std::uint32_t identifier = 0;
    for (const auto& row : cases) {
        CStringParameter* parameter = factory.CreateStringParameter(++identifier, {}, row.type, 8);
        parameter->AddUpdater(std::make_unique<CUpdater>(store, nullptr));
        Enter(*parameter, row.text);
        Enter(*parameter, row.text);
        EXPECT_EQ(services.TakeNotifications().size(), row.reports) << row.type;
    }
}

TEST_F(StringParameter, ChecksDefaultsAndLengths)
{
    CStringParameter* octets = factory.CreateStringParameter(4, {}, EOctetString, 2);
    EXPECT_THROW(octets->SetDefaultValue(u"0aff"), std::invalid_argument);
    octets->SetDefaultValue(u"0AFF");
    octets->ApplyDefault();
    EXPECT_EQ(Show(*octets), "0AFF");
    EXPECT_EQ(octets->GetUnitKey(), u"hex");

    EXPECT_THROW(factory.CreateStringParameter(5, {}, EPackedAscii, 10), std::range_error);
    EXPECT_FALSE(store.HasParameter(5));
    EXPECT_EQ(store.GetBuffer(false).GetSize(), 2u);
}

}
