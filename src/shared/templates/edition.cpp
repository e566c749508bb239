#include "shared/templates/edition.h"

#include <algorithm>
#include <set>
#include <sstream>
#include <utility>
#include <vector>

#include "runtime/ascii.h"
#include "shared/message_xml/names.h"

namespace Shared {

namespace {

/// A set or a field.
struct Thing {
    std::string identifier = {}, name = {};
    int position = 0;
    const std::vector<Thing>* fields = nullptr;
};
using Definitions = std::map<int, std::vector<Thing>>;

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

/// Fields stand where their definition comes first; its number tells which one it is.
std::vector<Thing> ReadEdition(const std::string& description, Definitions& definitions) {
    std::vector<Thing> sets;
    std::istringstream lines(description);
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        Thing& set = sets.emplace_back();
        int definition = 0;
        words >> set.identifier >> set.name >> definition;
        set.identifier = Word(set.identifier);
        std::vector<Thing>& fields = definitions[definition];
        for (Thing field; words >> field.position >> field.identifier >> field.name;) fields.push_back(field);
        set.fields = &fields;
        set.name = OwnName(set.name, line.substr(line.rfind(' ') + 1));
    }
    return sets;
}

bool AreAlike(const Thing& one, const Thing& other) {
    return one.identifier == other.identifier && one.name == other.name;
}

/// For each former thing its place now, from 1; 0 for none. As many as possible stay in their order, of those
/// that are alike the first ones. Others take a free place of one like them, or else one of the same
/// identifier, or `byName` of the same name. Those that are alike do not pass each other.
std::vector<int> Follow(const std::vector<Thing>& former, const std::vector<Thing>& now, bool byName) {
    constexpr std::size_t kMost = 1000;  // trees know no higher numbers, and a file may say anything
    const std::size_t count = std::min(former.size(), kMost);
    std::vector<std::vector<int>> staying(count + 1, std::vector<int>(now.size() + 1));
    for (std::size_t i = count; i-- > 0;) {
        for (std::size_t j = now.size(); j-- > 0;) {
            staying[i][j] = AreAlike(former[i], now[j]) ? staying[i + 1][j + 1] + 1
                                                        : std::max(staying[i + 1][j], staying[i][j + 1]);
        }
    }
    std::vector<int> places(count);
    std::vector<bool> isTaken(now.size());
    const auto take = [&](std::size_t i, std::size_t j) {
        places[i] = static_cast<int>(j) + 1;
        isTaken[j] = true;
    };
    for (std::size_t i = 0, next = 0; i < count; ++i) {
        for (std::size_t j = next; j < now.size(); ++j) {
            if (!AreAlike(former[i], now[j]) || staying[i + 1][j + 1] + 1 < staying[i][next]) continue;
            take(i, j);
            next = j + 1;
            break;
        }
    }
    const auto takeFree = [&](auto fits) {
        for (std::size_t i = 0; i < count; ++i) {
            for (std::size_t j = 0; j < now.size() && places[i] == 0; ++j)
                if (!isTaken[j] && fits(former[i], now[j])) take(i, j);
        }
    };
    takeFree(AreAlike);
    for (std::size_t i = 0; i < count; ++i) {
        for (std::size_t j = i + 1; j < count; ++j) {
            if (places[j] != 0 && places[j] < places[i] && AreAlike(former[i], former[j]))
                std::swap(places[i], places[j]);
        }
    }
    takeFree([](const Thing& was, const Thing& is) { return was.identifier == is.identifier; });
    if (byName) takeFree([](const Thing& was, const Thing& is) { return was.name == is.name; });
    return places;
}

/// Where a row that goes can leave its values: with one like it that stays.
int PlaceOfLike(const Thing& gone, const std::vector<Thing>& former, const std::vector<int>& places) {
    for (std::size_t i = places.size(); i-- > 0;) {
        if (places[i] != 0 && AreAlike(former[i], gone)) return places[i];
    }
    return 0;
}

/// Of a set by its place in an edition, from 1.
int NumberOf(int place) {
    return place <= kSpecialSets ? kUnrecognisedSet + place - 1 : place - kSpecialSets;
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
    Definitions formerDefinitions, definitions;
    const std::vector<Thing> was = ReadEdition(former, formerDefinitions), is = ReadEdition(now, definitions);
    int number = 0;
    const std::vector<int> places = Follow(was, is, false);
    for (int place : places) {
        const Thing& thing = was[static_cast<std::size_t>(number)];
        Set& set = sets_[NumberOf(++number)];
        set.isSegment = thing.identifier.starts_with("(START)");
        // A row may have become a special set, such as remarks.
        for (std::size_t i = 0; place == 0 && i < kSpecialSets && i < is.size(); ++i)
            if (is[i].identifier == thing.identifier) place = static_cast<int>(i) + 1;
        set.isMoved = place == 0;
        if (place == 0) place = PlaceOfLike(thing, was, places);
        if (place == 0) continue;
        set.number = NumberOf(place);
        const std::vector<Thing>& fields = *is[static_cast<std::size_t>(place) - 1].fields;
        int field = 0;
        for (const int fieldNow : Follow(*thing.fields, fields, true)) {
            int& position = set.positions[(*thing.fields)[static_cast<std::size_t>(field)].position];
            set.fields[++field] = fieldNow;
            if (position == 0 && fieldNow) position = fields[static_cast<std::size_t>(fieldNow) - 1].position;
        }
    }
}

const EditionChange::Set& EditionChange::Find(int former) const {
    static const auto& none = *new Set;
    const auto known = sets_.find(former);
    return known == sets_.end() ? none : known->second;
}

bool EditionChange::SharesPlace(int formerSet) const {
    const int number = SetOf(formerSet);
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
