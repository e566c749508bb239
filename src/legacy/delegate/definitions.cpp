#include "legacy/catalogue/answers/definitions.h"

#include "legacy/catalogue/answers/characters.h"
#include "legacy/catalogue/files/frame.h"
#include "legacy/delegate/legacy_delegate.h"
#include "legacy/text/character_classes.h"

// What classes, messages, sets and fields look like.

namespace Dunex::Engine {

using Legacy::WithCatalogue;

Answer<Owned<CLASS_DEFINITION_T>> LegacyDelegate::GetClsDef(const std::string& className,
                                                            const std::string& catalogueId) {
    Answer<Owned<CLASS_DEFINITION_T>> answer{0};
    if (className.empty()) return answer;
    answer.status = WithCatalogue("mtfss_GetClsDef", catalogueId, [&](const Legacy::Catalogue& catalogue) {
        return Legacy::MakeClassDefinition(catalogue, className, answer.result);
    });
    return answer;
}

Answer<Owned<MESSAGE_DEFINITION_T>> LegacyDelegate::GetMsgDef(const MsgId& message) {
    Answer<Owned<MESSAGE_DEFINITION_T>> answer;
    answer.status = WithCatalogue("mtfss_GetMsgDef", message.zoroId, [&](const Legacy::Catalogue& catalogue) {
        return Legacy::MakeMessageDefinition(catalogue, message.mtfId, message.className, answer.result);
    });
    return answer;
}

Answer<DeepDefinition> LegacyDelegate::GetDeepMsgDef(const MsgId& message) {
    Answer<DeepDefinition> answer;
    auto& [definition, sets] = answer.result;
    answer.status =
        WithCatalogue("mtfss_GetDeepMsgDef", message.zoroId, [&](const Legacy::Catalogue& catalogue) {
            const int status =
                Legacy::MakeMessageDefinition(catalogue, message.mtfId, message.className, definition);
            return status != 0
                       ? status
                       : Legacy::MakeSetDefinitions(catalogue, message.mtfId, message.className, sets);
        });
    return answer;
}

Answer<Owned<SET_DEFINITION_T>> LegacyDelegate::GetSetDef(const SetId& set) {
    Answer<Owned<SET_DEFINITION_T>> answer;
    answer.status = WithCatalogue("mtfss_GetSetDef", set.zoroId, [&](const Legacy::Catalogue& catalogue) {
        return Legacy::MakeSetDefinition(catalogue, set.setId, set.className, answer.result);
    });
    return answer;
}

Answer<Owned<CMP_FLD_LIST_T>> LegacyDelegate::GetCmpFldDef(const FieldId& field) {
    Answer<Owned<CMP_FLD_LIST_T>> answer;
    answer.status =
        WithCatalogue("mtfss_GetCmpFldDef", field.zoroId, [&](const Legacy::Catalogue& catalogue) {
            return Legacy::MakeComponents(catalogue, field.fieldKey, field.className, answer.result);
        });
    return answer;
}

Answer<LegalValues> LegacyDelegate::GetLegalFieldValues(const FieldId& field) {
    Answer<LegalValues> answer;
    auto& [codes, items, explanations] = answer.result;
    answer.status =
        WithCatalogue("mtfss_GetLegalFieldValues", field.zoroId, [&](const Legacy::Catalogue& catalogue) {
            return Legacy::MakeLegalValues(catalogue, field.fieldKey, field.className, codes, items,
                                           explanations);
        });
    return answer;
}

Answer<LegalValues> LegacyDelegate::GetRangeSpec(const FieldId& field) {
    Answer<LegalValues> answer;
    auto& [codes, items, explanations] = answer.result;
    answer.status =
        WithCatalogue("mtfss_GetRangeSpec", field.zoroId, [&](const Legacy::Catalogue& catalogue) {
            return Legacy::MakeRanges(catalogue, field.fieldKey, field.className, codes, items, explanations);
        });
    return answer;
}

Answer<OptionalText> LegacyDelegate::LegalChars(const ClsDef* characters, const FieldId*, unsigned mask) {
    if (!characters || !characters->definition) return {0};
    return {0, CharsOfMask(characters->definition->characters, mask)};
}

Answer<std::string> LegacyDelegate::GetLegalChars(const ClsDef* characters, const FieldId*, unsigned mask,
                                                  bool markers) {
    if (!characters || !characters->definition) return {0};
    return {0, Legacy::LegalCharacters(*characters->definition, mask, markers)};
}

}  // namespace Dunex::Engine
