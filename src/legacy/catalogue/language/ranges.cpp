#include "legacy/catalogue/language/ranges.h"

#include <algorithm>
#include <charconv>

#include "runtime/ascii.h"

namespace Legacy {
namespace {

class SyntaxError {};

enum class Token { End, Word, Through, Omit, DecimalPlaces, Open, Close, Comma, Other };

class RangeParser {
public:
    explicit RangeParser(std::string_view text) : rest_(text) { Advance(); }

    RangeSpecification Parse() {
        RangeSpecification range;
        if (token_ == Token::Word) {
            range.kind = RangeSpecification::Kind::Value;
            range.start = TakeWord();
        } else if (Accept(Token::Open)) {
            range.kind = RangeSpecification::Kind::Range;
            range.start = TakeWords();
            if (Accept(Token::Comma)) {
                range.next = TakeWords();
                Accept(Token::Comma);
            }
            Expect(Token::Through);
            range.finish = TakeWords();
            Expect(Token::Close);
            if (Accept(Token::Open)) {
                if (Accept(Token::Omit))
                    ParseOmitted(range);
                else
                    ParseDecimalPlaces(range);
                Expect(Token::Close);
            }
        }
        Expect(Token::End);
        range.isPlain = IsNumber(range.start) && IsNumber(range.finish) && range.next.empty();
        return range;
    }

private:
    void ParseOmitted(RangeSpecification& range) {
        do range.omitted.push_back(TakeWord());
        while (Accept(Token::Comma));
    }

    /// "2", "1 OR 3" or "0 TO 4" decimal places.
    void ParseDecimalPlaces(RangeSpecification& range) {
        const int first = TakeCount();
        if (token_ == Token::Word) {
            const std::string link = TakeWord();
            const int second = TakeCount();
            if (link == "OR")
                range.decimalPlaces = {{first, first}, {second, second}};
            else if (link == "TO")
                range.decimalPlaces = {{first, second}};
            else
                throw SyntaxError();
        } else {
            range.decimalPlaces = {{first, first}};
        }
        Expect(Token::DecimalPlaces);
    }

    int TakeCount() {
        const std::string word = TakeWord();
        int count = 0;
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), count);
        if (error != std::errc() || end != word.data() + word.size()) throw SyntaxError();
        return count;
    }

    std::string TakeWord() {
        const std::string word(word_);
        Expect(Token::Word);
        return word;
    }

    std::string TakeWords() {
        std::string words = TakeWord();
        while (token_ == Token::Word) words += " " + TakeWord();
        return words;
    }

    bool Accept(Token token) {
        if (token_ != token) return false;
        Advance();
        return true;
    }

    void Expect(Token token) {
        if (token_ != token) throw SyntaxError();
        Advance();
    }

    void Advance() {
        SkipBlanks(rest_);
        while (rest_.starts_with('%')) {
            rest_.remove_prefix(std::min(rest_.find('\n'), rest_.size()));
            SkipBlanks(rest_);
        }
        word_ = rest_.substr(0, WordLength(rest_));
        if (rest_.empty()) {
            token_ = Token::End;
        } else if (const std::size_t length = DecimalPlacesLength(rest_);
                   length > 0 && length >= word_.size()) {
            token_ = Token::DecimalPlaces;
            rest_.remove_prefix(length);
        } else if (!word_.empty()) {
            token_ = word_ == "THROUGH" ? Token::Through : word_ == "OMIT" ? Token::Omit : Token::Word;
            rest_.remove_prefix(word_.size());
        } else {
            switch (rest_.front()) {
            case '(':
            case '[':
                token_ = Token::Open;
                break;
            case ')':
            case ']':
                token_ = Token::Close;
                break;
            case ',':
                token_ = Token::Comma;
                break;
            default:
                token_ = Token::Other;
            }
            rest_.remove_prefix(1);
        }
    }

    static void SkipBlanks(std::string_view& text) {
        text.remove_prefix(std::min(text.find_first_not_of(" \t\n"), text.size()));
    }

    static std::size_t WordLength(std::string_view text) {
        const std::size_t start = text.starts_with('-') ? 1 : 0;
        const std::size_t end =
            std::min(text.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.", start), text.size());
        return end > start ? end : 0;
    }

    /// "DECIMAL PLACES", also in the singular and with any blanks between.
    static std::size_t DecimalPlacesLength(std::string_view text) {
        std::string_view rest = text;
        if (!rest.starts_with("DECIMAL")) return 0;
        rest.remove_prefix(7);
        SkipBlanks(rest);
        if (!rest.starts_with("PLACE")) return 0;
        rest.remove_prefix(rest.starts_with("PLACES") ? 6 : 5);
        return text.size() - rest.size();
    }

    std::string_view rest_;  // behind the token
    Token token_ = Token::End;
    std::string_view word_;  // of Token::Word
};

}  // namespace

bool IsNumber(std::string_view text) {
    if (text.starts_with('-')) text.remove_prefix(1);
    return !text.empty() && text.back() != '.' && std::count(text.begin(), text.end(), '.') <= 1 &&
           std::all_of(text.begin(), text.end(), [](char c) { return Ascii::IsDigit(c) || c == '.'; });
}

bool RangeSpecification::IsNumeric() const {
    return kind == Kind::Range && omitted.empty() && IsNumber(start) && IsNumber(finish);
}

RangeSpecification ParseRange(std::string_view text) {
    try {
        return RangeParser(text).Parse();
    } catch (const SyntaxError&) {
        RangeSpecification wrong;
        wrong.kind = RangeSpecification::Kind::Wrong;
        return wrong;
    }
}

}  // namespace Legacy
