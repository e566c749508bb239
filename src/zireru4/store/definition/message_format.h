#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "zireru4/store/definition/segment_structure.h"
#include "zireru4/store/stored.h"

namespace Zireru4::Definition {

class MessageAutomata;
struct Standard;

/// The definition of one message. Read-only once BuildIndexes has run.
struct MessageFormat {
    MessageFormat(Heap* heap, Standard* standard);

    void AddSetFormat(SetFormat* setFormat);  ///< under its format identifier
    /// Numbers the structure, fills the maps and takes the assigned values out of the rules. Returns what is
    /// wrong with rules; those that ask for the impossible are left out. Throws when there are more
    /// components than numbers.
    std::vector<std::string> BuildIndexes();

    const SegmentComponent* FindSegmentComponent(int automatNumber) const;  ///< null for unrecognised lines
    const SetFormatPosition* FindComponentSetFormatPosition(int automatNumber) const;
    const SetFormatPosition* FindSetFormatPosition(int setSequenceNumber) const;
    const SegmentStructure* FindSegmentStructure(int setSequenceNumber) const;
    const SetFormat* FindSetFormatById(std::string_view identifier) const;
    int GetLastAutomatNumber() const;
    const MessageAutomata& GetAutomaton() const;  ///< built once per process

    Ref<Standard> standard;
    Text name;        ///< "MtfIdentifier": the MTF id by which hosts name the message
    Text identifier;  ///< "MtfName"
    Text xmlName;
    List<Text> rules;
    Ref<SegmentStructure> mainStructure;
    Ref<SegmentStructure> specialStructure;  ///< the special places at message level

    TextMap<Ref<SetFormat>> setFormats;                   ///< by identifier and by format identifier
    Map<std::int32_t, Ref<SegmentComponent>> components;  ///< by automaton number
    Map<std::int32_t, Ref<SetFormatPosition>> positionsBySequence;
    Map<std::int32_t, Ref<SegmentStructure>> segmentsBySequence;  ///< by the numbers of their first sets
};

}  // namespace Zireru4::Definition
