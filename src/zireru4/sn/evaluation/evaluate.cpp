#include "zireru4/sn/evaluation/evaluate.h"

#include <algorithm>
#include <exception>
#include <limits>
#include <span>
#include <string_view>

#include <boost/container/small_vector.hpp>
#include <boost/logic/tribool.hpp>

#include "runtime/report.h"

// A rule is judged as a sentence about the message, in a logic of three values.
//
//     [5S],A[6]P([5S],A[5]F2=1)     in each segment 5, set 6 is prohibited if field 2 of set 5 is 1
//
// "A" is a quantor. It loops over the segments, and what is inside the loop speaks of the one that is meant
// now. An expression about something that the message lacks is undecided; a rule is broken only when it is
// false. The places in the message are found by message.h, which keeps them for all rules.

using boost::indeterminate;
using boost::tribool;
using Dunex::Engine::MtfNode;

namespace Zireru4::SN {
namespace {

/// True when one of the operands fits, undecided when none does and one is missing.
template <class Operands, class Fits> tribool FitsAny(const Operands& operands, Fits fits) {
    tribool result = false;
    for (const auto& operand : operands) {
        result = result || fits(operand);
        if (result) break;
    }
    return result;
}

template <class T> tribool AreEqual(const std::optional<T>& left, const std::optional<T>& right) {
    return left && right ? tribool(*left == *right) : tribool(indeterminate);
}

/// Judges one message by one rule, once. The answer is undecided when the message lacks what the rule speaks
/// of.
class Evaluator {
public:
    Evaluator(const PreparedRule& rule, Message& message) : rule_(rule), message_(message) {
        quantors_.reserve(rule.Quantors().size());
        for (const PreparedQuantor& quantor : rule.Quantors()) quantors_.push_back(quantor.start);
    }

    /// Throws TakesTooLong.
    tribool Judge() { return Value(0); }

    /// The most specific node that the statement is about, at the occurrences where judging ended.
    Violation::Place FindPlace() {
        const PathInstance& place = rule_.Place();
        const auto segments =
            static_cast<std::size_t>(std::count_if(place.begin(), place.end(), [](const PathStep& step) {
                return step.target->kind == ElementKind::Segment;
            }));
        // A field group is no place of its own.
        const bool endsWithGroup = place.back().target->kind == ElementKind::FieldGroup;
        for (std::size_t length = place.size() - (endsWithGroup ? 1 : 0); length >= segments && length > 0;
             --length) {
            const Element* const found = Find(std::span(place).first(length));
            if (!found) continue;
            if (length <= segments) return {found->node, nullptr};
            return {found->node, Find(std::span(place).first(segments + 1))->node};
        }
        return {};
    }

private:
    using Text = std::optional<std::string_view>;  ///< of a composite field it stands in `joined`
    using MaybeNumber = std::optional<Number>;

    // ---- Loops

    /// The value of a node: its loops from the outermost, then the node itself. A quantor stays where its
    /// loop ends, which tells where a rule is broken.
    tribool Value(std::size_t node, std::size_t loop = 0) {
        const auto& loops = rule_.Nodes()[node].loops;
        if (loop == loops.size()) return OwnValue(node);
        const std::size_t quantor = loops[loop];
        const QuantorKind kind = quantors_[quantor].kind;
        if (kind == QuantorKind::LastOccurrence) {
            MoveToLast(quantor);
            return Value(node, loop + 1);
        }

        int& index = quantors_[quantor].index;
        index = 0;
        const int count = static_cast<int>(SmallestCount(quantor));
        if (count == 0) return indeterminate;
        const bool every = kind == QuantorKind::Universal;
        tribool result = every;
        for (int i = 0; i < count; ++i) {
            index = i;
            const tribool value = Value(node, loop + 1);
            if (every && !value) return false;
            if (!every && value) return true;
            result = every ? result && value : result || value;
        }
        return result;
    }

    void MoveToLast(std::size_t quantor) {
        const QuantorRange& range = rule_.Quantors()[quantor].ranges.front();
        const auto count = Count(std::span(rule_.RangePath(range.path)).first(range.length));
        quantors_[quantor].index = static_cast<int>(count.value_or(0)) - 1;
    }

    /// A letter runs over as many occurrences as each of its places has.
    std::size_t SmallestCount(std::size_t quantor) {
        const auto& ranges = rule_.Quantors()[quantor].ranges;
        message_.work.Count(ranges.size());
        std::size_t smallest = std::numeric_limits<int>::max();
        for (const QuantorRange& range : ranges) {
            const auto path = std::span(rule_.RangePath(range.path)).first(range.length);
            smallest = std::min(smallest, Count(path).value_or(0));
        }
        return smallest;
    }

    // ---- Expressions

    tribool OwnValue(std::size_t number) {
        const RuleNode& node = rule_.Nodes()[number];
        message_.work.Count(1 + node.operands.size());
        switch (node.kind) {
        case RuleNode::Kind::Rule:
            return RuleValue(number);
        case RuleNode::Kind::And:
        case RuleNode::Kind::Or:
            return LogicValue(number);
        case RuleNode::Kind::Occurrence:
            return node.negated ? !Occurs(node) : Occurs(node);
        default:
            return node.negated ? !Compare(node) : Compare(node);
        }
    }

    tribool RuleValue(std::size_t node) {
        const auto& nodes = rule_.Nodes();
        const std::size_t statement = node + 1;
        const std::size_t condition = nodes[statement].end;
        const tribool isFree = condition < nodes[node].end ? !Value(condition) : tribool(false);
        const tribool holds = Value(statement);
        return nodes[statement].reqPro == ReqPro::RequiredIf ? isFree != holds : isFree || holds;
    }

