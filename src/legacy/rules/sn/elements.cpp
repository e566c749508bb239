/*
 * Finds where the items of a rule occur in a message and returns them as trees of elements. All
 * lists an item throughout the message, while Inside follows a path of steps and nests the matches
 * of each step in those of the step before. Both gather candidates through In, which hands fields
 * and field groups to their own scans; Inside then lets Choose apply the step's subscript.
 * Presence and ElementsOf read the finished trees.
 */
#include "legacy/rules/sn/elements.h"

#include <algorithm>
#include <iterator>
#include <limits>
#include <utility>

#include "api/plain/class_type.h"
#include "runtime/ascii.h"

namespace Legacy {

namespace {

int PositionOf(const SnField& field) {
    // A field without a definition gets 0. In GroupsIn such a field neither starts a repetition
    // nor ends an open one.
    return field.definition ? field.definition->position : 0;
}

}  // namespace

SnElements SnSearch::All(const SnItem& item) const {
    // Stands for the whole message: its range starts at place 1 and has no real end, so In finds
    // every place in it.
    const SnElement whole{{}, 0, 1, std::numeric_limits<int>::max()};
    if (item.level == SnLevel::Message) return {whole};
    // Relies on the levels being declared from the outside in, with Message and Segment before Set
    // and the parts of a set after it.
    if (item.level <= SnLevel::Set) return In(whole, item);
    SnElements found;
    // Fields and groups are searched set by set, so their occurrences start from 1 again in each
    // set.
    for (const SnElement& set : In(whole, {SnLevel::Set, item.row}))
        std::ranges::move(In(set, item), std::back_inserter(found));
    return found;
}

SnElements SnSearch::Inside(const SnElement& around, SnSteps steps) const {
    int before = 0;
    return Inside(around, steps, before);
}

/// `before` counts what stands at the first of the steps. A segment that the rule leaves out does not begin
/// anew.
SnElements SnSearch::Inside(const SnElement& around, SnSteps steps, int& before) const {
    if (steps.empty()) return {};
    const SnStep& step = steps.front();
    const bool isLeftOut = step.item.level == SnLevel::Segment && !step.isNamed;
    SnElements found = In(around, step.item);
    // Takes the old count as offset and adds the full number of matches. This must come before
    // Choose, which may shorten the list. If a left-out segment occurs twice and holds two sets,
    // then three, the sets are numbered 1, 2 and 3, 4, 5.
    const int first = isLeftOut ? 0 : std::exchange(before, before + static_cast<int>(found.size()));
    Choose(found, step);
    for (SnElement& element : found) {
        int inside = 0;
        element.occurrence += first;
        // Below a named step each element counts from 0 anew; below a left-out segment the shared
        // counter runs on from one segment to the next.
        element.inside = Inside(element, steps.subspan(1), isLeftOut ? before : inside);
    }
    return found;
}

SnElements SnSearch::In(const SnElement& around, const SnItem& item) const {
    if (item.level == SnLevel::Field) return FieldsIn(around, item);
    if (item.level == SnLevel::FieldGroup) return GroupsIn(around, item);
    work.Count();
    const std::span<const SnPlace> places = message.Places(item.row);
    SnElements found;
    // The binary search needs the places sorted by firstSet. A place belongs to the surrounding
    // element if it begins within it, its very first set included.
    for (auto place = std::ranges::lower_bound(places, around.firstSet, {}, &SnPlace::firstSet);
         place != places.end() && place->firstSet <= around.lastSet; ++place) {
        work.Count();
        found.push_back({item, static_cast<int>(found.size()) + 1, place->firstSet, place->lastSet});
    }
    return found;
}

/// The fields of a position, in a set or a repetition.
SnElements SnSearch::FieldsIn(const SnElement& around, const SnItem& item) const {
    const std::vector<SnField>& fields = message.Set(around.firstSet).fields;
    const bool isInSet = around.item.level == SnLevel::Set;
    const int last = isInSet ? static_cast<int>(fields.size()) : around.lastField;
    SnElements found;
    // In a repetition only its own fields are scanned. One that stands for none has 0 and 0, so
    // the loop would run from 1 to 0 and finds nothing.
    for (int place = isInSet ? 1 : std::max(1, around.firstField); place <= last; ++place) {
        work.Count();
        if (PositionOf(fields[static_cast<std::size_t>(place - 1)]) != item.position) continue;
        found.push_back(
            {item, static_cast<int>(found.size()) + 1, around.firstSet, around.firstSet, place, place});
    }
    return found;
}

/// The repetitions of fields in a set. One without fields stands for none: rules judge it all the same.
SnElements SnSearch::GroupsIn(const SnElement& set, const SnItem& item) const {
    const Shared::SetDefinition* definition = index.FindSet(item.row)->definition;
    SnElements found;
    bool isOpen = false;
    int place = 0;
    for (const SnField& field : message.Set(set.firstSet).fields) {
        work.Count();
        ++place;
        const int position = PositionOf(field);
        // Each field at the first repeated position opens a repetition. With positions 1, 2, 3, 2,
        // 3, 4 and a repeated range from 2 to 3, the repetitions are fields 2 to 3 and 4 to 5, and
        // field 6 closes the last.
        if (definition && definition->firstRepeated && position == definition->firstRepeated) {
            isOpen = true;
            found.push_back(
                {item, static_cast<int>(found.size()) + 1, set.firstSet, set.firstSet, place, place});
        }
        isOpen = isOpen && position <= definition->lastRepeated;
        // An open repetition implies that one was pushed, so back() is valid here.
        if (isOpen) found.back().lastField = place;
    }
    if (found.empty()) found.push_back({item, 0, set.firstSet, set.firstSet});
    return found;
}

void SnSearch::Choose(SnElements& list, const SnStep& step) const {
    // Runs before the subscript is applied, so "last" and numbers choose among the remaining
    // segments only.
    if (step.firstSet) {
        std::erase_if(list, [&](const SnElement& segment) {
            const int first = message.Set(segment.firstSet).number;
            return step.isAlternative ? first != step.firstSet : first < step.firstSet;
        });
    }
    if (list.empty()) return;
    auto chosen = std::prev(list.end());
    if (step.subscript.kind == SnSubscriptKind::Number) {
        // Fields without data are passed over and do not lower the rest. With data in the first
        // and third field only, subscript 2 picks the third, which keeps its occurrence 3. Too
        // large a number leaves the list empty.
        int rest = step.subscript.value;
        const auto counts = [&](const SnElement& element) {
            const SnField* field = FieldOf(element);
            return !field || HasData(field->value, index);
        };
        chosen = std::ranges::find_if(
            list, [&](const SnElement& element) { return counts(element) && --rest == 0; });
    } else if (step.subscript.kind != SnSubscriptKind::Last) {
        return;
    }
    // The chosen element lives in the list, so it is moved out before the list is replaced.
    SnElements kept;
    if (chosen != list.end()) kept.push_back(std::move(*chosen));
    list = std::move(kept);
}

const SnField* SnSearch::FieldOf(const SnElement& element) const {
    if (element.item.level != SnLevel::Field) return nullptr;
    return &message.Set(element.firstSet).fields[static_cast<std::size_t>(element.firstField - 1)];
}

SnPresence SnSearch::Presence(const SnElement& element, const SnItem& item) const {
    const auto present = [](bool is) { return is ? SnPresence::Present : SnPresence::Absent; };
    // A search that finds nothing further in leaves the surrounding element as the innermost one;
    // being another item, it tells that the wanted one is absent.
    if (element.item != item) return SnPresence::Absent;
    if (item.level == SnLevel::FieldGroup) return present(element.firstField != 0);
    if (item.level != SnLevel::Field) return SnPresence::Present;
    const std::string_view value = FieldOf(element)->value;
    const bool hasData = HasData(value, index);
    // Only a field of the kUsmtf class that is not blank and yet has no data stays open. In other
    // classes it counts as absent.
    const bool isSettled =
        hasData || Ascii::Trim(value).empty() || index.classDefinition.class_type != kUsmtf;
    return isSettled ? present(hasData) : SnPresence::OnlyMarker;
}

std::vector<SnElement*> ElementsOf(const SnItem& item, SnElements& tree) {
    // The pointers lead into the given tree and hold only while its lists are not changed. The
    // search does not go on inside a match.
    std::vector<SnElement*> found;
    const auto add = [&](const auto& self, SnElements& list) -> void {
        for (SnElement& element : list) {
            if (element.item == item) {
                found.push_back(&element);
            } else {
                self(self, element.inside);
            }
        }
    };
    add(add, tree);
    return found;
}

}  // namespace Legacy
