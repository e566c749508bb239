#include <gtest/gtest.h>

#include "examples/catalogue/describe.h"
#include "legacy/message/binary/values.h"
#include "support/opened_catalogue.h"

namespace {

using namespace Legacy;

TEST(Bits, StandInTheirBytesWithTheLowestOneFirst) {
    BitWriter writer;
    writer.WriteBits(5, 3);
    writer.WriteBits(1, 7);
    EXPECT_EQ(writer.Bytes(), std::string("\x0D\x00", 2));

    BitReader reader(writer.Bytes());
    EXPECT_EQ(reader.ReadBits(3), 5u);
    EXPECT_EQ(reader.ReadBits(7), 1u);
    reader.AlignToByte();
    EXPECT_TRUE(reader.OnlyZerosFollow());
    EXPECT_EQ(reader.ReadBit(), std::nullopt);
    EXPECT_EQ(reader.ReadBits(0), 0u);
}

TEST(Bits, OfNumbersMayCrossBytes) {
    BitWriter writer;
    writer.WriteBit(true);
    writer.WriteBits(0xCAFEBABE, 32);
    BitReader reader(writer.Bytes());
    reader.ReadBit();
    EXPECT_EQ(reader.ReadBits(32), 0xCAFEBABE);
}

struct Case {
    ValueEncoding encoding;
    const char* written;
    const char* readBack;
    std::size_t bits;
};

TEST(BinaryValues, ComeBackAsTheirEncodingCanHoldThem) {
    const Case cases[] = {
        {{.type = 'B', .bitSize = 4}, "0110", "0110", 4},
        {{.type = 'B', .bitSize = 4}, "01", "0100", 4},
        {{.type = 'F', .bitSize = 35}, "AB", "AB", 35},
        {{.type = 'L', .bitSize = 21}, "AB", "AB", 21},
        {{.type = 'L', .bitSize = 21}, "ABC", "ABC", 21},
        {{.type = 'L', .bitSize = 35}, "ABC", "ABC", 28},
        {{.type = 'L', .bitSize = 35}, "", "", 7},
        {{.type = 'U', .bitSize = 7}, "5", "5", 7},
        {{.type = 'U', .bitSize = 10, .qIncrement = 10, .decimalPlaces = 1, .length = 4},
         "12.25",
         "12.3",
         10},
        {{.type = 'U', .bitSize = 8, .offset = -10, .postOffset = 100}, "95", "95", 8},
        // 40.95 is read as 41.0, which stays the last number.
        {{.type = 'U', .bitSize = 12, .qIncrement = 100, .decimalPlaces = 1}, "41.0", "41.0", 12},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(std::string(1, c.encoding.type) + " " + c.written);
        BitWriter writer;
        ASSERT_EQ(WriteValue(writer, c.encoding, c.written), BinaryFault::None);
        EXPECT_EQ(writer.BitPosition(), c.bits);
        BitReader reader(writer.Bytes());
        std::string value;
        ASSERT_EQ(ReadValue(reader, c.encoding, value), BinaryFault::None);
        EXPECT_EQ(value, c.readBack);
        EXPECT_EQ(reader.BitPosition(), c.bits);
    }
}

TEST(BinaryValues, AreRefusedWhereBitsCannotSayThem) {
    const ValueEncoding number{.type = 'U', .bitSize = 16};
    for (const char* text : {"", "12,5", "inf", "nan", "1e30", "4294967296", "7X"}) {
        EXPECT_EQ(TextToUnsigned(text, number), std::nullopt) << text;
    }
    EXPECT_EQ(TextToUnsigned("17", {.type = 'U', .bitSize = 4}), std::nullopt);
    EXPECT_EQ(TextToUnsigned("-1", {.type = 'U', .bitSize = 32}), std::nullopt);
    EXPECT_EQ(TextToUnsigned("1", {.type = 'U', .bitSize = 8, .pIncrement = 0}), std::nullopt);
    EXPECT_EQ(UnsignedToText(1, {.type = 'U', .bitSize = 8, .qIncrement = 0}), std::nullopt);
    BitWriter writer;
    EXPECT_EQ(WriteValue(writer, {.type = 'L', .bitSize = 70}, "T\xC3\x96NS"), BinaryFault::Value);
    EXPECT_EQ(WriteValue(writer, {.type = 'L', .bitSize = 70}, "A\x7F"), BinaryFault::Value);
    EXPECT_EQ(WriteValue(writer, {.type = 'X', .bitSize = 8}, "A"), BinaryFault::Value);
}

TEST(BinaryValues, AreAnglesThatBeginAnewBehindAFullTurn) {
    Mission::File file{
        .id = "2024010101",
        .codes = {{.key = 1, .code = "[-180.0 THROUGH 360.0]"}},
        .fields = {Mission::Elemental("0001/001", "ANGLE", 1, 6, Mission::kAny, 'F', Mission::Keys(1, 1))},
        .classes = {{.name = "TEST"}}};
    SetClass(file, "TEST");
    const OpenedCatalogue catalogue(file);
    const ValueEncoding alone{
        .type = 'U', .bitSize = 16, .pIncrement = 360, .qIncrement = 65536, .decimalPlaces = 1};
    ValueEncoding angle = alone;
    angle.catalogue = &*catalogue;
    angle.field = catalogue->Root().fields.Find("0001/001", "TEST");
    EXPECT_EQ(TextToUnsigned("360.0", angle), 0u);
    EXPECT_EQ(TextToUnsigned("-90.0", angle), 49152u);
    EXPECT_EQ(TextToUnsigned("-8.1", angle), 0xFA3Du);
    EXPECT_EQ(TextToUnsigned("400.0", angle), std::nullopt);
    EXPECT_EQ(TextToUnsigned("-90.0", alone), std::nullopt);
    EXPECT_EQ(TextToUnsigned("360.0", alone), 65535u);  // as which it is read

    // Where the field has room for a sign, it costs no decimals.
    ValueEncoding cold{
        .type = 'U', .bitSize = 9, .qIncrement = 10, .postOffset = -50, .decimalPlaces = 1, .length = 4};
    EXPECT_EQ(UnsignedToText(1, cold), "-50");
    cold.field = angle.field;
    cold.catalogue = angle.catalogue;
    EXPECT_EQ(UnsignedToText(1, cold), "-49.9");
}

TEST(BinaryValues, LoseDecimalsThatTheirLengthHasNoRoomFor) {
    const ValueEncoding encoding{
        .type = 'U', .bitSize = 32, .qIncrement = 10000, .decimalPlaces = 3, .length = 5};
    EXPECT_EQ(UnsignedToText(1234567, encoding), "123.5");
    EXPECT_EQ(UnsignedToText(1234567890, encoding), "123457");
    EXPECT_EQ(UnsignedToText(123, {.type = 'U', .bitSize = 8, .qIncrement = 10, .decimalPlaces = 1}), "12.3");
    EXPECT_EQ(TextToUnsigned("12.25", {.type = 'U', .bitSize = 7, .qIncrement = 10}), 123u);
}

}  // namespace
