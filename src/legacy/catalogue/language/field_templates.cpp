#include "legacy/catalogue/language/field_templates.h"

#include <algorithm>
#include <charconv>

#include "runtime/ascii.h"

namespace Legacy {
namespace {

constexpr std::string_view kDigits = "0123456789";
constexpr std::string_view kWordCharacters = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789-";
constexpr std::string_view kStringCharacters = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789 (),-.?";
constexpr std::size_t kLongestWord = 10;

/// Character classes that may stand together before a length.
constexpr std::string_view kClassesWithLength[] = {"A",  "C",  "N",   "S",   "B",   "D",    "X",  "AB",
                                                   "AN", "AS", "ANB", "ABS", "ANS", "ANBS", "NK", "NB"};
/// They all mean free text, which has no length.
constexpr std::string_view kFreeText[] = {"ANBSD", "XD", "T"};

template <class List> bool Contains(const List& list, std::string_view text) {
    return std::find(std::begin(list), std::end(list), text) != std::end(list);
}

class SyntaxError {};

/// Reads a template from left to right. Blanks and tabs may stand between any two tokens.
class TemplateParser {
public:
    explicit TemplateParser(std::string_view text) : rest_(text) {}

    std::vector<TemplateItem> Parse() {
        Expect('F');
        Expect('(');
        ParseItems();
        Expect(')');
        do {
            Expect(',');
            ParseQualifier();
        } while (Next() != ':');
        if (rest_.find('\n') != rest_.npos) throw SyntaxError();
        if (qualified_ < items_.size()) items_.clear();
        return std::move(items_);
    }

private:
    struct Group {
        std::size_t first = 0;    // its first item
        bool hasOwnItem = false;  // one outside the groups in it
    };

    void ParseItems() {
        std::vector<Group> open(1);
        do {
            while (Accept('[')) open.push_back({items_.size()});
            ParseItem();
            open.back().hasOwnItem = true;
            while (open.size() > 1 && Accept(']')) {
                if (!open.back().hasOwnItem) throw SyntaxError();
                ++items_[open.back().first].startCount;
                ++items_.back().stopCount;
                open.pop_back();
            }
        } while (Accept(','));

        const auto freeText = std::find_if(items_.begin(), items_.end(),
                                           [](const TemplateItem& item) { return item.classes == "T"; });
        if (open.size() > 1 || !open.front().hasOwnItem || items_.end() - freeText > 1) throw SyntaxError();
    }

    void ParseItem() {
        TemplateItem item;
        while (std::string_view("ABCDKNSTX").find(Next()) != std::string_view::npos) item.classes += Take();
        if (Contains(kFreeText, item.classes)) {
            item.classes = "T";
        } else if (Contains(kClassesWithLength, item.classes)) {
            ParseLength(item.minimumLength, item.maximumLength);
            if ((item.classes == "N" || item.classes == "NK") && Accept('.')) {
                item.minimumDecimals = 1;
                if (Ascii::IsDigit(Next())) ParseLength(item.minimumDecimals, item.maximumDecimals);
            }
        } else {
            throw SyntaxError();
        }
        items_.push_back(std::move(item));
    }

    void ParseLength(std::uint32_t& minimum, std::uint32_t& maximum) {
        minimum = maximum = ToNumber(TakeDigits());
        if (Accept('-')) maximum = ToNumber(TakeDigits());
    }

    /// What is legal for the next item that nothing was said about yet.
    void ParseQualifier() {
        if (qualified_ == items_.size()) throw SyntaxError();
        TemplateItem& item = items_[qualified_++];
        if (Accept('P')) {
            Expect('(');
            do item.words.push_back(TakeWord());
            while (Accept(','));
        } else {
            Expect('V');
            Expect('(');
            Next();
            if (rest_.starts_with("ALL")) {
                rest_.remove_prefix(3);
            } else {
                do item.values.push_back(ParseValue());
                while (Accept(','));
            }
        }
        Expect(')');
    }

    TemplateValue ParseValue() {
        const bool isString = Next() == '"';
        const auto takeOne = [&] { return isString ? TakeString() : TakeNumber(); };
        TemplateValue value{takeOne()};
        if (Accept('-')) value.high = takeOne();
        return value;
    }

    std::string TakeNumber() {
        std::string number;
        if (Accept('-')) number = "-";
        if (number.empty() && Accept('.')) {
            number = "." + std::string(TakeDigits());
        } else {
            number += TakeDigits();
            if (Accept('.')) number += "." + std::string(TakeDigits());
        }
        if (Next() == 'K' || Next() == 'M') number += Take();
        return number;
    }

    std::string TakeString() {
        if (Next() != '"') throw SyntaxError();
        const std::size_t end = rest_.find_first_not_of(kStringCharacters, 1);
        if (end == rest_.npos || rest_[end] != '"') throw SyntaxError();
        return std::string(TakeFront(end + 1));
    }

    std::string TakeWord() {
        const std::string_view word = TakeRun(kWordCharacters);
        if (word.size() > kLongestWord) throw SyntaxError();
        return std::string(word);
    }

    std::string_view TakeDigits() { return TakeRun(kDigits); }

    /// As many of the characters as follow, at least one.
    std::string_view TakeRun(std::string_view characters) {
        Next();
        const std::size_t end = std::min(rest_.find_first_not_of(characters), rest_.size());
        if (end == 0) throw SyntaxError();
        return TakeFront(end);
    }

    static std::uint32_t ToNumber(std::string_view digits) {
        std::uint32_t number = 0;
        if (std::from_chars(digits.data(), digits.data() + digits.size(), number).ec != std::errc())
            throw SyntaxError();
        return number;
    }

    /// The next character that is no blank; 0 at the end.
    char Next() {
        rest_.remove_prefix(std::min(rest_.find_first_not_of(" \t"), rest_.size()));
        return rest_.empty() ? '\0' : rest_.front();
    }

    char Take() {
        const char c = Next();
        rest_.remove_prefix(1);
        return c;
    }

    std::string_view TakeFront(std::size_t length) {
        const std::string_view front = rest_.substr(0, length);
        rest_.remove_prefix(length);
        return front;
    }

    bool Accept(char c) {
        if (Next() != c) return false;
        rest_.remove_prefix(1);
        return true;
    }

    void Expect(char c) {
        if (!Accept(c)) throw SyntaxError();
    }

    std::string_view rest_;
    std::vector<TemplateItem> items_;
    std::size_t qualified_ = 0;  // so many items have their qualifier
};

}  // namespace

std::optional<std::vector<TemplateItem>> ParseFieldTemplate(std::string_view text) {
    try {
        return TemplateParser(text).Parse();
    } catch (const SyntaxError&) {
        return std::nullopt;
    }
}

}  // namespace Legacy
