#pragma once

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/mission/layout.h"

namespace Legacy::Mission {

enum class Form { Text, Binary };

/// Writes the eight files into the folder, which it makes where there is none.
void WriteMissionFile(const File& file, const boost::filesystem::path& folder, Form form = Form::Text,
                      int version = kNewestVersion);

}  // namespace Legacy::Mission
