#include <algorithm>
#include <optional>

#include "api/tree/field_walk.h"
#include "api/tree/node_kinds.h"
#include "legacy/message/processing.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"

namespace Legacy {

using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;
using Dunex::Engine::OnlyField;

namespace {

std::size_t Length(std::string_view text) {
    return CountCharacters(text);
}

/// The text as it grows, line by line. Columns count characters.
class LineWriter {
public:
    explicit LineWriter(const CLASS_DEFINITION_T& messageClass)
        : class_(messageClass),
          longest_(static_cast<std::size_t>(std::max(0, messageClass.max_line_length))) {}

    void BreakLine() {
        text_ += '\n';
        column_ = 0;
    }

    /// The set goes on there.
    void ContinueOnNextLine() {
        BreakLine();
        Append(class_.set_continuation);
    }

    /// Whether a text in one piece needs a new line.
    bool IsTooLong(std::string_view text) const { return column_ + Length(text) > longest_; }

    void Write(std::string_view text) {
        if (IsTooLong(text)) BreakLine();
        Append(text);
    }

    void Append(std::string_view text) {
        text_ += text;
        column_ += Length(text);
    }

    /// Writes a field with its marker; `reserve` must fit behind it.
    void WriteField(std::string_view content, std::size_t reserve) {
        const std::size_t length = 1 + Length(content);
        if (column_ + length + reserve > longest_) BreakBeforeField();
        text_ += class_.field_marker;
        text_ += content;
        column_ += length;
    }

    /// Writes a field of a table. It stays in its line, since the rest would be a row of its own. `width` is
    /// that of its column, negative when the value stands on the right, 0 for a column without head.
    void WriteCell(std::string_view content, int width) {
        const std::size_t length = Length(content);
        const auto column = static_cast<std::size_t>(std::abs(width));
        text_ += class_.field_marker;
        if (width < 0 && column > length) text_.append(column - length, ' ');
        text_ += content;
        if (width > 0 && column > length) {
            MarkEnd(column_ + 1 + length);
            text_.append(column - length, ' ');
        }
        column_ += 1 + (width == 0 ? length : column);
    }

    /// Writes free text, with line breaks at blanks where a line would become too long. Its descriptor, if it
    /// has one, stands beside the marker.
    void WriteFreeText(std::string_view descriptor, std::string_view text, bool withMarker) {
        if (withMarker)
            text_ += class_.field_marker;
        else
            BreakLine();
        ++column_;
        Append(descriptor);
        const std::size_t firstLine = Length(text.substr(0, text.find('\n')));
        if (column_ + firstLine > longest_) BreakLine();

        std::size_t blank = std::string::npos;  // the last one of this line
        for (; !text.empty(); text.remove_prefix(1)) {
            const char c = text.front();
            if (c == '\n') {
                BreakLine();
                blank = std::string::npos;
                continue;
            }
            if (BeginsCharacter(c)) {
                if (column_ >= longest_ && c != ' ' && blank != std::string::npos) {
                    text_[blank] = '\n';
                    column_ = Length(std::string_view(text_).substr(blank + 1));
                    blank = std::string::npos;
                } else if (column_ >= longest_) {
                    BreakLine();
                    blank = std::string::npos;
                    if (c == ' ') continue;
                }
                ++column_;
            }
            if (c == ' ') blank = text_.size();
            text_ += c;
        }
    }

    /// What follows is dropped when nothing comes behind it: empty fields, and blanks that fill a column.
    /// True when there was no such place yet.
    bool MarkEnd() { return MarkEnd(column_); }
    void ForgetEnd() { end_.reset(); }
    void CutAtEnd() {
        if (!end_) return;
        text_.resize(end_->size);
        column_ = end_->column;
        end_.reset();
    }

    std::string Take() { return std::move(text_); }

private:
    struct End {
        std::size_t size, column;
    };

    bool MarkEnd(std::size_t column) {
        if (end_) return false;
        end_ = End{text_.size(), column};
        return true;
    }

    /// The markers of empty fields go to the new line with the field behind them.
    void BreakBeforeField() {
        std::size_t begin = text_.size();
        while (begin > 0 && text_[begin - 1] == class_.field_marker) --begin;
        text_.insert(begin, '\n' + std::string(class_.set_continuation));
        column_ = Length(class_.set_continuation);
    }

    const CLASS_DEFINITION_T& class_;
    const std::size_t longest_;
    std::string text_;
    std::size_t column_ = 0;
    std::optional<End> end_;
};

class MessageWriter {
public:
    MessageWriter(const MessageGrammar& message, bool complete)
        : index_(message.Index()), endOfSet_(EndOfSetMarkerOf(index_.classDefinition)), complete_(complete),
          lines_(index_.classDefinition) {}

    void WriteLevel(const MtfNode* node) {
        for (; node; node = node->next) {
            if (node->GetKind() == MtfNodeKind::Segment) {
                WriteLevel(node->GetFirstChild());
                continue;
            }
            const Shared::IndexedSet* const set = index_.FindSet(node->GetProd());
            if (!set) continue;
            WriteSet(*node, *set);
            lines_.CutAtEnd();
            // Free text would take the continuation for its own.
            const bool isFreeText = !set->definition || IsFreeTextSet(set->definition->type);
            if (!isFreeText && !endOfSet_.empty() && lines_.IsTooLong(endOfSet_)) lines_.ContinueOnNextLine();
            lines_.Write(endOfSet_);
            lines_.BreakLine();
        }
    }

