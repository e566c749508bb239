#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "zireru4/store/definition/entries.h"
#include "zireru4/store/stored.h"

namespace Zireru4::Definition {

struct ElementalFieldFormat;
struct CompositeFieldFormat;

/// "0012/003": the key by which sets, rules and hosts name a field format.
std::string MakeFfirnFudnKey(std::uint32_t ffirn, std::uint32_t fudn);

/// What every field format has. A member of the elemental or composite format that it describes; never alone.
struct FieldFormat {
    FieldFormat(Heap* heap, ElementalFieldFormat* elemental, CompositeFieldFormat* composite);

    bool IsComposite() const { return !elemental; }
    bool IsFreeText() const;
    bool KeepsLines() const;    ///< line ends belong to its values; in others they have only cut one
    bool KeepsMarkers() const;  ///< so do field markers: only the end of the set ends a value
    std::string GetFirnFudn() const;
    void AddPattern(std::string_view xsdPattern);          ///< adapts it to single characters
    void AddComposedPattern(std::string_view characters);  ///< one bracket expression of these characters
    bool ContainsIndividualValue(std::string_view value) const;
    /// Checks a field of a message: the no-data marker "-" is valid for every format.
    ErrorCode Validate(std::string_view value, std::string* illegal = nullptr) const;
    ErrorCode CheckAndSplit(std::string_view value, std::vector<std::string>& parts) const;

    Text name;  ///< of the type in the schema
    Text fudName, explanation;
    List<Text> characterPatterns;         ///< each matches one character that the field may hold
    Ref<ElementalFieldFormat> elemental;  ///< one of these two is set
    Ref<CompositeFieldFormat> composite;
    std::uint32_t ffirn = 0, fudn = 0;
};

enum class FieldKind : std::int32_t {
    Instructive = 0,
    IntegerRange = 1,
    AlphaNumericRange = 2,
    DecimalRange = 3,
    NoValues = 4,
    IndividualValues = 5,
    FreeText = 6,
    Undefined = 7,
};

/// A field that holds one value.
struct ElementalFieldFormat {
    explicit ElementalFieldFormat(Heap* heap);

    /// Checks a value as such, as components of composites are: here "-" is a value like any other.
    ErrorCode Validate(std::string_view value, std::string* illegal = nullptr) const;
    bool IsValid(std::string_view value) const;  ///< the same without looking for the reason
    bool IsNumber() const { return kind == FieldKind::IntegerRange || kind == FieldKind::DecimalRange; }
    char GetTypeCode() const;
    std::string GetRangeMinimumText() const;
    std::string GetRangeMaximumText() const;

    FieldFormat format;
    FieldKind kind = FieldKind::Undefined;
    std::uint32_t minimumLength = 0, maximumLength = 0;  ///< in characters
    bool instructive = false;  ///< described by patterns; MatchFieldText prefers a list of values
    bool blankSpace = false;   ///< a blank is a value: XML-MTF preserves it
    // Of these five the one that `kind` names is set; free text may have none.
    Ref<Entry::Instructive> instructiveEntry;
    Ref<Entry::Range::Integer> integerRange;
    Ref<Entry::Range::AlphaNumeric> alphaNumericRange;
    Ref<Entry::Range::Decimal> decimalRange;
    Ref<Entry::ListEntry> listEntry;
};

/// A field whose value is the values of its elements one after the other, without separators.
struct CompositeFieldFormat {
    explicit CompositeFieldFormat(Heap* heap);

    ErrorCode Validate(std::string_view value) const;
    ErrorCode CheckAndSplit(std::string_view value, std::vector<std::string>& parts) const;
    /// Strict: every part is valid, or nothing is split. Otherwise each element takes as much as it can hold.
    ErrorCode Split(std::string_view value, std::vector<std::string>& parts, bool strict) const;
    /// A text for each element of a value that may be wrong: cut strictly where that is possible, else by
    /// length. Those that the value is too short for are empty.
    std::vector<std::string> SplitAnyValue(std::string_view value) const;
    const ElementalFieldFormat* FindElement(int number) const;  ///< from 1; null outside
    std::uint32_t GetMinimumLength() const;
    std::uint32_t GetMaximumLength() const;

    FieldFormat format;
    List<Text> elementNames;  ///< XML names, parallel to `elements`
    List<Ref<ElementalFieldFormat>> elements;
};

enum class Justification : std::int32_t { None = 0, Left = 1, Right = 2 };

/// One of the field formats that a field position allows.
struct AssignedFieldFormat {
    AssignedFieldFormat(Heap* heap, FieldFormat* fieldFormat);

    Ref<FieldFormat> fieldFormat;
    Text descriptor;   ///< written before ":" in MTF text; empty when none
    Text elementName;  ///< its XML element
    Text defaultVariable, useDescription;
    Justification justification = Justification::None;
    std::int32_t index = 0;  ///< from 0, within the position
};

}  // namespace Zireru4::Definition
