#include "legacy/message/text/set_parser.h"

#include <algorithm>
#include <span>

#include "api/plain/error_codes.h"
#include "legacy/message/text/field_placement.h"
#include "legacy/message/text/lines.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"

namespace Legacy {

namespace {

/// Cuts one set into fields, and finds their entries.
class SetParser {
public:
    SetParser(const ValueRules& rules, const MessageGrammar& message, SetLine& set,
              std::list<std::string>& joined, std::vector<Finding>& found)
        : rules_(rules), class_(message.Index().classDefinition),
          continuation_(Ascii::Trim(class_.set_continuation)), set_(set), grammar_(*set.set->grammar),
          joined_(joined), found_(found), firstFinding_(found.size()), lines_(set.text, set.start) {}

    void Parse() {
        if (set_.set->specialNumber == kUnrecognisedSet)
            KeepLines();
        else if (grammar_.Definition().IsColumnar())
            ParseTable();
        else
            ParseFields();
        NameSet();
    }

private:
    // ---- Sets whose fields stand one behind the other

    void ParseFields() {
        set_.fields.reserve(static_cast<std::size_t>(std::ranges::count(set_.text, class_.field_marker)));
        while (lines_.Next()) {
            const std::string_view line = lines_.Line();
            if (HasText()) {
                Extend(set_.fields.back(), line.substr(TextBehindMark(line)));
                continue;
            }
            if (Ascii::TrimLeft(line).empty()) continue;
            std::size_t fields = FieldsBegin();
            if (fields == line.npos)
                fields =
                    GoesOnWithField(line) ? ContinueField(line) : BehindBlanks(line, TextBehindMark(line));
            AppendFields(line.substr(fields), fields);
        }
        if (set_.fields.empty() && text_ > 0) AddField({}, 0);
        PlaceFields(rules_, grammar_, set_.fields, 0, joined_, found_);
        CheckMarker();
    }

    /// The free text at the end of the set has begun.
    bool HasText() const { return text_ > 0 && set_.fields.size() == text_; }
    bool IsTextNext() const { return set_.fields.size() + 1 == text_; }

    /// Where the fields of the line begin; nothing for a further line without a marker in front of them.
    std::size_t FieldsBegin() const {
        const std::string_view line = lines_.Line(), text = Ascii::TrimLeft(line);
        if (lines_.Begin() == 0) return std::min(line.find(class_.field_marker), line.size());
        const std::size_t blanks = line.size() - text.size(), mark = continuation_.size();
        const bool isMarked =
            text.starts_with(continuation_) && (mark == text.size() || text[mark] == class_.field_marker);
        if (isMarked) return blanks + mark;
        return text.starts_with(class_.field_marker) ? blanks : line.npos;  // perhaps the mark is missing
    }

    /// Without a marker, a line belongs to the field before it, unless it is the free text.
    bool GoesOnWithField(std::string_view line) const {
        if (set_.fields.empty()) return false;
        if (!IsTextNext() || set_.fields.back().IsEmpty()) return true;
        const std::size_t begin = static_cast<std::size_t>(line.data() - set_.text.data());
        return !BareText() && lastMarker_ != std::string_view::npos && begin <= lastMarker_;
    }

    static std::size_t BehindBlanks(std::string_view line, std::size_t begin) {
        return line.size() - Ascii::TrimLeft(line.substr(begin)).size();
    }

    /// Adds the beginning of a further line to the last field. Answers where that ends.
    std::size_t ContinueField(std::string_view line) {
        const std::size_t begin = TextBehindMark(line);
        const std::size_t end = std::min(line.find(class_.field_marker, begin), line.size());
        const std::string_view more = line.substr(begin, end - begin);
        ParsedField& field = set_.fields.back();
        // Blanks in front of a line end are no value.
        if (field.descriptor.empty() && Ascii::TrimLeft(field.value).empty()) {
            set_.fields.pop_back();
            SplitDescriptor(AddField(more, begin));
        } else {
            Extend(field, more);
        }
        if (text_ > 0) {
            found_.push_back(
                {.code = ErrorCode::NoFieldMarker, .line = lines_.Number(), .isAboutLayout = true});
        }
        return end;
    }

    /// Behind the mark that free text goes on, if there is one.
    std::size_t TextBehindMark(std::string_view line) const {
        const std::string_view mark = class_.free_text_continuation;
        return line.starts_with(mark) ? mark.size() : 0;
    }

    /// The free text that begins without a field marker, if the set has one.
    const Shared::FieldAlternative* BareText() const {
        const auto& entries = grammar_.Definition().alternatives;
        const auto found = std::ranges::find(entries, 'B', &Shared::FieldAlternative::kind);
        return found == entries.end() ? nullptr : &*found;
    }

