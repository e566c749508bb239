/*
 * Cuts a text into sets by the markers of a class and looks in the sets that may identify a
 * message for a value that is an id of the catalogue. NotedSets reads set by set on demand and
 * keeps what it has read, so that each search can start again at index 0. IdSearch settles which
 * name the parts of a set belong to, as line ends may have cut names and values, and FindIdInSet
 * makes fields of those parts and tests them. Sets and parts are views, so the text must outlive
 * them.
 */
#include "legacy/message/identify/identifying_set.h"

#include <algorithm>
#include <list>
#include <map>
#include <span>

#include "api/plain/error_codes.h"
#include "legacy/message/text/field_placement.h"
#include "runtime/ascii.h"
#include "shared/message_xml/names.h"

namespace Legacy {

namespace {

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
                                  std::list<std::string>& joined) {
    std::vector<ParsedField> fields;
    std::string* cutValue = nullptr;
    for (const auto& [text, beginsLine, goesOn] : parts) {
        // A first part that goes on has no field before it and begins one all the same.
        if (!goesOn || fields.empty()) {
            fields.emplace_back().value = text;
            cutValue = nullptr;
            continue;
        }
        std::string_view& value = fields.back().value;
        if (!cutValue) {
            cutValue = &joined.emplace_back(Ascii::TrimRight(value)).append(" ").append(text);
            // "AB" and "CD" are first tried as "AB CD"; if that is no id, the value becomes
            // "ABCD". `value` still shows the uncut original here, so the blanks trimmed for the
            // first try come back. Further parts are added without a blank.
            if (!IsMessageId(catalogue, Ascii::Trim(*cutValue))) cutValue->assign(value).append(text);
        } else {
            cutValue->append(text);
        }
        // Appending may move the characters, so the view is set anew each time.
        value = *cutValue;
    }
    for (ParsedField& field : fields) {
        field.value = Ascii::Trim(field.value);
        // A descriptor marker of 0 means that the class has none. With ':' as the marker, "ID:AB"
        // becomes the descriptor "ID" and the value "AB".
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
    // Fields may be views into these strings, so the list must outlive them, and ids are returned
    // as copies. A list leaves its strings in place as it grows; in a vector short ones would move
    // and leave the views dangling.
    std::list<std::string> joined;
    std::vector<ParsedField> fields = FieldsOf(catalogue, parts, messageClass.descriptorMarker, joined);
    if (!HasCutFields(set)) {
        const auto id = std::ranges::find_if(
            fields, [&](const ParsedField& field) { return IsMessageId(catalogue, field.value); });
        return id == fields.end() ? std::nullopt : std::optional(std::string(id->value));
    }

    std::vector<Finding> found;
    // Splits the values by the definition. What it reports in `found` is not looked at, since only
    // the id matters here.
    PlaceFields({catalogue, messageClass}, set, fields, 0, joined, found);
    for (const ParsedField& field : fields) {
        // A field with components is tested by these alone, not by its whole value.
        if (field.components.empty() && IsMessageId(catalogue, field.value)) return std::string(field.value);
        for (const std::string_view part : field.components) {
            if (IsMessageId(catalogue, part)) return std::string(part);
        }
    }
    return std::nullopt;
}

/// Looks for the id of a message in the sets that may hold it, as one class of messages defines them.
class IdSearch {
public:
    IdSearch(const Catalogue& catalogue, const Model::Class& messageClass, const ClassIndex::Sets& sets)
        : catalogue_(catalogue), class_(messageClass), identifyingSets_(sets) {}

    std::optional<std::string> FindIn(NotedSets& noted) const {
        for (std::size_t i = 0; const NotedSets::Set* const set = noted.At(i); ++i) {
            if (auto id = FindIn(*set)) return id;
            // With an end marker, later lines are already parts of the set. Without one, "MSG" on
            // one line and "ID/AB" on the next show as two sets; joined, they have the name "MSG"
            // and the parts "ID" and "AB", from which FindIn can make "MSGID".
            if (!noted.HasEndMarker() && (IsIdentifying(set->name) || set->parts.empty())) {
                // Where a line was cut, the set shows as two.
                if (const NotedSets::Set* const rest = noted.At(i + 1)) {
                    if (auto id = FindIn(Joined(*set, *rest))) return id;
                }
            }
        }
        return std::nullopt;
    }

private:
    // Works on a copy, because the noted set serves other classes too.
    static NotedSets::Set Joined(NotedSets::Set set, const NotedSets::Set& rest) {
        set.parts.push_back({rest.name, true, true});
        set.parts.insert(set.parts.end(), rest.parts.begin(), rest.parts.end());
        return set;
    }

    bool IsIdentifying(std::string_view name) const { return identifyingSets_.contains(name); }

    /// The name may be cut, or the set has no end: then the next one begins behind a line end.
    std::optional<std::string> FindIn(const NotedSets::Set& set) const {
        std::string name(set.name);
        const Parts parts = set.parts;
        std::size_t first = 0;
        for (std::size_t part = 0; part < parts.size(); ++part) {
            const auto& [text, beginsLine, goesOn] = parts[part];
            // Blanks count towards the length, as it is measured before trimming.
            if (!beginsLine || text.size() > kLongestName) continue;
            std::string next(Ascii::Trim(text));
            // Only the first part can be the rest of a cut name: "MSG" and "ID" give "MSGID".
            if (part == 0 && !IsIdentifying(next)) next.insert(0, name);
            if (!IsIdentifying(next)) {
                // An identifying name counts even behind a marker. Another set name counts only
                // where no marker stands before it; it then ends the current set, so that values
                // behind it are not taken for the id.
                if (!goesOn || !IsOtherSet(parts, part)) continue;
                next = text;
            }
            // The parts up to here belong to the old name and must be searched before `name` and
            // `first` move on.
            if (auto id = FindIn(name, parts.subspan(first, part - first))) return id;
            name = std::move(next);
            first = part + 1;
        }
        return FindIn(name, parts.subspan(first));
    }

    /// A line that names a set goes on with the one before only where both together are the id.
    bool IsOtherSet(Parts parts, std::size_t part) const {
        if (!catalogue_.Root().sets.Find(parts[part].text)) return false;
        if (part == 0) return true;
        const std::string joined = std::string(Ascii::Trim(parts[part - 1].text)).append(" ");
        return !IsMessageId(catalogue_, joined + std::string(Ascii::Trim(parts[part].text)));
    }

    std::optional<std::string> FindIn(std::string_view name, Parts parts) const {
        const auto set = identifyingSets_.find(name);
        // A listed name without a definition gives nothing, as there is no grammar to read its
        // fields by.
        if (set == identifyingSets_.end() || !set->second) return std::nullopt;
        return FindIdInSet(catalogue_, class_, parts, catalogue_.Get<SetGrammar>(*set->second));
    }

    const Catalogue& catalogue_;
    const Model::Class& class_;
    const ClassIndex::Sets& identifyingSets_;
};

}  // namespace

MessageIds::MessageIds(const Catalogue&, const Model::Catalogue& root) {
    for (const auto& message : root.messages.all) {
        // The keys are views of the ids in the messages, so the index must not outlive the
        // catalogue. Messages with the same id share one entry.
        byId_[message->id].push_back(message.get());
        byXmlName_[Shared::MakeElementName(message->name)].push_back(message.get());
    }
}

NotedSets::NotedSets(std::string_view text, const Model::Class& messageClass)
    : class_(messageClass), hasEndMarker_(!messageClass.endOfSetMarker.empty()), text_(text) {}

// A name that does not occur makes this read the text to its end.
bool NotedSets::Has(std::string_view name) {
    for (std::size_t i = 0; const Set* const set = At(i); ++i) {
        if (set->name == name) return true;
    }
    return false;
}

// The descriptor marker is not compared, since it plays no part in cutting a text into sets.
bool NotedSets::HasMarkersOf(const Model::Class& messageClass) const {
    return messageClass.fieldMarker == class_.fieldMarker &&
           messageClass.endOfSetMarker.View() == class_.endOfSetMarker.View() &&
           messageClass.setContinuation.View() == class_.setContinuation.View();
}

// Sets handed out stay where they are while more are read, because a deque does not move its
// elements when it grows at the end. IdSearch relies on this when it holds one set and asks for
// the next.
const NotedSets::Set* NotedSets::At(std::size_t index) {
    while (index >= sets_.size() && !isRead_) isRead_ = !ReadSet();
    return index < sets_.size() ? &sets_[index] : nullptr;
}

/// Markers, blanks and line ends in front of the name are passed.
bool NotedSets::ReadSet() {
    const std::string_view endOfSet = class_.endOfSetMarker, continuation = class_.setContinuation;
    const char ends[] = {class_.fieldMarker, '\r', '\n'};
    Set set;
    bool isAtLineStart = true, isBehindMarker = false, isBehindLineEnd = false;
    while (!text_.empty()) {
        // Must come before the test for the field marker: with '/' and "//", the end of a set
        // would otherwise pass for two field markers.
        if (hasEndMarker_ && text_.starts_with(endOfSet)) {
            text_.remove_prefix(endOfSet.size());
            if (set.name.empty()) continue;
            sets_.push_back(std::move(set));
            return true;
        }
        if (text_.front() == '\r' || text_.front() == '\n') {
            text_.remove_prefix(text_.starts_with("\r\n") ? 2 : 1);
            // A line that begins with the continuation marker does not start a new set.
            isAtLineStart = continuation.empty() || !text_.starts_with(continuation);
            if (!isAtLineStart) text_.remove_prefix(continuation.size());
            isBehindLineEnd = true;
            continue;
        }
        if (text_.front() == class_.fieldMarker) {
            text_.remove_prefix(1);
            isBehindMarker = true;
            // Text behind a marker neither names a set nor begins a line. A line end leaves
            // isBehindMarker as it is, so in "A/", line end, "B" the part "B" begins a line but
            // does not go on with "A".
            isAtLineStart = isBehindLineEnd = false;
            continue;
        }
        const std::size_t end = std::min(text_.find_first_of({ends, sizeof ends}), text_.size());
        // The end marker may itself contain a field marker or line end. With '/' and "+/", "AB+/"
        // has its `end` at 3; the search covers one character more, finds the marker at 2 and
        // leaves "AB".
        const std::size_t marker =
            hasEndMarker_ ? text_.substr(0, end + endOfSet.size() - 1).find(endOfSet) : text_.npos;
        const std::string_view text = text_.substr(0, std::min(end, marker));
        const bool isName =
            (hasEndMarker_ ? set.name.empty() : isAtLineStart) && !Ascii::TrimLeft(text).empty();
        // Leaves before the name is taken off text_, so the next call begins with it.
        if (isName && !set.name.empty()) break;
        text_.remove_prefix(text.size());
        if (isName)
            set.name = Ascii::Trim(text);
        else if (!set.name.empty())
            set.parts.push_back({text, isBehindLineEnd, isBehindLineEnd && !isBehindMarker});
        isAtLineStart = isBehindMarker = isBehindLineEnd = false;
    }
    // Where the class has an end marker, a set that the text ends without closing is not noted.
    if (hasEndMarker_ || set.name.empty()) return false;
    sets_.push_back(std::move(set));
    return true;
}

std::optional<std::string> FindMessageId(const Catalogue& catalogue, const ClassIndex::Entry& messageClass,
                                         NotedSets& noted) {
    const auto findBy = [&](const ClassIndex::Sets& sets) {
        return IdSearch(catalogue, *messageClass.messageClass, sets).FindIn(noted);
    };
    if (!messageClass.setsInPlaceOfMsgid.empty() && !noted.Has(kNamingSet)) {
        // Ids of other classes are but values there.
        const auto isOwn = [&](const Model::Message* message) {
            return catalogue.Root().classes.Find(message->className) == messageClass.messageClass &&
                   IsCurrent(catalogue, *message);
        };
        // Only the first id found is tested for belonging to this class; if it does not, the usual
        // identifying sets get their turn.
        const std::optional<std::string> id = findBy(messageClass.setsInPlaceOfMsgid);
        if (id && std::ranges::any_of(catalogue.Get<MessageIds>(catalogue.Root()).WithId(*id), isOwn))
            return id;
    }
    return findBy(messageClass.identifyingSets);
}

}  // namespace Legacy
