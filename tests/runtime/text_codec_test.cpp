#include "runtime/text_codec.h"

#include <cstdlib>
#include <memory>
#include <stdexcept>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace {

using testing::ThrowsMessage;

TEST(TextCodec, WhatIsNoUtf8IsReplacedOrReadAsOlderText) {
    const struct {
        std::string text, valid, decoded;
    } cases[] = {
        {"Grüße €\U0001F600", "Grüße €\U0001F600", "Grüße €\U0001F600"},
        {std::string("a\0b", 3), std::string("a\0b", 3), std::string("a\0b", 3)},
        {"\x80 5 Gr\xfc\xdf", "\uFFFD 5 Gr\uFFFD\uFFFD", "€ 5 Grüß"},
        // A cut character, an overlong form, a surrogate.
        {"n \xe2\x82", "n \uFFFD", "n â‚"},
        {"\xc0\xaf|\xed\xa0\x80|", "\uFFFD\uFFFD|\uFFFD\uFFFD\uFFFD|", "À¯|í\u00A0€|"},
    };
    for (const auto& test : cases) {
        EXPECT_EQ(ValidUtf8(test.text), test.valid);
        EXPECT_EQ(DecodeText(test.text), test.decoded);
    }
}

TEST(TextCodec, NoBreakSpacesBecomeBlanks) {
    std::string copy = "old";
    const std::string plain = "a b à";
    EXPECT_EQ(WithPlainBlanks(plain, copy).data(), plain.data());
    EXPECT_EQ(WithPlainBlanks("\u00A0a\u00A0\u00A0b\u00A0à\u00A0", copy), " a  b à ");
}

TEST(TextCodec, UriEscapesAreMadeAndUndone) {
    EXPECT_EQ(UriEscape("urn:mtf:a b+c*d?e#f!100%/é~"), "urn:mtf:a%20b%2bc%2ad%3fe%23f%21100%25/%c3%a9~");
    EXPECT_EQ(UriUnescape("a%20b%2B%2b%c3%a9%00"), std::string("a b++é\0", 8));

    for (const char* malformed : {"%", "abc%2", "%zz", "%2x", "%-1", "% 1", "%0x"}) {
        EXPECT_THAT([=] { UriUnescape(malformed); }, ThrowsMessage<std::runtime_error>("Malformed URI."))
            << malformed;
    }
}

TEST(TextCodec, RecordsOfFixedWidthNeverHoldHalfACharacter) {
    const struct {
        std::string text, member;
    } cases[] = {
        {"abc", "abc"},
        {"abcdefgh", "abcde"},
        {"abcdé", "abcd"},
        {"ab€€", "ab€"},
        {"abc€", "abc"},
        {"ab\U0001F600", "ab"},
        {"\x80\x80\x80\x80\x80\x80\x80", "\x80\x80"},
    };
    for (const auto& test : cases) {
        char member[6];
        CopyText(member, test.text);
        EXPECT_EQ(member, test.member);
    }
}

}  // namespace
