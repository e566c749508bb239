#include <algorithm>
#include <random>

#include <dunex/functions.h>
#include <gtest/gtest.h>

#include "api/plain/error_codes.h"
#include "api/tree/tree_text.h"
#include "examples/catalogue/sample_catalogue.h"
#include "legacy/message/binary/bits.h"
#include "legacy/message/describe_findings.h"
#include "legacy/message/fields/content.h"
#include "legacy/message/processing.h"
#include "own_settings.h"
#include "support/opened_catalogue.h"

// Messages of the sample catalogue with sets, fields and values by chance, on their way through all forms.

namespace {

using namespace Legacy;
using namespace Dunex::Engine;

/// Fills in one message as a host does that knows its definition.
class MessageGenerator {
public:
    MessageGenerator(const OpenMessage& message, unsigned seed)
        : message_(message), index_(message.grammar.Index()), chance_(seed) {}

    OwnedTree Make() {
        const OwnedTree root(CreateSegmentNode(0));
        FillLevel(root.get(), 1, index_.RowCount());
        OwnedTree tree(std::exchange(root->firstChild, nullptr));
        for (MtfNode* node = tree.get(); node; node = node->next) node->parent = nullptr;
        return tree;
    }

private:
    int Number(int from, int to) { return std::uniform_int_distribution(from, to)(chance_); }
    bool Happens(int oneIn) { return Number(1, oneIn) == 1; }

    template <class List> const auto& Any(const List& list) {
        return list[static_cast<std::size_t>(Number(0, static_cast<int>(list.size()) - 1))];
    }

    // ---- Sets

    void FillLevel(MtfNode* level, int first, int last) {
        bool hasChosen = false;
        for (int row = first; row <= last; ++row) {
            const Shared::IndexedSet& set = *index_.FindSet(row);
            const bool opensSegment = row == first && first > 1;
            const bool isOtherChoice = set.initial && !opensSegment && std::exchange(hasChosen, true);
            int times = set.occurrence == 'M' || opensSegment || (!isOtherChoice && !Happens(3)) ? 1 : 0;
            if (times && (set.repeatable || set.segmentStart)) times = Number(1, 3);
            for (; times > 0; --times) {
                if (set.segmentStart) {
                    MtfNode* const segment = CreateSegmentNode(row);
                    FillLevel(segment, row + 1, set.lastRow - 1);
                    level->AddChild(segment);
                } else {
                    AddSet(level, row);
                    const bool mayHaveMore = !index_.FindSet(kSetInformation)->sfi.empty() &&
                                             set.sfi != "DECL" && set.sfi != "RMKS";
                    if (mayHaveMore && Happens(8)) AddSet(level, kSetInformation);
                }
            }
            if (set.segmentStart) row = set.lastRow;
            if (first == 1 && row == index_.remarksPosition && Happens(4)) AddSet(level, kMessageInformation);
        }
    }

    void AddSet(MtfNode* level, int row) {
        const KnownSet& known = *message_.grammar.FindSet(message_.grammar.Index().FindSet(row)->sfi);
        MtfNode* const set = CreateSetNode(row);
        const SetGrammar& grammar = *known.grammar;
        for (int entry = 1; entry <= grammar.EntryCount();) {
            const int group = grammar.Entry(entry).group;
            if (group == 0) {
                entry = AddField(set, row, grammar, entry);
                continue;
            }
            int behind = entry;
            for (int times = Number(1, 3); times > 0; --times) {
                MtfNode* const fields = CreateFieldGroupNode(row, group);
                for (behind = entry; behind <= grammar.EntryCount() && grammar.Entry(behind).group == group;)
                    behind = AddField(fields, row, grammar, behind);
                set->AddChild(fields);
            }
            entry = behind;
        }
        level->AddChild(set);
    }

    // ---- Fields

