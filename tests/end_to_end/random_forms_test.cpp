/*
 * Fills in forms for generated messages and checks that the engine finds in them just what was put
 * there. A Definition draws the rows of a message as a tree of parts, with rules on some sets. A
 * Form walks this tree, builds nodes for filled and empty parts alike, and writes down the text
 * that must come out. The test imports all definitions at once, compares the verdicts on form,
 * text and XML, and finally empties a needed set, which must be reported.
 */
#include "end_to_end/host_folder.h"

#include <set>
#include <vector>

#include <gmock/gmock.h>

#include "end_to_end/chance.h"
#include "end_to_end/message_trips.h"
#include "examples/catalogue/sample_catalogue.h"
#include "support/mission_writer.h"

// Forms show all that a message may have, and users fill in a part. Here messages are defined by chance, and
// forms for them are filled in so that they are right. So nothing may be found in them, their texts and XML.

namespace {

using namespace Dunex::Engine;
namespace Mission = Legacy::Mission;
using testing::AllOf;
using testing::Each;
using testing::IsEmpty;
using testing::Not;

// ---- Definitions

constexpr int kMostSets = 40;

/// The first field of a set is required. Every second set ends with a pair of fields that repeats.
std::vector<Mission::Set> AllSets() {
    std::vector<Mission::Set> sets;
    // Definition gives out set numbers from 0 on, so there must be no fewer sets here than the
    // largest message uses. A higher number would name a set that is not defined.
    for (int number = 0; number < kMostSets; ++number) {
        Mission::Set& set = sets.emplace_back();
        set.id = "S" + std::to_string(number);
        set.name = "SET " + std::to_string(number);
        set.className = "HARBOR";
        // Even sets have positions 1 and 2; odd ones also have 3 and 4, which are both required
        // and marked as repeating. Only position 2 is optional.
        for (int position = 1; position <= (number % 2 ? 4 : 2); ++position) {
            set.alternatives.push_back({.fieldNumber = 1,
                                        .fieldId = "0001/001",
                                        .className = "HARBOR",
                                        .position = position,
                                        .occurrence = position == 2 ? 'O' : 'M',
                                        .repeated = position > 2 ? '*' : char()});
        }
    }
    return sets;
}

/// A set, or a segment with the parts inside.
struct Part {
    // Counted from 1 within the message. For a segment it is the row of its (START).
    int row = 0;
    // Stays -1 for a segment, which is how the code below tells the two apart.
    int set = -1;  ///< its number among all sets
    bool isMandatory = false, isRepeatable = false;
    bool isChoice = false;  ///< of this one and its neighbours there is only one
    std::vector<Part> inside = {};
};

/// A message has each set at one place, so that its text can be read in one way only.
class Definition {
public:
    Definition(Chance& chance, int number) : chance_(chance) {
        message.id = message.name = "M" + std::to_string(number);
        message.className = "HARBOR";
        parts = MakeLevel(2);
        for (const Part& part : parts) {
            // A rule here speaks of one set that comes at most once, so segments and repeating
            // sets get none.
            if (part.set < 0 || part.isRepeatable) continue;
            const std::string limit = std::to_string(chance.Number(0, 20));
            // The same condition in two notations, one counting sets and the other rows. With the
            // rows S0, (START), S1, (END), S2, the set S2 is (3) in the first and #US5 in the
            // second.
            message.rules += "(" + std::to_string(part.set + 1) + ")F2 > " + limit + "\n";
            message.acnConditions +=
                "#US" + std::to_string(part.row) + " THE_SET.#IF2 SECOND > " + limit + ";\n";
        }
    }

