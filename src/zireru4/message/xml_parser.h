#pragma once

#include <string_view>

#include "api/tree/owned_tree.h"
#include "zireru4/store/definition/message_format.h"

namespace Zireru4 {

/// Reads the XML form of a message, as XmlFormatter writes it, into a tree.
class XmlMtfParser {
public:
    explicit XmlMtfParser(const Definition::MessageFormat& messageFormat) : messageFormat_(messageFormat) {}

    /// Empty when the text is no XML, or has an element for which the message has no place. Why so is not
    /// told.
    Dunex::Engine::OwnedTree Parse(std::string_view text) const;

private:
    const Definition::MessageFormat& messageFormat_;
};

}  // namespace Zireru4
