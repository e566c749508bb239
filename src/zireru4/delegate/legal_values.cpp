/*
 * Answers which values, ranges and characters a field may take. The four operations refresh the
 * stores first, then let ForEachStandard visit the standards that hold the field's message and
 * look up the field's format by its key. They differ in how they combine several standards: values
 * and character sets are added up, while an explanation or character text from a later standard
 * replaces the earlier one.
 */
#include "api/plain/ownership.h"
#include "runtime/capitalize_words.h"
#include "runtime/source_location.h"
#include "zireru4/delegate/zireru4_delegate.h"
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
    // A miss here is normal, since the key may belong to a composite field, so only the second
    // lookup reports. The result points into the standard and must not outlive it.
    if (const auto* elemental = standard.FindElementalFieldFormatByFirnFudn(key, Report::No)) {
        return &elemental->format;
    }
    const auto* composite = standard.FindCompositeFieldFormatByFirnFudn(key, Report::Yes);
    return composite ? &composite->format : nullptr;
}

TEXT_LIST_T* OneText(char* text) {
    ListBuilder<TEXT_LIST_T> list;
    list.Append().text = text;
    return list.Take();
}

/// The characters that fields of this format may hold; the no-data marker always may stand there.
std::string LegalCharactersWithMarker(const FieldFormat* format) {
    // A null format gives an empty set, which leaves the marker alone. A one-character integer
    // range is judged by its limits instead of its character set: with a range of 1 to 5, IsValid
    // can turn down 7 although it is a digit.
    const auto isLegal = [&, characters = format ? GetLegalCharacterSet(*format) : ""](char character) {
        if (character == Standard::kNoDataMarker.front()) return true;
        const ElementalFieldFormat* elemental = format ? format->elemental.get() : nullptr;
        if (elemental && elemental->kind == FieldKind::IntegerRange && elemental->maximumLength == 1) {
            return elemental->IsValid({&character, 1});
        }
        return characters.find(character) != std::string::npos;
    };

    std::string legal;
    // Tries the codes 32 to 126, so the result is in ASCII order, without repeats, control
    // characters or anything beyond ASCII.
    for (char character = ' '; character < 127; ++character) {
        if (isLegal(character)) legal += character;
    }
    return legal;
}

}  // namespace

int Zireru4Delegate::GetLegalFieldValues(const FieldId& field, int, TEXT_LIST_T*& codes, TEXT_LIST_T*& items,
                                         TEXT_LIST_T*& explanations) {
    RefreshStores();
    ListBuilder<TEXT_LIST_T> allCodes, allItems, allExplanations;
    const bool found = ForEachStandard(field, [&](const Standard& standard) {
        const auto* format = standard.FindElementalFieldFormatByFirnFudn(field.fieldKey, Report::No);
        if (!format || format->kind != FieldKind::IndividualValues) return false;
        // One node goes into each of the three lists for a value, even where a text is null, so
        // that nodes at the same position belong together.
        for (const auto& value : format->listEntry->individuals) {
            allCodes.Append().text = NewTextOrNull(value.dataCode);
            allItems.Append().text = NewTextOrNull(value.dataItem);
            allExplanations.Append().text = NewTextOrNull(value.explanation);
        }
        // Goes on to the next standard; values that two standards share are listed twice.
        return false;
    });
    if (!found) errors_.Error(Here(), "Baseline not found in GetLegalFieldValues ZoroId: " + field.zoroId);
    codes = allCodes.Take();
    items = allItems.Take();
    explanations = allExplanations.Take();
    return 0;
}

int Zireru4Delegate::GetRangeSpec(const FieldId& field, int, TEXT_LIST_T*& codes, TEXT_LIST_T*& items,
                                  TEXT_LIST_T*& explanations) {
    RefreshStores();
    std::optional<std::string> explanation;
    bool unknownField = false;
    const bool found = ForEachStandard(field, [&](const Standard& standard) {
        const FieldFormat* format = FindFieldFormat(standard, field.fieldKey);
        // The first standard without the field ends the walk and decides the answer: explanations
        // from two standards followed by a miss in a third still give kNothingFound.
        unknownField = !format;
        if (format) explanation = CapitalizeWords(format->explanation, true, false);
        return unknownField;
    });
    if (unknownField) return Status::kNothingFound;
    if (!found) errors_.Error(Here(), "Baseline not found in GetRangeSpec ZoroId: " + field.zoroId);
    if (!explanation) return 0;
    // The codes list gets one node with a null text, to keep its length equal to the other two.
    // Those get separate copies of the explanation.
    codes = OneText(nullptr);
    items = OneText(NewText(*explanation));
    explanations = OneText(NewText(*explanation));
    return 0;
}

int Zireru4Delegate::LegalChars(const ClsDef*, const FieldId* field, unsigned, OptionalText& text, int&) {
    RefreshStores();
    if (!field) return Status::kNothingFound;
    bool unknownField = false;
    ForEachStandard(*field, [&](const Standard& standard) {
        const FieldFormat* format = FindFieldFormat(standard, field->fieldKey);
        unknownField = !format;
        if (format) text = Zireru4LegalChars(*format);
        return unknownField;
    });
    // When no standard holds the message the visitor does not run, so the answer is 0 and the text
    // stays as the caller passed it.
    return unknownField ? 1 : 0;
}

int Zireru4Delegate::GetLegalChars(const ClsDef*, const FieldId* field, unsigned, bool, std::string& text) {
    RefreshStores();
    text.clear();
    if (!field) return 0;
    ForEachStandard(*field, [&](const Standard& standard) {
        // An unknown field still adds the marker. With two standards the second set follows the
        // first, so characters may repeat.
        text += LegalCharactersWithMarker(FindFieldFormat(standard, field->fieldKey));
        return false;
    });
    return 0;
}

}  // namespace Dunex::Engine