    void CheckMarker() {
        const Shared::FieldAlternative* const bare = textHasMarker_ ? BareText() : nullptr;
        if (!bare || bare->position != static_cast<int>(set_.fields.size())) return;
        found_.push_back(
            {.code = ErrorCode::WrongFieldMarker, .line = set_.lastLine, .field_number = bare->position});
    }

    // ---- Sets that the message does not know

    /// All that stands behind the name, line for line. It begins with a line end when that follows the name;
    /// a field marker in front of anything else is left out.
    void KeepLines() {
        if (!lines_.Next()) return;
        std::size_t begin = FieldsBegin();
        // Behind a name that begins with a digit, a line end is always written.
        const bool isTable = begin == lines_.Line().size() && Ascii::IsDigit(set_.identifier.front());
        if (isTable && lines_.Next()) begin = FieldsBegin();
        if (begin == std::string_view::npos) begin = 0;
        const std::string_view first = lines_.Line().substr(begin);
        const bool hasMarker = first.size() > 1 && first.front() == class_.field_marker;
        AddField(first.substr(hasMarker), begin + hasMarker);
        while (lines_.Next()) Extend(set_.fields.back(), lines_.Line());
        PlaceFields(rules_, grammar_, set_.fields, 0, joined_, found_);
    }

    // ---- Columnar sets

    void ParseTable() {
        lines_.Next();
        const std::string_view first = Ascii::TrimRight(lines_.Line());
        if (!first.empty()) {
            const std::size_t name = std::min(set_.identifier.size(), lines_.Column());
            found_.push_back({.code = ErrorCode::WrongFirstColumnLine,
                              .line = lines_.Number(),
                              .column = static_cast<int>(lines_.Column() - name) + 1,
                              .end_column = static_cast<int>(lines_.Column() + first.size())});
        }
        // The line with the heads may have been joined to it.
        const std::string_view header = Ascii::Trim(grammar_.Definition().columnHeader);
        bool hasHeader = !first.empty() && Ascii::TrimLeft(first) == header;
        while (lines_.Next()) {
            lines_.PassBlanks();
            const std::string_view line = lines_.Line();
            const std::size_t begin = line.starts_with(continuation_) ? continuation_.size() : 0;
            const std::string_view row = line.substr(begin);
            if (Ascii::TrimLeft(row).empty()) continue;
            if (IsOnly(class_.field_marker, Ascii::TrimRight(row))) {
                NoteMarkerTooMany();
                continue;
            }
            if (hasHeader)
                ParseRow(row, begin);
            else
                ParseHeader(row, begin);
            hasHeader = true;
        }
    }

    /// The table may lack the line with its heads: then no head is right, and the line is a row.
    void ParseHeader(std::string_view line, std::size_t column) {
        const std::string_view header = grammar_.Definition().columnHeader;
        const std::vector<std::string_view> heads =
            SplitColumnHeads(line, header.empty() ? class_.field_marker : header.front());
        const std::vector<std::string_view>& known = grammar_.ColumnHeads();
        std::size_t wrong = 0;
        for (std::size_t i = 0; i < heads.size(); ++i) {
            const bool isLast = i + 1 >= heads.size() || i + 1 >= known.size();
            const auto cut = [isLast](std::string_view head) {
                return isLast ? Ascii::TrimRight(head) : head;
            };
            wrong += i >= known.size() || cut(heads[i]) != cut(known[i]);
        }
        if (wrong == heads.size() && AddFirstRow(line, column)) wrong = 1;
        found_.insert(found_.end(), wrong, {.code = ErrorCode::WrongColumnHeader, .line = lines_.Number()});
    }

    /// Adds the first line of a table as a row when each value fits its column.
    bool AddFirstRow(std::string_view line, std::size_t column) {
        const std::size_t before = found_.size();
        ParseRow(line, column);
        const auto isAboutBlanks = [](const Finding& finding) {
            return finding.isAboutLayout || finding.code == ErrorCode::WrongColumnLayout ||
                   finding.code == ErrorCode::NotRightJustified;
        };
        if (std::ranges::all_of(std::span(found_).subspan(before), isAboutBlanks)) return true;
        set_.fields.clear();
        nextRow_ = 0;
        found_.resize(before);
        return false;
    }

