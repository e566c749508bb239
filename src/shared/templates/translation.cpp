#include "shared/templates/translation.h"

#include <algorithm>
#include <map>
#include <sstream>
#include <utility>
#include <vector>

#include "runtime/log.h"
#include "shared/message_xml/names.h"

namespace Shared {

namespace {

/// Gives all that is in an element the next numbers of a list.
void TakeNumbers(XmlElement& element, std::istream& numbers) {
    for (XmlElement& inner : element.inside) {
        numbers >> inner.number;
        TakeNumbers(inner, numbers);
    }
}

XmlElement Named(const XmlName& name, int number) {
    return {.name = name.text, .number = number};
}

bool HasValue(const XmlElement& element) {
    return element.isNil || !element.text.empty() || std::ranges::any_of(element.inside, HasValue);
}

void LeaveOut(const XmlElement& element) {
    if (element.IsEmpty()) return;
    Log_Write("'%s' in a template is left out: its message no longer has it", element.name.c_str());
}

class Translator {
public:
    Translator(const EditionChange& change, const MessageView& view)
        : change_(change), index_(*view.index), names_(*view.names) {}

    XmlElement Translate(const XmlElement& message) {
        AddSets(message);
        return std::move(message_);
    }

private:
    void AddSets(const XmlElement& level) {
        for (const auto& [place, next] : InPresentOrder(level)) {
            const XmlElement& element = *next;
            if (change_.IsSegment(element.number)) {
                const std::size_t open = open_.size();
                AddSets(element);
                if (open_.size() > open) open_.pop_back();
                continue;
            }
            const IndexedSet* const set = index_.FindSet(change_.SetOf(element.number));
            // Most special sets belong to what stands before them.
            if (set && (set->position != 0 || set->setNumber == kMessageInformation)) OpenSegments(*set);
            AddSet(element, InnermostOpen());
        }
    }

    /// What a level has, by where it stands now. Special sets stay behind what they follow, but for remarks,
    /// which end the message.
    std::multimap<int, const XmlElement*> InPresentOrder(const XmlElement& level) const {
        std::multimap<int, const XmlElement*> elements;
        int place = 0;
        for (const XmlElement& element : level.inside) {
            const IndexedSet* const set = index_.FindSet(change_.SetOf(element.number));
            if (set && set->position != 0)
                place = set->sequenceGroupStart ? set->sequenceGroupStart : set->position;
            else if (set && set->setNumber == kMessageInformation)
                place = index_.RowCount() + 1;
            elements.emplace(place, &element);
        }
        return elements;
    }

    // ---- Segments are not looked up: each set opens those in which it stands now

    struct Segment {
        XmlElement* element = nullptr;
        int lastSet = 0;
    };

    XmlElement& InnermostOpen() { return open_.empty() ? message_ : *open_.back().element; }

    void OpenSegments(const IndexedSet& set) {
        std::vector<int> around;
        for (int row = set.parentSegment; row != 0; row = index_.FindSet(row)->parentSegment)
            around.insert(around.begin(), row);
        const auto rowOf = [](const Segment& segment) { return segment.element->number; };
        const auto differs = std::ranges::mismatch(around, open_, {}, {}, rowOf).in1;
        auto same = static_cast<std::size_t>(differs - around.begin());
        // A set that cannot come again begins its segment anew.
        const bool isLater = set.repeatable || set.sequenceGroupStart != 0 || same == 0 ||
                             set.position > open_[same - 1].lastSet;
        if (same == around.size() && !isLater) --same;
        open_.resize(same);
        for (; same < around.size(); ++same) {
            const XmlName& name = names_.Of(*index_.FindSet(around[same]));
            open_.push_back({&InnermostOpen().inside.emplace_back(Named(name, around[same]))});
        }
        if (!open_.empty()) open_.back().lastSet = set.position;
    }

    // ---- Sets

    /// By position. A group is known by its first position and how often it has come before; that is -1 for a
    /// field that does not repeat.
    using Fields = std::map<std::pair<int, int>, std::map<int, XmlElement>>;

    /// Of a set that is gone, what tells more about it stays.
    void AddSet(const XmlElement& former, XmlElement& outer) const {
        const IndexedSet* const set = index_.FindSet(change_.SetOf(former.number));
        const bool isKnown = set && !set->sfi.empty();
        XmlElement added;
        if (isKnown) added = Named(names_.Of(*set), set->position ? set->position : set->setNumber);
        Fields fields;
        int group = 0, times = 0;
        for (const XmlElement& inner : former.inside) {
            times = inner.number < 0 && inner.number == group ? times + 1 : 0;
            group = inner.number;
            if (inner.number >= kUnrecognisedSet)
                AddSet(inner, isKnown ? added : outer);
            else if (isKnown && inner.number < 0)
                for (const XmlElement& field : inner.inside)
                    AddField(field, former.number, *set, times, fields);
            else if (isKnown)
                AddField(inner, former.number, *set, 0, fields);
        }
        if (!isKnown) return LeaveOut(former);
        for (const auto& [place, ofGroup] : fields) {
            XmlElement& around = place.second < 0 ? added : added.inside.emplace_back();
            if (place.second >= 0) around.name = kFieldGroupName;
            for (const auto& [position, field] : ofGroup)
                around.inside.push_back(InPlace(*set, position, field));
        }
        if (change_.SharesPlace(former.number)) {
            // What has a value takes the place of an empty set.
            const auto isHere = [&](const XmlElement& other) { return other.number == added.number; };
            if (!HasValue(added) && std::ranges::any_of(outer.inside, isHere)) return;
            std::erase_if(outer.inside,
                          [&](const XmlElement& other) { return isHere(other) && !HasValue(other); });
        }
        outer.inside.push_back(std::move(added));
    }

    void AddField(const XmlElement& element, int formerSet, const IndexedSet& set, int times,
                  Fields& fields) const {
        // The element of an alternative stands in that of its position.
        const bool isPosition = !element.inside.empty() && element.inside.front().number != 0;
        const XmlElement& field = isPosition ? element.inside.front() : element;
        const int number = change_.FieldOf(formerSet, field.number);
        const FieldAlternative* const definition = set.Definition().FindField(number);
        if (!definition) return LeaveOut(field);

        const auto first =
            std::ranges::find(set.definition->alternatives, definition->group, &FieldAlternative::group);
        const std::pair group =
            definition->group ? std::pair(first->position, times) : std::pair(definition->position, -1);
        XmlElement& kept = fields[group][definition->position];
        if (!kept.IsEmpty() || kept.isNil) return LeaveOut(field);
        kept = field;
        kept.number = number;
    }

    XmlElement InPlace(const IndexedSet& set, int position, XmlElement field) const {
        XmlElement element = Named(names_.OfPosition(set.Definition(), position), field.number);
        field.name = names_.OfAlternative(set.Definition(), field.number).text;
        if (field.name.empty()) {
            field.name = element.name;
            return field;
        }
        element.inside.push_back(std::move(field));
        return element;
    }

    const EditionChange& change_;
    const DefinitionIndex& index_;
    const XmlNames& names_;
    XmlElement message_;
    std::vector<Segment> open_;  ///< from the outside to the inside
};

}  // namespace

std::optional<XmlElement> Translate(XmlElement message, const std::string& numbers,
                                    const EditionChange& change, const MessageView& view) {
    std::istringstream list(numbers);
    TakeNumbers(message, list);
    const bool isComplete = !list.fail() && (list >> std::ws).eof();
    if (!isComplete) return std::nullopt;
    return Translator(change, view).Translate(message);
}

}  // namespace Shared
