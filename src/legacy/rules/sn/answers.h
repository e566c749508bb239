#pragma once

#include <vector>

#include "legacy/rules/sn/elements.h"

namespace Legacy {

/// What is said of the elements of an item.
struct SnAnswer {
    SnItem item = {};
    SnElements elements = {};
    SnState otherwise = SnState::Undecided;  ///< what is said where there is none of the elements
    /// The step of a condition with a letter. `isOfRight`: it stands on the right alone, and what is inside
    /// of the elements belongs to the right operand.
    SnStep letter = {};
    bool isOfRight = false;
};

/// What an answer tells of the elements of an item inside of it.
SnAnswer AnswerAt(const SnItem& item, SnAnswer answer);

/// Brings an answer to the elements of another item: in the closest item around both, all that is said there
/// becomes one state, which everything inside takes.
std::vector<SnState> StatesAt(const SnElements& elements, const SnAnswer& answer, const SnSearch& search);

/// The same for all elements of an item, without what is inside of them.
SnAnswer Bring(const SnAnswer& answer, const SnItem& item, const SnSearch& search);

/// How the states of elements that stand side by side become one. Those that are undecided do not count.
enum class SnQuantor { All, Some };
SnState Combine(const SnElements& list, SnQuantor quantor);
/// ",P" on the left: each element of an item takes what was found for the one before it in the message.
SnAnswer TakeFromPrevious(const SnItem& item, SnAnswer answer);

/// Joins the answers to several conditions, "&" before "/", for each element that the statement judges. Those
/// about the same thing further away are joined there first.
class JoinedAnswers {
public:
    /// `judged` is the item of the statement.
    JoinedAnswers(const SnItem& judged, const SnSearch& search) : judged_(judged), search_(search) {}

    void Add(SnAnswer answer) { Put(run_, std::move(answer), SnConnector::And); }
    /// What stands behind the last one.
    void Connect(SnConnector connector);
    SnAnswer Take() { return JoinAll(all_, SnConnector::Or); }

private:
    using Parts = std::vector<SnAnswer>;

    void Put(Parts& parts, SnAnswer answer, SnConnector connector) const;
    SnAnswer JoinAll(Parts& parts, SnConnector connector) const;
    SnAnswer Join(const SnItem& place, const SnAnswer& one, const SnAnswer& other,
                  SnConnector connector) const;
    SnAnswer JoinByLetter(SnAnswer one, SnAnswer other, SnConnector connector) const;

    const SnItem judged_;
    const SnSearch& search_;
    Parts all_, run_;  ///< up to the last "/", and behind it
};

}  // namespace Legacy