    /// One of the alternatives that begin with `first`. Answers the first entry of the next position.
    int AddField(MtfNode* parent, int row, const SetGrammar& grammar, int first) {
        int behind = first;
        while (behind <= grammar.EntryCount() &&
               grammar.Entry(behind).position == grammar.Entry(first).position)
            ++behind;
        const int entry = Number(first, behind - 1);
        const char occurrence = grammar.Occurrence(entry);
        const bool isRequired = occurrence == 'M' || occurrence == 'R';
        std::string value = isRequired || !Happens(3) ? ValueOf(row, grammar, entry) : "";
        const auto kind =
            grammar.Entry(entry).kind == 'C' ? MtfNodeKind::CompositeValue : MtfNodeKind::ElementalField;
        MtfNode* const field = MtfNode::CreateMtfNode(kind, row, entry, 0);
        if (!value.empty()) field->SetValue(value.c_str());
        parent->AddChild(field);
        return behind;
    }

    /// Tries until the engine finds nothing wrong with it.
    std::string ValueOf(int row, const SetGrammar& grammar, int entry) {
        const Shared::FieldAlternative& definition = grammar.Entry(entry);
        if (const auto forced = index_.ForcedValue(*index_.FindSet(row), definition, row))
            return *forced == "MTF_ID" ? std::string(index_.messageId) : std::string(*forced);
        const ValueRules rules{message_.catalogue, *message_.grammar.MessageClass()};
        for (int tries = 0; tries < 20'000; ++tries) {
            const std::string value = TryValue(*grammar.FieldOf(entry));
            if (FitToEntry(rules, grammar, entry, value, definition.descriptor).code == ErrorCode::None &&
                value != "-" && !value.starts_with(' ') && !value.ends_with(' '))
                return value;
        }
        ADD_FAILURE() << "no value for " << definition.fieldId;
        return "";
    }

    std::string TryValue(const Model::Field& field) {
        if (field.kind == 'F') {
            std::string text;
            for (int words = Number(1, 12); words > 0; --words) {
                if (!text.empty()) text += text.size() % 4 ? ' ' : '\n';
                for (int length = Number(1, 7); length > 0; --length) text += Character(3);
            }
            return text;
        }
        std::string value;
        if (field.kind == 'C') {
            for (const Model::Component& component : field.format->components)
                value += TryValue(*component.field);
            return value;
        }
        for (const Model::FieldElement& element : field.elements) {
            if (!element.texts.empty() && element.legalValuesType != 'R') {
                const std::string text(Any(element.texts));
                const Model::Field* const other =
                    message_.catalogue.Root().fields.Find(text, field.className);
                value += other ? TryValue(*other) : text;
            } else {
                value += Characters(element.minimumLength, element.maximumLength, element.characterMask);
            }
        }
        if (!value.empty()) return value;
        if (!field.values.empty()) return std::string(Any(field.values));
        return Characters(field.minimumLength, field.maximumLength, field.characterMask);
    }

    std::string Characters(std::uint32_t shortest, std::uint32_t longest, std::uint32_t mask) {
        longest = std::clamp(longest, shortest, shortest + 20);  // some have no end
        std::string text;
        for (int length = Number(static_cast<int>(shortest), static_cast<int>(longest)); length > 0; --length)
            text += Character(mask);
        return text;
    }

    char Character(std::uint32_t mask) {
        constexpr std::string_view kClasses[] = {"ABCDEFGHIJKLMNOPQRSTUVWXYZ", "0123456789.", " ", ".-"};
        std::string all;
        for (std::size_t i = 0; i < std::size(kClasses); ++i) {
            if (mask & 1u << i) all += kClasses[i];
        }
        return all.empty() ? 'K' : Any(all);  // such as thousands
    }

