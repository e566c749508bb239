#include "legacy/message/text/set_parser.h"

#include <algorithm>

#include "api/plain/error_codes.h"
#include "legacy/message/text/field_placement.h"
#include "legacy/message/text/lines.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"

namespace Legacy {

namespace {

/// Parses one set. Which way it goes depends on the type of the set: line by line, as free text, or as a
/// table.
class SetParser {
public:
    SetParser(const ValueRules& rules, const MessageGrammar& message, SetLine& set,
              std::deque<std::string>& joined, std::vector<Finding>& found)
        : rules_(rules), class_(message.Index().classDefinition), markers_(class_), set_(set),
          grammar_(*set.set->grammar), joined_(joined), found_(found), firstFinding_(found.size()),
          lines_(set.text, set.firstLine) {}

    void Parse() {
        const char type = grammar_.Definition().type;
        if (type == 'C')
            ParseTable();
        else if (IsFreeTextSet(type) && grammar_.Definition().firstRepeated == 0)
            ParseFreeText();
        else
            ParseFields();
        NameSet();
    }

private:
    // ---- Sets whose fields stand one behind the other

    void ParseFields() {
        const std::string_view upToEnd = set_.text.substr(0, markers_.FindEnd(set_.text));
        set_.fields.reserve(static_cast<std::size_t>(std::ranges::count(upToEnd, class_.field_marker)));
        while (lines_.Next()) {
            const std::string_view line = WithoutDeletes(lines_.Line(), joined_);
            if (line.empty()) continue;
            const std::string_view text = WithoutEnd(line);
            const std::size_t known = set_.fields.size();
            const std::size_t fields =
                lines_.Number() == set_.firstLine ? FirstMarker(text) : MarkerBehindContinuation(text);
            if (fields != std::string_view::npos)
                AppendFields(text.substr(fields), fields);
            else if (lines_.Number() != set_.firstLine)
                ContinueField(text);
            if (line.size() != lines_.Line().size()) CountDeletes(known);
        }
        PlaceFields(rules_, grammar_, set_.fields, 0, joined_, found_);
    }

    /// The new fields were cut out of a line without the marks of joined lines. Their columns count these,
    /// too.
    void CountDeletes(std::size_t firstField) {
        const std::string_view line = lines_.Line();
        std::size_t place = 0, deletes = 0;
        for (std::size_t i = firstField; i < set_.fields.size(); ++i) {
            int& column = set_.fields[i].column;
            const std::size_t before = static_cast<std::size_t>(column) - 1;
            for (; place < line.size() && (place - deletes < before || line[place] == kDelete); ++place)
                deletes += line[place] == kDelete;
            column = static_cast<int>(place) + 1;
        }
    }

    std::size_t FirstMarker(std::string_view line) const {
        return std::min(line.find(class_.field_marker, set_.identifier.size()), line.size());
    }

    /// Where the fields begin in a further line; nothing when it only goes on with the field before it.
    std::size_t MarkerBehindContinuation(std::string_view line) const {
        const std::size_t begin = markers_.continuation.size();
        if (!line.starts_with(markers_.continuation)) return std::string_view::npos;
        return begin == line.size() || line[begin] == class_.field_marker ? begin : std::string_view::npos;
    }

    void ContinueField(std::string_view text) {
        std::size_t begin = 0;
        if (!markers_.freeTextContinuation.empty() && text.starts_with(markers_.freeTextContinuation)) {
            begin = markers_.freeTextContinuation.size();
        }
        const std::string_view rest = text.substr(begin);
        const std::string_view more = rest.substr(0, rest.find(class_.field_marker));
        if (set_.fields.empty())
            AddField(more, begin);
        else
            Extend(set_.fields.back(), more);
        AppendFields(rest.substr(more.size()), begin + more.size());
    }

    // ---- Free text

