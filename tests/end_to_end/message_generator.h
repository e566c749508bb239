#pragma once

#include <cstddef>
#include <cstdlib>
#include <random>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

/// Writes messages of the sample standard in the form in which the engine writes them. Optional parts,
/// repetitions and values come by chance; the same seed gives the same messages.
class MessageGenerator {
public:
    explicit MessageGenerator(unsigned seed) : random_(seed) {}

    /// A message that has all sets and values as its definition wants them. It may break relational rules.
    std::string Message() {
        text_.clear();
        const int kind = Number(0, 2);
        Set("MSGID", {Pick({"HUT REPORT", "BED REQUEST", "SUPPLY ORDER"}, kind), "RARUVUZO", "1.0"});
        Set("HUT", {Hut(), Square(), Chance() ? "R0" + Digits(1, 9) : Chance() ? Digits(10000, 99999) : "-"});
        if (kind == 0) WriteReport();
        if (kind == 1) Repeat(1, 4, [this] { WriteParty(); });
        if (kind == 2) WriteOrder();
        if (Chance()) text_ += "GREETING/" + FreeText() + "//\n";
        text_.pop_back();
        return text_;
    }

    /// The same message with one to three faults: a set, a marker or a line end is gone or too much, sets
    /// have changed places, characters are wrong, or the end is missing.
    std::string Damage(std::string text) {
        Repeat(1, 3, [&] { DamageOnce(text); });
        return text;
    }

private:
    using Column = std::pair<std::string_view, int>;  ///< header, and width: negative on the right

    // ---- Messages

    void WriteReport() {
        Repeat(1, 4, [this] {
            Set("WEATHER", {Time(), Digits(-40, 40), Pick({"CLEAR", "CLOUDY", "FOG", "RAIN", "SNOW"}),
                            Optional(Decimal(0, 99, 1))});
        });
        if (Chance()) {
            std::vector<std::string> fields = {Digits(0, 120)};
            Repeat(0, 9, [&] { fields.insert(fields.end(), {Date(), Digits(0, 120)}); });
            Set("BEDS", fields);
        }
        if (Chance()) {
            WriteClosure();
        } else {
            Repeat(1, 4, [this] {
                WriteParty();
                if (Chance()) WriteWalkers();
            });
        }
        Repeat(0, 3, [this] { WriteTrail(); });
        if (Chance()) Set("GENTEXT", {"NEWS", FreeText()});
        if (Chance()) Set("GENTEXT", {"LOST AND FOUND", FreeText()});
    }

    void WriteTrail() {
        Set("TRAIL", {Hut(), Pick({"GOOD", "WET", "ICY", "CLOSED"}), Optional(Decimal(1, 499, 1))});
        const int way = Number(0, 2);
        if (way == 1) Set("DETOUR", {Words(3, 30), Optional(Decimal(1, 499, 1))});
        if (way == 2) WriteClosure();
        Repeat(0, 3, [this] {
            const int place = Number(0, 2);
            Set("DAMAGE", {Pick({"BRIDGE", "ROPE", "SIGN", "TREE"}), place == 0   ? "AT:" + Square()
                                                                     : place == 1 ? "KM:" + Decimal(1, 499, 1)
                                                                                  : Words(3, 30)});
            if (Chance()) WriteMaterial();
        });
    }

    void WriteOrder() {
        Set("DELIVERY", {Date(), Pick({"CABLEWAY", "MULE"}), Optional(Time())});
        WriteMaterial();
        if (Chance()) Set("ACCOUNT", {Money()});
    }

    void WriteParty() { Set("PARTY", {Words(2, 20), Digits(1, 30), Date(), Optional(Date())}); }
    void WriteClosure() { Set("CLOSED", {Pick({"ROCKFALL", "SEASON", "SNOW", "WORKS"}), Optional(Date())}); }

    void WriteWalkers() {
        Table("WALKERS", {{"NAME", 20}, {"AGE", -3}, {"MEAL", 0}}, [this] {
            return std::vector{Words(2, 20), Optional(Digits(0, 99)),
                               Pick({"ANY", "CHILD", "NONE", "VEGAN"})};
        });
    }
    void WriteMaterial() {
        Table("MATERIAL", {{"ARTICLE", 18}, {"AMOUNT", -6}, {"UNIT", 4}, {"PRICE", -7}}, [this] {
            return std::vector{Words(2, 18), Decimal(5, 5000, 1), Pick({"BOX", "KG", "L", "M", "PCS"}),
                               Optional(Money())};
        });
    }

    // ---- Sets

    void Set(std::string_view identifier, const std::vector<std::string>& fields) {
        text_ += identifier;
        for (const std::string& field : fields) text_ += "/" + field;
        EndSet();
    }

    template <class MakeRow>
    void Table(std::string_view identifier, const std::vector<Column>& columns, MakeRow makeRow) {
        text_ += identifier;
        text_ += '\n';
        for (const auto& [header, width] : columns) {
            const bool isLast = header == columns.back().first;
            text_ += "/" + Aligned(std::string(header), isLast ? 0 : std::abs(width));
        }
        Repeat(1, 4, [&] {
            text_ += '\n';
            const std::vector<std::string> row = makeRow();
            for (std::size_t i = 0; i < row.size(); ++i) text_ += "/" + Aligned(row[i], columns[i].second);
        });
        EndSet();
    }

