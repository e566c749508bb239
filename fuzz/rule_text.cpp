#include <cstddef>
#include <cstdint>
#include <string_view>

#include "zireru4/sn/syntax/parser.h"

/// Any text may stand in a standard as a relational rule.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    Zireru4::SN::RuleParser::Parse({reinterpret_cast<const char*>(data), size});
    return 0;
}
