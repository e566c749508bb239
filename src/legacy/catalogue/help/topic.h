#pragma once

#include <string>
#include <string_view>

#include "legacy/catalogue/model/catalogue.h"

namespace Legacy {

/// What a help page is about.
struct HelpTopic {
    enum Kind { Message, Set, Field, Repetition };

    Kind kind = Message;
    std::string_view className, id;
    int position = 0;  ///< of a repetition: where it begins in the set with this id
};

inline HelpTopic About(const Model::Set& set) {
    return {HelpTopic::Set, set.className, set.id};
}
inline HelpTopic About(const Model::Field& field) {
    return {HelpTopic::Field, field.className, field.id};
}

/// A text as the name of a file or folder.
std::string FileNameOf(std::string_view text);

/// The file of the page, seen from the folder of its catalogue: "HARBOR/msg/BERTH_ORDER.html".
std::string HelpFileOf(const HelpTopic& topic);

/// As a list of finished pages has it.
std::string KeyOf(const HelpTopic& topic);

}  // namespace Legacy
