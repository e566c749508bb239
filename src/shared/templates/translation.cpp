#include "shared/templates/translation.h"

#include <algorithm>
#include <locale>
#include <map>
#include <set>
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

bool Has(const XmlElement& level, int number) {
    return std::ranges::find(level.inside, number, &XmlElement::number) != level.inside.end();
}

void LeaveOut(const XmlElement& element) {
    if (element.IsEmpty()) return;
    Log_Write("'%s' in a template is left out: its message no longer has it there", element.name.c_str());
}

class Translator {
public:
    Translator(const EditionChange& change, const MessageView& view)
        : change_(change), index_(*view.index), names_(*view.names) {}

    XmlElement Translate(const XmlElement& message) const {
        XmlElement present;
        std::vector<XmlElement> sets;
        AddSets(message, sets);
        Fill(present, sets);
        return present;
    }

private:
    /// Gives the message, or an occurrence of a segment that stays, what it has now.
    void Fill(XmlElement& level, std::vector<XmlElement>& sets) const {
        std::vector<XmlElement*> open{&level};  // with new segments, from the outside to the inside
        int last = 0;
        for (const auto& [place, set] : InPresentOrder(sets, level)) {
            const IndexedSet& row = *index_.FindSet(set->number);
            if (row.position != 0) {
                OpenSegments(row, last, open);
                last = PlaceOf(row);
            } else if (row.setNumber == kMessageInformation) {
                open.resize(1);
            }
            Put(std::move(*set), *open.back());
        }
    }

    /// The sets and segments of a level that stay. A segment that is gone leaves its sets to the level.
    void AddSets(const XmlElement& level, std::vector<XmlElement>& sets) const {
        for (const XmlElement& element : level.inside) {
            const int number = change_.SetOf(element.number);
            if (!change_.IsSegment(element.number)) {
                AddSet(element, sets);
            } else if (number == 0) {
                AddSets(element, sets);
            } else {
                AddSegment(element, *index_.FindSet(number), sets);
            }
        }
    }

    /// An occurrence of a segment that stays, and beside it what has moved to its parts. Special sets go with
    /// what they follow.
    void AddSegment(const XmlElement& former, const IndexedSet& row, std::vector<XmlElement>& sets) const {
        std::vector<XmlElement> all, inside, beside;
        AddSets(former, all);
        bool hasLeft = false;
        for (XmlElement& set : all) {
            const int place = index_.FindSet(set.number)->position;
            if (place != 0 && change_.IsSplit(former.number))
                hasLeft = place < row.position || place > row.lastRow;
            (hasLeft ? beside : inside).push_back(std::move(set));
        }
        XmlElement segment = Named(names_.Of(row), row.position), around{.number = row.parentSegment};
        Fill(segment, inside);
        if (!segment.inside.empty()) beside.insert(beside.begin(), std::move(segment));
        Fill(around, beside);
        std::ranges::move(around.inside, std::back_inserter(sets));
    }

    /// By their places in the level. Those of a new segment keep their order when some come again: it tells
    /// which belong together. Special sets stay behind what they follow, but for remarks, which end the
    /// message.
    std::multimap<int, XmlElement*> InPresentOrder(std::vector<XmlElement>& sets,
                                                   const XmlElement& level) const {
        std::multimap<int, XmlElement*> ordered;
        std::set<int> numbers;
        const bool comeOnce = std::ranges::all_of(sets, [&](const XmlElement& set) {
            return set.number >= kUnrecognisedSet || numbers.insert(set.number).second;
        });
        int place = 0;
        for (XmlElement& set : sets) {
            const IndexedSet* const row = index_.FindSet(set.number);
            if (row->setNumber == kMessageInformation) place = index_.RowCount() + 1;
            if (row->position != 0) {
                const std::vector<int> around = SegmentsAround(*row, level);
                place = PlaceOf(around.empty() || comeOnce ? *row : *index_.FindSet(around.front()));
            }
            ordered.emplace(place, &set);
        }
        return ordered;
    }

