#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

#include <boost/filesystem/path.hpp>

// A help stylesheet makes one text out of a schema. Its pages stand between markers, which carry their names:
//
//     <split name="fieldsDayType.html"> ...
//     </split>

namespace Zireru4 {

/// Applies the stylesheet to the schema. Nothing when one of them cannot be read, or the stylesheet fails.
/// Both may refer to files that lie beside the schema, to nothing else. `webRoot` is what stylesheets get
/// under that name, an XPath expression.
std::optional<std::string> MakeHelpText(const boost::filesystem::path& stylesheet,
                                        const boost::filesystem::path& schema, const char* webRoot);

bool HasHelpPages(std::string_view text);

/// Writes the pages into the folder.
void WriteHelpPages(std::string_view text, const boost::filesystem::path& folder,
                    const std::string& language);

/// Adds the pages to the map.
void AddHelpPages(std::string_view text, std::map<std::string, std::string>& pages);

}  // namespace Zireru4
