#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>

#include "zireru4/message/tree_ordinals.h"
#include "zireru4/message/validation_error.h"
#include "zireru4/store/definition/field_format.h"

namespace Zireru4 {

/// What a value has to keep to, for a finding about it.
std::shared_ptr<const ErrorDetail> DescribeLimits(const Definition::ElementalFieldFormat& format,
                                                  std::string illegalCharacters = {});

/// Adds findings about the nodes of a message tree to a list, each with its place in text and tree.
class TreeErrors {
public:
    using Node = Dunex::Engine::MtfNode;

    /// Without a root sets are not counted; without locations there are no places in the text.
    TreeErrors(ValidationErrors& errors, const Node* root, NodeLocations* locations = nullptr)
        : errors_(errors), ordinals_(root), locations_(locations) {}

    /// What follows is about this set or stands in it. Nodes are not asked: those of a host may name another
    /// parent. Where the set stands in the text is noted, as findings may come when it has been passed.
    void EnterSet(const Node* set);
    void EnterSetOf(const Node* node);  ///< for a single node, which has to know

    /// About a set, a segment or a group.
    void AddNodeError(ErrorCode code, const Node* node);
    void AddSegmentError(ErrorCode code, const Node* segment);
    void AddErrorAtSet(ErrorCode code, const Node* group);  ///< it shows in the text where the set begins

    /// About a field that is not there; `node` is what stands in its place.
    void AddFieldError(ErrorCode code, const Node* node, int setNumber, std::uint32_t fieldOrdinal);
    /// `fieldOrdinal` is for nodes that do not count as fields. With a format the finding says what values
    /// have to keep to.
    void AddValueError(ErrorCode code, const Node* field, std::uint32_t fieldOrdinal,
                       const Definition::ElementalFieldFormat* format = nullptr,
                       std::string illegalCharacters = {});

    /// About a set or segment that the message lacks.
    void AddMissingError(ErrorCode code, std::uint32_t segmentStart, int number);

    /// About any node, or null, with the text of the rule.
    void AddRuleError(ErrorCode code, const Node* node, std::string rule);

    /// Gives a finding that was made before its node had a place in the tree the numbers of this place.
    void FixLocation(ValidationError& error);

private:
    /// A finding with its places and the number of its set or segment. `place` is the node where it shows in
    /// the text.
    ValidationError& Add(ErrorCode code, const Node* node, const Node* place);
    void PutIntoTree(ValidationError& error);

    ValidationErrors& errors_;
    TreeOrdinals ordinals_;
    NodeLocations* locations_;
    const Node* set_ = nullptr;
    NodeLocation setLocation_;
    /// What findings about a format said last. A message can have the same one a million times.
    std::unordered_map<const Definition::ElementalFieldFormat*, std::shared_ptr<const ErrorDetail>> limits_;
};

}  // namespace Zireru4