    Mission::Message message;
    std::vector<Part> parts;

private:
    // depth tells how many levels of segments may still be nested: 2 for the message itself, then
    // 1 and 0. The first part of a level is mandatory, and is a set or a choice of sets but never
    // a segment.
    std::vector<Part> MakeLevel(int depth) {
        std::vector<Part> level;
        for (int count = chance_.Number(2, 4); count > 0; --count) {
            const bool isFirst = level.empty();
            // Beside the set that opens a segment others would open it, too.
            const bool isBesideChoice =
                !isFirst && (level.back().isChoice || (depth < 2 && level.size() == 1));
            Part part{.isMandatory = isFirst || chance_.OneIn(2)};
            const int kind = chance_.Number(1, 4);
            // Neighbours marked as a choice belong together, so two choices side by side would
            // become one. In that case an ordinary set is made instead.
            if (kind == 1 && !isBesideChoice) {
                part.isChoice = true;
                // Each alternative gets a copy of part, so all are equally mandatory, but has its
                // own set and row. The whole choice counts as one of the parts drawn above.
                for (int sets = chance_.Number(2, 3); sets > 0; --sets) level.push_back(AddSet(part));
                continue;
            }
            part.isRepeatable = chance_.OneIn(3);
            if (kind == 2 && !isFirst && depth > 0) {
                // AddRow numbers rows as they come, so the start, the parts inside and the end
                // must be added in this order.
                part.row = AddRow("(START)", part);
                part.inside = MakeLevel(depth - 1);
                AddRow("(END)", part);
                level.push_back(std::move(part));
            } else {
                level.push_back(AddSet(part));
            }
        }
        return level;
    }

    Part AddSet(Part part) {
        // Numbers run on through nested levels, in the order of the rows.
        part.set = sets_++;
        part.row = AddRow("S" + std::to_string(part.set), part);
        return part;
    }

    int AddRow(const std::string& id, const Part& part) {
        const int row = static_cast<int>(message.rows.size()) + 1;
        message.rows.push_back({.id = id,
                                .className = "HARBOR",
                                .position = row,
                                .occurrence = part.isMandatory ? 'M' : 'O',
                                .repetition = part.isChoice       ? 'I'
                                              : part.isRepeatable ? '*'
                                                                  : '-'});
        return row;
    }

    Chance& chance_;
    int sets_ = 0;
};

// ---- Forms

class Form {
public:
    // The root with row 0 only holds the parts of the top level together. It owns all nodes, so
    // the pointers from Tree and in needed are good only as long as the form lives.
    Form(const Definition& definition, Chance& chance) : chance_(chance), root_(CreateSegmentNode(0)) {
        ShowLevel(definition.parts, true, root_.get());
    }

    MtfNode* Tree() const { return root_->GetFirstChild(); }

    std::string text;  ///< what was filled in

    /// A set that must have values, and the number of the one that is told to be empty without them.
    struct Needed {
        MtfNode* set;
        int named;
    };
    std::vector<Needed> needed;

private:
    void ShowLevel(const std::vector<Part>& parts, bool isFilled, MtfNode* parent) {
        std::vector<Needed> neededHere;
        int filledParts = 0;
        for (std::size_t i = 0, end; i < parts.size(); i = end) {
            // Takes a choice with all its alternatives as one group; any other part is a group by
            // itself.
            for (end = i + 1; parts[i].isChoice && end < parts.size() && parts[end].isChoice;) ++end;
            const bool isThere = isFilled && (parts[i].isMandatory || chance_.OneIn(2));
            // end means that none is filled, since no k below reaches it. For a choice of three
            // that starts at 2, end is 5, and a draw of 1 fills part 3.
            const std::size_t chosen = isThere ? i + std::size_t(chance_.Number(0, int(end - i) - 1)) : end;
            // A missing set is expected to be reported at the first set of its group. If four sets
            // were shown before and a choice shows sets 5 to 7, this is 5, even when 6 was the
            // filled one.
            const int first = sets_ + 1;
            std::vector<MtfNode*> filled;
            for (std::size_t k = i; k < end; ++k) ShowPart(parts[k], k == chosen, parent, filled);
            // Counts groups with values. A segment that has only one would be left without any
            // once its needed set is emptied.
            filledParts += isThere;
            // When two repetitions are filled, one can be emptied and the other still satisfies
            // the message, so only a single one is needed.
            if (parts[i].isMandatory && filled.size() == 1 && filled[0]->GetKind() == MtfNodeKind::Set)
                neededHere.push_back({filled[0], first});
        }
        // A segment without any value may not be needed itself.
        if (parent == root_.get() || filledParts > 1)
            needed.insert(needed.end(), neededHere.begin(), neededHere.end());
    }