    static std::string Aligned(std::string value, int width) {
        const std::size_t length = static_cast<std::size_t>(std::abs(width));
        if (value.size() < length) value.insert(width < 0 ? 0 : value.size(), length - value.size(), ' ');
        return value;
    }

    /// Any set may have an amplification and a narrative behind it, but no narrative stands directly behind
    /// the first set.
    void EndSet() {
        text_ += "//\n";
        if (Number(0, 7) == 0) text_ += "AMPN/" + FreeText() + "//\n";
        const bool isSecondSet = text_.find("//\n") == text_.size() - 3;
        if (!isSecondSet && Number(0, 7) == 0) text_ += "NARR/" + FreeText() + "//\n";
    }

    // ---- Values

    std::string Hut() { return Letters(1, 1) + Words(2, 15); }
    std::string Square() {
        return std::string(1, static_cast<char>('A' + Number(0, 7))) + " " + Digits(1, 20);
    }
    std::string Time() { return Padded(Number(0, 23)) + Padded(Number(0, 59)); }
    std::string Date() { return Padded(Number(1, 31)) + Pick({"JAN", "MAY", "SEP", "DEC"}); }
    std::string Money() { return (Chance() ? "-" : "") + Decimal(1, 99999, 2); }
    std::string Optional(std::string value) { return Chance() ? value : "-"; }
    std::string Digits(int from, int to) { return std::to_string(Number(from, to)); }
    std::string Letters(int from, int to) { return OfCharacters("ABCDEFGHIJKLMNOPQRSTUVWXYZ", from, to); }
    std::string Words(int from, int to) {
        return Letters(1, 1) + OfCharacters("AEIOU  NRST", from - 2, to - 2) + Letters(1, 1);
    }

    /// Lines of everything that free text may hold. A marker that does not end the set stands in an address.
    std::string FreeText() {
        std::string text;
        Repeat(1, 4, [&] {
            if (!text.empty()) text += Chance() ? "\n" : Pick({"://", "/", ": ", ",", "\t", "  ", "\n "});
            text += Letters(1, 1) + OfCharacters("ABCDEFGHIJ 0123456789 .,()?-", 0, 40) + Letters(1, 1);
        });
        return text;
    }

    std::string Decimal(int from, int to, int places) {
        std::string digits = Digits(from, to);
        const std::size_t length = static_cast<std::size_t>(places) + 1;
        if (digits.size() < length) digits.insert(0, length - digits.size(), '0');
        return digits.insert(digits.size() - length + 1, ".");
    }
    static std::string Padded(int number) { return (number < 10 ? "0" : "") + std::to_string(number); }

    std::string OfCharacters(std::string_view characters, int from, int to) {
        std::string value(static_cast<std::size_t>(Number(from, to)), ' ');
        for (char& c : value) c = characters[Index(characters.size())];
        return value;
    }

    // ---- Damage

    void DamageOnce(std::string& text) {
        if (text.empty()) return;
        const std::size_t at = Index(text.size());
        switch (Number(0, 6)) {
        case 0:  // a set is gone
            TakeSet(text);
            break;
        case 1: {  // a set stands elsewhere
            const std::string set = TakeSet(text);
            text.insert(StartOfSet(text), set);
            break;
        }
        case 2: {  // a set stands there twice
            const std::size_t start = StartOfSet(text);
            text.insert(StartOfSet(text), text.substr(start, EndOfSet(text, start) - start));
            break;
        }
        case 3: {  // a marker is another one
            const std::size_t marker = text.find('/', at);
            if (marker != text.npos) text.replace(marker, 1, Pick({"", "//", ":", " ", "/ ", "///"}));
            break;
        }
        case 4: {  // a line end is another one
            const std::size_t lineEnd = text.find('\n', at);
            if (lineEnd != text.npos)
                text.replace(lineEnd, 1, Pick({"", "\r\n", "\n\n", " \n", "\r", "\n/"}));
            break;
        }
        case 5:  // characters that belong to nobody
            text.replace(at, 1, Pick({"-", "x", "\x7F", "\x01", "\xC3\xA4", "<", "//\n", "\n"}));
            break;
        default:  // the text ends too early
            text.resize(at);
        }
    }

    static std::size_t EndOfSet(const std::string& text, std::size_t start) {
        const std::size_t end = text.find("//\n", start);
        return end == text.npos ? text.size() : end + 3;
    }
    std::size_t StartOfSet(const std::string& text) {
        return text.empty() ? 0 : EndOfSet(text, Index(text.size())) % text.size();
    }
    std::string TakeSet(std::string& text) {
        const std::size_t start = StartOfSet(text);
        const std::string set = text.substr(start, EndOfSet(text, start) - start);
        text.erase(start, set.size());
        return set;
    }

    // ---- Chance

    // Not the distributions of the library: they differ between libraries.
    std::size_t Index(std::size_t size) { return random_() % size; }
    int Number(int from, int to) {
        return from + static_cast<int>(Index(static_cast<std::size_t>(to - from + 1)));
    }
    bool Chance() { return Number(0, 1) == 1; }

    std::string Pick(const std::vector<std::string>& values) { return values[Index(values.size())]; }
    static std::string Pick(const std::vector<std::string>& values, int index) {
        return values[static_cast<std::size_t>(index)];
    }
    template <class Action> void Repeat(int from, int to, Action action) {
        for (int count = Number(from, to); count > 0; --count) action();
    }

    std::mt19937 random_;
    std::string text_;
};