    /// The last position takes everything that is left, markers and lines included.
    void ParseFreeText() {
        const auto positions = static_cast<std::size_t>(std::max(1, grammar_.Definition().positionCount));
        bool beginsBare = false;  // a marker at the start of the next line is that of the first field
        while (lines_.Next()) {
            const bool isFirst = lines_.Number() == set_.firstLine;
            const std::string_view text = WithoutEnd(WithLineBreaks(lines_.Line()));
            const bool isEndAlone = !isFirst && text.empty() && !lines_.Line().empty();
            if (isEndAlone) break;
            if (set_.fields.size() == positions) {
                ExtendText(text, beginsBare);
                beginsBare = false;
                continue;
            }
            const std::size_t begin = isFirst ? FirstMarker(text) : TextBehindContinuation(text);
            if (isFirst) beginsBare = begin == text.size();
            if (beginsBare && set_.firstLine == set_.lastLine && set_.set->specialNumber == kUnrecognisedSet)
                return;
            AppendText(text.substr(begin), begin, positions);
        }
        PlaceFields(rules_, grammar_, set_.fields, 0, joined_, found_);
        CheckMarker();
    }

    /// Lines that were joined before the text came here are lines again.
    std::string_view WithLineBreaks(std::string_view line) {
        if (line.find(kDelete) == std::string_view::npos) return line;
        std::string& text = joined_.emplace_back(line);
        std::ranges::replace(text, kDelete, '\n');
        return text;
    }

    std::size_t TextBehindContinuation(std::string_view line) const {
        const std::size_t fields = MarkerBehindContinuation(line);
        return fields == std::string_view::npos ? 0 : fields;
    }

    void AppendText(std::string_view text, std::size_t column, std::size_t positions) {
        while (set_.fields.size() + 1 < positions && !text.empty()) {
            const std::size_t length = std::min(text.find(class_.field_marker, 1), text.size());
            AppendFields(text.substr(0, length), column);
            text.remove_prefix(length);
            column += length;
            if (text.empty()) return;
        }
        hasMarker_ = text.starts_with(class_.field_marker);
        AddField(text.substr(hasMarker_), column + hasMarker_);
    }

    void ExtendText(std::string_view text, bool dropMarker) {
        if (!markers_.freeTextContinuation.empty() && text.starts_with(markers_.freeTextContinuation)) {
            text.remove_prefix(markers_.freeTextContinuation.size());
        }
        if (dropMarker && text.starts_with(class_.field_marker)) text.remove_prefix(1);
        Extend(set_.fields.back(), text);
    }

    /// Some free text begins without a field marker.
    void CheckMarker() {
        const auto& entries = grammar_.Definition().alternatives;
        const auto marked = std::ranges::find(entries, 'B', &Shared::FieldAlternative::kind);
        if (!hasMarker_ || marked == entries.end() ||
            marked->position != static_cast<int>(set_.fields.size()))
            return;
        found_.push_back(
            {.code = ErrorCode::WrongFieldMarker, .line = set_.lastLine, .field_number = marked->position});
    }

    // ---- Columnar sets

    void ParseTable() {
        lines_.Next();
        const std::string_view name = WithoutDeletes(lines_.Line(), joined_);
        if (name != set_.identifier) {
            found_.push_back({.code = ErrorCode::WrongFirstColumnLine,
                              .line = lines_.Number(),
                              .column = 1,
                              .end_column = static_cast<int>(name.size())});
        }
        bool hasHeader = false;
        while (lines_.Next()) {
            std::string_view line = WithoutDeletes(lines_.Line(), joined_);
            if (line.empty()) continue;
            const std::size_t continuation =
                line.starts_with(markers_.continuation) ? markers_.continuation.size() : 0;
            if (!hasHeader) {
                CheckHeader(line.substr(continuation));
                hasHeader = true;
                continue;
            }
            const std::string_view row = WithoutEnd(line);
            const bool isOnlyEnd = row.size() < line.size() && row.size() <= continuation;
            if (isOnlyEnd) break;
            ParseRow(row.substr(std::min(continuation, row.size())), continuation);
        }
    }

    void CheckHeader(std::string_view line) {
        const std::string_view header = grammar_.Definition().columnHeader;
        const std::vector<std::string_view> heads =
            Extract_Columnar_Header(line, header.empty() ? class_.field_marker : header.front());
        const std::vector<std::string_view>& known = grammar_.ColumnHeads();
        for (std::size_t i = 0; i < heads.size(); ++i) {
            const bool isLast = i + 1 >= heads.size() || i + 1 >= known.size();
            const auto cut = [isLast](std::string_view head) {
                return isLast ? Ascii::TrimRight(head) : head;
            };
            if (i < known.size() && cut(heads[i]) == cut(known[i])) continue;
            found_.push_back({.code = ErrorCode::WrongColumnHeader, .line = lines_.Number()});
        }
    }

