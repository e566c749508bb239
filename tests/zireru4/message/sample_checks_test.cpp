#include <string>
#include <vector>

#include <gtest/gtest.h>

#include "api/plain/error_codes.h"
#include "api/tree/mtf_visitor.h"
#include "api/tree/node_kinds.h"
#include "api/tree/owned_tree.h"
#include "end_to_end/message_generator.h"
#include "zireru4/message/processing.h"
#include "zireru4/message/sample_standard.h"
#include "zireru4/message/validator.h"
#include "zireru4/message/xml_parser.h"

using namespace Zireru4;
using Dunex::Engine::MtfNode;
using Dunex::Engine::MtfNodeKind;

namespace {

struct FieldList : Dunex::Engine::MtfVisitor {
    void VisitField(const MtfNode* field) override { fields.push_back(const_cast<MtfNode*>(field)); }
    std::vector<MtfNode*> fields;
};

TEST(Validator, FindsAWrongValueInEachFieldOfTheSampleMessagesAndNothingElse) {
    SampleStandard standard;
    for (const auto& [name, file] : SampleStandard::kMessages) {
        const Definition::MessageFormat& format = standard.Format(name);
        const auto tree = ParseXml(format, SampleStandard::Message(file + std::string(".xml")));
        ASSERT_TRUE(tree) << file;
        const auto validate = [&] {
            ValidationErrors errors;
            Validator(format, true).Validate(tree.get(), errors);
            return errors;
        };
        for (const ValidationError& error : validate()) {
            ADD_FAILURE() << file << ": code " << static_cast<int>(error.code) << " in set "
                          << error.setOrdinal;
        }

        FieldList list;
        list.VisitMessage(tree.get());
        for (MtfNode* field : list.fields) {
            const std::string value = field->GetValue() ? field->GetValue() : "";
            field->SetValue("\x01");
            const ValidationErrors errors = validate();
            EXPECT_EQ(errors.size(), 1u) << file << ": " << value;
            for (const ValidationError& error : errors) EXPECT_EQ(error.node, field) << file << ": " << value;
            field->SetValue(value.c_str());
        }
    }
}

TEST(Validator, FindsARequiredFieldThatARowOfADocumentLacks) {
    SampleStandard standard;
    const Definition::MessageFormat& format = standard.Format("HUT REPORT");
    // In a row before the last, and in the last.
    for (const std::string meal : {"<Meal>VEGAN</Meal>", "<Meal>CHILD</Meal>"}) {
        std::string document = SampleStandard::Message("hut-report.xml");
        document.erase(document.find(meal), meal.size());
        const auto tree = ParseXml(format, document);
        ValidationErrors errors;
        Validator(format, true).Validate(tree.get(), errors);
        ASSERT_EQ(errors.size(), 1u) << meal;
        EXPECT_EQ(errors[0].code, ErrorCode::EmptyField) << meal;
    }
}

/// What is wrong with a tree, in numbers.
std::string Findings(const Definition::MessageFormat& format, const MtfNode* tree, NodeLocations* locations) {
    ValidationErrors errors;
    ValidateMessage(format, tree, errors, {}, {.reportEmptyRequiredFields = true}, locations);
    std::string text;
    for (const ValidationError& error : errors) {
        for (const auto number : {static_cast<std::uint32_t>(error.code), error.setOrdinal,
                                  error.automatNumber, error.fieldOrdinal, error.componentNumber}) {
            text += std::to_string(number) + ' ';
        }
        text += '\n';
    }
    return text;
}

TEST(Validator, FindsTheSameWithAndWithoutWhatReadingHasAccepted) {
    SampleStandard standard;
    MessageGenerator generator(1);
    int trees = 0;
    for (int round = 0; round < 3000; ++round) {
        std::string text = generator.Message();
        for (const auto& [name, file] : SampleStandard::kMessages) {
            if (!text.starts_with("MSGID/" + std::string(name))) continue;
            if (round % 4 != 0) text = generator.Damage(text);
            ValidationErrors ofReading;
            const Definition::MessageFormat& format = standard.Format(name);
            const ParseResult read = ParseMessageAs(MessageForm::Text, text, format, ofReading);
            trees += read.tree ? 1 : 0;
            EXPECT_EQ(Findings(format, read.tree.get(), read.locations.get()),
                      Findings(format, read.tree.get(), nullptr))
                << text;
            break;
        }
    }
    EXPECT_GT(trees, 1000);
}

/// Hosts may set `next` alone: then a node has no parent, or still that from which it was taken.
void SetParents(MtfNode* node, MtfNode* parent) {
    for (; node; node = node->next) {
        node->parent = parent;
        SetParents(node->GetFirstChild(), parent);
    }
}

TEST(Validator, FindsTheSameWhateverTheNodesTakeForTheirParent) {
    SampleStandard standard;
    const Definition::MessageFormat& format = standard.Format("HUT REPORT");
    const Dunex::Engine::OwnedTree other(Dunex::Engine::CreateSetNode(1));
    other->next = Dunex::Engine::CreateSetNode(2);
    MessageGenerator generator(2);
    int wrong = 0;
    for (int round = 0; round < 1000; ++round) {
        std::string text = generator.Message();
        if (!text.starts_with("MSGID/HUT REPORT")) continue;
        if (round % 2 != 0) text = generator.Damage(text);
        ValidationErrors ofReading;
        const ParseResult read = ParseMessageAs(MessageForm::Text, text, format, ofReading);
        const std::string findings = Findings(format, read.tree.get(), nullptr);
        wrong += findings.empty() ? 0 : 1;
        for (MtfNode* const parent : {static_cast<MtfNode*>(nullptr), other.get()}) {
            SetParents(read.tree.get(), parent);
            EXPECT_EQ(Findings(format, read.tree.get(), nullptr), findings) << text;
        }
    }
    EXPECT_GT(wrong, 100);
}

/// As hosts make trees: with nodes for values alone, or with one for each format that a field may have.
void RemoveEmptyFields(MtfNode*& first) {
    for (MtfNode** link = &first; *link;) {
        MtfNode* const node = *link;
        if (!HoldsValue(*node)) RemoveEmptyFields(node->firstChild);
        const bool isEmpty = HoldsValue(*node) ? !HasText(*node) || node->GetValue() == std::string("-")
                                               : node->GetKind() > MtfNodeKind::Set && !node->firstChild;
        if (!isEmpty) {
            link = &node->next;
            continue;
        }
        *link = node->next;
        node->FreeNode();
    }
}

void AddOtherFormats(const Definition::MessageFormat& format, const Definition::SetFormat* set,
                     MtfNode*& first) {
    for (MtfNode** link = &first; *link; link = &(*link)->next) {
        MtfNode* const node = *link;
        if (node->GetKind() == MtfNodeKind::Set)
            set = format.FindComponentSetFormatPosition(node->GetProd())->setFormat.get();
        if (node->GetKind() < MtfNodeKind::CompositeField) AddOtherFormats(format, set, node->firstChild);
        if (!IsField(*node)) continue;
        const auto& position = *set->PositionFromAutomatNumber(node->GetApos());
        MtfNode* const behind = node->next;
        for (int number = position.automatNumber; number < position.EndNumber(); ++number) {
            if (number > position.automatNumber) link = &(*link)->next;
            *link = number == node->GetApos() ? node : Dunex::Engine::CreateElementalFieldNode(0, number);
        }
        (*link)->next = behind;
    }
}

TEST(Validator, FindsNothingInRightMessagesWhateverNodesTheirEmptyFieldsHave) {
    SampleStandard standard;
    MessageGenerator generator(3);
    int right = 0;
    for (int round = 0; round < 1500; ++round) {
        const std::string text = generator.Message(), name = text.substr(6, text.find('/', 6) - 6);
        const Definition::MessageFormat& format = standard.Format(name);
        for (const bool isSparse : {true, false}) {
            ValidationErrors errors;
            const ParseResult read = ParseMessageAs(MessageForm::Text, text, format, errors);
            if (!Findings(format, read.tree.get(), nullptr).empty()) break;
            if (isSparse)
                RemoveEmptyFields(read.tree->next);
            else
                AddOtherFormats(format, nullptr, read.tree->next);
            EXPECT_EQ(Findings(format, read.tree.get(), nullptr), "") << text << (isSparse ? " sparse" : "");
            ++right;
        }
    }
    EXPECT_GT(right, 500);
}

}  // namespace
