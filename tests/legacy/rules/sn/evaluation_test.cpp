/*
 * Runs SN rules against small messages and compares the places they report with those expected.
 * Judge() does the whole run: it builds definition and tree with the fixture, turns the tree into
 * an SnMessage, parses the rule, evaluates it and writes the findings as a short string. Most
 * tests are tables of rule, message and expected places that go through Check(). One test compares
 * joined conditions with set operations on random messages instead, and others look at the log or
 * at the limit on work.
 */
#include "legacy/rules/sn/evaluation.h"

#include <algorithm>
#include <iterator>
#include <random>
#include <set>
#include <sstream>

#include <gtest/gtest.h>

#include "legacy/rules/fixture.h"
#include "legacy/rules/sn/parser.h"
#include "runtime/log_file.h"
#include "runtime/work_limit.h"

namespace Legacy {
namespace {

/// Sets 1 MSGID, 2 UNIT with a field and two that repeat, a segment with 3 POS and 4 NAR, 5 and 6 for single
/// values, the table 7 and 8 RMKS.
constexpr const char* kSets =
    "MSGID/O/O UNIT+/O/(O/O) {POS+/O/O NAR+/O/O}+ DATE/O/O CODE+/O/O 7ROWS/(O/O) RMKS+/O/O";

/// Places that break a rule, as set and field in the message; "s4" is the segment that begins with set 4, "-"
/// the whole message. Some rules are refused.
std::string Judge(const std::string& rule, const std::string& text, int classType = 1,
                  const char* sets = kSets) {
    // The definition is declared before the tree and the message made from it, as both rely on its
    // index until the rule is evaluated.
    TestDefinition definition(sets);
    definition.index.classDefinition.class_type = classType;
    // Short lines let the cases about R, the characters remaining on the line, reach the limit
    // with few characters.
    definition.index.classDefinition.max_line_length = 20;
    const TestMessage tree(definition, text);
    const SnMessage message = SnMessageOfTree(definition.index, tree.Tree());
    const std::vector<SnRule> read = ParseSnRules(rule + '\n', "TEST");
    // Keeps a rule that the parser did not read apart from one that the evaluation refused.
    // Without it, a misspelt rule could pass for a refusal.
    if (read.size() != 1) return "no rule";
    std::vector<Finding> found;
    WorkLimit work;
    if (!EvaluateSnRule(read[0], message, work, found)) return "refused";
    std::string places;
    for (const Finding& finding : found) {
        if (!places.empty()) places += ' ';
        // Ordinals count the sets of the message, not rows of the definition: in
        // "{POS/1//NAR/A//}{POS/2//}" the second POS is 3. Field numbers count the fields as
        // written, so the second F2 of "UNIT/1/A/B/C/D//" is reported as field 4.
        if (finding.set_ordinal) {
            places += std::to_string(finding.set_ordinal);
            if (finding.field_number) places += '.' + std::to_string(finding.field_number);
        } else {
            places += finding.segment ? 's' + std::to_string(finding.segment) : "-";
        }
    }
    return places;
}

struct Case {
    const char *rule, *message, *broken;
    const char* sets = kSets;
};

class SnEvaluation : public testing::Test {
protected:
    static void Check(std::initializer_list<Case> cases) {
        // The rule and message are printed with a failure, since every case of a table fails at
        // this same line.
        for (const Case& c : cases)
            EXPECT_EQ(Judge(c.rule, c.message, 1, c.sets), c.broken) << c.rule << "  " << c.message;
    }

