#pragma once

#include <vector>

namespace Legacy {

enum class SnLevel { Message, Segment, Set, Field, FieldGroup };

/// Whether the condition of a rule, or one part of it, holds at some place.
enum class SnState { Violated, Holds, Undecided };

/// Whether the statement of a rule holds at some place. Only `Broken` is reported.
enum class SnVerdict { Broken, Satisfied, Undecided };

/// An occurrence of something in the message, with what a rule says of it. Trees are values.
///
/// A new instance is undecided and broken: what is built below a broken place is what the error then names.
struct SN_INSTANCE_T {
    SnLevel kind = SnLevel::Message;
    int number = 0;      ///< as rules write it. A segment has that of its first set, a repetition of fields 1
    int occurrence = 0;  ///< from 1, in the list that it was made for
    int firstSet = 0, lastSet = 0;      ///< places in the message
    int firstField = 0, lastField = 0;  ///< places in the set
    SnState state = SnState::Undecided;
    SnVerdict verdict = SnVerdict::Broken;
    std::vector<SN_INSTANCE_T> children = {};
};
using SnInstances = std::vector<SN_INSTANCE_T>;

}  // namespace Legacy
