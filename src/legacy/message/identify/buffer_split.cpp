#include <algorithm>
#include <map>
#include <optional>

#include "legacy/catalogue/answers/identification.h"
#include "legacy/message/binary/application_header.h"
#include "legacy/message/processing.h"
#include "runtime/ascii.h"

namespace Legacy {

namespace {

using Catalogues = std::vector<std::shared_ptr<const Catalogue>>;

/// A part of a text.
struct TextRange {
    std::size_t begin = 0, end = 0;
};

constexpr std::size_t kLongestName = 99;

/// How little speaks for a header. Other data often look like one, but hardly ever like that of a message
/// which a catalogue has.
int DoubtsAbout(const HeaderMessage& message, bool isAtBegin, const Catalogues& catalogues) {
    const std::optional<HeaderIdentity> identity = IdentityOf(message);
    const bool isKnown = identity && std::ranges::any_of(catalogues, [&](const auto& catalogue) {
                             return catalogue->Root().messages.Find(identity->messageId, identity->className);
                         });
    if (isKnown) return 0;
    return identity || isAtBegin ? 1 : 2;
}

/// A header can begin at every byte: the first one with the fewest doubts counts.
std::optional<TextRange> FindBinary(std::string_view data) {
    const Catalogues catalogues = AvailableCatalogues();
    std::vector<HeaderMessage> messages;
    std::optional<TextRange> best;
    int fewest = 3;
    for (std::size_t begin = 0; begin < data.size() && fewest > 0; ++begin) {
        if (ReadApplicationHeader(data.substr(begin), messages) != HeaderError::None) continue;
        const int doubts = DoubtsAbout(messages.front(), begin == 0, catalogues);
        if (doubts >= fewest) continue;
        fewest = doubts;
        const std::string_view body = messages.front().body;
        const std::size_t start =
            body.data() ? static_cast<std::size_t>(body.data() - data.data()) : data.size();
        best = TextRange{start, start + body.size()};
    }
    return best;
}

/// Finds the sets of a catalogue in a longer text. One pass over the lines tells which of them can begin a
/// set.
class TextSearch {
public:
    /// Sets that several classes know are read with the markers of `ownClass`.
    TextSearch(const Model::Catalogue& catalogue, std::string_view ownClass, std::string_view text)
        : catalogue_(catalogue), text_(text) {
        for (const auto& messageClass : catalogue.classes.all) classes_.push_back(messageClass.get());
        std::ranges::stable_partition(classes_, [&](const auto* known) { return known->name == ownClass; });
    }

    /// From the first set of the catalogue to the end of the last one, with the sets that touch them.
    std::optional<TextRange> Find() {
        const Model::Class* last = nullptr;
        std::size_t begin = 0, lastSet = 0;
        for (std::size_t line = 0; line < text_.size(); line = NextLine(line)) {
            const Model::Class* const messageClass = ClassOfSetAt(line);
            if (!messageClass) continue;
            if (!last) begin = line;
            lastSet = line;
            last = messageClass;
        }
        if (!last) return std::nullopt;
        std::size_t end = SetEnd(lastSet, *last);
        if (end == std::string_view::npos) return std::nullopt;
        while (true) {
            const std::size_t next = text_.find_first_not_of(" \t\r\n", end);
            if (next == std::string_view::npos || !IsSetLine(next, *last, true)) break;
            end = SetEnd(next, *last);
        }
        return TextRange{FirstOfRun(begin, *last), end};
    }

private:
    std::size_t NextLine(std::size_t line) const {
        const std::size_t feed = text_.find('\n', line);
        return feed == std::string_view::npos ? text_.size() : feed + 1;
    }

    /// The text up to a field marker, or to the end of the line without blanks there.
    std::string_view NameAt(std::size_t line, char fieldMarker) const {
        const std::string_view rest = text_.substr(line, kLongestName + 1);
        return Ascii::TrimRight(
            rest.substr(0, rest.find_first_of(std::string{fieldMarker, '\r', '\n', '\0'})));
    }

    const Model::Class* ClassOfSetAt(std::size_t line) {
        for (const Model::Class* messageClass : classes_) {
            const std::string_view word = NameAt(line, messageClass->fieldMarker);
            if (word.empty() || word.size() > kLongestName || !IsSetLine(line, *messageClass, false))
                continue;
            if (catalogue_.sets.Find(word, messageClass->name)) return messageClass;
        }
        return nullptr;
    }