    bool IsValueMissing() const { return isValueMissing_; }
    std::string Take() { return lines_.Take(); }

private:
    void WriteSet(const MtfNode& node, const Shared::IndexedSet& set) {
        const std::string line = set.setNumber == kUnrecognisedSet ? node.GetText() : std::string();
        if (line.empty())
            lines_.Write(set.sfi);
        else
            lines_.Write(Ascii::IsDigit(line.front()) ? line + '\n' : line);
        if (!set.definition || node.GetKind() != MtfNodeKind::Set) return;
        if (set.setNumber == kUnrecognisedSet) return WriteLines(GetMtfNodeValue(OnlyField(node)));
        if (set.definition->IsColumnar()) BeginTable(*set.definition);
        WriteFields(*set.definition, node.GetFirstChild(), Length(endOfSet_));
    }

    /// Lines of a set that the message does not know. They can begin with the line end behind its name.
    void WriteLines(std::string_view lines) {
        if (lines.empty()) return;
        const bool hasLineEnd = lines.front() == '\n';
        const bool hasMarker = lines.front() == index_.classDefinition.field_marker;
        lines_.WriteFreeText({}, lines.substr(hasLineEnd || hasMarker), !hasLineEnd);
    }

    void BeginTable(const Shared::SetDefinition& set) {
        lines_.ContinueOnNextLine();
        lines_.Append(Ascii::TrimRight(set.columnHeader));
        lines_.ContinueOnNextLine();
    }

    /// Writes the fields of a set or group. `reserve` must fit behind the last one.
    void WriteFields(const Shared::SetDefinition& set, const MtfNode* node, std::size_t reserve) {
        const std::vector<std::string_view> heads = ColumnHeadsOf(set);
        std::size_t column = 0;
        bool hasGap = false;
        for (; node; node = node->next) {
            const bool isLast = !node->next;
            if (node->GetKind() == MtfNodeKind::FieldGroup) {
                WriteFields(set, node->GetFirstChild(), isLast ? reserve : 0);
                if (set.IsColumnar() && !isLast) EndRow(*node);
                continue;
            }
            const Shared::FieldAlternative* const known = set.FindField(node->GetApos());
            if (!known) continue;
            const Shared::FieldAlternative& field = *known;
            if (hasGap && Shared::IsRequired(field.occurrence)) isValueMissing_ = true;
            const int width = column < heads.size() ? static_cast<int>(Length(heads[column++])) : 0;
            const std::string value = GetMtfNodeValue(node);
            if (value.empty()) {
                if (Shared::MayBePassedOver(field.occurrence)) continue;
                hasGap |= NoteEmptyField(field);
            } else {
                lines_.ForgetEnd();
            }
            if (set.IsColumnar())
                WriteCell(field, value, field.justification == 'R' ? -width : width);
            else
                WriteField(field, value, isLast ? reserve : 0);
        }
    }

    void EndRow(const MtfNode& row) {
        // Without its empty cells nothing but the mark would be left of an empty row, and that ends the
        // table.
        if (*index_.classDefinition.set_continuation && !HasText(row))
            lines_.ForgetEnd();
        else
            lines_.CutAtEnd();
        lines_.ContinueOnNextLine();
    }

    /// True when the field leaves a gap in front of those behind it.
    bool NoteEmptyField(const Shared::FieldAlternative& field) {
        if (!Shared::IsRequired(field.occurrence)) return lines_.MarkEnd();
        if (complete_) {
            lines_.MarkEnd();
        } else {
            isValueMissing_ = true;
            lines_.ForgetEnd();
        }
        return false;
    }

    void WriteField(const Shared::FieldAlternative& field, const std::string& value, std::size_t reserve) {
        if (IsFreeTextField(field.kind))
            lines_.WriteFreeText(DescriptorOf(field, value), value.empty() ? NoData() : value,
                                 field.kind != 'B');
        else
            lines_.WriteField(ContentOf(field, value), reserve);
    }

    void WriteCell(const Shared::FieldAlternative& field, const std::string& value, int width) {
        std::string content = ContentOf(field, value);
        std::ranges::replace(content, '\n', ' ');  // free text may have several lines, a row has one
        lines_.WriteCell(content, width);
    }

    /// What stands in front of the value, with its marker.
    std::string DescriptorOf(const Shared::FieldAlternative& field, const std::string& value) const {
        if (field.descriptor.empty() || value.empty() || value == NoData()) return {};
        return std::string(field.descriptor) + BehindDescriptors(index_.classDefinition.descriptor_marker);
    }

    std::string ContentOf(const Shared::FieldAlternative& field, const std::string& value) const {
        return DescriptorOf(field, value).append(value.empty() ? NoData() : value);
    }

    /// What stands for a value that is not there.
    std::string_view NoData() const {
        const char& marker = index_.classDefinition.no_data_marker;
        return {&marker, marker != 0};
    }

    const Shared::DefinitionIndex& index_;
    const std::string_view endOfSet_;
    const bool complete_;
    bool isValueMissing_ = false;
    LineWriter lines_;
};

}  // namespace

int FormatText(const MessageGrammar& message, const MtfNode* tree, bool complete, std::string& text) {
    MessageWriter writer(message, complete);
    writer.WriteLevel(tree);
    text = writer.Take();
    if (text.ends_with('\n')) text.pop_back();
    return writer.IsValueMissing() ? Status::kRequiredValueMissing : 0;
}

bool HasMoreLines(const MessageGrammar& message, const MtfNode* tree, int lines) {
    MessageWriter writer(message, false);
    writer.WriteLevel(tree);
    return std::ranges::count(writer.Take(), '\n') > lines;
}

}  // namespace Legacy
