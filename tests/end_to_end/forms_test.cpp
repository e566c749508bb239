#include "end_to_end/host_folder.h"

#include <map>
#include <optional>
#include <random>
#include <set>
#include <sstream>
#include <utility>
#include <vector>

#include <boost/filesystem/directory.hpp>

#include "api/plain/error_codes.h"
#include "end_to_end/message_trips.h"
#include "runtime/characters.h"
#include "runtime/files.h"

// A form editor holds a message as a tree: what it may insert there, what of it is sent, and whether the
// engine says the same about the tree and its text.

namespace {

using namespace Dunex::Engine;

constexpr int kOutOfPlace = 34;

/// Segments and sets to insert, by their numbers in the definition: those of a message that has them.
class Parts {
public:
    explicit Parts(const TreeHandle& message) { Add(message.get(), 0); }

    /// Whether it stands directly in that segment; 0 for the message itself.
    bool Has(int number, int segment) const {
        const auto known = parts_.find(number);
        return known != parts_.end() && known->second.segment == segment;
    }

    MtfNode* Copy(int number) const {
        const MtfNode* const part = parts_.at(number).node;
        MtfNode* copy = nullptr;
        Mtf_CopyParseTree(part, &copy);
        MtfNode::DeleteMtfNode(std::exchange(copy->next, nullptr));  // its siblings were copied, too
        return copy;
    }

private:
    struct Part {
        const MtfNode* node;
        int segment;
    };

    void Add(const MtfNode* node, int segment) {
        for (; node; node = node->next) {
            parts_.try_emplace(node->GetProd(), Part{node, segment});
            if (node->GetKind() == MtfNodeKind::Segment) Add(node->GetFirstChild(), node->GetProd());
        }
    }

    std::map<int, Part> parts_;
};

struct Offer {
    MtfNode** place;
    MtfNode* parent;
    int number;
};

void Collect(const GHOST_ITEM_T* ghost, MtfNode** level, MtfNode* parent, const Parts& parts,
             std::vector<Offer>& offers) {
    for (; ghost; ghost = ghost->next) {
        MtfNode** place = level;
        MtfNode* before = nullptr;
        for (int i = 0; i < ghost->position; ++i) {
            before = *place;
            place = &before->next;
        }
        for (int number = ghost->first; number <= ghost->last; ++number) {
            if (parts.Has(number, parent ? parent->GetProd() : 0)) offers.push_back({place, parent, number});
        }
        if (ghost->children) Collect(ghost->children, &before->firstChild, before, parts, offers);
    }
}

bool HasSetOutOfPlace(const MsgId& id, const TreeHandle& tree) {
    const ErrorListHandle errors =
        ValidateMsg(&id, kCheckStructure | kReportAllErrors, 0, 0, 0, tree.get(), false, nullptr);
    for (const auto* error = errors.get(); error; error = error->next)
        if (error->code == kOutOfPlace) return true;
    return false;
}

/// Begins with an empty message, and inserts something that is offered again and again.
void Edit(const MsgId& id, const Parts& parts, std::mt19937& random) {
    TreeHandle tree;
    for (int i = 0; i < 20; ++i) {
        std::vector<Offer> offers;
        Collect(MsgGhost(id, tree.get()).get(), &tree.slot(), nullptr, parts, offers);
        if (offers.empty()) return;
        const Offer& offer = offers[random() % offers.size()];
        MtfNode* const part = parts.Copy(offer.number);
        part->parent = offer.parent;
        part->next = std::exchange(*offer.place, part);
        ASSERT_FALSE(HasSetOutOfPlace(id, tree)) << offer.number << " in\n"
                                                 << MessageTrips(id).Write(tree, 't');
    }
}

constexpr int kChecks = kCheckStructure | kCheckValues | kCheckRules | kReportAllErrors;
constexpr int kBrokenRule = 35, kBrokenCondition = 36;

/// What is said about a message, as a tree or as the text that is sent.
class Verdict {
public:
    explicit Verdict(const ErrorListHandle& errors) {
        for (const auto* error = errors.get(); error; error = error->next) {
            const bool isRule = error->code == kBrokenRule || error->code == kBrokenCondition;
            if (isRule) {
                rules.insert(std::string(error->set_name) + ' ' + error->condition);
            } else {
                places.emplace(error->set_ordinal, error->field_number);
            }
        }
    }

