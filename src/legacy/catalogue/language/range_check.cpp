#include "legacy/catalogue/language/range_check.h"

#include <algorithm>
#include <charconv>
#include <cstdint>

#include <boost/container/small_vector.hpp>

#include "runtime/ascii.h"
#include "runtime/text_numbers.h"

namespace Legacy {
namespace {

/// Ranges have a full stop for the decimal point of their class. Elsewhere it is like any other character.
std::string AsInRanges(std::string_view value, char decimalPoint) {
    std::string text(value);
    if (decimalPoint == 0) return text;  // the class says nothing
    for (char& c : text) {
        if (c == decimalPoint || c == '.') c = c == decimalPoint ? '.' : decimalPoint;
    }
    return text;
}

bool IsPartOfNumber(char c) {
    return Ascii::IsDigit(c) || c == '.' || c == '-';
}

/// Most numbers are whole: these are read faster.
double ToNumber(std::string_view text) {
    const char* const end = text.data() + text.size();
    std::int64_t whole = 0;
    const auto read = std::from_chars(text.data(), end, whole);
    if (read.ec == std::errc() && read.ptr == end) return static_cast<double>(whole);
    double number = 0;
    std::from_chars(text.data(), end, number);
    return number;
}

/// A run of characters that numbers consist of, or of others.
struct Segment {
    std::string_view text;
    bool numeric = false;
};

using Segments = boost::container::small_vector<Segment, 4>;

Segments Split(std::string_view text) {
    Segments segments;
    while (!text.empty()) {
        const bool numeric = IsPartOfNumber(text.front());
        const auto end =
            std::find_if(text.begin(), text.end(), [&](char c) { return IsPartOfNumber(c) != numeric; });
        const auto length = static_cast<std::size_t>(end - text.begin());
        segments.push_back({text.substr(0, length), numeric});
        text.remove_prefix(length);
    }
    return segments;
}

bool AreEqual(const Segment& left, const Segment& right) {
    return left.text == right.text ||
           (left.numeric && right.numeric && ToNumber(left.text) == ToNumber(right.text));
}

struct DigitCounts {
    int integer = 0, decimal = 0;
};

DigitCounts CountDigits(std::string_view text) {
    DigitCounts digits;
    int* part = &digits.integer;
    for (const char c : text) {
        if (c == '.') part = &digits.decimal;
        *part += Ascii::IsDigit(c);
    }
    return digits;
}

bool IsBetween(int value, int one, int other) {
    return std::min(one, other) <= value && value <= std::max(one, other);
}

class RangeCheck {
public:
    explicit RangeCheck(const RangeSpecification& range) : range_(range) {}

    RangeFinding Check(std::string_view value) const {
        if (range_.isPlain && !value.empty() && std::all_of(value.begin(), value.end(), IsPartOfNumber))
            return CheckNumber(range_.start, range_.finish, value);
        const auto hasDigit = [](std::string_view text) {
            return std::any_of(text.begin(), text.end(), Ascii::IsDigit);
        };
        if (hasDigit(range_.start) || hasDigit(range_.next) || hasDigit(range_.finish))
            return CheckSegments(Split(value));
        return CheckText(range_.start, range_.next, range_.finish, value);
    }

private:
    /// Letters and numbers are judged each by their own part of the range.
    RangeFinding CheckSegments(const Segments& value) const {
        const Segments start = Split(range_.start), next = Split(range_.next), finish = Split(range_.finish);
        if (start.size() > finish.size() || (next.empty() && start.size() < finish.size()) ||
            (!next.empty() && next.size() != finish.size()))
            return RangeFinding::SyntaxError;

        RangeFinding finding = RangeFinding::Legal;
        std::size_t i = 0;
        for (; i < finish.size() && finding == RangeFinding::Legal; ++i) {
            if (i == value.size())  // a shorter start is a value of its own
                return i == start.size() ? RangeFinding::Legal : RangeFinding::DifferentLength;
            // Behind the end of a shorter start the range begins with the next value.
            const bool hasStart = i < start.size();
            const Segment& from = hasStart ? start[i] : next[i];
            const Segment step = hasStart && !next.empty() ? next[i] : Segment{{}, from.numeric};
            if (from.numeric != finish[i].numeric || from.numeric != step.numeric ||
                (hasStart && start.size() < finish.size() && !AreEqual(from, finish[i])))
                return RangeFinding::SyntaxError;

            finding = from.numeric ? CheckNumber(from.text, finish[i].text, value[i].text)
                                   : CheckText(from.text, step.text, finish[i].text, value[i].text);
            if (finding == RangeFinding::SyntaxError) return finding;
        }
        return i < value.size() ? RangeFinding::DifferentLength : finding;
    }

    RangeFinding CheckText(std::string_view start, std::string_view next, std::string_view finish,
                           std::string_view value) const {
        const auto hasPoint = [](std::string_view text) { return text.find('.') != text.npos; };
        if (hasPoint(start) || hasPoint(next) || hasPoint(finish) || start.size() > finish.size() ||
            (!next.empty() && next.size() != finish.size()))
            return RangeFinding::SyntaxError;
        return start.size() == finish.size() ? CheckEqualLengths(start, next, finish, value)
                                             : CheckLongerFinish(start, next, finish, value);
    }

