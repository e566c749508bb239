#pragma once

#include <cstddef>

/// A rule asks for so much work that judging it would keep the host waiting.
struct TakesTooLong {};

/// What judging one message by one rule may cost. Whoever judges counts each place of the message that is
/// listed or looked at.
class WorkLimit {
public:
    /// Throws TakesTooLong when the limit is passed.
    void Count(std::size_t places = 1) {
        done_ += places;
        if (done_ > kMost) throw TakesTooLong();
    }

private:
    /// Enough to compare each of 2000 sets with each other.
    static constexpr std::size_t kMost = 10'000'000;

    std::size_t done_ = 0;
};
