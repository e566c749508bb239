#pragma once

#include <unordered_map>
#include <vector>

#include "legacy/message/binary/values.h"
#include "legacy/message/processing.h"

namespace Legacy {

/// A value as bits.
struct BinaryPart {
    ValueEncoding encoding;
    bool isListed = false;        ///< a list, a range or a pattern says which values are legal
    bool isBesideDigits = false;  ///< of another component: only zeros tell where a number ends
};

struct BinaryField {
    bool isComposite = false;
    std::vector<BinaryPart> parts;  ///< of a composite field its components, else one
};

/// The definition of a binary message, laid out for its bits: catalogue.Get<BinaryLayout>(message).
///
/// A binary message consists of the sets of its class, and behind the next whole byte of its own. For each
/// row that is not mandatory a bit says whether it is there, and for each occurrence of one that repeats
/// whether another follows. Fields are told in the same way.
class BinaryLayout {
public:
    BinaryLayout(const Catalogue& catalogue, const Model::Message& message);
    /// That of a message; null when it can be neither read nor written, since a set or an encoding is
    /// missing.
    static const BinaryLayout* Of(const OpenMessage& message);

    /// So many of the rows belong to the class.
    int ClassRows() const { return classRows_; }
    const BinaryField& Field(const Shared::FieldAlternative& field) const { return fields_.at(&field); }

private:
    void AddField(const Catalogue& catalogue, const Shared::FieldAlternative& definition);

    int classRows_ = 0;
    bool isComplete_ = true;
    std::unordered_map<const Shared::FieldAlternative*, BinaryField> fields_;
};

}  // namespace Legacy