    void ParseRow(std::string_view row, std::size_t column) {
        const std::size_t first = set_.fields.size();
        const std::size_t firstOfRow = found_.size();
        const std::string_view header = grammar_.Definition().columnHeader;
        if (header.empty() || header.front() == class_.field_marker)
            AppendFields(row, column);
        else
            AppendColumns(row, column, header);
        PlaceFields(rules_, grammar_, set_.fields, first, joined_, found_);
        for (std::size_t i = firstOfRow; i < found_.size(); ++i) {
            if (found_[i].line == 0) found_[i].line = lines_.Number();
            found_[i].field_number += static_cast<int>(first);
        }
    }

    /// Without field markers the heads say where columns begin; their first character separates them.
    void AppendColumns(std::string_view row, std::size_t column, std::string_view header) {
        const char separator = header.front();
        while (!row.empty()) {
            header.remove_prefix(std::min<std::size_t>(1, header.size()));
            const std::string_view head = header.substr(0, header.find(separator));
            header.remove_prefix(head.size());
            if (row.starts_with(class_.field_marker)) {
                row.remove_prefix(1);
                ++column;
            }
            const std::string_view value = head.empty() ? row : SubCharacters(row, 0, CountCharacters(head));
            SplitDescriptor(AddField(value, column));
            row.remove_prefix(value.size());
            column += value.size();
        }
    }

    // ---- Fields

    /// Each field begins with a marker; the first one may lack it. `column` is where the text begins in its
    /// line.
    void AppendFields(std::string_view text, std::size_t column) {
        while (!text.empty()) {
            const bool hasMarker = text.front() == class_.field_marker;
            text.remove_prefix(hasMarker);
            column += hasMarker;
            const std::string_view field = text.substr(0, text.find(class_.field_marker));
            SplitDescriptor(AddField(field, column));
            text.remove_prefix(field.size());
            column += field.size();
        }
    }

    ParsedField& AddField(std::string_view value, std::size_t column) {
        ParsedField& field = set_.fields.emplace_back();
        field.value = value;
        field.line = lines_.Number();
        field.column = static_cast<int>(column) + 1;
        openText_ = nullptr;
        return field;
    }

    void SplitDescriptor(ParsedField& field) const {
        const std::size_t marker =
            class_.descriptor_marker ? field.value.find(class_.descriptor_marker) : std::string_view::npos;
        if (marker == std::string_view::npos || marker == 0) return;
        field.descriptor = field.value.substr(0, marker);
        field.value.remove_prefix(marker + 1);
    }

    /// Adds a further line to a value.
    void Extend(ParsedField& field, std::string_view line) {
        if (!openText_) openText_ = &joined_.emplace_back(field.value);
        openText_->append("\n").append(line);
        field.value = *openText_;
    }

    /// The line without the end-of-set marker and what follows, if it is the last one of the set.
    std::string_view WithoutEnd(std::string_view line) const {
        if (lines_.Number() != set_.lastLine || markers_.endOfSet.empty()) return line;
        return line.substr(0, std::min(line.rfind(markers_.endOfSet), line.size()));
    }

    void NameSet() {
        for (std::size_t i = firstFinding_; i < found_.size(); ++i) {
            Finding& finding = found_[i];
            if (finding.line == 0) finding.line = set_.firstLine;
            finding.set_ordinal = set_.ordinal;
            finding.set_name = set_.set->sfi;
            if (set_.set->specialNumber == kUnrecognisedSet) finding.element_name = set_.identifier;
        }
    }

    const ValueRules& rules_;
    const CLASS_DEFINITION_T& class_;
    const Markers markers_;
    SetLine& set_;
    const SetGrammar& grammar_;
    std::deque<std::string>& joined_;
    std::vector<Finding>& found_;
    const std::size_t firstFinding_;
    Lines lines_;
    std::string* openText_ = nullptr;  ///< of the last field, when it has several lines
    bool hasMarker_ = false;           ///< the last field of a free text begins with one
};

}  // namespace

void ParseSets(const ValueRules& rules, const MessageGrammar& message, bool stopAtFirst,
               ParsedMessage& parsed, std::vector<Finding>& found) {
    const std::size_t before = found.size();
    for (SetLine& set : parsed.sets) {
        if (!set.set) continue;
        SetParser(rules, message, set, parsed.joined, found).Parse();
        if (stopAtFirst && found.size() != before) return;
    }
}

}  // namespace Legacy
