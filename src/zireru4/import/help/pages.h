#pragma once

#include <map>
#include <string>

#include <boost/filesystem/path.hpp>

// A help stylesheet makes one text out of a schema. Its pages stand between markers, which carry their names:
//
//     <split name="fieldsDayType.html"> ...
//     </split>

namespace Zireru4 {

/// Applies the stylesheet to the schema. False when one of them cannot be read, or the stylesheet fails. Both
/// may refer to files that lie beside the schema, to nothing else.
bool TransformHelpFile(const boost::filesystem::path& stylesheet, const boost::filesystem::path& schema,
                       const boost::filesystem::path& output);
bool TransformHelpText(const boost::filesystem::path& stylesheet, const boost::filesystem::path& schema,
                       std::string& output);

/// Writes the pages beside the file, and appends their names to a list there. Here a page begins behind its
/// name and ends before the line with its closing marker.
void SplitHelpFile(const boost::filesystem::path& file, const std::string& listName,
                   const std::string& language);

/// Adds the pages to the map. Here a page ends at its closing marker, wherever that stands.
void SplitHelpText(const std::string& text, std::map<std::string, std::string>& pages);

}  // namespace Zireru4
