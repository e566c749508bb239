#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "zireru4/message/tree_errors.h"
#include "zireru4/store/definition/segment_structure.h"

namespace Zireru4 {

/// Checks what one set of a message holds: which of its fields are there, and their values. It takes the
/// groups and fields of the set in message order.
class SetContentCheck {
public:
    using Node = Dunex::Engine::MtfNode;

    struct Options {
        bool reportEmptyRequiredFields = false;
        NodeLocations* locations = nullptr;  ///< they know which values were found right while reading
    };

    SetContentCheck(const Definition::SetFormatPosition& place, TreeErrors& errors, Options options);

    /// True when reading the message has shown that nothing is wrong with the fields of the set. Then its
    /// groups are all that there is to check.
    bool HasOnlyRightFields(const Node* set) const;
    void CheckGroups(const Node* set);

    /// False when the fields of the group say nothing and need not.
    bool EnterGroup(const Node* group);
    void LeaveGroup(const Node* group);
    void CheckField(const Node* field);
    void CheckEnd(const Node* set);

    /// A field or component on its own, in place of all of the above.
    void CheckSingleField(const Node* field);

private:
    using Position = Definition::FieldFormatPosition;

    const Position* FindPosition(int number) const;
    void MoveTo(const Position& position, const Node* field);
    void ReportWhenRequired(const Position& position, const Node* place);

    void CheckValue(const Node* field, const Position& position);
    void CheckOuterBlanks(const Node* field, std::string_view value, const Position& position);
    void CheckComponents(const Node* field, const Position& position);
    void CheckComponent(const Node* component, const Position& position,
                        const Definition::FieldFormat& format);
    void CheckGroupCount(const Node* lastGroup);

    const Definition::SetFormatPosition& place_;
    const Definition::SetFormat& format_;
    TreeErrors& errors_;
    Options options_;

    std::size_t next_ = 0;         ///< index of the field position that is due
    std::size_t groupStart_ = 0;   ///< the one where each group begins
    bool isInGroup_ = false;       ///< the present field is
    bool isOnlyGroup_ = false;     ///< one group, and nothing behind it
    bool hasFilledGroup_ = false;  ///< there is more than "-" in some group of the set
    // Of the groups up to the present one:
    std::uint32_t groupCount_ = 0, filledGroups_ = 0, fieldsPerGroup_ = 0;
};

}  // namespace Zireru4
