#include "runtime/mtf_tokenizer.h"

#include <string>

#include <gtest/gtest.h>

namespace {

/// The tokens of a text: T(..) text, / field marker, // end of set, > set continuation, $ line end, . end.
std::string Tokens(std::string_view text, const std::string& endOfSet, const std::string& continuation = {}) {
    using Kind = MtfTokenizer::TokenKind;
    MtfTokenizer tokens(text, "/", endOfSet, continuation);
    std::string result;
    while (tokens.Next()) {
        switch (tokens.Kind()) {
        case Kind::Text:
            result += "T(" + std::string(tokens.TokenText()) + ")";
            break;
        case Kind::FieldMarker:
            result += "/";
            break;
        case Kind::EndOfSet:
            result += tokens.TokenText().empty() ? "|" : "//";
            break;
        case Kind::SetContinuation:
            result += ">";
            break;
        case Kind::LineEnd:
            result += "$";
            break;
        case Kind::End:
            result += ".";
            break;
        case Kind::None:
            result += "?";
            break;
        }
    }
    return result;
}

TEST(MtfTokenizer, CutsATextAtMarkersAndLineEnds) {
    const struct {
        std::string text, endOfSet, continuation, tokens;
    } cases[] = {
        {"", "//", "", "."},
        {"MSGID/ABC//\r\n", "//", "", "T(MSGID)/T(ABC)//$."},
        {"A///B", "//", "", "T(A)///T(B)."},
        {"A\n\rB\r\n\r", "//", "", "T(A)$$T(B)$$."},
        {"A\r\nB", "", "", "T(A)|$T(B)."},
        {"-A\n-B-C", "//", "-", "T(-A)$>T(B-C)."},
        {"A/", "//", "", "T(A)/."},
    };
    for (const auto& c : cases) EXPECT_EQ(Tokens(c.text, c.endOfSet, c.continuation), c.tokens) << c.text;
}

}  // namespace
