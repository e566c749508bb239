#pragma once

#include <boost/container/small_vector.hpp>

#include "legacy/rules/acn/context.h"

namespace Legacy {

/// An item that is bound to the message: each of its elements stands within the place of the one before it.
///
///     #UI4 TUGS[2].#US5 TUG.#IF2 PULL
///
/// stands on the second segment, the first set 5 in it, and the second field of that. What is asked of an
/// item is asked of its last element. When that is nowhere, the answer comes from the innermost element that
/// is somewhere.
class AcnBoundItem {
public:
    /// Of an expression that is an Item.
    AcnBoundItem(const AcnExpression& item, AcnContext& context);

    AcnReach Reach() const;

    /// Binds the item. Answers its value, the invalid one unless it is a field with a value in reach.
    AcnValue Bind();

    // What can be asked of a bound item.

    /// Defined, Nodata or Unknown.
    AcnValue Says(AcnOperator test) const;
    /// The number of the alternative that the field uses; none without a value.
    std::optional<int> Alternative() const;
    /// The value of the field is nothing but the marker for missing data of its class.
    bool SaysNoData() const;
    bool IsField() const;
    int Occurrences() const;
    /// What a letter that is given to the item stands for.
    AcnAbbreviation Abbreviate();

    /// Binds the item in every occurrence of the segments around it. Present and Absent are true when they
    /// are so everywhere, Repetitions are added up.
    AcnValue InAllSegments(AcnOperator test, const AcnPlace& scope = {});

private:
    struct Element {
        const AcnElement* written;
        const AcnAbbreviation* abbreviated;  ///< null without a letter, or when it stands for nothing
        AcnRefKind kind;
        AcnValueType type;
        AcnPlace place = {};
    };

    bool HasSubscript(const Element& element) const;
    AcnReach ReachOf(const Element& element) const;
    AcnValue BindFrom(std::size_t number, const AcnPlace& scope);
    /// Moves the element to the occurrence that its subscript tells; false when that cannot be determined.
    bool ApplySubscript(std::size_t number, AcnValue& subscript);
    AcnValue Value();
    AcnValue Answer(AcnOperator test) const;

    /// Where the last of so many elements is that is somewhere.
    AcnOrigin OriginWithin(std::size_t count) const;
    AcnOrigin Origin() const { return OriginWithin(elements_.size()); }
    /// Quotes the item from an element on.
    AcnRuleError Error(const char* error, std::size_t element,
                       std::source_location place = std::source_location::current()) const;

    const std::vector<AcnElement>& written_;
    AcnContext& context_;
    boost::container::small_vector<Element, 4> elements_;
};

}  // namespace Legacy
