#include "zireru4/message/set_parser.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <string>

#include "api/plain/error_codes.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"
#include "zireru4/message/set_nodes.h"
#include "zireru4/message/text_tokenizer.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {

using Definition::FieldFormatPosition;
using Definition::Standard;

namespace {

/// Where rules of the message say what a field holds, the fields of the set tell its places apart. Null when
/// they do not, or when a place takes any value.
const PlaceEntry* FindPlaceByValues(const ParsedSet& set) {
    if (set.format->format->specialSetNumber != 0) return nullptr;  // it may follow every other set
    const PlaceEntry* found = nullptr;
    for (const PlaceEntry* place : set.format->places) {
        if (place->setPosition->assignedValues.empty()) return nullptr;
        for (const auto& [field, value] : place->setPosition->assignedValues) {
            if (set.ValueOf(field) != value.View()) continue;
            if (found) return nullptr;  // two fit
            found = place;
        }
    }
    return found;
}

/// Reads the sets and fields of a message text.
class SetParser {
public:
    SetParser(const MessageIndex& index, std::string_view text, ParsedMessage& message,
              ValidationErrors& errors)
        : index_(index),
          tokenizer_(
              text, [&index](std::string_view word) { return index.FindSet(word) != nullptr; }, errors),
          message_(message), errors_(errors), values_(errors), nodes_(message) {}

    bool ParseSets(bool acceptUnrecognised) {
        if (acceptUnrecognised) tokenizer_.KeepUnrecognised();
        bool hasSkippedSet = false;
        bool canGoOn = tokenizer_.Step();
        while (canGoOn && tokenizer_.IsAtSetStart()) {
            const SetEntry* format = index_.FindSet(tokenizer_.SetName());
            if (!format && acceptUnrecognised) format = index_.Unrecognised();
            if (format) {
                canGoOn = ParseSet(*format);
            } else if (tokenizer_.IsBehindOpenSet()) {
                canGoOn = tokenizer_.PassStrayLine();
            } else if (tokenizer_.AtEnd()) {
                canGoOn = tokenizer_.Step();  // the text has been cut off, perhaps within this word
            } else {
                AddTextError(errors_, ErrorCode::UnknownSet, tokenizer_.Location(),
                             std::string(tokenizer_.TokenText()));
                hasSkippedSet = true;
                canGoOn = tokenizer_.SkipToNextSet();
            }
        }
        return tokenizer_.AtEnd() && !hasSkippedSet;
    }

private:
    // ---- Sets

    bool ParseSet(const SetEntry& format) {
        BeginSet(format);
        TextPoint start = tokenizer_.TokenStart();
        if (!IsColumnar()) tokenizer_.SetScanMode(ModeOfNextField());
        tokenizer_.SetColumns(IsColumnar() ? format.fields.size() : 0);
        tokenizer_.Step();

        if (IsAtField() && (IsColumnar() || format.shape == SetShape::Gentext)) {
            start = tokenizer_.TokenStart();  // such a set begins with its first field
        }
        if (IsAtField() && IsColumnar()) {
            if (IsAtRow()) {
                Report(ErrorCode::WrongColumnHeader, {.line = start.line});
            } else {
                ParseColumnHeaders();
            }
        }
        while (IsAtField() && !IsColumnar() && !format.fields[next_].inGroup) ParseField();
        if (IsAtField()) ParseRows();
        tokenizer_.SetColumns(0);
        return EndSet(start);
    }

    void BeginSet(const SetEntry& format) {
        format_ = &format;
        next_ = 0;
        firstOfRow_.reset();
        nodes_.BeginSet(format);
        findingsBefore_ = errors_.size();
        const std::string_view word = tokenizer_.SetName();
        const bool keepsWord = format.unrecognised && !word.starts_with(Standard::kFieldSeparator);
        identifier_ = keepsWord ? values_.WithoutControls(word, false) : std::string_view();
    }

    bool EndSet(TextPoint start) {
        while (tokenizer_.IsAtFieldStart() && !tokenizer_.IsAtText()) PassEmptyField();
        if (tokenizer_.IsAtFieldStart() && !tokenizer_.EndSetBeforeField()) PassSurplusFields();
        AddMissingFields(start);
        nodes_.EndSet(start.line);

        ParsedSet& set = message_.sets.back();
        if (format_->unrecognised) set.node->SetText(identifier_);
        if (!set.place) set.place = FindPlaceByValues(set);
        NameSetInFindings(set.node);
        return tokenizer_.Step();
    }

