#include "zireru4/import/identifying_fields.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <string_view>
#include <utility>
#include <vector>

#include "runtime/ascii.h"

// Which sets tell what message a text is, and in which of their fields?
//
// - A message is named by the first set to which a rule gives its name.
// - Without such a rule the name may stand in any field of the sets that all messages share.
// - A message without a rule that begins with another set shares further ones with those that begin like it.
//   So one short message does not hide what names the others.
//
// A set may name one message, and in others speak of messages, too, such as the one that they answer. Behind
// their name that does no harm, as the first name in a text counts. In front of it nobody can tell which of
// both is the name, and both may be.

namespace Zireru4 {

using namespace Definition;

namespace {

/// The fields that hold a text: by a rule of the message, or because it is in their list of values.
void FindFieldsWith(std::string_view text, const SetFormatPosition& position, List<std::int32_t>& fields) {
    const std::string upperCase = Ascii::ToUpper(text);
    for (const auto& [field, value] : position.assignedValues) {
        if (Ascii::EqualIgnoringCase(value, text)) {
            fields.push_back(static_cast<std::int32_t>(field));
            continue;
        }
        for (const auto& place : position.setFormat->fieldPositions) {
            for (const auto& assigned : place->assignedFieldFormats) {
                const FieldFormat& format = *assigned->fieldFormat;
                if (format.ContainsIndividualValue(text) || format.ContainsIndividualValue(upperCase)) {
                    fields.push_back(place->positionNumber);
                }
            }
        }
    }
}

/// Not one with which a set only begins: the name may stand there, or behind it.
void FindFreeTextFields(const SetFormatPosition& position, List<std::int32_t>& fields) {
    const bool isFollowed = position.setFormat->fieldPositions.size() > 1;
    for (const auto& place : position.setFormat->fieldPositions) {
        const bool isBegin = isFollowed && place->positionNumber == 1;
        if (place->KeepsLines() && !isBegin) fields.push_back(place->positionNumber);
    }
}

void Append(const List<std::int32_t>& added, List<std::int32_t>& numbers) {
    for (const std::int32_t number : added) {
        if (std::ranges::find(numbers, number) == numbers.end()) numbers.push_back(number);
    }
}

/// What a set says elsewhere. Where any of its fields may hold a name, they still may.
void Append(const IdentifyingFields& added, IdentifyingFields& known) {
    if (added.messageName.empty()) known.messageName.clear();
    if (!known.messageName.empty()) Append(added.messageName, known.messageName);
    Append(added.standardName, known.standardName);
    Append(added.version, known.version);
    Append(added.freeText, known.freeText);
}

/// A message as its texts show it.
struct Message {
    explicit Message(const MessageFormat& message) : format(&message) {
        for (const auto& [number, component] : message.components) {
            if (!component->GetSetFormatName().empty()) sets.push_back(component->AsSetPosition());
        }
        const auto isName = [&](const auto& assigned) {
            return Ascii::EqualIgnoringCase(assigned.second, message.name);
        };
        const auto found = std::ranges::find_if(sets, [&](const SetFormatPosition* position) {
            return std::ranges::any_of(position->assignedValues, isName);
        });
        if (found != sets.end()) naming = *found;
    }

    bool HasInFrontOfName(std::string_view set) const {
        const auto first = std::ranges::find_if(sets, [&](const SetFormatPosition* position) {
            return position == naming || position->GetSetFormatName() == set;
        });
        return naming && *first != naming;
    }

    const MessageFormat* format;
    std::vector<const SetFormatPosition*> sets;  ///< that have an identifier, at least the unrecognised one
    const SetFormatPosition* naming = nullptr;   ///< the first one to which a rule gives the name
};

class IdentifyingSets {
public:
    /// By the identifiers of the sets.
    using Fields = std::map<std::string_view, IdentifyingFields>;

    IdentifyingSets(const Standard& standard, Heap* heap) : standard_(standard), heap_(heap) {
        for (const auto& format : standard.messageFormats) messages_.emplace_back(*format);
    }

    Fields Find() {
        if (messages_.empty()) return {};
        std::vector<const Message*> all;
        for (const Message& message : messages_) all.push_back(&message);
        AddShared(all);
        for (const Message& message : messages_) AddNamingSet(message);

        std::map<std::string_view, std::vector<const Message*>> unnamed;  // by the set with which they begin
        for (const Message& message : messages_) {
            if (!message.naming) unnamed[message.sets.front()->GetSetFormatName()].push_back(&message);
        }
        for (const auto& [set, alike] : unnamed) AddShared(alike);
        return std::move(fields_);
    }

private:
    IdentifyingFields Describe(const SetFormatPosition& position, const MessageFormat& message) const {
        IdentifyingFields fields(heap_);
        FindFieldsWith(message.name, position, fields.messageName);
        FindFieldsWith(standard_.name, position, fields.standardName);
        FindFieldsWith(standard_.version, position, fields.version);
        FindFreeTextFields(position, fields.freeText);
        return fields;
    }

    /// Up to the one that names the first message, or that is known already: standard and version may stand
    /// in front. Of a message that is like no other those count with which its texts may begin.
    void AddShared(const std::vector<const Message*>& messages) {
        const Message& first = *messages.front();
        const bool isAlone = messages.size() == 1 && messages_.size() > 1;
        Fields shared;
        for (const SetFormatPosition* const position : first.sets) {
            const std::string_view set = position->GetSetFormatName();
            if (fields_.contains(set)) break;
            IdentifyingFields fields = Describe(*position, *first.format);
            const bool isLast = !fields.messageName.empty() || (isAlone && position->required);
            const auto hasSet = [&](const Message* message) {
                return message->format->FindSetFormatById(set);
            };
            if (std::ranges::all_of(messages, hasSet)) shared.insert_or_assign(set, std::move(fields));
            if (isLast) break;
        }
        fields_.merge(shared);
    }

    void AddNamingSet(const Message& message) {
        if (!message.naming) return;
        const std::string_view set = message.naming->GetSetFormatName();
        IdentifyingFields fields = Describe(*message.naming, *message.format);
        const auto known = fields_.find(set);
        if (known != fields_.end()) return Append(fields, known->second);

        const auto hasInFront = [&](const Message& other) { return other.HasInFrontOfName(set); };
        if (std::ranges::any_of(messages_, hasInFront)) fields.messageName.clear();
        fields_.emplace(set, std::move(fields));
    }

    const Standard& standard_;
    Heap* const heap_;
    std::vector<Message> messages_;
    Fields fields_;
};

}  // namespace

void AddIdentifyingFields(SchemaData& baseline, const Standard& standard) {
    const bool isOnlyImport = std::ranges::all_of(baseline.imports, [&](const ImportData& import) {
        return import.schemaSet == standard.messageName.View();
    });
    Heap* const heap = HeapOf(baseline.messages);
    for (auto& [set, fields] : IdentifyingSets(standard, heap).Find()) {
        const auto known = baseline.identifyingFields.find(set);
        if (isOnlyImport || known == baseline.identifyingFields.end()) {
            baseline.identifyingFields.insert_or_assign(Text(heap, set), std::move(fields));
        } else {
            Append(fields, known->second);
        }
    }
}

}  // namespace Zireru4
