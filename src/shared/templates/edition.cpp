#include "shared/templates/edition.h"

#include <algorithm>
#include <sstream>
#include <utility>
#include <vector>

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
    }
    return sets;
}

/// For each former thing its place now, from 1; 0 for none. As many as possible stay in their order; others
/// take a free place of the same identifier, or `byName` one of the same name.
std::vector<int> Follow(const std::vector<Thing>& former, const std::vector<Thing>& now, bool byName) {
    constexpr std::size_t kMost = 1000;  // trees know no higher numbers, and a file may say anything
    const std::size_t count = std::min(former.size(), kMost);
    std::vector<std::vector<int>> best(count + 1, std::vector<int>(now.size() + 1));
    for (std::size_t i = count; i-- > 0;) {
        for (std::size_t j = now.size(); j-- > 0;) {
            best[i][j] = std::max(best[i + 1][j], best[i][j + 1]);
            if (former[i].identifier != now[j].identifier) continue;
            const int likeness = former[i].name == now[j].name ? 3 : 2;
            best[i][j] = std::max(best[i][j], likeness + best[i + 1][j + 1]);
        }
    }
    std::vector<int> places(count);
    std::vector<bool> isTaken(now.size());
    const auto take = [&](std::size_t i, std::size_t j) {
        places[i] = static_cast<int>(j) + 1;
        isTaken[j] = true;
    };
    for (std::size_t i = 0, j = 0; i < count && j < now.size();) {
        if (best[i][j] == best[i + 1][j])
            ++i;
        else if (best[i][j] == best[i][j + 1])
            ++j;
        else
            take(i++, j++);
    }
    const auto takeFree = [&](std::string Thing::*member) {
        for (std::size_t i = 0; i < count; ++i) {
            for (std::size_t j = 0; j < now.size() && places[i] == 0; ++j)
                if (!isTaken[j] && former[i].*member == now[j].*member) take(i, j);
        }
    };
    takeFree(&Thing::identifier);
    if (byName) takeFree(&Thing::name);
    return places;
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
        // Nobody reads the XML name: it is there since a message with other ones is another edition, too.
        text += ' ' + message.names->Of(set).text + '\n';
    }
    return text;
}

EditionChange::EditionChange(const std::string& former, const std::string& now) {
    Definitions formerDefinitions, definitions;
    const std::vector<Thing> was = ReadEdition(former, formerDefinitions), is = ReadEdition(now, definitions);
    int number = 0;
    for (int place : Follow(was, is, false)) {
        const Thing& thing = was[static_cast<std::size_t>(number)];
        Set& set = sets_[NumberOf(++number)];
        set.isSegment = thing.identifier.starts_with("(START)");
        // A row may have become a special set, such as remarks.
        for (std::size_t i = 0; place == 0 && i < kSpecialSets && i < is.size(); ++i)
            if (is[i].identifier == thing.identifier) place = static_cast<int>(i) + 1;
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

int EditionChange::FieldOf(int formerSet, int formerField) const {
    return At(Find(formerSet).fields, formerField);
}

void EditionChange::Renumber(Settings& settings) const {
    const auto isGone = [](std::uint32_t& number, int now) {
        return std::exchange(number, static_cast<std::uint32_t>(now)) != 0 && now == 0;
    };
    std::erase_if(settings, [&](auto& set) {
        const Set& known = Find(static_cast<int>(set->set_prod_no));
        EraseIf(set->fields, [&](auto& field) {
            return isGone(field.fld_no, At(known.fields, static_cast<int>(field.fld_no)));
        });
        EraseIf(set->alternatives, [&](auto& position) {
            return isGone(position.fld_pos, At(known.positions, static_cast<int>(position.fld_pos)));
        });
        return isGone(set->set_prod_no, known.number);
    });
}

}  // namespace Shared
