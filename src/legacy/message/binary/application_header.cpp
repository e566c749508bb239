/*
 * Walks a packed application header bit by bit, keeps the few values that identify and measure
 * each message, and then cuts the bodies out of the bytes behind it. ReadApplicationHeader drives
 * one HeaderReader, whose Read takes the items strictly in their order, since none can be found
 * without passing those before it. The first error is kept, and from then on Number, Skip and
 * SkipText touch no more data, so the remaining steps fall through to the end. IdentityOf turns
 * the values kept for one message into a class name and a message id.
 */
#include "legacy/message/binary/application_header.h"

#include <algorithm>

#include "legacy/message/binary/bits.h"

namespace Legacy {

namespace {

constexpr int kVmf = 2;
// Both address lists together may hold this many, as Read counts them in one variable: 10 in the
// first leave 6 for the second.
constexpr int kMostAddresses = 16;
constexpr int kMostMessages = 16;
constexpr int kMostMarkings = 16;
constexpr int kMostReferences = 4;
constexpr int kMostKeyTokens = 17;

/// Reads the header item by item. The first error ends it.
///
/// A bit in front of an optional item says whether it is there, and a bit in front of each item of a list
/// whether another follows.
class HeaderReader {
public:
    explicit HeaderReader(std::string_view data) : data_(data), bits_(data) {}

    std::vector<HeaderMessage> Read() {
        Skip(4);  // version of the header
        const bool isCompressed = Bit();
        if (isCompressed) Skip(2);
        if (Bit()) SkipAddress();  // of the originator
        int addresses = 0;
        for (int list = 0; list < 2; ++list) {  // recipients, and who is informed
            if (Bit())
                ReadList([&] { SkipAddress(); }, addresses, kMostAddresses, HeaderError::TooManyAddresses);
        }
        SkipOptional(16);  // size of the header
        Skip(5);

        std::vector<HeaderMessage> messages;
        int count = 0;
        std::size_t size = 0;
        // What is wrong shows at once: most data that look like a header are none.
        const auto readNext = [&] {
            const bool isFirst = messages.empty();
            // When another message follows, the one before must have told its size, or the start
            // of the next body could not be found. A size of 0 counts as told, and a receipt needs
            // none.
            if (!isFirst && !messages.back().isReceipt && !messages.back().size)
                return Fail(HeaderError::UnknownSize);
            HeaderMessage& message = messages.emplace_back();
            ReadMessage(message, isFirst);
            if (message.isReceipt) return;
            if (isCompressed) Fail(HeaderError::Compressed);
            // A rough check against the whole data, header included, that ends a false header
            // early: with 100 bytes, sizes of 60 and 50 fail at the second message. FindBodies
            // checks exactly.
            size += static_cast<std::size_t>(message.size.value_or(0));
            if (size > data_.size()) Fail(HeaderError::EndOfData);
        };
        ReadList(readNext, count, kMostMessages, HeaderError::TooManyMessages);
        Skip(5);
        bits_.AlignToByte();
        FindBodies(messages);
        return messages;
    }

    HeaderError Error() const { return error_; }

private:
    void ReadMessage(HeaderMessage& message, bool isFirst) {
        const int format = Number(4);
        // Only the first message has to be of this format; a later one may name another.
        if (isFirst && format != kVmf) Fail(HeaderError::OtherFormat);
        message.standardVersion = OptionalNumber(4);
        if (Bit()) {
            message.functionalArea = Number(4);
            message.messageNumber = Number(7);
            SkipOptional(7);  // subtype
        }
        SkipOptionalText(64);  // file name
        message.size = OptionalNumber(20);
        Skip(2 + 1 + 3 + 2);  // operation, sent again, precedence, classification
        if (Bit()) {
            int markings = 0;
            ReadList([&] { Skip(9); }, markings, kMostMarkings, HeaderError::TooManyMarkings);
        }
        if (Bit()) SkipTime(true);   // of the originator
        if (Bit()) SkipTime(false);  // until it perishes
        if (Bit()) Skip(3);          // which acknowledgements are asked for
        if (Bit()) {
            SkipTime(true);
            message.isReceipt = true;
            Skip(3);
            SkipOptional(3);
            SkipOptional(6);
            SkipOptionalText(50);
        }
        if (Bit()) {
            int references = 0;
            const auto skipReference = [&] {
                SkipAddress();
                SkipTime(true);
            };
            ReadList(skipReference, references, kMostReferences, HeaderError::TooManyReferences);
        }
        Skip(5);
        if (Bit()) SkipSecurity();
    }

