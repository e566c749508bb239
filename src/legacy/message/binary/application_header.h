#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace Legacy {

/// One of the messages behind an application header.
struct HeaderMessage {
    // They say which message it is.
    std::optional<int> standardVersion, functionalArea, messageNumber;

    std::optional<int> size;  ///< in bytes
    bool isReceipt = false;   ///< it answers another message and has no body
    std::string_view body;    ///< a part of the data
};

enum class HeaderError {
    None,
    OtherFormat,  ///< the first message is no VMF message
    EndOfData,
    TooManyAddresses,
    TooManyMessages,
    TooManyMarkings,
    TooManyReferences,
    TooManyKeyTokens,
    UnknownSize,  ///< only the last message may leave it out
    Compressed,
};

/// Reads the application header (MIL-STD-2045-47001) at the beginning of the data, and finds the messages
/// behind it. There is at least one when the answer is None. What nobody asks for is only passed over, as a
/// header is looked for at every byte of long data.
HeaderError ReadApplicationHeader(std::string_view data, std::vector<HeaderMessage>& messages);

/// A message as catalogues know it.
struct HeaderIdentity {
    std::string_view className;  ///< that of a version of the standard
    std::string messageId;       ///< such as K01.3
};

/// Nothing when the header does not say which message it is.
std::optional<HeaderIdentity> IdentityOf(const HeaderMessage& message);

}  // namespace Legacy
