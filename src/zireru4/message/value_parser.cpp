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
using Definition::FieldFormat;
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

bool Allows(const FormatEntry& format, std::string_view value) {
    const std::string_view trimmed = Ascii::Trim(value);
    if (trimmed == Standard::kNoDataMarker) return true;
    if (format.Justification() != Justification::None) value = trimmed;
    return !value.empty() && format.Values().IsRight(value);
}

bool HasFormat(const FieldEntry& entry, std::string_view descriptor) {
    return std::any_of(entry.formats.begin(), entry.formats.end(),
                       [&](const FormatEntry& format) { return format.Descriptor() == descriptor; });
}

/// Takes off a descriptor, also a wrong one: the head of value_parser.h tells them from values.
std::string_view TakeDescriptor(const FieldEntry& entry, std::string_view& text) {
    std::string_view value = text;
    const std::string_view word = Ascii::TrimLeft(FieldFormatPosition::SplitDescriptor(value));
    if (word.empty()) return "";
    if (!HasFormat(entry, word)) {
        bool isValueRight = false;
        for (const FormatEntry& format : entry.formats) {
            if (format.Descriptor().empty() && Allows(format, text)) return "";
            isValueRight = isValueRight || Allows(format, value);
        }
        if (!isValueRight || !Ascii::IsLetter(word.front()) || word.find(' ') != word.npos) return "";
    }
    text = value;
    return word;
}

/// Whether free text is all that the field may hold. It takes every text, also one without its descriptor.
bool IsPlainText(const FieldEntry& entry, ScanMode mode) {
    return mode == ScanMode::FreeText && entry.formats.size() == 1;
}

std::string_view WithoutOwnDescriptor(const FormatEntry& format, std::string_view text) {
    std::string_view value = text;
    const std::string_view word = Ascii::TrimLeft(FieldFormatPosition::SplitDescriptor(value));
    return !word.empty() && word == format.Descriptor() ? value : text;
}

/// Null when there is a choice, or none. Takes the descriptor off the value.
const FormatEntry* FindOnlyFormat(const FieldEntry& entry, ScanMode mode, std::string_view& value) {
    if (IsPlainText(entry, mode)) return &entry.formats.front();
    const std::string_view descriptor = TakeDescriptor(entry, value);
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

constexpr std::string_view kLineEnds = "\r\n";

/// Whether line ends have only cut the value of a field that may also hold lines: none of its formats allows
/// them there, or without them it is a value of one that has no lines. Where a pattern describes that one,
/// only line ends around the value count: others may well stand between two words.
bool IsCutValue(const FieldEntry& entry, std::string_view text) {
    const auto& formats = entry.position->assignedFieldFormats;
    const auto isFreeText = [](const auto& format) { return format->fieldFormat->IsFreeText(); };
    if (text.find_first_of(kLineEnds) == text.npos || std::ranges::all_of(formats, isFreeText)) return false;

    const auto isValue = [&](std::string_view value, auto mayBe) {
        const std::string_view descriptor = TakeDescriptor(entry, value);
        return std::ranges::any_of(formats, [&](const auto& format) {
            return mayBe(*format->fieldFormat) && format->descriptor == descriptor &&
                   Allows(entry.formats[static_cast<std::size_t>(format->index)], value);
        });
    };
    const std::string_view value = Ascii::Trim(text);
    const std::string joined = JoinLines(value);
    const bool isOneLine = value.find_first_of(kLineEnds) == value.npos;
    const auto hasNoLines = [&](const FieldFormat& format) {
        const bool mayBeWords = !format.IsComposite() && format.elemental->instructive;
        return !format.KeepsLines() && (isOneLine || !mayBeWords);
    };
    const auto keepsLines = [](const FieldFormat& format) { return format.KeepsLines(); };
    const auto isAny = [](const FieldFormat&) { return true; };
    return isValue(joined, hasNoLines) ||
           (!isValue(WithLineFeeds(text), keepsLines) && isValue(joined, isAny));
}

}  // namespace

