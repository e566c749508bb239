#include "legacy/message/identify/identifying_set.h"

#include <algorithm>
#include <deque>

#include "api/plain/error_codes.h"
#include "legacy/catalogue/answers/message_view.h"
#include "legacy/message/text/field_placement.h"
#include "shared/message_xml/names.h"

namespace Legacy {

namespace {

using TokenKind = MtfTokenizer::TokenKind;

bool IsMessageId(const Catalogue& catalogue, std::string_view text) {
    return std::ranges::any_of(catalogue.Get<MessageIds>(catalogue.Root()).WithId(text),
                               [&](const Model::Message* message) { return IsCurrent(catalogue, *message); });
}

/// Some fields hold several values, of which one may be the id.
bool HasCutFields(const SetGrammar& set) {
    return std::ranges::any_of(set.Definition().alternatives,
                               [](const auto& field) { return field.kind == 'C' || field.kind == 'T'; });
}

std::vector<ParsedField> FieldsOf(const NotedSets::Set& set, char descriptorMarker) {
    std::vector<ParsedField> fields;
    for (const std::string_view text : set.fields) {
        ParsedField& field = fields.emplace_back();
        field.value = text;
        const std::size_t marker = descriptorMarker ? text.find(descriptorMarker) : std::string_view::npos;
        if (marker == std::string_view::npos) continue;
        field.descriptor = text.substr(0, marker);
        field.value = text.substr(marker + 1);
    }
    return fields;
}

/// The first value, or part of one, that is the id of a message.
std::optional<std::string> FindIdInSet(const Catalogue& catalogue, const Model::Class& messageClass,
                                       const NotedSets::Set& noted, const SetGrammar& set) {
    std::vector<ParsedField> fields = FieldsOf(noted, messageClass.descriptorMarker);
    const bool hasId =
        std::ranges::any_of(fields, [&](const auto& field) { return IsMessageId(catalogue, field.value); });
    if (!hasId && !HasCutFields(set)) return std::nullopt;

    std::deque<std::string> joined;
    std::vector<Finding> found;
    PlaceFields({catalogue, messageClass}, set, fields, 0, joined, found);
    for (const ParsedField& field : fields) {
        if (field.components.empty() && IsMessageId(catalogue, field.value)) return std::string(field.value);
        for (const std::string_view part : field.components) {
            if (IsMessageId(catalogue, part)) return std::string(part);
        }
    }
    return std::nullopt;
}

}  // namespace

MessageIds::MessageIds(const Catalogue&, const Model::Catalogue& root) {
    for (const auto& message : root.messages.all) {
        byId_[message->id].push_back(message.get());
        byXmlName_[Shared::MakeXmlName(message->name)].push_back(message.get());
    }
}

std::string NotedSets::MarkersOf(const Model::Class& messageClass) {
    std::string markers{messageClass.fieldMarker, '\n'};
    return markers.append(messageClass.endOfSetMarker).append("\n").append(messageClass.setContinuation);
}

NotedSets::NotedSets(std::string_view text, const Model::Class& messageClass)
    : markers_(MarkersOf(messageClass)), hasEndMarker_(!messageClass.endOfSetMarker.empty()),
      tokens_(text, std::string(1, messageClass.fieldMarker), std::string(messageClass.endOfSetMarker),
              std::string(messageClass.setContinuation)) {}

const NotedSets::Set* NotedSets::At(std::size_t index) {
    while (index >= sets_.size() && !isRead_) isRead_ = !ReadSet();
    return index < sets_.size() ? &sets_[index] : nullptr;
}

bool NotedSets::ReadSet() {
    // What stands behind the end of a set, up to the next line, is no set.
    bool isAtLineStart = sets_.empty();
    while (tokens_.Next()) {
        if (tokens_.Kind() == TokenKind::LineEnd) {
            isAtLineStart = true;
            continue;
        }
        if (tokens_.Kind() != TokenKind::Text) {
            if (hasEndMarker_) return false;
            isAtLineStart = false;  // the line continues a set
        }
        if (!isAtLineStart) continue;
        Set set{tokens_.TokenText(), {}};
        while (tokens_.Next() && tokens_.Kind() != TokenKind::EndOfSet) {
            if (tokens_.Kind() == TokenKind::End && hasEndMarker_) return false;
            if (tokens_.Kind() == TokenKind::Text) set.fields.push_back(tokens_.TokenText());
        }
        sets_.push_back(std::move(set));
        return true;
    }
    return false;
}

std::optional<std::string> FindMessageId(const Catalogue& catalogue, const ClassIndex::Entry& messageClass,
                                         NotedSets& noted) {
    const std::vector<std::string_view>& common = messageClass.commonSets;
    for (std::size_t i = 0; const NotedSets::Set* const next = noted.At(i); ++i) {
        const NotedSets::Set& set = *next;
        const bool isIdentifying =
            common.empty() ? set.name == "MSGID" : std::ranges::binary_search(common, set.name);
        if (!isIdentifying) continue;
        const Model::Set* const stored =
            catalogue.Root().sets.Find(set.name, messageClass.messageClass->name);
        if (!stored || !FindSetDefinition(catalogue, *stored)) continue;
        if (set.fields.empty()) return std::nullopt;
        const SetGrammar& grammar = catalogue.Get<SetGrammar>(*stored);
        if (auto id = FindIdInSet(catalogue, *messageClass.messageClass, set, grammar)) return id;
    }
    return std::nullopt;
}

}  // namespace Legacy
