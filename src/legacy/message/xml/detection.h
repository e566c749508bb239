#pragma once

#include <optional>
#include <string>
#include <string_view>

namespace Legacy {

/// What a document says of its message. Texts that it does not have are empty.
struct XmlIdentity {
    std::string catalogueId;
    std::string messageId;
    std::string rootName;  ///< without prefix; only when there is no message id
};

/// Nothing when the text is no well-formed document, or none of a legacy message.
std::optional<XmlIdentity> IdentifyXml(std::string_view text);

}  // namespace Legacy
