#pragma once

#include <deque>
#include <optional>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "zireru4/message/automaton_moves.h"
#include "zireru4/message/text_scanner.h"
#include "zireru4/sn/evaluation/definition.h"
#include "zireru4/sn/evaluation/prepared_rule.h"
#include "zireru4/store/definition/message_automata.h"
#include "zireru4/store/definition/value_check.h"

namespace Zireru4 {

/// How the line of a set is read and checked.
enum class SetShape { Linear, FreeText, Columnar, Gentext };

/// A format that a field position allows.
class FormatEntry {
public:
    explicit FormatEntry(const Definition::AssignedFieldFormat& format)
        : format_(&format), descriptor_(format.descriptor), justification_(format.justification),
          isComposite_(format.fieldFormat->IsComposite()) {}

    std::string_view Descriptor() const { return descriptor_; }
    Definition::Justification Justification() const { return justification_; }
    bool IsComposite() const { return isComposite_; }
    const Definition::ValueCheck& Values() const;  ///< made at the first question

private:
    const Definition::AssignedFieldFormat* format_;
    std::string_view descriptor_;
    Definition::Justification justification_;
    bool isComposite_;
    mutable const Definition::ValueCheck* values_ = nullptr;
};

/// A field position of a set.
struct FieldEntry {
    const Definition::FieldFormatPosition* position;
    int automatNumber;  ///< of the first format
    bool required;
    bool inGroup;
    ScanMode scanMode;  ///< how far its text goes
    std::vector<FormatEntry> formats;
    std::size_t withoutData;  ///< index of the format of "-"
};

struct PlaceEntry;

/// A set format as a message uses it.
struct SetEntry {
    const Definition::SetFormat* format;
    SetShape shape;
    bool unrecognised;                      ///< holds lines that no set of the message fits
    std::vector<FieldEntry> fields;         ///< by position
    std::vector<const PlaceEntry*> places;  ///< where the set may stand, in the order of the definition
};

/// A place of the message: a set position or a segment.
struct PlaceEntry {
    const Definition::SegmentComponent* component;
    const Definition::SetFormatPosition* setPosition;  ///< null for a segment
    const SetEntry* set;                               ///< null for a segment
    int automatNumber;
    int setSequenceNumber;  ///< 0 for a segment
};

/// What a message format says, laid out for reading messages. What takes time is made when a message first
/// needs it: checks of values, moves, and the rules.
class MessageIndex final : public SN::DefinitionForRules {
public:
    /// The one that this process keeps beside the automaton of the format. When it remembers too many moves,
    /// it forgets them here: what an earlier operation has got from it is void.
    static const MessageIndex& ForOperation(const Definition::MessageFormat& format);

    explicit MessageIndex(const Definition::MessageFormat& format);
    MessageIndex(const MessageIndex&) = delete;
    MessageIndex& operator=(const MessageIndex&) = delete;

    const Definition::MessageFormat& Format() const { return format_; }
    const SetEntry* FindSet(std::string_view identifier) const;  ///< the word that opens a set line
    const SetEntry* Unrecognised() const;                        ///< null when the standard has no such set
    const PlaceEntry* PlaceAt(int automatNumber) const;          ///< a set or segment; 995 to 997 too
    const PlaceEntry* PlaceOf(const Definition::SegmentComponent& component) const;

    const SN::RuleSet& Rules() const;  ///< prepared at the first call

    AutomatonMoves& NodeMoves() const { return nodeMoves_; }  ///< moves for trees: segments are nodes
    AutomatonMoves& SetMoves() const { return setMoves_; }    ///< moves for flat lists of sets

    std::string_view GetSegmentName(int firstSetNumber) const override;
    std::string_view GetSetName(int setNumber) const override;
    std::string_view GetSetXmlName(int setNumber) const override;
    std::optional<int> GetSetNumber(int production) const override;
    std::optional<int> GetFirstAutomatNumber(int production) const override;
    SN::NodeNumbers GetNodeNumbers(int setProduction, std::uint32_t fieldPosition) const override;
    SN::FieldFormatRef GetFieldNumbers(int setProduction, int field) const override;

private:
    const SetEntry* AddSet(const Definition::SetFormat& format);
    const PlaceEntry* AddPlace(const Definition::SegmentComponent& component);

    const Definition::MessageFormat& format_;
    std::deque<SetEntry> sets_;
    std::deque<PlaceEntry> places_;
    std::unordered_map<std::string_view, const SetEntry*> setsByIdentifier_;
    std::unordered_map<const Definition::SetFormat*, SetEntry*> setsByFormat_;
    std::vector<const PlaceEntry*> placesByNumber_;
    std::unordered_map<const Definition::SegmentComponent*, const PlaceEntry*> placesByComponent_;
    mutable SN::StepNumbers ruleSteps_;
    mutable std::optional<SN::RuleSet> rules_;
    mutable AutomatonMoves nodeMoves_;
    mutable AutomatonMoves setMoves_;
};

}  // namespace Zireru4