ParsedField ValueParser::Parse(const FieldEntry& entry, const FieldText& field, ScanMode mode,
                               bool isInTable) {
    std::string_view text = mode == ScanMode::Normal ? field.text : WithWholeDescriptor(entry, field.text);
    if (mode != ScanMode::Normal && IsCutValue(entry, text)) {
        mode = ScanMode::Normal;
        text = Ascii::Trim(text);
    }
    ParsedField parsed{.value = WithoutControls(text, mode != ScanMode::Normal), .location = field.location};
    ++parsed.location.column;
    if (parsed.location.length > 0) --parsed.location.length;  // together they give the last character

    if (IsPlainText(entry, mode)) parsed.value = WithoutOwnDescriptor(entry.formats.front(), parsed.value);
    if (!entry.formats.empty() && !TakeShortWay(entry, mode, isInTable, parsed)) {
        TakeFullWay(entry, field.location, mode, isInTable, parsed);
    }
    return parsed;
}

// ---- The full way

void ValueParser::TakeFullWay(const FieldEntry& entry, NodeLocation location, ScanMode mode, bool isInTable,
                              ParsedField& field) {
    const auto& formats = entry.position->assignedFieldFormats;
    // Blanks that fill a column say nothing about the format.
    const bool isFilled = isInTable && formats.front()->justification == Justification::None;
    if (isFilled) field.value = Ascii::TrimRight(field.value);
    std::string_view rest = field.value;
    // In free text a word before a colon is no descriptor, unless there are some to choose from.
    const bool isFreeText = IsPlainText(entry, mode) || (mode == ScanMode::MultiLine && formats.size() == 1 &&
                                                         formats.front()->descriptor.empty() &&
                                                         !FieldFormatPosition::SplitDescriptor(rest).empty());
    const AssignedFieldFormat& format = isFreeText ? *formats.front() : FindFormat(entry, location, field);
    field.format = static_cast<std::size_t>(format.index);

    const std::string_view value = Justify(format.justification, isInTable, field.value);
    if (value.size() != field.value.size() || HasOuterBlanks(value)) field.accepted = false;
    field.value = value;
}

/// Takes the descriptor off the value, and reports one that is wrong or missing.
const AssignedFieldFormat& ValueParser::FindFormat(const FieldEntry& entry, NodeLocation location,
                                                   ParsedField& field) {
    const Position& position = *entry.position;
    const std::string_view text = field.value;
    const std::string_view descriptor = TakeDescriptor(entry, field.value);
    if (descriptor.empty() || HasFormat(entry, descriptor)) {
        if (const auto* format = Match(position, location, descriptor, false, field)) return *format;
    }
    const AssignedFieldFormat& format = *Match(position, location, descriptor, true, field);
    const bool hasColon = text.find(Standard::kDescriptorSeparator) != text.npos;
    if (descriptor.empty() && hasColon &&
        !Allows(entry.formats[static_cast<std::size_t>(format.index)], text))
        return format;  // the value is wrong, which says enough

    const auto detail = std::make_shared<ErrorDetail>();
    detail->descriptor = descriptor;
    errors_.push_back({.code = ErrorCode::WrongDescriptor,
                       .location = location,
                       .fieldOrdinal = static_cast<std::uint32_t>(position.positionNumber),
                       .detail = detail});
    field.finding = &errors_.back();
    return format;
}

/// Null when the descriptor belongs to no format of the position.
const AssignedFieldFormat* ValueParser::Match(const Position& position, NodeLocation location,
                                              std::string_view descriptor, bool ignoreDescriptors,
                                              ParsedField& field) {
    const std::string_view written = field.value;
    const AssignedFieldFormat* format =
        position.MatchFieldText(descriptor, field.value, ignoreDescriptors, &field.accepted);
    if (!format) return nullptr;

    if (format->justification == Justification::Left && !written.starts_with(field.value)) {
        Report(ErrorCode::NotLeftJustified, location);
    }
    if (format->justification == Justification::Right && !written.ends_with(field.value)) {
        Report(ErrorCode::NotRightJustified, location);
    }
    return format;
}

/// A line end may have cut it, also in front of text that keeps its lines.
std::string_view ValueParser::WithWholeDescriptor(const FieldEntry& entry, std::string_view text) {
    const std::size_t end = std::min(text.find(Standard::kDescriptorSeparator), text.size());
    const std::string_view word = text.substr(0, end);
    if (end == text.size() || word.find_first_of(kLineEnds) == word.npos) return text;
    std::string whole = JoinLines(Ascii::Trim(word));
    const bool isDescriptor = !whole.empty() && HasFormat(entry, whole);
    return isDescriptor ? Keep(whole.append(text.substr(end))) : text;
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
