// What it costs to judge a legacy message by the rules of its catalogue.

#include <malloc.h>

#include <algorithm>
#include <string>
#include <vector>

#include <benchmark/benchmark.h>

#include "api/plain/error_codes.h"
#include "compare.h"
#include "examples/catalogue/sample_catalogue.h"
#include "legacy/catalogue/answers/message_view.h"
#include "legacy/rules/conditions/conditions.h"
#include "legacy/rules/fixture.h"
#include "support/opened_catalogue.h"

using namespace Legacy;

namespace {

std::size_t CountMarkers(const std::string& text) {
    std::size_t count = 0;
    for (std::size_t at = 0; (at = text.find_first_of("/\r\n", at)) != text.npos; ++at) ++count;
    return count;
}

/// One rule by one pass over the text of the message. At most 5.
void RuleByReading(benchmark::State& state) {
    static const OpenedCatalogue catalogue(SampleCatalogue());
    const Model::Message& message = *catalogue->Root().messages.Find("ARRIVAL", "HARBOR");
    const Shared::DefinitionIndex& index = catalogue->Get<LegacyMessageView>(message).Index();
    const auto& rules = catalogue->Get<MessageRules>(message);
    std::string text = "MSGID/ARRIVAL/SEA CAT/001/A//SHIP/SEA CAT/OYAB2/SKAGEN//TIME/ARRIVAL/1200/A//"
                       "{HOLD/1//{CARGO/A/GRAIN/5//}{CARGO/B/BOXES/2//BOX/X//}}{HOLD/2//{CARGO/C/GRAIN/7//}}"
                       "WATER/5//FUEL/OIL/5//WASTE/3//";
    const TestMessage tree(index, text);
    std::erase_if(text, [](char c) { return c == '{' || c == '}'; });
    const SnMessage view = SnMessageOfTree(index, tree.Tree());
    const int rounds = 100;
    Compare(
        state, rounds,
        [&] {
            std::vector<Finding> found;
            RuleCheck(index, rules).JudgeSnRules(view, found);
            return found.size();
        },
        [&] { return CountMarkers(text); });
    state.counters["ratio"] = state.counters["ratio"] / static_cast<double>(rules.sn.size());
}
BENCHMARK(RuleByReading);

/// A message with many sets and repetitions, and rules for it.
class LongMessage {
public:
    LongMessage(int count, const char* snRule, const char* acnRule)
        : definition_("MSGID/O/O UNIT+/O/(O/O) {POS/O/O NAR+/O/O}+ CODE+/O/O"),
          message_(definition_, Text(count)) {
        rules_.sn = ParseSnRules(std::string(snRule) + '\n', "LONG");
        rules_.acn = ParseAcnRules(acnRule, "LONG");
        if (rules_.sn.size() + rules_.acn.size() != 1) std::abort();
    }

    std::size_t Judge() const {
        std::vector<Finding> found;
        RuleCheck check(definition_.index, rules_);
        if (rules_.acn.empty()) {
            check.JudgeSnRules(SnMessageOfTree(definition_.index, message_.Tree()), found);
        } else if (check.JudgeConditions(message_.Tree(), {}, found) != 0) {
            std::abort();
        }
        if (check.HasGivenUp()) std::abort();
        return found.size();
    }

private:
    static std::string Text(int count) {
        std::string text = "MSGID/A/B//";
        for (int i = 0; i < count; ++i) {
            text += "UNIT/1";
            for (int field = 0; field < 10; ++field) text += "/A/B";
            text += "//";
        }
        for (int i = 0; i < count; ++i) text += "{POS/" + std::to_string(i + 1) + "/2//NAR/A/1//NAR/B/2//}";
        for (int i = 0; i < count; ++i) text += "CODE/" + std::to_string(i + 1) + "/A//";
        return text;
    }

    TestDefinition definition_;
    TestMessage message_;
    MessageRules rules_;
};

/// Ten times as many sets. At most 15.
void LongByShort(benchmark::State& state, const char* snRule, const char* acnRule) {
    const LongMessage longOne(1000, snRule, acnRule), shortOne(100, snRule, acnRule);
    Compare(
        state, 3, [&] { return longOne.Judge(); }, [&] { return shortOne.Judge(); });
}
BENCHMARK_CAPTURE(LongByShort, presence, "(2)F2 M ([2]F3 @)", "");
BENCHMARK_CAPTURE(LongByShort, other_segment, "(4)F2 M ([3]F1 = \"5\")", "");
BENCHMARK_CAPTURE(LongByShort, conditions, "(4)F2 M (([3]F2 @) & ([4]F1 = \"A\") / ([3]F1 !@))", "");
BENCHMARK_CAPTURE(LongByShort, repeated_values, "(2)F2 = \"A\"", "");
BENCHMARK_CAPTURE(LongByShort, counts, "(2)F2 @= 10", "");
BENCHMARK_CAPTURE(LongByShort, this_occurrence, "(5)F1 = [5],T", "");
BENCHMARK_CAPTURE(LongByShort, previous, "(5),AF1 > [5],PF1", "");
BENCHMARK_CAPTURE(LongByShort, same_letter, "(5),AF1 = [2],AF1", "");
BENCHMARK_CAPTURE(LongByShort, for_all_sets, "",
                  "for all #US6 CODE indexed by I : #US6 CODE[I].#SF1 NO is present;");

}  // namespace

int main(int argc, char** argv) {
    // Long messages need more memory at once. What it costs to get that anew each time is not the engine's
    // doing.
    mallopt(M_MMAP_THRESHOLD, 1 << 30);
    mallopt(M_TRIM_THRESHOLD, 1 << 30);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
