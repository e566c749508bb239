// What it costs to judge a message by the relational rules of its format.

#include <string>
#include <vector>

#include <benchmark/benchmark.h>

#include "compare.h"
#include "zireru4/message/message_index.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/sample_standard.h"
#include "zireru4/sn/evaluation/evaluate.h"
#include "zireru4/store/definition/definition_builder.h"

using namespace Zireru4;

namespace {

/// A message text, and what its rules need.
class Judged {
public:
    Judged(const Definition::MessageFormat& format, std::string text)
        : format_(format), text_(std::move(text)), tree_(Parse().tree) {
        if (!tree_ || !Judge()) std::abort();
    }

    ParseResult Parse() const {
        ValidationErrors errors;
        return ParseMessageAs(MessageForm::Text, text_, format_, errors);
    }

    /// True when the message keeps all rules.
    bool Judge() const {
        const MessageIndex& index = MessageIndex::ForOperation(format_);
        const SN::PhraseTable phrases = SN::MakePhrases();
        const SN::TextSettings settings{index, phrases, false, false};
        SN::Message message(index, tree_.get());
        bool keepsAll = true;
        for (const SN::PreparedRule& rule : index.Rules())
            keepsAll = !SN::Evaluate(rule, message, settings) && keepsAll;
        return keepsAll;
    }

    std::size_t Prepare() const {
        SN::StepNumbers numbers;
        SN::RuleSet rules;
        for (const auto& rule : format_.rules) rules.emplace_back(std::string(rule.View()), numbers);
        return rules.size();
    }

private:
    const Definition::MessageFormat& format_;
    std::string text_;
    decltype(ParseResult::tree) tree_;
};

SampleStandard& Huts() {
    static SampleStandard standard;
    return standard;
}

/// Has a rule for each set.
struct ManyRules {
    explicit ManyRules(int count) {
        auto* const name = build.DefineField("NameType", build.fields.Pattern("[A-Z]{1,10}", 1, 10));
        auto* const number = build.DefineField("NumberType", build.fields.Number("1", "999"));
        std::vector<Definition::DefinitionBuilder::Piece> sets;
        std::vector<std::string> rules;
        for (int i = 1; i <= count; ++i) {
            const std::string identifier = "SET" + std::to_string(i), set = "[" + std::to_string(i) + "]";
            build.DefineSet(identifier, identifier, {{"Name", {name}}, {"Number", {number}}});
            sets.push_back(build.Set(identifier, {.number = i, .required = true}));
            rules.push_back(i % 2 ? set + "F2>" + std::to_string(i % 100) + "(" + set + "F1EQ/NAME/)"
                                  : set + "F1R");
            text += identifier + "/NAME/" + std::to_string(i % 100 + 1) + "//\n";
        }
        format = build.Message("MANY", sets, rules);
    }

    Definition::DefinitionBuilder build;
    const Definition::MessageFormat* format;
    std::string text;
};

/// The time of all rules by that of parsing the text.
void RulesByParsing(benchmark::State& state, const char* name, const char* file) {
    const Judged message(Huts().Format(name), SampleStandard::Message(file));
    Compare(
        state, 100, [&] { return message.Judge(); }, [&] { return message.Parse().tree != nullptr; });
}
BENCHMARK_CAPTURE(RulesByParsing, bed_request, "BED REQUEST", "bed-request.txt");
BENCHMARK_CAPTURE(RulesByParsing, hut_report, "HUT REPORT", "hut-report.txt");
BENCHMARK_CAPTURE(RulesByParsing, closed_hut, "HUT REPORT", "hut-report-closed.txt");
BENCHMARK_CAPTURE(RulesByParsing, supply_order, "SUPPLY ORDER", "supply-order.txt");

void ManyRulesByParsing(benchmark::State& state) {
    const ManyRules many(static_cast<int>(state.range(0)));
    const Judged message(*many.format, many.text);
    Compare(
        state, 10, [&] { return message.Judge(); }, [&] { return message.Parse().tree != nullptr; });
}
BENCHMARK(ManyRulesByParsing)->Arg(50)->Arg(500);

/// A report with ten times as many parties and trails, by one with ten of each.
void LongByShort(benchmark::State& state) {
    const std::string text = SampleStandard::Message("hut-report.txt");
    const auto parties = text.find("PARTY/"), trails = text.find("TRAIL/"), news = text.find("GENTEXT/");
    const auto repeated = [&](int count) {
        std::string result = text.substr(0, parties);
        for (int i = 0; i < count; ++i) result += text.substr(parties, trails - parties);
        for (int i = 0; i < count; ++i) result += text.substr(trails, news - trails);
        return Judged(Huts().Format("HUT REPORT"), result + text.substr(news));
    };
    const Judged longOne = repeated(100), shortOne = repeated(10);
    Compare(
        state, 10, [&] { return longOne.Judge(); }, [&] { return shortOne.Judge(); });
}
BENCHMARK(LongByShort);

/// What only the first message of a format pays, by what each one does.
void PreparingByJudging(benchmark::State& state) {
    const Judged message(Huts().Format("HUT REPORT"), SampleStandard::Message("hut-report.txt"));
    Compare(
        state, 100, [&] { return message.Prepare(); }, [&] { return message.Judge(); });
}
BENCHMARK(PreparingByJudging);

}  // namespace

BENCHMARK_MAIN();
