#include "zireru4/sn/evaluation/prepared_rule.h"

#include <algorithm>
#include <span>
#include <utility>

#include "zireru4/sn/evaluation/loops.h"
#include "zireru4/sn/syntax/parser.h"

namespace Zireru4::SN {
namespace {

/// Segments and sets that a rule may name; real ones have a handful. Each can be a loop inside the others.
constexpr int kMostElements = 1000;

/// The quantor of what has no subscript.
constexpr std::size_t kFirstOccurrence = 0;

Target TargetOf(const Segment& segment) {
    if (segment.numbers.empty())
        return {.kind = ElementKind::Segment, .first = segment.first, .last = segment.last, .numbers = {}};
    const auto [least, greatest] = std::minmax_element(segment.numbers.begin(), segment.numbers.end());
    return {.kind = ElementKind::Segment, .first = *least, .last = *greatest, .numbers = segment.numbers};
}

Target TargetOf(const Set& set) {
    return {.kind = ElementKind::Set, .first = set.number, .last = set.number, .numbers = {}};
}

Target TargetOf(const Field& field) {
    return {.kind = ElementKind::Field,
            .onlyWithValue = field.significant,
            .first = field.number,
            .last = field.number,
            .numbers = {}};
}

/// Puts the subscript into a set that lacks one, and answers that of the innermost element. All occurrences
/// of a set are meant, and all are counted, but what a set holds is looked for in the first one.
Subscript& CompleteSubscripts(Path& path, bool counting) {
    if (!path.set) return path.segments.back().subscript;
    Set& set = *path.set;
    const bool isInnermost = !set.fieldGroupSubscript;
    const bool meansAll = isInnermost && (counting || !set.field);
    if (!set.subscript) {
        set.subscript = meansAll ? Subscript('Z') : Subscript(1u);
        set.subscript->isWritten = false;
    }
    return isInnermost ? *set.subscript : *set.fieldGroupSubscript;
}

Quantor StartOf(const Subscript& subscript) {
    switch (subscript.type & ~(Subscript::Previous | Subscript::This)) {
    case Subscript::Last:
        return {QuantorKind::LastOccurrence, 0};
    case Subscript::Some:
        return {QuantorKind::Existential, 0};
    case Subscript::Numbered:
        return {QuantorKind::Fixed, static_cast<int>(subscript.number - 1)};
    default:
        return {QuantorKind::Universal, 0};
    }
}

PreparedOperand LiteralOf(const RightOperand& operand, OperandKind kind) {
    switch (kind) {
    case OperandKind::FieldFormat:
        return FieldFormatRef{operand.ffirn, operand.fudn};
    case OperandKind::Text:
        return TextPattern(operand.value);
    default:
        return RuleNumber(operand.value);
    }
}

}  // namespace

std::pair<PathStep, StepNumbers&> StepNumbers::Enter(const Target& target, std::size_t quantor,
                                                     bool previous) {
    const auto [known, isNew] = entries_.try_emplace(target);
    auto& [number, inside] = known->second;
    if (isNew) {
        number = static_cast<std::uint32_t>(entries_.size() - 1);
        inside = std::make_unique<StepNumbers>();
    }
    return {{&known->first, number, static_cast<std::uint16_t>(quantor), previous}, *inside};
}

/// Fills a prepared rule from its tree, and puts into the tree the subscripts that it lacks.
class RuleReader {
public:
    RuleReader(PreparedRule& rule, StepNumbers& numbers) : rule_(rule), numbers_(numbers) {
        AddQuantor({QuantorKind::Fixed, 0});
    }

    void Read(Rule& rule) {
        const std::size_t node = Open(RuleNode::Kind::Rule);
        Read(rule.statement);
        if (rule.condition) Read(*rule.condition);
        Close(node);
        PlaceLoops(rule_.nodes_, rule_.quantors_, std::move(uses_));
    }

private:
    /// A step whose target has no number yet.
    struct NewStep {
        Target target;
        std::size_t quantor;
        bool previous = false;
    };
    using Steps = std::vector<NewStep>;

