#pragma once

#include <set>
#include <string>
#include <utility>
#include <vector>

#include <boost/filesystem/path.hpp>

#include <dunex/results.h>

// What a site says of its messages, in the file "unused templates.xml" of a package: whether they may be used
// to create new ones, and which are deleted.

namespace Dunex::Engine {

/// Class and id of messages.
using KnownMessages = std::set<std::pair<std::string, std::string>>;

/// Those that have a template, whatever their catalogue.
KnownMessages MessagesWithTemplates();

/// Writes the marks of the messages that are named as zoroId + ":" + mtfId + className, or of all for none.
/// What else an exported legacy catalogue has is marked, too: active messages as deleted.
void ExportMessageMarks(const boost::filesystem::path& file, const std::vector<std::string>& messages,
                        const std::vector<std::string>& exportedCatalogues);

/// Gives the messages of the imported catalogues their marks. Known ones are not deleted.
void ImportMessageMarks(const boost::filesystem::path& file, const CatalogueList& imported,
                        const KnownMessages& known);

}  // namespace Dunex::Engine
