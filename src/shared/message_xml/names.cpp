#include "shared/message_xml/names.h"

#include <algorithm>
#include <map>
#include <ranges>
#include <span>

#include "runtime/ascii.h"

namespace Shared {

namespace {

bool IsNameCharacter(char c) {
    return Ascii::IsLetter(c) || Ascii::IsDigit(c) || c == '.';
}

/// Labels come from catalogues, which may have anything there.
std::string NameOf(std::string_view label, std::string_view text) {
    const bool isName =
        !label.empty() && !Ascii::IsDigit(label.front()) && label.front() != '.' && label.front() != '-' &&
        std::ranges::all_of(label, [](char c) { return IsNameCharacter(c) || c == '_' || c == '-'; });
    return isName ? std::string(label) : MakeElementName(label.empty() ? text : label);
}

/// Names for things that stand side by side. Equal ones get numbers, unless the definition has brought them.
/// What is equal nevertheless is marked.
template <class Things> std::vector<XmlName> NamesOf(Things&& things) {
    std::vector<XmlName> names;
    std::map<std::string, std::vector<std::size_t>> made;
    for (const auto& thing : things) {
        names.push_back({NameOf(thing.label, thing.name)});
        if (thing.label.empty()) made[names.back().text].push_back(names.size() - 1);
    }
    for (const auto& [name, equal] : made) {
        for (std::size_t i = 0; equal.size() > 1 && i < equal.size(); ++i)
            names[equal[i]].text += '_' + std::to_string(i + 1);
    }
    std::map<std::string_view, int> count;
    for (const XmlName& name : names) ++count[name.text];
    for (XmlName& name : names) name.isShared = count[name.text] > 1;
    return names;
}

template <class Name> const Name& At(const std::vector<Name>& names, int number) {
    static const auto& none = *new Name;
    const auto index = static_cast<std::size_t>(number) - 1;
    return number > 0 && index < names.size() ? names[index] : none;
}

bool IsSet(const IndexedSet& set) {
    return !set.segmentStart && !set.segmentEnd && !set.sfi.empty();
}

}  // namespace

std::string MakeXmlName(std::string_view text) {
    std::string name;
    if (!text.empty() && text.front() != '.' && !Ascii::IsLetter(text.front())) name = "_";
    bool hasText = false;
    for (const char c : text) {
        if (IsNameCharacter(c)) {
            name += Ascii::ToLower(c);
            hasText = true;
        } else if (hasText && name.back() != '_') {
            name += '_';
        }
    }
    if (name.ends_with('_')) name.pop_back();
    return name;
}

std::string MakeElementName(std::string_view text) {
    std::string name = MakeXmlName(text);
    if (name.empty() || name.front() == '.') name.insert(0, 1, '_');
    return name;
}

XmlNames::XmlNames(const DefinitionIndex& index) : index_(index), sets_(index.sets.size()) {
    for (std::size_t i = 0; i < kSpecialSets; ++i) {
        if (IsSet(index.sets[i])) sets_[i].text = NameOf(index.sets[i].label, index.sets[i].name);
    }
    auto rows = index.sets | std::views::drop(kSpecialSets) | std::views::filter(IsSet);
    const std::vector<XmlName> names = NamesOf(rows);
    auto next = names.begin();
    for (const IndexedSet& set : rows)
        sets_[static_cast<std::size_t>(&set - index.sets.data())].text = (next++)->text;

    // A segment is called after the set that opens it. Segments of a class do not always mark that one.
    for (std::size_t i = 0; i < sets_.size(); ++i) {
        if (!index.sets[i].segmentStart) continue;
        if (!index.sets[i].label.empty()) {
            sets_[i].text = NameOf(index.sets[i].label, {});
            continue;
        }
        const auto firstRow = index.sets.begin() + kSpecialSets;
        const std::span inside(firstRow + index.sets[i].position, firstRow + index.sets[i].lastRow);
        auto first =
            std::ranges::find_if(inside, [](const IndexedSet& set) { return set.initial && IsSet(set); });
        if (first == inside.end()) first = std::ranges::find_if(inside, IsSet);
        sets_[i].text = (first == inside.end() ? std::string() : Of(*first).text) + "_segment";
    }

    std::map<std::pair<int, std::string_view>, int> count;
    const auto segmentOf = [&](std::size_t i) { return i < kSpecialSets ? -1 : index.sets[i].parentSegment; };
    for (std::size_t i = 0; i < sets_.size(); ++i) ++count[{segmentOf(i), sets_[i].text}];
    for (std::size_t i = 0; i < sets_.size(); ++i) {
        XmlName& name = sets_[i];
        if (name.text.empty()) continue;
        // Where a set for remarks on the message may stand, it comes before rows that are called the same.
        const bool isSpecial = i < kSpecialSets;
        const bool isOther = isSpecial ? name.text == kFieldGroupName
                                       : index.remarksPosition && name.text == sets_[kSpecialSets - 1].text;
        name.isShared = isOther || count[{segmentOf(i), name.text}] > 1;
        if (!isSpecial) rows_[name.text].push_back(index.sets[i].position);
    }
    for (const IndexedSet& set : index.sets) {
        if (set.definition) NameInside(*set.definition);
    }
}

const std::vector<int>& XmlNames::RowsOf(std::string_view name) const {
    static const auto& none = *new std::vector<int>;
    const auto found = rows_.find(name);
    return found == rows_.end() ? none : found->second;
}

void XmlNames::NameInside(const SetDefinition& set) {
    const auto [known, isNew] = insideSet_.try_emplace(&set);
    if (!isNew) return;
    SetNames& names = known->second;

    const std::vector<FieldAlternative>& all = set.alternatives;
    int last = set.positionCount;
    for (const FieldAlternative& alternative : all) last = std::max(last, alternative.position);
    std::vector<PositionName> positions;
    for (int position = 1; position <= last; ++position) {
        const auto named = std::ranges::find(set.positions, position, &PositionName::position);
        const auto first = std::ranges::find(all, position, &FieldAlternative::position);
        PositionName& added = positions.emplace_back();
        if (named != set.positions.end()) added = *named;
        if (added.name.empty() && first != all.end()) added.name = first->name;
    }
    names.positions = NamesOf(positions);
    for (int position = 1; position <= last; ++position) {
        XmlName& name = names.positions[static_cast<std::size_t>(position) - 1];
        // An element with others in it may also be a group, or a set about this one.
        const bool isOther =
            name.text == kFieldGroupName || name.text == sets_[1].text || name.text == sets_[2].text;
        const auto fields = std::ranges::equal_range(all, position, {}, &FieldAlternative::position);
        if (isOther && (fields.size() > 1 || (!fields.empty() && fields.front().IsComposite())))
            name.isShared = true;
    }

    for (auto begin = all.begin(), end = begin; begin != all.end(); begin = end) {
        end = std::find_if(begin, all.end(),
                           [&](const auto& next) { return next.position != begin->position; });
        const bool isAlone = end - begin == 1;
        const std::vector<XmlName> alternatives =
            isAlone ? std::vector<XmlName>(1) : NamesOf(std::ranges::subrange(begin, end));
        names.alternatives.insert(names.alternatives.end(), alternatives.begin(), alternatives.end());
    }
    for (const FieldAlternative& field : all) names.components.push_back(NamesOf(field.components));
}

const XmlName& XmlNames::Of(const IndexedSet& set) const {
    return sets_[static_cast<std::size_t>(&set - index_.sets.data())];
}

const XmlNames::SetNames& XmlNames::Inside(const SetDefinition& set) const {
    static const auto& none = *new SetNames;
    const auto found = insideSet_.find(&set);
    return found == insideSet_.end() ? none : found->second;
}

const XmlName& XmlNames::OfPosition(const SetDefinition& set, int position) const {
    return At(Inside(set).positions, position);
}

const XmlName& XmlNames::OfAlternative(const SetDefinition& set, int alternative) const {
    return At(Inside(set).alternatives, alternative);
}

std::string_view XmlNames::OfComponent(const SetDefinition& set, int alternative, int component) const {
    return At(At(Inside(set).components, alternative), component).text;
}

}  // namespace Shared
