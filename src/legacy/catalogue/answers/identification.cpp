#include "legacy/catalogue/answers/identification.h"

#include <algorithm>
#include <exception>
#include <functional>
#include <optional>
#include <set>
#include <utility>

#include "legacy/catalogue/answers/message_view.h"
#include "legacy/catalogue/files/open_catalogues.h"
#include "legacy/catalogue/files/root_folder.h"
#include "legacy/text/legacy_text.h"
#include "runtime/log.h"

namespace Legacy {
namespace {

using Names = std::set<std::string_view>;

Names SetsOf(const Store::List<Model::Row>& rows) {
    Names names;
    for (const Model::Row& row : rows) {
        if (!(FlagsOf(row) & (kSegmentStart | kSegmentEnd))) names.insert(row.id);
    }
    return names;
}

/// The sets that occur in every message, of whatever class.
Names SetsOfAllMessages(const Model::Catalogue& root) {
    Names shared;
    for (const auto& message : root.messages.all) {
        const Names sets = SetsOf(message->rows);
        if (message == root.messages.all.front())
            shared = sets;
        else
            std::erase_if(shared, [&](std::string_view name) { return !sets.contains(name); });
        if (shared.empty()) break;
    }
    return shared;
}

/// Those that must be there, once.
Names RequiredSetsOf(const Store::List<Model::Row>& rows) {
    Names names;
    int depth = 0;
    for (const Model::Row& row : rows) {
        const std::uint32_t flags = FlagsOf(row);
        if (flags & kSegmentStart) ++depth;
        const bool mayBeMissing = row.occurrence == 'O' || row.occurrence == 'C' || (flags & kBeginsSegment);
        if (depth == 0 && !mayBeMissing && !(flags & kRepeats)) names.insert(row.id);
        if (flags & kSegmentEnd) --depth;
    }
    return names;
}

/// See ClassIndex::Entry.
Names SetsInPlaceOfMsgid(const Model::Catalogue& root, const Model::Class& messageClass) {
    if (SetsOf(messageClass.rows).contains(kNamingSet)) return {};
    std::optional<Names> shared;
    for (const auto& message : root.messages.all) {
        if (root.classes.Find(message->className) != &messageClass) continue;
        if (SetsOf(message->rows).contains(kNamingSet)) return {};
        const Names required = RequiredSetsOf(message->rows);
        if (!shared) shared = required;
        std::erase_if(*shared, [&](std::string_view name) { return !required.contains(name); });
    }
    Names sets = RequiredSetsOf(messageClass.rows);
    if (shared) sets.merge(*shared);
    return sets;
}

const Model::Set* FindIn(const Store::List<Model::Row>& rows, std::string_view name) {
    const auto row = std::ranges::find_if(rows, [&](const Model::Row& one) { return one.id == name; });
    return row == rows.end() ? nullptr : row->set.get();
}

/// The set of that name in messages of the class: its own, or that of another class which their rows name.
const Model::Set* FindSet(const Model::Catalogue& root, const Model::Class& messageClass,
                          std::string_view name) {
    if (const Model::Set* const own = root.sets.Find(name, messageClass.name)) return own;
    if (const Model::Set* const named = FindIn(messageClass.rows, name)) return named;
    for (const auto& message : root.messages.all) {
        if (root.classes.Find(message->className) != &messageClass) continue;
        if (const Model::Set* const named = FindIn(message->rows, name)) return named;
    }
    return nullptr;
}

/// Where a set has the name of its message by definition, ids in the others are those of other messages.
void KeepSetsWithNames(ClassIndex::Sets& sets) {
    const auto hasName = [](const ClassIndex::Sets::value_type& set) {
        return set.second && std::ranges::any_of(set.second->defaults, [](const Model::FieldDefault& value) {
                   return value.value == kMessageIdWord;
               });
    };
    if (std::ranges::any_of(sets, hasName)) std::erase_if(sets, std::not_fn(hasName));
}

}  // namespace

std::vector<std::shared_ptr<const Catalogue>> AvailableCatalogues() {
    std::vector<std::shared_ptr<const Catalogue>> catalogues;
    for (const auto& [id, state] : ListReadableCatalogues()) {
        if (state != CatalogueState::Available) continue;
        try {
            catalogues.push_back(OpenCatalogues::Instance().Get(id));
        } catch (const std::exception& error) {
            if (*error.what()) Log_Write("Catalogue %s is left out: %s", id.c_str(), error.what());
        }
    }
    return catalogues;
}

bool IsCurrent(const Catalogue& catalogue, const Model::Message& message) {
    return Model::IsValidNow(catalogue.SettingsOf(message)) &&
           catalogue.FindMessage(message.id, message.className) == &message;
}

ClassIndex::ClassIndex(const Catalogue& catalogue, const Model::Catalogue& root) {
    const Names shared = SetsOfAllMessages(root);
    for (const auto& [name, classes] : root.classes.byId) {
        const Model::Class& messageClass = *classes.front();
        const auto definitionsOf = [&](const Names& names) {
            Sets sets;
            for (const std::string_view set : names) {
                const Model::Set* const stored = FindSet(root, messageClass, set);
                sets[set] = stored && FindSetDefinition(catalogue, *stored) ? stored : nullptr;
            }
            return sets;
        };
        Names sets = SetsOf(messageClass.rows);
        sets.insert(shared.begin(), shared.end());
        sets.insert(kNamingSet);
        Sets inPlaceOfMsgid = definitionsOf(SetsInPlaceOfMsgid(root, messageClass));
        KeepSetsWithNames(inPlaceOfMsgid);
        classes_.push_back(
            {&messageClass, Model::IsBinary(messageClass), definitionsOf(sets), std::move(inPlaceOfMsgid)});
    }
}

}  // namespace Legacy
