#include "zireru4/message/set_nodes.h"

#include <utility>

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Zireru4 {
namespace {

MtfNodeKind KindOf(const FieldEntry& entry, std::size_t format) {
    const bool isComposite = !entry.formats.empty() && entry.formats[format].IsComposite();
    return isComposite ? MtfNodeKind::CompositeValue : MtfNodeKind::ElementalField;
}

}  // namespace

/// Nodes have the number of the first place where the set may stand: most often the only one.
void SetNodes::BeginSet(const SetEntry& format) {
    const auto& places = format.places;
    production_ = places.empty() ? 0 : places.front()->automatNumber;
    MtfNode* const node = message_.tree.Append(sets_, MtfNodeKind::Set, production_);
    message_.sets.push_back({&format, places.size() == 1 ? places.front() : nullptr, node});
    fields_ = {.parent = node};
    row_ = {};
    set_ = &message_.locations->Add(node, {}, true);
    line_ = lineLength_ = 0;
}

void SetNodes::AddField(const FieldEntry& entry, const ParsedField& field) {
    const int number = entry.automatNumber + static_cast<int>(field.format);
    MtfNode* const node = message_.tree.AppendValue(LevelOf(entry), KindOf(entry, field.format), production_,
                                                    number, field.value);
    Locate(node, field.location, field.accepted);
    if (!field.accepted) set_->accepted = false;
    if (field.finding) field.finding->node = node;
}

void SetNodes::AddAbsentField(const FieldEntry& entry) {
    MtfNode* const node =
        message_.tree.Append(LevelOf(entry), KindOf(entry, 0), production_, entry.automatNumber);
    node->SetAbsent(true);
    Locate(node, {}, false);
    if (entry.required) set_->accepted = false;
}

/// The first field of a group opens a row, which has all fields behind it.
SetNodes::Level& SetNodes::LevelOf(const FieldEntry& entry) {
    if (row_.parent) return row_;
    if (!entry.inGroup) return fields_;
    row_.parent = message_.tree.Append(fields_, MtfNodeKind::FieldGroup, production_,
                                       entry.position->groupAutomatNumber);
    rowLocation_ = &message_.locations->Add(row_.parent).location;
    return row_;
}

void SetNodes::Locate(const MtfNode* field, NodeLocation location, bool accepted) {
    message_.locations->Add(field, location, accepted);
    if (row_.parent) {
        if (rowLocation_->line == 0) rowLocation_->line = location.line;
        if (rowLocation_->column == 0) rowLocation_->column = location.column;
        if (rowLocation_->length != 0) ++rowLocation_->length;  // the marker
        rowLocation_->length += location.length;
    }
    if (location.line == 0) return;
    if (location.line != line_) set_->location.length += std::exchange(lineLength_, 0);
    line_ = location.line;
    lineLength_ = location.column + location.length;
}

/// The length is that of all lines, up to the last field in each, and of the "//".
void SetNodes::EndSet(std::uint32_t firstLine) {
    NodeLocation& location = set_->location;
    location.line = firstLine;
    location.length += lineLength_ + 2;
    if (line_ > firstLine) {
        location.column = 1;
        location.length += line_ - firstLine - 1;
    }
}

}  // namespace Zireru4
