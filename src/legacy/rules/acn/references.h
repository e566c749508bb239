#pragma once

#include <boost/container/small_vector.hpp>

#include "legacy/rules/acn/context.h"
#include "legacy/rules/acn/reports.h"

namespace Legacy {

/// A reference that is bound to the message: each of its elements stands within the place of the one before
/// it.
///
///     #UI4 TUGS[2].#US5 TUG.#IF2 PULL
///
/// stands on the second segment, the first set 5 in it, and the second field of that. What is asked of a
/// reference is asked of its last element. When that is nowhere, the answer comes from the innermost element
/// that is somewhere.
class ACNBoundReference {
public:
    ACNBoundReference(const ACNReference& reference, ACNContext& context);

    /// Is each set and segment among the rows that are judged? Always so for whole messages.
    bool IsInRange() const;
    bool IsInsideRange() const;  ///< and none the first or last of them

    /// Binds the reference. Answers its value, the invalid one unless it is a field with a value.
    ACNValue Validate();

    /// The value of the bound reference.
    ACNValue GenValue();
    /// Defined, Nodata or Unknown.
    ACNValue Says(ACNOccurrence::Operator test) const;
    /// Is the field the alternative with this number?
    bool IsAlternative(int number) const;

    enum class AltStatus { NoData, Absent, Present };
    /// What a field says; when it is present also the number of its alternative.
    AltStatus FindAlt(int& alternative) const;

    /// Binds the reference in every occurrence of the segments around it. "present" and "absent" are true
    /// when they are so everywhere, repetitions are added up.
    ACNValue ValidateRepOcc(ACNOccurrence::Operator test);

    bool FldRef() const;
    /// Does the reference end with a subscript?
    bool LastSub() const { return HasSubscript(elements_.back()); }
    int Occurrences() const { return elements_.back().place.Occurrences(); }
    /// Is it a letter that stands for a value, not for a place?
    bool IsValue() const {
        const MFSAbbrevEntry* abbreviated = elements_.back().abbreviated;
        return abbreviated && !abbreviated->isReference;
    }

    /// What a letter that is given to the bound reference stands for.
    MFSAbbrevEntry Abbreviate();

private:
    struct Element {
        const ACNElement* written;
        const MFSAbbrevEntry* abbreviated;  ///< null without a letter, or when it stands for nothing
        ACNRefKind kind;
        ACNValueType type;
        ACNPlace place = {};
    };

    bool HasSubscript(const Element& element) const;
    ACNValue PrivValidate(std::size_t number, const ACNPlace& scope);
    /// Moves the element to the occurrence that its subscript tells; false when that cannot be determined.
    bool ApplySubscript(std::size_t number, ACNValue& subscript);
    ACNValue ValidateRepOcc(ACNOccurrence::Operator test, const ACNPlace& scope);
    ACNValue Answer(ACNOccurrence::Operator test) const;

    /// Where the last of so many elements is that is somewhere.
    ACNOrigin OriginWithin(std::size_t count) const;
    ACNOrigin Origin() const { return OriginWithin(elements_.size()); }
    /// Quotes the reference from an element on.
    ACNRuleError Error(AcnError error, std::size_t element,
                       std::source_location place = std::source_location::current()) const;
    /// The value of the field begins with the marker for missing data of its class.
    bool SaysNoData(const std::string& value) const;

    const ACNReference& reference_;
    ACNContext& context_;
    boost::container::small_vector<Element, 4> elements_;
};

}  // namespace Legacy
