#pragma once

#include <cstddef>
#include <optional>
#include <span>
#include <string>
#include <string_view>

#include <boost/container/small_vector.hpp>
#include <boost/logic/tribool.hpp>

#include "zireru4/sn/evaluation/message_view.h"
#include "zireru4/sn/evaluation/prepared_rule.h"

// A rule is judged as a sentence about the message, in a logic of three values.
//
//     [5S],A[6]P([5S],A[5]F2=1)     in each segment 5, set 6 is prohibited if field 2 of set 5 is 1
//
// "A" is a quantor. It loops over the segments, and what is inside the loop speaks of the one that is meant
// now. An expression about something that the message lacks is undecided; a rule is broken only when it is
// false. The places in the message are found by message_view.h, which keeps them for all rules.

namespace Zireru4::SN {

/// Judges one message by one rule, once. The answer is undecided when the message lacks what the rule speaks
/// of.
class Evaluator {
public:
    Evaluator(const PreparedRule& rule, Message::Message& message);

    /// Throws std::invalid_argument when something that has to be a number is none, and TakesTooLong.
    boost::tribool Judge() { return Value(0); }

    /// The most specific node that the statement is about, at the occurrences where judging ended.
    const Dunex::Engine::MtfNode* FindPlace();

private:
    using Text = std::optional<std::string_view>;  ///< of a composite field it stands in `joined`
    using MaybeNumber = std::optional<Number>;

    boost::tribool Value(std::size_t node, std::size_t loop = 0);
    void MoveToLast(std::size_t quantor);
    std::size_t SmallestCount(std::size_t quantor);

    boost::tribool OwnValue(std::size_t node);
    boost::tribool RuleValue(std::size_t node);
    boost::tribool LogicValue(std::size_t node);
    boost::tribool Occurs(const RuleNode& node);
    boost::tribool Compare(const RuleNode& node);
    boost::tribool CompareFormats(const RuleNode& node);
    boost::tribool CompareTexts(const RuleNode& node);
    boost::tribool CompareNumbers(const RuleNode& node);

    Message::Element* Find(std::span<const PathStep> path);
    std::optional<std::size_t> Count(std::span<const PathStep> path);
    Text TextAt(const PathInstance& path, std::string& joined);
    MaybeNumber NumberAt(const PathInstance& path);
    MaybeNumber CountAt(const PathInstance& path);
    MaybeNumber NumberOf(const PreparedOperand& operand);

    const PreparedRule& rule_;
    Message::Message& message_;
    boost::container::small_vector<Quantor, 16> quantors_;
};

}  // namespace Zireru4::SN