    std::multiset<std::string> rules;      ///< those that are broken
    std::set<std::pair<int, int>> places;  ///< set and field of all other errors
};

struct Form {
    MsgId id;
    TreeHandle tree;

    Form(MsgId message, TreeHandle content) : id(std::move(message)), tree(std::move(content)) {}
    explicit Form(const std::string& text) {
        SchemaReference standard;
        id = *IdentifyAndValidateMsg(AsRaw(text), kChecks, &standard, nullptr, false).get<0>();
        tree = MessageTrips(id).Read(text).tree;
    }

    ErrorListHandle Judge() const { return ValidateMsg(&id, kChecks, 0, 0, 0, tree.get(), false, nullptr); }

    /// The text, and whether it has "-" for a value that is missing.
    std::pair<std::string, bool> Send(char form = 't') const {
        const auto sent = FormatMsg(&id, tree.get(), kLeaveOutEmpty, true, form, nullptr);
        const TextHandle text = sent.get<0>();
        return {text ? std::string(text->buffer, text->length) : "", sent.get<1>()};
    }

    /// As it comes back out of a template.
    Form Saved() const {
        MtfTemplate content;
        content.SetMessage(id);
        content.SetTree(tree.get());
        const MtfTemplateFile file("", "", content);
        const TextHandle text = FormatTemplate(&file);
        return {id, TreeHandle(ParseTemplate({text->length, text->buffer})->content.GetTree())};
    }

    ErrorListHandle JudgeText() const {
        RAW_T unused{};
        return ValidateBuffer(&id, kChecks, 0, 0, AsRaw(Send().first), false, unused);
    }
};

/// Calls visit(node) for the nodes of the level and all below them.
template <class Visit> void ForEachNode(MtfNode* node, const Visit& visit) {
    for (; node; node = node->next) {
        visit(*node);
        if (node->GetKind() < MtfNodeKind::CompositeValue) ForEachNode(node->firstChild, visit);
    }
}

/// The values of the node and of all below it.
std::vector<MtfNode*> ValuesOf(MtfNode& part) {
    std::vector<MtfNode*> values;
    const auto add = [&](MtfNode& node) {
        if (node.GetKind() >= MtfNodeKind::CompositeValue) values.push_back(&node);
    };
    add(part);
    if (values.empty()) ForEachNode(part.firstChild, add);
    return values;
}

std::optional<double> AsNumber(const std::string& text) {
    std::istringstream in(text);
    double number = 0;
    const bool isNumber = in >> number && (in >> std::ws).eof();
    return isNumber ? std::optional(number) : std::nullopt;
}

/// Whether the value breaks the bounds, the length or the characters that the finding names, if it names any.
bool IsTrue(const MSG_ERRORCODE_LIST_T& finding, const std::string& value) {
    const auto length = static_cast<int>(CountCharacters(value));
    switch (static_cast<ErrorCode>(finding.code)) {
    case ErrorCode::NumberOutOfRange: {
        const auto number = AsNumber(value);
        return !number || *number < AsNumber(finding.lower_bound) || *number > AsNumber(finding.upper_bound);
    }
    case ErrorCode::WrongFixedLength:
    case ErrorCode::LengthOutOfBounds:
        return length < finding.min_length || length > finding.max_length;
    case ErrorCode::OnlyUpperCaseMatches:
        return std::ranges::any_of(value, [](char c) { return c >= 'a' && c <= 'z'; });
    case ErrorCode::IllegalCharacters: {
        std::istringstream characters(finding.invalid_characters);
        for (std::string each; characters >> each;)
            if (value.find(each == "[space]" ? " " : each) == value.npos) return false;
        return true;
    }
    default:
        return true;
    }
}

class Forms : public HostFolder {
protected:
    Forms() {
        ImportMissionFile(nullptr, (examples_ + "standard/schema").c_str(), true);
        ImportMissionFile(nullptr, (examples_ + "catalogue/mission").c_str(), true);
    }

