#include "legacy/catalogue/language/ranges.h"

#include <algorithm>
#include <charconv>

#include "runtime/ascii.h"

namespace Legacy {
namespace {

class SyntaxError {};

/// Also written in the singular, and with any blanks between.
constexpr std::string_view kDecimalPlaces = "DECIMAL PLACES";

class RangeParser {
public:
    explicit RangeParser(std::string_view text) : rest_(text) { Advance(); }

    RangeSpecification Parse() {
        RangeSpecification range;
        if (isWord_) {
            range.kind = RangeSpecification::Kind::Value;
            range.start = TakeWord();
        } else if (Accept("(")) {
            range.kind = RangeSpecification::Kind::Range;
            range.start = TakeWords();
            if (Accept(",")) {
                range.next = TakeWords();
                Accept(",");
            }
            Expect("THROUGH");
            range.finish = TakeWords();
            Expect(")");
            if (Accept("(")) {
                if (Accept("OMIT"))
                    ParseOmitted(range);
                else
                    ParseDecimalPlaces(range);
                Expect(")");
            }
        }
        Expect("");
        range.isPlain = IsNumber(range.start) && IsNumber(range.finish) && range.next.empty();
        return range;
    }

private:
    void ParseOmitted(RangeSpecification& range) {
        do range.omitted.push_back(TakeWord());
        while (Accept(","));
    }

    /// "2", "1 OR 3" or "0 TO 4" decimal places.
    void ParseDecimalPlaces(RangeSpecification& range) {
        const int first = TakeCount();
        if (isWord_) {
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
        Expect(kDecimalPlaces);
    }

    int TakeCount() {
        const std::string word = TakeWord();
        int count = 0;
        const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), count);
        if (error != std::errc() || end != word.data() + word.size()) throw SyntaxError();
        return count;
    }

    std::string TakeWord() {
        if (!isWord_) throw SyntaxError();
        const std::string word(token_);
        Advance();
        return word;
    }

    std::string TakeWords() {
        std::string words = TakeWord();
        while (isWord_) words += " " + TakeWord();
        return words;
    }

    bool Accept(std::string_view token) {
        if (token_ != token) return false;
        Advance();
        return true;
    }

    void Expect(std::string_view token) {
        if (!Accept(token)) throw SyntaxError();
    }

    void Advance() {
        SkipBlanks(rest_);
        while (rest_.starts_with('%')) {
            rest_.remove_prefix(std::min(rest_.find('\n'), rest_.size()));
            SkipBlanks(rest_);
        }
        const std::size_t word = WordLength(rest_), decimalPlaces = DecimalPlacesLength(rest_);
        token_ = rest_.substr(0, std::max<std::size_t>(word, 1));
        isWord_ = word > 0 && token_ != "THROUGH" && token_ != "OMIT";
        if (token_ == "[") token_ = "(";
        if (token_ == "]") token_ = ")";
        if (decimalPlaces > 0 && decimalPlaces >= word) {
            token_ = kDecimalPlaces;
            isWord_ = false;
        }
        rest_.remove_prefix(std::min(std::max({word, decimalPlaces, std::size_t{1}}), rest_.size()));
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

    static std::size_t DecimalPlacesLength(std::string_view text) {
        std::string_view rest = text;
        if (!rest.starts_with("DECIMAL")) return 0;
        rest.remove_prefix(7);
        SkipBlanks(rest);
        if (!rest.starts_with("PLACE")) return 0;
        rest.remove_prefix(rest.starts_with("PLACES") ? 6 : 5);
        return text.size() - rest.size();
    }

    std::string_view rest_;   // behind the token
    std::string_view token_;  // empty at the end
    bool isWord_ = false;     // and no keyword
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