    void NameSetInFindings(const Dunex::Engine::MtfNode* set) {
        for (std::size_t i = findingsBefore_; i < errors_.size(); ++i) {
            if (!errors_[i].node) errors_[i].node = set;
        }
    }

    void PassSurplusFields() {
        // Where the text ends here, this says more than one field too many.
        const bool isCutOff = tokenizer_.AtEnd();
        if (!isCutOff) Report(ErrorCode::TooManyFields, tokenizer_.Location());
        const std::size_t findings = errors_.size();
        while (!tokenizer_.IsAtSetEnd() && tokenizer_.Step()) {
        }
        if (!isCutOff) errors_.resize(findings);  // nothing more about these fields
    }

    void AddMissingFields(TextPoint start) {
        const std::size_t blank = identifier_.find(' ');
        if (next_ == 0 && blank != identifier_.npos && !format_->fields.empty()) {
            // A line without markers: the first word stands for the identifier, the others are its text.
            const std::string text = identifier_.substr(blank + 1);
            AddField(format_->fields[next_++],
                     {text,
                      {.line = start.line,
                       .column = start.column + static_cast<std::uint32_t>(blank) + 1,
                       .length = static_cast<std::uint32_t>(text.size())}},
                     ScanMode::FreeText);
            identifier_.resize(blank);
        }
        while (next_ < format_->fields.size()) nodes_.AddAbsentField(format_->fields[next_++]);
    }

    // ---- Rows: the lines of a table, or the repetitions of a group of fields in one line

    /// A table may lack the line with its heads: then no head is right there, and each value fits its column.
    bool IsAtRow() const {
        constexpr std::string_view kEndsOfCells = "/\r\n";
        std::string_view rest = tokenizer_.Rest();
        ValidationErrors unused;
        ValueParser values(unused);
        for (const FieldEntry& column : format_->fields) {
            const std::string_view cell = rest.substr(0, rest.find_first_of(kEndsOfCells));
            rest.remove_prefix(cell.size());
            const bool isLast = !rest.starts_with('/') || rest.starts_with(Standard::kSetTerminator);
            if (!isLast) rest.remove_prefix(1);
            if (IsHead(cell, column)) return false;
            const bool isEmpty = Ascii::Trim(cell).empty();
            if (isEmpty ? column.required
                        : !values.Parse(column, {cell, {}}, ScanMode::Normal, true).accepted)
                return false;
        }
        return rest.empty() || rest.find_first_of(kEndsOfCells) == 0;
    }

    static bool IsHead(std::string_view text, const FieldEntry& column) {
        const FieldFormatPosition& position = *column.position;
        return Ascii::TrimRight(text) ==
               (position.columnHeader.empty() ? position.name : position.columnHeader).View();
    }

    void ParseColumnHeaders() {
        const std::vector<FieldEntry>& columns = format_->fields;
        const std::uint32_t line = tokenizer_.TokenStart().line;
        std::size_t count = 0;
        while (tokenizer_.IsAtFieldStart()) {
            const FieldText header = ReadField();
            if (count < columns.size() && !header.text.empty() && !IsHead(header.text, columns[count]))
                Report(ErrorCode::WrongColumnHeader, header.location);
            if (!header.text.empty()) ++count;
            PassField();
        }
        if (count != columns.size()) Report(ErrorCode::WrongColumnHeader, {.line = line});
        if (tokenizer_.IsAtRowEnd()) tokenizer_.Step();
    }

    void ParseRows() {
        firstOfRow_ = next_;
        int rows = 0;
        while (tokenizer_.IsAtFieldStart()) {
            if (tokenizer_.IsAtText() || tokenizer_.IsAtEmptyCell()) {
                if (++rows == 2 && !format_->format->hasGroup)
                    Report(ErrorCode::TooManyGroups, {.line = tokenizer_.TokenStart().line});
                next_ = *firstOfRow_;
                nodes_.BeginRow();
                ParseRow();
            } else {
                PassEmptyField();  // a marker alone is no row
            }
            if (tokenizer_.IsAtRowEnd()) tokenizer_.Step();
        }
    }

