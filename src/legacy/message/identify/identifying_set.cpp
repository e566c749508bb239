#include "legacy/message/identify/identifying_set.h"

#include <algorithm>
#include <deque>
#include <span>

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
                               [](const auto& field) { return field.IsComposite() || field.HasTemplate(); });
}

using Parts = std::span<const NotedSets::Part>;

/// Lines may have been cut anywhere, and the line end may have taken the place of a blank in the id.
std::vector<ParsedField> FieldsOf(const Catalogue& catalogue, Parts parts, char descriptorMarker,
                                  std::deque<std::string>& joined) {
    std::vector<ParsedField> fields;
    std::string* cutValue = nullptr;
    for (const auto& [text, isBehindLineEnd] : parts) {
        if (!isBehindLineEnd || fields.empty()) {
            fields.emplace_back().value = text;
            cutValue = nullptr;
            continue;
        }
        std::string_view& value = fields.back().value;
        if (!cutValue) {
            cutValue = &joined.emplace_back(Ascii::TrimRight(value)).append(" ").append(text);
            if (!IsMessageId(catalogue, Ascii::Trim(*cutValue))) cutValue->assign(value).append(text);
        } else {
            cutValue->append(text);
        }
        value = *cutValue;
    }
    for (ParsedField& field : fields) {
        field.value = Ascii::Trim(field.value);
        const std::size_t marker = descriptorMarker ? field.value.find(descriptorMarker) : field.value.npos;
        if (marker == std::string_view::npos) continue;
        field.descriptor = field.value.substr(0, marker);
        field.value.remove_prefix(marker + 1);
    }
    return fields;
}

/// The first value, or part of one, that is the id of a message.
std::optional<std::string> FindIdInSet(const Catalogue& catalogue, const Model::Class& messageClass,
                                       Parts parts, const SetGrammar& set) {
    std::deque<std::string> joined;
    std::vector<ParsedField> fields = FieldsOf(catalogue, parts, messageClass.descriptorMarker, joined);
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
    const auto findIn = [&](std::string_view name, Parts parts) -> std::optional<std::string> {
        const Model::Set* const stored =
            isIdentifying(name) ? catalogue.Root().sets.Find(name, itsClass.name) : nullptr;
        if (!stored || !FindSetDefinition(catalogue, *stored)) return std::nullopt;
        return FindIdInSet(catalogue, itsClass, parts, catalogue.Get<SetGrammar>(*stored));
    };
    const auto findInSet = [&](const NotedSets::Set& set) {
        std::string name(set.name);
        const Parts parts = set.parts;
        std::size_t first = 0;
        // The name may be cut, or the set has no end: then the next one begins behind a line end.
        for (std::size_t part = 0; part < parts.size(); ++part) {
            const auto& [text, isBehindLineEnd] = parts[part];
            if (!isBehindLineEnd || text.size() > kLongestName) continue;
            std::string next(text);
            if (part == 0 && !isIdentifying(next)) next.insert(0, name);
            if (!isIdentifying(next)) continue;
            if (auto id = findIn(name, parts.subspan(first, part - first))) return id;
            name = std::move(next);
            first = part + 1;
        }
        return findIn(name, parts.subspan(first));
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
