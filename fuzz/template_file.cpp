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
    const std::string text(reinterpret_cast<const char*>(data), size);
    const std::string first = format(parse(text));
    if (first.empty()) return 0;
    const std::string second = format(parse(first));  // composite values of catalogues come in parts now
    if (!text.starts_with('<')) return 0;             // old trees may be of any shape
    Require(!second.empty(), "What was written cannot be read:\n" + first);
    const std::string third = format(parse(second));
    Require(third == second, "A template has changed, from\n" + second + "\nto\n" + third);
    return 0;
}