    void ParseRow() {
        const std::string_view row = tokenizer_.Rest();
        const TextPoint start = tokenizer_.TokenStart();
        const std::size_t markers = tokenizer_.PlaceInLine();
        while (IsAtField()) ParseField();
        if (IsColumnar()) {
            PassValuesBehindRow();
            // All of the line belongs to the row when free text goes on in the next one.
            const bool isOneLine = fieldEnd_.line == start.line;
            const std::string_view line =
                row.substr(0, isOneLine ? fieldEnd_.column - start.column : row.find_first_of("\r\n"));
            if (markers + CountCharacters(Ascii::TrimRight(line)) > Standard::kMaximumLineLength) {
                Report(ErrorCode::LineTooLong, {.line = fieldEnd_.line});
            }
        }
        while (next_ < format_->fields.size()) AddEmptyField(format_->fields[next_++]);
    }

    void PassValuesBehindRow() {
        for (bool isFirst = true; tokenizer_.IsAtFieldStart(); isFirst = false) {
            const FieldText value = ReadField();
            if (isFirst && !value.text.empty()) Report(ErrorCode::TooManyFields, value.location);
            PassField();
        }
    }

    // ---- Fields

    void ParseField() {
        const FieldEntry& entry = format_->fields[next_++];
        const ScanMode mode = tokenizer_.GetScanMode();
        const FieldText field = ReadField();
        if (field.text.empty()) {
            AddEmptyField(entry);
        } else {
            AddField(entry, field, mode);
        }
        PassField(ModeOfNextField());
    }

    /// What stands behind the field marker.
    FieldText ReadField() {
        fieldEnd_ = tokenizer_.TokenStart();
        FieldText field{"", {.line = fieldEnd_.line, .column = fieldEnd_.column}};
        tokenizer_.Step();
        if (tokenizer_.IsAtFieldValue()) {
            field.text = tokenizer_.TokenText();
            field.location = tokenizer_.Location();
            fieldEnd_ = tokenizer_.TokenEnd();
            if (tokenizer_.IsBeforeLineEnd()) {
                field.text = Ascii::TrimRight(field.text);
                field.location.length =
                    std::min(field.location.length, static_cast<std::uint32_t>(field.text.size()));
            }
        }
        return field;
    }

    /// From a field that has been read to the next one, or to the end of the row or set.
    void PassField(ScanMode modeOfNext = ScanMode::Normal) {
        if (tokenizer_.IsAtFieldValue()) tokenizer_.Step();
        tokenizer_.SetScanMode(modeOfNext);
        tokenizer_.Step();
    }

    void PassEmptyField() {
        ReadField();
        PassField();
    }

    ScanMode ModeOfNextField() const {
        const std::vector<FieldEntry>& fields = format_->fields;
        const bool repeats = next_ == fields.size() && firstOfRow_ && !IsColumnar();
        const std::size_t next = repeats ? *firstOfRow_ : next_;
        return next < fields.size() ? fields[next].scanMode : ScanMode::Normal;
    }

    void AddField(const FieldEntry& entry, const FieldText& field, ScanMode mode) {
        nodes_.AddField(entry, values_.Parse(entry, field, mode, IsColumnar()));
    }

    /// A row has a place for each value that it must have.
    void AddEmptyField(const FieldEntry& entry) {
        if (firstOfRow_ && entry.required) {
            AddField(entry, {"", {.line = fieldEnd_.line, .column = fieldEnd_.column}}, ScanMode::Normal);
        } else {
            nodes_.AddAbsentField(entry);
        }
    }

    bool IsColumnar() const { return format_->shape == SetShape::Columnar; }
    bool IsAtField() const { return tokenizer_.IsAtFieldStart() && next_ < format_->fields.size(); }
    void Report(ErrorCode code, NodeLocation location) { AddLineError(errors_, code, location); }

    const MessageIndex& index_;
    TextTokenizer tokenizer_;
    ParsedMessage& message_;
    ValidationErrors& errors_;
    ValueParser values_;
    SetNodes nodes_;
    const SetEntry* format_ = nullptr;       ///< of the set
    std::string identifier_;                 ///< of an unrecognised set
    std::size_t next_ = 0;                   ///< index of the next field position of the set
    std::optional<std::size_t> firstOfRow_;  ///< the field with which rows begin; none in front of them
    TextPoint fieldEnd_;                     ///< behind the field read last
    std::size_t findingsBefore_ = 0;         ///< when the set began
};

}  // namespace

bool ParseSets(const MessageIndex& index, std::string_view text, bool acceptUnrecognised,
               ParsedMessage& message, ValidationErrors& errors) {
    return SetParser(index, text, message, errors).ParseSets(acceptUnrecognised);
}

}  // namespace Zireru4
