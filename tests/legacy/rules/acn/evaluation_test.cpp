#include <utility>

#include <gmock/gmock.h>

#include "legacy/rules/acn/context.h"
#include "legacy/rules/acn/parser.h"
#include "legacy/rules/fixture.h"
#include "runtime/log_file.h"

namespace Legacy {
namespace {

/// What a rule says, with the place: number of the set, and position of the field. '?' is undetermined,
/// "none" no verdict; for a wrong rule what the log says.
std::string Judge(const TestDefinition& definition, const Dunex::Engine::MtfNode* tree,
                  const std::string& rule, const AcnRange& range = {}) {
    LogFile log;
    WorkLimit work;
    AcnContext context(definition.index, tree, work);
    const std::vector<AcnRule> rules = ParseAcnRules(rule + ';', "M");
    if (!log.Messages().empty()) return "cannot be read";
    std::optional<AcnValue> value;
    try {
        value = rules.at(0).Judge(context, range);
    } catch (const TakesTooLong&) {
        return "too long";
    }
    if (!log.Messages().empty()) {
        const std::string line = log.Messages().at(0);
        return "wrong:" + line.substr(line.find("rule 0:") + 7);
    }
    if (!value) return "none";
    std::string text = value->IsInvalid() ? "?"
                       : value->type() == AcnValueType::Boolean
                           ? value->Is(true) ? "true" : "false"
                           : Apply(AcnOperator::ToSymbol, {&*value, 1}).Text();
    const AcnPlace& place = value->origin.place;
    if (place.IsPositioned()) text += " " + std::to_string(place->setNumber);
    if (place->fieldNumber) text += "/" + std::to_string(place->fieldNumber);
    return text;
}

std::string Judge(const TestDefinition& definition, const TestMessage& message, const std::string& rule,
                  const AcnRange& range = {}) {
    return Judge(definition, message.Tree(), rule, range);
}

TEST(AcnValues, FollowTheRulesOfTheirTypes) {
    const TestDefinition definition("MSGID/M");
    const TestMessage message(definition, "MSGID/A//");
    const struct {
        std::string rule, outcome;
    } cases[] = {
        {"2147483647 + 1", "-2147483648"},
        {"-7 / 2", "-3"},
        {"-7 remainder 2", "-1"},
        {"(-2147483647 - 1) / -1", "-2147483648"},
        {"(-2147483647 - 1) remainder -1", "0"},
        {"7 / 0", "?"},
        {"7 remainder 0", "?"},
        {"1.0 / -0.0", "?"},
        {"1.5 * 2.0", "3.000000"},
        {"1 = 1.0",
         "wrong: In the comparison  the operands are not of same type or the type is illegal, the type "
         "shall be float or integer, or symbol"},
        {"\"ab\" < \"abc\"", "true"},
        {"\"Å\" > \"z\"", "true"},
        {"1 / 0 = 1", "?"},
        {"1 / 0 = 1 and false", "false"},
        {"1 / 0 = 1 or false", "?"},
        {"true xor 1 / 0 = 1", "?"},
        {"true xor true", "false"},
        {"false and 1", "false"},
        {"true and 1", "wrong: In a logical expression an operand is not of type boolean"},
        {"size of \"KØGE\"", "4"},
        {"extract(\"KØGE\", 2, 2)", "ØG"},
        {"extract(\"ABCDE\", 5, 1) ++ extract(\"ABCDE\", 3, 0)", "E"},
        {"extract(\"ABCDE\", 1, 0)", "?"},
        {"extract(\"ABCDE\", 5, 2)", "?"},
        {"extract(\"ABCDE\", 5, -1)", "?"},
        {"convert \"12 K\" to integer", "12000"},
        {"convert \"2.5 M\" to float", "2500000.000000"},
        {"convert \"12K\" to integer", "?"},
        {"convert \"-5\" to integer", "?"},
        {"convert \"1.5\" to integer", "?"},
        {"convert \"\" to integer", "0"},
        {"convert \" X\" to integer", "0"},
        {"convert 2147483646.9 to integer", "2147483646"},
        {"convert 2147483647.0 to integer", "?"},
        {"convert -9000M * 1.0 to integer", "wrong: In the arithmetical expression  the operands are not of "
                                            "same type or the type is illegal, the "
                                            "type shall be integer, or float - except for remaining"},
        {"convert -9000.0M to integer", "-2147483648"},
        {"convert 1 to symbol ++ \"\"", "1"},
        {"\"A\" matches A", "none"},
        {"when false : 1", "true"},
        {"when 1 / 0 = 1 : false", "?"},
        {"when 1 : true",
         "wrong: In when 1 : true a operand required to be of type boolean is of an illegal type"},
        {"if false then true else 1 = 2", "false"},
        {"with value of 1 + 2 named N : N * N", "9"},
        {"with value of 1 named N : with value of 2 named N : N",
         "wrong: The abbreviation N is already in use"},
        {"N = 1", "wrong: The abbreviation N is used but not defined"},
        {"with value of 1 named N : N[1] = 1",
         "wrong: N[1] is not repeatable but it has a subscript in a reference"},
    };
    for (const auto& c : cases) EXPECT_EQ(Judge(definition, message, c.rule), c.outcome) << c.rule;
}

TEST(AcnConditions, FindTheirPlacesInTheMessage) {
    // Rows: MSGID 1, SHIP 2, HOLD 4 and BOX 5 in the segments of row 3, RMKS 7. BOX repeats its fields.
    const TestDefinition definition("MSGID/M SHIP/Oi/O/OfO/Ox {HOLD/M BOX+/(Oi/O)}+ RMKS/O");
    const TestMessage full(definition,
                           "MSGID/A//SHIP/12/-/1.5/X//{HOLD/1//BOX/5/A/6/B/7//BOX/8//}{HOLD/2//BOX/9/UNK//}");
    const TestMessage small(definition, "MSGID/A//SHIP/UNK//{HOLD/1//}");
    const std::string box = "#UI3 HOLDS[1].#US5 BOX[1]", number = box + ".#UF1 NO", mark = box + ".#UF2 MARK";
    const struct {
        std::string rule, inFull, inSmall;
    } cases[] = {
        // Presence
        {"#US2 SHIP is present", "true 2", "true 2"},
        {"#US7 RMKS is absent", "true", "true"},
        {"#US2 SHIP.#SF4 F1 is absent", "false 2/4", "true 2/4"},
        {"#US7 RMKS.#SF1 F1 is present", "false", "false"},
        // In each segment, and added up over them
        {"#US5 BOX is present", "true 4", "false 3"},
        {"repetitions of #US5 BOX", "3 4", "0 3"},
        {"repetitions of #UI3 HOLDS", "2 3", "1 3"},
        {"repetitions of " + number, "3 4/1", "0 3"},
        {"repetitions of " + number + "[2]", "1 4/3", "0 3"},
        {"repetitions of " + box + " field group", "3 4/1", "0 3"},
        // Values, with the type of the reference or that of the catalogue
        {"#US2 SHIP.#UF1 F1 + 1", "13 2/1", "1 2/1"},
        {"#US2 SHIP.#SF1 F1", "12 2/1", "UNK 2/1"},
        {"#US2 SHIP.#UF3 F1", "1.500000 2/3", "? 2"},
        {"#US2 SHIP.#UF4 F1", "? 2/4", "? 2"},
        {"#US2 SHIP.#BF1 F1",
         "wrong: In F1 the type of an operand is illegal, the type shal be either integer, float, or symbol",
         "wrong: In F1 the type of an operand is illegal, the type shal be either integer, float, or symbol"},
        {number + "[3] = 7", "true 4/5", "? 3"},
        {number + "[0] = 5", "true 4/1", "? 3"},
        {number + "[4] = 5", "? 4", "? 3"},
        {"#US5 BOX.#UF1 NO = 5", "?", "?"},
        // Markers
        {"#US2 SHIP.#SF2 F1 is nodata", "true 2/2", "false 2/2"},
        {"#US2 SHIP.#SF1 F1 is unknown", "false 2/1", "true 2/1"},
        {"#US2 SHIP.#SF2 F1 is defined", "false 2/2", "false 2/2"},
        {"#US2 SHIP is defined", "wrong: The reference is not a field reference SHIP",
         "wrong: The reference is not a field reference SHIP"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(Judge(definition, full, c.rule), c.inFull) << c.rule;
        EXPECT_EQ(Judge(definition, small, c.rule), c.inSmall) << c.rule;
    }
}

TEST(AcnConditions, ReadNumbersAsTheMessageWritesThem) {
    TestDefinition definition("SHIP/Oi/Oi/Of");
    definition.index.decimalPoint = ',';
    const TestMessage message(definition, "SHIP/-12/-/4,5//");
    const struct {
        const char *rule, *outcome;
    } cases[] = {
        {"#US1 SHIP.#UF1 F1 < 0", "true 1/1"},        {"#US1 SHIP.#UF1 F1 is nodata", "false 1/1"},
        {"#US1 SHIP.#UF1 F1 is defined", "true 1/1"}, {"#US1 SHIP.#UF2 F1 >= 20", "? 1/2"},
        {"#US1 SHIP.#UF2 F1 is nodata", "true 1/2"},  {"#US1 SHIP.#SF2 F1 = \"-\"", "true 1/2"},
        {"#US1 SHIP.#UF3 F1", "4.500000 1/3"},
    };
    for (const auto& c : cases) EXPECT_EQ(Judge(definition, message, c.rule), c.outcome) << c.rule;
}

TEST(AcnConditions, BindLettersToPlacesValuesAndNumbers) {
    const TestDefinition definition("MSGID/M SHIP/Oi/O/OfO/Ox {HOLD/M BOX+/(Oi/O)}+ RMKS/O");
    const TestMessage message(
        definition, "MSGID/A//SHIP/12/-/1.5~2//{HOLD/1//BOX/5/A/6/B/7//BOX/8//}{HOLD/2//BOX/9/UNK//}");
    const std::string hold = "#UI3 HOLDS", box = hold + "[1].#US5 BOX[1]";
    const struct {
        std::string rule, outcome;
    } cases[] = {
        // Alternatives and types
        {"#US2 SHIP.#UF3 F1 is #UA4 FEET", "true 2/3"},
        {"#US2 SHIP.#UF3 F1 is #UA3 METERS", "false 2/3"},
        {"#US2 SHIP.#UF4 F1 is #UA5 TEXT", "false 2"},
        {"#US2 SHIP.#UF1 F1 is integer", "true 2/1"},
        {"#US2 SHIP.#UF4 F1 is integer", "false 2"},
        {"#US2 SHIP is integer", "wrong: The reference is not a field reference SHIP is integer"},
        {"select #US2 SHIP.#SF3 F1 from case #UA3 AA, #UA4 BB as W : W = \"1.5\" end", "true 2/3"},
        {"select #US2 SHIP.#SF2 F1 from case #UA2 AA : true case nodata : false end", "false 2/2"},
        {"select #US2 SHIP.#SF4 F1 from case absent : 1 others : 2", "1 2"},
        {"select #US2 SHIP.#SF3 F1 from case #UA3 AA : true end",
         "wrong: In select SHIP.F1 from case AA : true end all alternatives are not represented and an other "
         "clause is required"},
        // Letters for places
        {"with #US2 SHIP named S : S.#UF1 F1 = 13", "false 2/1"},
        {"with " + box + " named B : repetitions of B.#UF1 NO", "3 4/1"},
        {"with " + hold + "[2] named H : H.#US5 BOX is absent", "false 7"},
        {"with #US2 SHIP.#SF4 F1 named D : D is absent and not (D is defined) and D is absent", "true 2/4"},
        {"with #US2 SHIP.#SF4 F1 named D : with D named E : select E from case absent : E is present end",
         "false 2/4"},
        // Numbers of occurrences
        {"for all " + hold + " indexed by I : " + hold + "[I].#US4 HOLD.#SF1 NO = convert I to symbol",
         "true 3"},
        {"for all " + hold + " indexed by I : " + hold + "[I].#US5 BOX[2] is present", "false 6"},
        {"for some " + box + ".#UF2 NO indexed by I : " + box + ".#SF2 NO[I] = \"B\"", "true 4/4"},
        {"for none " + box + ".#UF2 NO indexed by I : " + box + ".#SF2 NO[I] = \"B\"", "false 4/4"},
        {"for all #US7 RMKS indexed by I : false", "true"},
        {"for some #US7 RMKS indexed by I : true", "false"},
        {"for all #US2 SHIP.#SF4 F1 indexed by I : false", "true 2"},
        {"with value of 1 named I : for all #US7 RMKS indexed by I : true",
         "wrong: The abbreviation I is already in use"},
        {"for all #US2 SHIP indexed by I : I",
         "wrong: In a quantification the expression for all SHIP indexed by I : I is not of type boolean"},
        // References that do not fit the definition
        {hold + ".#US4 HOLD is present",
         "wrong: HOLDS.HOLD is repeatable but has a subelement and no subscript in a reference"},
        {hold + "[\"A\"].#US4 HOLD is present", "wrong: \"A\" subscript is not of type integer"},
        {"#UF1 NO is present", "wrong: The message reference NO is not defined in the scope"},
        {"#US2 SHIP.#US1 MSGID = 1", "wrong: The message reference  is not defined in the scope"},
        {"#US2 SHIP.#UA1 AA = 1", "wrong: The message reference  is not defined in the scope"},
        {hold + "[1].#UF1 NO = 1", "wrong: A field or field group is referenced outside a set reference"},
    };
    for (const auto& c : cases) EXPECT_EQ(Judge(definition, message, c.rule), c.outcome) << c.rule;
}

TEST(AcnConditions, GiveEachOccurrenceTheTypeOfItsOwnFormat) {
    const TestDefinition definition("SHIP+/OfOi BOX/(OfOi)");
    const TestMessage message(definition, "SHIP/4.5//SHIP/15~2//BOX/4.5/15~2//");
    const struct {
        std::string rule, outcome;
    } cases[] = {
        {"for all #US1 SHIP indexed by I : #US1 SHIP[I].#UF1 DRAFT is float", "false 2/1"},
        {"with #US2 BOX.#UF1 NO named N : N[2] is integer", "true 3/2"},
        {"with #US2 BOX.#SF1 NO named N : N[2] is symbol", "true 3/2"},
    };
    for (const auto& c : cases) EXPECT_EQ(Judge(definition, message, c.rule), c.outcome) << c.rule;
}

TEST(AcnConditions, CountWhatTheMessageLacksOnlyAsPartOfAGroup) {
    const TestDefinition definition("BOX/(O/O)");
    const std::string rules[] = {
        "#US1 BOX field group is present", "repetitions of #US1 BOX field group",
        "for all #US1 BOX.#SF2 MARK indexed by I : #US1 BOX.#SF2 MARK[I] is present"};
    const auto judge = [&](const TestMessage& message) {
        std::string outcome;
        for (const std::string& rule : rules) outcome += Judge(definition, message, rule) + ", ";
        return outcome;
    };
    const TestMessage empty(definition, "BOX//"), half(definition, "BOX/1/A/2//");
    EXPECT_EQ(judge(empty), "false 1, 0 1, true 1, ");
    EXPECT_EQ(judge(half), "true 1/1, 2 1/1, false 1/4, ");
    empty.Tree()->GetFirstChild()->SetAbsent(false);  // as in a draft or a binary message
    EXPECT_EQ(judge(empty), "false 1, 0 1, true 1, ");
    empty.Tree()->GetFirstChild()->GetFirstChild()->SetValue("1");  // as a host does in a form
    EXPECT_EQ(judge(empty), "true 1/1, 1 1/1, false 1/2, ");
}

TEST(AcnConditions, CountEmptyRowsInFrontOfOthers) {
    const TestDefinition definition("BOX/(O/O)");
    const TestMessage message(definition, "BOX/1/A/2/B/3/-//");
    const std::string rule = "for all #US1 BOX.#SF2 MARK indexed by I : "
                             "when #US1 BOX.#SF1 NO[I] is present : #US1 BOX.#SF2 MARK[I] = \"A\"";
    const auto empty = [](const Dunex::Engine::MtfNode* row) {
        for (auto* field = row->GetFirstChild(); field; field = field->next) field->SetValue(nullptr);
    };
    const Dunex::Engine::MtfNode* const second = message.Tree()->GetFirstChild()->next;
    empty(second);
    EXPECT_EQ(Judge(definition, message, rule), "false 1/6");
    EXPECT_EQ(Judge(definition, message, "repetitions of #US1 BOX field group"), "3 1/1");
    empty(second->next);
    EXPECT_EQ(Judge(definition, message, rule), "true 1/2");
    EXPECT_EQ(Judge(definition, message, "repetitions of #US1 BOX field group"), "1 1/1");
}

TEST(AcnConditions, FindFieldsBehindRepeatedOnes) {
    using namespace Dunex::Engine;
    const TestDefinition definition("BOX/O/(O)/O/O");
    const TestMessage message(definition, "BOX/1/2/3//");
    MtfNode* const last = message.Tree()->GetFirstChild()->next->next->next;
    last->SetValue("4");
    // Another field repeats for itself, as in binary messages.
    MtfNode* const group = CreateFieldGroupNode(1, 4);
    group->AddChild(std::exchange(last->next, group))->SetValue("5");
    EXPECT_EQ(Judge(definition, message, "#US1 BOX.#SF2 NUMBER[2] = \"3\""), "true 1/3");
    EXPECT_EQ(Judge(definition, message, "#US1 BOX.#SF3 REMARK = \"4\""), "true 1/4");
    EXPECT_EQ(Judge(definition, message, "#US1 BOX.#SF4 REMARK[1] = \"5\""), "true 1/5");
}

TEST(AcnConditions, FindSegmentsInATreeOfTheContentOfOne) {
    const TestDefinition definition("{HOLD/M {OWNER/M BOX+/O}+ }+");
    const TestMessage message(definition, "{HOLD/1//{OWNER/A//BOX/1//}{OWNER/B//}}");
    const Dunex::Engine::MtfNode* content = message.Tree()->GetFirstChild();
    EXPECT_EQ(Judge(definition, content, "#US2 HOLD is present"), "true 1");
    EXPECT_EQ(Judge(definition, content, "repetitions of #US5 BOX"), "1 3");
    EXPECT_EQ(Judge(definition, content, "#US5 BOX is present"), "false 4");
    const AcnRange range{.partial = true, .first = 1, .last = 7, .around = 1};
    EXPECT_EQ(Judge(definition, content, "#UI1 HOLDS is present", range), "?");
    EXPECT_EQ(Judge(definition, content, "#US2 HOLD is present", range), "true 1");
}

TEST(AcnConditions, CountInOneSegmentOnlyWhatNoOtherCanHave) {
    const struct {
        const char *definition, *count;
        int around;
    } cases[] = {{"{HOLD/M BOX+/O}+", "?", 1},
                 {"{HOLD/M BOX+/O}", "2 2", 1},
                 {"{SHIP/M {HOLD/M BOX+/O}}+", "?", 3},
                 {"{SHIP/M {HOLD/M BOX+/O}}", "2 2", 3}};
    for (const auto& test : cases) {
        const TestDefinition definition(test.definition);
        const std::string hold = "{HOLD/1//BOX/1//BOX/2//}";
        const TestMessage message(definition, test.around == 1 ? hold : "{SHIP/1//" + hold + "}");
        const Dunex::Engine::MtfNode* segment = message.Tree();
        if (test.around != 1) segment = segment->GetFirstChild()->next;
        const int last = definition.index.FindSet(test.around)->lastRow;
        const AcnRange range{.partial = true, .first = test.around, .last = last, .around = test.around};
        const std::string box = "repetitions of #US" + std::to_string(test.around + 2) + " BOX";
        EXPECT_EQ(Judge(definition, segment->GetFirstChild(), box, range), test.count) << test.definition;
    }
}

TEST(AcnConditions, AreUndeterminedOutsideOfTheRowsThatAreJudged) {
    const TestDefinition definition("MSGID/M SHIP+/O RMKS/O DECL/O");
    const TestMessage message(definition, "SHIP/1//SHIP/2//RMKS/A//");
    const AcnRange range{.partial = true, .first = 2, .last = 4};
    for (const auto& [rule, outcome] :
         std::vector<std::pair<std::string, std::string>>{{"#US1 MSGID is present", "?"},
                                                          {"#US2 SHIP is present", "true 1"},
                                                          {"#US2 SHIP[2] is present", "?"},
                                                          {"repetitions of #US2 SHIP = 2", "?"},
                                                          {"repetitions of #US3 RMKS = 1", "true 3"},
                                                          {"for some #US2 SHIP indexed by I : true", "?"}})
        EXPECT_EQ(Judge(definition, message, rule, range), outcome) << rule;
    EXPECT_EQ(Judge(definition, message, "for some #US3 RMKS indexed by I : I = 1", range), "true 3");
    EXPECT_EQ(Judge(definition, message, "with value of #US1 MSGID.#SF1 NAME named N : N is defined", range),
              "?");
}

TEST(AcnConditions, ThatKeepTheHostWaitingAreGivenUp) {
    const TestDefinition definition("SHIP+/O");
    std::string text;
    for (int i = 0; i < 200; ++i) text += "SHIP/1//";
    const TestMessage message(definition, text);
    std::string loops, copies;
    for (const char letter : {'A', 'B', 'C', 'D', 'E'})
        loops += std::string("for all #US1 SHIP indexed by ") + letter + " : ";
    EXPECT_EQ(Judge(definition, message, loops + "\"" + std::string(100'000, 'A') + "\" > \"A\""),
              "too long");

    copies = "with value of \"0123456789\" named A : ";
    for (char letter = 'B'; letter <= 'Z'; ++letter)
        copies += "with value of " + std::string(1, static_cast<char>(letter - 1)) + " ++ " +
                  static_cast<char>(letter - 1) + " ++ " + static_cast<char>(letter - 1) + " named " +
                  letter + " : ";
    EXPECT_EQ(Judge(definition, message, copies + "size of Z"), "too long");
}

}  // namespace
}  // namespace Legacy
