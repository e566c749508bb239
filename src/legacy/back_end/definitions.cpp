/*
 * Answers questions about definitions by opening the catalogue through AnswerOf and building the
 * records inside the callback, while the catalogue is at hand. The name given to AnswerOf is that
 * of the operation the host asked for. Legal values and ranges share CodesOf and differ only in
 * the kind. The two functions for characters need no catalogue, as they work on a class definition
 * that the caller already holds.
 */
#include "legacy/catalogue/answers/definitions.h"

#include "legacy/back_end/legacy_back_end.h"
#include "legacy/back_end/with_message.h"
#include "legacy/catalogue/answers/characters.h"
#include "legacy/text/legacy_text.h"

// What classes, messages, sets and fields look like.

namespace Dunex::Engine {

namespace {

// Fetches three lists that belong together: codes, items and explanations. `kind` is passed on as
// it is, 'V' for legal values and 'R' for ranges.
Answer<LegalValues> CodesOf(const char* operation, const FieldId& field, char kind) {
    return AnswerOf(operation, field.zoroId, [&](const Legacy::Catalogue& catalogue) {
        auto [codes, items, explanations] =
            Legacy::MakeCodeLists(catalogue, field.fieldKey, field.className, kind);
        // The bindings are names for parts of a local object, which are not moved by themselves;
        // without std::move they would be copied.
        return LegalValues{std::move(codes), std::move(items), std::move(explanations)};
    });
}

}  // namespace

Answer<Owned<CLASS_DEFINITION_T>> LegacyBackEnd::GetClsDef(const std::string& className,
                                                           const std::string& catalogueId) {
    // No class name is no error: the answer has status 0 and an empty result, and no catalogue is
    // opened.
    if (className.empty()) return {0};
    return AnswerOf("mtfss_GetClsDef", catalogueId, [&](const Legacy::Catalogue& catalogue) {
        return Legacy::MakeClassDefinition(catalogue, className);
    });
}

Answer<Owned<MESSAGE_DEFINITION_T>> LegacyBackEnd::GetMsgDef(const MsgId& message) {
    return AnswerOf("mtfss_GetMsgDef", message.zoroId, [&](const Legacy::Catalogue& catalogue) {
        return Legacy::MakeMessageDefinition(catalogue, message.mtfId, message.className);
    });
}

Answer<DeepDefinition> LegacyBackEnd::GetDeepMsgDef(const MsgId& message) {
    return AnswerOf("mtfss_GetDeepMsgDef", message.zoroId, [&](const Legacy::Catalogue& catalogue) {
        // Both parts come from the same opened catalogue. Braces fix the order, so if the message
        // definition throws, the set definitions are not begun.
        return DeepDefinition{Legacy::MakeMessageDefinition(catalogue, message.mtfId, message.className),
                              Legacy::MakeSetDefinitions(catalogue, message.mtfId, message.className)};
    });
}

Answer<Owned<SET_DEFINITION_T>> LegacyBackEnd::GetSetDef(const SetId& set) {
    return AnswerOf("mtfss_GetSetDef", set.zoroId, [&](const Legacy::Catalogue& catalogue) {
        return Legacy::MakeSetDefinition(catalogue, set.setId, set.className);
    });
}

Answer<Owned<CMP_FLD_LIST_T>> LegacyBackEnd::GetCmpFldDef(const FieldId& field) {
    return AnswerOf("mtfss_GetCmpFldDef", field.zoroId, [&](const Legacy::Catalogue& catalogue) {
        return Legacy::MakeComponents(catalogue, field.fieldKey, field.className);
    });
}

Answer<LegalValues> LegacyBackEnd::GetLegalFieldValues(const FieldId& field) {
    return CodesOf("mtfss_GetLegalFieldValues", field, 'V');
}

Answer<LegalValues> LegacyBackEnd::GetRangeSpec(const FieldId& field) {
    return CodesOf("mtfss_GetRangeSpec", field, 'R');
}

Answer<OptionalText> LegacyBackEnd::LegalChars(const ClsDef* characters, const FieldId*, unsigned mask) {
    // Without a definition there is nothing to look up, which gives status 0 and no text. The
    // field is not used.
    if (!characters || !characters->definition) return {0};
    return {0, Legacy::CharsOfMask(characters->definition->characters, mask)};
}

Answer<std::string> LegacyBackEnd::GetLegalChars(const ClsDef* characters, const FieldId*, unsigned mask,
                                                 bool markers) {
    if (!characters || !characters->definition) return {0};
    // Unlike LegalChars, this hands over the whole definition and not just its characters.
    return {0, Legacy::LegalCharacters(*characters->definition, mask, markers)};
}

Shared::MessageView LegacyBackEnd::ViewOf(const MsgId& message) {
    // Given a MsgId instead of a catalogue's name, AnswerOf passes an open message, with its
    // catalogue and its stored form. The status is dropped below, so a caller learns of a failure
    // only from the view itself.
    const auto viewOf = [](const Legacy::OpenMessage& open) {
        return Legacy::ViewOf(open.catalogue, open.stored);
    };
    return AnswerOf("ViewOf", message, viewOf).result;
}

}  // namespace Dunex::Engine