    std::string Sample(const std::string& file) const { return ReadFileContents(examples_ + file); }

    std::vector<std::string> AllSamples() const {
        std::vector<std::string> texts;
        for (const char* const folder : {"standard/messages", "catalogue/messages"}) {
            for (const auto& entry : boost::filesystem::directory_iterator(examples_ + folder))
                if (entry.path().extension() == ".txt") texts.push_back(ReadFileContents(entry.path()));
        }
        return texts;
    }

    const std::string examples_ = DUNEX_SOURCE_DIR "/examples/";
};

TEST_F(Forms, HaveRoomForSetsWhereTheyMayBeInserted) {
    std::mt19937 random(1);
    for (const char* const file : {"catalogue/messages/arrival.txt", "catalogue/messages/weather.txt",
                                   "catalogue/messages/pilot-form.txt", "standard/messages/hut-report.txt",
                                   "standard/messages/supply-order.txt"}) {
        SCOPED_TRACE(file);
        const Form form(Sample(file));
        const Parts parts(form.tree);
        for (int i = 0; i < 10 && !HasFailure(); ++i) Edit(form.id, parts, random);
    }
}

TEST_F(Forms, AreSentWithoutSetsThatNobodyHasFilledIn) {
    // The first of a message, and the first of several that are required
    for (const auto& [file, set] :
         {std::pair("arrival-short.txt", "DRILL"), std::pair("notice.txt", "TOPIC")}) {
        const std::string text = Sample(std::string("catalogue/messages/") + file);
        const std::size_t begin = text.find(set), end = text.find("//\n", begin) + 3;
        const Form form(text), rest(text.substr(0, begin) + text.substr(end));
        MtfNode* const empty = begin == 0 ? form.tree.get() : form.tree->next;
        for (MtfNode* value : ValuesOf(*empty)) value->SetValue("");
        for (const char medium : {'t', 'x'}) EXPECT_EQ(form.Send(medium), rest.Send(medium)) << file;
    }
}

TEST_F(Forms, AreSentWithoutRowsThatNobodyHasFilledIn) {
    const std::string text = Sample("catalogue/messages/arrival.txt");
    Form form(text);
    std::vector<MtfNode*> lastRows;  // of lists, and of the table of the crew
    ForEachNode(form.tree.slot(), [&](MtfNode& node) {
        if (node.GetKind() == MtfNodeKind::FieldGroup && !node.next) lastRows.push_back(&node);
    });
    EXPECT_GT(lastRows.size(), 4u);
    for (const MtfNode* const last : lastRows) {
        MtfNode* const row = last->parent->AddChild(CreateFieldGroupNode(last->GetProd(), last->GetApos()));
        for (const MtfNode* field = last->firstChild; field; field = field->next)
            row->AddChild(CreateElementalFieldNode(field->GetProd(), field->GetApos()));
    }
    EXPECT_FALSE(form.Judge());
    EXPECT_EQ(form.Send().first + '\n', text);
}

TEST_F(Forms, HaveFindingsWithTheNumbersOfTheirOwnSets) {
    const Form form(Sample("catalogue/messages/arrival-short.txt"));
    for (MtfNode* value : ValuesOf(*form.tree.get())) value->SetValue("");
    // Only drills do without a serial number.
    const ErrorListHandle ofForm = form.Judge(), ofText = form.JudgeText();
    ASSERT_TRUE(ofForm && ofText);
    EXPECT_EQ(ofForm->set_ordinal, 2);
    EXPECT_EQ(ofText->set_ordinal, 1);
}

TEST_F(Forms, BreakTheRulesThatTheirTextsBreak) {
    int compared = 0;
    for (const std::string& text : AllSamples()) {
        Form form(text);
        const auto compare = [&] {
            const auto [sent, hasPlaceholder] = form.Send();
            if (hasPlaceholder) return;  // which a text has as a value
            EXPECT_EQ(Verdict(form.Judge()).rules, Verdict(form.JudgeText()).rules) << sent;
            ++compared;
        };
        ForEachNode(form.tree.slot(), [&](MtfNode& part) {
            std::vector<std::pair<MtfNode*, std::string>> values;
            for (MtfNode* value : ValuesOf(part)) {
                values.emplace_back(value, value->GetValue() ? value->GetValue() : "");
                value->SetValue("");
            }
            compare();
            for (const auto& [value, content] : values) value->SetValue(content.c_str());
        });

        const Parts parts(form.tree);
        std::vector<Offer> offers;
        Collect(MsgGhost(form.id, form.tree.get()).get(), &form.tree.slot(), nullptr, parts, offers);
        for (const Offer& offer : offers) {
            MtfNode* const part = parts.Copy(offer.number);
            for (MtfNode* value : ValuesOf(*part)) value->SetValue("");
            part->parent = offer.parent;
            part->next = std::exchange(*offer.place, part);
            compare();
            *offer.place = std::exchange(part->next, nullptr);
            MtfNode::DeleteMtfNode(part);
        }
    }
    EXPECT_GT(compared, 100);
}

TEST_F(Forms, AreWrongWithoutTheRowsThatASetRequires) {
    const Form form(Sample("catalogue/messages/arrival.txt"));
    constexpr int kCargo = 9;  // its owner stays, but not the goods
    ForEachNode(form.tree.get(), [](MtfNode& owner) {
        const bool isOwner = owner.GetProd() == kCargo && owner.GetApos() == 1 && owner.next;
        if (isOwner) MtfNode::DeleteMtfNode(std::exchange(owner.next, nullptr));
    });
    EXPECT_TRUE(form.Judge());
    EXPECT_EQ(Verdict(form.Judge()).places, Verdict(form.JudgeText()).places);
}

TEST_F(Forms, AreWrongWhereAFieldLacksComponents) {
    struct Case {
        const char* file;
        int set;            ///< whose second field has components
        const char* first;  ///< the only one that is there
    };
    for (const Case& each : {Case{"standard/messages/bed-request.txt", 2, "C"},
                             Case{"catalogue/messages/arrival-short.txt", 5, "01"}}) {
        const Form form(Sample(each.file));
        MtfNode* set = form.tree.get();
        while (set->GetProd() != each.set) set = set->next;
        MtfNode* const field = CreateCompositeFieldNode(each.set, 2);
        field->AddChild(CreateComponentNode(each.set, 2, 1))->SetValue(each.first);
        MtfNode* const whole = std::exchange(set->firstChild->next, field);
        field->parent = set;
        field->next = std::exchange(whole->next, nullptr);
        MtfNode::DeleteMtfNode(whole);
        EXPECT_EQ(Verdict(form.Judge()).places, Verdict(form.JudgeText()).places) << each.file;
        EXPECT_TRUE(form.Judge());
    }
}

MtfNode* FirstRowOf(const Form& form) {
    MtfNode* row = nullptr;
    ForEachNode(form.tree.get(), [&](MtfNode& node) {
        if (!row && node.GetKind() == MtfNodeKind::FieldGroup) row = &node;
    });
    return row;
}

/// A tree that was read has an empty row where the message has none.
TEST_F(Forms, MayGetTheFirstRowsOfAList) {
    for (const auto& [file, beforeRows] : {std::pair("standard/messages/hut-report.txt", "BEDS/112"),
                                           std::pair("standard/messages/supply-order.txt", "PRICE"),
                                           std::pair("catalogue/messages/arrival.txt", "CARGO/IDA BERG"),
                                           std::pair("catalogue/messages/tide-table.txt", "HEIGHT")}) {
        SCOPED_TRACE(file);
        const std::string text = Sample(file);
        const std::size_t begin = text.find(beforeRows) + std::string_view(beforeRows).size();
        const std::string rest = text.substr(0, begin) + text.substr(text.find("//\n", begin));
        const Form whole(text);
        for (const bool isBehind : {true, false}) {
            const Form form(rest);
            MtfNode* const empty = FirstRowOf(form);
            MtfNode** link = &empty->parent->firstChild;
            while (*link != empty) link = &(*link)->next;
            if (isBehind) link = &empty->next;
            MtfNode* const behind = *link;
            Mtf_CopyParseTree(FirstRowOf(whole), link);
            if (behind) (*link)->AddSibling(behind);

            EXPECT_FALSE(form.Judge());
            EXPECT_EQ(form.Send().first + '\n', text);
            EXPECT_EQ(form.Send('x'), whole.Send('x'));
            EXPECT_EQ(MessageTrips(form.id).Write(form.Saved().tree, 't', true) + '\n', text);
        }
    }
}

TEST_F(Forms, AreWrongWhereARowHasBeenEmptied) {
    for (const char* const file : {"standard/messages/hut-report.txt", "catalogue/messages/arrival.txt"}) {
        const Form form(Sample(file));
        for (MtfNode* value : ValuesOf(*FirstRowOf(form))) value->SetValue("");
        const auto places = Verdict(form.Judge()).places;
        EXPECT_FALSE(places.empty()) << file;
        EXPECT_EQ(Verdict(form.Saved().Judge()).places, places) << file;
        EXPECT_EQ(form.Saved().Send(), form.Send());
    }
}

TEST_F(Forms, MayHoldValuesInNewNodesBehindTheEmptyOnes) {
    std::string text = Sample("standard/messages/hut-report.txt");
    const std::string_view contact = "/R07";
    text.erase(text.find(contact), contact.size());  // the tree has an empty node for it
    const Form form(text);
    std::vector<MtfNode*> levels;
    ForEachNode(form.tree.get(), [&](MtfNode& node) {
        const MtfNode* const first = node.GetFirstChild();
        if (first && first->GetKind() >= MtfNodeKind::CompositeValue) levels.push_back(&node);
    });
    for (MtfNode* const level : levels) {
        std::vector<MtfNode*> values;  // those in front of rows would come behind them
        for (MtfNode* node = level->firstChild; node; node = node->next) {
            if (node->GetKind() == MtfNodeKind::FieldGroup) values.clear();
            if (node->GetKind() >= MtfNodeKind::CompositeValue && node->GetValue()) values.push_back(node);
        }
        for (MtfNode* const old : values) {
            MtfNode* const field = MtfNode::CreateMtfNode(old->GetKind(), old->GetProd(), old->GetApos(), 0);
            level->AddChild(field)->SetValue(old->GetValue());
            old->SetValue(nullptr);
        }
    }
    EXPECT_FALSE(form.Judge());
    EXPECT_EQ(form.Send().first + '\n', text);
    EXPECT_EQ(form.Send('x'), Form(text).Send('x'));
    EXPECT_EQ(form.Saved().Send().first + '\n', text);
}

/// Nobody judges a draft before it is saved.
TEST_F(Forms, KeepValuesThatWereAppendedInAnotherOrder) {
    for (const std::string& text : AllSamples()) {
        const Form form(text);
        ForEachNode(form.tree.get(), [](MtfNode& level) {
            MtfNode* const first = level.GetFirstChild();
            if (!first || first->GetKind() < MtfNodeKind::CompositeValue || !first->next) return;
            level.firstChild = std::exchange(first->next, nullptr);
            level.AddChild(first);
        });
        EXPECT_EQ(form.Saved().Send().first + '\n', text);
    }
}

/// A tree that was read has a node for each field, and for the first row of each list.
TEST_F(Forms, KeepAValueThatWasTypedAnewBehindOthers) {
    for (const std::string& text : AllSamples()) {
        const Form form(text);
        ForEachNode(form.tree.get(), [&](MtfNode& level) {
            MtfNode* const old = level.GetFirstChild();
            if (!old || old->GetKind() < MtfNodeKind::CompositeValue || !old->GetValue()) return;
            const auto add = [&] {
                return level.AddChild(
                    MtfNode::CreateMtfNode(old->GetKind(), old->GetProd(), old->GetApos(), 0));
            };
            add();  // nothing is typed yet
            EXPECT_EQ(form.Saved().Send().first + '\n', text);
            add()->SetValue(old->GetValue());
            old->SetValue(nullptr);
            EXPECT_EQ(form.Saved().Send().first + '\n', text);
        });
    }
}

TEST_F(Forms, MayHoldLinesThatNobodyKnowsInNewNodes) {
    constexpr int kUnknownLine = 995;
    for (std::string text : AllSamples()) {
        const MsgId id = Form(text).id;
        text.insert(text.find("//\n") + 3, "XYZ/SOME TEXT//\n");
        const Form form(id, MessageTrips(id, true).Read(text).tree);
        const auto sent = form.Send(), xml = form.Send('x'), saved = form.Saved().Send();
        ForEachNode(form.tree.get(), [](MtfNode& line) {
            if (line.GetProd() != kUnknownLine || line.GetKind() != MtfNodeKind::Set) return;
            line.AddChild(CreateElementalFieldNode(kUnknownLine, 1))->SetValue("SOME TEXT");
            line.firstChild->SetValue(nullptr);
        });
        EXPECT_NE(sent.first.find("XYZ/SOME TEXT//"), std::string::npos);
        EXPECT_EQ(form.Send(), sent);
        EXPECT_EQ(form.Send('x'), xml);
        EXPECT_EQ(form.Saved().Send(), saved);
    }
}

TEST_F(Forms, HaveWrongValuesWhereTheirTextsHaveThem) {
    for (const std::string& text : AllSamples()) {
        const Form form(text);
        ForEachNode(form.tree.get(), [&](MtfNode& field) {
            if (field.GetKind() < MtfNodeKind::CompositeValue) return;
            const std::string right = field.GetValue() ? field.GetValue() : "";
            field.SetValue("#");
            const auto places = Verdict(form.Judge()).places;
            EXPECT_EQ(places, Verdict(form.JudgeText()).places) << right << " in\n" << text;
            const ErrorListHandle alone = ValidateField(&form.id, &field, true);
            EXPECT_EQ(alone ? alone->field_number : 0, places.empty() ? 0 : places.begin()->second);
            field.SetValue(right.c_str());
        });
    }
}

TEST_F(Forms, AndTextsAreToldOnlyReasonsThatAreTrue) {
    constexpr std::string_view kTyped = "0123456789ABCXYZax.+- ";
    std::mt19937 random(45);
    for (const std::string& text : AllSamples()) {
        const Form form(text);
        std::vector<MtfNode*> values;
        ForEachNode(form.tree.get(), [&](MtfNode& node) {
            if (node.GetKind() >= MtfNodeKind::CompositeValue) values.push_back(&node);
        });
        for (int i = 0; i < 100; ++i) {
            MtfNode* const field = values[random() % values.size()];
            const std::string right = field->GetValue() ? field->GetValue() : "";
            std::string typed = right;
            const std::size_t place = random() % (right.size() + 1), replaced = random() % 2;
            typed.replace(place, replaced, kTyped.substr(random() % kTyped.size(), random() % 2));
            field->SetValue(typed.c_str());
            for (const ErrorListHandle& findings : {form.Judge(), form.JudgeText()}) {
                for (const auto* finding = findings.get(); finding; finding = finding->next)
                    EXPECT_TRUE(IsTrue(*finding, typed)) << finding->code << " about " << typed << " in\n"
                                                         << text;
            }
            field->SetValue(right.c_str());
        }
    }
}

}  // namespace
