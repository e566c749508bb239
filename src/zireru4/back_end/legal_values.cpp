#include <algorithm>

#include "api/plain/ownership.h"
#include "runtime/capitalize_words.h"
#include "runtime/report.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/message/processing.h"

// What a field may hold.

namespace Dunex::Engine {

using namespace Zireru4;
using Definition::ElementalFieldFormat;
using Definition::FieldFormat;
using Definition::FieldKind;
using Definition::Report;
using Definition::Standard;

namespace {

/// The elemental or composite format of the key; a miss is logged.
const FieldFormat* FindFieldFormat(const Standard& standard, const std::string& key) {
    if (const auto* elemental = standard.Find(Definition::kElementalByKey, key, Report::No)) {
        return &elemental->format;
    }
    const auto* composite = standard.Find(Definition::kCompositeByKey, key, Report::Yes);
    return composite ? &composite->format : nullptr;
}

Owned<TEXT_LIST_T> TakeList(ListBuilder<TEXT_LIST_T>& texts) {
    return Owned<TEXT_LIST_T>(texts.Take());
}

Owned<TEXT_LIST_T> OneText(char* text) {
    ListBuilder<TEXT_LIST_T> list;
    list.Append().text = text;
    return TakeList(list);
}

/// The characters that fields of this format may hold; the no-data marker always may stand there.
std::string LegalCharactersWithMarker(const FieldFormat* format) {
    const std::string characters = format ? GetLegalCharacterSet(*format) : "";
    const auto isLegal = [&](char character) {
        if (character == Standard::kNoDataMarker.front()) return true;
        const ElementalFieldFormat* elemental = format ? format->elemental.get() : nullptr;
        if (elemental && elemental->kind == FieldKind::IntegerRange && elemental->maximumLength == 1) {
            return elemental->IsValid({&character, 1});
        }
        return characters.find(character) != std::string::npos;
    };

    std::string legal;
    for (char character = ' '; character < 127; ++character) {
        if (isLegal(character)) legal += character;
    }
    const auto isBeyondAscii = [](char byte) { return static_cast<unsigned char>(byte) > 127; };
    return legal.append(std::ranges::find_if(characters, isBeyondAscii), characters.end());
}

}  // namespace

Answer<LegalValues> Zireru4BackEnd::GetLegalFieldValues(const FieldId& field) {
    const Standard* standard = StandardOf(field);
    if (!standard) {
        ReportError(Here(), "Baseline not found in GetLegalFieldValues ZoroId: " + field.zoroId);
        return {0};
    }
    const auto* format = standard->Find(Definition::kElementalByKey, field.fieldKey, Report::No);
    if (!format || format->kind != FieldKind::IndividualValues) return {0};

    ListBuilder<TEXT_LIST_T> codes, items, explanations;
    for (const auto& value : format->listEntry->individuals) {
        codes.Append().text = NewTextOrNull(value.dataCode);
        items.Append().text = NewTextOrNull(value.dataItem);
        explanations.Append().text = NewTextOrNull(value.explanation);
    }
    return {0, {TakeList(codes), TakeList(items), TakeList(explanations)}};
}

Answer<LegalValues> Zireru4BackEnd::GetRangeSpec(const FieldId& field) {
    const Standard* standard = StandardOf(field);
    if (!standard) {
        ReportError(Here(), "Baseline not found in GetRangeSpec ZoroId: " + field.zoroId);
        return {0};
    }
    const FieldFormat* format = FindFieldFormat(*standard, field.fieldKey);
    if (!format) return {};
    const std::string explanation = SentenceCase(format->explanation);
    return {0, {OneText(nullptr), OneText(NewText(explanation)), OneText(NewText(explanation))}};
}

Answer<OptionalText> Zireru4BackEnd::LegalChars(const ClsDef*, const FieldId* field, unsigned) {
    if (!field) return {};
    const Standard* standard = StandardOf(*field);
    if (!standard) return {0};
    const FieldFormat* format = FindFieldFormat(*standard, field->fieldKey);
    if (!format) return {};
    return {0, DescribeLegalCharacters(*format)};
}

Answer<std::string> Zireru4BackEnd::GetLegalChars(const ClsDef*, const FieldId* field, unsigned, bool) {
    const Standard* standard = field ? StandardOf(*field) : nullptr;
    if (!standard) return {0};
    return {0, LegalCharactersWithMarker(FindFieldFormat(*standard, field->fieldKey))};
}

}  // namespace Dunex::Engine
