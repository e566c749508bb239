#include <cstdint>
#include <string>

#include "runtime/log.h"
#include "zireru4/sn/port_call.h"
#include "zireru4/sn/syntax/assignment.h"
#include "zireru4/sn/syntax/parser.h"

/// Any text may stand in a standard as a relational rule. This one judges a small message.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace Zireru4::SN;
    static const OwnedTree tree = MakePortCall();
    static const PhraseTable phrases = MakePhrases();
    const TextSettings settings{kPortCall, phrases, false, false};

    const std::string text(reinterpret_cast<const char*>(data), size);
    Log_Suspend();
    if (const auto parsed = ParseRule(text)) ExtractAssignment(*parsed);
    StepNumbers numbers;
    const PreparedRule rule(text, numbers);
    Message message(kPortCall, tree.get());
    Evaluate(rule, message, settings);
    return 0;
}