    LogFile log_;
};

TEST_F(SnEvaluation, JudgesWhatMustOrMustNotOccur) {
    // A missing set is reported at the segment that lacks it, or at the whole message if it
    // belongs to none. Without any such segment nothing is asked. A missing field is reported at
    // its set, but one that holds "-" at the field itself: "CODE/-//CODE/A//CODE//" gives "1.1 3".
    Check({
        {"(5)M", "MSGID/A//", "-"},
        {"(5)M", "DATE/1//", ""},
        {"(5)P", "DATE/1//", "1"},
        {"(5)P", "MSGID/A//", ""},
        {"(4)M", "{POS/1//NAR/A//}{POS/2//}", "s3"},
        {"(4)M", "MSGID/A//", ""},
        {"(3S)M", "MSGID/A//", "-"},
        {"(5)F1 M", "DATE//", "1"},
        {"(5)F2 M", "DATE/1//", "1"},
        {"(5)F2 M", "DATE/1/-//", "1.2"},
        {"(6)F1 M", "CODE/-//CODE/A//CODE//", "1.1 3"},
        {"(7)QP ([5]@)", "DATE/1//", "-"},
        {"(7)QP ([5]@)", "7ROWS/1/2//", "1"},
        {"(7)QP ([5]@)", "DATE/1//7ROWS/1/2//", ""},
        {"(7)QP ([5]@)", "MSGID/A//", ""},
    });
}

TEST_F(SnEvaluation, AsksAConditionWhereItBelongs) {
    // A condition about a set in the same segment is answered there, so only a POS with a NAR
    // beside it needs F2; with "[3S]" in front, a NAR in one segment serves for all. '&' binds
    // more tightly than '/': with MSGID present and DATE missing, "[1]@ / [5]@ & [5]F1 = "A""
    // holds, while parentheses around the first two make it fail.
    Check({
        {"(3)F2 M ([4]@)", "{POS/1//NAR/A//}{POS/3//NAR/A//}{POS/2//}", "1 3"},
        {"(3)F2 M ([3S][4]@)", "{POS/1//NAR/A//}{POS/2//}", "1 3"},
        {"(3)F2 M ([4]!@)", "{POS/1//NAR/A//}{POS/2//}", "3"},
        {"(3)F2 M ([3]F1 = \"Y\")", "{POS/Y//POS/N//POS/Y/2//POS/Y//}", "1 4"},
        {"(3)F2 M (F1 = \"Y\" / \"Z\")", "{POS/Z//POS/N//}{POS/Y//}", "1 3"},
        // A letter on the sets asks for all of them.
        {"(6),AF2 M ([6],AF1 = \"Y\")", "CODE/Y//CODE/N//", ""},
        {"(6),AF2 M ([6],AF1 = \"Y\")", "CODE/Y//CODE/Y/2//", ""},
        {"(6),AF2 QP ([6],AF1 = \"Y\")", "CODE/Y/1//CODE/N/1//", "1.2 2.2"},
        {"(6)F2,A M ([6]F1,A = \"Y\")", "CODE/Y//CODE/N//", "1"},
        {"(6)F2 M (([5]@) & ([5]F1 = \"A\") / ([1]@))", "DATE/B//CODE/X//", ""},
        {"(6)F2 M (([5]@) & ([5]F1 = \"A\") / ([1]@))", "MSGID/A//DATE/B//CODE/X//", "3"},
        {"(6)F2 M (([1]@) / ([5]@) & ([5]F1 = \"A\"))", "MSGID/A//CODE/X//", "2"},
        {"(6)F2 M ((([1]@) / ([5]@)) & ([5]F1 = \"A\"))", "MSGID/A//DATE/B//CODE/X//", ""},
        {"(6)F2 M ([4]F1 @)", "{POS/1//}CODE/X//", ""},
        // Conditions on the same set meet there.
        {"(6)F2 M (([6]@) & ([6]F1 = \"A\"))", "CODE/A//CODE/B//", "1"},
        {"(6)F2 M (([6]F1 = \"A\") & ([6]@))", "CODE/A//CODE/B//", "1"},
        {"(1)F1,T M (([5]F1 !@) & ([6]F1 !@))", "MSGID/-//", "1.1"},
        {"(3)F2 M ([4]@)", "{POS/1//}{POS/2//NAR/A//}", "2"},
    });
}

TEST_F(SnEvaluation, AnswersConditionsForWhatIsJudgedAndThenJoinsThem) {
    // Set numbers depend on the layout: INDIA is set 5 in flat, 6 in segment and 3 in twoSegments.
    const char *flat = "MSGID/O ALFA/O BRAVO/O/O CHARL/O INDIA+/O/O",
               *segment = "MSGID/O {JULI/O BRAVO/O/O CHARL/O/O DELTA/O INDIA/O/O}+ ALFA/O",
               *twoSegments = "MSGID/O {JULI/O INDIA+/O/O}+ {KILO/O BRAVO/O/O}+ ALFA/O";
    // In the last group INDIA/A and INDIA/B satisfy "A" or "B" together, although neither
    // condition alone holds for both. Judged one by one, both would fail and set 6 would not be
    // required. INDIA/C breaks the joined condition.
    Check({
        // What a comparison lacks is no reason to pass over it,
        {"(2)M (([3]@) & ([4]F1 = \"X\"))", "MSGID/A//BRAVO/A//", "", flat},
        {"(2)M (([3]@) & ([4]F1 = \"X\"))", "MSGID/A//BRAVO/A//CHARL/Y//", "", flat},
        {"(2)M (([3]@) & ([4]F1 = \"X\"))", "MSGID/A//BRAVO/A//CHARL/X//", "-", flat},
        {"(2)M (([3]@) / ([4]F1 = \"X\"))", "MSGID/A//BRAVO/A//", "-", flat},
        {"(5)F2 M (([3]@) & ([5]F1 = \"A\"))", "MSGID/A//BRAVO/A//INDIA/A//INDIA/B/1//", "3", flat},
        {"(5)M (([4]!@) / ([4]F1 = \"X\"))", "{JULI/A//BRAVO/A/1//}{JULI/B//CHARL/X/1//}{JULI/C//}",
         "s1 s3 s5", segment},
        {"(5)M (([4]F1 = \"X\") / ([4]!@))", "{JULI/A//BRAVO/A/1//}{JULI/B//CHARL/X/1//}{JULI/C//}",
         "s1 s3 s5", segment},
        // and a field does not occur where its set is missing.
        {"(6)F2 M ([3]F2!@)", "{JULI/A//INDIA/A//}{JULI/B//BRAVO/A/1//INDIA/A//}", "2", segment},
        {"(6)F2 M ([3]F2!@)", "{JULI/A//INDIA/A//}{JULI/B//INDIA/A//}", "2 4", segment},
        {"(6)F2 M ([3]F2@)", "{JULI/A//INDIA/A//}{JULI/B//BRAVO/A/1//INDIA/A//}", "5", segment},
        // Those about the same thing elsewhere are one condition, wherever they stand.
        {"(6)M (([3]F1 = \"A\") / ([3]F1 = \"B\"))", "{JULI/1//INDIA/A//INDIA/B//}", "-", twoSegments},
        {"(6)M (([3]F1 = \"A\") / ([1]!@) / ([3]F1 = \"B\"))", "MSGID/1//{JULI/1//INDIA/A//INDIA/B//}", "-",
         twoSegments},
        {"(6)M (([3]F1 = \"A\") / ([3]F1 = \"B\"))", "{JULI/1//INDIA/A//INDIA/C//}", "", twoSegments},
    });
}

/// Where a rule asks for something, by any condition.
std::set<std::string> PlacesWhere(const std::string& condition, const std::string& message,
                                  const std::string& judged, const char* sets) {
    // The places are split at spaces, so "-" becomes an element too, and a rule without findings
    // gives the empty set.
    std::istringstream places(Judge(judged + " M " + condition, message, 1, sets));
    return {std::istream_iterator<std::string>(places), {}};
}

// If M asks for something at certain places under each of two conditions, then '&' must ask at the
// places common to both and '/' at those of either. The expected result is thus computed from the
// evaluation of the single conditions, without a table.
TEST_F(SnEvaluation, JoinsConditionsLikeLogic) {
    const char* sets = "MSGID/O/O ALFA/O/O BRAVO+/O/O {CHARL/O/O DELTA/O/O ECHO+/O/O FOXT/O/O}+ GOLF/O/O";
    // The fixed seed gives the same random numbers in every run, so a failure can be repeated.
    std::mt19937 random(1);
    const auto oneOf = [&](std::initializer_list<const char*> list) {
        return std::string(list.begin()[random() % list.size()]);
    };
    const auto set = [&](const char* name) {
        return name + oneOf({"//", "/A//", "/B//", "/A/1//", "/B/1//"});
    };
    const auto maybe = [&](const char* name) { return random() % 2 ? set(name) : std::string(); };
    for (int i = 0; i < 1000; ++i) {
        // MSGID is always written, which the neutral condition below relies on. No value is ever
        // "Z", for the same reason.
        std::string message = set("MSGID") + maybe("ALFA") + maybe("BRAVO") + maybe("BRAVO");
        for (std::size_t segments = random() % 4; segments; --segments)
            message +=
                '{' + set("CHARL") + maybe("DELTA") + maybe("ECHO") + maybe("ECHO") + maybe("FOXT") + '}';
        // Each is about another set, and those of the segment are asked for in it.
        std::vector<int> numbers{2, 3, 4, 5, 6};
        // Taking the first two after the shuffle ensures different sets. Conditions on the same
        // set are answered together, and intersection and union would not describe that.
        std::ranges::shuffle(numbers, random);
        const auto condition = [&](int number) {
            return "([" + std::to_string(number) + ']' +
                   oneOf({"@", "!@", "F2@", "F2!@", "F1 = \"A\"", "F1 != \"A\""}) + ')';
        };
        const std::string one = condition(numbers[0]), other = condition(numbers[1]),
                          judged = oneOf({"(4)F2", "(5)F2", "(6)F2", "(7)"});
        const auto where = [&](const std::string& asked) {
            return PlacesWhere(asked, message, judged, sets);
        };
        const std::set<std::string> ofOne = where(one), ofOther = where(other);
        std::set<std::string> both, any;
        // Both algorithms need sorted input, which std::set provides.
        std::ranges::set_intersection(ofOne, ofOther, std::inserter(both, both.end()));
        std::ranges::set_union(ofOne, ofOther, std::inserter(any, any.end()));
        SCOPED_TRACE(judged + ' ' + one + ' ' + other + "  " + message);
        EXPECT_EQ(where('(' + one + " & " + other + ')'), both);
        EXPECT_EQ(where('(' + one + " / " + other + ')'), any);
        // "[1]@" is always true and "[4]F1 = "Z"" never, so joining them with '&' and '/' must
        // leave the other condition as it was.
        EXPECT_EQ(where('(' + one + " & ([1]@))"), ofOne);
        EXPECT_EQ(where("(([4]F1 = \"Z\") / " + other + ')'), ofOther);
        // One counterexample is enough; the trace above names its rule and message.
        if (HasFailure()) return;
    }
}

TEST_F(SnEvaluation, ComparesValues) {
    // Spaces around a text do not count, and "-" breaks no comparison here but the one with A.
    // Numbers are read up to the first character that does not fit: "3A" is 3, and "12E5" is 12,
    // as it is both above 3 and below 13. With a field 1 of nine characters R is 10, so nine
    // characters pass "?< R" and ten do not, while "R-1" refuses nine as well.
    Check({
        {"(6)F1 = \"AB\"", "CODE/AB//CODE/ AB //CODE/X//CODE//", "3.1"},
        {"(6)F2 = \"AB\"", "CODE/AB//", ""},
        {"(6)F1 = \"A\" / *\"B\"", "CODE/A//CODE/XB//CODE/BX//", "3"},
        {"(6)F1 != \"A\"*\"B\"", "CODE/AB//CODE/AXYZB//CODE/ABX//", "1.1 2.1"},
        {"(6)F1 = \"A\"", "CODE/-//", ""},
        {"(6)F1 A \"A\"", "CODE/-//", "1.1"},
        {"(6)F1 > 3", "CODE/4//CODE/3A//CODE/12E5//CODE/-//", "2.1"},
        {"(6)F1 < 13", "CODE/12E5//", ""},
        {"(6)F1 < 3000000000", "CODE/2400000000//CODE/3000000000//", "2.1"},
        {"(6)F1 = 12", "CODE/12//CODE/12.5//CODE/12.0//CODE/-//", "2.1"},
        {"(6)F1 > [5]F1", "DATE/12.3//CODE/12.7//CODE/12.1//", "3.1"},
        {"(6)F2 > F1", "CODE/5/-//CODE/-/5//CODE/5/4//CODE/5/6//", "3.2"},
        {"(6)F1 = FF6-1", "CODE/1//", ""},
        {"(6)F1 = FF6-2", "CODE/1//", "1.1"},
        {"(6)F2 ?< R", "CODE/123456789/12345678//CODE/123456789/123456789//CODE/123456789/1234567890//",
         "3.2"},
        {"(6)F2 ?< R-1", "CODE/123456789/123456789//", "1.2"},
        {"(6)F2 ?< R", "CODE/12345678 /1234567890//", "1.2"},
        {"(6),LF1 = \"A\"", "CODE/B//CODE/A//", ""},
        {"(6),1F1 = \"A\"", "CODE/B//CODE/A//", "1.1"},
        {"(6),NF1 = \"A\"", "CODE/B//CODE/A//", ""},
        {"(6),0F1 = \"A\"", "CODE/A//", "1"},
        {"(6)F1 = [5]F1", "DATE/A//CODE/A//CODE/B//", "3.1"},
        {"(6)F1 = [6],T", "CODE/1//CODE/3//", "2.1"},
        {"(6)F1 = [6]F2,T", "CODE/-/X//CODE/2/X//", "2.1"},
        {"(1)F1 = [4],T", "MSGID/1//{POS/1//NAR/A//}{POS/1//NAR/B//}", "1.1"},
        {"(1)F1 = [3S][4],T", "MSGID/1//{POS/1//NAR/A//}{POS/1//NAR/B//}", ""},
        {"(2)F2,0 = \"A\"", "UNIT/1/A/B/C/D//", "1.2"},
    });
}

TEST_F(SnEvaluation, ChoosesAmongFieldsThatRepeat) {
    // Fields of one repeating group are compared with each other: in "7ROWS/1/2/5/4//" 1 < 2 holds
    // and 5 < 4 does not, hence "1.3". "@=" counts occurrences, so "UNIT/1/A/B/R/C//" has two of
    // F2.
    Check({
        {"(2)F2 M", "UNIT/1/A/B/-/C//", "1.4"},
        {"(2)F2 = \"A\"", "UNIT/1/A/B/X/C//", "1.4"},
        {"(2)F2,L = \"R\"", "UNIT/1/A/B/R/C//", ""},
        {"(2)F2,L = \"R\"", "UNIT/1/R/B/A/C//", "1.4"},
        {"(2)F2,2 M", "UNIT/1/A/B/R/C//", ""},
        {"(6)F1,1 > 3", "CODE/-2//", "1.1"},
        {"(2)F2,2 M", "UNIT/1/A/B//", "1"},
        {"(2)F3 M ([2]F2 = \"A\")", "UNIT/1/A/-/B/-/A/-//", "1.3 1.7"},
        {"(2)F2 @= 2", "UNIT/1/A/B/R/C//UNIT/1/A//", "2"},
        {"(2)F2 @= [6]", "UNIT/1/A/B/R/C//CODE/1//CODE/2//", ""},
        {"(2)F2 @= [6]", "UNIT/1/A/B/R/C//CODE/1//", "1"},
        {"(2)F2 @= [2]F1", "UNIT/2/A/B/R/C//UNIT/1/A/B/R/C//", "2"},
        {"(2)FG P", "UNIT/1//UNIT/1/A//", "2"},
        {"(7)F1 < [7]F2", "7ROWS/1/2/5/4//", "1.3"},
        {"(7)F1 < [7]FG,1F2", "7ROWS/1/2/5/4//", ""},
        {"(7)F1 < [7]F2,1", "7ROWS/1/2/5/4//", "refused"},
    });
}

TEST_F(SnEvaluation, PairsOccurrences) {
    // ",A" on both sides pairs first with first and second with second, and an occurrence without
    // a partner is not judged. ",P" looks one back: UNIT/1/A/B/C/D has two groups, which equals
    // the 2 in field 1 of the UNIT before it. The first UNIT has nothing to compare with.
    Check({
        {"(6),AF1 = [8],AF1", "CODE/A//CODE/B//RMKS/A//RMKS/C//", "2.1"},
        {"(6),AF1 = [8],AF1", "CODE/A//CODE/B//RMKS/A//", ""},
        {"(6),AF1 < [6],PF1", "CODE/1//CODE/0//CODE/3//", "3.1"},
        {"(6)F1 < [6],PF1", "CODE/1//CODE/0//CODE/3//", ""},
        {"(6)F1 = [8],NF1", "CODE/A//CODE/C//RMKS/A//RMKS/B//", "2.1"},
        {"(6) @= 2", "CODE/A//", "-"},
        {"(2)F2 @= [2],PF1", "UNIT/2/A/B//UNIT/1/A/B/C/D//UNIT/5/A/B//", ""},
        {"(2)F2 @= [2],PF1", "UNIT/2/A/B//UNIT/1/A/B//UNIT/5/A/B/C/D//", "2 3"},
        {"(5)F2 @= [6],PF1", "DATE/1//CODE/A//CODE/B//", "refused"},
        {"(2)F2 @= [2],T", "UNIT/1/A/B//UNIT/1/A/B//", "2"},
        {"(6)F1,T = \"A\"", "CODE/A//CODE/B//", "2.1"},
        {"(2)F2,T = \"A\"", "UNIT/1/A/B/X/C//", "1.4"},
        {"(2)FG,TF2 = \"A\"", "UNIT/1/A/B/X/C//", "1.4"},
        {"(6),TF1 M", "CODE/A//CODE/-//", "2.1"},
        {"(3S),L(4)M", "{POS/1//NAR/A//}{POS/2//}", "s3"},
        {"(3S),2(4)M", "{POS/1//NAR/A//}{POS/2//}", "s3"},
        {"(3S),N(4)M", "{POS/1//}DATE/1//", "s1"},
        {"(3S)(4),TF2 M", "{POS/1//NAR/A//NAR/A/B//}", "2"},
        {"(6) @> [8]", "CODE/A//CODE/B//RMKS/A//", ""},
        {"(6) @> [8]", "CODE/A//RMKS/A//", "-"},
        {"(5)F1 = [6],AF1", "DATE/B//CODE/A//CODE/B//", ""},
        {"(5)F1 = [6],AF1", "DATE/C//CODE/A//CODE/B//", "1"},
        // The letter picks one for all, ",N" one for each.
        {"(6)F1 = [8],AF1", "CODE/A//CODE/B//CODE//RMKS/A//RMKS/B//", "1 2"},
        {"(6)F1 = [8],NF1", "CODE/A//CODE/B//CODE//RMKS/A//RMKS/B//", ""},
        {"(6),AF1 = [8],AF1 / \"B\"", "CODE/A//CODE/B//CODE/C//RMKS/A//RMKS/X//RMKS/X//", "3"},
        {"(2)F2 @= [4],T", "UNIT/1/A/B//", ""},
        {"(4)F1 @= [3S],T", "{POS/1//NAR/A//}{POS/1//NAR/B//}", "4"},
    });
}

/// Segment with segment, set with set, then field with field.
TEST_F(SnEvaluation, PairsTheOutermostOccurrencesFirst) {
    // The layouts repeat a set, a field group within a set, and a segment, so that each level of
    // pairing is tried.
    const char *sets = "MSGID/O BRAVO+/O/O INDIA+/O/O", *fields = "MSGID/O BRAVO+/O/(O/O) INDIA+/O/(O/O)",
               *segments = "MSGID/O {JULI/O BRAVO+/O}+ {KILO/O INDIA+/O}+";
    // In the first case the first BRAVO has no F2. Pairing fields across sets would hold its
    // successor's 2 against the 1 of the first INDIA and fail. With sets paired first, that 1 has
    // no partner and 2 meets 2.
    Check({
        {"(3)F2,A = [2]F2,A", "BRAVO/A//BRAVO/B/2//INDIA/A/1//INDIA/B/2//", "", sets},
        {"(3)F2,A = [2]F2,A", "BRAVO/A//BRAVO/B/2//INDIA/A/1//INDIA/B/3//", "4.2", sets},
        {"(3)F2,A = [2]F2,A", "BRAVO/A/1/1//BRAVO/B/2//INDIA/A/1//INDIA/B/2/2/3//", "", fields},
        {"(3)F2,A = [2]F2,A", "BRAVO/A/1/1//BRAVO/B/2/2/3//INDIA/A/1//INDIA/B/2/2/4//", "4.4", fields},
        {"(5),AF1 = [3],AF1", "{JULI/1//}{JULI/2//BRAVO/2//}{KILO/1//INDIA/1//}{KILO/2//INDIA/2//}", "",
         segments},
        {"(5),AF1 = [3],AF1", "{JULI/1//}{JULI/2//BRAVO/2//}{KILO/1//INDIA/1//}{KILO/2//INDIA/3//}", "7.1",
         segments},
    });
}

TEST_F(SnEvaluation, AsksEachOccurrenceForTheOneBefore) {
    // The first occurrence has none before it, so the first CODE is never asked for F2. In "2 4 5"
    // the POS that opens the second segment is asked as well: for this condition the one before
    // may stand in another segment.
    Check({
        {"(6)F2 M ([6],P @)", "CODE/A//CODE/A//CODE/A/B//", "2"},
        {"(6)F2 M ([6],PF1 = \"A\")", "CODE/A//CODE/B//CODE/C//", "2"},
        {"(6)F2 M ([6]F1,P = \"A\")", "CODE/A//CODE/B//CODE/C//", "2"},
        {"(3)F2 M ([3],P @)", "{POS/1//POS/2//POS/3/1//}{POS/4//POS/5//}", "2 4 5"},
        {"(3),PF1 = \"1\"", "{POS/1//}{POS/2//}{POS/3//}", "2.1"},
        {"(1)F1 M ([2]F2,P = \"A\")", "MSGID//UNIT/1/A/B/A/B/C/B//", "1"},
        {"(1)F1 M ([2]F2,P = \"A\")", "MSGID//UNIT/1/A/B/C/B/C/B//", ""},
    });
}

/// Whoever calls a segment by a set that opens none means one that never occurs.
TEST_F(SnEvaluation, KnowsNoOccurrenceOfSegmentsThatAreNone) {
    // NAR stands in a segment but does not open it, and CODE stands in none. M therefore always
    // finds such a segment missing, P is never broken, and "!@" holds.
    Check({
        {"(4S)M", "{POS/1//NAR/A//}", "-"},
        {"(6S)P", "CODE/A//", ""},
        {"(6S)(6)M", "CODE/A//", "-"},
        {"(5)P ([4S]!@)", "{POS/1//NAR/A//}DATE/1//", "3"},
        {"(5)P ([6S][6]@)", "DATE/1//CODE/A//", ""},
    });
}

TEST_F(SnEvaluation, SaysWhyItRefusesARule) {
    // The reasons are matched as parts of the logged line, so their spelling must be that of the
    // log, "supscript" included.
    const struct {
        const char *rule, *reason;
    } cases[] = {
        {"(6),AF1 = [8],BF1", "illegal use of corresponding subscript"},
        {"(6),L @= 2", "illegal use of subscript"},
        {"(6),AF1 = [8],AF1,B", "more than one corresponding supscript on an operand"},
        {"(6)F1 = [8]F1", "meaningless rule -comparing two repeatable components"},
        {"(6) @> [6],PF1", "meaningless use of previous subscript"},
        {"(1)M ([6],AF1 = [8],BF1)", "corresponding subscript do not match"},
        {"(3S)M (F1 @)", "no set number is specified"},
        {"(996)M", "no set 996"},
        {"(99)M", "no set 99"},
        {"(0)M", "no set 0"},
        {"(1)M ([0]@)", "no set 0"},
        {"(6)F1,T = [6]F1,T", "a field cannot be compared with itself"},
    };
    for (const auto& c : cases) {
        // The log is shared by all cases, so only its growth shows that this rule added exactly
        // one message.
        const std::size_t before = log_.Messages().size();
        EXPECT_EQ(Judge(c.rule, "MSGID/A//CODE/A//CODE/B//RMKS/A//RMKS/B//"), "refused") << c.rule;
        // ASSERT ends the test here, so that back() is not asked for a message that was never
        // logged.
        ASSERT_EQ(log_.Messages().size(), before + 1) << c.rule;
        EXPECT_NE(log_.Messages().back().find(c.reason), std::string::npos) << log_.Messages().back();
    }
}

TEST_F(SnEvaluation, KnowsFieldsWithoutDataInSomeClasses) {
    // In class type 4 a field holding "-" breaks neither M nor P. Under the type 1 that Judge()
    // uses by default, the same message breaks "(6)F1 M" at "1.1".
    EXPECT_EQ(Judge("(6)F1 M", "CODE/-//", 4), "");
    EXPECT_EQ(Judge("(6)F1 P", "CODE/-//", 4), "");
    EXPECT_EQ(Judge("(6)F1 QP ([1]@)", "CODE/-//", 4), "");
}

TEST_F(SnEvaluation, FindsItsWayOutOfSegmentsThatOpenWithSegments) {
    // NAR is set 3, TOTAL 4 and RMKS 5. POS opens both the inner and the outer segment, and "(2S)"
    // means the outer: the rule with P reports s2 and s7, not s4, where only an inner one begins.
    const char* sets = "MSGID/O {{POS/O/O NAR/O/O}+ TOTAL/O}+ RMKS/O";
    const char* message = "MSGID/A//{{POS/1//NAR/1//}{POS/2//NAR/1/2//}TOTAL/2//}{{POS/3//NAR/3//}}RMKS/X//";
    const struct {
        const char* rule;
        const char* broken;
    } cases[] = {
        {"(3)F2 M", "3 8"},
        {"(3)F2 M ([4]@)", "3"},
        {"(4)M ([3]@)", "s7"},
        {"(2S)P ([5]@)", "s2 s7"},
        {"(3)F2 M ([5]F1 = \"X\")", "3 8"},
        {"(3)F1 = [5]F1", "3.1 5.1 8.1"},
        {"(2S)(3)F2 P", "5.2"},
    };
    for (const auto& c : cases) EXPECT_EQ(Judge(c.rule, message, 1, sets), c.broken) << c.rule;
}

TEST_F(SnEvaluation, JudgesEachSegmentByWhatStandsInIt) {
    // Each layout puts a segment, a repeated set or a missing first set where a search that looks
    // at one level only would miss it.
    const char *lacksFirst = "MSGID/O {{FOXT/O} {CHARL/O} KILO/O}+ JULI/O",
               *outerAndInner = "MSGID/O {JULI/O BRAVO+/O {INDIA/O}+}+", *repeated = "MSGID/O {INDIA/O/(O)}+",
               *nested = "MSGID/O {JULI/O {INDIA/O/O}+}+";
    // A count is taken for each inner segment by itself: one INDIA against the two BRAVO around it
    // breaks "@=" in both, hence "s4 s5". With a single BRAVO the counts agree, and "@!" is broken
    // instead.
    Check({
        // FOXT is missing: its segment is, too, and the one around begins with CHARL.
        {"(5)F1 = [3]F1,A", "MSGID/B//{{CHARL/A//}}JULI/A//", "", lacksFirst},
        {"(5)P (([3]F1,A @) & ([3]F1,A @))", "MSGID/B//{{CHARL/A//}}JULI/A//", "3", lacksFirst},
        {"(4)M", "{{CHARL/A//}}{{FOXT/A//}KILO/A//}", "s1", lacksFirst},
        {"(3)F1 = [1]F1", "MSGID/B//{{CHARL/A//}}", "2.1", lacksFirst},
        {"(5)P ([3]@)", "{{CHARL/A//}}JULI/A//", "2", lacksFirst},
        {"(4) @= [3]", "{JULI/1//BRAVO/1//BRAVO/2//{INDIA/1//}{INDIA/2//}}", "s4 s5", outerAndInner},
        {"(4) @! [3]", "{JULI/1//BRAVO/1//BRAVO/2//{INDIA/1//}{INDIA/2//}}", "", outerAndInner},
        {"(4) @! [3]", "{JULI/1//BRAVO/1//{INDIA/1//}{INDIA/2//}}", "s3 s4", outerAndInner},
        // The first one in its segment has none before it.
        {"(2)F2 @= [2],PF1", "{INDIA/9//}{INDIA/1/A//}", "", repeated},
        // Whatever stands between the two of them.
        {"(1)F1 = [3],AF1", "MSGID/B//{JULI/1//{INDIA/A//}{INDIA/B//}}", "", nested},
        {"(1)F1 = [3],AF1", "MSGID/C//{JULI/1//{INDIA/A//}{INDIA/B//}}", "1", nested},
        {"(2S)(3)F1 = \"A\" / \"B\"", "{JULI/1//{INDIA/A//}{INDIA/B//}{INDIA/C//}}", "4", nested},
    });
}

TEST_F(SnEvaluation, ComparesWithTheNoDataMarkerAsWithAnyText) {
    // Here "-" is compared like any other text, so "A" breaks a rule that demands it. With several
    // values to choose from, the finding names the set and not the field, hence "2" and not "2.1".
    Check({
        {"(5)P ([6]F1 != \"-\")", "DATE/1//CODE/A//", "1"},
        {"(5)P ([6]F1 != \"-\")", "DATE/1//CODE/-//", ""},
        {"(6)F1 = \"-\"", "CODE/A//CODE/-//", "1.1"},
        {"(6)F1 = \"A\" / \"-\"", "CODE/A//CODE/B//CODE/-//", "2"},
    });
}

TEST_F(SnEvaluation, AsksWhetherACountEqualsAValue) {
    // "UNIT/2/A/B/C/D//" has two occurrences of F2 and a 2 in F1, so DATE is required. With 1 in
    // F1 the condition fails, and QP turns to prohibiting it.
    Check({
        {"(5)QP ([2]F2 @= [2]F1)", "UNIT/2/A/B/C/D//DATE/1//", ""},
        {"(5)QP ([2]F2 @= [2]F1)", "UNIT/1/A/B/C/D//DATE/1//", "2"},
    });
}

TEST_F(SnEvaluation, TakesTheSameLetterForTheSameOccurrence) {
    // The occurrence of CODE that equals DATE must be the one that has "B" in F2. If the two facts
    // are spread over two CODE sets, the conditions do not hold together.
    const char* rule = "(8)P (([5]F1 = [6],AF1) & ([6],AF2 = \"B\"))";
    Check({
        {rule, "DATE/1//CODE/1/B//CODE/2/C//RMKS/X//", "4"},
        {rule, "DATE/1//CODE/1/C//CODE/2/B//RMKS/X//", ""},
    });
}

TEST_F(SnEvaluation, ReportsOnlyWhatIsAtFault) {
    // Under ",0" no occurrence may equal "A", so only the CODE that does is named, not the one
    // with "B".
    Check({
        {"(6),AF1 P", "CODE/A//CODE//", "1.1"},
        {"(6),0F1 = \"A\"", "CODE/A//CODE/B//", "1"},
    });
}

/// None of these keeps the host waiting.
TEST_F(SnEvaluation, EndsWithHostileRules) {
    EXPECT_EQ(Judge("(1S)(2S)(3)M", "{ALT//MID//}", 1, "{TOP/O |ALT/O MID/O}+"), "refused");
    std::string many = "(1)M (([1]F1 = \"A\")", codes;
    for (int i = 0; i < 100'000; ++i) many += i % 2 ? "&([6]F1 = \"A\")" : "/([8]@)";
    // Only the parsing is settled here: the evaluation may judge or refuse a rule with 100,001
    // conditions, as long as it comes to an end.
    EXPECT_NE(Judge(many + ")", "MSGID/A//CODE/A//"), "no rule");
    std::string deep = "[6]F1 = \"A\"";
    for (int i = 0; i < 1000; ++i) deep = '(' + deep + ')';
    // A thousand needless parentheses change nothing: CODE has "A", so the missing DATE is
    // reported.
    EXPECT_EQ(Judge("(5)M " + deep, "CODE/A//"), "-");
    std::string stars;
    for (int i = 0; i < 500; ++i) stars += "\"A\"*";
    // 500 wildcards against 5000 times "A" allow a vast number of ways to split the text. None can
    // succeed without a "B", so trying them all would not end in reasonable time.
    EXPECT_EQ(Judge("(6)F1 = " + stars + "\"B\"", "CODE/" + std::string(5000, 'A') + "//"), "1.1");
    // Holding 5000 CODE sets against 5000 RMKS sets means up to 25 million pairs. The WorkLimit in
    // Judge() stops this with an exception instead of a refusal.
    for (int i = 0; i < 5000; ++i) codes += "CODE/A//RMKS/A//";
    EXPECT_THROW(Judge("(6)F1 = [8],NF1", codes), TakesTooLong);
}

}  // namespace
}  // namespace Legacy
