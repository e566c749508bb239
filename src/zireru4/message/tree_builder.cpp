#include "zireru4/message/tree_builder.h"

#include <algorithm>
#include <iterator>

#include "api/tree/node_kinds.h"
#include "zireru4/message/special_places.h"
#include "zireru4/message/tree_errors.h"

namespace Zireru4 {
namespace {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Path = MtfNodeStructure::Path;

bool OpensSegment(const Definition::MessageAutomata::Transition& transition) {
    return !transition.isSegmentEnd && transition.label->IsSegmentStructure();
}

/// Takes out the segments that a way passes from their beginning to their end: they get no node.
void RemovePassedSegments(Path& path) {
    for (auto begin = path.begin(); begin != path.end();) {
        auto end = begin;
        if (OpensSegment(**begin)) {
            const auto closesSegment = [&](const auto* transition) {
                return transition->isSegmentEnd && transition->label == (*begin)->label;
            };
            end = std::find_if(path.rbegin(), std::make_reverse_iterator(begin), closesSegment).base();
        }
        begin = end == begin ? std::next(begin) : path.erase(begin, end);
    }
}

/// Unrecognised, amplification and narrative sets may follow every set.
bool MayFollowAnySet(const PlaceEntry& place) {
    return place.setSequenceNumber >= kUnrecognisedSet && place.setSequenceNumber <= kGroupInformation;
}

bool IsComposite(const ParsedField& field) {
    const std::vector<FormatEntry>& formats = field.position->formats;
    return !formats.empty() && formats[field.format].IsComposite();
}

}  // namespace

ParseResult TreeBuilder::Build() {
    for (; !message_.sets.empty(); message_.sets.pop_front()) {
        const ParsedSet& set = message_.sets.front();
        const bool isInPlace = MoveTo(set);
        AddSet(set, isInPlace);
    }

    TreeErrors places(errors_, tree_.First());
    for (const auto& [error, field] : message_.fieldErrors) places.FixLocation(errors_[error]);
    return {.tree = tree_.Take(), .locations = std::move(locations_)};
}

// ---- Segments

/// Closes and opens segments on the way to the set. False when it cannot stand behind the one before it.
bool TreeBuilder::MoveTo(const ParsedSet& set) {
    const Definition::SegmentComponent& component = *set.place->component;
    const bool isInPlace = structure_.Repair(&component, path_, false) || MayFollowAnySet(*set.place);
    if (!isInPlace) {
        structure_.Repair(nullptr, path_, false);
        RemovePassedSegments(path_);
        for (const auto* transition : path_) {
            if (transition->isSegmentEnd) CloseSegment();
        }
        structure_.Reset();
        structure_.Repair(&component, path_, false);
    }

    RemovePassedSegments(path_);
    for (const auto* transition : path_) {
        if (transition->isSegmentEnd) {
            CloseSegment();
        } else if (OpensSegment(*transition)) {
            OpenSegment(*transition->label, set.location);
        }
    }
    if (!isInPlace && segments_.size() > 1) segments_.back().parent->SetValid(false);
    return isInPlace;
}

void TreeBuilder::OpenSegment(const Definition::SegmentComponent& segment, NodeLocation location) {
    MtfNode* node = tree_.Append(segments_.back(), MtfNodeKind::Segment, segment.automatNumber);
    locations_->Add(node, location);
    segments_.push_back({.parent = node});
}

void TreeBuilder::CloseSegment() {
    if (segments_.size() > 1) segments_.pop_back();
}

// ---- Sets and fields

void TreeBuilder::AddSet(const ParsedSet& set, bool isInPlace) {
    const int production = set.place->automatNumber;
    MtfNode* node = tree_.Append(segments_.back(), MtfNodeKind::Set, production);
    locations_->Add(node, set.location, set.accepted);
    node->SetValid(isInPlace);
    if (set.format->unrecognised) node->SetText(std::string(set.text));

    Level fields{.parent = node};
    for (std::uint32_t left = set.fieldCount; left > 0;) {
        if (message_.fields.front().position->inGroup) {
            left -= AddGroup(left, production, fields);
        } else {
            AddNextField(production, fields);
            --left;
        }
    }
}

/// The fields of one row, or one repetition; answers how many they are.
std::uint32_t TreeBuilder::AddGroup(std::uint32_t fieldsOfSet, int production, Level& level) {
    const auto& parsed = message_.fields;
    const auto positionOf = [&](std::uint32_t i) { return parsed[i].position->automatNumber; };
    NodeLocation location;
    std::uint32_t count = 0;
    do {
        const NodeLocation& field = parsed[count].location;
        if (location.line == 0) location.line = field.line;
        if (location.column == 0) location.column = field.column;
        if (location.length != 0) ++location.length;  // the marker
        location.length += field.length;
        ++count;
    } while (count < fieldsOfSet && positionOf(count) > positionOf(count - 1));

    const int group = parsed.front().position->position->groupAutomatNumber;
    MtfNode* node = tree_.Append(level, MtfNodeKind::FieldGroup, production, group);
    locations_->Add(node, location);
    Level fields{.parent = node};
    for (std::uint32_t i = 0; i < count; ++i) AddNextField(production, fields);
    return count;
}

void TreeBuilder::AddNextField(int production, Level& level) {
    const ParsedField& field = message_.fields.front();
    const int position = field.position->automatNumber + field.format;
    const MtfNodeKind kind = IsComposite(field) ? MtfNodeKind::CompositeValue : MtfNodeKind::ElementalField;
    MtfNode* node = field.absent ? tree_.Append(level, kind, production, position)
                                 : tree_.AppendValue(level, kind, production, position, field.value);
    locations_->Add(node, field.location, field.accepted);
    node->SetAbsent(field.absent);
    message_.fields.pop_front();

    const auto& fieldErrors = message_.fieldErrors;
    for (; nextFieldError_ < fieldErrors.size() && fieldErrors[nextFieldError_].field == fieldCount_;
         ++nextFieldError_) {
        errors_[fieldErrors[nextFieldError_].error].node = node;
    }
    ++fieldCount_;
}

}  // namespace Zireru4
