#include "zireru4/message/mtf_formatter.h"

#include <algorithm>
#include <ranges>
#include <utility>

#include "api/tree/field_walk.h"
#include "api/tree/node_kinds.h"
#include "runtime/characters.h"
#include "runtime/text_padding.h"
#include "zireru4/message/special_places.h"
#include "zireru4/store/definition/standard.h"

using Dunex::Engine::IsSpareField;
using Dunex::Engine::IsSpareGroup;
using Dunex::Engine::MtfFieldIterator;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace Zireru4 {

using Definition::AssignedFieldFormat;
using Definition::FieldFormatPosition;
using Definition::SetFormat;
using Definition::SetFormatPosition;
using Definition::Standard;

// ---- Lines

void LineWriter::WriteText(std::string_view text) {
    out += text;
    column_ += static_cast<int>(CountCharacters(text));
}

void LineWriter::WriteSeparator() {
    WriteText(Standard::kFieldSeparator);
}

void LineWriter::WriteField(std::string_view value) {
    WriteSeparator();
    WriteText(value);
}

void LineWriter::NewLine() {
    out += '\n';
    column_ = 0;
}

void LineWriter::EndSet() {
    WriteText(Standard::kSetTerminator);
    NewLine();
}

// ---- Sets

namespace {

constexpr int kSetTerminatorLength = static_cast<int>(Standard::kSetTerminator.size());
constexpr int kFieldSeparatorLength = static_cast<int>(Standard::kFieldSeparator.size());

/// A required field is written even when it is empty, but not for a group that the message does without.
bool KeepsRequiredFields(const MtfNode& set, const MtfNode* group, const SetFormat& format) {
    if (!group) return true;
    if (format.MayLackGroup()) return false;

    const MtfNode* firstGroup = set.GetFirstChild();
    while (firstGroup && firstGroup->GetKind() != MtfNodeKind::FieldGroup) firstGroup = firstGroup->next;
    return group == firstGroup || HasText(*group);
}

/// False for a field that the set does not have.
bool IsRequired(int number, const SetFormat& set) {
    const bool isKnown = number >= 1 && number <= set.CountAssignedFieldFormats();
    return isKnown && set.PositionFromAutomatNumber(number)->IsRequired();
}

std::string_view HeaderOf(const FieldFormatPosition& position) {
    return position.columnHeader.empty() ? position.name.View() : position.columnHeader.View();
}

std::string_view FirstCharacters(std::string_view text, int count) {
    return SubCharacters(text, 0, static_cast<std::size_t>(std::max(0, count)));
}

bool HasLongerLine(std::string_view text, int length) {
    return std::ranges::any_of(std::views::split(text, '\n'), [&](const auto& line) {
        return static_cast<int>(CountCharacters({line.begin(), line.end()})) > length;
    });
}

bool IsLast(const FieldFormatPosition& position, const SetFormat& set) {
    return &position == set.fieldPositions.back().get();
}

/// Brings the value of a table into its column. The last column has an open end.
std::string Align(std::string_view value, const FieldFormatPosition& position,
                  const AssignedFieldFormat& format, const SetFormat& set) {
    const std::size_t width =
        std::max<std::size_t>(position.GetColumnWidth(), CountCharacters(HeaderOf(position)));
    if (format.justification == Definition::Justification::Right) return PadLeftWithBlanks(width, value);
    return PadRightWithBlanks(IsLast(position, set) ? 0 : width, value);
}

}  // namespace

Formatter::Formatter(const Definition::MessageFormat& messageFormat, bool wrapLines, int maxLineLength,
                     bool trimBySiblingValues)
    : messageFormat_(messageFormat), wrapLines_(wrapLines && maxLineLength > 0),
      maxLineLength_(maxLineLength), trimBySiblingValues_(trimBySiblingValues) {}

std::string Formatter::Format(const MtfNode* tree) {
    writer_ = {};
    noDataWritten_ = lineTooLong_ = false;
    VisitMessage(tree);
    if (writer_.out.ends_with('\n')) writer_.out.pop_back();
    return std::move(writer_.out);
}

void Formatter::VisitSet(const MtfNode* set) {
    const SetFormatPosition* const place = messageFormat_.FindComponentSetFormatPosition(set->GetProd());
    if (!place) return;
    const SetFormat* const outerSet = std::exchange(set_, place->setFormat.get());
    const int outerNext = std::exchange(next_, 1);
    lastFormat_ = nullptr;

    if (IsUnrecognised(*set)) {
        writer_.WriteText(set->GetText());
    } else {
        writer_.WriteText(set_->identifier);
    }
    if (set_->columnar) {
        WriteTable(set);
    } else {
        WriteFields(set);
        MakeRoomForEnd();
    }
    writer_.EndSet();
    set_ = outerSet;
    next_ = outerNext;
}

/// Behind a full line the end of the set stands on one of its own, but not behind text to which the line end
/// would belong.
void Formatter::MakeRoomForEnd() {
    if (!wrapLines_ || !HasLongerLine(writer_.LastLine(), maxLineLength_ - kSetTerminatorLength)) return;
    if (lastFormat_ && lastFormat_->KeepsMarkers())
        lineTooLong_ = true;
    else
        writer_.NewLine();
}

void Formatter::WriteFields(const MtfNode* set) {
    const MtfNode* const last = FindLastNeededField(set);
    if (!last) return;
    const MtfNode* group = nullptr;
    bool isSpare = false;
    for (MtfFieldIterator field(set->GetFirstChild()); !field.AtEnd(); field.Next()) {
        if (field.group != group) {
            group = field.group;
            isSpare = group && IsSpareGroup(*group, false);
            if (group && !isSpare) BeginGroup();
        }
        if (isSpare) continue;
        VisitField(field.current);
        if (field.current == last) return;
    }
}

/// Empty fields behind this one are not written. Null when all are empty and none is required.
const MtfNode* Formatter::FindLastNeededField(const MtfNode* set) const {
    const MtfNode* needed = nullptr;
    const MtfNode* previous = nullptr;
    const MtfNode* group = nullptr;
    bool isRequiredHere = true;
    for (MtfFieldIterator field(set->GetFirstChild()); !field.AtEnd(); field.Next()) {
        const MtfNode* const current = field.current;
        const bool isFirstOfLevel = !previous || field.group != group;
        group = field.group;
        if (isFirstOfLevel) isRequiredHere = KeepsRequiredFields(*set, group, *set_);

        if (HasText(*current)) {
            needed = current;
        } else if (trimBySiblingValues_) {
            // An empty text, unlike none, still needs the fields before it.
            if (!isFirstOfLevel && current->GetValue()) needed = previous;
        } else if (isRequiredHere && IsRequired(current->GetApos(), *set_)) {
            needed = current;
        }
        previous = current;
    }
    return needed;
}

// ---- Tables

void Formatter::WriteTable(const MtfNode* set) {
    writer_.NewLine();
    for (const auto& position : set_->fieldPositions) {
        const std::size_t width = IsLast(*position, *set_) ? 0 : position->GetColumnWidth();
        writer_.WriteField(PadRightWithBlanks(width, HeaderOf(*position)));
    }
    writer_.NewLine();

    MtfVisitor::VisitSet(set);
    if (writer_.GetColumn() > Standard::kMaximumLineLength - kSetTerminatorLength) writer_.NewLine();
}

void Formatter::VisitFieldGroup(const MtfNode* group) {
    const bool isBehindOther = next_ > BeginOfGroups();
    if (IsSpareGroup(*group, isBehindOther)) return;
    if (isBehindOther) writer_.NewLine();
    BeginGroup();
    MtfVisitor::VisitFieldGroup(group);
}

/// True when the text of a table had neither this column nor one behind it in the row.
bool Formatter::IsBehindRow(const MtfNode* field) const {
    for (; field && IsField(*field); field = field->next) {
        const bool isWritten = !field->IsAbsent() || HasText(*field) ||
                               set_->PositionFromAutomatNumber(field->GetApos())->IsRequired();
        if (isWritten) return false;
    }
    return true;
}

// ---- Fields

/// The end of a line ends the row of a table. Other groups have all their fields, but for the last one.
void Formatter::BeginGroup() {
    const int first = BeginOfGroups();
    if (next_ <= first) return;
    if (!set_->columnar) WriteEmptyBefore(set_->CountAssignedFieldFormats() + 1);
    next_ = first;
}

/// The number of the first field that repeats.
int Formatter::BeginOfGroups() const {
    const int index = std::max(0, set_->FirstGroupPositionIndex());
    const FieldFormatPosition* const first = set_->GetFieldFormatPosition(index + 1);
    return first ? first->automatNumber : next_;
}

void Formatter::VisitField(const MtfNode* field) {
    const int number = field->GetApos();
    const FieldFormatPosition& position = *set_->PositionFromAutomatNumber(number);
    if (set_->columnar && IsBehindRow(field)) return;

    std::string value = GetMtfNodeValue(field);
    const bool isThere = next_ > position.automatNumber;
    if (value.empty() && IsSpareField(*field, position.EndNumber(), isThere)) return;
    WriteEmptyBefore(position.automatNumber);
    WriteField(position, number, std::move(value));
}

/// For positions that have no nodes.
void Formatter::WriteEmptyBefore(int number) {
    while (next_ < number) WriteField(*set_->PositionFromAutomatNumber(next_), next_, "");
}

void Formatter::WriteField(const FieldFormatPosition& position, int number, std::string value) {
    const AssignedFieldFormat& format = *position.ElementFromAutomatNumber(number);
    next_ = position.EndNumber();
    lastFormat_ = format.fieldFormat.get();
    if (value.empty()) {
        value += Standard::kNoDataMarker;
        noDataWritten_ = true;
    }
    if (!format.descriptor.empty() && value != Standard::kNoDataMarker) {
        value = std::string(format.descriptor) + std::string(Standard::kDescriptorSeparator) + value;
    }
    if (set_->columnar) value = Align(value, position, format, *set_);
    const bool isFreeText =
        (set_->freeText && (set_->specialSetNumber != 0 || format.fieldFormat->IsFreeText())) ||
        (set_->identifier == "GENTEXT" && number == 2);
    WriteValue(value, isFreeText);
    if (isFreeText && value.ends_with(':')) writer_.NewLine();  // "://" does not end a set
}

void Formatter::WriteValue(std::string_view value, bool isFreeText) {
    const int length = static_cast<int>(CountCharacters(value));
    const int end = writer_.GetColumn() + kFieldSeparatorLength + length;
    if (!wrapLines_ || end <= maxLineLength_ - kSetTerminatorLength) return writer_.WriteField(value);
    if (isFreeText) return WriteWrappedText(value);
    if (!set_->columnar) writer_.NewLine();  // in a table it would begin another row
    const std::size_t begin = writer_.out.size() - writer_.LastLine().size();
    writer_.WriteField(value);
    if (HasLongerLine(std::string_view(writer_.out).substr(begin), maxLineLength_)) lineTooLong_ = true;
}

void Formatter::WriteWrappedText(std::string_view value) {
    const int reserve = value.ends_with(':') ? 0 : kSetTerminatorLength;  // WriteField ends the line
    const std::string_view word = value.substr(0, value.find_first_of(" \n"));
    int length = kFieldSeparatorLength + static_cast<int>(CountCharacters(word));
    if (length > maxLineLength_) {
        length = kFieldSeparatorLength;  // the word has to be broken anyway
    } else if (word.size() == value.size()) {
        length += reserve;
    }
    if (writer_.GetColumn() + length > maxLineLength_) writer_.NewLine();

    writer_.WriteSeparator();
    for (std::size_t lineEnd; (lineEnd = value.find('\n')) != value.npos; value.remove_prefix(lineEnd + 1)) {
        WriteWrappedLine(value.substr(0, lineEnd), 0);
        writer_.NewLine();
    }
    WriteWrappedLine(value, reserve);
}

/// Breaks a line in front of the last word that does not fit, or else where it is full. Behind its end there
/// is room for `reserve` characters.
void Formatter::WriteWrappedLine(std::string_view line, int reserve) {
    while (true) {
        const int room = maxLineLength_ - writer_.GetColumn();
        if (FirstCharacters(line, room - reserve).size() == line.size()) return writer_.WriteText(line);
        const std::string_view head = FirstCharacters(line, room);
        const std::size_t blank = head.rfind(' ', line.find_last_not_of(' '));
        const std::size_t length = blank == head.npos ? head.size() : blank + 1;
        writer_.WriteText(line.substr(0, length));
        line.remove_prefix(length);
        writer_.NewLine();
    }
}

}  // namespace Zireru4
