#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

#include "zireru4/store/definition/set_format.h"
#include "zireru4/store/stored.h"

namespace Zireru4::Definition {

struct Alternative;
struct SegmentStructure;
struct SetFormatPosition;

/// One member of an alternative: a set position or a nested segment. Here stands what both have.
struct SegmentComponent {
    bool IsSegmentStructure() const { return isSegment; }
    SegmentStructure* AsSegment();  ///< null for a set position
    const SegmentStructure* AsSegment() const;
    SetFormatPosition* AsSetPosition();  ///< null for a segment
    const SetFormatPosition* AsSetPosition() const;
    int GetLastAutomatNumber() const;           ///< the closing number of a segment
    std::string_view GetSetFormatName() const;  ///< the set's identifier; "" for a segment
    bool IsInNestedSegment() const;             ///< below the top segment
    /// 'M' for what must come, else the letter of the definition.
    char GetOccurrence() const { return required ? 'M' : occurrence; }
    bool IsRepeatable() const { return static_cast<std::uint32_t>(maximumRepeatability) > 1; }

    Ref<Alternative> alternative;  ///< that holds it; a top segment has none
    Text name;                     ///< "SetFormatPositionName" or "SegmentStructureName"
    Text xmlName;
    std::int32_t automatNumber = 0;
    std::int32_t minimumRepeatability = 0;
    std::int32_t maximumRepeatability;  ///< new: 0 for a set, kUnbounded for a segment
    bool required;                      ///< new: false for a set, true for a segment
    char occurrence = 'O';

protected:
    SegmentComponent(Heap* heap, bool isSegment);
    bool isSegment;
};

/// The set sequence number of sets of free text that stand within the message.
inline constexpr int kFreeTextNumber = 998;

/// One place of a message at which a set stands.
struct SetFormatPosition : SegmentComponent {
    explicit SetFormatPosition(Heap* heap);

    bool HasAssignedValue(std::uint32_t fieldNumber) const { return assignedValues.count(fieldNumber) != 0; }
    std::string_view GetAssignedValue(std::uint32_t fieldNumber) const;  ///< "" when none

    Ref<SetFormat> setFormat;
    std::int32_t setSequenceNumber = 0;  ///< "setSeq"; -1 without one; or kFreeTextNumber
    /// The special sets may stand behind it, as behind all sets that are no free text: MessageAutomata has
    /// them.
    bool hasFollowers = false;
    Text useDescription;
    Map<std::uint32_t, Text> assignedValues;  ///< what the message's rules fix, by field number
};

/// A segment: the sequence of its alternatives.
struct SegmentStructure : SegmentComponent {
    explicit SegmentStructure(Heap* heap);

    const Alternative* FindAlternative(std::string_view componentName) const;
    std::vector<int> CollectSetSequenceNumbers() const;  ///< of the set positions in the first alternative

    List<Ref<Alternative>> alternatives;
    std::int32_t closingNumber = 0;
};

enum class AlternativeKind : std::int32_t {
    Unknown = 0,
    Plain = 1,
    OneRequired = 2,         ///< "Mutually Exclusive, One Required"
    NoneRequired = 3,        ///< "Mutually Exclusive, None Required"
    AtLeastOneRequired = 4,  ///< the import never makes it
};

/// A single component, or a choice among components.
struct Alternative {
    explicit Alternative(Heap* heap) : components(heap) {}

    bool IsRequired() const;
    bool IsExclusive() const;  ///< only one of the components may be there
    /// By set identifier or XML name, also inside nested segments.
    const SegmentComponent* FindComponent(std::string_view name) const;
    int GetFirstAutomatNumber() const;  ///< -1 when empty
    int GetLastAutomatNumber() const;

    AlternativeKind kind = AlternativeKind::Plain;
    bool required = false;
    List<Ref<SegmentComponent>> components;
    Ref<SegmentStructure> parentSegment;
};

}  // namespace Zireru4::Definition
