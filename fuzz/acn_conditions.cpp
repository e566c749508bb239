#include <cstdint>
#include <string>

#include "fuzz/require.h"
#include "legacy/rules/acn/context.h"
#include "legacy/rules/acn/parser.h"
#include "legacy/rules/fixture.h"
#include "runtime/log.h"

using namespace Legacy;

namespace {

FieldFacts FactsOf(const Shared::FieldAlternative& field) {
    return {.acnType = "SIF"[field.position % 3], .noDataMarker = '-'};
}

/// What a rule says of a message: its status, then the value.
std::string Judge(const ACNRule& rule, const TestDefinition& definition, const TestMessage& message) {
    WorkLimit work;
    ACNContext context(definition.index, message.Tree(), FactsOf, work);
    std::optional<ACNValue> value;
    try {
        const int status = rule.Validate(context, {}, value);
        if (!value) return std::to_string(status);
    } catch (const TakesTooLong&) {
        return "too long";
    }
    if (value->type() == ACNValueType::Boolean) return value->Is(true) ? "true" : "false";
    const ACNValue text = value->Convert(ACNValueType::Symbol);
    return text.IsInvalid() ? "undetermined" : "value " + text.Text();
}

}  // namespace

/// Any text may stand in a legacy catalogue as an ACN condition. These judge a small message, and the same
/// one with a set at its end.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const TestDefinition definition("MSGID/M SHIP/O/O/OO/O {HOLD/M BOX+/(O/O)}+ RMKS/O");
    static const std::string text =
        "MSGID/A//SHIP/12/-/1.5~2/X//{HOLD/1//BOX/5/A/6/B/7//BOX/8//}{HOLD/2//BOX/9/UNK//}";
    static const TestMessage message(definition, text), longer(definition, text + "RMKS/Z//");

    Log_Suspend();
    const std::string conditions(reinterpret_cast<const char*>(data), size);
    const bool namesRemarks = conditions.find('7') != std::string::npos;  // their row
    for (const ACNRule& rule : BuildACNRuleTree(conditions, "M").rules) {
        const std::string verdict = Judge(rule, definition, message);
        Require(namesRemarks || Judge(rule, definition, longer) == verdict,
                "A set that is not named counts: " + rule.Text());
    }
    return 0;
}