    RangeFinding CheckEqualLengths(std::string_view start, std::string_view next, std::string_view finish,
                                   std::string_view value) const {
        if (value.size() != start.size()) return RangeFinding::DifferentLength;

        // Characters that differ between the start and the next value advance together.
        const auto at = [](std::string_view text, std::size_t i) {
            return static_cast<int>(static_cast<unsigned char>(text[i]));
        };
        int increment = 0;
        std::vector<std::size_t> moving;
        for (std::size_t i = 0; i < next.size(); ++i) {
            const int difference = at(next, i) - at(start, i);
            if (difference == 0) continue;
            if (increment != 0 && difference != increment) return RangeFinding::SyntaxError;
            increment = difference;
            moving.push_back(i);
        }

        if (HitsOmitted(value)) return RangeFinding::OmittedCharacter;

        for (std::size_t i = 0; i < start.size(); ++i) {
            if (std::find(moving.begin(), moving.end(), i) == moving.end() &&
                !IsBetween(at(value, i), at(start, i), at(finish, i)))
                return RangeFinding::CharacterOutOfRange;
        }

        for (int step = 0;; step += increment) {
            bool met = true, reached = false, passed = false;
            for (const std::size_t i : moving) {
                const int character = at(start, i) + step;
                const int left = (at(finish, i) - character) * (increment > 0 ? 1 : -1);
                met = met && character == at(value, i);
                reached = reached || left <= 0;
                passed = passed || (left < 0 && step != 0);
            }
            if (met && !passed) return RangeFinding::Legal;
            if (reached) return RangeFinding::OutOfRange;
        }
    }

    /// "(A, AB, THROUGH AZ)": the start alone, or with something behind it.
    RangeFinding CheckLongerFinish(std::string_view start, std::string_view next, std::string_view finish,
                                   std::string_view value) const {
        if (!finish.starts_with(start)) return RangeFinding::SyntaxError;
        if (!value.starts_with(start)) return RangeFinding::CharacterOutOfRange;
        if (value.size() == start.size()) return RangeFinding::Legal;
        if (next.empty())
            return value.size() <= finish.size() ? RangeFinding::Legal : RangeFinding::DifferentLength;
        const std::size_t length = start.size();
        return CheckText(next.substr(length), {}, finish.substr(length), value.substr(length));
    }

    RangeFinding CheckNumber(std::string_view lowText, std::string_view highText,
                             std::string_view value) const {
        if (!IsNumber(value)) return RangeFinding::NotANumber;
        const double number = ToNumber(value), low = ToNumber(lowText), high = ToNumber(highText);
        if (number < low || number > high) return RangeFinding::NumberOutOfRange;
        if (HitsOmitted(value)) return RangeFinding::OmittedCharacter;

        const DigitCounts digits = CountDigits(value), lowDigits = CountDigits(lowText),
                          highDigits = CountDigits(highText);
        const bool crossesZero = low < 0 && high > 0;
        if (!crossesZero && lowDigits.integer == highDigits.integer &&
            lowDigits.decimal == highDigits.decimal && digits.integer != lowDigits.integer)
            return RangeFinding::NumberOutOfRange;

        if (!range_.decimalPlaces.empty()) {
            const bool fits =
                std::any_of(range_.decimalPlaces.begin(), range_.decimalPlaces.end(), [&](auto& places) {
                    return places.fewest <= digits.decimal && digits.decimal <= places.most;
                });
            return fits ? RangeFinding::Legal : RangeFinding::IllegalDecimalPlaces;
        }
        const auto [fewest, most] = high > 0 ? std::pair(lowDigits.integer, highDigits.integer)
                                             : std::pair(highDigits.integer, lowDigits.integer);
        if (!crossesZero && (digits.integer < fewest || digits.integer > most))
            return RangeFinding::NumberOutOfRange;
        if (digits.decimal > 0 && !IsBetween(digits.decimal, lowDigits.decimal, highDigits.decimal))
            return RangeFinding::IllegalDecimalPlaces;
        return RangeFinding::Legal;
    }

    bool HitsOmitted(std::string_view value) const {
        return std::ranges::any_of(range_.omitted, [&](const std::string& entry) {
            return entry.size() == 1 ? value.find(entry) != value.npos : entry == value;
        });
    }

    const RangeSpecification& range_;
};

}  // namespace

RangeFinding CheckRange(const RangeSpecification& range, std::string_view value, char decimalPoint) {
    switch (range.kind) {
    case RangeSpecification::Kind::Anything:
        return RangeFinding::Legal;
    case RangeSpecification::Kind::Wrong:
        return RangeFinding::SyntaxError;
    case RangeSpecification::Kind::Value:
        return value == range.start ? RangeFinding::Legal : RangeFinding::IllegalValue;
    case RangeSpecification::Kind::Range:
        break;
    }
    return RangeCheck(range).Check(AsInRanges(value, decimalPoint));
}

bool IsBetweenBounds(const RangeSpecification& range, std::string_view text, char decimalPoint) {
    if (range.kind != RangeSpecification::Kind::Range || !IsNumber(range.start) || !IsNumber(range.finish))
        return false;
    const std::optional<double> number = AsNumber(Ascii::Trim(AsInRanges(text, decimalPoint)));
    return number && ToNumber(range.start) <= *number && *number <= ToNumber(range.finish);
}

}  // namespace Legacy
