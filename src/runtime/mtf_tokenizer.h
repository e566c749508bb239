#pragma once

#include <string>
#include <string_view>

/// Cuts a message text into markers, line ends and the text between them. Knows nothing of definitions: the
/// markers are those of the message's class. An empty marker never matches, but an empty end-of-set marker
/// stands before every line end.
class MtfTokenizer {
public:
    enum class TokenKind {
        None = 0,
        End = 1,
        LineEnd = 2,  ///< CR LF, CR or LF
        FieldMarker = 3,
        EndOfSet = 4,
        SetContinuation = 5,  ///< only at the start of a line
        Text = 7,
    };

    /// The text must outlive the tokenizer.
    MtfTokenizer(std::string_view text, std::string fieldMarker, std::string endOfSetMarker,
                 std::string setContinuation = {});

    /// Moves to the next token: true up to and with the first End, then false.
    bool Next();
    TokenKind Kind() const { return kind_; }
    std::string_view TokenText() const;  ///< empty for End

private:
    bool EndsText(std::string_view rest) const;

    std::string_view text_;
    std::string fieldMarker_;
    std::string endOfSetMarker_;
    std::string setContinuation_;
    char firstOfField_, firstOfEndOfSet_;  ///< most characters begin no marker
    std::size_t start_ = 0;
    std::size_t position_ = 0;
    TokenKind kind_ = TokenKind::None;
};
