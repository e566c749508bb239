#pragma once

#include <functional>
#include <string_view>
#include <vector>

#include "shared/message_view/definition_index.h"

namespace Shared {

class XmlNames;  // shared/message_xml/names.h

/// Cuts the value of a composite field into the values of its components.
using CompositeSplitter =
    std::function<std::vector<std::string_view>(const FieldAlternative&, std::string_view value)>;

/// A message for code that serves both back-ends. Valid until definitions change: not longer than an exported
/// call.
struct MessageView {
    const DefinitionIndex* index = nullptr;  ///< null: nobody knows the message
    const XmlNames* names = nullptr;         ///< its sets and fields in XML
    CompositeSplitter split;                 ///< none: composite values stay whole
};

}  // namespace Shared
