#include "shared/templates/edition.h"

#include <algorithm>
#include <deque>
#include <iterator>
#include <locale>
#include <set>
#include <sstream>
#include <tuple>
#include <type_traits>
#include <utility>
#include <vector>

#include "runtime/ascii.h"
#include "runtime/regex.h"
#include "shared/message_xml/names.h"

namespace Shared {

// Two editions of a message are compared like two texts: their segments, then their sets, and then the
// fields of each set.
//
// - What stays keeps its order. Of all ways to pair former things with present ones, the one counts in which
//   the pairs are most alike on the whole.
// - Nothing is renamed while its like is still there. It takes fewer things like the former one than before,
//   and more like the present one. So it is with a set that comes to stand in another segment.
// - What is left may have moved: it takes a free place of the same identifier and name. For a field the name
//   is enough.
// - Segments are the same when at least half of their sets are common to both. Such a segment keeps its sets
//   and takes in no others: the position of a unit is not that of the sender.
// - A new segment is a part of another one when at least half of its sets have left that. What is left of the
//   other one's sets may have moved there.
// - One that has taken fewer is a part, too, when both begin with the same set, or when it has taken the
//   first set of either. Only what finds no other place may have moved there.

namespace {

struct Segment {
    int first = 0, last = 0;  ///< its bounds
    std::string name = {};
    std::vector<std::string> sets = {};  ///< identifiers of all that is in it, in alphabetical order
    std::string opener = {};             ///< identifier of its first set
    std::set<int> partOf = {};           ///< homes from which sets may have moved here
    std::set<int> lastPlaceOf = {};      ///< those from which sets without another place may have

    const auto& Kind() const { return sets; }
    bool MayMoveTo(const Segment& now, bool) const { return sets == now.sets; }
    bool Has(int row) const { return first < row && row < last; }
};

/// A set, the beginning of a segment, or a field.
struct Thing {
    int number = 0;  ///< of a set that of trees, of a field its position
    std::string identifier = {}, name = {}, inXml = {};
    const std::vector<Thing>* fields = nullptr;
    int home = 0;                    ///< of a set: the innermost segment around it that both editions have
    const Segment* inner = nullptr;  ///< the one in there that only this edition has

    auto Kind() const { return std::tie(home, inner, identifier, name); }
    bool MayMoveTo(const Thing& now, bool isLast) const {
        const bool isOfField = !fields;
        return name == now.name && (isOfField || identifier == now.identifier) &&
               (home == now.home ||
                (now.inner && (isLast ? now.inner->lastPlaceOf : now.inner->partOf).contains(home)));
    }
};

/// Without anything that may part words.
std::string Word(std::string_view text) {
    std::string word(text.empty() ? "-" : text);
    std::ranges::replace_if(
        word, [](char c) { return c <= ' ' || c > '~'; }, '_');
    return word;
}

std::string IdentifierOf(const DefinitionIndex& message, const IndexedSet& set) {
    std::string identifier(set.sfi);
    const IndexedSet* inside = &set;
    while (inside->segmentStart && inside->position < message.RowCount()) {
        inside = message.FindSet(inside->position + 1);
        identifier += inside->sfi;
    }
    return identifier;
}

std::string LettersOf(std::string_view text) {
    std::string letters = Ascii::ToLower(text);
    std::erase_if(letters, [](char c) { return !Ascii::IsLetter(c); });
    return letters;
}

/// What a row is called. In XML that is its label; without one it is made of the name of its set, with a
/// number that changes with the rows around it.
std::string OwnName(const std::string& name, const std::string& inXml) {
    return LettersOf(name) == LettersOf(inXml) ? name : inXml;
}

/// The same of a field, such as "place_1/town".
std::string OwnName(const std::string& inXml) {
    static const auto& number = *new Regex("_[0-9]+(?=/|$)");
    return boost::regex_replace(inXml, number, "");
}

/// What a description says.
struct Edition {
    explicit Edition(const std::string& description);