    /// Without end-of-set marker a name alone is a set, too, but not for a `strict` look.
    bool IsSetLine(std::size_t line, const Model::Class& messageClass, bool strict) {
        const std::string_view name = NameAt(line, messageClass.fieldMarker);
        if (name.empty() || name.size() > kLongestName || name.find(' ') != std::string_view::npos)
            return false;
        const std::string_view endOfSet = messageClass.endOfSetMarker;
        std::string_view rest = text_.substr(line + name.size());
        const bool endsLine = rest.empty() || rest.front() != messageClass.fieldMarker;
        rest = Ascii::TrimLeft(rest);
        const std::string_view continuation = messageClass.setContinuation;
        if (endsLine && rest.starts_with(continuation)) rest.remove_prefix(continuation.size());
        if (rest.starts_with(messageClass.fieldMarker)) {
            return endOfSet.empty() || FindMarker(endOfSet, line) != std::string_view::npos;
        }
        return !strict && endsLine && endOfSet.empty();
    }

    /// Behind the set and its line end.
    std::size_t SetEnd(std::size_t set, const Model::Class& messageClass) {
        const std::string_view endOfSet = messageClass.endOfSetMarker;
        if (endOfSet.empty()) {
            const std::string continued =
                std::string(messageClass.setContinuation) + messageClass.fieldMarker;
            std::size_t end = NextLine(set);
            while (text_.substr(end).starts_with(continued)) end = NextLine(end);
            return end;
        }
        std::size_t end = FindMarker(endOfSet, set);
        if (end == std::string_view::npos) return end;
        end += endOfSet.size();
        if (text_.substr(end).starts_with('\r')) ++end;
        return end < text_.size() && text_[end] == '\n' ? end + 1 : end;
    }

    /// Where the unbroken run of sets begins that ends at `begin`.
    std::size_t FirstOfRun(std::size_t begin, const Model::Class& messageClass) {
        std::optional<std::size_t> run;
        for (std::size_t at = 0; at < begin;) {
            const std::size_t end =
                IsSetLine(at, messageClass, true) ? SetEnd(at, messageClass) : std::string_view::npos;
            if (end == std::string_view::npos || end > begin) {
                run.reset();
                at = NextLine(at);
                continue;
            }
            if (!run) run = at;
            at = end;
        }
        return run.value_or(begin);
    }

    /// The next one from a place on. It is remembered: the next set often asks for the same.
    std::size_t FindMarker(std::string_view marker, std::size_t from) {
        const auto [known, isNew] = markers_.try_emplace(marker);
        TextRange& range = known->second;  // from where it was looked for, and where it was
        if (isNew || from < range.begin || from > range.end) range = {from, text_.find(marker, from)};
        return range.end;
    }

    const Model::Catalogue& catalogue_;
    std::vector<const Model::Class*> classes_;
    std::string_view text_;
    std::map<std::string_view, TextRange> markers_;
};

std::optional<TextRange> FindText(std::string_view text, const Dunex::Engine::MsgId* message) {
    std::optional<TextRange> range;
    if (!message || message->mtfId.empty()) return range;
    for (const auto& catalogue : AvailableCatalogues()) {
        const auto& messages = catalogue->Root().messages;
        const Model::Message* stored = messages.Find(message->mtfId, message->className);
        if (!stored) stored = messages.Find(message->mtfId);
        if (!stored) continue;
        const std::optional<TextRange> found = TextSearch(catalogue->Root(), stored->className, text).Find();
        if (!found) continue;
        if (!range) range = found;
        range = TextRange{std::max(range->begin, found->begin), std::max(range->end, found->end)};
    }
    return range;
}

}  // namespace

std::optional<ExtractedParts> ExtractMessage(std::string_view text, const Dunex::Engine::MsgId* message,
                                             bool binary) {
    if (!binary) text = Ascii::TrimRight(text);
    const std::optional<TextRange> range = binary ? FindBinary(text) : FindText(text, message);
    if (!range) return std::nullopt;
    return ExtractedParts{text.substr(0, range->begin), text.substr(range->begin, range->end - range->begin),
                          text.substr(range->end)};
}

}  // namespace Legacy
