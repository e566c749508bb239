#include <locale>
#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "runtime/log_file.h"
#include "zireru4/sn/port_call.h"

namespace Zireru4::SN {
namespace {

constexpr const char* kKept = "kept";

struct Case {
    const char* rule;
    std::string text;        ///< kKept when the message keeps the rule
    std::string place = "";  ///< of the violation
};

/// Judges a message by rules that were prepared together.
class Judge {
public:
    Judge(const TableDefinition& definition, const Dunex::Engine::MtfNode* tree)
        : definition_(definition), tree_(tree), message_(definition, tree) {}

    std::string operator()(const PreparedRule& rule) {
        const TextSettings settings{definition_, phrases_, false, false};
        const auto violation = Evaluate(rule, message_, settings);
        if (!violation) return kKept;
        return violation->text + " @ " + definition_.Describe(tree_, violation->place.node);
    }

private:
    const TableDefinition& definition_;
    const Dunex::Engine::MtfNode* tree_;
    Message message_;
    const PhraseTable phrases_ = MakePhrases();
};

void Check(const std::vector<Case>& cases) {
    const OwnedTree tree = MakePortCall();
    Judge judge(kPortCall, tree.get());
    StepNumbers numbers;
    for (const Case& expected : cases) {
        const PreparedRule rule(expected.rule, numbers);
        ASSERT_TRUE(rule.IsRule()) << expected.rule;
        const std::string answer =
            expected.text == kKept ? expected.text : expected.text + " @ " + expected.place;
        EXPECT_EQ(judge(rule), answer) << expected.rule;
    }
}

TEST(Rules, SayWhatAMessageMustHave) {
    Check({
        {"[2]R", kKept},
        {"[2]P", "section 2 (Port) is prohibited.", "PORT 1"},
        {"[5]R", "section 5 (Crew) is required.", ""},  // only in a segment
        {"[9]R", "section 9 () is required.", ""},
        {"[^]P", "section ^ (^) is prohibited.", "REMARK 1"},
        {"[2]F2R", kKept},
        // Only the first set is looked at, whatever the text says. A letter looks at each.
        {"[2]F3R", "field 3 in every occurrence of section 2 (Port) is required.", "PORT 1 field 3"},
        // "Some" looks in each, also in a condition and in groups.
        {"[2],NF3R", kKept},
        {"[2],NF4R", "field 4 in some occurrence of section 2 (Port) is required.", "PORT 3"},
        {"[9]R([2],NF3@)",
         "section 9 () is required if field 3 in some occurrence of section 2 (Port) occurs.", ""},
        {"[3]FG,NF3R", kKept},
        {"[2],AF3R([2],AF1!EQ/OSLO/)",
         "field 3 in corresponding [A] section 2 (Port) is required if "
         "field 1 in corresponding [A] section 2 (Port) does not equal /OSLO/.",
         "PORT 3 field 3"},
        {"[2],LF3R", "field 3 in the last occurrence of section 2 (Port) is required.", "PORT 3 field 3"},
        {"[2],2F3P", "field 3 in occurrence 2 of section 2 (Port) is prohibited.", "PORT 2 field 3"},
        {"[2]FS3R", "significant field 3 in every occurrence of section 2 (Port) is required.", "PORT 1"},
        {"[3]FG,ZP", "field group in occurrence 1 of section 3 (Cargo) is prohibited.", "CARGO 1"},
        {"[3]FG,3R", kKept},
        {"[3]FG,4R", "occurrence 4 of field group in occurrence 1 of section 3 (Cargo) is required.",
         "CARGO 1"},
        {"[3]FG,2F3P",
         "field 3 in occurrence 2 of field group in occurrence 1 of section 3 (Cargo) is prohibited.",
         "CARGO 1 field 3"},
        {"[4S],ZP", "section group 4 (Harbour Visit) is prohibited.", "HARBOUR VISIT 1"},
        {"[4S],LP", "the last occurrence of section group 4 (Harbour Visit) is prohibited.",
         "HARBOUR VISIT 3"},
        {"[99S],ZR", "section group 99 () is required.", ""},
        {"[3..5S],4R", "occurrence 4 of section group 3..5 () is required.", ""},
        {"[4,99S],4R", "occurrence 4 of section group 4, 99 (Harbour Visit) is required.", ""},
        {"[1..4294967295S],3P", "occurrence 3 of section group 1..4294967295 () is prohibited.",
         "HARBOUR VISIT 3"},
        {"[9]RP([2]@)", "section 9 () is required if section 2 (Port) occurs, otherwise it is prohibited.",
         ""},
        {"[2]RP([9]@)", "section 2 (Port) is required if section 9 () occurs, otherwise it is prohibited.",
         "PORT 1"},
        {"[9]RP([9]@)", kKept},
    });
}

TEST(Rules, CompareWhatFieldsSay) {
    Check({
        {"[1]F2EQ/BLUE/|/RED/", kKept},
        {"[1]F2EQ/BLUE/|/GREEN/",
         "field 2 in occurrence 1 of section 1 (Msgid) must equal /BLUE/ or /GREEN/.", "MSGID 1 field 2"},
        {"[1]F2!EQ/BLUE/&/RED/",
         "field 2 in occurrence 1 of section 1 (Msgid) must not equal /BLUE/ and /RED/.", "MSGID 1 field 2"},
        {"[1]F2A/RED/", kKept},
        {"[1]F2A/BLUE/", "field 2 in occurrence 1 of section 1 (Msgid) is assigned the value /BLUE/.",
         "MSGID 1 field 2"},
        {"[2],3F1EQ/KIEL/*", kKept},
        {"[2],3F1EQ*/NORD/", kKept},
        {"[2],3F1EQ/KIEL N/*/ORD/", kKept},
        {"[2],3F1EQ/KIEL NO/*/NORD/",  // the two overlap
         "field 1 in occurrence 3 of section 2 (Port) must equal /KIEL NO/*/NORD/.", "PORT 3 field 1"},
        {"[2],ZF1!EQ/KIEL/ *", "field 1 in every occurrence of section 2 (Port) must not equal /KIEL/ *.",
         "PORT 2 field 1"},
        {"[3]F1EQ/A*/", kKept},   // between slashes it is a character
        {"[3]F1EQ[^]F1", kKept},  // and in a field, too
        {"[1]F1EQ[3]F1",
         "field 1 in occurrence 1 of section 1 (Msgid) must equal field 1 in occurrence 1 of "
         "section 3 (Cargo).",
         "MSGID 1 field 1"},
        {"[2]F3EQ/X/", kKept},  // a field without a value decides nothing
        {"[9],ZF1EQ/X/", kKept},

        {"[2],ZF2=5|12", kKept},
        {"[2],ZF2<12", "field 2 in every occurrence of section 2 (Port) must be less than 12.",
         "PORT 2 field 2"},
        {"[2],NF2>12", "field 2 in some occurrence of section 2 (Port) must be greater than 12.",
         "PORT 3 field 2"},
        {"[2],0F2>11", "field 2 in no occurrence of section 2 (Port) must be greater than 11.",
         "PORT 2 field 2"},
        {"[3]FG,ZF3<9",
         "field 3 in every occurrence of field group in occurrence 1 of section 3 (Cargo) must be less than "
         "9.",
         "CARGO 1 field 3"},
        {"[2],AF2!=[2],T,A&5&12",
         "field 2 in corresponding [A] section 2 (Port) numerically must not equal "
         "this occurrence of corresponding [A] section 2 (Port) and 5 and 12.",
         "PORT 1 field 2"},
        {"[2],AF2>[2],P,AF2",
         "field 2 in corresponding [A] section 2 (Port) must be greater than field 2 in the previous "
         "occurrence of corresponding [A] section 2 (Port).",
         "PORT 3 field 2"},
        {"[2],PF2=1", kKept},  // before which one?

        {"[2],2F3=FF2-2", kKept},
        {"[2],2F3=FF12-1|FF12345-7",
         "field 3 in occurrence 2 of section 2 (Port) must use alternative FF0012-001 or FF12345-007.",
         "PORT 2 field 3"},
        {"[2],2F3!=FF2-1&FF2-2",
         "field 3 in occurrence 2 of section 2 (Port) must not use alternative FF0002-001 and FF0002-002.",
         "PORT 2 field 3"},
    });
}

TEST(Rules, CountWhatAMessageHas) {
    Check({
        {"[2]@=3", kKept},
        {"[2]@!3", "section 2 (Port) must not occur 3 times.", "PORT 1"},
        {"[2]@<3", "section 2 (Port) must occur fewer than 3 times.", "PORT 1"},
        {"[2]@>3", "section 2 (Port) must occur more than 3 times.", "PORT 1"},
        {"[2]@=[4S],Z", kKept},
        {"[9]@=[8..9S],Z", kKept},
        {"[2]@=[8..9S],Z", "section 2 (Port) must occur section group 8..9 () times.", "PORT 1"},
        {"[2]F2=[8..9S],Z", kKept},  // beside a field no segments are no number
        {"[3]FG,Z@<3", "field group in occurrence 1 of section 3 (Cargo) must occur fewer than 3 times.",
         "CARGO 1"},
        {"[4S],A[6S],Z@<2", "section group 6 (Deck Plan) must occur fewer than 2 times.", "DECK PLAN 1"},
    });
}

TEST(Rules, TieTogetherWhatALetterNames) {
    const std::string ship = "field 2 in section 4 (Ship) is greater than 15";
    const std::string name = "field 1 in section 4 (Ship) equals ";
    Check({
        {"[4S],Z[5]R", "section 5 (Crew) in every occurrence of section group 4 (Harbour Visit) is required.",
         "HARBOUR VISIT 2"},
        {"[4S],N[5]R", kKept},
        {"[4S],0[5]R", "section 5 (Crew) in no occurrence of section group 4 (Harbour Visit) is required.",
         "CREW 1"},
        {"[4S],A[5]R([4S],A[4]F2>15)", "section 5 (Crew) is required if " + ship + ".", "HARBOUR VISIT 3"},
        {"[4S],A[5]R([4S],B[4]F2>15)", kKept},  // not all ships are that long
        {"[4S],A[6S],Z[7]R([4S],A[4]F2>15)",
         "section 7 (Load) in every occurrence of section group 6 (Deck Plan) is required if " + ship + ".",
         "DECK PLAN 2"},
        {"[4S],A[6S],B[7]F1EQ/COAL/([4S],A[6S],B[6]F1=1)",
         "field 1 in section 7 (Load) must equal /COAL/ if field 1 in section 6 (Deck) numerically equals 1.",
         "LOAD 2 field 1"},
        // Of the sets in a segment only that is said what the rule says itself.
        {"[4S],1[6S],L[6],1F1EQ/X/",
         "field 1 in occurrence 1 of section 6 (Deck) in the last occurrence of section group 6 (Deck Plan) "
         "in occurrence 1 of section group 4 (Harbour Visit) must equal /X/.",
         "DECK 2 field 1"},
        {"[4S],AP", "corresponding [A] section group 4 (Harbour Visit) is prohibited.", "HARBOUR VISIT 1"},
        {"[4S],A[4]F2>[4S],P,A[4]F2",
         "field 2 in section 4 (Ship) must be greater than field 2 in section 4 (Ship) in the previous "
         "occurrence of corresponding [A] section group 4 (Harbour Visit).",
         "SHIP 2 field 2"},
        {"[4S],A[5]R(([4S],A[4]F2>15)&([4S],A[6S],Z@))",
         "section 5 (Crew) is required if " + ship + " and section group 6 (Deck Plan) occurs.",
         "HARBOUR VISIT 3"},
        {"[4S],A[5]R((([4S],A[4]F1EQ/CARLA/|/BELLA/)|([9]@))&([2]!@))", kKept},
        {"[4S],A[5]R((([4S],A[4]F1EQ/CARLA/|/BELLA/)|([9]@))&([2]@))",
         "section 5 (Crew) is required if ((" + name + "/CARLA/ or " + name +
             "/BELLA/) or section 9 () occurs) and section 2 (Port) occurs.",
         "HARBOUR VISIT 2"},
    });
}

/// Reading leaves an empty node for each field, and an empty group where the message has none.
TEST(Rules, SayTheSameWhateverEmptyNodesAreThere) {
    TableDefinition definition({{13, 3, "CARGO", "Cargo"}});
    definition.firstInGroup = 3;
    const auto group = [](const char* first, const char* second) {
        auto* const node = With(Dunex::Engine::CreateFieldGroupNode(13, 5), {F(3, first), F(4, second)});
        for (auto* field = node->GetFirstChild(); field; field = field->next) field->SetAbsent(!first);
        return node;
    };
    const OwnedTree read = MessageOf({SetNode(13, {F(1, "A"), F(2, nullptr), group(nullptr, nullptr)})}),
                    made = MessageOf({SetNode(13, {F(1, "A")})}),
                    added = MessageOf({SetNode(13, {F(1, "A"), F(2, nullptr), group(nullptr, nullptr),
                                                    F(2, "9"), group("8", "7")})});
    StepNumbers numbers;
    const PreparedRule hasOneGroup("[3]FG,ZF3@=1", numbers), saysSo("[3]F2=9([3]FG,1F4=7)", numbers);
    for (const OwnedTree* const tree : {&read, &made, &added}) {
        EXPECT_EQ(Judge(definition, tree->get())(hasOneGroup), kKept);
        EXPECT_EQ(Judge(definition, tree->get())(saysSo), kKept);
    }
    EXPECT_NE(Judge(definition, added.get())(PreparedRule("[3]F2=8([3]FG,1F4=7)", numbers)), kKept);
}

TEST(Rules, GiveEachMessageItsOwnAnswers) {
    const OwnedTree first = MakePortCall();
    const OwnedTree second =
        MessageOf({SetNode(12, {F(1, "RIGA"), F(2, "1")}), SetNode(12, {F(1, "RIGA"), F(2, "0")}),
                   SegmentNode(20, {SetNode(21, {F(1, "DORA"), F(2, "30")})})});
    const OwnedTree third = MessageOf({SetNode(11, {F(1, "X")})});

    StepNumbers numbers;
    RuleSet rules;
    for (const char* rule : {"[2],AF2>[2],P,AF2", "[2],ZF1!EQ[2],LF1", "[4S],A[5]R([4S],A[4]F2>15)", "[1]R",
                             "[4S],N[6S],A[7]R([4S],A[6S],B[6]F1=2)", "[2],AF1EQ/RIGA/([2],BF2=0)"}) {
        rules.emplace_back(rule, numbers);
    }
    const auto answers = [&](const OwnedTree& tree) {
        Judge judge(kPortCall, tree.get());
        std::string text;
        for (const PreparedRule& rule : rules) text += judge(rule) + "\n";
        return text;
    };
    const std::string ofFirst = answers(first), ofSecond = answers(second), ofThird = answers(third);
    EXPECT_NE(ofFirst, ofSecond);
    for (int round = 0; round < 2; ++round) {
        EXPECT_EQ(answers(third), ofThird);
        EXPECT_EQ(answers(second), ofSecond);
        EXPECT_EQ(answers(first), ofFirst);
    }
}

TEST(Rules, ThatCannotBeReadAreReportedAndKept) {
    const OwnedTree tree = MakePortCall();
    const LogFile log;
    Judge judge(kPortCall, tree.get());
    StepNumbers numbers;
    std::string manyOperands = "[2]F1EQ/X/";
    for (int i = 0; i < 100000; ++i) manyOperands += "|[2],ZF1";
    const std::string texts[] = {"[2]R and more", std::string(100000, '('), manyOperands};
    for (const std::string& text : texts) EXPECT_EQ(judge(PreparedRule(text, numbers)), kKept);
    ASSERT_EQ(log.Reports().size(), 3u);
    EXPECT_EQ(log.Reports()[0], "Error parsing SN rule: [2]R and more");
}

TEST(Rules, ThatLoopWithoutEndAreReportedAndKept) {
    const OwnedTree tree = MakePortCall();
    StepNumbers numbers;
    std::string text = "[1]F1EQ/REPORT/";
    for (int i = 0; i < 50; ++i) text += "|[2],ZF1";
    for (const std::string& endless : {text, text + "|[9],ZF1"}) {  // there is no set 9 to compare with
        const LogFile log;
        Judge judge(kPortCall, tree.get());
        EXPECT_EQ(judge(PreparedRule(endless, numbers)), kKept);
        EXPECT_EQ(log.Reports(), std::vector<std::string>{"SN rule takes too long: " + endless});
    }
}

TEST(Rules, TakeNoWordForANumber) {
    const std::string first = "field 1 in occurrence 1 of section 2 (Port) ",
                      second = "field 2 in occurrence 1 of section 2 (Port) ";
    Check({
        {"[2]F1>3", first + "must be greater than 3.", "PORT 1 field 1"},
        {"[2]F1<3", first + "must be less than 3.", "PORT 1 field 1"},
        {"[2]F1=3", first + "numerically must equal 3.", "PORT 1 field 1"},
        {"[2]F1!=3", kKept},
        {"[2]F2=- 5", second + "numerically must equal - 5.", "PORT 1 field 2"},
        {"[2]F2=5|[2]F1", kKept},
        {"[9]R([2]F1>3)", kKept},
        {"[9]R([2]F1!=3)", "section 9 () is required if " + first + "numerically does not equal 3.", ""},
    });
    // GMP would look for the memory that such a number needs.
    const OwnedTree tree = MessageOf({SetNode(12, {F(1, "1E99999999999999999999")})});
    StepNumbers numbers;
    EXPECT_NE(Judge(kPortCall, tree.get())(PreparedRule("[2]F1>3", numbers)), kKept);
}

TEST(RuleTexts, NameSetsAsTheHostWants) {
    StepNumbers numbers;
    const PreparedRule rule("[1]F1EQ/A/|/B/([4S],Z@)", numbers);
    const PhraseTable phrases = MakePhrases();
    const auto text = [&](bool longNames, bool upperCaseNames) {
        return DescribeRule(*rule.MakeTree(), {kPortCall, phrases, longNames, upperCaseNames});
    };
    const std::string end = ") must equal /A/ or /B/ if section group 4 (";
    EXPECT_EQ(text(false, false),
              "field 1 in occurrence 1 of section 1 (Msgid" + end + "Harbour Visit) occurs.");
    EXPECT_EQ(text(true, false),
              "field 1 in occurrence 1 of section 1 (Message Identifier" + end + "Harbour Visit) occurs.");
    EXPECT_EQ(text(true, true),
              "field 1 in occurrence 1 of section 1 (MESSAGE IDENTIFIER" + end + "HARBOUR VISIT) occurs.");
    EXPECT_EQ(text(false, true),
              "field 1 in occurrence 1 of section 1 (MSGID" + end + "HARBOUR VISIT) occurs.");
}

TEST(RuleTexts, WriteNumbersAsRulesDo) {
    struct Thousands : std::numpunct<char> {
        char do_thousands_sep() const override { return '.'; }
        std::string do_grouping() const override { return "\3"; }
    };
    const std::locale previous = std::locale::global(std::locale(std::locale(), new Thousands));
    Check({{"[1234],5678F1234P([9]!@)", kKept},
           {"[1234],5678R", "occurrence 5678 of section 1234 () is required."},
           {"[1000..2000S],5678R", "occurrence 5678 of section group 1000..2000 () is required."}});
    std::locale::global(previous);
}

}  // namespace
}  // namespace Zireru4::SN
