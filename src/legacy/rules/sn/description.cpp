/*
 * Words a parsed rule as a sentence, from the inside out: each piece is a phrase from the
 * wording's texts, filled with pieces worded before it. The order of the calls matters, because
 * usedLetters_ remembers which subscript letters were already mentioned and a later mention is
 * worded differently. So the statement comes before the condition and a left operand before its
 * values. Fill throws NoWords when a phrase is missing or a piece grows too long, and
 * DescribeSnRule then gives back the rule as it was written.
 */
#include "legacy/rules/sn/description.h"

#include <algorithm>
#include <array>
#include <vector>

#include "api/plain/row_flags.h"
#include "legacy/rules/sn/comparators.h"
#include "legacy/rules/sn/parser.h"
#include "runtime/ascii.h"
#include "runtime/c_memory.h"
#include "runtime/capitalize_words.h"
#include "runtime/positional_format.h"
#include "runtime/text_codec.h"
#include "runtime/text_padding.h"

using Shared::TextRow;

namespace Legacy {

namespace {

/// A host may replace a phrase by one that doubles its operands, and a rule may have any length.
constexpr std::size_t kLongestDescription = 100'000;
constexpr std::size_t kLongestSetName = 99;

/// There is no phrase for something in the rule, or the text gets too long.
struct NoWords {};

/// Words one rule: each piece is a phrase around the pieces within it.
class Description {
public:
    explicit Description(const Shared::RuleWording& wording) : wording_(wording) {
        if (!wording.definition) return;
        // Rules count sets without the rows that open or close a segment. For the rows start, A,
        // B, end, C, set 3 is C, found at index 2.
        for (const MESSAGE_AUTOMAT_T* row = wording.definition->sets; row; row = row->next) {
            if (!(row->flags & (kSegmentStart | kSegmentEnd))) sets_.push_back(row);
        }
    }

    // The statement must be worded first: a letter that it shares with the condition is introduced
    // there, and the condition then speaks of the corresponding occurrence.
    std::string Describe(const SnRule& rule) {
        const std::string statement = DescribeStatement(rule.statement);
        if (!rule.condition) return statement;
        // The parentheses of the outermost group are not worded.
        const std::string condition = rule.condition->IsGroup() ? DescribeMembers(rule.condition->members)
                                                                : DescribeCondition(*rule.condition);
        // What happens when the condition fails is said here; DescribeStatement words
        // MandatoryOrProhibited like a plain requirement.
        return Fill(rule.statement.demand == SnDemand::MandatoryOrProhibited ? TextRow::IfOtherwiseProhibited
                                                                             : TextRow::If,
                    statement, condition);
    }

private:
    std::string DescribeStatement(const SnStatement& statement) {
        const std::string operand = DescribeLeft(statement.operand, statement.comparison);
        switch (statement.demand) {
        case SnDemand::Prohibited:
            return Fill(TextRow::Prohibited, operand);
        case SnDemand::Comparison:
            return Fill(ComparatorOf(statement.comparison).demand, operand,
                        DescribeValues(statement.operands));
        default:
            return Fill(TextRow::Required, operand);
        }
    }

    std::string DescribeMembers(const std::vector<SnCondition>& members) {
        std::string text;
        // A member carries the connector to its successor, so each round joins with the connector
        // kept from the round before. For A & B / C the calls join A with nothing, then B by And,
        // then C by Or.
        SnConnector connector = SnConnector::None;
        for (const SnCondition& member : members) {
            Join(text, connector, DescribeCondition(member));
            connector = member.connector;
        }
        return text;
    }

    std::string DescribeCondition(const SnCondition& condition) {
        // A nested group keeps its parentheses, unlike the outermost one, which Describe passes
        // straight to DescribeMembers.
        if (condition.IsGroup()) return Fill(TextRow::Parentheses, DescribeMembers(condition.members));
        const std::string operand = DescribeLeft(condition.operand, condition.comparison);
        switch (condition.test) {
        case SnTest::Absent:
            return Fill(TextRow::DoesNotOccur, operand);
        case SnTest::Occurs:
            return Fill(TextRow::Occurs, operand);
        default:
            return Fill(ComparatorOf(condition.comparison).condition, operand,
                        DescribeValues(condition.operands));
        }
    }

    std::string DescribeLeft(const SnOperand& operand, SnComparison comparison) {
        // Subscribe reads this flag while the operand is worded. It has to be false again before
        // DescribeValues runs, or the first mention of a letter among the values would lose its
        // "some".
        isLeft_ = true;
        const std::string text = DescribeOperand(operand);
        isLeft_ = false;
        return ComparesCounts(comparison) ? Fill(TextRow::CountOf, text) : text;
    }

