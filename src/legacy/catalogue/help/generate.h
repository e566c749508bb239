#pragma once

#include <map>
#include <string>
#include <string_view>

#include <boost/filesystem/path.hpp>

#include "legacy/catalogue/help/topic.h"

namespace Legacy {

/// Makes the help pages of a message: its own, and those of its sets and their fields. They go into the map,
/// by the names of their files. Without a map they are files, and pages that another message has made stay.
/// Answers 1 when the catalogue lacks the class, 4 when it lacks the message, and what WithCatalogue does.
int GenerateHelp(std::string_view catalogueId, std::string_view messageId, std::string_view className,
                 std::map<std::string, std::string>* pages);

/// Where the file about the topic lies, when there is one.
boost::filesystem::path HelpPathOf(std::string_view catalogueId, const HelpTopic& topic);

}  // namespace Legacy
