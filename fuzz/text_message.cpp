#include <cstdint>

#include "fuzz/message.h"
#include "runtime/xml_extent.h"

/// Any text may arrive as a message.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string text(reinterpret_cast<const char*>(data), size);
    if (MayBeXml(text)) return -1;
    CheckMessage(text, OfSampleStandard());
    return 0;
}