    /// Once, or several times when it may repeat.
    void ShowPart(const Part& part, bool isFilled, MtfNode* parent, std::vector<MtfNode*>& filled) {
        // If the part is filled, the repetition at certain has values, and the others have them by
        // chance. So empty repetitions can also stand before filled ones.
        const int times = part.isRepeatable ? chance_.Number(1, 3) : 1, certain = chance_.Number(1, times);
        for (int i = 1; i <= times; ++i) {
            const bool isThis = isFilled && (i == certain || chance_.OneIn(3));
            const bool isSet = part.set >= 0;
            MtfNode* const node =
                parent->AddChild(isSet ? CreateSetNode(part.row) : CreateSegmentNode(part.row));
            isSet ? ShowSet(part, isThis, *node) : ShowLevel(part.inside, isThis, node);
            if (isThis) filled.push_back(node);
        }
    }

    void ShowSet(const Part& part, bool isFilled, MtfNode& set) {
        // Empty sets count as well, since errors in a form are numbered by the sets that it shows.
        ++sets_;
        // gap holds back empty fields until a value follows, so those at the end vanish. With 5,
        // nothing, 7 and 8, S1 becomes "S1/5/-/7/8//", while 5 and nothing in S0 become "S0/5//".
        std::string line = "S" + std::to_string(part.set), gap;
        const auto show = [&](MtfNode& parent, int position, bool hasValue) {
            const std::string value = hasValue ? Value(position) : "";
            parent.AddChild(CreateElementalFieldNode(part.row, position))->SetValue(value.c_str());
            gap += value.empty() ? "/-" : "";
            if (!value.empty()) line += std::exchange(gap, "") + '/' + value;
        };
        show(set, 1, isFilled);
        show(set, 2, isFilled && chance_.OneIn(2));
        if (part.set % 2) {
            // A filled set has at least one pair with values, as its fields are required. Empty
            // pairs come last, where they leave nothing in the text.
            const int rows = chance_.Number(1, 3), filled = isFilled ? chance_.Number(1, rows) : 0;
            for (int row = 1; row <= rows; ++row) {
                MtfNode* const pair = set.AddChild(CreateFieldGroupNode(part.row, 3));
                for (const int position : {3, 4}) show(*pair, position, row <= filled);
            }
        }
        // The line break goes between sets and not after the last one, which is how Write is
        // expected to end a text.
        if (isFilled) text += (text.empty() ? "" : "\n") + line + "//";
    }

    std::string Value(int position) {
        // The numbers have two characters at most, as the field in Import allows. A drawn "-" is a
        // value, unlike an empty field, so it stays even at the end: "S0/5/-//".
        return position == 2 && chance_.OneIn(4) ? "-" : std::to_string(chance_.Number(-9, 30));
    }

    Chance& chance_;
    TreeHandle root_;
    int sets_ = 0;
};

// ---- What is said about them

struct Verdict {
    // Values are drawn without regard to the rules, so errors with a condition are expected and
    // kept apart. All others are faults.
    explicit Verdict(const ErrorListHandle& errors) {
        for (const auto* error = errors.get(); error; error = error->next) {
            if (error->condition)
                brokenRules.emplace(error->condition);
            else
                faults.push_back(std::to_string(error->code) + " at set " +
                                 std::to_string(error->set_ordinal));
        }
    }

