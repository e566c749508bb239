#pragma once

#include <algorithm>
#include <cstddef>

/// Judging would keep the host waiting.
struct TakesTooLong {};

/// What judging one message may cost: each of its rules, and all of them together. A rule that costs little
/// is judged whatever the others have done. Whoever judges counts each place of the message that is listed or
/// looked at.
class WorkLimit {
public:
    void BeginRule() {
        left_ -= std::min(done_, left_);
        done_ = 0;
    }

    /// Throws TakesTooLong when a limit is passed. What the last rule did beyond it counts for no other.
    void Count(std::size_t places = 1) {
        const std::size_t most = std::clamp(left_, kAlwaysLeft, kMostOfRule);
        done_ = std::min(done_ + places, most);
        if (done_ == most) throw TakesTooLong();
    }

private:
    /// Enough to compare each of 2000 sets with each other.
    static constexpr std::size_t kMostOfRule = 10'000'000;
    static constexpr std::size_t kAlwaysLeft = 20'000;

    std::size_t left_ = 5 * kMostOfRule;  ///< for all rules that are still to come
    std::size_t done_ = 0;                ///< by the rule at hand
};
