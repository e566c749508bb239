#include "runtime/byte_codec.h"

#include <cstdlib>
#include <string>

#include <gtest/gtest.h>

namespace {

TEST(ByteCodec, WritesAndReadsNumbersAndTexts) {
    const std::string text(1024, 'A');
    CS_BUFFER_T buffer{};
    EXPECT_EQ(CS_Encode_U32(&buffer, 0x01FE0304), 0);
    EXPECT_EQ(buffer.capacity, 1024u);
    EXPECT_EQ(CS_Encode_String(&buffer, text.c_str()), 0);
    EXPECT_EQ(buffer.capacity, 2048u);
    EXPECT_EQ(CS_Encode_String(&buffer, ""), 0);
    EXPECT_EQ(CS_Encode_String(&buffer, nullptr), 0);
    EXPECT_EQ(buffer.position, 4u + 4 + 1025 + 4 + 1 + 4);

    buffer.position = 0;
    std::uint32_t number = 0;
    EXPECT_EQ(CS_Decode_U32(&buffer, &number), 0);
    EXPECT_EQ(number, 0x01FE0304u);
    for (const char* expected : {text.c_str(), "", static_cast<const char*>(nullptr)}) {
        char* read = nullptr;
        EXPECT_EQ(CS_Decode_String(&buffer, &read), 0);
        EXPECT_STREQ(read, expected);
        std::free(read);
    }
    std::free(buffer.data);
}

TEST(ByteCodec, ReadsNothingBeyondTheEnd) {
    unsigned char bytes[] = {0, 0, 0, 2, 'A', 'B'};
    CS_BUFFER_T buffer{6, bytes, 0};
    char* text = nullptr;
    EXPECT_EQ(CS_Decode_String(&buffer, &text), 0);
    EXPECT_STREQ(text, "AB") << "a missing NUL is added";
    std::free(text);

    std::uint32_t number = 7;
    buffer.position = 3;
    EXPECT_EQ(CS_Decode_U32(&buffer, &number), -99010);
    EXPECT_EQ(number, 7u);
    bytes[3] = 3;
    buffer.position = 0;
    EXPECT_EQ(CS_Decode_String(&buffer, &text), -99010);
    EXPECT_EQ(text, nullptr);
    EXPECT_EQ(buffer.position, 0u);
}

}  // namespace
