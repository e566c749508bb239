#pragma once

#include <functional>
#include <map>
#include <vector>

#include "legacy/message/binary/values.h"
#include "shared/message_view/definition_index.h"

namespace Legacy {

class Catalogue;
namespace Model {
struct Message;
}

/// A field as bits.
struct BinaryField {
    const Shared::FieldAlternative* definition = nullptr;
    bool isComposite = false;
    std::vector<ValueEncoding> parts = {};  ///< of a composite field those of its components, else one

    bool IsMandatory() const { return definition->IsMandatory(); }
    bool Repeats() const { return definition->group > 0; }
};

/// The fields of a set. They have the numbers of its alternatives, from 1.
struct BinarySet {
    int positionCount = 0;
    std::vector<BinaryField> fields;

    /// Null when there is no field with the number.
    const BinaryField* Field(int number) const;
    /// The number of the first field that may stand at a position; 0 for none.
    int FirstAt(int position) const;
};

/// The definition of a binary message, laid out for its bits: catalogue.Get<BinaryLayout>(message).
///
/// A binary message consists of the sets of its class, and behind the next whole byte of its own. For each
/// row that is not mandatory a bit says whether it is there, and for each occurrence of one that repeats
/// whether another follows. Fields are told in the same way.
class BinaryLayout {
public:
    /// The encoding of a field; its type is 'C' for a composite one. Without a class that of the first field
    /// with the id.
    using EncodingOf =
        std::function<std::optional<ValueEncoding>(std::string_view fieldId, std::string_view className)>;

    BinaryLayout(const Catalogue& catalogue, const Model::Message& message);
    /// Of the message with this index, whose first rows are those of the class.
    BinaryLayout(const Shared::DefinitionIndex& index, int classRows, const EncodingOf& encodingOf);

    /// False when a set or an encoding is missing: such a message can be neither read nor written.
    bool IsComplete() const { return isComplete_; }
    int ClassRows() const { return classRows_; }
    int RowCount() const { return index_.RowCount(); }
    const Shared::IndexedSet& Row(int row) const { return *index_.FindSet(row); }
    const BinarySet& SetAt(int row) const { return sets_.at(Row(row).definition); }

private:
    void AddSet(const Shared::SetDefinition& definition, const EncodingOf& encodingOf);

    const Shared::DefinitionIndex& index_;
    int classRows_;
    bool isComplete_ = true;
    std::map<const Shared::SetDefinition*, BinarySet> sets_;
};

}  // namespace Legacy
