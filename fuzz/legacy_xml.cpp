#include <cstdint>

#include "fuzz/message.h"

/// Any document may arrive as a message of a legacy catalogue. What can be read is written again as it was
/// read.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace Dunex::Engine;
    const MsgId arrival{"2024061501", "HARBOR", "ARRIVAL"};
    Prepare(OfSampleCatalogue(arrival));
    const std::string document(reinterpret_cast<const char*>(data), size);
    if (!document.starts_with("<?xm")) return -1;
    MsgId message = arrival;
    MessageReading read;
    try {
        SchemaReference standard;
        if (const MessageIdListHandle candidates = IdentifyMsg(AsRaw(document), &standard))
            message = candidates->id;
        read = MessageTrips(message).Read(document);
    } catch (const Exception&) {
        return 0;  // sets or fields that the message does not have there
    } catch (const ZOLT::Exception&) {
        return 0;  // a namespace of no known form
    }
    const MessageTrips trips(message);
    const std::string xml = trips.Write(read.tree, 'x');
    const std::string again = trips.Write(trips.Read(xml).tree, 'x');
    Require(again == xml, "The message has changed, from\n" + xml + "\nto\n" + again);
    return 0;
}
