#include "zireru4/message/validator.h"

#include <algorithm>
#include <utility>

#include "api/plain/error_codes.h"
#include "zireru4/message/special_places.h"

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Dunex::Engine::MtfVisitor;

namespace Zireru4 {
namespace {

/// Remarks and unrecognised lines may stand anywhere.
bool HasPlace(const MtfNode& set) {
    return !IsRemark(set) && !IsUnrecognised(set);
}

/// Whether a segment may begin with one inside it: what stands first there is a segment, or may be missing.
bool MayBeginWithSegment(const Definition::SegmentStructure& segment) {
    if (segment.alternatives.empty()) return false;
    const Definition::Alternative& first = *segment.alternatives.front();
    const bool isRequired = first.kind == Definition::AlternativeKind::Plain
                                ? first.components.front()->required
                                : first.IsRequired();
    return !isRequired || std::ranges::any_of(first.components, [](const auto& component) {
        return component->IsSegmentStructure();
    });
}

}  // namespace

Validator::Validator(const Definition::MessageFormat& format, bool reportEmptyRequiredFields)
    : index_(MessageIndex::ForOperation(format)),
      walk_(index_), contentOptions_{.reportEmptyRequiredFields = reportEmptyRequiredFields} {}

bool Validator::Validate(const MtfNode* root, ValidationErrors& errors, int first, int last) {
    const std::size_t errorsBefore = errors.size();
    errors_.emplace(errors, root, contentOptions_.locations);
    isWhole_ = last == 0;
    const OpenSegment around{root ? root->parent : nullptr, nullptr};
    if (isWhole_)
        level_ = index_.Format().mainStructure.get();
    else if (around.node)
        open_ = &around;  // a part may stand in its message
    if (!isWhole_ && first != 0) {
        const PlaceEntry* const start = index_.PlaceAt(first);
        if (start) walk_.Resync(*start->component);
        if (start && first != last) restart_ = start->component;
    }
    VisitMessage(root);
    open_ = nullptr;
    return errors.size() == errorsBefore;
}

bool Validator::ValidateField(const MtfNode* field, ValidationErrors& errors) {
    const std::size_t errorsBefore = errors.size();
    errors_.emplace(errors, nullptr, contentOptions_.locations);
    errors_->EnterSetOf(field);
    const Component* const component = ComponentOf(field->parent);
    if (const SetPosition* position = component ? component->AsSetPosition() : nullptr) {
        SetContentCheck(*position, *errors_, contentOptions_).CheckSingleField(field);
    } else {
        errors_->AddNodeError(ErrorCode::UnknownSet, field);
    }
    return errors.size() == errorsBefore;
}

// ---- The walk through the tree

void Validator::VisitMessage(const MtfNode* tree) {
    counts_ = CountPlaces(tree);
    MtfVisitor::VisitMessage(tree);
    if (restart_ && restart_->IsSegmentStructure() && restart_->maximumRepeatability == 1) {
        JumpBehind(restart_);  // it ends here, and what may come behind it does not matter
    } else if ((isWhole_ || restart_) && !walk_.Advance(restart_)) {
        JumpBehind(restart_);
    }
}

void Validator::VisitSegment(const MtfNode* segment) {
    const Component* const component = ComponentOf(segment);
    if (component) {
        CheckRepetitions(segment, *component, {ErrorCode::TooFewSegments, ErrorCode::TooManySegments});
        ++openSegments_;
    }
    const AutomatonMoves::Id place = walk_.Place();
    const Component* const outerLevel = level_;
    const bool isInPlace = CheckSegmentPlace(segment, component);
    const bool wasMisplaced = std::exchange(isMisplaced_, isMisplaced_ || !isInPlace);

    Counts outerCounts = std::exchange(counts_, CountPlaces(segment->GetFirstChild()));
    before_ = nullptr;
    const OpenSegment open{segment, open_};
    open_ = &open;
    MtfVisitor::VisitSegment(segment);
    open_ = open.outer;
    before_ = segment;
    level_ = outerLevel;
    counts_ = std::move(outerCounts);
    isMisplaced_ = wasMisplaced;
    if (!isInPlace) walk_.GoTo(place);
}

void Validator::VisitSet(const MtfNode* set) {
    // In another set: texts have no place for it.
    if (content_) return errors_->AddNodeError(ErrorCode::SetOutOfPlace, set);
    ++setCount_;
    errors_->EnterSet(set);
    const Component* const component = ComponentOf(set);
    if (const SetPosition* position = component ? component->AsSetPosition() : nullptr) {
        CheckSetPlace(set, *position);
        CheckRepetitions(set, *position, {ErrorCode::TooFewSets, ErrorCode::TooManySets});
        CheckNarrative(set);
        CheckAmplification(set);
        CheckContent(set, *position);
    } else {
        errors_->AddNodeError(ErrorCode::UnknownSet, set);
    }
    before_ = set;
}

void Validator::CheckContent(const MtfNode* set, const SetPosition& position) {
    SetContentCheck content(position, *errors_, contentOptions_);
    if (content.HasOnlyRightFields(set)) return content.CheckGroups(set);
    SetContentCheck* const outerContent = std::exchange(content_, &content);
    MtfVisitor::VisitSet(set);
    content.CheckEnd(set);
    content_ = outerContent;
}

void Validator::VisitFieldGroup(const MtfNode* group) {
    if (!content_->EnterGroup(group)) return;
    MtfVisitor::VisitFieldGroup(group);
    content_->LeaveGroup(group);
}

void Validator::VisitField(const MtfNode* field) {
    content_->CheckField(field);
}

// ---- Order

/// False for one that is out of place: the message goes on where it was, and the walk is inside of the
/// segment.
bool Validator::CheckSegmentPlace(const MtfNode* segment, const Component* component) {
    const MtfNode* const first = segment->GetFirstChild();
    const Component* const firstComponent = first ? ComponentOf(first) : nullptr;
    const auto* const structure = component ? component->AsSegment() : nullptr;
    const bool mayBegin =
        first &&
        (first->GetKind() == MtfNodeKind::Set ||
         (first->GetKind() == MtfNodeKind::Segment && firstComponent &&
          (firstComponent->alternative->IsExclusive() || (structure && MayBeginWithSegment(*structure)))));
    if (!component || !mayBegin) {
        errors_->AddSegmentError(ErrorCode::NoInitialSet, segment);
        level_ = nullptr;
        return true;
    }
    const bool isInPlace =
        IsAtItsLevel(*component) &&
        (walk_.Advance(component) || (!IsTooEarly(segment, *component) && JumpBehind(component)));
    level_ = component;
    if (isInPlace) return true;
    errors_->AddNodeError(ErrorCode::SegmentOutOfPlace, segment);
    walk_.Resync(*component);
    walk_.Advance(component);
    return false;
}

void Validator::CheckSetPlace(const MtfNode* set, const SetPosition& position) {
    if (set->GetProd() == kUnrecognisedSet) errors_->AddNodeError(ErrorCode::UnrecognisedSet, set);
    if (HasPlace(*set) && !IsAtItsLevel(position))
        return errors_->AddNodeError(ErrorCode::SetOutOfPlace, set);
    if (walk_.Advance(&position)) return;
    // The way to one set too many leads through another segment, which nobody misses.
    const bool isSurplus = isWhole_ && counts_[set->GetProd()] == 0;
    if (HasPlace(*set) && !IsTooEarly(set, position) && JumpBehind(&position, !isSurplus)) return;
    errors_->AddNodeError(ErrorCode::SetOutOfPlace, set);
}

/// The walk knows what follows what, but not how deep: hosts and XML may have a set beside its segment.
bool Validator::IsAtItsLevel(const Component& component) const {
    return !level_ || level_ == component.alternative->parentSegment.get();
}

/// True when what follows in the message still belongs here, and could not come behind the node. It takes two
/// others: a single one may be late itself.
bool Validator::IsTooEarly(const MtfNode* node, const Component& component) {
    const OpenSegment* open = open_;
    for (int i = 0; i < 2; ++i) {
        do {  // also behind the end of a segment
            while (node && !node->next) node = open ? std::exchange(open, open->outer)->node : nullptr;
            if (node) node = node->next;
        } while (node && !HasPlace(*node));
        const Component* const next = node ? ComponentOf(node) : nullptr;
        if (!next || !walk_.Excludes(component, *next)) return false;
    }
    return true;
}

/// Moves on to the component, for null to the end of the message, and reports what had to stand before it.
/// False when it cannot come after the present place, or only once the present segment has begun anew.
bool Validator::JumpBehind(const Component* next, bool reportsMissing) {
    const AutomatonMoves::Id place = walk_.Place();
    AutomatonWalk::Path passed;
    const bool isPossible = walk_.JumpBehind(next, passed, false);
    if (!reportsMissing || isMisplaced_) return isPossible;
    const auto beginsAnew = [&](const auto* move) { return move->label == level_ && !move->isSegmentEnd; };
    if (std::ranges::any_of(passed, beginsAnew)) {
        walk_.GoTo(place);
        return false;
    }
    for (const AutomatonMoves::Transition* transition : passed) ReportMissing(*transition);
    return isPossible;
}

void Validator::ReportMissing(const AutomatonMoves::Transition& passed) {
    const Component& component = *passed.label;
    const bool isSegment = component.IsSegmentStructure();
    if (passed.isSegmentEnd) {
        if (openSegments_ > 0) --openSegments_;
        return;
    }
    if (isSegment) ++openSegments_;

    if (component.required) {
        const std::uint32_t segmentStart = !isSegment && openSegments_ > 0 ? setCount_ : 0;
        errors_->AddMissingError(isSegment ? ErrorCode::MissingSegment : ErrorCode::MissingSet, segmentStart,
                                 component.automatNumber);
    } else if (component.alternative && component.alternative->IsRequired()) {
        errors_->AddMissingError(isSegment ? ErrorCode::MissingSegmentOfChoice
                                           : ErrorCode::MissingSetOfChoice,
                                 setCount_, component.automatNumber);
    }
}

// ---- Number

Validator::Counts Validator::CountPlaces(const MtfNode* first) const {
    Counts counts;
    if (!isWhole_) return counts;
    for (const MtfNode* node = first; node; node = node->next) ++counts[node->GetProd()];
    return counts;
}

/// Reports a wrong number once for all nodes of the component.
void Validator::CheckRepetitions(const MtfNode* node, const Component& component, RepetitionCodes codes) {
    if (!isWhole_ || component.maximumRepeatability == 0) return;
    std::uint32_t& count = counts_[component.automatNumber];
    const auto minimum = static_cast<std::uint32_t>(component.minimumRepeatability);
    const auto maximum = static_cast<std::uint32_t>(component.maximumRepeatability);  // -1 is no limit
    if (count == 0) return;
    if (count < minimum) {
        errors_->AddNodeError(codes.tooFew, node);
        count = minimum;
    } else if (count > maximum) {
        errors_->AddNodeError(codes.tooMany, node);
        count = 0;
    }
}

// ---- Sets that may stand behind others

/// A narrative set tells about the sets before it: it never opens a segment, nor follows the identity of the
/// message directly.
void Validator::CheckNarrative(const MtfNode* set) {
    if (set->GetProd() != kGroupInformation) return;
    const bool isMisplaced = open_ ? open_->node->GetFirstChild() == set : setCount_ == 2;
    if (isMisplaced) errors_->AddNodeError(ErrorCode::NarrativeOutOfPlace, set);
}

/// In a segment no amplification set stands behind a free text.
void Validator::CheckAmplification(const MtfNode* set) {
    if (set->GetProd() != kSetInformation || !open_) return;
    const PlaceEntry* const place = index_.PlaceAt((before_ ? before_ : set)->GetProd());
    if (place && place->set && place->set->shape == SetShape::Gentext) {
        errors_->AddNodeError(ErrorCode::SetOutOfPlace, set);
    }
}

const Definition::SegmentComponent* Validator::ComponentOf(const MtfNode* node) const {
    const PlaceEntry* const place = index_.PlaceAt(node->GetProd());
    return place ? place->component : nullptr;
}

}  // namespace Zireru4
