#include <cstdint>
#include <string>

#include "fuzz/require.h"
#include "legacy/rules/acn/context.h"
#include "legacy/rules/acn/parser.h"
#include "legacy/rules/fixture.h"
#include "runtime/log.h"

using namespace Legacy;

namespace {

/// What a rule says of a message.
std::string Judge(const AcnRule& rule, const TestDefinition& definition, const TestMessage& message) {
    WorkLimit work;
    AcnContext context(definition.index, message.Tree(), work);
    std::optional<AcnValue> value;
    try {
        value = rule.Judge(context, {});
    } catch (const TakesTooLong&) {
        return "too long";
    }
    if (!value) return "none";
    if (value->type() == AcnValueType::Boolean) return value->Is(true) ? "true" : "false";
    const AcnValue text = Apply(AcnOperator::ToSymbol, {&*value, 1});
    return text.IsInvalid() ? "undetermined" : "value " + text.Text();
}

}  // namespace

/// Any text may stand in a legacy catalogue as an ACN condition. These judge a small message, and the same
/// one with a set at its end.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const TestDefinition definition("MSGID/Mi SHIP/Oi/Of/OO/Oi {HOLD/Mi BOX+/(Oi/Of)}+ RMKS/Oi");
    static const std::string text =
        "MSGID/A//SHIP/12/-/1.5~2/X//{HOLD/1//BOX/5/A/6/B/7//BOX/8//}{HOLD/2//BOX/9/UNK//}";
    static const TestMessage message(definition, text), longer(definition, text + "RMKS/Z//");

    Log_Suspend();
    const std::string conditions(reinterpret_cast<const char*>(data), size);
    const bool namesRemarks = conditions.find('7') != std::string::npos;  // their row
    for (const AcnRule& rule : ParseAcnRules(conditions, "M")) {
        const std::string verdict = Judge(rule, definition, message);
        Require(namesRemarks || Judge(rule, definition, longer) == verdict,
                "A set that is not named counts: " + rule.Text());
    }
    return 0;
}