    const OpenMessage& message_;
    const Shared::DefinitionIndex& index_;
    std::mt19937 chance_;
};

/// The sample catalogue, in which many things are called the same, like something else, or not at all.
Mission::File WithOddNames(Mission::File file) {
    constexpr const char* kNames[] = {"ORDER",           "ORDER",   "ORDER 1",  "AMPLIFICATION",
                                      "GROUP OF FIELDS", "REMARKS", "\xC3\x89", ""};
    std::mt19937 chance(1);
    const auto anyName = [&] { return kNames[chance() % std::size(kNames)]; };
    for (Mission::Field& field : file.fields) field.name = anyName();
    for (Mission::Set& set : file.sets) {
        set.name = anyName();
        set.positions.clear();
        for (Mission::Alternative& alternative : set.alternatives) alternative.label.clear();
    }
    return file;
}

class RoundTrip : public testing::TestWithParam<bool> {};
INSTANTIATE_TEST_SUITE_P(WithOddNames, RoundTrip, testing::Bool());

TEST_P(RoundTrip, BringsEachLegalMessageBackFromEachForm) {
    LoadOwnSettings();
    const OpenedCatalogue sample(GetParam() ? WithOddNames(SampleCatalogue()) : SampleCatalogue());
    const std::pair<const char*, const char*> messages[] = {
        {"ARRIVAL", "HARBOR"}, {"BERTH ORDER", "HARBOR"}, {"TIDE TABLE", "HARBOR"}, {"NOTICE", "HARBOR"},
        {"WEATHER", "COAST"},  {"NOTICE", "COAST"},       {"PILOT FORM", "FORMS"},
    };
    for (const auto& [id, className] : messages) {
        const OpenMessage message(*sample, *sample->Root().messages.Find(id, className));
        for (unsigned seed = 0; seed < 100; ++seed) {
            const OwnedTree made = MessageGenerator(message, seed).Make();
            std::string text;
            ASSERT_EQ(FormatText(message.grammar, made.get(), false, text), 0) << text;
            SCOPED_TRACE(std::string(id) + " seed " + std::to_string(seed) + "\n" + text);

            std::vector<Finding> found;
            ValidateText(message, text, {.sequence = true, .values = true}, found);
            ASSERT_EQ(Describe(found), "");
            ValidateTree(message, made.get(),
                         kCheckStructure | kCheckValues | kCheckRequiredFields | kReportAllErrors, 0, 0, 0,
                         found);
            std::erase_if(found,
                          [](const Finding& finding) { return finding.code == ErrorCode::BrokenAcnRule; });
            ASSERT_EQ(Describe(found), "");

            for (const bool buildComponents : {false, true}) {
                OwnedTree read, fromXml;
                std::string written, xml;
                ParseText(message, text, {.buildComponents = buildComponents}, found, read);
                FormatText(message.grammar, read.get(), false, written);
                ASSERT_EQ(written, text);
                ASSERT_EQ(FormatXml(message, read.get(), 0, xml), 0);
                ASSERT_EQ(ParseXml(message, xml, buildComponents, found, fromXml), 0) << xml;
                FormatText(message.grammar, fromXml.get(), false, written);
                ASSERT_EQ(written, text) << xml;
            }
        }
    }
}

TEST(BinaryMessage, LacksItsOwnSetsWhenItEndsBehindThoseOfItsClass) {
    Mission::File file = SampleCatalogue();
    Mission::Class& buoys = *std::ranges::find(file.classes, "VMF-6017B", &Mission::Class::name);
    Mission::Message& report = *std::ranges::find(file.messages, "K01.3", &Mission::Message::id);
    buoys.rows = {report.rows.front()};
    report.rows.erase(report.rows.begin());
    const OpenedCatalogue catalogue(file);
    const OpenMessage message(*catalogue, *catalogue->Root().messages.Find("K01.3", "VMF-6017B"));

    BitWriter bits;  // a BUOY
    bits.WriteBits(7, 12);
    bits.WriteBit(false);
    bits.WriteChars7("RED", 3);
    std::vector<Finding> found;
    OwnedTree tree;
    ParseBinary(message, bits.Bytes(), found, tree);
    EXPECT_EQ(Describe(found), "47 line 0 ");
    EXPECT_FALSE(tree);
}

}  // namespace
