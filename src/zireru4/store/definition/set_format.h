#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "zireru4/store/definition/field_format.h"
#include "zireru4/store/stored.h"

namespace Zireru4::Definition {

/// How often something may come that a schema calls "unbounded".
inline constexpr std::int32_t kUnbounded = 2147483646;

/// One field position of a set.
struct FieldFormatPosition {
    explicit FieldFormatPosition(Heap* heap);

    bool IsRequired() const { return minimum != 0; }
    bool HasSeveralFieldFormats() const { return assignedFieldFormats.size() > 1; }
    bool IsFreeText() const;  ///< the first format decides
    bool KeepsLines() const;  ///< as soon as one of its formats does
    bool KeepsMarkers() const;
    /// The automaton number behind that of its last assigned field format.
    int EndNumber() const { return automatNumber + static_cast<int>(assignedFieldFormats.size()); }
    const AssignedFieldFormat* FindAssignedFieldFormat(std::string_view xmlName) const;
    const AssignedFieldFormat* ElementFromAutomatNumber(int number) const;  ///< throws std::out_of_range
    std::uint32_t GetColumnWidth() const;
    /// Cuts "ETA:121400" at the first ":"; answers "ETA" and leaves "121400".
    static std::string_view SplitDescriptor(std::string_view& text);
    /// The format that a field text of a set line fits, without its descriptor; leaves in `text` the value as
    /// it was tested. An elemental format need not be tested; `isAccepted` becomes true when it was and
    /// allows the value.
    const AssignedFieldFormat* MatchFieldText(std::string_view descriptor, std::string_view& text,
                                              bool ignoreDescriptors, bool* isAccepted = nullptr) const;
    void NumberAssignedFieldFormats();

    List<Ref<AssignedFieldFormat>> assignedFieldFormats;
    Text name;  ///< "FieldFormatPositionName", else the element's name
    Text xmlName, columnHeader, positionConcept;
    std::int32_t minimum = 0, maximum = 0;  ///< "minOccurs", "maxOccurs"
    bool nillable = false;
    std::int32_t positionNumber = 0;       ///< from 1
    std::int32_t automatNumber = 0;        ///< of its first assigned field format, within the set, from 1
    std::int32_t groupAutomatNumber = -1;  ///< of the first field of its group; -1 outside the group
    char occurrence = 'O';                 ///< 'O' optional, 'M' mandatory, 'C' conditional
};

/// The format of one set, shared by all messages of the standard.
struct SetFormat {
    explicit SetFormat(Heap* heap);

    const FieldFormatPosition* GetFieldFormatPosition(int number) const;  ///< from 1; null outside
    const FieldFormatPosition* FindFieldFormatPosition(std::string_view xmlName) const;
    const FieldFormatPosition* PositionFromAutomatNumber(int number) const;  ///< throws ZOLT::Exception
    const FieldFormat* ElementFromAutomatNumber(int number) const;           ///< throws ZOLT::Exception
    bool IsFreeText() const;                ///< with nothing else in its fields
    int CountFieldPositions() const;        ///< with at least one assigned field format
    int CountAssignedFieldFormats() const;  ///< the highest automaton number of a field
    int FirstGroupPositionIndex() const;    ///< from 0; -1 without a group
    bool GroupBeginsAtFirstField() const;   ///< also true without a group
    bool MayLackGroup() const;              ///< the standard says so, or else the schema
    void NumberPositions();

    List<Ref<FieldFormatPosition>> fieldPositions;
    Text name;              ///< "SetFormatName"
    Text xsdName;           ///< of the set's type in sets.xsd
    Text identifier;        ///< the word that opens the set's line ("setid")
    Text formatIdentifier;  ///< "SetFormatIdentifier"
    bool columnar = false;
    bool freeText = false;              ///< special sets, and those that a message names by their type alone
    std::int32_t specialSetNumber = 0;  ///< a SpecialSetNumber, else 0
    bool hasGroup = false;
    char groupOccurrence = 0;                         ///< as `occurrence` of a field; 0 when nothing says it
    std::int32_t groupMaximum = 1, groupMinimum = 0;  ///< of the "GroupOfFields" element
    Text groupMaximumText, groupMinimumText;  ///< "...RepeatabilityForGroupOfFields"; "-1" for unbounded
};

}  // namespace Zireru4::Definition