    void SkipSecurity() {
        Skip(4);
        if (Bit()) SkipSizedText(3, 9);    // keying material
        if (Bit()) SkipSizedText(4, 146);  // cryptographic initialisation
        if (Bit()) {
            Skip(8);
            int tokens = 0;
            ReadList([&] { SkipText(137); }, tokens, kMostKeyTokens, HeaderError::TooManyKeyTokens);
        }
        if (Bit()) SkipSizedText(7, 1170);  // authentication
        if (Bit()) SkipSizedText(7, 1170);
        Skip(1);
        if (Bit()) {
            Skip(8);
            SkipOptionalText(291);  // padding
        }
    }

    void SkipAddress() {
        SkipOptional(24);
        SkipOptionalText(64);
    }

    void SkipTime(bool hasExtension) {
        // These are 33 bits, one more than ReadBits can give at once, while Skip has no such
        // limit.
        Skip(7 + 4 + 5 + 5 + 6 + 6);
        if (hasExtension) SkipOptional(12);
    }

    // Bodies lie one behind another in the order of the messages, from the first whole byte behind
    // the header. A message without a size, which can only be the last, takes all that is left.
    // Bodies are views, so the caller's data must outlive the messages.
    void FindBodies(std::vector<HeaderMessage>& messages) {
        std::string_view rest = data_.substr(std::min(bits_.BitPosition() / 8, data_.size()));
        for (HeaderMessage& message : messages) {
            if (error_ != HeaderError::None) return;
            if (message.isReceipt) continue;
            const std::size_t size = message.size ? static_cast<std::size_t>(*message.size) : rest.size();
            if (size > rest.size()) return Fail(HeaderError::EndOfData);
            message.body = rest.substr(0, size);
            rest.remove_prefix(size);
        }
    }

    // The bit about a further item comes in front of the present one, so it is read before
    // readItem. The limit is checked even earlier: with a limit of 4, a fifth item fails before
    // any of its bits is read.
    template <class ReadItem> void ReadList(ReadItem readItem, int& count, int most, HeaderError tooMany) {
        for (bool anotherFollows = true; anotherFollows && error_ == HeaderError::None;) {
            if (count++ == most) return Fail(tooMany);
            anotherFollows = Bit();
            readItem();
        }
    }

    // After an error this is 0 without reading, so Bit() is false, optional items count as absent
    // and lists end. A value of 0 therefore means something only while there is no error.
    int Number(int size) {
        const std::optional<std::uint32_t> number =
            error_ == HeaderError::None ? bits_.ReadBits(size) : std::nullopt;
        if (!number) Fail(HeaderError::EndOfData);
        return static_cast<int>(number.value_or(0));
    }
    bool Bit() { return Number(1); }
    std::optional<int> OptionalNumber(int size) { return Bit() ? std::optional(Number(size)) : std::nullopt; }

    void Skip(int size) {
        if (error_ == HeaderError::None && !bits_.Skip(size)) Fail(HeaderError::EndOfData);
    }
    void SkipOptional(int size) {
        if (Bit()) Skip(size);
    }
    void SkipText(int most) {
        if (error_ == HeaderError::None && !bits_.SkipString7(most)) Fail(HeaderError::EndOfData);
    }
    void SkipOptionalText(int most) {
        if (Bit()) SkipText(most);
    }
    // The length is passed over and not used: the text ends at a character of value 127 or after
    // `most` characters.
    void SkipSizedText(int sizeOfLength, int most) {
        Skip(sizeOfLength);
        SkipText(most);
    }

    void Fail(HeaderError error) {
        if (error_ == HeaderError::None) error_ = error;
    }

    std::string_view data_;
    BitReader bits_;
    HeaderError error_ = HeaderError::None;
};

// The names go out unchanged as the class name of the identity, so their uneven spelling must stay
// as it is.
std::string_view ClassOfVersion(int version) {
    switch (version) {
    case 6:
        return "VMF_R5";
    case 7:
        return "VMF-6017B";
    case 8:
        return "VMF6017C";
    default:
        return {};
    }
}

}  // namespace

HeaderError ReadApplicationHeader(std::string_view data, std::vector<HeaderMessage>& messages) {
    HeaderReader reader(data);
    // This replaces what the caller had in the vector. After an error it may hold messages read in
    // part, so look at the error first.
    messages = reader.Read();
    return reader.Error();
}

std::optional<HeaderIdentity> IdentityOf(const HeaderMessage& message) {
    // A missing version becomes 0, which has no class, and so ends in the same empty answer as an
    // unknown one.
    const std::string_view className = ClassOfVersion(message.standardVersion.value_or(0));
    if (className.empty() || !message.functionalArea || !message.messageNumber) return std::nullopt;
    const std::string area = std::to_string(*message.functionalArea);
    // Only the area is filled up to two digits: area 1 and number 3 give K01.3, area 12 and number
    // 5 give K12.5.
    return HeaderIdentity{className, (area.size() < 2 ? "K0" : "K") + area + '.' +
                                         std::to_string(*message.messageNumber)};
}

}  // namespace Legacy
