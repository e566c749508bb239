#include <cstdint>

#include "fuzz/message.h"
#include "runtime/xml_extent.h"

/// Any document may arrive as a message.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string text(reinterpret_cast<const char*>(data), size);
    if (!MayBeXml(text)) return -1;
    try {
        CheckMessage(text, OfSampleStandard());
    } catch (const ZOLT::Exception&) {
        // A namespace of no known form.
    }
    return 0;
}
