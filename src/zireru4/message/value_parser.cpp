#include "zireru4/message/value_parser.h"

#include <algorithm>
#include <memory>
#include <string>
#include <utility>

#include <boost/algorithm/string/replace.hpp>

#include "api/plain/error_codes.h"
#include "runtime/ascii.h"
#include "runtime/join_lines.h"
#include "zireru4/store/definition/standard.h"

namespace Zireru4 {
namespace {

using Definition::AssignedFieldFormat;
using Definition::FieldFormatPosition;
using Definition::Justification;
using Definition::Standard;

/// The value without the blanks that fill its place.
std::string_view Justify(Justification justification, bool isInTable, std::string_view value) {
    if (justification == Justification::Right) return Ascii::TrimLeft(value);
    return justification == Justification::Left || isInTable ? Ascii::TrimRight(value) : value;
}

bool HasOuterBlanks(std::string_view value) {
    return !value.empty() && (Ascii::IsSpace(value.front()) || Ascii::IsSpace(value.back()));
}

/// Null when there is a choice, or none. Takes the descriptor off the value.
const FormatEntry* FindOnlyFormat(const FieldEntry& entry, ScanMode mode, std::string_view& value) {
    if (mode == ScanMode::FreeText) return &entry.formats.front();
    const std::string_view descriptor = FieldFormatPosition::SplitDescriptor(value);
    if (Ascii::Trim(value) == Standard::kNoDataMarker) {
        return descriptor.empty() ? &entry.formats[entry.withoutData] : nullptr;
    }
    const FormatEntry* only = nullptr;
    for (const FormatEntry& format : entry.formats) {
        if (format.Descriptor() != descriptor) continue;
        if (only) return nullptr;
        only = &format;
    }
    return only;
}

/// False, and nothing is changed, for a value that has to go the full way.
bool TakeShortWay(const FieldEntry& entry, ScanMode mode, bool isInTable, ParsedField& field) {
    std::string_view value = field.value;
    const FormatEntry* const format = FindOnlyFormat(entry, mode, value);
    if (!format) return false;
    value = Justify(format->Justification(), isInTable, value);
    if (value.empty() || HasOuterBlanks(value) || !format->Values().IsRight(value)) return false;

    field.value = value;
    field.format = static_cast<std::size_t>(format - entry.formats.data());
    field.accepted = true;
    return true;
}

/// All kinds of line ends become line feeds.
std::string WithLineFeeds(std::string_view text) {
    std::string result;
    for (; !text.empty(); text.remove_prefix(1)) {
        const bool isReturn = text.front() == '\r';
        if (!isReturn) {
            result += text.front();
        } else if (!text.starts_with("\r\n") && !text.starts_with("\r\r\n")) {
            result += '\n';
        }
    }
    return result;
}

}  // namespace

ParsedField ValueParser::Parse(const FieldEntry& entry, const FieldText& field, ScanMode mode,
                               bool isInTable) {
    ParsedField parsed{.value = WithoutControls(field.text, mode != ScanMode::Normal),
                       .location = field.location};
    ++parsed.location.column;
    if (parsed.location.length > 0) --parsed.location.length;  // together they give the last character

    if (!entry.formats.empty() && !TakeShortWay(entry, mode, isInTable, parsed)) {
        TakeFullWay(*entry.position, field.location, mode, isInTable, parsed);
    }
    return parsed;
}

// ---- The full way

void ValueParser::TakeFullWay(const Position& position, NodeLocation location, ScanMode mode, bool isInTable,
                              ParsedField& field) {
    const auto& formats = position.assignedFieldFormats;
    // Blanks that fill a column say nothing about the format.
    const bool isFilled = isInTable && formats.front()->justification == Justification::None;
    if (isFilled) field.value = Ascii::TrimRight(field.value);
    const std::string_view text = field.value;
    // In free text a word before a colon is no descriptor, unless there are some to choose from.
    std::string_view rest = text;
    const bool isFreeText =
        mode == ScanMode::FreeText ||
        (mode == ScanMode::MultiLine && formats.size() == 1 && formats.front()->descriptor.empty() &&
         !FieldFormatPosition::SplitDescriptor(rest).empty());
    const AssignedFieldFormat* format =
        isFreeText ? formats.front().get() : Match(position, location, false, field);
    const bool hasWrongDescriptor = !format;
    if (hasWrongDescriptor) {
        field.value = text;
        format = Match(position, location, true, field);
    }
    field.format = static_cast<std::size_t>(format->index);

    const std::string_view value = Justify(format->justification, isInTable, field.value);
    if (value.size() != field.value.size() || HasOuterBlanks(value)) field.accepted = false;
    field.value = value;
    if (hasWrongDescriptor) CheckDescriptor(position, text, location, field);
}

/// Null when the descriptor belongs to no format of the position.
const AssignedFieldFormat* ValueParser::Match(const Position& position, NodeLocation location,
                                              bool ignoreDescriptors, ParsedField& field) {
    std::string_view written = field.value;
    const AssignedFieldFormat* format =
        position.MatchFieldText(field.value, ignoreDescriptors, &field.accepted);
    if (!format) return nullptr;

    FieldFormatPosition::SplitDescriptor(written);
    if (format->justification == Justification::Left && !written.starts_with(field.value)) {
        Report(ErrorCode::NotLeftJustified, location);
    }
    if (format->justification == Justification::Right && !written.ends_with(field.value)) {
        Report(ErrorCode::NotRightJustified, location);
    }
    return format;
}

/// For a value that has been read without regard to its descriptor.
void ValueParser::CheckDescriptor(const Position& position, std::string_view text, NodeLocation location,
                                  ParsedField& field) {
    std::string descriptor(FieldFormatPosition::SplitDescriptor(text));
    if (descriptor.find(' ') != descriptor.npos) {
        // Several words are no descriptor, but a part of the value.
        field.value = Keep(descriptor.append(Standard::kDescriptorSeparator).append(field.value));
        field.accepted = false;
        return;
    }
    const auto detail = std::make_shared<ErrorDetail>();
    detail->descriptor = descriptor;
    errors_.push_back({.code = ErrorCode::WrongDescriptor,
                       .location = location,
                       .fieldOrdinal = static_cast<std::uint32_t>(position.positionNumber),
                       .detail = detail});
    field.finding = &errors_.back();
}

std::string_view ValueParser::WithoutControls(std::string_view text, bool keepsLines) {
    constexpr std::string_view kReplacement = "\xEF\xBF\xBD";  // U+FFFD: no format allows it
    const auto isControl = [](char c) { return static_cast<unsigned char>(c) < ' '; };
    if (std::none_of(text.begin(), text.end(), isControl)) return text;
    if (keepsLines && text.find_first_of(std::string_view("\r\0", 2)) == text.npos) return text;

    std::string result = keepsLines ? WithLineFeeds(text) : JoinLines(text);
    boost::replace_all(result, std::string_view("\0", 1), kReplacement);
    return Keep(std::move(result));
}

}  // namespace Zireru4