    void Read(Expression& expression) {
        using enum Expression::Kind;
        if (expression.kind == Parentheses) return Read(expression.parts[0]);
        const std::size_t node = Open(KindOf(expression));
        switch (expression.kind) {
        case Occurrence: {
            rule_.nodes_[node].reqPro = expression.reqPro;
            Steps path = ReadLeftPath(expression.path, true);
            // Whether a field has a value is asked of the one that is meant, not of the next that has one.
            path.back().target.onlyWithValue = false;
            rule_.nodes_[node].path = Numbered(path);
            break;
        }
        case Assignment:
            rule_.nodes_[node].path = Numbered(ReadLeftPath(expression.path, false));
            rule_.nodes_[node].operands.push_back(TextPattern(expression.value));
            break;
        case Comparison:
            ReadComparison(expression, node);
            break;
        default:
            for (Expression& part : expression.parts) Read(part);
        }
        Close(node);
    }

    static RuleNode::Kind KindOf(const Expression& expression) {
        switch (expression.kind) {
        case Expression::Kind::Occurrence:
            return RuleNode::Kind::Occurrence;
        case Expression::Kind::And:
            return RuleNode::Kind::And;
        case Expression::Kind::Or:
            return RuleNode::Kind::Or;
        default:
            return RuleNode::Kind::Comparison;
        }
    }

    void ReadComparison(Expression& expression, std::size_t node) {
        const ComparatorRow& comparator = RowOf(expression.comparator);
        const bool counting = comparator.countsOccurrences;
        rule_.nodes_[node].comparator = expression.comparator;
        rule_.nodes_[node].path = Numbered(ReadLeftPath(expression.path, counting));
        for (RightOperand& operand : expression.rightOperands) {
            rule_.nodes_[node].operands.push_back(operand.path ? PathOperandOf(*operand.path, counting)
                                                               : LiteralOf(operand, comparator.operand));
        }
    }

    std::size_t Open(RuleNode::Kind kind) {
        current_ = rule_.nodes_.size();
        rule_.nodes_.push_back({.kind = kind, .loops = {}, .path = {}, .operands = {}});
        return current_;
    }
    void Close(std::size_t node) { rule_.nodes_[node].end = rule_.nodes_.size(); }

    /// The first one is that of the statement.
    Steps ReadLeftPath(Path& path, bool counting) {
        Steps steps = ReadPath(path, counting);
        if (rule_.place_.empty()) rule_.place_ = Numbered(steps);
        return steps;
    }

    PreparedOperand PathOperandOf(Path& path, bool counting) {
        const bool isIndex = (CompleteSubscripts(path, counting).type & Subscript::This) != 0;
        return PathOperand{Numbered(ReadPath(path, counting)), isIndex};
    }

    /// `counting`: the expression asks how often the place occurs. Then the innermost subscript does not
    /// loop: "some" and "every" are what is counted. But for a field "some" looks in each set or group.
    Steps ReadPath(Path& path, bool counting) {
        const Subscript& innermost = CompleteSubscripts(path, counting);
        const bool looksInEach = path.set && path.set->field && innermost.type == Subscript::Some;
        counted_ = counting && !looksInEach ? &innermost : nullptr;
        rule_.rangePaths_.emplace_back();
        rangeNumbers_ = &numbers_;

        Steps steps;
        for (const Segment& segment : path.segments) AddStep(steps, TargetOf(segment), segment.subscript);
        if (path.set) AddSteps(steps, *path.set);
        return steps;
    }

    void AddSteps(Steps& steps, const Set& set) {
        AddStep(steps, TargetOf(set), *set.subscript);
        if (set.fieldGroupSubscript) {
            const Target group{.kind = ElementKind::FieldGroup, .numbers = {}};
            AddStep(steps, set.field ? TargetOf(*set.field) : group, *set.fieldGroupSubscript);
        } else if (set.field) {
            steps.push_back({TargetOf(*set.field), kFirstOccurrence});
        }
    }

    void AddStep(Steps& steps, const Target& target, const Subscript& subscript) {
        const std::size_t quantor = QuantorOf(subscript);
        steps.push_back({target, quantor, (subscript.type & Subscript::Previous) != 0});
        AddRange(target, quantor);

        const bool isCounted =
            &subscript == counted_ && (subscript.type & (Subscript::Some | Subscript::Every));
        if (isCounted) return;
        uses_.order.push_back(quantor);
        uses_.nodes[quantor].insert(current_);
    }