    std::vector<Thing> sets = {};
    std::deque<Segment> segments = {};
    std::map<int, std::vector<Thing>> definitions = {};  ///< the fields of sets
};

/// Trees know no higher numbers of rows and fields, and a file may say anything.
constexpr int kMost = kUnrecognisedSet - 1;

Edition::Edition(const std::string& description) {
    std::vector<Segment*> open;
    std::istringstream lines(description);
    std::string line;
    for (int row = 1 - kSpecialSets; row <= kMost && std::getline(lines, line); ++row) {
        const int number = row > 0 ? row : kMessageInformation + row;
        std::istringstream words(line);
        words.imbue(std::locale::classic());  // in others a blank can belong to a number
        Thing set{number};
        int definition = 0;
        words >> set.identifier >> set.name >> definition;
        if (set.identifier == "(END)") {
            if (open.empty()) continue;
            open.back()->last = number;
            open.pop_back();
            continue;
        }
        set.inXml = line.substr(line.rfind(' ') + 1);
        set.inner = open.empty() ? nullptr : open.back();
        if (set.identifier.starts_with("(START)")) {
            open.push_back(&segments.emplace_back(Segment{number, kUnrecognisedSet, set.inXml}));
            set.identifier = set.name = {};  // until both editions are known to have it
        } else {
            for (Segment* const around : open) {
                if (around->sets.empty()) around->opener = set.identifier;
                around->sets.push_back(set.identifier);
            }
            set.identifier = Word(set.identifier);
            set.name = OwnName(set.name, set.inXml);
        }
        std::vector<Thing>& fields = definitions[definition];
        // Fields stand where their definition comes first.
        for (Thing field;
             fields.size() < kMost && words >> field.number >> field.identifier >> field.inXml;) {
            field.name = OwnName(field.inXml);
            fields.push_back(field);
        }
        set.fields = &fields;
        sets.push_back(set);
    }
    for (Segment& segment : segments) std::ranges::sort(segment.sets);
}

/// How much two things are alike that have the same identifier and name. Half of it is for one of these, and
/// single points decide between ways that are equal otherwise.
constexpr int kSame = 20'000;

/// For each former thing its place now, from 1; 0 for none. `likeness` says how much a former and a present
/// thing are alike; 0: the one cannot be the other.
template <class Things, class Likeness>
std::vector<int> Compare(const Things& former, const Things& now, const Likeness& likeness) {
    std::map<std::remove_cvref_t<decltype(now[0].Kind())>, int> added;
    for (const auto& thing : former) --added[thing.Kind()];
    for (const auto& thing : now) ++added[thing.Kind()];
    std::vector<bool> isRarer, isMoreOften;
    for (const auto& thing : former) isRarer.push_back(added[thing.Kind()] < 0);
    for (const auto& thing : now) isMoreOften.push_back(added[thing.Kind()] > 0);
    const auto mayBe = [&](std::size_t i, std::size_t j) {
        return (isRarer[i] && isMoreOften[j]) || former[i].Kind() == now[j].Kind();
    };
    const auto alike = [&](std::size_t i, std::size_t j) {
        return mayBe(i, j) ? likeness(former[i], now[j]) : 0;
    };

    // How much all pairs are alike, of the things from these two on.
    std::vector<std::vector<int>> best(former.size() + 1, std::vector<int>(now.size() + 1));
    const auto asPair = [&](std::size_t i, std::size_t j) {
        const int ofPair = alike(i, j);
        return ofPair ? ofPair + best[i + 1][j + 1] : 0;
    };
    for (std::size_t i = former.size(); i-- > 0;) {
        for (std::size_t j = now.size(); j-- > 0;)
            best[i][j] = std::max({asPair(i, j), best[i + 1][j], best[i][j + 1]});
    }

    std::vector<int> places(former.size());
    std::vector<bool> isTaken(now.size());
    const auto take = [&](std::size_t i, std::size_t j) {
        places[i] = static_cast<int>(j) + 1;
        isTaken[j] = true;
    };
    for (std::size_t i = 0, next = 0; i < former.size(); ++i) {
        for (std::size_t j = next; j < now.size() && best[i][next] > 0 && places[i] == 0; ++j) {
            if (asPair(i, j) != best[i][next]) continue;
            take(i, j);
            next = j + 1;
        }
    }
    for (const bool isLast : {false, true}) {
        for (std::size_t i = 0; i < former.size(); ++i) {
            for (std::size_t j = 0; j < now.size() && places[i] == 0; ++j)
                if (!isTaken[j] && mayBe(i, j) && former[i].MayMoveTo(now[j], isLast)) take(i, j);
        }
    }
    return places;
}

/// Former segments, and what they are now. By its number here, from 1, a segment is the home of its sets.
using SegmentPairs = std::vector<std::pair<const Segment*, const Segment*>>;

/// Notes whether a new segment is a part of another one, the home of that number.
void ComparePart(Segment& part, const Segment& was, const Segment& is, int home) {
    std::vector<std::string> gone, taken;
    std::ranges::set_difference(was.sets, is.sets, std::back_inserter(gone));
    std::ranges::set_intersection(part.sets, gone, std::back_inserter(taken));
    if (taken.empty()) return;
    const auto hasTaken = [&](const std::string& set) { return std::ranges::binary_search(taken, set); };
    if (2 * taken.size() >= part.sets.size()) part.partOf.insert(home);
    if (part.opener == was.opener || hasTaken(part.opener) || hasTaken(was.opener))
        part.lastPlaceOf.insert(home);
}

/// Nothing moves into a segment that both editions have, and so neither into a new one in there.
void FindParts(const SegmentPairs& joined, Edition& now) {
    for (Segment& part : now.segments) {
        for (std::size_t i = 0; i < joined.size(); ++i) {
            const Segment &was = *joined[i].first, &is = *joined[i].second;
            const bool isOpen = std::ranges::all_of(joined, [&](const auto& around) {
                return !around.second->Has(part.first) || around.first->Has(was.first);
            });
            if (isOpen) ComparePart(part, was, is, static_cast<int>(i) + 1);
        }
    }
}

/// Finds the segments that both editions have, and makes them the homes of their sets.
SegmentPairs JoinSegments(Edition& former, Edition& now) {
    const std::vector<int> places =
        Compare(former.segments, now.segments, [](const Segment& was, const Segment& is) {
            std::vector<std::string_view> common;
            std::ranges::set_intersection(was.sets, is.sets, std::back_inserter(common));
            const std::size_t ofBoth = 2 * common.size(), all = was.sets.size() + is.sets.size();
            if (ofBoth == 0 || 2 * ofBoth < all) return 0;
            return static_cast<int>(kSame * ofBoth / all) + (was.name == is.name);
        });
    SegmentPairs joined;
    for (std::size_t i = 0; i < places.size(); ++i) {
        if (places[i] == 0) continue;
        const Segment &was = former.segments[i], &is = now.segments[static_cast<std::size_t>(places[i]) - 1];
        const bool fits = std::ranges::all_of(joined, [&](const auto& other) {
            return other.first->Has(was.first) == other.second->Has(is.first) && !is.Has(other.second->first);
        });
        if (!fits) continue;
        joined.emplace_back(&was, &is);
        const int home = static_cast<int>(joined.size());
        for (const auto& [edition, segment] : {std::pair(&former, &was), std::pair(&now, &is)}) {
            for (Thing& set : edition->sets) {
                if (set.number == segment->first) set.identifier = '(' + std::to_string(home);
                if (!segment->Has(set.number)) continue;
                set.home = home;
                if (set.inner == segment) set.inner = nullptr;
            }
        }
    }
    FindParts(joined, now);
    for (Edition* const edition : {&former, &now}) {
        std::erase_if(edition->sets, [](const Thing& set) { return set.identifier.empty(); });
        // A segment that has moved takes its sets along.
        std::ranges::stable_sort(edition->sets, {}, &Thing::home);
    }
    return joined;
}

/// Where sets stand now, or fields, which may also have changed their identifiers.
std::vector<int> Follow(std::vector<Thing> former, std::vector<Thing> now, bool isOfFields) {
    // What there is only one of needs no name.
    std::map<std::string, std::pair<int, int>> count;
    for (const Thing& thing : former) ++count[thing.identifier].first;
    for (const Thing& thing : now) ++count[thing.identifier].second;
    for (std::vector<Thing>* const things : {&former, &now}) {
        for (Thing& thing : *things)
            if (count[thing.identifier] == std::pair(1, 1)) thing.name.clear();
    }

    return Compare(former, now, [&](const Thing& was, const Thing& is) {
        const bool hasIdentifier = was.identifier == is.identifier, hasName = was.name == is.name;
        if (was.home != is.home || !(hasIdentifier || (isOfFields && hasName))) return 0;
        return (hasIdentifier + hasName) * kSame / 2 + (was.inXml == is.inXml);
    });
}

/// Where a set that goes can leave its values: with one like it that stays.
int PlaceOfLike(const Thing& gone, const std::vector<Thing>& former, const std::vector<int>& places) {
    for (std::size_t i = places.size(); i-- > 0;) {
        if (places[i] != 0 && former[i].Kind() == gone.Kind()) return places[i];
    }
    return 0;
}

int At(const std::map<int, int>& numbers, int former) {
    const auto known = numbers.find(former);
    return known == numbers.end() ? former : known->second;
}

/// Takes out of a list what has gone.
template <class Entry, class IsGone> void EraseIf(Entry*& first, IsGone isGone) {
    for (Entry** place = &first; *place;) {
        if (isGone(**place)) {
            const Owned<Entry> gone(*place);
            *place = std::exchange(gone->next, nullptr);
        } else {
            place = &(*place)->next;
        }
    }
}

}  // namespace

std::string RowsOf(const DefinitionIndex& message) {
    std::string rows;
    for (int row = 1; row <= message.RowCount(); ++row)
        rows += IdentifierOf(message, *message.FindSet(row)) + ' ';
    return rows;
}

std::string DescribeEdition(const MessageView& message) {
    std::string text;
    std::map<const SetDefinition*, std::size_t> known{{nullptr, 0}};
    for (const IndexedSet& set : message.index->sets) {
        const auto [definition, isNew] = known.try_emplace(set.definition, known.size());
        text += Word(IdentifierOf(*message.index, set)) + ' ' + Word(set.name) + ' ' +
                std::to_string(definition->second);
        for (int number = 1; isNew && set.definition->FindField(number); ++number) {
            const FieldAlternative& field = *set.definition->FindField(number);
            text += ' ' + std::to_string(field.position) + ' ' + Word(field.fieldId) + ' ' +
                    message.names->OfPosition(*set.definition, field.position).text + '/' +
                    message.names->OfAlternative(*set.definition, number).text;
        }
        text += ' ' + message.names->Of(set).text + '\n';
    }
    return text;
}

EditionChange::EditionChange(const std::string& former, const std::string& now) {
    Edition was(former), is(now);
    for (const Segment& segment : was.segments) sets_[segment.first].isSegment = true;
    const SegmentPairs joined = JoinSegments(was, is);
    const std::vector<int> places = Follow(was.sets, is.sets, false);
    for (std::size_t i = 0; i < places.size(); ++i) {
        const Thing& thing = was.sets[i];
        Set& set = sets_[thing.number];
        set.isMoved = places[i] == 0;
        const int place = set.isMoved ? PlaceOfLike(thing, was.sets, places) : places[i];
        if (place == 0) continue;
        const Thing& present = is.sets[static_cast<std::size_t>(place) - 1];
        set.number = present.number;
        for (const auto& [segment, segmentNow] : joined) {
            if (segment->Has(thing.number) && !segmentNow->Has(present.number))
                sets_[segment->first].isSplit = true;
        }
        int field = 0;
        for (const int fieldNow : Follow(*thing.fields, *present.fields, true)) {
            int& position = set.positions[(*thing.fields)[static_cast<std::size_t>(field)].number];
            set.fields[++field] = fieldNow;
            if (position == 0 && fieldNow)
                position = (*present.fields)[static_cast<std::size_t>(fieldNow) - 1].number;
        }
    }
}

const EditionChange::Set& EditionChange::Find(int former) const {
    static const auto& none = *new Set;
    const auto known = sets_.find(former);
    return known == sets_.end() ? none : known->second;
}

bool EditionChange::IsShared(int number) const {
    return std::ranges::count_if(sets_, [&](const auto& set) { return set.second.number == number; }) > 1;
}

int EditionChange::FieldOf(int formerSet, int formerField) const {
    return At(Find(formerSet).fields, formerField);
}

void EditionChange::Renumber(Settings& settings) const {
    std::set<int> taken;  // rows with settings of their own
    for (const auto& set : settings) {
        const Set& known = Find(static_cast<int>(set->set_prod_no));
        if (!known.isMoved) taken.insert(known.number);
    }
    const auto losesNumber = [](std::uint32_t& number, int now) {
        return std::exchange(number, static_cast<std::uint32_t>(now)) != 0 && now == 0;
    };
    std::erase_if(settings, [&](auto& set) {
        const Set& known = Find(static_cast<int>(set->set_prod_no));
        EraseIf(set->fields, [&](auto& field) {
            return losesNumber(field.fld_no, At(known.fields, static_cast<int>(field.fld_no)));
        });
        EraseIf(set->alternatives, [&](auto& position) {
            return losesNumber(position.fld_pos, At(known.positions, static_cast<int>(position.fld_pos)));
        });
        const bool isFree = !known.isMoved || taken.insert(known.number).second;
        return losesNumber(set->set_prod_no, isFree ? known.number : 0);
    });
}

}  // namespace Shared
