#include <cstdint>

#include "fuzz/message.h"

/// Any data may arrive as a binary message, with or without a header. What can be read is written again, and
/// then no longer changes.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    using namespace Dunex::Engine;
    const MsgId report{"2024061501", "VMF-6017B", "K01.3"};
    Prepare(OfSampleCatalogue(report));
    const std::string data(reinterpret_cast<const char*>(bytes), size);
    SchemaReference standard;
    try {
        IdentifyMsg(AsRaw(data), &standard);
    } catch (const ZOLT::Exception&) {
        // XML with a namespace of no known form
    }
    std::string before, content, after;
    ExtractBuffer(data.data(), nullptr, &before, &content, &after, static_cast<unsigned>(size), true);
    Require(content.empty() || before + content + after == data, "The parts of a buffer are not the buffer.");

    const MessageTrips trips(report);
    std::string written;
    try {
        written = trips.Write(trips.Read(data).tree, 'b');
    } catch (const Exception&) {
        return 0;  // no message, or one with a value that has no binary form
    }
    const std::string again = trips.Write(trips.Read(written).tree, 'b');
    Require(again == written, "A message changes when it is written again.");
    return 0;
}
