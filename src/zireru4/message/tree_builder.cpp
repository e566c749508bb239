#include "zireru4/message/tree_builder.h"

#include <algorithm>
#include <iterator>

#include "zireru4/message/special_places.h"
#include "zireru4/message/tree_errors.h"

namespace Zireru4 {
namespace {

using Dunex::Engine::MtfNode;
using Path = MtfStructure::Path;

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
    return place.setSequenceNumber >= kUnrecognisedPlace && place.setSequenceNumber <= kNarrativePlace;
}

bool IsComposite(const ParsedField& field) {
    const auto& formats = field.position->position->assignedFieldFormats;
    return !formats.empty() && formats[field.format]->fieldFormat->IsComposite();
}

}  // namespace

ParseResult TreeBuilder::Build() {
    result_.locations = std::make_unique<NodeLocations>();
    for (const ParsedSet& set : message_.sets) {
        const bool isInPlace = MoveTo(set);
        AddSet(set, isInPlace);
    }

    TreeErrors places(errors_, result_.tree.get());
    for (const auto& [error, field] : message_.fieldErrors) places.FixLocation(errors_[error]);
    return std::move(result_);
}

void TreeBuilder::Add(MtfNode* node, Children& siblings, NodeLocation location, bool accepted) {
    if (siblings.last) {
        siblings.last->AddSibling(node);
    } else if (siblings.parent) {
        siblings.parent->AddChild(node);
    } else {
        result_.tree.reset(node);
    }
    siblings.last = node;
    result_.locations->Add(node, location, accepted);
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
    MtfNode* node = Dunex::Engine::CreateSegmentNode(segment.automatNumber);
    Add(node, segments_.back(), location);
    segments_.push_back({.parent = node});
}

void TreeBuilder::CloseSegment() {
    if (segments_.size() > 1) segments_.pop_back();
}

// ---- Sets and fields

void TreeBuilder::AddSet(const ParsedSet& set, bool isInPlace) {
    const int production = set.place->automatonNumber;
    MtfNode* node = set.format->unrecognised
                        ? Dunex::Engine::CreateSetNodeWithText(production, isInPlace, std::string(set.text))
                        : Dunex::Engine::CreateSetNodeWithValidity(production, isInPlace);
    Add(node, segments_.back(), set.location);

    Children fields{.parent = node};
    const std::size_t end = set.firstField + set.fieldCount;
    for (std::size_t i = set.firstField; i < end;) {
        if (message_.fields[i].position->inGroup) {
            i = AddGroup(i, end, production, fields);
        } else {
            AddField(i++, production, fields);
        }
    }
}

/// The fields of one row, or one repetition; answers where the next one begins.
std::size_t TreeBuilder::AddGroup(std::size_t begin, std::size_t end, int production, Children& siblings) {
    const auto positionOf = [&](std::size_t i) {
        return message_.fields[i].position->position->automatNumber;
    };
    NodeLocation location;
    std::size_t next = begin;
    do {
        const ParsedField& field = message_.fields[next];
        if (location.line == 0) location.line = field.location.line;
        if (location.column == 0) location.column = field.location.column;
        if (location.length != 0) ++location.length;  // the marker
        location.length += field.location.length;
        ++next;
    } while (next < end && positionOf(next) > positionOf(next - 1));

    const int group = message_.fields[begin].position->position->groupAutomatNumber;
    MtfNode* node = Dunex::Engine::CreateFieldGroupNode(production, group);
    Add(node, siblings, location);
    Children fields{.parent = node};
    for (std::size_t i = begin; i < next; ++i) AddField(i, production, fields);
    return next;
}

void TreeBuilder::AddField(std::size_t index, int production, Children& siblings) {
    const ParsedField& field = message_.fields[index];
    const int position = field.position->position->automatNumber + field.format;
    MtfNode* node = IsComposite(field) ? Dunex::Engine::CreateCompositeValueNode(production, position)
                                       : Dunex::Engine::CreateElementalFieldNode(production, position);
    Add(node, siblings, field.location, field.accepted);
    node->SetAbsent(field.absent);
    if (!field.absent) {
        value_ = field.value;
        node->SetValue(value_.c_str());
    }

    const auto& fieldErrors = message_.fieldErrors;
    for (; nextFieldError_ < fieldErrors.size() && fieldErrors[nextFieldError_].field == index;
         ++nextFieldError_) {
        errors_[fieldErrors[nextFieldError_].error].node = node;
    }
}

}  // namespace Zireru4
