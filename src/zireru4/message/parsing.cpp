#include "zireru4/message/parsing.h"

namespace Zireru4 {

bool MayBeXml(std::string_view text) {
    // Marks of the byte order, and the zero bytes of UTF-16.
    constexpr std::string_view kPassedOver("\xEF\xBB\xBF\xFE\xFF\0 \t\r\n", 10);
    const std::size_t first = text.find_first_not_of(kPassedOver);
    return first != text.npos && text[first] == '<';
}

}  // namespace Zireru4