    std::string DescribeValues(const SnOperands& values) {
        std::string text;
        SnConnector connector = SnConnector::None;
        for (const SnListedOperand& value : values) {
            std::string next = DescribeOperand(value.operand);
            if (IsCounted(value.operand)) next = Fill(TextRow::CountOf, next);
            Join(text, connector, next);
            connector = value.connector;
        }
        return text;
    }

    /// What has no value is compared by how often it occurs, unless the rule means one occurrence.
    static bool IsCounted(const SnOperand& value) {
        // A field has a value of its own, and so have numbers, literals and the other kinds that
        // are no items; none of them is counted.
        if (value.kind != SnOperandKind::Item || value.field) return false;
        // The subscript nearest to the named thing decides: that of the field group, else of the
        // set, else of the last segment, which is the innermost. The test for empty segments comes
        // first and keeps back() from being called on an empty list.
        const SnSubscript innermost = value.fieldGroup                      ? value.groupSubscript
                                      : value.segments.empty() || value.set ? value.setSubscript
                                                                            : value.segments.back().subscript;
        return innermost.kind != SnSubscriptKind::This;
    }

    std::string DescribeOperand(const SnOperand& operand) {
        switch (operand.kind) {
        case SnOperandKind::Number:
        case SnOperandKind::Literal:
        case SnOperandKind::Wildcards:
            return operand.text;
        case SnOperandKind::FieldId:
            // Both parts are padded to a fixed width: 12 and 3 become 0012 and 003.
            return Fill(TextRow::FieldId, PadLeftWithZeros(4, std::to_string(operand.firstId)),
                        PadLeftWithZeros(3, std::to_string(operand.secondId)));
        case SnOperandKind::Remaining: {
            const std::string room = Fill(TextRow::RemainingRoom);
            // The phrase carries the sign, so a negative offset is passed on negated: -5 fills the
            // Minus phrase with 5. An offset of 0 leaves the room alone.
            if (operand.offset > 0) return Fill(TextRow::Plus, room, operand.offset);
            return operand.offset < 0 ? Fill(TextRow::Minus, room, -operand.offset) : room;
        }
        case SnOperandKind::Item:
            break;
        }
        return DescribeItem(operand);
    }

    /// From the inside out: the field, its group, the set, the segments around it.
    std::string DescribeItem(const SnOperand& item) {
        // Stays empty until the first level that the item names, so an item without a field starts
        // with its group, set or segment. The levels are worded in this order, which also decides
        // where a letter counts as mentioned first.
        std::string text;
        if (item.field) text = Subscribe(Fill(TextRow::Field, item.field), item.fieldSubscript);
        if (item.fieldGroup) PutInto(text, Subscribe(Fill(TextRow::FieldGroup), item.groupSubscript));
        if (item.set) PutInto(text, Subscribe(Fill(TextRow::Set, NameOf(item.set)), item.setSubscript));
        // Segments are listed from the outermost to the innermost. Each step is put into the path
        // so far and becomes the new path: for S1 and S2 the result is S2 within S1.
        std::string path;
        for (const SnSegmentStep& segment : item.segments) {
            const TextRow row = segment.alternative ? TextRow::SegmentAlternative : TextRow::Segment;
            std::string step = Subscribe(Fill(row, segment.set, NameOf(segment.set)), segment.subscript);
            if (!path.empty()) PutInto(step, path);
            path = std::move(step);
        }
        if (!path.empty()) PutInto(text, path);
        return text;
    }

    std::string Subscribe(const std::string& text, const SnSubscript& subscript) {
        switch (subscript.kind) {
        case SnSubscriptKind::Last:
            return Fill(TextRow::LastOccurrence, text);
        case SnSubscriptKind::Previous:
            return Fill(TextRow::PreviousOccurrence, text);
        case SnSubscriptKind::Some:
            return Fill(TextRow::SomeOccurrence, text);
        case SnSubscriptKind::This:
            return Fill(TextRow::ThisOccurrence, text);
        case SnSubscriptKind::Number:
            return Fill(TextRow::NumberedOccurrence, text, subscript.value);
        case SnSubscriptKind::Zero:
            return Fill(TextRow::NoOccurrence, text);
        case SnSubscriptKind::None:
            return text;
        default:
            break;
        }
        // Only letters get this far. The array ends before None, so the kinds of letters must be
        // declared ahead of None for the index to stay in range.
        bool& isUsed = usedLetters_[static_cast<std::size_t>(subscript.kind)];
        if (isUsed) return Fill(TextRow::CorrespondingOccurrence, text);
        isUsed = true;
        // First mention of a letter: a left operand stands without any addition, a value is worded
        // as some occurrence. Every later mention of the same letter in the rule has already
        // returned the "corresponding" phrase.
        return isLeft_ ? text : Fill(TextRow::SomeOccurrence, text);
    }

