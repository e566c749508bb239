#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

#include <dunex/plain_types.h>

#include "api/plain/special_sets.h"

/// What a message consists of, as both back-ends tell it to code that serves them alike.
///
/// These are plain structs that a test can write down. Their texts belong to the definition that they were
/// made from, and last as long as it does.
namespace Shared {

/// An elemental field of a composite one.
struct ComponentNames {
    std::string_view fieldId = {}, className = {}, name = {}, label = {};
};

/// By the occurrence of a field: it may not be empty. Only a mandatory one may say that there are no data.
constexpr bool IsRequired(char occurrence) {
    return occurrence == 'M' || occurrence == 'R';
}

/// By the occurrence of a field: a text may go on with the next one in its place.
constexpr bool MayBePassedOver(char occurrence) {
    return occurrence == 'S';
}

/// A field that may stand at a position of a set.
struct FieldAlternative {
    std::string_view fieldId = {}, className = {}, name = {}, descriptor = {}, label = {}, mfsLabel = {},
                     noDataMarker = {};
    char kind = 'E';             ///< 'E' elemental, 'C' composite, 'T' template, 'F', 'f' or 'B' free text
    char occurrence = 'O';       ///< 'M' mandatory, 'R' with a value, 'S' may be passed over, else optional
    char justification = 0;      ///< 'L' or 'R', in columns
    char legalValuesType = 'N';  ///< 'V' values, 'R' ranges, 'B' both, 'N' none
    /// For conditions of legacy catalogues: what they compare the value as, 'I' a whole number, 'F' a decimal
    /// one or 'S' a text, and the marker for missing data of the field's own class.
    char acnType = 0, acnNoDataMarker = 0;
    int position = 0;                          ///< from 1. Alternatives of one position follow each other
    int group = 0;                             ///< 0: the field does not repeat
    int minimumLength = 0, maximumLength = 0;  ///< in characters
    std::uint32_t characterMask = 0;           ///< of CLASS_CHARACTERS_T
    /// Of a composite field; for a template as many as it has elements.
    std::vector<ComponentNames> components = {};

    bool IsComposite() const { return kind == 'C'; }
    bool HasTemplate() const { return kind == 'T'; }
    bool IsMandatory() const { return occurrence == 'M'; }
};

struct PositionName {
    int position = 0;
    std::string_view name = {}, label = {}, mfsLabel = {};
};

/// What a message, class or set says about the value of a field.
struct DefaultValue {
    int setNumber = 0;  ///< the row of the set, bounds of segments included
    int position = 0;
    char operatorCode = 0;  ///< '!' forces the value
    std::string_view value = {};
};

struct SetDefinition {
    std::string_view sfi = {}, className = {}, name = {}, columnHeader = {};
    char type = 'L';  ///< 'L' linear, 'C' columnar, 'S' SCODAF, 'F', 'f' or 'O' free text
    int positionCount = 0, firstRepeated = 0, lastRepeated = 0;
    std::vector<FieldAlternative> alternatives = {};
    std::vector<PositionName> positions = {};
    std::vector<DefaultValue> defaults = {};  ///< without set number

    bool IsColumnar() const { return type == 'C'; }
    /// By its number among the alternatives, from 1; null when there is none.
    const FieldAlternative* FindField(int number) const {
        return number >= 1 && number <= std::ssize(alternatives) ? &alternatives[std::size_t(number) - 1]
                                                                 : nullptr;
    }
};

/// A row of a message's set sequence, or one of its special sets.
struct IndexedSet {
    std::string_view sfi = {}, className = {}, name = {};
    std::string_view label = {};  ///< the XML name, where the definition brings one
    char occurrence = 'O';
    bool segmentStart = false, segmentEnd = false;
    bool initial = false;  ///< opens a segment, or a choice in it
    bool repeatable = false;
    int position = 0;       ///< number of the row; 0 for special sets
    int setNumber = 0;      ///< counts sets only; a SpecialSetNumber for special sets
    int parentSegment = 0;  ///< row of the "(START)" around it, which is that of an "(END)"; 0 at the top
    int lastRow = 0;        ///< of a "(START)" the row of its "(END)", of other rows their own
    int sequenceGroupStart = 0;  ///< first row of the sets of free order that this one belongs to; else 0
    /// The same object wherever the set stands; null for bounds, and when the catalogue cannot tell.
    const SetDefinition* definition = nullptr;

    bool IsMandatory() const { return occurrence == 'M'; }
    /// Without any field when there is no definition.
    const SetDefinition& Definition() const;
};

/// How many special sets there are, see SpecialSetNumber.
inline constexpr int kSpecialSets = 4;

/// What a message consists of, laid out for work on one message.
struct DefinitionIndex {
    /// The set with the number of a row, or of a special set; null otherwise.
    const IndexedSet* FindSet(int number) const;
    /// The value that the definition forces on a field of a set. The first default that names the field
    /// decides, those of class and message, which go by the row, before those of the set.
    std::optional<std::string_view> ForcedValue(const IndexedSet& set, const FieldAlternative& field,
                                                int row) const;
    /// With which a field says that it has no data; empty when it cannot.
    std::string_view NoDataMarker(const FieldAlternative& field) const;

    int RowCount() const { return static_cast<int>(sets.size()) - kSpecialSets; }

    std::string_view catalogueId = {}, className = {}, messageId = {}, messageName = {};
    CLASS_DEFINITION_T classDefinition{};
    char decimalPoint = '.';  ///< of numbers in messages of the class
    int remarksPosition = 0;  ///< where a set for information on the message may stand; 0 for none
    bool binary = false;
    std::vector<IndexedSet> sets = {};        ///< the four special ones, then the rows: row n is sets[n + 3]
    std::vector<DefaultValue> defaults = {};  ///< those of the class, then those of the message
};

}  // namespace Shared
