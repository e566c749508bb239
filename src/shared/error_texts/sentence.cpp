#include "shared/error_texts/sentence.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <new>

#include "api/plain/error_codes.h"
#include "runtime/ascii.h"
#include "runtime/c_memory.h"
#include "runtime/capitalize_words.h"
#include "runtime/positional_format.h"
#include "runtime/text_codec.h"

namespace Shared {

namespace {

using Name = char[100];

std::string_view TextOfName(const Name& name) {
    return {name, strnlen(name, sizeof(Name) - 1)};
}

/// Names that fill their member are padded with blanks.
void Tidy(Name& name, bool keepCase) {
    std::string text(TextOfName(name));
    if (text.size() == sizeof(Name) - 1 && text.back() == ' ') text = Ascii::TrimRight(text);
    CopyText(name, keepCase ? text : TitleCase(text));
}

/// Puts a name or number in the place of a placeholder, if the host has left it in the text. A line without a
/// set has no name, and its sentence no gap: "The section is not terminated".
std::string FillName(std::string text, std::string_view placeholder, std::string_view name) {
    const std::size_t place = text.find(placeholder);
    if (place == std::string::npos) return text;
    text.replace(place, placeholder.size(), name);
    if (name.empty() && text.compare(place, 1, " ") == 0) text.erase(place, 1);
    return text;
}

/// Where it is: "Exer section", "Order section group" or "form".
std::string DescribePlace(const MSG_ERRORCODE_LIST_T& error, const std::string& segment,
                          const std::string& set, const ErrorTexts& texts, TextForm form) {
    const auto code = static_cast<ErrorCode>(error.code);
    // Standards do not number a field that stands at the wrong side of its column.
    const bool isInColumn = code == ErrorCode::NotLeftJustified || code == ErrorCode::NotRightJustified;
    const bool isInField = error.field_number || error.component_number || isInColumn;
    if (isInField) return FillName(texts.Text(TextRow::SetContext, form), "%s", set);
    // Outside of segments some errors have the number of a set here, but no name.
    const bool isInSegment = error.segment && !segment.empty();
    return isInSegment ? FillName(texts.Text(TextRow::SegmentContext, form), "%s", segment)
                       : texts.Text(TextRow::MessageContext, form);
}

/// Empty when no rule is broken.
std::string DescribeCondition(const MSG_ERRORCODE_LIST_T& error, const RuleWording& wording,
                              const RuleWriter& describeRule) {
    const auto code = static_cast<ErrorCode>(error.code);
    const std::string condition(TextOf(error.condition));
    if (code == ErrorCode::BrokenRule) return describeRule(condition, wording);
    const bool isAcnRule = code == ErrorCode::BrokenAcnRule || code == ErrorCode::UndecidedAcnRule;
    return isAcnRule ? condition : "";
}

/// Gives a host what it puts in the place of {1} to {4}.
void CopyValues(const std::array<std::string_view, 4>& values, char**& copies) {
    copies = static_cast<char**>(std::calloc(values.size(), sizeof(char*)));
    if (!copies) throw std::bad_alloc();
    std::ranges::transform(values, copies, NewText);
}

}  // namespace

std::optional<std::string> DescribeError(MSG_ERRORCODE_LIST_T& error, const MESSAGE_DEFINITION_T* definition,
                                         const ErrorTexts& texts, const SentenceOptions& options,
                                         const RuleWriter& describeRule) {
    if (error.code < 1 || error.code > static_cast<int>(TextRow::Count)) return std::nullopt;

    // Of a line that is no known set only its text says which one is meant. An earlier call may have changed
    // case.
    const bool hasElement = error.element_name[0] != '\0';
    const bool isUnknownLine = hasElement && Ascii::EqualIgnoringCase(TextOfName(error.set_name), "UNRECOG");
    const TextForm form = options.longText || isUnknownLine ? TextForm::Long : TextForm::Short;
    const bool elementNames = options.useElementName || isUnknownLine;
    for (Name* name : {&error.segment_name, &error.set_name, &error.element_name})
        Tidy(*name, options.keepCase);

    const std::string segment(TextOfName(error.segment_name));
    const std::string set(TextOfName(elementNames && hasElement ? error.element_name : error.set_name));
    const std::string field = error.field_number ? std::to_string(error.field_number) : "";
    const std::string place = DescribePlace(error, segment, set, texts, form);
    const std::string component =
        error.component_number > 0 ? " in component " + std::to_string(error.component_number) : "";

    const std::string condition =
        DescribeCondition(error, {texts, form, definition, elementNames, options.keepCase}, describeRule);

    const bool named = !options.placeholders;
    std::string text = texts.Text(static_cast<TextRow>(error.code - 1), form);
    if (named && set.empty()) text = FillName(std::move(text), "%2$s", set);
    if (named && field.empty()) text = FillName(std::move(text), "%3$s", field);
    const std::string sentence =
        FormatPositional(text, named ? segment : "{1}", named ? set : "{2}", named ? field : "{3}", component,
                         condition, named ? place : "{4}", error.detail, error.min_length, error.max_length,
                         error.lower_bound, error.upper_bound, error.invalid_characters);
    if (options.placeholders && options.values) CopyValues({segment, set, field, place}, *options.values);
    return sentence;
}

}  // namespace Shared