    std::string NameOf(int setNumber) const {
        std::string name = "SET" + std::to_string(setNumber);
        // Set numbers start at 1. With three rows in sets_, 1 to 3 are looked up here, while 0, 4
        // and above go on to the special sets, which are matched by their own number.
        if (setNumber >= 1 && setNumber <= static_cast<int>(sets_.size())) {
            name = NameOf(*sets_[static_cast<std::size_t>(setNumber - 1)]);
            return wording_.keepCase ? name : TitleCase(name);
        }
        if (!wording_.definition) return name;
        const MESSAGE_FREETEXT_T* special = wording_.definition->special_sets;
        while (special && special->number != setNumber) special = special->next;
        // A number that is found nowhere still gets a name, such as SET4. Names of special sets do
        // not pass through TitleCase.
        return special ? Cut(TextOf(special->set_id)) : name;
    }

    /// Where a message has a set more than once, labels say which one is meant: "TIME (ARRIVAL)".
    std::string NameOf(const MESSAGE_AUTOMAT_T& row) const {
        // Picks the name that the reader will see. The labels below compare these names too, so
        // two rows with different ids but the same visible name also count as the same.
        const auto written = [&](const MESSAGE_AUTOMAT_T* set) {
            const std::string_view otherName = TextOf(set->set_name);
            return wording_.elementNames && !otherName.empty() ? otherName : std::string_view(set->set_id);
        };
        std::string name = Cut(written(&row));
        const std::string_view label = TextOf(row.label);
        // The row itself is among those counted, so a count of 1 means that the name is unique and
        // needs no label.
        if (!label.empty() && std::ranges::count(sets_, written(&row), written) > 1)
            name.append(" (").append(label) += ')';
        return name;
    }

    static std::string Cut(std::string_view name) {
        const std::string_view beginning = CutUtf8(name, kLongestSetName);
        // Blanks at the end are removed only from a result of the full 99, where the cut may have
        // fallen just behind a word. A shorter result stays as it is.
        return std::string(beginning.size() == kLongestSetName ? Ascii::TrimRight(beginning) : beginning);
    }

    void PutInto(std::string& inner, const std::string& outer) const {
        // With nothing inside yet, the outer text stands alone, so levels that the rule does not
        // name leave no empty "within".
        inner = inner.empty() ? outer : Fill(TextRow::Within, inner, outer);
    }

    void Join(std::string& text, SnConnector connector, const std::string& next) const {
        // The connector is ignored for the first piece. After that, everything but And is worded
        // as Or.
        text = text.empty() ? next
                            : Fill(connector == SnConnector::And ? TextRow::And : TextRow::Or, text, next);
    }

    template <class... Values> std::string Fill(std::optional<TextRow> row, const Values&... values) const {
        // The missing row is caught here for all callers, so they may pass on what ComparatorOf
        // gives without a check.
        if (!row) throw NoWords();
        std::string text = FormatPositional(wording_.texts.Text(*row, wording_.form), values...);
        // Testing every piece stops growth early. If phrases double their operand, 10 characters
        // become 81,920 after 13 levels, and the 14th with 163,840 throws instead of feeding
        // further levels.
        if (text.size() > kLongestDescription) throw NoWords();
        return text;
    }

    // Held by reference, and sets_ points into its definition, so the wording must outlive this
    // object.
    const Shared::RuleWording& wording_;
    std::vector<const MESSAGE_AUTOMAT_T*> sets_;  ///< without the bounds of segments, as rules count them
    // Never reset, so an object can word one rule only; a second one would find letters already
    // used.
    std::array<bool, static_cast<std::size_t>(SnSubscriptKind::None)> usedLetters_{};
    bool isLeft_ = false;  ///< words the left operand of a comparison, demand or condition
};

}  // namespace

std::string DescribeSnRule(const std::string& rule, const Shared::RuleWording& wording) {
    // Only the first rule that the parser returns is worded. An empty result of the parser gives
    // an empty text, whereas a rule without words gives back its own text.
    const std::vector<SnRule> read = ParseWrittenRule(rule);
    if (read.empty()) return {};
    try {
        return Description(wording).Describe(read.front());
    } catch (const NoWords&) {
        return rule;
    }
}

}  // namespace Legacy
