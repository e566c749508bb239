#pragma once

#include <map>
#include <string>

#include "shared/message_view/message_view.h"
#include "shared/templates/template_settings.h"

namespace Shared {

/// The identifiers of a message's rows. A segment has that of its first set, too.
std::string RowsOf(const DefinitionIndex& message);

/// What a stored template remembers of its message, for the day on which an import brings another edition: a
/// line for each set, special ones first, with its identifier and name, and position, identifier and name of
/// each field.
std::string DescribeEdition(const MessageView& message);

/// Where the segments, sets and fields of a former edition stand now. Numbers are those of trees; 0 is for
/// what is gone. A set that is gone moves to one like it that stays. Fields of which the description says
/// nothing stay as they are.
class EditionChange {
public:
    /// By their descriptions.
    EditionChange(const std::string& former, const std::string& now);

    bool IsSegment(int formerSet) const { return Find(formerSet).isSegment; }
    /// Whether sets of a segment that stays have gone to a new one.
    bool IsSplit(int formerSet) const { return Find(formerSet).isSplit; }
    int SetOf(int formerSet) const { return Find(formerSet).number; }
    /// Whether several former sets have become this one.
    bool IsShared(int set) const;
    int FieldOf(int formerSet, int formerField) const;

    /// Gives settings the numbers that their sets and fields have now, without those of things that are gone.
    void Renumber(Settings& settings) const;

private:
    struct Set {
        int number = 0;
        bool isSegment = false, isSplit = false, isMoved = false;
        std::map<int, int> fields = {}, positions = {};
    };
    const Set& Find(int former) const;

    std::map<int, Set> sets_;
};

}  // namespace Shared
