#include "legacy/message/identify/identifying_set.h"

#include <algorithm>
#include <deque>

#include "api/plain/error_codes.h"
#include "legacy/catalogue/answers/message_view.h"
#include "legacy/message/text/field_placement.h"
#include "runtime/ascii.h"
#include "shared/message_xml/names.h"

namespace Legacy {

namespace {

using TokenKind = MtfTokenizer::TokenKind;

constexpr std::size_t kLongestName = 20;  ///< of a set

bool IsMessageId(const Catalogue& catalogue, std::string_view text) {
    return std::ranges::any_of(catalogue.Get<MessageIds>(catalogue.Root()).WithId(text),
                               [&](const Model::Message* message) { return IsCurrent(catalogue, *message); });
}

/// Some fields hold several values, of which one may be the id.
bool HasCutFields(const SetGrammar& set) {
    return std::ranges::any_of(set.Definition().alternatives,
                               [](const auto& field) { return field.kind == 'C' || field.kind == 'T'; });
}

using Parts = std::vector<NotedSets::Part>;

/// The fields from one of the parts on. Lines may have been cut anywhere.
std::vector<ParsedField> FieldsOf(const Parts& parts, std::size_t first, char descriptorMarker,
                                  std::deque<std::string>& joined) {
    std::vector<ParsedField> fields;
    for (std::size_t i = first; i < parts.size(); ++i) {
        if (parts[i].isBehindLineEnd && !fields.empty())
            fields.back().value = joined.emplace_back(fields.back().value).append(parts[i].text);
        else
            fields.emplace_back().value = parts[i].text;
    }
    for (ParsedField& field : fields) {
        field.value = Ascii::TrimRight(field.value);
        const std::size_t marker = descriptorMarker ? field.value.find(descriptorMarker) : field.value.npos;
        if (marker == std::string_view::npos) continue;
        field.descriptor = field.value.substr(0, marker);
        field.value.remove_prefix(marker + 1);
    }
    return fields;
}

/// The first value, or part of one, that is the id of a message.
std::optional<std::string> FindIdInSet(const Catalogue& catalogue, const Model::Class& messageClass,
                                       const Parts& parts, std::size_t first, const SetGrammar& set) {
    std::deque<std::string> joined;
    std::vector<ParsedField> fields = FieldsOf(parts, first, messageClass.descriptorMarker, joined);
    const bool hasId =
        std::ranges::any_of(fields, [&](const auto& field) { return IsMessageId(catalogue, field.value); });
    if (!hasId && !HasCutFields(set)) return std::nullopt;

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

/// Behind the end of a set, blanks and markers too many are passed.
bool NotedSets::GoToName() {
    bool isAtLineStart = true;
    while (tokens_.Next()) {
        const bool isText =
            tokens_.Kind() == TokenKind::Text && !Ascii::TrimLeft(tokens_.TokenText()).empty();
        if (isText && (isAtLineStart || hasEndMarker_)) return true;
        // Without a marker at its end, a set goes on in lines that begin with another marker.
        if (isText && !sets_.empty()) sets_.back().parts.push_back({tokens_.TokenText(), false});
        isAtLineStart = tokens_.Kind() == TokenKind::LineEnd;
    }
    return false;
}

bool NotedSets::ReadSet() {
    if (!GoToName()) return false;
    Set set{Ascii::Trim(tokens_.TokenText()), {}};
    bool isBehindMarker = false, isBehindLineEnd = false;
    while (tokens_.Next() && tokens_.Kind() != TokenKind::EndOfSet) {
        if (tokens_.Kind() == TokenKind::End && hasEndMarker_) return false;
        if (tokens_.Kind() == TokenKind::Text) {
            set.parts.push_back({tokens_.TokenText(), isBehindLineEnd && !isBehindMarker});
            isBehindMarker = isBehindLineEnd = false;
        }
        isBehindMarker |= tokens_.Kind() == TokenKind::FieldMarker;
        isBehindLineEnd |= tokens_.Kind() == TokenKind::LineEnd;
    }
    sets_.push_back(std::move(set));
    return true;
}

std::optional<std::string> FindMessageId(const Catalogue& catalogue, const ClassIndex::Entry& messageClass,
                                         NotedSets& noted) {
    const Model::Class& itsClass = *messageClass.messageClass;
    const std::vector<std::string_view>& common = messageClass.commonSets;
    const auto isIdentifying = [&](std::string_view name) {
        return common.empty() ? name == "MSGID" : std::ranges::binary_search(common, name);
    };
    const auto findIn = [&](std::string_view name, const Parts& parts,
                            std::size_t first) -> std::optional<std::string> {
        const Model::Set* const stored = catalogue.Root().sets.Find(name, itsClass.name);
        if (!stored || !FindSetDefinition(catalogue, *stored)) return std::nullopt;
        return FindIdInSet(catalogue, itsClass, parts, first, catalogue.Get<SetGrammar>(*stored));
    };
    const auto findInSet = [&](const NotedSets::Set& set) {
        std::optional<std::string> id;
        if (isIdentifying(set.name)) id = findIn(set.name, set.parts, 0);
        // The name may be cut, or the set before it has no end.
        for (std::size_t part = 0; part < set.parts.size() && !id; ++part) {
            const auto& [text, isBehindLineEnd] = set.parts[part];
            if (!isBehindLineEnd || text.size() > kLongestName) continue;
            std::string name(text);
            if (part == 0 && !isIdentifying(name)) name.insert(0, set.name);
            if (isIdentifying(name)) id = findIn(name, set.parts, part + 1);
        }
        return id;
    };
    for (std::size_t i = 0; const NotedSets::Set* const set = noted.At(i); ++i) {
        if (auto id = findInSet(*set)) return id;
        const bool mayBeCut = isIdentifying(set->name) || set->parts.empty();
        if (!mayBeCut) continue;
        if (!noted.HasEndMarker()) {
            // The way to the next one leads over the further lines of the set. Where it was cut, it shows as
            // two.
            const NotedSets::Set* const rest = noted.At(i + 1);
            NotedSets::Set whole = *set;
            if (rest) {
                whole.parts.push_back({rest->name, true});
                whole.parts.insert(whole.parts.end(), rest->parts.begin(), rest->parts.end());
            }
            if (auto id = findInSet(whole)) return id;
        }
        if (isIdentifying(set->name) && set->parts.empty()) return std::nullopt;
    }
    return std::nullopt;
}

}  // namespace Legacy
