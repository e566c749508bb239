#include <cstdint>

#include "fuzz/message.h"

/// Any text may arrive as a message of a legacy catalogue.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string text(reinterpret_cast<const char*>(data), size);
    if (text.starts_with("<?xm")) return -1;
    CheckMessage(text, OfSampleCatalogue({"2024061501", "HARBOR", "ARRIVAL"}));
    return 0;
}
