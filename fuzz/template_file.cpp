#include <cstdint>
#include <string>

#include "fuzz/message.h"

/// Templates come from other users. What is read from a file must survive writing and reading.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace Dunex::Engine;
    Prepare(OfSampleStandard());
    [[maybe_unused]] static const bool hasCatalogue = (OfSampleCatalogue({}).import(), true);

    const auto parse = [](const std::string& text) {
        try {
            return ParseTemplate(AsRaw(text));
        } catch (const Exception&) {
            return TemplateFileHandle();  // there is none
        }
    };
    const auto format = [](const TemplateFileHandle& templates) -> std::string {
        if (!templates) return {};
        try {
            const TextHandle text = FormatTemplate(templates.get());
            return {text->buffer, text->length};
        } catch (const Exception&) {
            return {};  // an old one, of a message that nobody knows
        }
    };
    std::string written = format(parse({reinterpret_cast<const char*>(data), size}));
    if (written.empty()) return 0;
    written = format(parse(written));  // composite values of catalogues come in parts now
    const std::string lastly = format(parse(written));
    Require(!written.empty() && lastly == written,
            "A template has changed, from\n" + written + "\nto\n" + lastly);
    return 0;
}
