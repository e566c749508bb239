#include "shared/message_xml/names.h"

#include <algorithm>
#include <map>
#include <span>

#include "runtime/ascii.h"

namespace Shared {

namespace {

bool IsNameCharacter(char c) {
    return Ascii::IsLetter(c) || Ascii::IsDigit(c) || c == '.';
}

/// Labels come from catalogues, which may have anything there. What has no name at all is "_".
std::string NameOf(std::string_view label, std::string_view text) {
    const bool isName =
        !label.empty() && !Ascii::IsDigit(label.front()) && label.front() != '.' && label.front() != '-' &&
        std::ranges::all_of(label, [](char c) { return IsNameCharacter(c) || c == '_' || c == '-'; });
    std::string name = isName ? std::string(label) : MakeXmlName(label.empty() ? text : label);
    if (name.empty() || name.front() == '.') name.insert(0, 1, '_');
    return name;
}

/// Equal names get numbers; those that the definition has brought stay as they are.
class Numbering {
public:
    void Add(std::string& name, bool isMade) {
        if (isMade) made_[name].push_back(&name);
    }

    void Finish() {
        for (const auto& [name, equal] : made_) {
            if (equal.size() == 1) continue;
            const std::string base = name;
            int number = 0;
            for (std::string* const numbered : equal) *numbered = base + '_' + std::to_string(++number);
        }
    }

private:
    std::map<std::string, std::vector<std::string*>> made_;
};

/// Marks those names of a scope that are equal nevertheless.
class EqualNames {
public:
    void Add(int scope, XmlName& name) {
        const auto [first, isNew] = first_.try_emplace({scope, name.text}, &name);
        if (!isNew) first->second->isShared = name.isShared = true;
    }

private:
    std::map<std::pair<int, std::string_view>, XmlName*> first_;
};

template <class Name> const Name& At(const std::vector<Name>& names, int number) {
    static const auto& none = *new Name;
    const auto index = static_cast<std::size_t>(number) - 1;
    return number > 0 && index < names.size() ? names[index] : none;
}

bool IsBound(const IndexedSet& set) {
    return set.segmentStart || set.segmentEnd;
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

XmlNames::XmlNames(const DefinitionIndex& index) : index_(index), sets_(index.sets.size()) {
    Numbering numbering;
    for (std::size_t i = 0; i < sets_.size(); ++i) {
        const IndexedSet& set = index.sets[i];
        if (IsBound(set) || set.sfi.empty()) continue;
        sets_[i].text = NameOf(set.label, set.name);
        numbering.Add(sets_[i].text, set.label.empty() && i >= kSpecialSets);
    }
    numbering.Finish();

    // A segment is called after the set that opens it. Segments of a class do not always mark that one.
    for (std::size_t i = 0; i < sets_.size(); ++i) {
        if (!index.sets[i].segmentStart) continue;
        if (!index.sets[i].label.empty()) {
            sets_[i].text = NameOf(index.sets[i].label, {});
            continue;
        }
        const int end = index.sets[i].segmentLink;
        const std::span inside(index.sets.begin() + static_cast<std::ptrdiff_t>(i),
                               end ? index.sets.begin() + kSpecialSets + end : index.sets.end());
        auto first =
            std::ranges::find_if(inside, [](const IndexedSet& set) { return set.initial && !IsBound(set); });
        if (first == inside.end()) first = std::ranges::find_if_not(inside, IsBound);
        sets_[i].text = (first == inside.end() ? std::string() : Of(*first).text) + "_segment";
    }

    // Where a set for remarks on the message may stand, it comes before rows that are called the same.
    EqualNames equal;
    for (std::size_t i = 0; i < sets_.size(); ++i) {
        if (sets_[i].text.empty()) continue;
        const bool isSpecial = i < kSpecialSets;
        equal.Add(isSpecial ? -1 : index.sets[i].parentSegment, sets_[i]);
        if (isSpecial) {
            if (sets_[i].text == kFieldGroupName) sets_[i].isShared = true;
            continue;
        }
        rows_[sets_[i].text].push_back(index.sets[i].position);
        if (index.remarksPosition && sets_[i].text == sets_[kSpecialSets - 1].text) sets_[i].isShared = true;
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

    int last = set.positionCount;
    for (const FieldAlternative& alternative : set.alternatives) last = std::max(last, alternative.position);
    names.positions.resize(static_cast<std::size_t>(std::max(0, last)));
    names.alternatives.resize(set.alternatives.size());
    names.components.resize(set.alternatives.size());
    Numbering positions;
    for (int position = 1; position <= last; ++position) {
        const auto named = std::ranges::find(set.positions, position, &PositionName::position);
        const auto first = std::ranges::find(set.alternatives, position, &FieldAlternative::position);
        const std::string_view label = named == set.positions.end() ? std::string_view() : named->label;
        std::string_view text = named == set.positions.end() ? std::string_view() : named->name;
        if (text.empty() && first != set.alternatives.end()) text = first->name;
        std::string& name = names.positions[static_cast<std::size_t>(position) - 1].text;
        name = NameOf(label, text);
        positions.Add(name, label.empty());
    }
    positions.Finish();
    EqualNames equal;
    for (int position = 1; position <= last; ++position) {
        XmlName& name = names.positions[static_cast<std::size_t>(position) - 1];
        equal.Add(0, name);
        // An element with others in it may also be a group, or a set about this one.
        const bool isOther =
            name.text == kFieldGroupName || name.text == sets_[1].text || name.text == sets_[2].text;
        const auto fields =
            std::ranges::equal_range(set.alternatives, position, {}, &FieldAlternative::position);
        if (isOther && (fields.size() > 1 || (!fields.empty() && fields.front().IsComposite())))
            name.isShared = true;
    }

    for (std::size_t begin = 0, end = 0; begin < set.alternatives.size(); begin = end) {
        while (end < set.alternatives.size() &&
               set.alternatives[end].position == set.alternatives[begin].position)
            ++end;
        Numbering alternatives;
        for (std::size_t i = begin; i < end; ++i) {
            const FieldAlternative& alternative = set.alternatives[i];
            NameComponents(alternative, names.components[i]);
            if (end - begin == 1) continue;
            names.alternatives[i].text = NameOf(alternative.label, alternative.name);
            alternatives.Add(names.alternatives[i].text, alternative.label.empty());
        }
        alternatives.Finish();
        for (std::size_t i = begin; end - begin > 1 && i < end; ++i)
            equal.Add(set.alternatives[i].position, names.alternatives[i]);
    }
}

void XmlNames::NameComponents(const FieldAlternative& composite, std::vector<std::string>& names) {
    names.reserve(composite.components.size());
    Numbering numbering;
    for (const ComponentNames& component : composite.components) {
        names.push_back(NameOf(component.label, component.name));
        numbering.Add(names.back(), component.label.empty());
    }
    numbering.Finish();
}

const XmlName& XmlNames::Of(const IndexedSet& set) const {
    return sets_[static_cast<std::size_t>(&set - index_.sets.data())];
}

const XmlNames::SetNames& XmlNames::Inside(const IndexedSet& set) const {
    static const auto& none = *new SetNames;
    const auto found = insideSet_.find(set.definition);
    return found == insideSet_.end() ? none : found->second;
}

const XmlName& XmlNames::OfPosition(const IndexedSet& set, int position) const {
    return At(Inside(set).positions, position);
}

const XmlName& XmlNames::OfAlternative(const IndexedSet& set, int alternative) const {
    return At(Inside(set).alternatives, alternative);
}

std::string_view XmlNames::OfComponent(const IndexedSet& set, int alternative, int component) const {
    return At(At(Inside(set).components, alternative), component);
}

}  // namespace Shared