    // Holds conditions without set numbers, because a form counts its empty sets and the text made
    // from it does not have them. Order is ignored, but repeated conditions count.
    std::multiset<std::string> brokenRules;
    std::vector<std::string> faults;
};

// Goes through node and the siblings after it, and into groups. Given the first child of a set, it
// leaves the set in the form with empty fields.
void Clear(MtfNode* node) {
    for (; node; node = node->next) {
        if (node->GetKind() == MtfNodeKind::FieldGroup)
            Clear(node->GetFirstChild());
        else
            node->SetValue("");
    }
}

class RandomForms : public HostFolder {
protected:
    static constexpr int kChecks =
        kCheckStructure | kCheckValues | kCheckRules | kCheckRequiredFields | kReportAllErrors;

    void Import(const std::vector<Definition>& definitions) {
        Mission::File file = SampleCatalogue();
        file.fields = {Mission::Field{.fieldNumber = 1,
                                      .id = "0001/001",
                                      .className = "HARBOR",
                                      .formatClassName = "HARBOR",
                                      .minimumLength = 1,
                                      .maximumLength = 2,
                                      .characterMask = 15,
                                      .acnType = 'I',
                                      .name = "NUMBER"}};
        file.sets = AllSets();
        file.messages.clear();
        for (const Definition& definition : definitions) file.messages.push_back(definition.message);
        std::erase_if(file.classes, [](const Mission::Class& each) { return each.name != "HARBOR"; });
        // Without rows from the class, the rows of a message count from 1 as in Definition, and
        // without its rules only those of the message can be broken.
        file.classes[0].rows.clear();
        file.classes[0].rules.clear();
        WriteMissionFile(file, folder_ / "mission");
        ImportMissionFile(nullptr, (folder_ / "mission/ZOLTDEF.ID").c_str(), true);
    }

    static Verdict Judge(const MsgId& id, const MtfNode* form) {
        return Verdict(ValidateMsg(&id, kChecks, 0, 0, 0, form, false, nullptr));
    }
    static Verdict Judge(const MsgId& id, const std::string& text) {
        RAW_T unused{};
        return Verdict(ValidateBuffer(&id, kChecks, 0, 0, AsRaw(text), false, unused));
    }
    static std::string Write(const MsgId& id, const MtfNode* form, char medium) {
        const TextHandle text = FormatMsg(&id, form, kLeaveOutEmpty, true, medium, nullptr).get<0>();
        return {text->buffer, text->length};
    }
};

TEST_F(RandomForms, AreRightAsTheyWereFilledIn) {
    // One Chance serves definitions and forms in turn, so a change to any draw also changes all
    // that comes after it.
    Chance chance(1);
    std::vector<Definition> definitions;
    for (int i = 0; i < 60; ++i) definitions.emplace_back(chance, i);
    Import(definitions);
    int broken = 0;
    for (const Definition& definition : definitions) {
        const MsgId id{"2024061501", "HARBOR", definition.message.id};
        for (int i = 0; i < 4; ++i) {
            const Form form(definition, chance);
            SCOPED_TRACE(definition.message.id + "\n" + form.text);
            EXPECT_EQ(Write(id, form.Tree(), 't'), form.text);
            const Verdict ofForm = Judge(id, form.Tree());
            EXPECT_THAT(ofForm.faults, IsEmpty());
            for (const std::string& sent : {form.text, Write(id, form.Tree(), 'x')}) {
                const Verdict ofSent = Judge(id, sent);
                EXPECT_THAT(ofSent.faults, IsEmpty()) << sent;
                EXPECT_EQ(ofSent.brokenRules, ofForm.brokenRules) << sent;
            }
            broken += !ofForm.brokenRules.empty();

            if (form.needed.empty()) continue;
            const Form::Needed& needed =
                form.needed[std::size_t(chance.Number(0, int(form.needed.size()) - 1))];
            // Changes the form itself, so it comes after all comparisons with form.text.
            Clear(needed.set->GetFirstChild());
            // Each also holds for an empty list, hence the demand that there are faults at all.
            EXPECT_THAT(Judge(id, form.Tree()).faults,
                        AllOf(Not(IsEmpty()), Each("12 at set " + std::to_string(needed.named))));
        }
    }
    // Of the 240 forms enough must break a rule, or comparing brokenRules above would show little.
    EXPECT_GT(broken, 50);
}

}  // namespace