    /// The second operand is left alone when the first one decides.
    tribool LogicValue(std::size_t node) {
        const auto& nodes = rule_.Nodes();
        const std::size_t first = node + 1;
        const std::size_t second = nodes[first].end;
        const tribool left = Value(first);
        if (nodes[node].kind == RuleNode::Kind::And) return !left ? tribool(false) : left && Value(second);
        return left ? tribool(true) : left || Value(second);
    }

    /// Of a field only the one in the occurrence that the path means is looked at, the first for "every":
    /// rules of existing standards rely on it.
    tribool Occurs(const RuleNode& node) {
        bool occurs = false;
        if (node.path.back().target->kind == ElementKind::Field) {
            if (!Find(std::span(node.path).first(node.path.size() - 1))) return indeterminate;
            std::string joined;
            occurs = TextAt(node.path, joined).has_value();
        } else {
            const auto count = Count(node.path);
            if (!count) return indeterminate;
            occurs = *count != 0;
        }
        return occurs != (node.reqPro == ReqPro::Prohibited);
    }

    tribool Compare(const RuleNode& node) {
        const ComparatorRow& comparator = RowOf(node.comparator);
        tribool fits;
        switch (comparator.operand) {
        case OperandKind::FieldFormat:
            fits = CompareFormats(node);
            break;
        case OperandKind::Text:
            fits = CompareTexts(node);
            break;
        default:
            fits = CompareNumbers(node);
        }
        return comparator.relation == Relation::NotEqual ? !fits : fits;
    }

    tribool CompareFormats(const RuleNode& node) {
        std::string joined;
        if (!TextAt(node.path, joined)) return indeterminate;
        const Element* const set = Find(std::span(node.path).first(node.path.size() - 1));
        const FieldFormatRef used = message_.FormatOf(*set, *Find(node.path));
        return FitsAny(node.operands, [&](const PreparedOperand& operand) -> tribool {
            return std::get<FieldFormatRef>(operand) == used;
        });
    }

    /// Fields are compared as they are: what looks like a pattern is one in rules only.
    tribool CompareTexts(const RuleNode& node) {
        std::string joined, otherJoined;
        const Text text = TextAt(node.path, joined);
        return FitsAny(node.operands, [&](const PreparedOperand& operand) -> tribool {
            const auto* pattern = std::get_if<TextPattern>(&operand);
            if (!pattern) return AreEqual(text, TextAt(std::get<PathOperand>(operand).path, otherJoined));
            return text ? tribool(pattern->Matches(*text)) : tribool(indeterminate);
        });
    }

    tribool CompareNumbers(const RuleNode& node) {
        const ComparatorRow& comparator = RowOf(node.comparator);
        const MaybeNumber number = comparator.countsOccurrences ? CountAt(node.path) : NumberAt(node.path);
        return FitsAny(node.operands, [&](const PreparedOperand& operand) -> tribool {
            const MaybeNumber other = NumberOf(operand);
            if (!number || !other) return indeterminate;
            const std::partial_ordering order = number->Compare(*other);
            switch (comparator.relation) {
            case Relation::Greater:
                return order > 0;
            case Relation::Less:
                return order < 0;
            case Relation::Equal:
            case Relation::NotEqual:  // Compare negates it
                return order == 0;
            }
            return indeterminate;
        });
    }

    // ---- What stands at a place

    Element* Find(std::span<const PathStep> path) {
        return message_.Find(path, {quantors_.data(), quantors_.size()});
    }

    std::optional<std::size_t> Count(std::span<const PathStep> path) {
        return message_.Count(path, {quantors_.data(), quantors_.size()});
    }

    Text TextAt(const PathInstance& path, std::string& joined) {
        const Element* field = Find(path);
        return field ? ValueOf(*field, joined) : std::nullopt;
    }

    MaybeNumber NumberAt(const PathInstance& path) {
        if (path.back().target->kind != ElementKind::Field) return CountAt(path);
        std::string joined;
        const Text text = TextAt(path, joined);
        return text ? MaybeNumber(text->data()) : std::nullopt;
    }

    MaybeNumber CountAt(const PathInstance& path) {
        const auto count = Count(path);
        return count ? MaybeNumber(static_cast<std::int64_t>(*count)) : std::nullopt;
    }

    MaybeNumber NumberOf(const PreparedOperand& operand) {
        if (const auto* number = std::get_if<RuleNumber>(&operand)) return number->Value();
        const auto& [path, isIndex] = std::get<PathOperand>(operand);
        return isIndex ? MaybeNumber(std::int64_t{quantors_[path.back().quantor].index} + 1) : NumberAt(path);
    }

    const PreparedRule& rule_;
    Message& message_;
    boost::container::small_vector<Quantor, 16> quantors_;
};

/// Empty when a phrase that the host has replaced does not take its values.
std::string TryToDescribe(const PreparedRule& rule, const TextSettings& text) {
    try {
        return DescribeRule(*rule.MakeTree(), text);
    } catch (const std::exception&) {
        return {};
    }
}

}  // namespace

std::optional<Violation> Evaluate(const PreparedRule& rule, Message& message, const TextSettings& text) {
    if (!rule.IsRule()) {
        ReportError(Here(), "Error parsing SN rule: " + rule.Text());
        return std::nullopt;
    }
    if (!rule.IsDecidable() || (rule.Subject() && message.Lacks(*rule.Subject()))) return std::nullopt;

    message.work.BeginRule();
    Evaluator evaluator(rule, message);
    try {
        const bool isBroken(!evaluator.Judge());
        if (!isBroken) return std::nullopt;
    } catch (const TakesTooLong&) {
        ReportError(Here(), "SN rule takes too long: " + rule.Text());
        return std::nullopt;
    }
    return Violation{TryToDescribe(rule, text), evaluator.FindPlace()};
}

}  // namespace Zireru4::SN