    /// From the level to a set in it. A draft may also have one that belongs elsewhere.
    std::vector<int> SegmentsAround(const IndexedSet& set, const XmlElement& level) const {
        std::vector<int> around;
        for (int row = set.parentSegment; row != level.number; row = index_.FindSet(row)->parentSegment) {
            if (row == 0) return {};
            around.insert(around.begin(), row);
        }
        return around;
    }

    /// Sets of free order have one place.
    static int PlaceOf(const IndexedSet& row) {
        return row.sequenceGroupStart ? row.sequenceGroupStart : row.position;
    }

    /// Opens the new segments around a set. One that cannot stand behind the `last` place begins the next
    /// occurrence.
    void OpenSegments(const IndexedSet& set, int last, std::vector<XmlElement*>& open) const {
        const std::vector<int> around = SegmentsAround(set, *open.front());
        std::size_t same = 0;
        while (same < around.size() && same + 1 < open.size() && open[same + 1]->number == around[same])
            ++same;
        if (same == around.size() && same > 0) {
            const bool isNext = PlaceOf(set) >= last && (set.repeatable || !Has(*open[same], set.position));
            if (!isNext) --same;
        }
        open.resize(same + 1);
        for (; same < around.size(); ++same) {
            const XmlName& name = names_.Of(*index_.FindSet(around[same]));
            open.push_back(&open.back()->inside.emplace_back(Named(name, around[same])));
        }
    }

    // ---- Sets

    /// By position. A group is known by its first position and how often it has come before; that is -1 for a
    /// field that does not repeat.
    using Fields = std::map<std::pair<int, int>, std::map<int, XmlElement>>;

    /// What tells more about a set goes with it, but not what tells more about several.
    void AddSet(const XmlElement& former, std::vector<XmlElement>& sets) const {
        const IndexedSet* const set = index_.FindSet(change_.SetOf(former.number));
        const bool isKnown = set && !set->sfi.empty();
        XmlElement added;
        if (isKnown) added = Named(names_.Of(*set), set->position ? set->position : set->setNumber);
        Fields fields;
        int group = 0, times = 0;
        for (const XmlElement& inner : former.inside) {
            times = inner.number < 0 && inner.number == group ? times + 1 : 0;
            group = inner.number;
            if (inner.number >= kUnrecognisedSet) {
                if (isKnown || inner.number != kSetInformation) AddSet(inner, isKnown ? added.inside : sets);
            } else if (isKnown && inner.number < 0) {
                for (const XmlElement& field : inner.inside)
                    AddField(field, former.number, *set, times, fields);
            } else if (isKnown) {
                AddField(inner, former.number, *set, 0, fields);
            }
        }
        if (!isKnown) return LeaveOut(former);
        for (const auto& [place, ofGroup] : fields) {
            XmlElement& around = place.second < 0 ? added : added.inside.emplace_back();
            if (place.second >= 0) around.name = kFieldGroupName;
            for (const auto& [position, field] : ofGroup)
                around.inside.push_back(InPlace(*set, position, field));
        }
        sets.push_back(std::move(added));
    }

    /// Where former sets share a place, what has a value takes that of an empty one.
    void Put(XmlElement set, XmlElement& outer) const {
        if (change_.IsShared(set.number)) {
            if (!HasValue(set) && Has(outer, set.number)) return;
            std::erase_if(outer.inside, [&](const XmlElement& other) {
                return other.number == set.number && !HasValue(other);
            });
        }
        outer.inside.push_back(std::move(set));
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
};

}  // namespace

std::optional<XmlElement> Translate(XmlElement message, const std::string& numbers,
                                    const EditionChange& change, const MessageView& view) {
    std::istringstream list(numbers);
    list.imbue(std::locale::classic());  // in others a blank can belong to a number
    TakeNumbers(message, list);
    const bool isComplete = !list.fail() && (list >> std::ws).eof();
    if (!isComplete) return std::nullopt;
    return Translator(change, view).Translate(message);
}

}  // namespace Shared
