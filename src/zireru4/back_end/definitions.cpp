#include "zireru4/convert/definitions.h"
#include "api/plain/class_type.h"
#include "runtime/report.h"
#include "runtime/text_codec.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/convert/message_view.h"

// What a message, a set or a field looks like.

namespace Dunex::Engine {

using namespace Zireru4;
using Definition::Report;
using Definition::Standard;

namespace {

void FillMarkers(CLASS_DEFINITION_T& definition) {
    definition.field_marker = Standard::kFieldSeparator.front();
    definition.no_data_marker = Standard::kNoDataMarker.front();
    definition.descriptor_marker = Standard::kDescriptorSeparator.front();
    CopyText(definition.end_of_set_marker, Standard::kSetTerminator);
    definition.max_line_length = Standard::kMaximumLineLength;
}

void FillSpecialSets(CLASS_DEFINITION_T& definition) {
    CopyText(definition.set_info_set, "AMPN");
    CopyText(definition.group_info_set, "NARR");
    CopyText(definition.message_info_set, "RMKS");
    CopyText(definition.set_info_class, "_adatp3");
    CopyText(definition.group_info_class, "_adatp3");
    CopyText(definition.message_info_class, "_adatp3");
}

/// Every character belongs to every class: the fields of a standard say for themselves what they allow.
void FillCharacters(CLASS_CHARACTERS_T& characters) {
    for (std::uint32_t& mask : characters.masks) mask = ~0u;
    for (std::uint32_t& word : characters.unused) word = ~0u;
}

}  // namespace

Answer<Owned<CLASS_DEFINITION_T>> Zireru4BackEnd::GetClsDef(const std::string&, const std::string&) {
    Owned<CLASS_DEFINITION_T> definition(NewZeroed<CLASS_DEFINITION_T>());
    FillMarkers(*definition);
    CopyText(definition->first_elemental_field, "0001");
    CopyText(definition->last_elemental_field, "1999");
    CopyText(definition->first_composite_field, "2000");
    CopyText(definition->last_composite_field, "2999");
    FillSpecialSets(*definition);
    FillCharacters(definition->characters);
    definition->class_type = kAdatp3;
    return {0, std::move(definition)};
}

Answer<Owned<SET_DEFINITION_T>> Zireru4BackEnd::GetSetDef(const SetId& set) {
    const Definition::MessageFormat* const message = LocateMessageFormat(set, Report::No);
    if (const auto* format = message ? FindSet(*message, set.setId) : nullptr)
        return {0, CreateSetDefinition(*format, nullptr, message->standard->title)};
    ReportError(Here(), "Set not found in GetSetDef, Identifier: " + set.setId);
    return {};
}

Answer<Owned<CMP_FLD_LIST_T>> Zireru4BackEnd::GetCmpFldDef(const FieldId& field) {
    const Standard* standard = StandardOf(field);
    const auto* format =
        standard ? standard->Find(Definition::kCompositeByKey, field.fieldKey, Report::Yes) : nullptr;
    if (format) return {0, CreateCmpFldList(*format, field.className)};
    ReportError(Here(), "Field not found in GetCmpFldDef, FfirnFudn: " + field.fieldKey);
    return {};
}

Answer<Owned<MESSAGE_DEFINITION_T>> Zireru4BackEnd::GetMsgDef(const MsgId& message) {
    const Definition::MessageFormat* format = LocateMessageFormat(message);
    if (!format) return {};
    return {0, CreateMessageDefinition(*format)};
}

Answer<DeepDefinition> Zireru4BackEnd::GetDeepMsgDef(const MsgId& message) {
    const Definition::MessageFormat* format = LocateMessageFormat(message);
    if (!format) return {};
    return {0, {CreateMessageDefinition(*format), CreateSetDefinitionList(*format)}};
}

Shared::MessageView Zireru4BackEnd::ViewOf(const MsgId& message) {
    OpenStoresIfNone();
    const Definition::MessageFormat* const format = LocateMessageFormat(message);
    return format ? MessageFormatView::Of(*format).View() : Shared::MessageView();
}

}  // namespace Dunex::Engine
