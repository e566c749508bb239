#pragma once

#include <cstdint>
#include <optional>

#include <boost/container/flat_map.hpp>

#include "api/tree/mtf_visitor.h"
#include "zireru4/message/automaton_walk.h"
#include "zireru4/message/set_content.h"
#include "zireru4/message/tree_errors.h"

// The checks of a tree, be it from a text, from XML or from a host.
//
// The validator visits the nodes and walks over the automaton of the message beside them. Where a node is not
// next, the shortest way to it tells what is missing. It is out of place in a segment that is not its own,
// and where there is no way, or none from there to the nodes that follow. What a set holds is the matter of
// set_content.h. The rules of a message are judged only when its tree is right: see validation.cpp.

namespace Zireru4 {

/// Checks a message tree against the definition of its message: whether segments and sets stand where they
/// may and as often as they may, and what each set holds. Every problem is a finding; a message, however
/// wrong, never throws. One validator serves one call.
class Validator : private Dunex::Engine::MtfVisitor {
public:
    using Node = Dunex::Engine::MtfNode;

    Validator(const Definition::MessageFormat& format, bool reportEmptyRequiredFields);

    /// Where the nodes stand in the text that the tree was read from.
    void SetNodeLocations(NodeLocations* locations) { contentOptions_.locations = locations; }

    /// True when nothing is wrong. With a last number only the part of the message from `first` on is
    /// expected, and repetitions are not counted.
    bool Validate(const Node* root, ValidationErrors& errors, int first = 0, int last = 0);

    /// Checks a field or component that stands in a set: it must have a parent.
    bool ValidateField(const Node* field, ValidationErrors& errors);

private:
    using Component = Definition::SegmentComponent;
    using SetPosition = Definition::SetFormatPosition;
    using Counts = boost::container::flat_map<int, std::uint32_t>;
    struct RepetitionCodes {
        ErrorCode tooFew, tooMany;
    };

    struct OpenSegment {
        const Node* node;
        const OpenSegment* outer;
    };

    void VisitMessage(const Node* tree) override;
    void VisitSegment(const Node* segment) override;
    void VisitSet(const Node* set) override;
    void VisitFieldGroup(const Node* group) override;
    void VisitField(const Node* field) override;

    // The checks. Each adds the findings that its name suggests.
    bool CheckSegmentPlace(const Node* segment, const Component* component);
    void CheckSetPlace(const Node* set, const SetPosition& position);
    bool IsAtItsLevel(const Component& component) const;
    bool IsTooEarly(const Node* node, const Component& component);
    bool JumpBehind(const Component* next, bool reportsMissing = true);
    void ReportMissing(const AutomatonMoves::Transition& passed);
    void CheckRepetitions(const Node* node, const Component& component, RepetitionCodes codes);
    void CheckNarrative(const Node* set);
    void CheckAmplification(const Node* set);
    void CheckContent(const Node* set, const SetPosition& position);

    const Component* ComponentOf(const Node* node) const;
    Counts CountPlaces(const Node* first) const;

    const MessageIndex& index_;
    AutomatonWalk walk_;
    SetContentCheck::Options contentOptions_;
    std::optional<TreeErrors> errors_;

    bool isWhole_ = true;                 ///< the tree is to be the whole message
    bool isMisplaced_ = false;            ///< the present segment is out of place: nobody misses its sets
    const Component* restart_ = nullptr;  ///< what may come behind a part of a message
    Counts counts_;                       ///< how often each component stands beside the present node, or 0
                                          ///< when a finding says that it does so too often
    std::uint32_t setCount_ = 0;          ///< with the present set
    std::uint32_t openSegments_ = 0;      ///< those that were entered and not passed to their end since
    const Component* level_ = nullptr;    ///< the segment around the present node; null where nobody knows
    const OpenSegment* open_ = nullptr;   ///< around the present node, whose `parent` may be wrong
    const Node* before_ = nullptr;        ///< the node before the present one, in the same segment
    SetContentCheck* content_ = nullptr;  ///< of the present set
};

}  // namespace Zireru4
