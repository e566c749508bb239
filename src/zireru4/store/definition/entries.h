#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "api/plain/error_codes.h"
#include "zireru4/store/stored.h"

namespace Zireru4::Definition {

namespace Entry {

struct Individual {
    Individual(Heap* heap, std::string_view dataCode, std::string_view dataItem);

    Text dataCode;  ///< the legal value
    Text dataItem, explanation, inputAssistance;
};

struct ListEntry {
    explicit ListEntry(Heap* heap) : individuals(heap) {}
    bool Contains(std::string_view value) const;

    List<Individual> individuals;  ///< in the order of the schema
};

/// Patterns are XSD patterns as the schema writes them, each matched against the whole value.
struct Instructive {
    explicit Instructive(Heap* heap) : patterns(heap), inputAssistance(heap) {}

    List<Text> patterns;
    Text inputAssistance;
};

namespace Range {

struct Integer {
    explicit Integer(Heap* heap);
    bool Contains(std::string_view value) const;

    List<Text> patterns;
    Text lowerBound, upperBound;  ///< decimal; empty reads as 0
    Text inputAssistance;
};

struct Decimal {
    explicit Decimal(Heap* heap);
    bool Contains(std::string_view value) const;

    std::uint32_t minimumDecimalPlaces = 0, maximumDecimalPlaces = 0;
    List<Text> patterns;
    Text lowerBound, upperBound;  ///< as the schema writes them; empty or unreadable reads as 0
    Text inputAssistance;
};

struct AlphaNumeric {
    explicit AlphaNumeric(Heap* heap);

    List<Text> patterns;  ///< all that the check reads
    List<Text> startValues, nextValues, finishValues, omittedValues;
    Text dataType;  ///< "Literal" or "String"
};

}  // namespace Range

/// Whether a text is a number between two bounds, whatever the patterns say of how it is written.
bool IsBetween(std::string_view text, std::string_view lowerBound, std::string_view upperBound);

/// At least one of the patterns matches the whole value.
bool MatchesAny(std::string_view value, const List<Text>& patterns);

/// The pattern check of instructive entries and alphanumeric ranges. `illegal` receives the characters that
/// no character pattern allows.
ErrorCode CheckPatterns(std::string_view value, const List<Text>& patterns,
                        const List<Text>& characterPatterns, std::string* illegal);

}  // namespace Entry
}  // namespace Zireru4::Definition
