#include "legacy/message/fields/content.h"

#include <algorithm>

#include "api/plain/error_codes.h"
#include "legacy/catalogue/answers/value_check.h"
#include "legacy/catalogue/files/catalogue.h"
#include "legacy/message/fields/composite_value.h"
#include "legacy/message/fields/template_value.h"
#include "legacy/text/legacy_text.h"
#include "runtime/ascii.h"
#include "runtime/characters.h"

namespace Legacy {

namespace {

/// The marker counts although its first half is the field marker in front of the value.
std::size_t FindEndOfSet(const Model::Class& messageClass, std::string_view value) {
    const std::string_view marker = messageClass.endOfSetMarker;
    if (marker.empty()) return std::string_view::npos;
    const bool beginsWithHalf = marker.size() > 1 && marker.front() == messageClass.fieldMarker &&
                                value.starts_with(marker.substr(1));
    return beginsWithHalf ? 0 : value.find(marker);
}

void ReportCharacter(ContentFit& fit, const WrongPlace& place) {
    fit.code = ErrorCode::IllegalCombination;
    fit.line = place.line;
    fit.column = place.column;
    fit.length = 1;
}

ContentFit FitValue(const ValueRules& rules, const SetGrammar& set, int entry, std::string_view value) {
    ContentFit fit;
    fit.length = static_cast<int>(value.size());
    const Shared::FieldAlternative& definition = set.Entry(entry);
    const char noData = rules.messageClass.noDataMarker;
    const bool isNoData = noData ? IsOnly(noData, value) : value.empty();
    if (isNoData) {
        const bool isMarkerOfField =
            !definition.noDataMarker.empty() && !value.empty() && !LeavesGap(set.Definition(), definition);
        if (set.Occurrence(entry) == 'R' || isMarkerOfField)
            fit.code = ErrorCode::IllegalValue;
        else if (set.Occurrence(entry) == 'M' && value.empty())
            fit.code = ErrorCode::EmptyField;
        return fit;
    }
    const Model::Class& fieldClass = ClassOfField(rules, definition.className);
    if (IsFreeTextField(definition.kind)) {
        const auto wrong =
            FindWrongCharacter(rules, fieldClass, value, definition.characterMask, definition.kind);
        if (wrong) ReportCharacter(fit, *wrong);
        return fit;
    }
    const int length = static_cast<int>(CountCharacters(value));
    if (length < definition.minimumLength)
        fit.code = ErrorCode::FieldTooShort;
    else if (length > definition.maximumLength)
        fit.code = ErrorCode::FieldTooLong;
    const Model::Field* const field = set.FieldOf(entry);
    if (fit.code != ErrorCode::None || !field) return fit;

    if (definition.kind == 'E') {
        const auto wrong = FindWrongCharacter(rules, fieldClass, value, definition.characterMask, 'E');
        if (wrong)
            ReportCharacter(fit, *wrong);
        else
            fit.code = CheckLegalValue(rules.catalogue, *field, fieldClass, value).code;
    } else if (definition.IsComposite()) {
        CompositeParts cut = CutComposite(rules, *field, value, true);
        fit.code = cut.code;
        if (cut.code == ErrorCode::None) fit.components = std::move(cut.parts);
    } else if (definition.HasTemplate()) {
        TemplateParts cut = CutTemplate(rules, *field, value);
        if (!cut.errors.empty()) fit.code = ErrorCode::IllegalValue;
        fit.components = std::move(cut.parts);
    }
    return fit;
}

}  // namespace

const Model::Class& ClassOfField(const ValueRules& rules, std::string_view className) {
    if (className.empty() || className == std::string_view(rules.messageClass.name))
        return rules.messageClass;
    const Model::Class* const found = rules.catalogue.Root().classes.Find(className);
    return found ? *found : rules.messageClass;
}

std::optional<WrongPlace> FindWrongCharacter(const ValueRules& rules, const Model::Class& fieldClass,
                                             std::string_view value, std::uint32_t mask, char kind) {
    const Model::Class& markers = rules.messageClass;
    if (const auto illegal = FindIllegalCharacter(value, fieldClass, mask, kind, markers.fieldMarker,
                                                  markers.descriptorMarker))
        return illegal;
    const std::size_t end = FindEndOfSet(markers, value);
    if (end == std::string_view::npos) return std::nullopt;
    const std::string_view before = value.substr(0, end);
    const std::size_t lineBegin = before.rfind('\n') + 1;  // 0 without a line feed
    return WrongPlace{static_cast<int>(std::ranges::count(before, '\n')), static_cast<int>(end - lineBegin)};
}

ContentFit FitToEntry(const ValueRules& rules, const SetGrammar& set, int entry, std::string_view value,
                      std::string_view descriptor) {
    if (set.Definition().sfi == kUnrecognisedSetName) {
        ContentFit anything;
        anything.length = static_cast<int>(value.size());
        return anything;
    }
    const bool isColumn = set.Definition().IsColumnar();
    const std::string_view stripped = Ascii::Trim(value);
    ContentFit fit = FitValue(rules, set, entry, isColumn ? stripped : value);
    if (isColumn && !stripped.empty()) fit.column += static_cast<int>(stripped.data() - value.data());
    const Shared::FieldAlternative& definition = set.Entry(entry);
    const bool hasValue = !stripped.empty() && !IsOnly(rules.messageClass.noDataMarker, stripped);
    if (hasValue) {
        const bool hasRightDescriptor = Ascii::Trim(descriptor) == definition.descriptor;
        if (fit.code != ErrorCode::None)
            fit.bonus = hasRightDescriptor ? 30 : 0;
        else if (!hasRightDescriptor)
            fit.code = ErrorCode::WrongDescriptor;
    }
    if (isColumn && fit.code == ErrorCode::None && !stripped.empty()) {
        const char side = definition.justification;  // others leave it open
        if (side == 'L' && Ascii::IsSpace(value.front())) fit.code = ErrorCode::NotLeftJustified;
        if (side == 'R' && Ascii::IsSpace(value.back())) fit.code = ErrorCode::NotRightJustified;
    }
    return fit;
}

}  // namespace Legacy
