#pragma once

#include <map>
#include <memory>
#include <string_view>
#include <vector>

#include "legacy/catalogue/files/catalogue.h"

/// What catalogues say for the question which message a text is.
namespace Legacy {

/// It names the message, where messages have one.
inline constexpr std::string_view kNamingSet = "MSGID";

/// Those that are neither set aside nor deleted, in the order of their ids. One that cannot be read is left
/// out, with a line in the log.
std::vector<std::shared_ptr<const Catalogue>> AvailableCatalogues();

/// Whether a text may be this message: hosts have not set it aside, and of its forms this is that of today.
bool IsCurrent(const Catalogue& catalogue, const Model::Message& message);

/// The classes of a catalogue with the sets by which their messages are known:
/// catalogue.Get<ClassIndex>(catalogue.Root()).
class ClassIndex {
public:
    using Sets = std::map<std::string_view, const Model::Set*>;
    struct Entry {
        const Model::Class* messageClass;
        bool binary;
        /// MSGID, those of the class, and those that stand in all messages of the catalogue; null where its
        /// messages have no such set.
        Sets identifyingSets;
        /// Where no message of the class has a MSGID: those that each of them must have, once. They say
        /// nothing in a text with a MSGID, which is another class's.
        Sets setsInPlaceOfMsgid;
    };

    ClassIndex(const Catalogue& catalogue, const Model::Catalogue& root);

    /// In the order of their names.
    const std::vector<Entry>& Classes() const { return classes_; }

private:
    std::vector<Entry> classes_;
};

}  // namespace Legacy