    /// Loops run over fields without a value, too, and over the occurrences inside the one that a letter
    /// means now, also where the path itself goes on from the one before. A letter often names the same place
    /// again.
    void AddRange(Target target, std::size_t quantor) {
        PreparedQuantor& prepared = rule_.quantors_[quantor];
        if (prepared.start.kind != QuantorKind::LastOccurrence) target.onlyWithValue = false;
        PathInstance& path = rule_.rangePaths_.back();
        const auto [step, inside] = rangeNumbers_->Enter(target, quantor);
        path.push_back(step);
        rangeNumbers_ = &inside;
        const auto isSame = [&](const QuantorRange& range) {
            return std::ranges::equal(std::span(rule_.rangePaths_[range.path]).first(range.length), path);
        };
        if (std::ranges::none_of(prepared.ranges, isSame))
            prepared.ranges.push_back({rule_.rangePaths_.size() - 1, path.size()});
    }

    std::size_t QuantorOf(const Subscript& subscript) {
        if (subscript.type == Subscript::Previous) rule_.decidable_ = false;
        // That none does is that every one does the opposite.
        if (subscript.type == Subscript::NoOccurrence)
            rule_.nodes_[current_].negated = !rule_.nodes_[current_].negated;
        if (!(subscript.type & Subscript::Corresponding)) return AddQuantor(StartOf(subscript));

        const auto [letter, isNew] = letters_.try_emplace(subscript.letter, 0);
        if (isNew) letter->second = AddQuantor(StartOf(subscript));
        return letter->second;
    }

    std::size_t AddQuantor(Quantor start) {
        rule_.quantors_.push_back({start, {}});
        uses_.nodes.emplace_back();
        return rule_.quantors_.size() - 1;
    }

    PathInstance Numbered(const Steps& steps) {
        PathInstance path;
        StepNumbers* numbers = &numbers_;
        for (const NewStep& newStep : steps) {
            const auto [step, inside] = numbers->Enter(newStep.target, newStep.quantor, newStep.previous);
            path.push_back(step);
            numbers = &inside;
        }
        return path;
    }

    PreparedRule& rule_;
    StepNumbers& numbers_;
    StepNumbers* rangeNumbers_ = nullptr;  ///< of what the next step of the range path looks for
    QuantorUses uses_;
    std::map<char, std::size_t> letters_;
    const Subscript* counted_ = nullptr;  ///< of the path that is being read
    std::size_t current_ = 0;             ///< the node that is being read
};

namespace {

/// The first step to something without which the loops of a node have nothing to run over.
const PathStep* SubjectOfLoops(const PreparedRule& rule, const RuleNode& node) {
    for (const std::size_t number : node.loops) {
        const PreparedQuantor& quantor = rule.Quantors()[number];
        if (quantor.start.kind != QuantorKind::LastOccurrence)
            return &rule.RangePath(quantor.ranges.front().path).front();
    }
    return nullptr;
}

/// The first step to what an expression is about: without it the expression is undecided.
const PathStep* SubjectOf(const PreparedRule& rule, const RuleNode& expression) {
    if (const PathStep* subject = SubjectOfLoops(rule, expression)) return subject;
    // Of the message itself it is always known how many sets and segments it has.
    return expression.path.size() > 1 ? &expression.path.front() : nullptr;
}

/// A rule is broken only when it is false. It never is when its loops have nothing to run over, nor when its
/// statement is undecided.
const PathStep* FindSubject(const PreparedRule& rule) {
    const auto& nodes = rule.Nodes();
    if (const PathStep* subject = SubjectOfLoops(rule, nodes.front())) return subject;
    return SubjectOf(rule, nodes[1]);
}

}  // namespace

PreparedRule::PreparedRule(std::string text, StepNumbers& numbers) : PreparedRule(std::move(text)) {
    Read(numbers);
}

std::optional<Rule> PreparedRule::Read(StepNumbers& numbers) {
    if (std::count(text_.begin(), text_.end(), '[') > kMostElements) return std::nullopt;
    std::optional<Rule> tree = ParseRule(text_);
    if (!tree) return tree;
    RuleReader(*this, numbers).Read(*tree);
    if (const PathStep* subject = FindSubject(*this)) subject_ = *subject;
    return tree;
}

std::optional<Rule> PreparedRule::MakeTree() const {
    StepNumbers numbers;
    return PreparedRule(text_).Read(numbers);
}

}  // namespace Zireru4::SN
