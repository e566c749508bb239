#include <utility>

#include "api/plain/error_codes.h"
#include "api/plain/ownership.h"
#include "api/plain/status.h"
#include "runtime/report.h"
#include "zireru4/back_end/zireru4_back_end.h"
#include "zireru4/convert/errors.h"
#include "zireru4/message/validator.h"

// One field of a message, alone.

namespace Dunex::Engine {

using namespace Zireru4;
using Definition::ElementalFieldFormat;
using Definition::MessageFormat;
using Definition::Report;
using Definition::Standard;

namespace {

void CheckValue(const ElementalFieldFormat& format, std::string_view value, int setNumber, int component,
                ValidationErrors& findings) {
    std::string illegalCharacters;
    const ErrorCode result = format.Validate(value, &illegalCharacters);
    if (result == ErrorCode::None) return;

    ValidationError& finding = findings.emplace_back();
    finding.code = result;
    finding.automatNumber = static_cast<std::uint32_t>(setNumber);
    finding.componentNumber = static_cast<std::uint32_t>(component);
    finding.detail = DescribeLimits(format, std::move(illegalCharacters));
}

}  // namespace

Answer<BackEnd::Errors> Zireru4BackEnd::ValidateField(const MsgId* message, const MtfNode* node,
                                                      bool checkEmpty) {
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format || !node || !node->parent) return {Status::kNoDefinition};

    ValidationErrors findings;
    Validator(*format, checkEmpty).ValidateField(node, findings);
    return {0, CreateMsgErrorcodeList(*format, findings, true, false)};
}

Answer<BackEnd::Errors> Zireru4BackEnd::ValidateElmField(const MsgId* message, const FieldId* field,
                                                         int setNumber, int component, const char* value,
                                                         char) {
    if (!field) return {Status::kNoDefinition};
    const Standard* standard = StandardOf(*field);
    if (!standard) {
        ReportError(Here(), "Baseline not found in ValidateElmField, Classname: " + field->className);
        return {Status::kNoDefinition};
    }
    const auto* elemental = standard->Find(Definition::kElementalByKey, field->fieldKey, Report::Yes);
    if (!elemental) return {Status::kNoDefinition};

    ValidationErrors findings;
    CheckValue(*elemental, TextOf(value), setNumber, component, findings);
    const MessageFormat* format = LocateMessageFormat(message);
    if (!format) return {Status::kNoDefinition};
    return {0, CreateMsgErrorcodeList(*format, findings, true, false)};
}

Answer<Owned<MTFSS_SPLITFIELD_A_T>> Zireru4BackEnd::SplitField(const FieldId* field, const char* value) {
    if (!value) return {0};
    if (!field) return {};
    const Standard* standard = StandardOf(*field);
    if (!standard) {
        ReportError(Here(), "Baseline not found in SplitField, Classname: " + field->className);
        return {};
    }
    const auto* composite = standard->Find(Definition::kCompositeByKey, field->fieldKey, Report::Yes);
    if (!composite) return {};

    Owned<MTFSS_SPLITFIELD_A_T> result(NewZeroed<MTFSS_SPLITFIELD_A_T>());
    ListBuilder<STRING_LIST_T> texts;
    for (const std::string& part : composite->SplitAnyValue(value)) texts.Append().text = NewText(part);
    result->count = static_cast<int>(composite->elements.size());
    result->parts = texts.Take();
    return {0, std::move(result)};
}

}  // namespace Dunex::Engine
