/*
 * Feeds arbitrary rule text through parsing, writing, describing and judging, and aborts when two
 * results that must agree differ. The input splits at its first NUL: the front is rule text, the
 * bytes behind it pick the sets of a message. Each parsed rule is written and read back, then
 * judged against that message, and a rule that nothing breaks is judged again with one more set at
 * the end.
 */
#include <cstdint>
#include <string>
#include <string_view>

#include "fuzz/require.h"
#include "legacy/rules/fixture.h"
#include "legacy/rules/sn/description.h"
#include "legacy/rules/sn/evaluation.h"
#include "legacy/rules/sn/parser.h"
#include "legacy/rules/sn/rule_text.h"
#include "runtime/log.h"
#include "runtime/work_limit.h"

using namespace Legacy;

namespace {

/// A byte of the input stands for one of these.
constexpr std::string_view kPieces[] = {
    "MSGID/A/1//",         "UNIT/1/A/B/C/D//", "UNIT/2/-//",         "{POS/1/2//NAR/A//}",
    "{POS/2//POS/-/X//}",  "{POS//NAR/-/B//}", "DATE/1//",           "CODE/A//",
    "CODE/-/2//",          "CODE/3/AB//",      "7ROWS/1/2/3/4//",    "7ROWS/-/-//",
    "{POS/9//NAR//NAR//}", "CODE//",           "{AREA/1//CREW/2//}",
};

// Each byte picks a piece by remainder: with 15 pieces, byte 16 gives index 1, the first UNIT set.
// Bytes after the hundredth change nothing.
std::string MessageFrom(std::string_view bytes) {
    std::string text;
    for (const char byte : bytes.substr(0, 100))
        text += kPieces[static_cast<unsigned char>(byte) % std::size(kPieces)];
    return text;
}

/// Whether the rule can be judged, and how many places break it.
std::string Judge(const SnRule& rule, const TestDefinition& definition, const std::string& text) {
    // Outcomes become texts so that the caller can compare them with one `==`. Each call has its
    // own WorkLimit, so a second judgement does not pay for the first.
    const TestMessage tree(definition, text);
    std::vector<Finding> found;
    WorkLimit work;
    try {
        if (!EvaluateSnRule(rule, SnMessageOfTree(definition.index, tree.Tree()), work, found))
            return "refused";
        return std::to_string(found.size());
    } catch (const TakesTooLong&) {
        return "too long";
    }
}

}  // namespace

/// Any text may stand in a legacy catalogue as an SN rule. Behind a NUL the input says what the message
/// consists of.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // Built once and kept for all inputs. RMKS is the eighth set here, which the last check relies
    // on.
    static const TestDefinition definition("MSGID/O/O UNIT+/O/(O/O) {POS+/O/O NAR+/O/O}+ DATE/O/O CODE+/O/O "
                                           "7ROWS/(O/O) RMKS/O {FIX/O |AREA/O CREW/O}+");
    static const Shared::ErrorTexts texts;

    Log_Suspend();
    const std::string_view input(reinterpret_cast<const char*>(data), size);
    const std::string_view text = input.substr(0, input.find('\0'));
    // Without a NUL, text is the whole input and size + 1 lies past its end, where substr would
    // throw; the minimum gives an empty message instead.
    const std::string message = MessageFrom(input.substr(std::min(text.size() + 1, input.size())));
    for (const SnRule& rule : ParseSnRules(text, "M")) {
        const std::string written = WriteSnRule(rule);
        const std::vector<SnRule> again = ParseWrittenRule(written);
        // A zero anywhere in the input's rule text excuses every rule parsed from it from the
        // comparison, not just the rule that holds it.
        const bool hasZero =
            written.find('0') != std::string::npos || text.find('0') != std::string_view::npos;
        Require(hasZero || (again.size() == 1 && again[0] == rule), "Written rules differ: " + written);
        // The description is dropped; the call is there to run the code on this rule.
        DescribeSnRule(written, {texts});

        const std::string verdict = Judge(rule, definition, message);
        // Looks for the digit alone, so a rule with 18 in it is excused as well.
        const bool namesRemarks = written.find('8') != std::string::npos;
        // The second judgement runs only after a verdict of "0"; "refused", "too long" and other
        // counts pass unchecked.
        Require(namesRemarks || verdict != "0" || Judge(rule, definition, message + "RMKS/Z//") == verdict,
                "A set that is not named counts: " + written);
    }
    return 0;
}
