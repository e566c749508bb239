#pragma once

#include <string_view>

namespace Zireru4 {

/// False for every text that an XML reader would give up at the first character.
bool MayBeXml(std::string_view text);

}  // namespace Zireru4