    void ParseRow(std::string_view row, std::size_t column) {
        // As in a tree, the row before this one has each of its cells, and none too many.
        const std::size_t first = nextRow_;
        set_.fields.resize(first);
        nextRow_ += static_cast<std::size_t>(grammar_.Definition().positionCount);
        AppendFields(row, column);
        const std::vector<std::string_view>& heads = grammar_.ColumnHeads();
        if (set_.fields.size() - first == heads.size() + 1 && set_.fields.back().IsEmpty()) {
            NoteMarkerTooMany();
            set_.fields.pop_back();
        }
        const std::size_t count = set_.fields.size() - first;
        if (count <= heads.size()) PassBlanksBehind(CountCharacters(heads[count - 1]));
        PlaceFields(rules_, grammar_, set_.fields, first, joined_, found_);
    }

    void NoteMarkerTooMany() {
        found_.push_back({.code = ErrorCode::EmptyField, .line = lines_.Number(), .isAboutLayout = true});
    }

    /// In the last column of a row, which is this wide, further blanks are those at the end of the line.
    void PassBlanksBehind(std::size_t width) {
        std::string_view& value = set_.fields.back().value;
        const std::size_t length = CountCharacters(value),
                          blanks = value.size() - Ascii::TrimRight(value).size();
        if (length > width) value.remove_suffix(std::min(length - width, blanks));
    }

    // ---- Fields

    /// Each field begins with a marker; the first one may lack it. `column` is where the text begins in its
    /// line.
    void AppendFields(std::string_view text, std::size_t column) {
        for (std::size_t i = 0; !text.empty(); ++i) {
            const bool hasMarker = text.front() == class_.field_marker;
            text.remove_prefix(hasMarker);
            column += hasMarker;
            if (IsTextNext()) {
                textHasMarker_ = hasMarker;
                AddField(text, column);
                return;
            }
            const std::string_view field = FirstField(text, i);
            SplitDescriptor(AddField(field, column));
            text.remove_prefix(field.size());
            column += field.size();
        }
        PassBlanks();
    }

    /// Up to the next marker. In a table without field markers the heads say how wide the columns are.
    std::string_view FirstField(std::string_view text, std::size_t column) const {
        const std::vector<std::string_view>& heads = grammar_.ColumnHeads();
        if (heads.empty() || grammar_.Definition().columnHeader.front() == class_.field_marker)
            return text.substr(0, text.find(class_.field_marker));
        const std::size_t width = column < heads.size() ? CountCharacters(heads[column]) : 0;
        return width > 0 ? SubCharacters(text, 0, width) : text;
    }

    /// Blanks at the end of a line are no part of the last field, unless it goes on behind them.
    void PassBlanks() {
        if (set_.fields.empty() || grammar_.Definition().IsColumnar()) return;
        ParsedField& field = set_.fields.back();
        const std::string_view value = openText_ ? field.valueInOneLine : field.value;
        const bool isLineEnd = lines_.HasLineEnd() || !*class_.end_of_set_marker;
        const std::string_view written = Ascii::TrimRight(value);
        if (isLineEnd && written.size() < value.size()) field.valueInOneLine = written;
    }

    ParsedField& AddField(std::string_view value, std::size_t column) {
        ParsedField& field = set_.fields.emplace_back();
        field.value = value;
        field.line = lines_.Number();
        field.column = static_cast<int>(lines_.Column() + column) + 1;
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

    /// Adds a further line to a value. Of the blanks around the line end one stays, but for free text.
    void Extend(ParsedField& field, std::string_view line) {
        const std::size_t descriptor = field.DescriptorLength();
        if (!openText_) {
            openText_ =
                &joined_.emplace_back(field.value.data() - descriptor, field.value.size() + descriptor);
            openLine_ = &joined_.emplace_back(*openText_);
        }
        openText_->append("\n").append(line);
        const std::string_view known = std::string_view(*openLine_).substr(descriptor);
        const std::string_view before = Ascii::TrimRight(known), rest = Ascii::TrimLeft(line);
        const bool hasBlank = before.size() + rest.size() < known.size() + line.size();
        openLine_->resize(descriptor + before.size());
        openLine_->append(hasBlank ? " " : "").append(rest);
        field.value = std::string_view(*openText_).substr(descriptor);
        field.valueInOneLine = std::string_view(*openLine_).substr(descriptor);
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
    const std::string_view continuation_;
    SetLine& set_;
    const SetGrammar& grammar_;
    std::list<std::string>& joined_;
    std::vector<Finding>& found_;
    const std::size_t firstFinding_;
    const std::size_t text_ = static_cast<std::size_t>(grammar_.FreeTextPosition());  ///< 0 for none
    const std::size_t lastMarker_ = set_.text.rfind(class_.field_marker);
    Lines lines_;
    /// Of the last field, when it has several lines: with line ends and without.
    std::string *openText_ = nullptr, *openLine_ = nullptr;
    bool textHasMarker_ = false;
    std::size_t nextRow_ = 0;  ///< of a table: how many fields stand before it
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
