#pragma once

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "zireru4/sn/evaluation/path.h"
#include "zireru4/sn/evaluation/value.h"
#include "zireru4/sn/syntax/syntax_tree.h"

// Rules are read once for each message format and then judge many messages. Reading a rule makes
//
// - a quantor for each subscript. The same letter is the same quantor everywhere in the rule.
// - the nodes that are judged, each with the quantors that loop there.

namespace Zireru4::SN {

/// Holds and numbers the targets that the rules of one message format look for from the same element, so that
/// a view of a message can keep what it finds in an array. Outlives the rules.
class StepNumbers {
public:
    /// A step to the target; then what is looked for from there.
    std::pair<PathStep, StepNumbers&> Enter(const Target& target, std::size_t quantor, bool previous = false);

private:
    struct Entry {
        std::uint32_t number = 0;
        std::unique_ptr<StepNumbers> inside;
    };
    std::map<Target, Entry> entries_;
};

/// Another place that a rule compares with.
struct PathOperand {
    PathInstance path;
    bool isIndex;  ///< stands for the number of the occurrence meant, from 1
};

using PreparedOperand = std::variant<TextPattern, FieldFormatRef, RuleNumber, PathOperand>;

/// A rule or an expression in it.
struct RuleNode {
    enum class Kind {
        Rule,        ///< the statement, then perhaps the condition
        And,         ///< two expressions
        Or,          ///< two expressions
        Occurrence,  ///< the path exists, or it does not
        Comparison,  ///< of the path with operands
    };

    Kind kind;
    std::size_t end = 0;             ///< behind the last node that belongs to this one
    std::vector<std::size_t> loops;  ///< quantors, the outermost first

    // Of an occurrence or a comparison.
    PathInstance path;
    bool negated = false;
    ReqPro reqPro = ReqPro::None;
    Comparator comparator = Comparator::Equals;
    std::vector<PreparedOperand> operands;
};

/// The beginning of a path, up to the step that has a certain quantor.
struct QuantorRange {
    std::size_t path;
    std::size_t length;
};

/// What a quantor is at first, and the places whose occurrences it runs over.
struct PreparedQuantor {
    Quantor start;
    std::vector<QuantorRange> ranges;
};

/// A rule of a message format, read once. Evaluations share it and never change it.
class PreparedRule {
public:
    /// `numbers` are common to all rules of the message format.
    PreparedRule(std::string text, StepNumbers& numbers);

    const std::string& Text() const { return text_; }
    bool IsRule() const { return !nodes_.empty(); }  ///< false: the text does not parse

    /// False when a subscript says nothing, as in "[2],P": such a rule is never broken.
    bool IsDecidable() const { return decidable_; }

    /// What the message itself must hold for the rule to be broken: most messages lack what most rules are
    /// about. Null when that is not so simple.
    const PathStep* Subject() const { return subject_ ? &*subject_ : nullptr; }

    /// The syntax tree, made anew: only the texts of broken rules need it, and there are hundreds of rules.
    std::optional<Rule> MakeTree() const;

    /// The rule itself, then everything in it in the order of its text. The first part of a node stands
    /// behind it, the second behind the end of the first.
    const std::vector<RuleNode>& Nodes() const { return nodes_; }
    const std::vector<PreparedQuantor>& Quantors() const { return quantors_; }
    const PathInstance& RangePath(std::size_t number) const { return rangePaths_[number]; }
    const PathInstance& Place() const { return place_; }  ///< that the statement is about

private:
    friend class RuleReader;

    explicit PreparedRule(std::string text) : text_(std::move(text)) {}
    std::optional<Rule> Read(StepNumbers& numbers);

    std::string text_;
    bool decidable_ = true;
    std::vector<RuleNode> nodes_;
    std::vector<PreparedQuantor> quantors_;
    std::vector<PathInstance> rangePaths_;
    PathInstance place_;
    std::optional<PathStep> subject_;
};

/// The rules of one message format, in stored order.
using RuleSet = std::vector<PreparedRule>;

}  // namespace Zireru4::SN
